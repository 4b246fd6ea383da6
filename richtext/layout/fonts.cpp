/*
 * Finds the font for a text format and measures words with it. A table makes one font per distinct
 * look and hands out references, and each font remembers the widths that are slow to find. Both
 * stores have a limit, so a large or damaged document can't fill the memory with them.
 */
#include "fonts.h"

#include <algorithm>

namespace rich_text {

namespace {

constexpr std::int32_t largest = 300 * units_per_point;  // `draw` has widths of 16 bits

// In percent of the usual size.
constexpr std::int32_t raised_size = 58, superscript_rise = 38, subscript_fall = 8;

std::int32_t size_of(const text_format& format) {
    const std::int32_t size = std::clamp(format.size, units_per_point, largest);
    return format.raised == raising::none ? size : std::max(size * raised_size / 100, units_per_point);
}

// Starts from the full size, not the reduced one: at size 1000 a superscript rises by 380 and a
// subscript falls by 80, while the letters have size 580.
std::int32_t rise_of(const text_format& format) {
    const std::int32_t size = std::clamp(format.size, units_per_point, largest);
    switch (format.raised) {
        case raising::superscript: return size * superscript_rise / 100;
        case raising::subscript: return -size * subscript_fall / 100;
        case raising::none: break;
    }
    return 0;
}

}  // namespace

// Raising moves room from below the baseline to above it. With ascent 80, gap 5, height 100 and
// rise 38, `above_` is 123 and `below_` would be -18, so it becomes 0.
letter_font::letter_font(const text_format& format)
    : font_(draw::find_font({.face = std::u16string(format.face.text()),
                             .pixels = size_of(format),
                             .weight = format.bold ? 700 : 400,
                             .italic = format.italic})),
      above_(std::max(font_->ascent() + font_->gap() + rise_of(format), 0)),
      below_(std::max(font_->height() - font_->ascent() - rise_of(format), 0)),
      rise_(rise_of(format)),
      em_(size_of(format)) {}

std::int32_t letter_font::width(std::u16string_view word) const {
    if (const int plain = font_->plain_width(word); plain >= 0) return plain;
    constexpr std::size_t most = 50'000;
    std::u16string key(word);
    if (const auto found = shaped_.find(key); found != shaped_.end()) return found->second;
    // Dropping all widths costs only time, as they are measured again when needed.
    if (shaped_.size() >= most) shaped_.clear();
    return shaped_.emplace(std::move(key), font_->width(word)).first->second;
}

std::size_t font_table::hash::operator()(const key& of) const {
    const std::size_t looks = static_cast<std::size_t>(of.size) << 4 | of.bold << 3 | of.italic << 2 |
                              static_cast<std::size_t>(of.raised);
    return std::hash<std::u16string_view>()(of.face.text()) ^ looks * 0x9E3779B97F4A7C15;
}

// The key has to contain whatever letter_font's constructor reads from the format, or different
// looks would share a font.
const letter_font& font_table::of(const text_format& format) {
    const key wanted{format.face, format.size, format.bold, format.italic, format.raised};
    if (last_ && last_->first == wanted) return last_->second;
    // A limit for damaged documents, as each font is searched for on the machine.
    constexpr std::size_t most = 1000;
    // Faces that are known already stay in use. The second call has an empty face, so it can't
    // come here again.
    if (fonts_.size() >= most && !format.face.text().empty() && !fonts_.contains(wanted)) {
        text_format usual = format;
        usual.face = {};
        return of(usual);
    }
    // The pointer stays valid when the map grows, since its elements don't move and none is
    // erased.
    last_ = &*fonts_.try_emplace(wanted, format).first;
    return last_->second;
}

}  // namespace rich_text
