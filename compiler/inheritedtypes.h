// Types that come with an ancestor of another entry: the parts and structures that its entry declares, and
// the types of its fields, unless they are main types, which have the name of their entry.
//
// If the descendant's group had no such names, the object manager would declare a descendant of each type,
// and the ancestor's scripts could not assign objects of their own types to the fields any more. So the group
// names the types themselves, before the class is declared.
#pragma once

#include "types.h"

namespace quillon {

void name_inherited_types(unit& unit, const source_entry& entry, ob_class_id ancestor);

}  // namespace quillon
