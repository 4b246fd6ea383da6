#include "gui/controls/words.h"

#include "draw/text.h"

namespace gui {

namespace {

enum class letter_kind { space, word, sign, line_end };

letter_kind kind_of(char16_t unit) {
    if (unit == u'\r' || unit == u'\n' || unit == 0x2028) return letter_kind::line_end;
    if (unit == u' ' || unit == u'\t' || unit == 0xA0 || unit == 0x3000) return letter_kind::space;
    const bool letter = unit >= 0xC0 || unit == u'_' || (unit >= u'0' && unit <= u'9') ||
                        ((unit | 0x20) >= u'a' && (unit | 0x20) <= u'z');
    const bool is_sign = (unit >= 0x2000 && unit < 0x2070) || unit == 0xFFFC;
    return letter && !is_sign ? letter_kind::word : letter_kind::sign;
}

}  // namespace

bool is_in_word(char16_t unit) { return kind_of(unit) == letter_kind::word; }

std::size_t next_word(std::u16string_view text, std::size_t from) {
    if (from >= text.size()) return text.size();
    const letter_kind kind = kind_of(text[from]);
    if (kind == letter_kind::line_end) return draw::next_letter(text, from);
    while (from < text.size() && kind_of(text[from]) == kind) ++from;
    while (from < text.size() && kind_of(text[from]) == letter_kind::space) ++from;
    return from;
}

std::size_t previous_word(std::u16string_view text, std::size_t from) {
    while (from && kind_of(text[from - 1]) == letter_kind::space) --from;
    if (!from) return 0;
    const letter_kind kind = kind_of(text[from - 1]);
    if (kind == letter_kind::line_end) return draw::previous_letter(text, from);
    while (from && kind_of(text[from - 1]) == kind) --from;
    return from;
}

text_part word_around(std::u16string_view line, std::size_t position) {
    if (position >= line.size() && position) position = line.size() - 1;
    if (line.empty()) return {position, position};
    const letter_kind kind = kind_of(line[position]);
    text_part found{position, position};
    while (found.begin && kind_of(line[found.begin - 1]) == kind) --found.begin;
    while (found.end < line.size() && kind_of(line[found.end]) == kind) ++found.end;
    return found;
}

}  // namespace gui
