// Web addresses, as programs and users write them.
#pragma once

#include <string>
#include <string_view>

namespace browser {

// Adds a missing scheme: "file:" to an absolute path or the name of an existing file, "http:" to a server on
// this machine, and "https:" to all others.
std::string whole_address(std::u16string_view typed);

// Whether the address leads to a file of this machine, also behind "view-source:".
bool is_file(std::string_view address);

// Whether a page with this address may open a window with the wanted one: web pages, documents that it has
// made itself, and from a file other files. Never a script, which would run in whatever document is there by
// then.
bool may_open(std::string_view page, std::string_view wanted);

// Whether both have the same scheme, host and port.
bool is_same_server(std::string_view one, std::string_view other);

// Whether the engine asks the user before another program opens this address.
bool is_for_others(std::string_view address);

// Returns the number for the engine's name of a failure, such as "ERR_TIMED_OUT"; else that of "ERR_FAILED".
int number_of_failure(std::string_view name);

}  // namespace browser
