#pragma once

#include "shr/datetime.h"
#include "values/value.h"

namespace distrib {

// The kind that the functions for dates and times take for a type.
constexpr int datetime_kind(std::uint16_t type) {
    return type == type_date ? shr_kind_date : type == type_time ? shr_kind_time : shr_kind_datetime;
}

}  // namespace distrib

namespace distrib::form {

inline constexpr std::uint8_t reference = 0x78, array = 0x79, enumerated = 0x7A, structure = 0x7C,
                              no_object = 0x7D, object = 0x7E;
inline constexpr std::uint8_t null_bit = 0x80, bounded_bit = 0x80;

// Whether messages have values of the type; the number of the type is then their form.
constexpr bool is_simple(std::uint16_t type) {
    return type <= type_longptr && type != type_cursor && type != type_dbproc && type != type_basictype;
}

}  // namespace distrib::form
