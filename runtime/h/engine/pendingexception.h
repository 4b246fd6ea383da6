// The pending exception, for those who carry it from one session to another.
#pragma once

#include "engine/engine.h"

namespace engine {
// In place of the one that was pending; null for none. The object keeps the place that it tells.
void set_pending_exception(COB_THIS* session, OB_OBJECT* exception);
// What a runtime error tells, freed with rt_free_error_struct; null for any other object.
rt_error_record* error_of_exception(COB_THIS* session, OB_OBJECT* exception);
// How many errors no script has caught yet: the pending one, and those that wait for a destructor or the end
// of a finally block. What was begun when there were fewer is ended by an error.
std::uint32_t errors_on_their_way(const COB_THIS* session);
}  // namespace engine
