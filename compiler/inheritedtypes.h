// Types that come with an ancestor of another entry: the parts and structures that its entry declares, and
// those of its fields that are no main types.
//
// Where the descendant's group has nothing of their names, the object manager declares a descendant of each,
// and the ancestor's scripts could not fill their own fields any more. So the names are given to the types
// themselves, before the class is declared.
#pragma once

#include "types.h"

namespace quillon {

void name_inherited_types(unit& unit, const source_entry& entry, ob_class_id ancestor);

}  // namespace quillon
