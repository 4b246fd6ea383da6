#include "formattedtexts.h"

namespace gridlet {

std::shared_ptr<const rich_text::shown_text> formatted_texts::find(rich_text::engine* by,
                                                                   std::u16string_view stored,
                                                                   const draw::font_request& font) {
    constexpr std::size_t most = 200;
    if (!is_formatted(stored) || !by) return nullptr;
    if (kept_.size() >= most) kept_.clear();
    kept_text& found = kept_[std::u16string(stored)];
    if (!found.shown || found.font != font) found = {font, by->read(stored, font)};
    return found.shown;
}

}  // namespace gridlet
