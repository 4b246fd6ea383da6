#include "log.h"

#include <cstdio>
#include <string>

#include "win/utf8.h"

namespace appserver {

// As one piece: calls run side by side.
void log_line(std::u16string_view text) {
    const std::string line = win::to_utf8(text) + '\n';
    std::fwrite(line.data(), 1, line.size(), stderr);
}

}  // namespace appserver
