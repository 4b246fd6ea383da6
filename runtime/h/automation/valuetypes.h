// Which type of components holds a Quillon value whole.
#pragma once

#include "com/variant.h"
#include "objmgr/status.h"
#include "values/value.h"

namespace automation {

// The VARTYPE for values of the type in `declared`, whose flags tell an enumeration from other classes.
// VT_EMPTY when there is none. For an array this is the type of its items.
constexpr VARTYPE component_type(const value_record& declared) {
    if (is_class_type(declared.type)) return declared.kind() == storage_kind::heap ? VT_DISPATCH : VT_I2;
    switch (declared.type) {
        case type_int: return VT_I2;
        case type_uint:
        case type_char: return VT_UI2;
        case type_long: return VT_I4;
        case type_ulong: return VT_UI4;
        case type_longlong:
        case type_longptr: return VT_I8;
        case type_byte: return VT_UI1;
        case type_real: return VT_R4;
        case type_double: return VT_R8;
        case type_decimal: return VT_DECIMAL;
        case type_string: return VT_BSTR;
        case type_boolean: return VT_BOOL;
        case type_date:
        case type_time:
        case type_datetime: return VT_DATE;
        case type_blob: return VT_ARRAY | VT_UI1;
        case type_any: return VT_VARIANT;
        default: return VT_EMPTY;
    }
}

// The type of a script's variable for this VARTYPE; type_void for what Quillon can't hold.
std::uint16_t type_of_variable(VARTYPE type);

}  // namespace automation
