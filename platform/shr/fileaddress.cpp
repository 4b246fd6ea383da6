#include "shr/fileaddress.h"

#include <cstdio>

namespace shr {

std::string escaped_in_address(std::string_view text) {
    std::string result;
    for (char each : text) {
        const bool is_letter = (each | 32) >= 'a' && (each | 32) <= 'z';
        char written[4] = {each};
        if (!is_letter && std::string_view("0123456789/-._~").find(each) == text.npos)
            std::snprintf(written, sizeof written, "%%%02X", static_cast<unsigned char>(each));
        result += written;
    }
    return result;
}

std::string file_address(std::string_view path) { return "file://" + escaped_in_address(path); }

}  // namespace shr
