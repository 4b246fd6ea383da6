// What the types of the bus are in automation, and arrays that both sides build.
#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

#include "com/array.h"

namespace combus {

struct number {
    VARTYPE type;
    std::size_t size;  // in a message
};
// Nothing for all that are no numbers. Truth values are.
std::optional<number> number_type(std::string_view type);
// Whether messages take and give arrays of this type in one piece.
inline bool is_in_one_piece(std::string_view items) { return items != "b" && number_type(items); }

// How an array keeps items of this type.
VARTYPE type_of_items(std::string_view type);
// Such items belong to the dimensions of the array around them. Bytes are one value.
bool is_inner_array(std::string_view items);

// The item at a place in memory, which is empty yet and of the array's type.
void put_item(SAFEARRAY& array, std::size_t place, com::variant item);

// Gives the items of an array another type. False when one can't have it; nothing has changed then.
bool change_items(com::variant& given, VARTYPE wanted);

// An array of arrays as one with several dimensions, the outer one's first; as it is where lengths or types
// differ. Null without memory.
com::owned_array with_dimensions(com::owned_array outer, std::string_view items);

}  // namespace combus
