// Declares in a group what an entry says: types with their members, and variables.
#pragma once

#include "signatures.h"

namespace quillon {

struct declared_script {
    const routine* source;
    std::vector<declared_parameter> parameters;
    value_type result;
    ob_index module = no_index;
    std::uint16_t routine_id = no_index;
};
struct declared_class {
    const type_declaration* source;
    ob_class_id id = no_class;
    ob_class_id system_class = no_class;  // the system class that the class descends from
    ob_class_entry* record = nullptr;
    std::vector<declared_script> scripts;
    std::vector<sql_statement*> inherited_cursors;  // those that scripts have used
};

// Returns the classes, ancestors first. A class that can't be declared is reported and left out.
std::vector<declared_class> declare(unit& unit, const source_entry& entry);

}  // namespace quillon
