// What a server tells on its standard error.
#pragma once

#include <string_view>

namespace appserver {

void log_line(std::u16string_view text);

}  // namespace appserver
