#include "win/utf8.h"

#include <unicode/unistr.h>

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

}  // namespace win
