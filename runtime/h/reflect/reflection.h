// What reflection keeps in a session.
#pragma once

#include <string_view>

#include "objmgr/session.h"

class OB_RUNTIME_CLASS;

namespace reflection {
// The lists of what classes have; they are made anew when they are needed. Code that changes a class or takes
// a group out of the session's table calls this.
void free_caches(COB_THIS* session);
}  // namespace reflection
// When a run ends: definitions that are still held answer no more questions.
void ob_free_reflection_sessions(COB_THIS* session);

namespace reflection {
// The slot of the class's function or event that fits arguments of these types best, written as in
// "ref long, string[1 to 10]"; 65535 for none.
std::uint16_t find_routine_by_types(COB_THIS* session, OB_RUNTIME_CLASS* its_class, const char16_t* name,
                                    bool is_event, std::u16string_view types);

// A session that tells what the libraries hold, and runs no script of theirs. The system classes are those of
// the session that asks. The second ends any session together with its heap. The thread stays with its own.
COB_THIS* open_types(COB_THIS* asking, const std::vector<std::u16string>& libraries);
void end_with_heap(COB_THIS* session);
}  // namespace reflection
