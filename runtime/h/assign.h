// Assignment to variables, fields and array items, directly or through reference packets.
//
// What is stored passes into the target: texts, blobs, dates and times are given up by the caller; numbers
// stay the caller's. A new object is held before the old one is let go, and a store keeps the target's own
// state bits.
#pragma once

#include "arrays.h"

// Stores values of the script types into a target, which is a value record or a field of an
// object. An ot_refpak says where: the ot_build functions make one, and the ot_assign_ref
// functions store through it. The ot_assign_lvalue functions take the target's record itself, for
// callers that already have it. A plain C++ number can't express null, so null comes as an
// argument of its own beside the value.
struct shr_dec;
struct shr_datetime;

// Tells what ot_refpak::target points to: a value record for refpak_variable, an object for the
// other two. The fixed 32-bit base type matches the width of kind in the packet.
enum refpak_kind : std::uint32_t { refpak_variable = 0, refpak_field = 1, refpak_field_item = 2 };

using ot_update_callback = std::uint32_t (*)(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                             std::uint32_t item);

#pragma pack(push, 1)
// Packing puts target at offset 10 and update_callback at 22, so both pointers are misaligned.
// Read and write them through the structure, not through a pointer to the member.
struct ot_refpak {
    std::uint32_t kind;
    std::uint16_t class_group;
    std::uint16_t type;
    std::uint16_t flags;
    void* target;  // the value record, or the object, which it holds
    std::uint32_t field_index;
    // Its object, field and item arguments match target, field_index and item_index, so it suits
    // packets for fields.
    ot_update_callback update_callback;
    std::uint32_t item_index;
};
#pragma pack(pop)
// The sum is 4 + 2 + 2 + 2 + 8 + 4 + 8 + 4 = 34 with 8-byte pointers. With 4-byte ones it would be
// 26, and the build stops.
static_assert(sizeof(ot_refpak) == 34);

// The packet refers to the record by address, so the record has to stay in place for as long as
// the packet is in use.
OV_EXPORT ot_refpak* ot_build_simple_refpak(COB_THIS* session, value_record* record,
                                            std::uint16_t class_group);
OV_EXPORT ot_refpak* ot_build_field_refpak(COB_THIS* session, std::uint16_t class_group, OB_OBJECT* object,
                                           std::uint32_t field, std::uint32_t unused, std::uint32_t callback);
OV_EXPORT ot_refpak* ot_build_obinst_field_refpak(COB_THIS* session, std::uint32_t unused,
                                                  std::uint16_t class_group, OB_OBJECT* object,
                                                  std::uint32_t field, std::uint32_t item);
OV_EXPORT std::uint32_t rtReferenceArgFree(COB_THIS* session, value_record* record);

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
// Has the same C++ value type as ot_assign_ref_longlong. The function's name alone tells the two
// apart, so they can't become overloads.
OV_EXPORT void ot_assign_ref_longptr(COB_THIS* session, ot_refpak* packet, std::int64_t value,
                                     std::uint32_t null);
OV_EXPORT void ot_assign_ref_float(COB_THIS* session, ot_refpak* packet, float value, std::uint32_t null);
OV_EXPORT void ot_assign_ref_double(COB_THIS* session, ot_refpak* packet, double value, std::uint32_t null);
OV_EXPORT void ot_assign_ref_longlong(COB_THIS* session, ot_refpak* packet, std::int64_t value,
                                      std::uint32_t null);
// A number, though passed by pointer: const marks that the caller keeps it, unlike the pointers of
// texts, blobs and dates.
OV_EXPORT void ot_assign_ref_dec(COB_THIS* session, ot_refpak* packet, const shr_dec* value,
                                 std::uint32_t null);
// The text has to be one that can be given up. After the call the caller can't free it or store
// the same pointer in a second target.
OV_EXPORT void ot_assign_ref_string(COB_THIS* session, ot_refpak* packet, char16_t* value,
                                    std::uint32_t null);
OV_EXPORT void ot_assign_ref_blob(COB_THIS* session, ot_refpak* packet, ob_blob* value, std::uint32_t null);
// Dates, times and datetimes share one structure, so the choice among these three functions is
// what tells them apart.
OV_EXPORT void ot_assign_ref_date(COB_THIS* session, ot_refpak* packet, shr_datetime* value,
                                  std::uint32_t null);
OV_EXPORT void ot_assign_ref_time(COB_THIS* session, ot_refpak* packet, shr_datetime* value,
                                  std::uint32_t null);
OV_EXPORT void ot_assign_ref_datetime(COB_THIS* session, ot_refpak* packet, shr_datetime* value,
                                      std::uint32_t null);
// Holding the new object first matters when it is already in the target. With one reference its
// count goes 1, 2, 1; letting go first would take it to 0 and end the object before it is stored.
OV_EXPORT std::uint32_t ot_assign_ref_obinst(COB_THIS* session, ot_refpak* packet, OB_OBJECT* value,
                                             std::uint32_t null, std::uint16_t type);
OV_EXPORT void ot_assign_ref_array(COB_THIS* session, ot_refpak* packet, ob_array* value, std::uint32_t null,
                                   std::uint16_t item_type);
OV_EXPORT void ot_assign_ref_any(COB_THIS* session, ot_refpak* packet, value_record* source,
                                 std::uint16_t declared);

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
// Reports nothing back. Where the class may not fit, use ot_assign_lvalue_obinst_checked, which
// gets the group and returns a result.
OV_EXPORT void ot_assign_lvalue_obinst(COB_THIS* session, value_record* target, OB_OBJECT* value,
                                       std::uint32_t null);
OV_EXPORT std::uint32_t ot_assign_lvalue_obinst_checked(COB_THIS* session, value_record* target,
                                                        OB_OBJECT* value, std::uint32_t null,
                                                        std::uint16_t class_group);
OV_EXPORT void ot_assign_lvalue_any(COB_THIS* session, value_record* target, value_record* source,
                                    std::uint16_t declared);
OV_EXPORT ob_flag ot_assign_global_var_obinst(COB_THIS* session, const char16_t* name, OB_OBJECT* object);
// No class is named here, unlike in ot_create_obinst_with_name, so the packet has to supply it.
// The packet is passed by the address of the caller's pointer, which the call can change; read it
// again afterwards.
OV_EXPORT OB_OBJECT* ot_create_obinst_at_lval(COB_THIS* session, ot_refpak** packet, std::uint32_t unused,
                                              OB_OBJECT* parent);
OV_EXPORT OB_OBJECT* ot_create_obinst_with_name(COB_THIS* session, ot_refpak** packet, std::uint32_t unused,
                                                const char16_t* class_name, OB_OBJECT* parent);

// The text is const and stays the caller's, unlike one given to ot_assign_ref_string. The
// resulting blob can go on to ot_assign_ref_blob, which takes it over.
OV_EXPORT ob_blob* ot_string_to_binary(COB_THIS* session, const char16_t* text, std::uint32_t encoding,
                                       std::uint32_t terminator);
OV_EXPORT ob_blob* ot_bytearray_to_binary(COB_THIS* session, ob_array* array);
OV_EXPORT ob_blob* ot_any_to_binary(COB_THIS* session, value_record* record);
