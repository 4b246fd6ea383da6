// Computing with numbers, and converting them.
#include "../../conversion.h"
#include "numberoperands.h"

namespace engine {

namespace {

// The structs from here on are the functions that the templates below turn into steps. Each
// returns an outcome, whose error makes the step bail out instead of writing a result.
struct rounding_up {
    template <typename T>
    numbers::outcome<T> operator()(const T& a) const {
        return {numbers::ceiling(a)};
    }
};
struct rounding_down {
    numbers::outcome<double> operator()(double a) const { return {std::floor(a)}; }
    numbers::outcome<shr_dec> operator()(const shr_dec& a) const {
        // Rounds down by way of the ceiling: 2.5 becomes -2.5, its ceiling is -2, and the result
        // 2. For -2.5 it is 2.5, then 3, then -3.
        return {numbers::negate(numbers::ceiling(numbers::negate(a)))};
    }
};
template <std::uint16_t type>
struct conversion_to {
    template <typename T>
    numbers::outcome<numbers::number<type>> operator()(const T& a) const {
        return {numbers::convert<numbers::number<type>>(a)};
    }
};
struct negation {
    template <typename T>
    numbers::outcome<T> operator()(const T& a) const {
        return {numbers::negate(a)};
    }
};
struct magnitude {
    template <typename T>
    numbers::outcome<T> operator()(const T& a) const {
        return {numbers::absolute(a)};
    }
};
// After an error the opcode's handler computes again, and raises it.
struct square_root {
    numbers::outcome<double> operator()(double a) const {
        // Written as !(a >= 0) rather than a < 0, so that NaN is an error as well. Negative zero
        // passes.
        return {_mm_cvtsd_f64(_mm_sqrt_pd(_mm_set_sd(a))), !(a >= 0)};
    }
};
struct logarithm {
    // Zero, negative numbers and NaN are errors.
    numbers::outcome<double> operator()(double a) const { return {std::log(a), !(a > 0)}; }
};
struct sign {
    numbers::outcome<std::int16_t> operator()(double a) const {
        // For -2.5 this is 0 - 1 = -1. Zero and NaN both give 0.
        return {static_cast<std::int16_t>((a > 0) - (a < 0))};
    }
};
// Reports no error, whatever the argument. The function is a template argument, so each one gets a
// step of its own.
template <double (*function)(double)>
struct total_function {
    numbers::outcome<double> operator()(double a) const { return {function(a)}; }
};

// Computes null numbers, too, since only the result's null bit counts. Decimals and divisions bail out.
template <std::uint16_t type, typename Operation, operand_form form, null_form null>
inline bool calculates(const rt_instruction* ip, frame* at) {
    // Only the nullable form looks at the operands' null bits. The other forms may be used only
    // where neither operand can be null.
    std::uint16_t flags = null != nullable ? 0 : null_of<form>(ip, at);
    // The bits of a null divisor could be zero and raise an error where the result should merely
    // be null.
    if (flags && (type == type_decimal || std::is_same_v<Operation, division>)) return false;
    return put_outcome<type, null>(
        slot(at, ip->c), Operation()(number_at<type>(slot(at, ip->a)), right_operand<type, form>(ip, at)),
        flags);
}

template <record_operation* operation, operand_form form, null_form null>
inline bool calculates_record(const rt_instruction* ip, frame* at) {
    // The result goes straight into the cell of the slot at c, and small_or marks the slot as a
    // decimal afterwards. The left operand is read from its own slot's cell, so it must lie there.
    return (null != nullable || !null_of<form>(ip, at)) &&
           operation(decimal_in(slot(at, ip->c)), decimal_in(slot(at, ip->a)),
                     right_operand<type_decimal, form>(ip, at));
}

// Chooses the chain of attempts. Types other than decimals get a single step. op_add_dec tries
// machine-word digits, then any size, then bails out. op_mod_dec has no function for any size, so
// calculates follows the attempt on small digits. Null decimals fail every attempt and so end in
// bail_out.
template <std::uint16_t type, typename Operation, operand_form form, null_form null>
constexpr step* compute = [] {
    constexpr digits_operation* small = on_digits<Operation>;
    constexpr record_operation* any_size = on_any_size<Operation>;
    if constexpr (type != type_decimal || small == nullptr)
        return step_of<calculates<type, Operation, form, null>, type == type_decimal>;
    else if constexpr (any_size != nullptr)
        return small_or<calculates_record<shr::small_decimal::compute<small>, form, null>, null,
                        small_or<calculates_record<any_size, form, null>, null, bail_out>>;
    else
        return small_or<calculates_record<shr::small_decimal::compute<small>, form, null>, null,
                        step_of<calculates<type, Operation, form, null>, true>>;
}();

template <std::uint16_t source, std::uint16_t type, typename Function, null_form null>
inline bool applies(const rt_instruction* ip, frame* at) {
    const expr_stack_slot& a = slot(at, ip->a);
    std::uint16_t flags = null != nullable ? 0 : a.value.flags & value_flag::null;
    // A null can be computed like a number only if no decimal is involved on either side.
    if (flags && (source == type_decimal || type == type_decimal)) return false;
    return put_outcome<type, null>(slot(at, ip->c), Function()(number_at<source>(a)), flags);
}

// Makes a decimal of an integer directly. It returns false for a null in the nullable form, or
// when put_together fails, and small_or then tries the general step.
template <std::uint16_t source, null_form null>
inline bool becomes_decimal(const rt_instruction* ip, frame* at) {
    const expr_stack_slot& a = slot(at, ip->a);
    return (null != nullable || !is_null(a)) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)), number_in<source>(a), 0);
}

// There is no fallback for a missing specialization: apply uses applies_small for every function
// from decimal to decimal, so a new one needs its entry here or it would call through null.
template <typename Function>
constexpr bool (*small_function)(shr::small_decimal::parts&) = nullptr;
template <>
constexpr auto small_function<negation> = shr::small_decimal::negate;
template <>
constexpr auto small_function<magnitude> = shr::small_decimal::make_positive;
template <>
constexpr auto small_function<rounding_up> = shr::small_decimal::round_up;
template <>
constexpr auto small_function<rounding_down> = shr::small_decimal::round_down;

template <typename Function, null_form null>
inline bool applies_small(const rt_instruction* ip, frame* at) {
    const expr_stack_slot& a = slot(at, ip->a);
    // The work is done on a local copy of the parts, and the result slot is written only by
    // put_together. If an earlier part fails, the operand is still intact for the general step,
    // even when a and c name the same slot.
    shr::small_decimal::parts number;
    return (null != nullable || !is_null(a)) && take_apart(number_at<type_decimal>(a), number) &&
           small_function<Function>(number) && put_together(decimal_in(slot(at, ip->c)), number);
}

// The first branch ignores Function and just converts, so a function from an integer type to
// decimal has to be a conversion. Pairs such as decimal to double have no short way and use the
// general step at once.
template <std::uint16_t source, std::uint16_t type, typename Function, null_form null>
constexpr step* apply = [] {
    constexpr bool with_decimals = source == type_decimal || type == type_decimal;
    constexpr step* any_size = step_of<applies<source, type, Function, null>, with_decimals>;
    if constexpr (type == type_decimal && std::is_integral_v<numbers::number<source>>)
        return small_or<becomes_decimal<source, null>, null, any_size>;
    else if constexpr (source == type_decimal && type == type_decimal)
        return small_or<applies_small<Function, null>, null, any_size>;
    else
        return any_size;
}();

// Steps are listed by position: operands from slots first, then constants from the instruction,
// each as nullable, plain and marked. The order has to match the way operation_steps is indexed.
template <std::uint16_t type, typename Operation>
constexpr operation_steps operation() {
    return {type,
            {{compute<type, Operation, from_slot, nullable>, compute<type, Operation, from_slot, plain>,
              compute<type, Operation, from_slot, marked>},
             {compute<type, Operation, from_instruction, nullable>,
              compute<type, Operation, from_instruction, plain>,
              compute<type, Operation, from_instruction, marked>}}};
}

// The same order of null forms as in operation, without a choice of operand form, since a function
// has one operand in a slot.
template <std::uint16_t source, std::uint16_t type, typename Function>
constexpr function_steps function() {
    return {type,
            {apply<source, type, Function, nullable>, apply<source, type, Function, plain>,
             apply<source, type, Function, marked>}};
}

// Expands to three table rows without a comma at the end: OPERATIONS(dec, type_decimal) gives
// op_add_dec, op_sub_dec and op_mult_dec. The name has to be the opcode's own suffix, which can
// differ from the type's, as float does from type_real.
#define OPERATIONS(name, type)                                                                       \
    {op_add_##name, operation<type, addition>()}, {op_sub_##name, operation<type, subtraction>()}, { \
        op_mult_##name, operation<type, multiplication>()                                            \
    }
#define INTRINSICS(name, type)                                                                  \
    {op_mod_##name, operation<type, modulus>()}, {op_min_##name, operation<type, minimum>()}, { \
        op_max_##name, operation<type, maximum>()                                               \
    }
// Opcodes without a row are found as null. Integer divisions have none here, nor do the remainder,
// minimum and maximum of int and uint.
constexpr named<operation_steps> operations[] = {OPERATIONS(int, type_int),
                                                 OPERATIONS(uint, type_uint),
                                                 OPERATIONS(long, type_long),
                                                 OPERATIONS(ulong, type_ulong),
                                                 OPERATIONS(longlong, type_longlong),
                                                 OPERATIONS(float, type_real),
                                                 OPERATIONS(double, type_double),
                                                 OPERATIONS(dec, type_decimal),
                                                 {op_div_float, operation<type_real, division>()},
                                                 {op_div_double, operation<type_double, division>()},
                                                 {op_div_dec, operation<type_decimal, division>()},
                                                 {op_power_double, operation<type_double, exponentiation>()},
                                                 {op_power_dec, operation<type_decimal, exponentiation>()},
                                                 INTRINSICS(long, type_long),
                                                 INTRINSICS(ulong, type_ulong),
                                                 INTRINSICS(longlong, type_longlong),
                                                 INTRINSICS(double, type_double),
                                                 INTRINSICS(dec, type_decimal)};

#define SIGNS(name, type) \
    {op_negate_##name, function<type, type, negation>()}, { op_abs_##name, function<type, type, magnitude>() }
// Ends in a comma, unlike SIGNS, because NUMBER_CONVERSIONS repeats it without separators and more
// rows follow in the table.
#define CONVERSION(source, target) \
    {op_cnv_##source##_to_##target, function<type_##source, type_##target, conversion_to<type_##target>>()},
constexpr named<function_steps> functions[] = {
    NUMBER_CONVERSIONS(CONVERSION) SIGNS(long, type_long),
    SIGNS(longlong, type_longlong),
    SIGNS(double, type_double),
    SIGNS(dec, type_decimal),
    {op_sqrt, function<type_double, type_double, square_root>()},
    {op_sin, function<type_double, type_double, total_function<std::sin>>()},
    {op_cos, function<type_double, type_double, total_function<std::cos>>()},
    {op_tan, function<type_double, type_double, total_function<std::tan>>()},
    {op_log, function<type_double, type_double, logarithm>()},
    {op_exp, function<type_double, type_double, total_function<std::exp>>()}};

}  // namespace

// Looks in an array by opcode that find builds at compile time, so the opcode must be below
// opcode_count.
const operation_steps* find_operation(std::uint16_t opcode) { return find<operations>(opcode); }
const function_steps* find_function(std::uint16_t opcode) { return find<functions>(opcode); }
// Goes through the pairs one by one and then uses the opcode's row, so a conversion has the same
// steps whether it is found by types or by opcode. A pair that isn't in the list gives null.
const function_steps* find_conversion(std::uint16_t source, std::uint16_t target) {
#define CONVERSION_OF(from, to) \
    if (source == type_##from && target == type_##to) return find_function(op_cnv_##from##_to_##to);
    NUMBER_CONVERSIONS(CONVERSION_OF)
#undef CONVERSION_OF
    return nullptr;
}
// Ceiling, sign and floor are found without an opcode, so their steps are static objects here
// instead of rows in the table. The pointers stay valid for good.
const function_steps* find_ceiling(std::uint16_t type) {
    static constexpr function_steps of_double = function<type_double, type_double, rounding_up>(),
                                    of_decimal = function<type_decimal, type_decimal, rounding_up>();
    return type == type_double ? &of_double : type == type_decimal ? &of_decimal : nullptr;
}
// The operand must already be a double; the result is an int of -1, 0 or 1.
const function_steps& steps_of_sign() {
    static constexpr function_steps steps = function<type_double, type_int, sign>();
    return steps;
}
// Every type but double gets the steps for decimals. Unlike find_ceiling this can't say no, so the
// caller must have made sure that the type is one of the two.
const function_steps& steps_of_floor(std::uint16_t type) {
    static constexpr function_steps of_double = function<type_double, type_double, rounding_down>(),
                                    of_decimal = function<type_decimal, type_decimal, rounding_down>();
    return type == type_double ? of_double : of_decimal;
}

}  // namespace engine
