// Addresses as programs and people write them.
#pragma once

#include <string>
#include <string_view>

namespace browser {

// With a scheme: a file if there is one, else a page of the web, or one of this machine.
std::string whole_address(std::u16string_view typed);

// Of this machine, also where only its source is shown.
bool is_file(std::string_view address);

// Whether a page with this address may open a window with that one: pages of the web, what it has made
// itself, and from a file others. A script in an address would run in whatever document is there by then.
bool may_open(std::string_view page, std::string_view wanted);

// Whether both have the same scheme, host and port.
bool is_same_server(std::string_view one, std::string_view other);

// Whether another program opens it, after a question.
bool is_for_others(std::string_view address);

// The number of a failure that the engine names, such as "ERR_NAME_NOT_RESOLVED"; that of "ERR_FAILED" for
// others.
int number_of_failure(std::string_view name);

}  // namespace browser
