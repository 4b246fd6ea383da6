// The pending exception, for code that carries it from one session to another.
#pragma once

#include "engine/engine.h"

namespace engine {
// Replaces the pending exception; null leaves none. The exception's place in the script stays as it is.
void set_pending_exception(COB_THIS* session, OB_OBJECT* exception);
// Returns what a runtime error tells, which rt_free_error_struct frees; null for any other object.
rt_error_record* error_of_exception(COB_THIS* session, OB_OBJECT* exception);
// Returns how many errors no script has caught yet: the pending one, and those that wait for a destructor or
// the end of a finally block. If there are more than when some work began, an error has ended it.
std::uint32_t errors_on_their_way(const COB_THIS* session);
}  // namespace engine
