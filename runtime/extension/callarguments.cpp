// Arguments that extensions add to a call of theirs.
#include "preparedcall.h"
#include "systemtypes/base.h"

using namespace extension;

// Adds an argument. A null one stays a null of the type; one that can't be set is dropped.
template <typename Set>
OVStatus COV_Session::add_argument(OVCallInfo* call, OVType type, OVBool is_null, Set set) {
    if (!call) return ov_no_memory;
    // The first argument of a call without a list creates a prepared call, whose info is copied
    // over the caller's structure. Later arguments then find that same prepared call through it.
    if (!call->arguments) *call = prepared_.emplace_back(*this, ob_called_routine()).info();
    const auto prepared = find_prepared(call);
    if (prepared == prepared_.end()) return ov_no_memory;
    const value_record begins = objmgr::null_of_type(session, session->system_typedef_group, type, false);
    value& added = prepared->add(begins);
    // The argument is already in the list when its value is set, so a failure has to take it off
    // again.
    const OVStatus status = is_null ? ov_ok : set(added);
    if (status != ov_ok) prepared->drop_last();
    return status;
}

// The name picks the setter and the code is the type the argument begins with: the line for Int
// makes AddIntArgument, which starts from a null ov_int and calls SetInt.
#define OV_ADD(name, type, code)                                                                        \
    OVStatus COV_Session::Add##name##Argument(OVCallInfo* call, type given, OVBool is_null) {           \
        return add_argument(call, code, is_null, [&](value& added) { return added.Set##name(given); }); \
    }
OV_ADD(Int, std::int16_t, ov_int)
OV_ADD(Long, std::int32_t, ov_long)
OV_ADD(Real, float, ov_real)
OV_ADD(Double, double, ov_double)
OV_ADD(Decimal, OVDecimal, ov_decimal)
OV_ADD(StringHandle, OVString, ov_string)
OV_ADD(String, text, ov_string)
OV_ADD(Boolean, OVBool, ov_boolean)
OV_ADD(Uint, std::uint16_t, ov_uint)
OV_ADD(Ulong, std::uint32_t, ov_ulong)
OV_ADD(Blob, OVBlob, ov_blob)
OV_ADD(Date, OVDateTime, ov_date)
OV_ADD(Time, OVDateTime, ov_time)
OV_ADD(DateTime, OVDateTime, ov_datetime)
OV_ADD(Char, char16_t, ov_char)
OV_ADD(LongLong, std::int64_t, ov_longlong)
OV_ADD(Array, OVArray, ov_any)
OV_ADD(Byte, std::uint8_t, ov_byte)

OVStatus COV_Session::AddObjectArgument(OVCallInfo* call, OVObject given, OVBool is_null) {
    // A null brings no object to take a class from, so it is typed as kernobject; a given object
    // starts from ov_any.
    const OVType type = is_null ? OVType{system_type::kernobject::id} : OVType{ov_any};
    return add_argument(call, type, is_null, [&](value& added) { return added.SetObject(given); });
}
