#include "win/utf8.h"

#include <unicode/unistr.h>
#include <unicode/utf16.h>

namespace win {

std::string to_utf8(std::u16string_view text) {
    std::string result;
    icu::UnicodeString(text.data(), static_cast<std::int32_t>(text.size())).toUTF8String(result);
    return result;
}

std::u16string from_utf8(std::string_view text) {
    const auto converted =
        icu::UnicodeString::fromUTF8({text.data(), static_cast<std::int32_t>(text.size())});
    return {converted.getBuffer(), static_cast<std::size_t>(converted.length())};
}

std::u32string characters(std::u16string_view text) {
    std::u32string result;
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size();) {
        char32_t one;
        U16_NEXT(text.data(), i, text.size(), one);
        result += one;
    }
    return result;
}

std::u16string units(std::u32string_view characters) {
    std::u16string result;
    result.reserve(characters.size());
    for (const char32_t one : characters) {
        if (one >= 0x10000) result += static_cast<char16_t>(U16_LEAD(one));
        result += static_cast<char16_t>(one >= 0x10000 ? U16_TRAIL(one) : one);
    }
    return result;
}

}  // namespace win
