// What the functions on dates and times share, besides values/moments.h.
#pragma once

#include "sysfunc/arguments.h"
#include "values/moments.h"

namespace sysfunc {

using namespace moments;

inline bool is_moment(const value_record& value) {
    return !value.is_array() &&
           (value.type == type_date || value.type == type_time || value.type == type_datetime);
}

// Returns null for a null value, and for one that is no date, time or datetime.
inline const shr_datetime* moment_in(COB_THIS* session, const value_record& value) {
    if (!is_moment(value) || value.is_null()) return nullptr;
    return static_cast<const shr_datetime*>(ot_get_valptr(session, &value));
}

}  // namespace sysfunc
