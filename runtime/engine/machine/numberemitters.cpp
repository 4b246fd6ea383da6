/*
 * Writes x86-64 machine code for arithmetic on integers and doubles and for conversions between
 * them, and enters it in a table under the step it stands for. An emitter reads its operands from
 * slots or from the instruction, computes in a register and stores the result in slot c.
 * add_operation and add_function enter it once per null form, and with_flags adds the null tests
 * and the result's type around it. Operands that the machine code doesn't handle, such as a
 * divisor of 0, leave through code.slow before slot c is written, so that the step still finds its
 * operands unchanged.
 */
#include "numberemitters.h"

#include <bit>
#include <limits>

#include "../conversion.h"
#include "../opcodes.h"
#include "../translation/translator/translator.h"

namespace engine::machine {

emitter with_flags(emitter plainly, null_form null, std::uint16_t type, bool has_right) {
    // The plain form gets neither null tests nor a type, so slot c must already have the right
    // type. The marked form skips only the tests.
    if (null == plain) return plainly;
    return [=](writer& code, const rt_instruction* ip) {
        if (null == nullable) {
            code.slow_if_null(ip->a);
            if (has_right) code.slow_if_null(ip->b);
        }
        // The type is written last because the emitter may still leave for the step, and slot c
        // may be the slot of an operand.
        plainly(code, ip);
        code.put_type(ip->c, type, flags_of_number(type));
    };
}

// Enters six emitters for one opcode: two places of the right operand times three null forms. The
// opcode must be one that find_operation knows, since its result is dereferenced untested.
void add_operation(emitter_table& table, std::uint16_t opcode, const operation_emitter& write,
                   continuation behind) {
    const operation_steps& steps = *find_operation(opcode);
    // A right operand from the instruction gets no null test, which is why has_right is true only
    // for from_slot.
    for (operand_form form : {from_slot, from_instruction})
        for (null_form null : {nullable, plain, marked})
            table.add(steps.run[form][null],
                      with_flags([=](writer& code, const rt_instruction* ip) { write(code, ip, form); }, null,
                                 steps.type, form == from_slot),
                      behind);
}

void add_function(emitter_table& table, const function_steps& steps, const emitter& write,
                  continuation behind) {
    for (null_form null : {nullable, plain, marked})
        table.add(steps.run[null], with_flags(write, null, steps.type, false), behind);
}

// An int is extended by its sign in both widths, a long only to 64 bits. Unsigned types are copied
// as they are, so the bits above them must already be 0. An int of 0xFFFE (-2) becomes 0xFFFFFFFE
// if is_wide is false.
void extend(writer& code, reg to, reg from, std::uint16_t type, bool is_wide) {
    const opcode op = type == type_int ? load_int : type == type_long && is_wide ? load_long : load;
    code.emit(is_wide ? wide(op) : op, to, from);
}

reg right_number(writer& code, const rt_instruction* ip, operand_form form, std::uint16_t type) {
    // This is the operand's own register and no copy, so callers may only read it.
    if (form == from_slot) return code.number(place_of(ip->b, type));
    const reg constant = code.spare();
    // Shorter types keep just the lower 32 bits, with zeros above: a constant of -1 is loaded as
    // 0x00000000FFFFFFFF.
    code.load_number(constant, type == type_longlong ? ip->bits : static_cast<std::uint32_t>(ip->bits));
    return constant;
}

namespace {

// ---- integers

// Short integers are computed with 32 bits, of which the lower ones are right. This sets the others to 0.
void drop_upper_bits(writer& code, reg number, std::uint16_t type) {
    // For example, 65535 + 1 as uint gives 0x10000, which becomes 0. Types of 32 and 64 bits need
    // nothing here.
    if (type == type_byte)
        code.emit_number(intersect, number, UINT8_MAX);
    else if (type == type_int || type == type_uint)
        code.emit(load_uint, number, number);
}

operation_emitter integers(opcode op, std::uint16_t type) {
    return [=](writer& code, const rt_instruction* ip, operand_form form) {
        // An x86 instruction holds a constant of at most 32 bits, which it extends by its sign.
        // Adding 2^31 moves the range from -2^31 to 2^31 - 1 onto 0 to 2^32 - 1: -1 gives
        // 0x7FFFFFFF and fits, while 2^31 gives 2^32 and needs a register. For the other types the
        // lower 32 bits are all that counts.
        const bool is_short =
            form == from_instruction && (type != type_longlong || ip->bits + (1u << sign_bit) <= UINT32_MAX);
        const reg right = is_short ? no_register : right_number(code, ip, form, type);
        const std::int32_t to = place_of(ip->c, type);
        // The right register is named here because it is still read after the result's register
        // has been set up.
        const reg result = code.changed(to, code.number(place_of(ip->a, type)), right);
        if (is_short)
            code.emit_number(op, result, static_cast<std::int32_t>(ip->bits));
        else
            code.emit(op, result, right);
        drop_upper_bits(code, result, type);
        code.put_number(to, result);
    };
}

// Writes min and max: the left number stays if the relation holds.
operation_emitter chosen(condition stays, std::uint16_t type) {
    return [=](writer& code, const rt_instruction* ip, operand_form form) {
        const reg right = right_number(code, ip, form, type);
        const std::int32_t to = place_of(ip->c, type);
        const reg result = code.changed(to, code.number(place_of(ip->a, type)), right);
        // The conditional load uses the flags of this comparison, so nothing that changes them may
        // come between. For min of 7 and 5, is_less fails and 5 replaces 7; for 3 and 5 the 3
        // stays. Equal numbers take the right one, which makes no difference.
        code.emit(in_width(compare, type), result, right);
        code.emit(in_width(load_if(opposite(stays)), type), result, right);
        code.put_number(to, result);
    };
}

emitter negations(std::uint16_t type) {
    return [=](writer& code, const rt_instruction* ip) {
        const std::int32_t to = place_of(ip->c, type);
        const reg result = code.changed(to, code.number(place_of(ip->a, type)));
        // No overflow test follows: the smallest integer, -2^31 for a long, negates to itself.
        code.emit(in_width(negate, type), rax, result);
        code.put_number(to, result);
    };
}

// Computes the absolute value without a jump. The signed shift turns the sign into 0 or -1, and
// (number xor sign) - sign negates only if it is -1. For -5 that is -5 xor -1 = 4, then 4 + 1 = 5.
// The smallest integer stays negative.
emitter magnitudes(std::uint16_t type) {
    return [=](writer& code, const rt_instruction* ip) {
        const std::int32_t to = place_of(ip->c, type);
        const reg number = code.number(place_of(ip->a, type)), sign = code.spare();
        code.emit(wide(load), sign, number);
        // The shift is by 63 for a longlong and by 31 for a long.
        code.shift(in_width(shift_signed, type), sign, type == type_longlong ? 2 * sign_bit + 1 : sign_bit);
        const reg result = code.changed(to, number);
        code.emit(in_width(differ, type), result, sign);
        code.emit(in_width(subtract, type), result, sign);
        code.put_number(to, result);
    };
}

// ---- doubles

// Stores a result. The largest finite number counts as an overflow.
void put_checked(writer& code, const rt_instruction* ip, reg result) {
    code.emit(compare_real, result,
              code.constant(std::bit_cast<std::uint64_t>(std::numeric_limits<double>::max())));
    // The processor also reports equality if the result is NaN, so NaN is left to the step too.
    code.slow(is_equal);
    code.put_real(ip->c, result);
}

operation_emitter reals(opcode op) {
    return [op](writer& code, const rt_instruction* ip, operand_form form) {
        const reg right = form == from_slot ? code.real(ip->b) : no_register;
        // The left operand goes into the result's register, as subtraction and division depend on
        // the order.
        const reg result = code.changed_real(ip->c, code.real(ip->a), right);
        if (form == from_slot)
            code.emit(op, result, right);
        else
            code.emit(op, result, code.constant(ip->bits));
        put_checked(code, ip, result);
    };
}

void write_division(writer& code, const rt_instruction* ip, operand_form form) {
    // The divisor is known here, so the test happens while the code is written, and a constant 0
    // gets no division at all. It matches -0.0 as well.
    if (form == from_instruction && ip->real == 0) return code.slow(always);
    if (form == from_slot) {
        const reg zero = code.spare_real();
        code.emit(differ_real, zero, zero);
        code.emit(compare_real, zero, code.real(ip->b));
        // This is taken for 0.0 and -0.0, and for a NaN divisor, which compares as equal.
        code.slow(is_equal);
    }
    reals(divide_real)(code, ip, form);
}

void write_root(writer& code, const rt_instruction* ip) {
    const reg number = code.real(ip->a), result = code.spare_real();
    code.emit(differ_real, result, result);
    code.emit(compare_real, number, result);
    // Negative numbers are left to the step, and so is NaN, since an unordered comparison sets the
    // same flag as below. -0.0 isn't below 0 and goes on.
    code.slow(is_below);
    code.emit(root_of_real, result, number);
    code.put_real(ip->c, result);
}

// The numbers matter: roundings hands them to round_real as they are, so they can't be reordered
// like those of an ordinary enum.
enum direction : std::uint8_t { down = 9, up = 10 };
emitter roundings(direction to) {
    return [to](writer& code, const rt_instruction* ip) {
        const reg result = code.spare_real();
        // The rounding writes only the lower half of the register. Setting it to 0 first frees the
        // result from waiting for whatever the register held before.
        code.emit(differ_real, result, result);
        code.round_real(result, code.real(ip->a), to);
        code.put_real(ip->c, result);
    };
}

// Changes or clears the sign, which is one bit of a double.
emitter signs(opcode op, std::uint64_t bits) {
    return [=](writer& code, const rt_instruction* ip) {
        const reg mask = code.spare_real(), result = code.changed_real(ip->c, code.real(ip->a), mask);
        // The mask needs a register because the SSE bit operations read 16 bytes from memory, and
        // the constant has 8.
        code.emit(load_real, mask, code.constant(bits));
        code.emit(op, result, mask);
        code.put_real(ip->c, result);
    };
}

// Computes (number > 0) - (0 > number), so 2.5 gives 1 - 0 = 1 and -2.5 gives 0 - 1 = -1. Both
// tests ask for is_above with swapped operands, because is_below would hold for NaN. This way NaN
// gives 0.
void write_sign(writer& code, const rt_instruction* ip) {
    const reg number = code.real(ip->a), zero = code.spare_real(), result = code.spare(),
              below = code.spare();
    code.emit(differ_real, zero, zero);
    code.emit(compare_real, number, zero);
    code.set_if(is_above, result);
    code.emit(compare_real, zero, number);
    code.set_if(is_above, below);
    code.emit(subtract, result, below);
    // The result is a short integer, whose upper bits must be 0: -1 is stored as 0xFFFF.
    code.emit(load_uint, result, result);
    code.put_number(ip->c, result);
}

// ---- conversions

emitter conversions(std::uint16_t source, std::uint16_t target) {
    return [=](writer& code, const rt_instruction* ip) {
        const reg number = code.spare();
        if (source == type_double) {
            code.emit(wide(long_of_real), number, code.real(ip->a));
            // A number that doesn't fit 64 bits becomes the smallest integer, and only then this overflows.
            code.emit_number(wide(compare), number, 1);
            code.slow(overflows);
            // Only the lower 32 bits are kept, with zeros above. Numbers beyond the target's range
            // wrap, as they do for shorter targets below.
            if (target == type_ulong || target == type_long) code.emit(load, number, number);
        } else {
            // Doubles are made from a signed integer of 64 bits, so an unsigned 4294967295 stays
            // positive on the way.
            const bool is_wide = target == type_double || target == type_longlong;
            extend(code, number, code.number(place_of(ip->a, source)), source, is_wide);
        }
        if (target == type_double) {
            const reg result = code.spare_real();
            code.emit(differ_real, result, result);
            code.emit(wide(real_of_long), result, number);
            return code.put_real(ip->c, result);
        }
        drop_upper_bits(code, number, target);
        code.put_number(place_of(ip->c, target), number);
    };
}

// Numbers of 32 bits lie in the value field, whose rest is 0.
void write_double_of_single(writer& code, const rt_instruction* ip) {
    const reg result = code.spare_real();
    code.emit(real_of_bits, result, code.number(ip->a));
    code.emit(double_of_single, result, result);
    code.put_real(ip->c, result);
}
void write_single_of_double(writer& code, const rt_instruction* ip) {
    const reg single = code.spare_real(), bits = code.spare();
    code.emit(differ_real, single, single);
    code.emit(single_of_double, single, code.real(ip->a));
    // The operands are the other way round here: the source comes first, and `bits` receives the
    // result.
    code.emit(bits_of_real, single, bits);
    code.put_number(ip->c, bits);
}

// The remainder is in rdx, and rax is claimed. The processor faults on 0, and on the smallest number by -1.
operation_emitter remainders(std::uint16_t type) {
    return [=](writer& code, const rt_instruction* ip, operand_form form) {
        code.claim(rax);
        const reg divisor = right_number(code, ip, form, type), dividend = code.number(place_of(ip->a, type)),
                  kept = code.spare();
        // Catches both divisors with one unsigned comparison: 0 + 1 = 1 and -1 + 1 = 0 are not
        // above 1, while 1 + 1 = 2 is. A divisor of -1 goes to the step whatever the dividend is.
        code.emit(load_address, kept, memory{divisor, 1});
        code.emit_number(in_width(compare, type), kept, 1);
        code.slow(is_not_above);
        // The division overwrites rdx, so at_frame is kept in another register meanwhile. The test
        // above leaves before at_frame is touched.
        code.emit(wide(load), kept, at_frame);
        code.emit(in_width(load, type), rax, dividend);
        code.extend_rax(type == type_longlong);
        code.emit(in_width(divide_rax, type), rax, divisor);
        // The remainder must be out of rdx before at_frame is restored, and at_frame must be back
        // before the result is stored. The remainder has the sign of the dividend: -7 by 3 leaves
        // -1.
        code.emit(in_width(load, type), rax, rdx);
        code.emit(wide(load), at_frame, kept);
        code.put_number(place_of(ip->c, type), rax);
    };
}

void add_conversion(emitter_table& table, std::uint16_t opcode, std::uint16_t source, std::uint16_t target) {
    // Pairs with any other type get no entry here. The two between float and double have emitters
    // of their own.
    if ((is_whole(source) || source == type_double) && (is_whole(target) || target == type_double))
        add_function(table, *find_function(opcode), conversions(source, target));
}

void add_conversions(emitter_table& table) {
#define CONVERSION(source, target) \
    add_conversion(table, op_cnv_##source##_to_##target, type_##source, type_##target);
    NUMBER_CONVERSIONS(CONVERSION)
#undef CONVERSION
    add_function(table, *find_function(op_cnv_float_to_double), write_double_of_single);
    add_function(table, *find_function(op_cnv_double_to_float), write_single_of_double);
}

}  // namespace

void add_numbers(emitter_table& table) {
// In two's complement the lower bits of sums, differences and products are the same with or
// without a sign, so one emitter serves signed and unsigned types.
#define INTEGERS(name, type)                                                       \
    add_operation(table, op_add_##name, integers(in_width(add, type), type));      \
    add_operation(table, op_sub_##name, integers(in_width(subtract, type), type)); \
    add_operation(table, op_mult_##name, integers(in_width(multiply, type), type))
    INTEGERS(int, type_int);
    INTEGERS(uint, type_uint);
    INTEGERS(long, type_long);
    INTEGERS(ulong, type_ulong);
    INTEGERS(longlong, type_longlong);
#undef INTEGERS
// These depend on the sign. An int can't be added as it is: it lies in its register with zeros
// above, so a 32-bit comparison would take -1 for 65535.
#define SIGNED(name, type)                                                  \
    add_operation(table, op_mod_##name, remainders(type));                  \
    add_operation(table, op_min_##name, chosen(is_less, type));             \
    add_operation(table, op_max_##name, chosen(is_greater, type));          \
    add_function(table, *find_function(op_negate_##name), negations(type)); \
    add_function(table, *find_function(op_abs_##name), magnitudes(type))
    SIGNED(long, type_long);
    SIGNED(longlong, type_longlong);
#undef SIGNED
    add_operation(table, op_add_double, reals(add_real));
    add_operation(table, op_sub_double, reals(subtract_real));
    add_operation(table, op_mult_double, reals(multiply_real));
    add_operation(table, op_div_double, write_division);
    constexpr std::uint64_t sign = std::uint64_t{1} << 63;
    add_function(table, *find_function(op_negate_double), signs(differ_real, sign));
    add_function(table, *find_function(op_abs_double), signs(intersect_real, ~sign));
    add_function(table, *find_function(op_sqrt), write_root);
    add_function(table, steps_of_sign(), write_sign);
    // The rounding instruction came with SSE4.1. Without it, floor and ceiling get no entry here.
    if (__builtin_cpu_supports("sse4.1")) {
        add_function(table, steps_of_floor(type_double), roundings(down));
        add_function(table, *find_ceiling(type_double), roundings(up));
    }
    add_conversions(table);
}

}  // namespace engine::machine
