// The parameters of routines that are declared already, and how they are told to people.
#pragma once

#include "prototypes.h"
#include "types.h"

namespace quillon {

struct declared_parameter {
    const name* word;  // may be missing
    value_type type;
    pass_mode mode;
};

// What a call needs to know: types and ways of passing.
std::vector<declared_parameter> parameters_of(unit& unit, ob_group* group, const ob_prototype& prototype);
// What a script needs to know: their names and decimal places, too.
std::vector<declared_parameter> named_parameters(unit& unit, ob_group* group, const ob_prototype& prototype);

// As in "(long count, ref string names[])".
std::u16string text_of(unit& unit, std::span<const declared_parameter> parameters);
// The same for each function or event of that name that the class has.
std::vector<std::u16string> signatures_of(unit& unit, ob_class_hndl of_class, const name* word,
                                          bool is_event);

}  // namespace quillon
