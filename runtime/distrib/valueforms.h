#pragma once

#include "shr/datetime.h"
#include "values/value.h"

namespace distrib {

// How texts show a value of one of the three types.
constexpr int datetime_kind(std::uint16_t type) {
    return type == type_date ? shr_kind_date : type == type_time ? shr_kind_time : shr_kind_datetime;
}

}  // namespace distrib

namespace distrib::form {

inline constexpr std::uint8_t reference = 0x78, array = 0x79, enumerated = 0x7A, structure = 0x7C,
                              no_object = 0x7D, object = 0x7E;
inline constexpr std::uint8_t null_bit = 0x80, bounded_bit = 0x80;

// Whether values of the type stand under its number.
constexpr bool is_simple(std::uint16_t type) {
    return type <= type_longptr && type != type_cursor && type != type_dbproc && type != type_basictype;
}

}  // namespace distrib::form
