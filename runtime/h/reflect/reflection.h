// What reflection keeps in a session.
#pragma once

#include <string_view>

#include "objmgr/session.h"

class OB_RUNTIME_CLASS;

namespace reflection {
// Drops the cached lists of class members. To be called by code that changes a class or takes a group out of
// the session's table.
void free_caches(COB_THIS* session);
}  // namespace reflection
// Called when a run ends. From then on all functions of definitions that are still held return
// reflection::not_found.
void ob_free_reflection_sessions(COB_THIS* session);

namespace reflection {
// The slot of the class's function or event that fits arguments of these types best, written as in
// "ref long, string[1 to 10]"; 65535 for none.
std::uint16_t find_routine_by_types(COB_THIS* session, OB_RUNTIME_CLASS* its_class, const char16_t* name,
                                    bool is_event, std::u16string_view types);

// Make a session for looking into libraries, which runs none of their scripts and shares the system classes
// of `asking`; and end a session with its heap. The thread's current session stays as it is.
COB_THIS* open_types(COB_THIS* asking, const std::vector<std::u16string>& libraries);
void end_with_heap(COB_THIS* session);
}  // namespace reflection
