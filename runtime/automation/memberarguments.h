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

// As many as there are or, where `missing_are_0`, as many as are told.
inline std::vector<std::int32_t> read_subscripts(sysfunc::arguments& given, bool missing_are_0 = false) {
    const std::uint16_t count = given.uint_number();
    std::vector<std::int32_t> subscripts;
    for (const value_record* each : items_of(array_in(given.value()), count))
        subscripts.push_back(each->as_long());
    if (missing_are_0) subscripts.resize(count);
    return subscripts;
}

// `asstatement`: nobody waits for a result.
inline bool is_call_type(const value_record& value) {
    return value.type == system_type::olefunctioncalltype::id && !value.is_packet();
}

}  // namespace automation
