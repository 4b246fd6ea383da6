// Places of the members of objects and records, and code that emitters share for them.
#pragma once

#include "emitters.h"
#include "objmgr/arrays.h"
#include "objmgr/objects.h"

namespace engine::machine {

inline constexpr std::int32_t type_place = offsetof(value_record, flags),
                              group_place = offsetof(expr_stack_slot, group_id),
                              flags_place = offsetof(expr_stack_slot, flags);

// A word of type and flags from this one on has a class as its type.
inline constexpr std::int32_t first_class = 0x4000 << 16;

// The offset of a decimal's second half.
inline constexpr std::int32_t second_half = sizeof(std::uint64_t);

// offsetof() for classes that have a table of functions.
template <typename Object, typename Member>
std::int32_t place_in_object(Member Object::*member) {
    alignas(Object) static constexpr std::byte somewhere[sizeof(Object)]{};
    const auto* object = reinterpret_cast<const Object*>(somewhere);
    return static_cast<std::int32_t>(reinterpret_cast<const std::byte*>(&(object->*member)) - somewhere);
}

// Loads the address of the object's class. Without object or class the instruction is left to its step.
inline void load_class(writer& code, reg object, reg to) {
    code.slow_if_nothing(object);
    code.emit(wide(load), to, memory{object, place_in_object(&OB_OBJECT::runtime_class)});
    code.slow_if_nothing(to);
}

// How many variables and operands name the object.
inline memory variables_of(reg object) {
    return {object,
            place_in_object(&OB_OBJECT::on_stack) + std::int32_t{offsetof(ob_stack_places, variables)}};
}
inline memory operands_of(reg object) {
    return {object,
            place_in_object(&OB_OBJECT::on_stack) + std::int32_t{offsetof(ob_stack_places, operands)}};
}

// How many fields, items and the like hold the object.
inline memory holders_of(reg object) {
    static_assert(std::is_standard_layout_v<ob_holder_list>);  // its first member is the size
    return {object, place_in_object(&OB_OBJECT::holders)};
}

// Takes one from `count`, a count of the object's holders. The object must have another holder, or the
// instruction is left to its step. `other` is changed.
inline void let_go(writer& code, reg object, reg other, const memory& count) {
    code.emit(load, other, count);
    code.emit_number(subtract, other, 1);
    for (const memory& each : {variables_of(object), operands_of(object)})
        if (each.distance != count.distance) code.emit(join, other, each);
    code.emit(join, other, variables_of(object).part(offsetof(ob_stack_places, frames)));
    code.emit(join, other, holders_of(object));
    code.slow(is_equal);
    code.emit_number(subtract, count, 1);
}

inline void test_unbounded(writer& code, reg array, reg other, assembler::label otherwise) {
    constexpr std::int32_t unbounded = 1;
    code.emit(load_uint, other, memory{array, offsetof(ob_array, shape)});
    code.emit_number(compare, other, unbounded);
    code.jump(is_unequal, otherwise);
}
inline void test_unbounded_again(writer& code, std::int32_t place, assembler::label otherwise) {
    code.emit(wide(load), rax, memory{at_frame, place});
    code.emit(wide(test), rax, rax);
    code.jump(is_equal, otherwise);
    test_unbounded(code, rax, rcx, otherwise);
}
// Goes on if the array is unbounded. `other` is changed.
inline void slow_unless_unbounded(writer& code, reg array, reg other) {
    const writer::fact is_unbounded{test_unbounded_again, code.place_in(array)};
    if (code.knows(is_unbounded)) return;
    test_unbounded(code, array, other, code.slow_way());
    if (is_unbounded.place != nothing) code.learn(is_unbounded);
}
// Loads the address of a block of an unbounded array, as the array keeps it. `bit` tells which block.
inline void load_block(writer& code, reg array, reg bit, reg to) {
    constexpr std::int32_t table = sizeof(ob_array) + std::int32_t{offsetof(ob_dynarray, table)},
                           first = sizeof(std::uintptr_t) * ob_dynarray::first_bit;
    code.emit(wide(load), to, memory{array, table});
    code.emit(wide(load), to, memory{to, -first, bit, 3});
}
// How many items an unbounded array has.
inline memory item_count_of(reg array) {
    return {array, std::int32_t{sizeof(ob_array)} + std::int32_t{offsetof(ob_dynarray, used)}};
}

// Whether the slot has any of these flags. Reads a single byte: the flags may have just been written alone,
// and the processor would delay a wider read.
inline void test_flags(writer& code, std::int32_t slot, std::uint8_t any_of) {
    code.test_byte({at_frame, slot + flags_place}, any_of);
}
// Whether the operand can be a routine's result as it is. This tests it where control comes in, and only
// accepts operands that own their value.
inline void test_result(writer& code, std::int32_t operand, assembler::label otherwise) {
    test_flags(code, operand, expr_stack_slot::owns_value);
    code.jump(is_equal, otherwise);
}
inline writer::fact is_result(std::int32_t operand) { return {test_result, operand}; }

// Clears the flags of the slot itself, behind its value.
inline void clear_flags(writer& code, const memory& slot) {
    const reg none = code.spare();
    code.emit(differ, none, none);
    code.emit(store_int, none, slot.part(flags_place));
}

// Makes the operand this number, which owns nothing.
inline void put_operand(writer& code, std::int32_t slot, reg number, std::uint16_t type,
                        std::uint16_t flags) {
    code.put_number(slot, number);
    code.put_type(slot, type, flags);
    clear_flags(code, {at_frame, slot});
}

// Jumps if a record holds an object. `type` has the record's type and flags; `other` is changed.
inline void jump_if_object(writer& code, reg type, reg other, assembler::label to) {
    constexpr std::int32_t shape = value_flag::storage | value_flag::array;
    const assembler::label is_none = code.new_label();
    code.emit_number(compare, type, first_class);
    code.jump(is_below, is_none);
    code.emit(load, other, type);
    code.emit_number(intersect, other, value_flag::reference_mode);
    code.emit_number(compare, other, value_flag::reference_packet);
    code.jump(is_equal, is_none);
    code.emit(load, other, type);
    code.emit_number(intersect, other, shape);
    code.emit_number(compare, other, value_word::heap & shape);
    code.jump(is_equal, to);
    code.place(is_none);
}

}  // namespace engine::machine
