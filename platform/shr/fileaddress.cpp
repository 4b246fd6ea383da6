#include "shr/fileaddress.h"

#include <charconv>

#include "shr/textview.h"

namespace shr {

std::string escaped_in_address(std::string_view text, std::string_view plain_signs) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string result;
    for (const char each : text) {
        const bool is_letter = (each | 32) >= 'a' && (each | 32) <= 'z';
        const auto byte = static_cast<unsigned char>(each);
        if (is_letter || is_digit(each) || plain_signs.find(each) != text.npos)
            result += each;
        else
            result += {'%', digits[byte >> 4], digits[byte & 15]};
    }
    return result;
}

std::string without_escapes(std::string_view text, char mark) {
    std::string result;
    for (std::size_t at = 0; at < text.size(); ++at) {
        unsigned char byte = 0;
        const char* const digits = text.data() + at + 1;
        const bool is_escaped = text[at] == mark && at + 2 < text.size() &&
                                std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2;
        result += is_escaped ? static_cast<char>(byte) : text[at];
        at += is_escaped ? 2 : 0;
    }
    return result;
}

std::string file_address(std::string_view path) { return "file://" + escaped_in_address(path); }

std::string file_at(std::string_view address) {
    constexpr std::string_view scheme = "file://", here = "localhost";
    if (!address.starts_with(scheme)) return {};
    address.remove_prefix(scheme.size());
    if (address.starts_with(here)) address.remove_prefix(here.size());
    if (!address.starts_with('/')) return {};
    const std::string path = without_escapes(address);
    return path.find('\0') == path.npos ? path : "";
}

}  // namespace shr
