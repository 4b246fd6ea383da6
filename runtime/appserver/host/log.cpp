/*
 * Writes lines with the local time to standard error; log_step composes the line about a
 * component's step and hands it to log_line.
 */
#include "log.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <string>

#include "win/utf8.h"

namespace appserver {

// Writes the line in one piece, since other threads may be writing, too.
void log_line(std::u16string_view text) {
    char time[32];
    const std::time_t now = std::time(nullptr);
    std::tm parts{};
    std::strftime(time, sizeof time, "%Y-%m-%d %H:%M:%S ", localtime_r(&now, &parts));
    const std::string line = time + win::to_utf8(text) + '\n';
    std::fwrite(line.data(), 1, line.size(), stderr);
}

void log_step(std::u16string_view step, bool is_done, std::u16string_view name, std::string_view user) {
    // Read once, at the first call, so a later change of the environment has no effect. An empty
    // value turns the log on, too.
    static const bool is_wanted = std::getenv("MIR_LOGFILE");
    if (!is_wanted) return;
    std::u16string text = std::u16string(u"COV_Object::")
                              .append(step)
                              .append(is_done ? u" succeeded for " : u" failed for ")
                              .append(name);
    if (!user.empty()) text += u", called by " + win::from_utf8(user);
    // The user name may hold line breaks; turned into spaces, they can't start what looks like
    // another entry.
    std::ranges::replace_if(
        text, [](char16_t letter) { return letter < u' '; }, u' ');
    log_line(text);
}

}  // namespace appserver
