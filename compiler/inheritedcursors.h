// Cursors and procedures that a class declares among its fields, for descendants in other entries.
//
// These may have the compiled entry alone, so the class keeps what was written, as a field that nobody sees.
// A descendant compiles it as if it stood there: the names mean what they mean to the class that declares
// them. To the runtime it is the same cursor, since its number is made of the class's name.
#pragma once

#include "declare.h"

namespace quillon {

// False when there is no room for it.
[[nodiscard]] bool keep_cursor(unit& unit, const declared_class& made, sql_statement& declared);

struct inherited_cursor {
    sql_statement* declared = nullptr;  // null for none
    ob_class_id class_id = no_class;    // that declares it, as this entry names it
};
inherited_cursor find_inherited_cursor(unit& unit, const declared_class& heir, const name* word);

}  // namespace quillon
