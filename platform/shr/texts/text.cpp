#include "shr/text.h"

#include <algorithm>
#include <string_view>

#include "shr/textview.h"
#include "win/names.h"

namespace {

std::u16string_view view(const char16_t* text) { return {text, shr_text_length(text)}; }

}  // namespace

std::uint32_t shr_text_length(const char16_t* text) {
    return text ? static_cast<std::uint32_t>(std::char_traits<char16_t>::length(text)) : 0;
}

char16_t shr_fold_case_unicode(char16_t unit) { return win::fold_case(unit); }

char16_t* shr_text_upper(char16_t* text) {
    shr::make_upper({text, shr_text_length(text)});
    return text;
}
char16_t* shr_text_lower(char16_t* text) {
    shr::make_lower({text, shr_text_length(text)});
    return text;
}

bool shr_text_same_name(const char16_t* a, const char16_t* b) {
    const std::u16string_view left = view(a), right = view(b);
    return std::equal(left.begin(), left.end(), right.begin(), right.end(), [](char16_t one, char16_t other) {
        return shr_fold_case(one) == shr_fold_case(other);
    });
}

const char16_t* shr_find_char(const char16_t* text, char16_t sought) {
    const std::size_t place = shr::find(view(text), {&sought, 1});
    return place != std::u16string_view::npos ? text + place : nullptr;
}
