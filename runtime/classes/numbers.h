// The numbers by which compiled programs and native code know the system classes.
//
// A class has the fields and slots of its ancestor under the same numbers, and its own behind them. An event
// takes the slot of an inherited event with its name, a function that of one with the same name and argument
// types. Where a class text (*.txt) gives a number, the member must get this one; hidden fields fill the gaps
// between such numbers.
#pragma once

#include <memory>
#include <unordered_map>

#include "members.h"

namespace classes {

struct numbered_class {
    class_declaration* declared;
    const numbered_class* ancestor;
    std::vector<prototype> prototypes;  // own ones, each with its slot
    std::uint16_t field_count = 0;      // with the inherited ones, as in `slots`
    std::vector<const prototype*> slots;
};

// Every ancestor stands before its descendants. Mistakes go to the declarations.
std::vector<std::unique_ptr<numbered_class>> number_classes(declarations& all);

}  // namespace classes
