// What the five functions of an open class are given (objmgr/openclasses.h).
#pragma once

#include "automation/dispatcher.h"
#include "objmgr/arrays.h"
#include "sysfunc/arguments.h"
#include "systemtypes/enumerations.h"

namespace automation {

inline ob_array* array_in(const value_record* argument) {
    return argument && argument->is_array() ? argument->pointer<ob_array>() : nullptr;
}

// Reads a count and an array of subscripts. With `missing_are_0` there are as many as the count tells.
inline std::vector<std::int32_t> read_subscripts(sysfunc::arguments& given, bool missing_are_0 = false) {
    const std::uint16_t count = given.uint_number();
    std::vector<std::int32_t> subscripts;
    for (const value_record* each : items_of(array_in(given.value()), count))
        subscripts.push_back(each->as_long());
    if (missing_are_0) subscripts.resize(count);
    return subscripts;
}

// Whether the value is `asstatement`, which says that no result is wanted.
inline bool is_call_type(const value_record& value) {
    return value.type == system_type::olefunctioncalltype::id && !value.is_packet();
}

}  // namespace automation
