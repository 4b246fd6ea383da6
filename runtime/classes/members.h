// Turns the lines of a class into prototypes, with one type for each argument, in the order of their slots.
//
// An attribute stands for the functions that read and write it: get_NAME, set_NAME and, for an array,
// item_NAME, get1dlowerbound and getindirectarrayupperbound. The second and the third array of a class have
// getindirectarray2upperbound and getindirectarray3upperbound.
#pragma once

#include <array>

#include "reader.h"

namespace classes {

struct prototype {
    source_line where;
    std::u16string name;
    bool is_event = false;
    bool is_hidden = false;  // only keeps a slot free
    std::optional<std::uint16_t> token;
    signature shape;
    std::string exported;
    std::optional<std::uint16_t> slot;  // from the class text, or from number_classes
    bool only_computes = false;

    // Whether one takes the other's slot in a descendant.
    bool matches(const prototype& other) const;
};

struct attribute_function {
    std::u16string name;  // empty for none
    std::string exported;
    signature shape;
};
// In the order in which an indirect attribute lists them: set, get, low, count, item.
std::array<attribute_function, 5> functions_of(const attribute& declared, unsigned arrays_before);

std::vector<prototype> prototypes_of(declarations& all, const class_declaration& declared);

}  // namespace classes
