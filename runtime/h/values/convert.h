// Reading and converting values: numbers between the simple types, texts, chars and blobs, constants and
// copies.
#pragma once

#include "objmgr/arrays.h"

struct shr_dec;

// Read a record's number as another type, and leave the record as it is. What does not fit an integer wraps.
OV_EXPORT std::int16_t ot_get_int_value(COB_THIS* session, const value_record* record);
OV_EXPORT std::uint16_t ot_get_uint_value(COB_THIS* session, const value_record* record);
OV_EXPORT std::uint8_t ot_get_byte_value(COB_THIS* session, const value_record* record);
OV_EXPORT std::int32_t ot_get_long_value(COB_THIS* session, const value_record* record);
OV_EXPORT std::uint32_t ot_get_ulong_value(COB_THIS* session, const value_record* record);
OV_EXPORT std::int64_t ot_get_longptr_value(COB_THIS* session, const value_record* record);
OV_EXPORT std::int64_t ot_get_longlong_value(COB_THIS* session, const value_record* record);
OV_EXPORT float ot_get_float_value(COB_THIS* session, const value_record* record);
OV_EXPORT double ot_get_double_value(COB_THIS* session, const value_record* record);
// Returns a new cell, which the caller frees; null for a null record.
OV_EXPORT shr_dec* ot_get_dec_value(COB_THIS* session, const value_record* record);

// Read a record's number as another type, and free the record's own cell.
OV_EXPORT std::int16_t ot_convert_to_int(COB_THIS* session, value_record* record);
OV_EXPORT std::uint16_t ot_convert_to_uint(COB_THIS* session, value_record* record);
OV_EXPORT std::uint8_t ot_convert_to_byte(COB_THIS* session, value_record* record);
OV_EXPORT std::int32_t ot_convert_to_long(COB_THIS* session, value_record* record);
OV_EXPORT std::uint32_t ot_convert_to_ulong(COB_THIS* session, value_record* record);
OV_EXPORT std::int64_t ot_convert_to_longptr(COB_THIS* session, value_record* record);
OV_EXPORT std::int64_t ot_convert_to_longlong(COB_THIS* session, value_record* record);
OV_EXPORT float ot_convert_to_float(COB_THIS* session, value_record* record);
OV_EXPORT double ot_convert_to_double(COB_THIS* session, value_record* record);
OV_EXPORT shr_dec* ot_convert_to_dec(COB_THIS* session, value_record* record);

// Converts a record in place; the caller frees a cell that it owned. Returns 0, and changes nothing, when
// memory runs out. Null values stay null, without a cell. find_conversion returns null if there is none.
using ot_conversion = std::uint32_t (*)(COB_THIS* session, value_record* record);
namespace values {
ot_conversion find_conversion(std::uint16_t source, std::uint16_t target);
}
std::uint32_t ot_cnv_string_to_chararray(COB_THIS* session, value_record* record);
std::uint32_t ot_cnv_chararray_to_string(COB_THIS* session, value_record* record);

// Texts are UTF-16 and end with 0. New texts are cells of the value sub-pool, null when memory runs out.
//
// Returns the text of a string, which its record or group owns, or a new text for a char or a char array.
OV_EXPORT char16_t* ot_get_string_value(COB_THIS* session, const value_record* record);
OV_EXPORT char16_t ot_get_char_value(COB_THIS* session, const value_record* record);
OV_EXPORT char16_t* ot_get_string_from_char(COB_THIS* session, char16_t unit);
OV_EXPORT char16_t* ot_get_string_from_chararray(COB_THIS* session, ob_array* array);
OV_EXPORT value_record* ot_create_chararray_from_string(COB_THIS* session, const char16_t* text,
                                                        value_record* record);
OV_EXPORT value_record* ot_create_bounded_chararray_from_string(COB_THIS* session, const char16_t* text,
                                                                const ob_array_bound* bounds,
                                                                value_record* record);
// Return null when the result would exceed the largest size: the caller raises error 20516.
OV_EXPORT char16_t* ot_string_cat(COB_THIS* session, const char16_t* a, const char16_t* b);
OV_EXPORT ob_blob* ot_binary_cat(COB_THIS* session, const ob_blob* a, const ob_blob* b);
OV_EXPORT char16_t* ot_ansi_upper(COB_THIS* session, char16_t* text);
OV_EXPORT char16_t* ot_ansi_lower(COB_THIS* session, char16_t* text);
OV_EXPORT std::int32_t ot_ansi_strcmp(COB_THIS* session, const char16_t* a, const char16_t* b);
OV_EXPORT std::int32_t ot_swap_utf16_bytes(char16_t* text);

// Texts that grow in place. The first append moves a record's text into a heap block with room to spare,
// which also stores the length: from then on appending costs what is appended. Code that takes the cell out
// of a record and shortens the text in it calls forget_length first.
namespace values {

// In characters without the ending 0, so that the size of a cell in bytes fits in 32 bits.
inline constexpr std::uint32_t longest_text = 0x7FFFFFFE;
inline constexpr std::uint32_t longest_blob = 0xFFFFFFFF - 5;

inline constexpr std::uint32_t unknown_length = 0xFFFFFFFF;

inline void forget_length(char16_t* cell) {
    if (std::uint32_t* length = shr_heap_measure(cell).number) *length = unknown_length;
}

// Whether a string record has a text in a heap block: its own, or one that others share (lastingtexts.h).
inline bool owns_text(const value_record& record) {
    constexpr std::uint16_t bits = value_flag::storage | value_flag::reference_mode | value_flag::array;
    return (record.flags & bits) == (value_word::heap & bits) && record.bits;
}

// Length of a string record that is no reference packet; 0 without a text.
std::uint32_t text_length(COB_THIS* session, const value_record& record);
// Length of an operand's text, which may also lie outside of the heap.
std::uint32_t text_length(COB_THIS* session, const expr_stack_slot& operand);
// Length of a system function's text argument, without looking for the end of a long text.
std::uint32_t argument_length(COB_THIS* session, const value_record& argument);
// Appends for append_text when the cell has no room.
bool append_and_grow(COB_THIS* session, value_record* target, const char16_t* text, std::uint32_t length);

// Appends to a string record that is not null; the text may be a part of the record's own. False after error
// 20516, and then the record is as it was.
inline bool append_text(COB_THIS* session, value_record* target, const char16_t* text, std::uint32_t length) {
    if (owns_text(*target)) {
        auto* cell = target->pointer<char16_t>();
        shr_block_measure measure = shr_heap_measure(cell);
        // With an unknown length `end` is past the end of every block.
        std::uint64_t end = measure.number ? std::uint64_t{*measure.number} + length : unknown_length;
        if (end < measure.size / sizeof(char16_t)) [[likely]] {
            __builtin_memcpy(cell + *measure.number, text, length * sizeof(char16_t));
            cell[end] = 0;
            *measure.number = static_cast<std::uint32_t>(end);
            return true;
        }
    }
    return append_and_grow(session, target, text, length);
}

// Replaces `removed` characters at `place` by a text, which must not be part of the record's own.
bool replace_part(COB_THIS* session, value_record* target, std::size_t place, std::size_t removed,
                  std::u16string_view text);

}  // namespace values

// Gives the record a copy of its constant in the heap, and returns the copy's address.
void* ot_copy_const_to_heap(COB_THIS* session, ob_group* group, value_record* record);
// Makes the record point to its constant in the group's pool, which must not be freed.
OV_EXPORT void* ot_resolve_const_ptr(COB_THIS* session, ob_group* group, value_record* record);
// Move the value into the current group's pool, and return the constant's reference. The first frees the
// record's cell, the second leaves it to the caller. Without success the record stays as it was.
std::uint32_t ot_move_value_to_const(COB_THIS* session, value_record* record, std::uint32_t* success);
std::uint32_t ot_set_value_const_ref(COB_THIS* session, value_record* record, std::uint32_t* success);
// Refers to a cursor or procedure that another group declares.
void ot_store_class_ref_as_const(COB_THIS* session, value_record* record, std::uint16_t group_id,
                                 std::uint32_t* success);
void* ot_copy_group_const_to_heap(COB_THIS* session, value_record* record, std::uint16_t group_id);

// Give a copied record its own data in place of what it shares with the original. When memory runs out it
// becomes null, with the error raised. Objects are shared, structures copied.
void ot_dup_heap_cell(COB_THIS* session, value_record* record);
void ot_dup_value_data(COB_THIS* session, std::uint16_t group_id, value_record* record,
                       std::uint32_t copy_cells, std::uint32_t external, std::uint32_t register_holder);
// Copies the data of a value that an operation will use up; numbers stay shared.
OV_EXPORT std::uint32_t ot_duplicate_any(COB_THIS* session, value_record* record);

// Create the initial data of variables and fields: an empty text, a zero, a structure.
OV_EXPORT void ot_init_field_value(COB_THIS* session, value_record* record, ob_group* group,
                                   shr_subpool subpool);
void ot_init_value_storage(COB_THIS* session, ob_group* group, value_record* record);
OV_EXPORT void ot_reset_array_elements(COB_THIS* session, ob_array* array, std::uint32_t flag);

std::uint32_t ot_is_value_eq(COB_THIS* session, const value_record* a, const value_record* b);
std::uint32_t ot_is_typed_value_eq(COB_THIS* session, const value_record* a, const value_record* b,
                                   std::uint32_t* null);
std::uint32_t ot_is_array_eq(COB_THIS* session, ob_array* a, ob_array* b, std::uint32_t* null);
std::uint32_t ot_is_typed_array_eq(COB_THIS* session, ob_array* a, ob_array* b, std::uint32_t* null);
std::uint32_t ot_is_any_array_eq(COB_THIS* session, ob_array* a, ob_array* b, std::uint32_t* null);
std::uint32_t ot_is_struct_eq(COB_THIS* session, OB_OBJECT* a, OB_OBJECT* b, std::uint32_t* null);
OV_EXPORT ob_flag ot_types_match(COB_THIS* session, ob_group* group, std::uint16_t type,
                                 ob_group* other_group, std::uint16_t other);
OV_EXPORT ob_flag ot_class_compare(COB_THIS* session, ob_class_hndl a, ob_class_hndl b);
OV_EXPORT ob_flag ot_is_type_assignable(COB_THIS* session, ob_group* target_group, std::uint16_t target,
                                        ob_group* group, std::uint16_t type, std::int32_t* relation);
OV_EXPORT std::uint32_t ot_check_types(COB_THIS* session, ob_group* target_group, std::uint16_t target,
                                       std::uint32_t target_is_array, ob_group* group, std::uint16_t type,
                                       std::uint32_t is_array, std::int32_t* relation);
