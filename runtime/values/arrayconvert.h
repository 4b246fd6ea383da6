// Arrays turned into others.
#pragma once

#include "objmgr/arrays.h"

namespace values {

// What an array is to become. A class is one that the session's current group knows.
struct array_form {
    std::uint16_t item_type;
    bool bounded;
    std::uint32_t count = 0;  // of a bounded array, as its bounds say
    std::span<const ob_array_bound> bounds = {};
};

// The group that knows the items' class; null for a simple type.
ob_group* group_of_items(COB_THIS* session, std::uint16_t type);

// An array of the form, its items not initialised yet; without bounds it has `count` items.
ob_array* make_form(COB_THIS* session, const array_form& form, std::uint32_t item_handle,
                    std::uint16_t item_flags, std::uint32_t count);

// Whether the items are arrays, each of which is to fill the fields of an object.
bool describes_objects(COB_THIS* session, ob_array& source, const array_form& form);
ob_array* make_objects(COB_THIS* session, ob_array& source, const array_form& form);

}  // namespace values
