// Translates types of the bus to those of automation, and builds arrays.
#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

#include "com/array.h"

namespace combus {

struct number {
    VARTYPE type;
    std::size_t size;  // bytes in a message
};
// Returns nothing for types that are no numbers. Truth values count as numbers.
std::optional<number> number_type(std::string_view type);
// Whether messages take and give arrays of this type in one piece.
inline bool is_in_one_piece(std::string_view items) { return items != "b" && number_type(items); }

// The VARTYPE of an array's items for this type on the bus.
VARTYPE type_of_items(std::string_view type);
// Whether the items are arrays that add a dimension to the one around them. Arrays of bytes are values.
bool is_inner_array(std::string_view items);

// Gives the items of an array another type. False when one can't have it; nothing has changed then.
bool change_items(com::variant& given, VARTYPE wanted);

// Turns an array of arrays into one with several dimensions, the outer array's first. Returns it as it is
// where lengths or types differ. Without memory the result is the array as it is, or null.
com::owned_array with_dimensions(com::owned_array outer, std::string_view items);

}  // namespace combus
