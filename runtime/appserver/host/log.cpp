#include "log.h"

#include <cstdio>
#include <cstdlib>
#include <string>

#include "win/utf8.h"

namespace appserver {

// As one piece: calls run side by side.
void log_line(std::u16string_view text) {
    const std::string line = win::to_utf8(text) + '\n';
    std::fwrite(line.data(), 1, line.size(), stderr);
}

void log_step(std::u16string_view step, bool is_done, std::u16string_view name) {
    static const bool is_wanted = std::getenv("MIR_LOGFILE");
    if (is_wanted)
        log_line(std::u16string(u"COV_Object::")
                     .append(step)
                     .append(is_done ? u" succeeded for " : u" failed for ")
                     .append(name));
}

}  // namespace appserver
