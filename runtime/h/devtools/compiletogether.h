// Compiling entries of one library that may name each other.
//
// All entries are declared before any script is compiled: first those whose ancestors are known, until no
// entry waits for its ancestor; then all again, as long as more types of members and constants become known.
// The order in which the entries could be declared has ancestors first, and is kept.
#pragma once

#include <string>
#include <vector>

#include "devtools/sources.h"

namespace devtools {

// Compiles the entries from their sources in the library. False when one has a mistake; the messages are in
// the compiler context then.
bool compile_together(COB_THIS* session, const char16_t* library, std::vector<std::u16string> entries,
                      bool are_declared = false);

// Copies a message of another session's compiler to this one's context, if it has one.
void hand_on(const compiler_message& message, COB_THIS* session);

}  // namespace devtools
