// Lists for programmers: the members of a connected object, and the names of classes.
#pragma once

#include "automation/dispatcher.h"

namespace automation {

// Leaves the box alone when the object describes no members.
outcome list_members(dispatcher& of, const ole_members_request* request);
outcome list_class_names(HWND box, bool is_drop_down);

}  // namespace automation
