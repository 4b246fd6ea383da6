// Reasons why a class can't be loaded although a library has it.
#pragma once

#include <string>

#include "objmgr/session.h"

namespace objmgr {

// Returns why a library could not be read, or nothing. A class that does not fit is reported only once.
std::u16string library_fault(COB_THIS* session);
// Returns the name of a missing class, followed by library_fault(), if there is one.
std::u16string missing_class(COB_THIS* session, std::u16string name);

// Code may use members of classes that it never looks up, such as those of a function's result. So classes of
// other libraries are compared with those that the group was compiled with before its code first runs.
bool has_uncompared_classes(COB_THIS* session, ob_group* group);
// Loads the classes that are still to be compared, and compares them. Returns false after an error.
[[nodiscard]] bool compare_classes(COB_THIS* session, ob_group* group);

// Returns how many fields a class of another library had when the group was compiled; it may have more by
// now. `class_id` is the group's number for the class. Returns 0 for all other classes.
std::size_t known_fields(COB_THIS* session, ob_group* group, std::uint16_t class_id);

}  // namespace objmgr
