// Holders of object instances, and the collection of those that nobody holds.
#pragma once

#include "session.h"

// Removes a holder (a value record, or any pointer) from those of the object it names. An object that loses its
// last holder is destroyed.
OV_EXPORT void ob_clear_instance_ref(COB_THIS* session, void* holder);
// Unless forced, at most once in the session's interval. Always gives 0.
OV_EXPORT std::uint32_t ob_run_garbage_collection(COB_THIS* session, std::uint32_t forced);
