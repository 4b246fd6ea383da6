// The server's log, on standard error.
#pragma once

#include <string_view>

namespace appserver {

// Writes a line with the time.
void log_line(std::u16string_view text);
// Writes what a component has done, such as "activate", if the environment has MIR_LOGFILE. The user name
// comes from the client and may be wrong.
void log_step(std::u16string_view step, bool is_done, std::u16string_view name, std::string_view user = {});

}  // namespace appserver
