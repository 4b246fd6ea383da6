#include "shr/textview.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>

#include "shr/text.h"
#include "win/icu.h"
#include "win/names.h"

namespace shr {

namespace {

bool is_trimmed(char16_t unit, bool all_white) {
    if (unit == u' ' || !all_white) return unit == u' ';
    return unit < 0x80 ? unit >= u'\t' && unit <= u'\r' : ICU(u_isUWhiteSpace)(unit) != 0;
}

using case_mapping = UChar32 (*)(UChar32);

// Returns the number of units. A character whose other case has another length stays as it is.
std::size_t change_character(char16_t* at, std::size_t left, case_mapping map) {
    if (left > 1 && U16_IS_LEAD(at[0]) && U16_IS_TRAIL(at[1])) {
        const UChar32 mapped = map(U16_GET_SUPPLEMENTARY(at[0], at[1]));
        if (mapped > 0xFFFF) {
            at[0] = U16_LEAD(mapped);
            at[1] = U16_TRAIL(mapped);
        }
        return 2;
    }
    if (const UChar32 mapped = map(*at); mapped <= 0xFFFF) *at = static_cast<char16_t>(mapped);
    return 1;
}

void change_case(std::span<char16_t> text, char16_t first, char16_t last, case_mapping (*map)()) {
    for (std::size_t at = 0; at < text.size();) {
        if (text[at] >= 0x80) {
            at += change_character(&text[at], text.size() - at, map());
            continue;
        }
        if (text[at] >= first && text[at] <= last) text[at] ^= 0x20;
        ++at;
    }
}

}  // namespace

// std::search takes half the time of u16string_view::find(), and a quarter of that of rfind().
std::size_t find(std::u16string_view text, std::u16string_view sought, std::size_t from) {
    if (sought.empty() || from > text.size()) return text.npos;
    const auto found = std::search(text.begin() + from, text.end(), sought.begin(), sought.end());
    return found == text.end() ? text.npos : static_cast<std::size_t>(found - text.begin());
}
std::size_t find_last(std::u16string_view text, std::u16string_view sought) {
    if (sought.empty()) return text.npos;
    const auto found = std::search(text.rbegin(), text.rend(), sought.rbegin(), sought.rend());
    return found == text.rend() ? text.npos : static_cast<std::size_t>(text.rend() - found) - sought.size();
}
bool is_ascii(std::u16string_view text) {
    return std::ranges::all_of(text, [](char16_t unit) { return unit < 0x80; });
}

std::u16string_view trim_left(std::u16string_view text, bool all_white) {
    while (!text.empty() && is_trimmed(text.front(), all_white)) text.remove_prefix(1);
    return text;
}

std::u16string_view trim_right(std::u16string_view text, bool all_white) {
    while (!text.empty() && is_trimmed(text.back(), all_white)) text.remove_suffix(1);
    return text;
}

std::u16string_view trimmed(std::u16string_view text) {
    while (!text.empty() && is_blank(text.front())) text.remove_prefix(1);
    while (!text.empty() && is_blank(text.back())) text.remove_suffix(1);
    return text;
}

bool same_name(std::u16string_view a, std::u16string_view b) {
    return std::ranges::equal(a, b, {}, shr_fold_case, shr_fold_case);
}
std::u16string folded(std::u16string_view name) { return win::folded(name); }

void make_upper(std::span<char16_t> text) {
    change_case(text, u'a', u'z', [] { return ICU(u_toupper); });
}
void make_lower(std::span<char16_t> text) {
    change_case(text, u'A', u'Z', [] { return ICU(u_tolower); });
}

}  // namespace shr

// The blocks of Arabic and Hebrew, with those of their presentation forms.
bool shr_char_script(char16_t unit) {
    return (unit >= 0x0590 && unit <= 0x06FF) || (unit >= 0x0750 && unit <= 0x077F) ||
           (unit >= 0x0870 && unit <= 0x08FF) || (unit >= 0xFB1D && unit <= 0xFDFF) ||
           (unit >= 0xFE70 && unit <= 0xFEFC);
}
