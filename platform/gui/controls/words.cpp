#include "gui/controls/words.h"

#include <string>

#include "draw/text.h"
#include "shr/textbreaks.h"
#include "shr/textview.h"

namespace gui {

namespace {

enum class letter_kind { space, word, line_end };

bool is_between_digits(std::u16string_view text, std::size_t place) {
    return place && place + 1 < text.size() && shr::is_digit(text[place - 1]) &&
           shr::is_digit(text[place + 1]);
}

letter_kind kind_at(std::u16string_view text, std::size_t place) {
    switch (text[place]) {
        case u'\r':
        case u'\n':
        case 0x2028: return letter_kind::line_end;
        case u' ':
        case u'\t':
        case 0x3000: return letter_kind::space;
        case 0xA0:
        case 0x202F: return is_between_digits(text, place) ? letter_kind::word : letter_kind::space;
        default: return letter_kind::word;
    }
}

thread_local shr::text_breaks words(UBRK_WORD);

// Whether an ASCII sign ends a word. Those in l'eau and 1.250,00 don't; ICU's versions differ in this.
bool parts_words(std::u16string_view text, std::size_t place) {
    const char16_t unit = text[place];
    if (unit == u'.' || unit == u',') return !is_between_digits(text, place);
    return unit < 0x80 && unit != u'\'' && unit != u'_' && !shr::is_digit(unit) &&
           ((unit | 0x20) < u'a' || (unit | 0x20) > u'z');
}

// Returns the word or the signs around a letter, in a text without blanks.
text_part part_around(std::u16string text, std::size_t letter) {
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (text[at] == 0xA0) text[at] = 0x202F;  // which ICU takes for a part of a word
        if (parts_words(text, at)) text[at] = u'/';
    }
    UBreakIterator* const places = words.in(text);
    text_part part{0, places ? 0 : text.size()};
    bool was_word = true;
    while (places) {
        const std::int32_t end = ICU(ubrk_next)(places);
        const bool is_word = ICU(ubrk_getRuleStatus)(places) >= UBRK_WORD_NONE_LIMIT;
        if (end == UBRK_DONE || ((is_word || was_word) && part.end > letter)) break;
        if (is_word || was_word) part.begin = part.end;
        part.end = static_cast<std::size_t>(end);
        was_word = is_word;
    }
    return part;
}

}  // namespace

std::size_t next_word(std::u16string_view text, std::size_t from) {
    if (from >= text.size()) return text.size();
    if (kind_at(text, from) == letter_kind::line_end) return draw::next_letter(text, from);
    from = word_around(text, from).end;
    while (from < text.size() && kind_at(text, from) == letter_kind::space) ++from;
    return from;
}

std::size_t previous_word(std::u16string_view text, std::size_t from) {
    while (from && kind_at(text, from - 1) == letter_kind::space) --from;
    if (!from) return 0;
    if (kind_at(text, from - 1) == letter_kind::line_end) return draw::previous_letter(text, from);
    return word_around(text, from - 1).begin;
}

text_part word_around(std::u16string_view text, std::size_t letter) {
    if (letter >= text.size() && letter) letter = text.size() - 1;
    text_part found{letter, letter};
    if (text.empty()) return found;
    const letter_kind kind = kind_at(text, letter);
    if (kind == letter_kind::line_end) return found;
    while (found.begin && kind_at(text, found.begin - 1) == kind) --found.begin;
    while (found.end < text.size() && kind_at(text, found.end) == kind) ++found.end;
    if (kind == letter_kind::space) return found;
    const std::size_t begin = found.begin;
    found = part_around(std::u16string(text.substr(begin, found.end - begin)), letter - begin);
    return {begin + found.begin, begin + found.end};
}

}  // namespace gui
