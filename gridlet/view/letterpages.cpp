#include "letterpages.h"

#include "letterwindow.h"
#include "looks.h"

namespace gridlet {

std::unique_ptr<rich_text::row_letters> letters_of(looks& of) {
    contents& printed = of.of();
    rich_text::engine* const engine =
        is_letter(printed.shown_definition()) ? printed.host().rich_text() : nullptr;
    return engine ? engine->letters(printed.document(), *printed.share_rows()) : nullptr;
}

// Scales letters down that are larger than the printed area. One pixel more is only rounding.
letter_pages::letter_pages(std::unique_ptr<rich_text::row_letters> letters, draw::size room)
    : letters_(std::move(letters)) {
    const draw::size paper = letters_->paper();
    const auto fits = [](int has, int needs) { return (has + 1.0) / std::max(needs, 1); };
    scale_ = std::clamp(std::min(fits(room.width, paper.width), fits(room.height, paper.height)), 0.01, 1.0);
}

void letter_pages::paint(draw::painter& on, std::int32_t page) {
    const auto smaller = on.scale(scale_, scale_);
    letters_->paint(on, page);
}

}  // namespace gridlet
