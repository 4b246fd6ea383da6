// Values that an object doesn't keep but works out: a routine of its class gives them.
#pragma once

#include "objmgr/objects.h"

struct ob_indirect_value {
    const char16_t* getter;     // null for a value that nobody gives
    std::uint16_t type;         // of such a value
    const char16_t* item_name;  // what the first value that was an item of a system enumeration is called
};

// Null when the routine fails. Without one, a null value of the type, which the caller frees with
// ob_free_memory; else the session's last result, which rtReturnValFree releases.
OV_EXPORT value_record* ob_get_indirect_obdata(COB_THIS* session, OB_OBJECT* object,
                                               ob_indirect_value* wanted);
