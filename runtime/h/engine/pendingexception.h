// The pending exception, for those who carry it from one session to another.
#pragma once

#include "engine/engine.h"

// In place of the one that was pending; null for none. The object keeps the place that it tells.
void rt_set_pending_exception(COB_THIS* session, OB_OBJECT* exception);
// What a runtime error tells, freed with rt_free_error_struct; null for any other object.
rt_error_record* rt_exception_error_struct(COB_THIS* session, OB_OBJECT* exception);
