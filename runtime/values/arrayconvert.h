// Conversion of arrays to other item types and bounds.
#pragma once

#include "objmgr/arrays.h"

namespace values {

// What an array is to become. An item type that is a class id belongs to the session's current group.
struct array_form {
    std::uint16_t item_type;
    bool bounded;
    std::uint32_t count = 0;  // number of items of a bounded array
    std::span<const ob_array_bound> bounds = {};
};

// Returns the group that the items' class id belongs to; null for a simple type.
ob_group* group_of_items(COB_THIS* session, std::uint16_t type);

// Makes an array of the form, with uninitialised items: `count` of them if it has no bounds.
ob_array* make_form(COB_THIS* session, const array_form& form, std::uint32_t item_handle,
                    std::uint16_t item_flags, std::uint32_t count);

// Whether the items are arrays, each of which is to fill the fields of an object.
bool describes_objects(COB_THIS* session, ob_array& source, const array_form& form);
ob_array* make_objects(COB_THIS* session, ob_array& source, const array_form& form);

}  // namespace values
