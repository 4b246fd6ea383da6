// Values that an object doesn't store: a routine of its class computes them.
#pragma once

#include "objmgr/objects.h"

struct ob_indirect_value {
    const char16_t* getter;     // null when no routine computes the value
    std::uint16_t type;         // the type of a value without getter
    const char16_t* item_name;  // the item's name, when the value is an item of a system enumeration
};

// Returns the session's last result, which rtReturnValFree releases; null when the routine fails. Without a
// getter, returns a null value of the type, which the caller frees with ob_free_memory.
OV_EXPORT value_record* ob_get_indirect_obdata(COB_THIS* session, OB_OBJECT* object,
                                               ob_indirect_value* wanted);
