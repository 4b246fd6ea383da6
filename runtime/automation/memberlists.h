// Lists for those who write programs: what a connected object can do, and which classes there are.
#pragma once

#include "automation/dispatcher.h"

namespace automation {

// Leaves the box alone when the object tells nothing of itself.
outcome list_members(dispatcher& of, const ole_members_request* request);
outcome list_class_names(HWND box, bool is_drop_down);

}  // namespace automation
