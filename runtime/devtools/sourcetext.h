// The source entry of a group, made from the texts that the group holds.
#pragma once

#include <string>

#include "group.h"

namespace devtools {

// Every text ends with a line end. Empty when the group holds none.
std::u16string source_text(COB_THIS* session, ob_group* group);

// Declares the functions of a class ahead of their scripts. The text lies with the class; without functions
// it has none.
void write_forward_prototypes(COB_THIS* session, ob_group* group, ob_class_entry& record);

}  // namespace devtools
