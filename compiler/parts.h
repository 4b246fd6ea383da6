// Scripts that create the parts of windows, user objects, tabs and menus.
//
// A class without a script for `create` gets one. It runs the ancestor's, creates each part in the order of
// the source, enters it into `control[]` or `item[]`, and creates the menu that `menuname` names. A class
// that extends a part leaves creating it to the ancestor, which does so by name.
#pragma once

#include "declare.h"
#include "scope.h"

namespace quillon {

// Returns null when the class has no parts, or a script of its own.
const routine* script_for_parts(unit& unit, const source_entry& entry, const declared_class& made);

// Returns the initial value of a field of a system class. Some fields take texts in place of what is stored:
// a shortcut such as "Ctrl+S", and the name of a menu without its namespace.
expression* initial_of_system_field(unit& unit, name_scope& scope, const declared_class& made,
                                    const variable& field);

}  // namespace quillon
