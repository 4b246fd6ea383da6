// Windows, user objects, tabs and menus make their parts themselves.
//
// A class of theirs that has no script for `create` gets one. It runs the ancestor's, makes each part in the
// order of the source and enters it into `control[]` or `item[]`, and makes the menu that `menuname` names. A
// class that extends a part leaves making it to the ancestor, which does so by name.
#pragma once

#include "declare.h"
#include "scope.h"

namespace quillon {

// Null when the class makes nothing, or writes its own.
const routine* script_for_parts(unit& unit, const source_entry& entry, const declared_class& made);

// What a field of a system class begins with. Some take texts that people write in place of what is stored:
// a shortcut such as "Ctrl+S", and the name of a menu without its namespace.
expression* initial_of_system_field(unit& unit, name_scope& scope, const declared_class& made,
                                    const variable& field);

}  // namespace quillon
