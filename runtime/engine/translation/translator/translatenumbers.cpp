// Translating constants, and computing with numbers.
#include "../steps/steps.h"
#include "../steps/transfersteps.h"
#include "objmgr/prototypes.h"
#include "translator.h"

namespace engine {

std::uint16_t flags_of_number(std::uint16_t type) {
    if (type == type_boolean || type == type_char) return value_word::inline16;
    return numbers::visit(type, [](auto number) { return numbers::storage_of<number>::flags; });
}

bool translator::translate_constant(const std::uint16_t* words) {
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
        case op_push_const_enum:
            push_constant(words[1], words[2], value_word::inline16 | value_flag::enumerated);
            return true;
        case op_push_const_dec:
            push_constant(bits_of(constant(words)), type_decimal, value_word::heap);
            return true;
        case op_push_null: {
            const std::uint16_t flags = words[1] == type_decimal ? 0 : flags_of_number(words[1]);
            if (flags) push_constant(0, words[1], flags | value_flag::null);
            return flags;
        }
        default: return false;
    }
}

// Takes two operands of the type. True when neither can be null. A constant on the right stays in the
// instruction.
bool translator::take_operands(std::uint16_t type, operand& a, operand& b, operand_form& form) {
    b = pop();
    a = pop();
    need_number(a);
    need_number(b);
    bool plain = !((a.flags | b.flags) & value_flag::null);
    if (!plain) {
        need_flags(a);
        need_flags(b);
    }
    bool is_constant = b.is == operand_note::constant && (b.type == type_decimal) == (type == type_decimal);
    form = is_constant && !b.may_be_null() ? from_instruction : from_slot;
    read(a, stack_.size());
    if (form == from_slot) read(b, stack_.size() + 1);
    return plain;
}

void translator::compute(std::uint16_t opcode, const operation_steps& steps) {
    need_value(top(2));
    need_value(top());
    // The instruction has room for a constant on the right.
    bool commutes = opcode == op_add_long || opcode == op_mult_long || opcode == op_add_longlong ||
                    opcode == op_mult_longlong || opcode == op_add_double || opcode == op_mult_double ||
                    opcode == op_add_dec || opcode == op_mult_dec;
    if (commutes && top(2).is == operand_note::constant) std::swap(top(), top(2));
    operand a, b;
    operand_form form;
    bool is_plain = take_operands(steps.type, a, b, form);
    step *run = steps.run[form][is_plain], *with_flags = steps.run[form][marked];
    if (opcode == op_div_double && form == from_instruction &&
        is_power_of_two(std::bit_cast<double>(b.bits))) {
        const operation_steps& multiplication = *find_operation(op_mult_double);
        run = multiplication.run[form][is_plain];
        with_flags = multiplication.run[form][marked];
        b.bits = std::bit_cast<std::uint64_t>(1 / std::bit_cast<double>(b.bits));
    }
    std::uint32_t made = emit(run, a.place, b.place, next_place(), b.bits);
    push_number(steps.type, !is_plain, static_cast<std::int32_t>(made), is_plain ? with_flags : nullptr);
}

// Named constants keep their type, and are converted here once. False for others than whole numbers.
bool translator::convert_constant(std::uint16_t type) {
    operand& from = top();
    if (from.is != operand_note::constant || from.may_be_null()) return false;
    return numbers::visit(from.type, [&](auto source) {
        using given = numbers::number<source>;
        if constexpr (!std::is_integral_v<given>)
            return false;
        else
            return numbers::visit(type, [&](auto target) {
                using wanted = numbers::number<target>;
                if constexpr (std::is_integral_v<wanted>) {
                    const auto made = numbers::convert<wanted>(static_cast<given>(from.bits));
                    pop();
                    push_constant(static_cast<std::make_unsigned_t<wanted>>(made), target,
                                  flags_of_number(target));
                }
                return std::is_integral_v<wanted>;
            });
    });
}

void translator::apply(const function_steps& steps) {
    if (&steps == find_conversion(top().type, steps.type) && convert_constant(steps.type)) return;
    need_value(top());
    // A decimal that becomes a whole number needs no digits behind the point.
    if (steps.type != type_decimal && steps.type != type_double && steps.type != type_real)
        merge_rounding(top(), rounding::truncated, 0);
    operand a = pop();
    bool is_plain = !a.may_be_null();
    read(a, stack_.size());
    std::uint32_t made = emit(steps.run[is_plain], a.place, 0, next_place());
    push_number(steps.type, !is_plain, static_cast<std::int32_t>(made),
                is_plain ? steps.run[marked] : nullptr);
}

// Applies the function to the operand under the topmost one.
void translator::apply_below(const function_steps& steps) {
    const operand above = pop();
    apply(steps);
    push(above);
}

void translator::multiply_by_pi() {
    const operand& times = top();
    if (times.is == operand_note::constant && !times.may_be_null()) {
        const double made = std::bit_cast<double>(pop().bits) * M_PI;
        return push_constant(std::bit_cast<std::uint64_t>(made), type_double, flags_of_number(type_double));
    }
    push_constant(std::bit_cast<std::uint64_t>(M_PI), type_double, flags_of_number(type_double));
    compute(op_mult_double, *find_operation(op_mult_double));
}

void translator::compare(const comparison_steps& steps) {
    bool jumps = follows(op_jumpfalse) || follows(op_jumptrue);
    if (jumps) place_below(2);
    operand a, b;
    operand_form form;
    bool is_plain = take_operands(steps.type, a, b, form);
    if (jumps) {
        const std::uint16_t* jump = skip();
        bool when = *jump == op_jumptrue;
        emit_jump(steps.jump[form][is_plain][when], a.place, b.place, b.bits, jump[1] / 2u,
                  steps.jump[form][is_plain][!when]);
    } else {
        emit(steps.value[form][is_plain], a.place, b.place, next_place(), b.bits);
        push_number(type_boolean, !is_plain);
    }
}

// Whether a floor begins here: Int(x) is compiled as -Ceiling(-x).
bool translator::is_floor(std::uint16_t sign) const {
    const std::uint16_t* last = follows(op_ceiling) ? word_at(next_ + 1) : nullptr;
    return last && *last == sign;
}

// The instruction that has just made the number gets another step, which also rounds it or makes it a double.
// False when there is no such step.
bool translator::replace_step(operand& number, const step_pair* steps) {
    if (!steps) return false;
    out_.instructions.back().run = number.complete ? steps->plain : steps->marked;
    if (number.complete) number.complete = steps->marked;
    return true;
}
bool translator::merge_rounding(operand& number, rounding how, std::uint64_t places) {
    if (number.type != type_decimal || number.may_be_null() || !is_last_made(number) ||
        places > shr::small_decimal::max_scale)
        return false;
    return replace_step(
        number, merged_with_rounding(out_.instructions.back(), how, static_cast<std::uint32_t>(places)));
}
bool translator::merge_conversion(operand& number) {
    if (number.type != type_decimal || !is_last_made(number) ||
        !replace_step(number, merged_with_conversion(out_.instructions.back())))
        return false;
    number.type = type_double;
    number.note = 0;
    return true;
}

// Translates the functions Round and Truncate. False when they must be called.
bool translator::translate_rounding(rounding how) {
    if (top(2).type != type_decimal) return false;
    operand &places = top(), &number = top(2);
    if (places.is == operand_note::constant && !places.may_be_null() &&
        places.bits <= shr::small_decimal::max_scale && !number.may_be_null()) {
        const std::uint64_t count = places.bits;
        stack_.pop_back();
        if (merge_rounding(top(), how, count)) return true;
        operand ended = pop();
        const step_pair& steps = steps_of(how);
        const std::int32_t from = read(ended, stack_.size());
        const std::uint32_t made = emit(steps.plain, from, static_cast<std::int32_t>(count), next_place());
        push_number(type_decimal, false, static_cast<std::int32_t>(made), steps.marked);
        return true;
    }
    if (how != rounding::rounded) return false;
    need_flags(number);
    need_flags(places);
    read(number, stack_.size() - 2);
    emit(round_decimal_to, number.place, read(places, stack_.size() - 1), own_place(stack_.size() - 2));
    stack_.resize(stack_.size() - 2);
    push_number(type_decimal, !out_.expects_values);
    return true;
}

// Translates functions such as Long, named as the type that they return. False for what is neither a text nor
// a number, and for numbers that may be null or are whole operands.
bool translator::convert_value(std::uint16_t type) {
    operand& from = top();
    if (is_text(from) && from.type == type_string) {
        make_items();
        const operand text = pop();
        emit(find_reading(type), 0, 0, next_place());
        emit_text(text);
        push_number(type, !out_.expects_values);
        return true;
    }
    const function_steps* steps = find_conversion(from.type, type);
    if (!steps && from.type != type) return false;
    need_number(from);
    if (from.is == operand_note::whole || from.may_be_null()) return false;
    if (steps) apply(*steps);
    return true;
}

// Translates system functions on numbers. False for other functions.
bool translator::call_on_numbers(const ob_called_routine& called, std::size_t count) {
    static constexpr std::pair<std::u16string_view, std::uint16_t> types[] = {{u"integer", type_int},
                                                                              {u"long", type_long},
                                                                              {u"longlong", type_longlong},
                                                                              {u"double", type_double},
                                                                              {u"dec", type_decimal}};
    const std::u16string_view name = objmgr::plain_name(called.group, called.prototype());
    if (count == 2 && name == u"round") return translate_rounding(rounding::rounded);
    if (count == 2 && name == u"truncate") return translate_rounding(rounding::truncated);
    if (count != 1) return false;
    if (name == u"sign" && top().type == type_double) return apply(steps_of_sign()), true;
    const auto* type = std::ranges::find(types, name, &std::pair<std::u16string_view, std::uint16_t>::first);
    return type != std::end(types) && convert_value(type->second);
}

// Translates `or` of two booleans of which one may be null: the result is true when the other one is.
void translator::join_nullable() {
    operand b = pop(), a = pop();
    need_flags(a);
    need_flags(b);
    read(a, stack_.size());
    emit(either_holds, a.place, read(b, stack_.size() + 1), next_place());
    push_number(type_boolean, true);
}

bool translator::translate_function(const std::uint16_t* words, const function_steps& function) {
    // A conversion may mean an operand below the top.
    const std::uint16_t depth = opcode_table[*words].words ? words[1] : std::uint16_t{1};
    if (depth == 2) return apply_below(function), true;
    if (depth != 1) return false;
    if (*words != op_cnv_dec_to_double || !merge_conversion(top())) apply(function);
    return true;
}

bool translator::translate_number(const std::uint16_t* words) {
    if (*words == op_or) {
        need_number(top());
        need_number(top(2));
    }
    if (*words == op_or && (top().may_be_null() || top(2).may_be_null())) {
        join_nullable();
    } else if (*words == op_not) {
        if (follows(op_jumpfalse) || follows(op_jumptrue)) place_below(1);
        push_constant(0, type_boolean, value_word::inline16);
        compare(*find_comparison(op_eq_bool));
    } else if ((*words == op_negate_double || *words == op_negate_dec) && is_floor(*words)) {
        skip();
        skip();
        apply(steps_of_floor(top().type));
    } else if (*words == op_pi) {
        multiply_by_pi();
    } else if (const operation_steps* operation = find_operation(*words)) {
        compute(*words, *operation);
    } else if (const comparison_steps* comparison = find_comparison(*words)) {
        compare(*comparison);
    } else if (const function_steps* function =
                   *words == op_ceiling ? find_ceiling(top().type) : find_function(*words)) {
        return translate_function(words, *function);
    } else {
        return false;
    }
    return true;
}

}  // namespace engine
