// The parameters of declared routines, and their text for messages.
#pragma once

#include "objmgr/prototypes.h"
#include "types.h"

namespace quillon {

struct declared_parameter {
    const name* word;  // may be missing
    value_type type;
    pass_mode mode;
};

value_type result_of(unit& unit, ob_group* group, const ob_prototype& prototype);
// Returns what a call needs to know: types and ways of passing.
std::vector<declared_parameter> parameters_of(unit& unit, ob_group* group, const ob_prototype& prototype);
// Returns what a script needs to know: also the names, and the places of decimals.
std::vector<declared_parameter> named_parameters(unit& unit, ob_group* group, const ob_prototype& prototype);

// Returns a text such as "(long count, ref string names[])".
std::u16string text_of(unit& unit, std::span<const declared_parameter> parameters);

struct found_routine {
    ob_group* group;
    const ob_prototype* prototype;
};
// The functions or the events of that name that the class has or inherits.
std::vector<found_routine> routines_named(unit& unit, ob_class_hndl of_class, const name* word,
                                          bool is_event);

}  // namespace quillon
