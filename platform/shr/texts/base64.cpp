/*
 * Turns bytes into Base64 in either of two alphabets and back, leaving the coding itself to crypt.
 */
#include "shr/base64.h"

#include "shr/crypt.h"

namespace shr {

std::string to_base64(std::string_view bytes, base64 how) {
    return crypt::encode(how == base64::usual ? crypt::coding::base64 : crypt::coding::base64_url,
                         crypt::bytes_of(bytes));
}

std::optional<std::string> from_base64(std::string_view text) {
    std::string usual(text);
    for (char& letter : usual) {
        if (letter == ' ' || letter == '\t') return std::nullopt;
        // Both alphabets become the usual one, so callers needn't say which was used: -_8= is
        // decoded as +/8=.
        if (letter == '-') letter = '+';
        if (letter == '_') letter = '/';
    }
    const crypt::result read = crypt::decode(crypt::coding::base64, usual);
    if (read.failed != crypt::failure::none) return std::nullopt;
    return std::string(reinterpret_cast<const char*>(read.data.data()), read.data.size());
}

}  // namespace shr
