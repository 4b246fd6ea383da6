// The value record: every variable, field, array item, argument, result and stack entry is one.
//
// The type says what the value is, the flags say how to read the value field and who owns what it points to:
//   - an inline kind holds the value itself; a constant refers to a group's constant pool; neither owns
//   anything;
//   - a plain record of heap kind owns its cell, or counts as one holder of the object it names;
//   - a record that carries a reference packet owns neither the referent nor its data;
//   - a borrowed, read-only record owns its object hold, and a double, decimal or longlong that is no array;
//   - an array record owns its descriptor and every item.
// Code that stores null into a record frees the record's cell first.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>

#include "export.h"

struct COB_THIS;
struct ob_group;

enum simple_type : std::uint16_t {
    type_void = 0,
    type_int = 1,
    type_long = 2,
    type_real = 3,
    type_double = 4,
    type_decimal = 5,
    type_string = 6,
    type_boolean = 7,
    type_any = 8,
    type_uint = 9,
    type_ulong = 10,
    type_blob = 11,
    type_date = 12,
    type_time = 13,
    type_datetime = 14,
    type_cursor = 15,
    type_dbproc = 16,
    type_basictype = 17,
    type_char = 18,
    type_longptr = 19,
    type_longlong = 20,
    type_byte = 21,
    simple_type_count = 22
};

namespace value_flag {
inline constexpr std::uint16_t null = 0x0001;
inline constexpr std::uint16_t detail = 0x003E;
inline constexpr std::uint16_t enumerated = 0x0002;
inline constexpr std::uint16_t autoinstantiated = 0x0004;
inline constexpr std::uint16_t reference_mode = 0x00C0;
inline constexpr std::uint16_t reference_packet = 0x0080;
inline constexpr std::uint16_t read_only = 0x00C0;
inline constexpr std::uint16_t declared = 0x0100;  // has a meaning only in variable tables
inline constexpr std::uint16_t storage = 0x1C00;
inline constexpr std::uint16_t array = 0x2000;
// A variable, field or item of type any, whose type is that of the value it holds.
inline constexpr std::uint16_t takes_any = 0x4000;
}  // namespace value_flag

// The detail of a decimal that is declared without places; with places it is their number.
inline constexpr unsigned no_places = 31;

enum class storage_kind : std::uint8_t {
    none = 0,
    inline16 = 1,
    inline_real = 2,
    heap = 3,
    constant = 4,
    index = 5,  // only in symbol tables
    inline64 = 6,
    inline32 = 7
};

// The flag words that writers use; add value_flag::null for a null value.
namespace value_word {
inline constexpr std::uint16_t inline16 = 0x0500;
inline constexpr std::uint16_t inline32 = 0x1D00;
inline constexpr std::uint16_t real = 0x0900;
inline constexpr std::uint16_t inline64 = 0x1900;
inline constexpr std::uint16_t heap = 0x0D00;
inline constexpr std::uint16_t array = 0x2D00;
inline constexpr std::uint16_t constant = 0x1000;
}  // namespace value_word

#pragma pack(push, 4)
struct value_record {
    std::uint64_t bits;
    std::uint16_t flags;
    std::uint16_t type;

    bool is_null() const { return flags & value_flag::null; }
    bool is_array() const { return flags & value_flag::array; }
    // Whether a variable that is declared so takes values of every type.
    bool is_any() const { return type == type_any && !is_array(); }
    storage_kind kind() const { return static_cast<storage_kind>(flags >> 10 & 7); }
    std::uint16_t reference_mode() const { return flags & value_flag::reference_mode; }
    bool is_packet() const { return reference_mode() == value_flag::reference_packet; }
    unsigned detail() const { return (flags & value_flag::detail) >> 1; }

    std::int16_t as_int() const { return static_cast<std::int16_t>(bits); }
    std::uint16_t as_uint() const { return static_cast<std::uint16_t>(bits); }
    std::int32_t as_long() const { return static_cast<std::int32_t>(bits); }
    std::uint32_t as_ulong() const { return static_cast<std::uint32_t>(bits); }
    std::int64_t as_longptr() const { return static_cast<std::int64_t>(bits); }
    std::uint8_t as_byte() const { return static_cast<std::uint8_t>(bits); }
    float as_real() const { return std::bit_cast<float>(static_cast<std::uint32_t>(bits)); }
    template <typename T>
    T* pointer() const {
        return reinterpret_cast<T*>(bits);
    }
    void set_kind(storage_kind kind) {
        flags = (flags & ~value_flag::storage) | static_cast<std::uint16_t>(kind) << 10;
    }
    void set_pointer(const void* address) { bits = reinterpret_cast<std::uint64_t>(address); }
    void set_real(float number) { bits = std::bit_cast<std::uint32_t>(number); }
};
#pragma pack(pop)
static_assert(sizeof(value_record) == 12 && alignof(value_record) == 4);
static_assert(offsetof(value_record, flags) == 8 && offsetof(value_record, type) == 10);

// A slot of the expression stack. Doubles, decimals and longlongs may lie in the slot's own cell, so slots
// are copied with copy_slot alone, which lets the copy point to its own cell.
struct expr_stack_slot {
    value_record value;
    alignas(4) std::byte cell[16];
    std::uint16_t group_id;
    std::uint16_t flags;

    static constexpr std::uint16_t holds_address =
        0x0001;                                           // the value field is the address of a value record
    static constexpr std::uint16_t owns_packet = 0x0002;  // the slot owns its reference packet
    static constexpr std::uint16_t owns_value = 0x0004;   // the slot owns its text, blob, date, time or array
    static constexpr std::uint16_t is_set = 0x0008;       // a result that the call has set
    static constexpr std::uint16_t shares_value = 0x0010;  // a record owns the value, in a block of a heap
    static constexpr std::uint16_t item = 0x0020;          // the address is that of an array's item
    static constexpr std::uint16_t variable = 0x8000;      // a routine's variable, no operand
};
static_assert(sizeof(expr_stack_slot) == 32);

// Copies a slot to an operand. The uses of its object are not counted again.
inline void copy_slot(expr_stack_slot& target, const expr_stack_slot& source) {
    target = source;
    target.flags &= ~expr_stack_slot::variable;
    if (source.value.bits == reinterpret_cast<std::uint64_t>(source.cell))
        target.value.set_pointer(target.cell);
}

// A blob: its length, the bytes, and one spare byte.
struct ob_blob {
    std::uint32_t length;
    std::byte data[1];
};

// Returns the address of data outside of the record: of a constant in the current group's pool, else the
// address that the value field holds.
OV_EXPORT void* ot_get_valptr(COB_THIS* session, const value_record* record);
OV_EXPORT void* ot_get_group_valptr(COB_THIS* session, const value_record* record, std::uint16_t group_id);
OV_EXPORT void ot_init_data_node(COB_THIS* session, value_record* record, std::uint16_t type,
                                 std::uint16_t flags);
// The handle holds the type in its high half and the group id in its low half.
OV_EXPORT std::uint16_t ot_flags_for_type(COB_THIS* session, std::uint32_t type_handle);
OV_EXPORT void ot_init_value_of_type(COB_THIS* session, value_record* record, std::uint16_t type);
OV_EXPORT std::uint32_t ot_value_cell_size(COB_THIS* session, const value_record* record, ob_group* group);
// Frees an owned cell of a simple type and clears the value field.
OV_EXPORT void ot_free_val_ptr(COB_THIS* session, value_record* record);
// Releases everything a record owns.
OV_EXPORT void ot_free_out_node(COB_THIS* session, value_record* record);

// Type code of a keyword, 65535 for none.
OV_EXPORT std::uint16_t ot_type_srch(const char16_t* name);
// Category of a type: 0 any value, 1 numeric, 2 text and time, 3 others.
OV_EXPORT std::uint16_t ot_type_attr(std::uint16_t type);
// Whether values of the record's type have data outside of the record, as texts, arrays and objects do.
OV_EXPORT std::uint16_t ot_type_loc(COB_THIS* session, const value_record* record);
OV_EXPORT const char16_t* ot_get_class_name(COB_THIS* session, ob_group* group, std::uint16_t type);
// Storage kind of a declared value of the type.
OV_EXPORT std::uint16_t ot_storage_kind_for_type(COB_THIS* session, ob_group* group, std::uint16_t type);
OV_EXPORT void ot_init_expr_stack(COB_THIS* session);
OV_EXPORT void ot_free_expr_stack(COB_THIS* session);
OV_EXPORT void* ot_realloc_extcall_block(COB_THIS* session, void* block, std::uint32_t size,
                                         std::uint64_t subpool);
OV_EXPORT void ot_free_extcall_block(COB_THIS* session, void* block);
