// What a server tells on its standard error.
#pragma once

#include <string_view>

namespace appserver {

// With the time.
void log_line(std::u16string_view text);
// What components do, such as "activate", which is told when the environment has MIR_LOGFILE. The client
// has chosen the name itself, which proves nothing.
void log_step(std::u16string_view step, bool is_done, std::u16string_view name, std::string_view user = {});

}  // namespace appserver
