// Translating pushes, numbers and their assignment.
#include "steps.h"
#include "transfersteps.h"
#include "translator.h"
#include "variables.h"

namespace engine {

bool lies_in_cell(std::uint16_t type) {
    return type == type_double || type == type_longlong || type == type_decimal;
}

bool is_inline(const value_record& declared) {
    storage_kind kind = declared.kind();
    return !declared.is_array() && declared.type != type_any && declared.type != type_blob &&
           (kind == storage_kind::inline16 || kind == storage_kind::inline32 ||
            kind == storage_kind::inline64 || kind == storage_kind::inline_real);
}

std::uint16_t flags_of_number(std::uint16_t type) {
    if (type == type_boolean || type == type_char) return value_word::inline16;
    return numbers::visit(type, [](auto number) { return numbers::storage_of<number>::flags; });
}

bool translator::translate_push(const std::uint16_t* words) {
    auto constant_bits = [&] {
        std::uint64_t bits;
        std::memcpy(&bits, constant(words), 8);
        return bits;
    };
    auto wide = [&] { return words[1] | std::uint64_t{words[2]} << 16; };
    switch (*words) {
        case op_push_const_int: push_constant(words[1], type_int, value_word::inline16); return true;
        case op_push_const_uint: push_constant(words[1], type_uint, value_word::inline16); return true;
        case op_push_const_byte: push_constant(words[1] & 0xFF, type_byte, value_word::inline16); return true;
        case op_push_const_bool: push_constant(words[1], type_boolean, value_word::inline16); return true;
        case op_push_const_long: push_constant(wide(), type_long, value_word::inline32); return true;
        case op_push_const_ulong: push_constant(wide(), type_ulong, value_word::inline32); return true;
        case op_push_const_float: push_constant(wide(), type_real, value_word::real); return true;
        case op_push_const_double: push_constant(constant_bits(), type_double, value_word::heap); return true;
        case op_push_const_longlong:
            push_constant(constant_bits(), type_longlong, value_word::heap);
            return true;
        case op_push_local_var: push_variable(words[1]); return true;
        case op_push_local_var_double:
        case op_push_local_var_longlong:
            if (!lies_in_slot(words[1])) return false;
            push_variable(words[1]);
            return true;
        case op_push_local_var_lv: {
            operand pushed;
            pushed.is = operand_note::lvalue;
            pushed.place = place_of(words[1]);
            push(pushed);
            return true;
        }
        default: return false;
    }
}

// Takes two operands. True when neither can be null. A constant on the right stays in the instruction.
bool translator::take_operands(operand& a, operand& b, operand_form& form) {
    b = pop();
    a = pop();
    bool plain = !((a.flags | b.flags) & value_flag::null);
    if (!plain) {
        need_flags(a);
        need_flags(b);
    }
    form = b.is == operand_note::constant && !(b.flags & value_flag::null) ? from_instruction : from_slot;
    read(a, stack_.size());
    if (form == from_slot) read(b, stack_.size() + 1);
    return plain;
}

void translator::compute(const operation_steps& steps) {
    operand a, b;
    operand_form form;
    bool is_plain = take_operands(a, b, form);
    std::uint32_t made = emit(steps.run[form][is_plain], a.place, b.place, own_place(stack_.size()), b.bits);
    push_number(steps.type, !is_plain, static_cast<std::int32_t>(made),
                is_plain ? steps.run[form][marked] : nullptr);
}

void translator::compare(const comparison_steps& steps) {
    bool jumps = (follows(op_jumpfalse) || follows(op_jumptrue)) && by_handler_ != op_jumpfalse &&
                 by_handler_ != op_jumptrue;
    if (jumps) place_below(2);
    operand a, b;
    operand_form form;
    bool is_plain = take_operands(a, b, form);
    if (jumps) {
        const std::uint16_t* jump = out_.code->code + next_;
        bool when = *jump == op_jumptrue;
        skip();
        emit_jump(steps.jump[form][is_plain][when], a.place, b.place, b.bits, jump[1] / 2u,
                  steps.jump[form][is_plain][!when]);
    } else {
        emit(steps.value[form][is_plain], a.place, b.place, own_place(stack_.size()), b.bits);
        push_number(type_boolean, !is_plain);
        stack_.back().flags = value_word::inline16 | (is_plain ? 0 : value_flag::null);
    }
}

bool translator::translate_number(const std::uint16_t* words) {
    // Its result is null only when both operands are.
    if (*words == op_or && (stack_.back().flags | stack_[stack_.size() - 2].flags) & value_flag::null)
        return false;
    if (const operation_steps* steps = find_operation(*words)) {
        compute(*steps);
        return true;
    }
    if (const comparison_steps* steps = find_comparison(*words)) {
        compare(*steps);
        return true;
    }
    return false;
}

bool is_number_assignment(std::uint16_t opcode) {
    switch (opcode) {
        case op_assign_int:
        case op_assign_uint:
        case op_assign_byte:
        case op_assign_enum:
        case op_assign_long:
        case op_assign_ulong:
        case op_assign_longptr:
        case op_assign_float:
        case op_assign_double:
        case op_assign_longlong: return true;
        default: return false;
    }
}

namespace {

// An operator that changes a variable in place, as the operation between two operands.
std::uint16_t operation_in_place(std::uint16_t opcode, bool& by_one) {
    by_one = opcode_details[opcode].family == opcode_family::step;
    switch (opcode) {
        case op_incr_int:
        case op_addassign_int: return op_add_int;
        case op_incr_uint:
        case op_addassign_uint: return op_add_uint;
        case op_incr_long:
        case op_addassign_long: return op_add_long;
        case op_incr_ulong:
        case op_addassign_ulong: return op_add_ulong;
        case op_incr_longlong:
        case op_addassign_longlong: return op_add_longlong;
        case op_incr_double:
        case op_addassign_double: return op_add_double;
        case op_decr_int:
        case op_subassign_int: return op_sub_int;
        case op_decr_uint:
        case op_subassign_uint: return op_sub_uint;
        case op_decr_long:
        case op_subassign_long: return op_sub_long;
        case op_decr_ulong:
        case op_subassign_ulong: return op_sub_ulong;
        case op_decr_longlong:
        case op_subassign_longlong: return op_sub_longlong;
        case op_decr_double:
        case op_subassign_double: return op_sub_double;
        case op_multassign_int: return op_mult_int;
        case op_multassign_uint: return op_mult_uint;
        case op_multassign_long: return op_mult_long;
        case op_multassign_ulong: return op_mult_ulong;
        case op_multassign_longlong: return op_mult_longlong;
        case op_multassign_double: return op_mult_double;
        default: return op_noop;
    }
}

std::uint64_t one_of(std::uint16_t type) {
    return type == type_double ? std::bit_cast<std::uint64_t>(1.0) : std::uint64_t{1};
}

}  // namespace

// To a variable of the routine. Other places are left to the handlers.
bool translator::translate_assignment(const std::uint16_t* words) {
    bool by_one = false;
    std::uint16_t operation = operation_in_place(*words, by_one);
    std::size_t taken = by_one ? 1 : 2;
    if (operation == op_noop && !is_number_assignment(*words)) return false;
    const operand& place = stack_[stack_.size() - taken];
    if (place.is != operand_note::lvalue) return taken == 2 && (assign_item(words) || assign_field(words));
    auto target = static_cast<std::uint16_t>(variable_at(place.place));
    if (words[1] != 0 || !lies_in_slot(target)) return false;
    save_uses(target, taken);
    if (operation == op_noop)
        assign(target);
    else
        compute_in_place(target, *find_operation(operation), by_one);
    return true;
}

void translator::compute_in_place(std::uint16_t target, const operation_steps& steps, bool by_one) {
    operand value;
    if (by_one) {
        value.is = operand_note::constant;
        value.bits = one_of(steps.type);
        value.flags = flags_of_number(steps.type);
    } else {
        value = pop();
    }
    pop();
    if (value.flags & value_flag::null) may_be_null(target);
    bool is_plain = !variables_[target].nullable;
    if (!is_plain) need_flags(value);
    operand_form form = value.is == operand_note::constant && !(value.flags & value_flag::null)
                            ? from_instruction
                            : from_slot;
    if (form == from_slot) read(value, stack_.size() + 1);
    emit(steps.run[form][is_plain], place_of(target), value.place, place_of(target), value.bits);
}

// The instruction that made the value can write to the variable at once.
void translator::assign(std::uint16_t target) {
    operand value = pop();
    pop();
    const variable& to = variables_[target];
    if (value.flags & value_flag::null) may_be_null(target);
    bool last = value.maker >= 0 && value.maker + 1 == static_cast<std::int32_t>(out_.instructions.size());
    bool same = value.type == to.type;
    if (last && value.complete && !to.nullable) {
        out_.instructions.back().c = place_of(target);
        return;
    }
    if (to.nullable) need_flags(value);
    if (last && to.nullable && same) {
        out_.instructions.back().c = place_of(target);
        return;
    }
    bool in_cell = lies_in_cell(to.type), constant = value.is == operand_note::constant;
    static constexpr step* const stores[2][2][2] = {
        {{store_inline, store_inline_plain}, {store_constant, store_constant_plain}},
        {{store_cell, store_cell_plain}, {store_cell_constant, store_cell_constant_plain}}};
    emit(stores[in_cell][constant][!to.nullable], constant ? 0 : value.place, value.flags, place_of(target),
         value.bits);
}

}  // namespace engine
