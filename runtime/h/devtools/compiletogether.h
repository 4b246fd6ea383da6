// Compiling entries of one library that may name each other.
//
// All are declared before scripts are compiled: first those whose ancestors are known, until none waits for
// one any more; then all again, as long as that makes more types of members and more constants known. The
// order in which that succeeded has ancestors first, and is kept.
#pragma once

#include <string>
#include <vector>

#include "devtools/sources.h"

namespace devtools {

// Takes the names of compiled entries, whose sources are in the library. False when any has mistakes, which
// the compiler context has then.
bool compile_together(COB_THIS* session, const char16_t* library, std::vector<std::u16string> entries,
                      bool are_declared = false);

// Tells a message of another session's compiler in this one's context, if it has one.
void hand_on(const compiler_message& message, COB_THIS* session);

}  // namespace devtools
