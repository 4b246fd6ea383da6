// Addresses as programs and people write them.
#pragma once

#include <string>
#include <string_view>

namespace browser {

// With a scheme: a file if there is one, else a page of the web, or one of this machine.
std::string whole_address(std::u16string_view typed);

// The number of a failure that the engine names, such as "ERR_NAME_NOT_RESOLVED"; that of "ERR_FAILED" for
// others.
int number_of_failure(std::string_view name);

}  // namespace browser
