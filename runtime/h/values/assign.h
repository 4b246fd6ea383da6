// Assignment to variables, fields and array items, directly or through reference packets.
//
// The target takes over texts, blobs, dates, times and arrays: the caller gives them up, even if the
// assignment fails. Numbers stay the caller's, and so does its hold of an object. A target gets its new value
// before the old one is released, since the release may run a script, and the new value may be a part of the
// old one. The target keeps its declared type.
//
// A number that needs a cell has one in the heap, or its slot's own if it lies on the session's stacks.
#pragma once

#include "objmgr/arrays.h"
#include "values/numbers.h"

struct shr_datetime;

// In a packet to a variable, item_index tells whether that is an item of an array (engine/itemplaces.h).
enum refpak_kind : std::uint32_t { refpak_variable = 0, refpak_field = 1, refpak_field_item = 2 };

using ot_update_callback = std::uint32_t (*)(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                             std::uint32_t item);

#pragma pack(push, 1)
struct ot_refpak {
    std::uint32_t kind;
    std::uint16_t class_group;
    std::uint16_t type;
    std::uint16_t flags;
    void* target;  // the value record, or the object that the packet holds
    std::uint32_t field_index;
    ot_update_callback update_callback;
    std::uint32_t item_index;
};
#pragma pack(pop)
static_assert(sizeof(ot_refpak) == 34);

// Build a packet, which the caller frees. It holds its object, and its target becomes null when that ends.
OV_EXPORT ot_refpak* ot_build_simple_refpak(COB_THIS* session, value_record* record,
                                            std::uint16_t class_group);
OV_EXPORT ot_refpak* ot_build_field_refpak(COB_THIS* session, std::uint16_t class_group, OB_OBJECT* object,
                                           std::uint32_t field, std::uint32_t unused, std::uint32_t callback);
OV_EXPORT ot_refpak* ot_build_obinst_field_refpak(COB_THIS* session, std::uint32_t unused,
                                                  std::uint16_t class_group, OB_OBJECT* object,
                                                  std::uint32_t field, std::uint32_t item);
// Frees the packet of a record that carries it.
OV_EXPORT std::uint32_t rtReferenceArgFree(COB_THIS* session, value_record* record);

namespace objmgr {

// Makes a record carry a packet. It shows the flags and the type of the value behind the packet.
inline void carry_packet(value_record* record, const void* packet, std::uint16_t flags, std::uint16_t type) {
    record->set_pointer(packet);
    record->flags = (flags & ~value_flag::reference_mode) | value_flag::reference_packet;
    record->type = type;
}
// Gives a record a new packet to the variable. Null, and the record stays as it was, when memory runs out.
ot_refpak* refer_to(COB_THIS* session, value_record* record, value_record* variable,
                    std::uint16_t class_group);

}  // namespace objmgr

OV_EXPORT void ot_assign_ref_int(COB_THIS* session, ot_refpak* packet, std::int16_t value,
                                 std::uint32_t null);
OV_EXPORT void ot_assign_ref_uint(COB_THIS* session, ot_refpak* packet, std::uint16_t value,
                                  std::uint32_t null);
OV_EXPORT void ot_assign_ref_byte(COB_THIS* session, ot_refpak* packet, std::uint8_t value,
                                  std::uint32_t null);
OV_EXPORT void ot_assign_ref_bool(COB_THIS* session, ot_refpak* packet, std::int16_t value,
                                  std::uint32_t null);
OV_EXPORT void ot_assign_ref_char(COB_THIS* session, ot_refpak* packet, char16_t value, std::uint32_t null);
OV_EXPORT void ot_assign_ref_enum(COB_THIS* session, ot_refpak* packet, std::int16_t value,
                                  std::uint32_t null, std::uint16_t type);
OV_EXPORT void ot_assign_ref_long(COB_THIS* session, ot_refpak* packet, std::int32_t value,
                                  std::uint32_t null);
OV_EXPORT void ot_assign_ref_ulong(COB_THIS* session, ot_refpak* packet, std::uint32_t value,
                                   std::uint32_t null);
OV_EXPORT void ot_assign_ref_longptr(COB_THIS* session, ot_refpak* packet, std::int64_t value,
                                     std::uint32_t null);
OV_EXPORT void ot_assign_ref_float(COB_THIS* session, ot_refpak* packet, float value, std::uint32_t null);
OV_EXPORT void ot_assign_ref_double(COB_THIS* session, ot_refpak* packet, double value, std::uint32_t null);
OV_EXPORT void ot_assign_ref_longlong(COB_THIS* session, ot_refpak* packet, std::int64_t value,
                                      std::uint32_t null);
OV_EXPORT void ot_assign_ref_dec(COB_THIS* session, ot_refpak* packet, const shr_dec* value,
                                 std::uint32_t null);
OV_EXPORT void ot_assign_ref_string(COB_THIS* session, ot_refpak* packet, char16_t* value,
                                    std::uint32_t null);
OV_EXPORT void ot_assign_ref_blob(COB_THIS* session, ot_refpak* packet, ob_blob* value, std::uint32_t null);
OV_EXPORT void ot_assign_ref_date(COB_THIS* session, ot_refpak* packet, shr_datetime* value,
                                  std::uint32_t null);
OV_EXPORT void ot_assign_ref_time(COB_THIS* session, ot_refpak* packet, shr_datetime* value,
                                  std::uint32_t null);
OV_EXPORT void ot_assign_ref_datetime(COB_THIS* session, ot_refpak* packet, shr_datetime* value,
                                      std::uint32_t null);
OV_EXPORT std::uint32_t ot_assign_ref_obinst(COB_THIS* session, ot_refpak* packet, OB_OBJECT* value,
                                             std::uint32_t null, std::uint16_t type);
OV_EXPORT void ot_assign_ref_array(COB_THIS* session, ot_refpak* packet, ob_array* value, std::uint32_t null,
                                   std::uint16_t item_type);
OV_EXPORT void ot_assign_ref_any(COB_THIS* session, ot_refpak* packet, value_record* source,
                                 std::uint16_t declared);

// Stores the source, converted to the target's declared type, and empties it, except for its hold of an
// object. Returns 0, and changes nothing, when the target can't take it; another class also raises an error.
OV_EXPORT std::uint32_t ot_set_lvalue(COB_THIS* session, std::uint16_t class_group, value_record* target,
                                      value_record* source, std::uint32_t check_class);
OV_EXPORT void ot_assign_lvalue_array(COB_THIS* session, value_record* target, ob_array* value,
                                      std::uint32_t null);
OV_EXPORT void ot_assign_lvalue_dec(COB_THIS* session, value_record* target, const shr_dec* value,
                                    std::uint32_t null);
OV_EXPORT void ot_assign_lvalue_double(COB_THIS* session, value_record* target, double value,
                                       std::uint32_t null);
OV_EXPORT void ot_assign_lvalue_longlong(COB_THIS* session, value_record* target, std::int64_t value,
                                         std::uint32_t null);
OV_EXPORT void ot_assign_lvalue_blob(COB_THIS* session, value_record* target, ob_blob* value,
                                     std::uint32_t null);
OV_EXPORT void ot_assign_lvalue_obinst(COB_THIS* session, value_record* target, OB_OBJECT* value,
                                       std::uint32_t null);
OV_EXPORT std::uint32_t ot_assign_lvalue_obinst_checked(COB_THIS* session, value_record* target,
                                                        OB_OBJECT* value, std::uint32_t null,
                                                        std::uint16_t class_group);
// Stores a value of any type. A declared type that is not any becomes the target's type.
OV_EXPORT void ot_assign_lvalue_any(COB_THIS* session, value_record* target, value_record* source,
                                    std::uint16_t declared);
OV_EXPORT ob_flag ot_assign_global_var_obinst(COB_THIS* session, const char16_t* name, OB_OBJECT* object);
OV_EXPORT OB_OBJECT* ot_create_obinst_at_lval(COB_THIS* session, ot_refpak** packet, std::uint32_t unused,
                                              OB_OBJECT* parent);
OV_EXPORT OB_OBJECT* ot_create_obinst_with_name(COB_THIS* session, ot_refpak** packet, std::uint32_t unused,
                                                const char16_t* class_name, OB_OBJECT* parent);

OV_EXPORT ob_blob* ot_string_to_binary(COB_THIS* session, const char16_t* text, std::uint32_t encoding,
                                       std::uint32_t terminator);
OV_EXPORT ob_blob* ot_bytearray_to_binary(COB_THIS* session, ob_array* array);
OV_EXPORT ob_blob* ot_any_to_binary(COB_THIS* session, value_record* record);

namespace values {

// The flags that a target keeps whatever it gets: how it is declared, and whether it takes any type.
inline constexpr std::uint16_t kept_flags = 0x0300 | value_flag::takes_any;

// Releases the value that the place held before it got its new one.
void let_go(COB_THIS* session, value_record* place, const value_record& old);

// Whether the record, whose type is a class id of the group, may hold the object. Raises the error if not.
bool check_class(COB_THIS* session, const value_record& target, OB_OBJECT* object, std::uint16_t class_group);

// Returns the object, or a copy of it if the type is a structure. Null after an error.
OB_OBJECT* copy_if_structure(COB_THIS* session, std::uint16_t type, OB_OBJECT* object,
                             std::uint16_t class_group);

// Stores null in the form that the target's type needs.
void store_null(COB_THIS* session, value_record* target);
inline bool is_number_in_cell(const value_record& value) {
    return !value.is_array() &&
           (value.type == type_double || value.type == type_decimal || value.type == type_longlong);
}
void* make_number_cell(COB_THIS* session, value_record* target, std::size_t size);
void put_null_number(COB_THIS* session, value_record* target);

inline void put_null(value_record* target, bool null) {
    target->flags =
        static_cast<std::uint16_t>((target->flags & ~value_flag::null) | (null ? value_flag::null : 0));
}

template <std::uint16_t type>
inline void store_number(COB_THIS* session, value_record* target, const numbers::number<type>& value,
                         bool null) {
    if constexpr (numbers::storage_of<type>::in_cell) {
        if (null) return put_null_number(session, target);
        void* cell = target->kind() == storage_kind::heap && target->bits
                         ? target->pointer<void>()
                         : make_number_cell(session, target, sizeof value);
        if (!cell) return;
        __builtin_memcpy(cell, &value, sizeof value);
    } else {
        numbers::put_inline<type>(*target, value);
    }
    put_null(target, null);
}

// Stores a number, and rounds decimals to the target's places.
template <std::uint16_t type>
inline void store_as_declared(COB_THIS* session, value_record* target, const numbers::number<type>& value,
                              bool null) {
    if constexpr (type == type_decimal)
        ot_assign_lvalue_dec(session, target, &value, null);
    else
        store_number<type>(session, target, value, null);
}
// Stores a number as store_as_declared does, through a packet.
template <std::uint16_t type>
void assign_number(COB_THIS* session, const ot_refpak* packet, const numbers::number<type>& value, bool null);

// Stores a value as ot_set_lvalue does, through a packet. The value's data is used up.
void assign_value(COB_THIS* session, const ot_refpak* packet, value_record value);

// Stores a text, date or time. The target owns the cell from now on.
inline void store_cell(COB_THIS* session, value_record* target, void* cell, bool null) {
    value_record old = *target;
    target->set_pointer(cell);
    target->flags = static_cast<std::uint16_t>(
        (old.flags & ~(value_flag::storage | value_flag::reference_mode | value_flag::null)) |
        (value_word::heap & value_flag::storage) | (null ? value_flag::null : 0));
    if (old.bits) let_go(session, target, old);
}

}  // namespace values
