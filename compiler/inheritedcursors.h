// Cursors and procedures that a class declares among its fields, for descendants in other entries.
//
// A descendant may have only the compiled entry, so the class keeps the text of the declaration in a hidden
// field. The descendant compiles that text with the names that the declaring class sees. To the runtime it is
// the same cursor, since its number is made of the class's name.
#pragma once

#include "declare.h"

namespace quillon {

// False when the group is full.
[[nodiscard]] bool keep_cursor(unit& unit, const declared_class& made, sql_statement& declared);

struct inherited_cursor {
    sql_statement* declared = nullptr;  // null for none
    ob_class_id class_id = no_class;    // the class that declares the cursor, as this entry names it
};
inherited_cursor find_inherited_cursor(unit& unit, const declared_class& heir, const name* word);

}  // namespace quillon
