// Constants of groups and of the running routine.
#pragma once

#include "session.h"

// Address of the constant, in the group's pool or in the current routine's; null when there is none.
OV_EXPORT void* ob_get_const(COB_THIS* session, ob_group* group, std::uint32_t reference);
OV_EXPORT void* ob_get_group_const(COB_THIS* session, std::uint16_t group_id, std::uint32_t reference);
