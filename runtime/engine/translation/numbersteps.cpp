#include "numbersteps.h"

#include "../conversion.h"
#include "steps.h"

namespace engine {

namespace {

struct modulus {
    template <typename T>
    static auto of(const T& a, const T& b) {
        return numbers::remainder(a, b);
    }
};

struct minimum {
    template <typename T>
    static numbers::outcome<T> of(const T& a, const T& b) {
        return {numbers::smaller(a, b)};
    }
};
struct maximum {
    template <typename T>
    static numbers::outcome<T> of(const T& a, const T& b) {
        return {numbers::larger(a, b)};
    }
};

struct rounding_up {
    template <typename T>
    static numbers::outcome<T> of(const T& a) {
        return {numbers::ceiling(a)};
    }
};
struct rounding_down {
    static numbers::outcome<double> of(double a) { return {std::floor(a)}; }
};
template <std::uint16_t type>
struct conversion_to {
    template <typename T>
    static numbers::outcome<numbers::number<type>> of(const T& a) {
        return {numbers::convert<numbers::number<type>>(a)};
    }
};
struct negation {
    template <typename T>
    static numbers::outcome<T> of(const T& a) {
        return {numbers::negate(a)};
    }
};
struct magnitude {
    template <typename T>
    static numbers::outcome<T> of(const T& a) {
        return {numbers::absolute(a)};
    }
};
// Which error it is says the handler.
struct square_root {
    static numbers::outcome<double> of(double a) {
        return {_mm_cvtsd_f64(_mm_sqrt_pd(_mm_set_sd(a))), !(a >= 0)};
    }
};
template <double (*function)(double)>
struct total_function {
    static numbers::outcome<double> of(double a) { return {function(a)}; }
};

// Joins booleans, both of which are there already.
struct conjunction {
    static bool of(std::int16_t a, std::int16_t b) { return (a != 0) & (b != 0); }
};
struct disjunction {
    static bool of(std::int16_t a, std::int16_t b) { return (a | b) != 0; }
};

// For a constant decimal the instruction has the address.
template <std::uint16_t type, operand_form form>
inline decltype(auto) right_operand(const rt_instruction* ip, frame* at) {
    if constexpr (form == from_slot)
        return number_at<type>(slot(at, ip->b));
    else if constexpr (type == type_decimal)
        return *static_cast<const shr_dec*>(ip->data);
    else
        return constant_of<numbers::number<type>>(ip);
}
template <operand_form form>
inline std::uint16_t null_of(const rt_instruction* ip, frame* at) {
    const expr_stack_slot &a = slot(at, ip->a), &b = form == from_slot ? slot(at, ip->b) : a;
    return (a.value.flags | b.value.flags) & value_flag::null;
}

inline shr_dec& decimal_in(expr_stack_slot& slot) { return reinterpret_cast<shr_dec&>(slot.cell); }
inline void mark_decimal(expr_stack_slot& slot) {
    slot.value.set_pointer(slot.cell);
    put_type(slot, type_decimal, value_word::heap);
}

// Decimals are handed on by their addresses, which a step must not do with its locals.
using work = bool(const rt_instruction* ip, frame* at);
template <work* body>
[[gnu::noinline]] bool apart(const rt_instruction* ip, frame* at) {
    return body(ip, at);
}
template <work* body, bool with_decimals>
[[gnu::noinline]] position step_of(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!(with_decimals ? apart<body>(ip, at) : body(ip, at))) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}
// For decimals: most are small.
template <work* body, null_form null, step* otherwise>
[[gnu::flatten]] position small_or(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!body(ip, at)) [[unlikely]]
        return otherwise(session, ip, at);
    if constexpr (null != plain) mark_decimal(slot(at, ip->c));
    NEXT(ip + 1, at);
}

template <std::uint16_t type, null_form null>
inline bool put_outcome(expr_stack_slot& to, const numbers::outcome<numbers::number<type>>& outcome,
                        std::uint16_t flags) {
    if (outcome.error) return false;
    if constexpr (null == plain)
        put_bare<type>(to, outcome.value);
    else
        put_complete<type>(to, outcome.value, flags);
    return true;
}

// What a null number holds does not count, except in a division.
template <std::uint16_t type, typename Operation, operand_form form, null_form null>
inline bool calculates(const rt_instruction* ip, frame* at) {
    std::uint16_t flags = null != nullable ? 0 : null_of<form>(ip, at);
    if (flags && (type == type_decimal || std::is_same_v<Operation, division>)) return false;
    return put_outcome<type, null>(
        slot(at, ip->c), Operation::of(number_at<type>(slot(at, ip->a)), right_operand<type, form>(ip, at)),
        flags);
}

template <typename Operation>
constexpr std::nullptr_t small_operation = nullptr;
template <>
constexpr auto small_operation<addition> = shr::small_decimal::add;
template <>
constexpr auto small_operation<subtraction> = shr::small_decimal::subtract;
template <>
constexpr auto small_operation<multiplication> = shr::small_decimal::multiply;
template <>
constexpr auto small_operation<division> = shr::small_decimal::divide;

template <typename Operation, operand_form form, null_form null>
inline bool calculates_small(const rt_instruction* ip, frame* at) {
    return (null != nullable || !null_of<form>(ip, at)) &&
           small_operation<Operation>(decimal_in(slot(at, ip->c)), decimal_in(slot(at, ip->a)),
                                      right_operand<type_decimal, form>(ip, at));
}

template <std::uint16_t type, typename Operation, operand_form form, null_form null>
constexpr step* compute = [] {
    constexpr step* any_size = step_of<calculates<type, Operation, form, null>, type == type_decimal>;
    if constexpr (type == type_decimal && requires { *small_operation<Operation>; })
        return small_or<calculates_small<Operation, form, null>, null, any_size>;
    else
        return any_size;
}();

template <std::uint16_t source, std::uint16_t type, typename Function, null_form null>
inline bool applies(const rt_instruction* ip, frame* at) {
    const expr_stack_slot& a = slot(at, ip->a);
    std::uint16_t flags = null != nullable ? 0 : a.value.flags & value_flag::null;
    if (flags && (source == type_decimal || type == type_decimal)) return false;
    return put_outcome<type, null>(slot(at, ip->c), Function::of(number_at<source>(a)), flags);
}

template <std::uint16_t source, null_form null>
inline bool becomes_decimal(const rt_instruction* ip, frame* at) {
    const expr_stack_slot& a = slot(at, ip->a);
    return (null != nullable || !is_null(a)) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)), number_in<source>(a), 0);
}

template <std::uint16_t source, std::uint16_t type, typename Function, null_form null>
constexpr step* apply = [] {
    constexpr bool with_decimals = source == type_decimal || type == type_decimal;
    constexpr step* any_size = step_of<applies<source, type, Function, null>, with_decimals>;
    if constexpr (type == type_decimal && std::is_integral_v<numbers::number<source>>)
        return small_or<becomes_decimal<source, null>, null, any_size>;
    else
        return any_size;
}();

// Two multiplications take less time than a division.
template <null_form null>
inline bool leaves_remainder(const rt_instruction* ip, frame* at) {
    const expr_stack_slot& a = slot(at, ip->a);
    std::int32_t x = number_in<type_long>(a);
    std::uint64_t fraction = ip->bits * static_cast<std::uint32_t>(numbers::absolute(x));
    auto rest = static_cast<std::int32_t>(
        static_cast<unsigned __int128>(fraction) * static_cast<std::uint32_t>(ip->b) >> 64);
    return put_outcome<type_long, null>(slot(at, ip->c), {x < 0 ? -rest : rest},
                                        null != nullable ? 0 : a.value.flags & value_flag::null);
}

template <std::uint16_t type, typename Relation, operand_form form>
[[gnu::always_inline]] inline bool compares(const rt_instruction* ip, frame* at) {
    const auto &a = number_at<type>(slot(at, ip->a)), &b = right_operand<type, form>(ip, at);
    if constexpr (type == type_decimal)
        if (shr::small_decimal::parts left, right; shr::small_decimal::align(a, b, left, right)) [[likely]]
            return Relation::of(left.digits, right.digits);
    return holds<Relation>(a, b);
}

template <std::uint16_t type, typename Relation, operand_form form, null_form null>
position compare_value(COB_THIS* session, const rt_instruction* ip, frame* at) {
    std::uint16_t flags = null == plain ? 0 : null_of<form>(ip, at);
    bool result = compares<type, Relation, form>(ip, at);
    expr_stack_slot& to = slot(at, ip->c);
    to.value.bits = result;
    put_type(to, type_boolean, value_word::inline16 | flags);
    NEXT(ip + 1, at);
}

// Null counts as false.
template <std::uint16_t type, typename Relation, operand_form form, null_form null>
inline bool is_met(const rt_instruction* ip, frame* at) {
    return compares<type, Relation, form>(ip, at) && (null != nullable || !null_of<form>(ip, at));
}
template <std::uint16_t type, typename Relation, operand_form form, null_form null, bool when>
position compare_and_jump(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (is_met<type, Relation, form, null>(ip, at) != when) NEXT(ip + 1, at);
    NEXT(jump_target(ip), at);
}

// The end of a counting loop is an addition, and a test behind it that jumps back. Where the step is
// computed, that test asks for its sign, and jumps to the one for the last value. One step does all this for
// the rounds that go on, and leaves the last one to the tests themselves.
//
// A short loop would spend most of its time waiting for the distance of the jump, so there is a step for each
// small number of instructions that are repeated; 0 stands for all others.
enum class direction { up, down, by_sign };

template <direction way, operand_form step_form, operand_form end_form, null_form null>
struct counting {
    static constexpr bool tests_sign = way == direction::by_sign;
    using operation = std::conditional_t<way == direction::down, subtraction, addition>;
    using goes_on = std::conditional_t<way == direction::down, greater_or_equal, less_or_equal>;

    template <std::size_t length>
    static position run(COB_THIS* session, const rt_instruction* ip, frame* at) {
        expr_stack_slot& counter = slot(at, ip->a);
        std::int32_t by = right_operand<type_long, step_form>(ip, at);
        std::int32_t next = operation::of(number_in<type_long>(counter), by).value;
        put_bare<type_long>(counter, next);
        const rt_instruction* first = length ? ip - length : jump_target(ip + 1) + tests_sign;
        const rt_instruction* test = tests_sign ? first - 1 : ip + 1;
        if ((tests_sign && by <= 0) || !goes_on::of(next, right_operand<type_long, end_form>(test, at)) ||
            (null == nullable && is_null(slot(at, test->b)))) [[unlikely]]
            NEXT(ip + 1, at);
        NEXT(first, at);
    }

    static constexpr step* by_length[] = {run<0>, run<1>, run<2>, run<3>, run<4>, run<5>, run<6>, run<7>};
    static constexpr step* adds = compute<type_long, operation, step_form, plain>;

    static bool join(rt_instruction& last) {
        constexpr step* sign_test = compare_and_jump<type_long, greater, from_instruction, plain, true>;
        constexpr step* end_test = compare_and_jump<type_long, goes_on, end_form, null, !tests_sign>;
        const rt_instruction *test = &last + 1, *first = jump_target(test);
        if (tests_sign && (test->run != sign_test || test->a != last.b || last.a == last.b || test->bits))
            return false;
        if (tests_sign) test = first++;
        if (last.run != adds || test->run != end_test) return false;
        if (last.c != last.a || test->a != last.a) return false;
        auto length = static_cast<std::size_t>(&last - first);
        last.run = by_length[length < std::size(by_length) ? length : 0];
        return true;
    }
};

template <std::uint16_t type, typename Operation>
constexpr operation_steps operation() {
    return {type,
            {{compute<type, Operation, from_slot, nullable>, compute<type, Operation, from_slot, plain>,
              compute<type, Operation, from_slot, marked>},
             {compute<type, Operation, from_instruction, nullable>,
              compute<type, Operation, from_instruction, plain>,
              compute<type, Operation, from_instruction, marked>}}};
}

template <std::uint16_t source, std::uint16_t type, typename Function>
constexpr function_steps function() {
    return {type,
            {apply<source, type, Function, nullable>, apply<source, type, Function, plain>,
             apply<source, type, Function, marked>}};
}

template <std::uint16_t type, typename Relation, operand_form form, null_form null>
constexpr void add_comparison(comparison_steps& steps) {
    steps.value[form][null] = compare_value<type, Relation, form, null>;
    steps.jump[form][null][false] = compare_and_jump<type, Relation, form, null, false>;
    steps.jump[form][null][true] = compare_and_jump<type, Relation, form, null, true>;
}
template <std::uint16_t type, typename Relation>
constexpr comparison_steps comparison() {
    comparison_steps steps{type, {}, {}};
    add_comparison<type, Relation, from_slot, nullable>(steps);
    add_comparison<type, Relation, from_slot, plain>(steps);
    add_comparison<type, Relation, from_instruction, nullable>(steps);
    add_comparison<type, Relation, from_instruction, plain>(steps);
    return steps;
}

template <typename Steps>
struct named {
    std::uint16_t opcode;
    Steps steps;
};

#define OPERATIONS(name, type)                                                                       \
    {op_add_##name, operation<type, addition>()}, {op_sub_##name, operation<type, subtraction>()}, { \
        op_mult_##name, operation<type, multiplication>()                                            \
    }
#define INTRINSICS(name, type)                                                                  \
    {op_mod_##name, operation<type, modulus>()}, {op_min_##name, operation<type, minimum>()}, { \
        op_max_##name, operation<type, maximum>()                                               \
    }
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
                                                 INTRINSICS(long, type_long),
                                                 INTRINSICS(ulong, type_ulong),
                                                 INTRINSICS(longlong, type_longlong),
                                                 INTRINSICS(double, type_double),
                                                 INTRINSICS(dec, type_decimal)};

#define SIGNS(name, type) \
    {op_negate_##name, function<type, type, negation>()}, { op_abs_##name, function<type, type, magnitude>() }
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
    {op_exp, function<type_double, type_double, total_function<std::exp>>()}};

#define COMPARISONS(name, type)                                                                \
    {op_eq_##name, comparison<type, equal>()}, {op_ne_##name, comparison<type, unequal>()},    \
        {op_gt_##name, comparison<type, greater>()}, {op_lt_##name, comparison<type, less>()}, \
        {op_ge_##name, comparison<type, greater_or_equal>()}, {                                \
        op_le_##name, comparison<type, less_or_equal>()                                        \
    }
constexpr named<comparison_steps> comparisons[] = {COMPARISONS(int, type_int),
                                                   COMPARISONS(uint, type_uint),
                                                   COMPARISONS(long, type_long),
                                                   COMPARISONS(ulong, type_ulong),
                                                   COMPARISONS(longlong, type_longlong),
                                                   COMPARISONS(double, type_double),
                                                   COMPARISONS(dec, type_decimal),
                                                   {op_and, comparison<type_int, conjunction>()},
                                                   {op_or, comparison<type_int, disjunction>()},
                                                   {op_eq_bool, comparison<type_int, equal>()},
                                                   {op_ne_bool, comparison<type_int, unequal>()},
                                                   {op_eq_enum, comparison<type_int, equal>()},
                                                   {op_ne_enum, comparison<type_int, unequal>()},
                                                   {op_eq_char, comparison<type_int, equal>()},
                                                   {op_ne_char, comparison<type_int, unequal>()}};

template <const auto& table>
auto find(std::uint16_t opcode) {
    static constexpr auto by_opcode = [] {
        std::array<decltype(&table->steps), opcode_count> all{};
        for (const auto& each : table) all[each.opcode] = &each.steps;
        return all;
    }();
    return by_opcode[opcode];
}

}  // namespace

const operation_steps* find_operation(std::uint16_t opcode) { return find<operations>(opcode); }
const function_steps* find_function(std::uint16_t opcode) { return find<functions>(opcode); }
const function_steps* find_ceiling(std::uint16_t type) {
    static constexpr function_steps of_double = function<type_double, type_double, rounding_up>(),
                                    of_decimal = function<type_decimal, type_decimal, rounding_up>();
    return type == type_double ? &of_double : type == type_decimal ? &of_decimal : nullptr;
}
const function_steps& steps_of_floor() {
    static constexpr function_steps steps = function<type_double, type_double, rounding_down>();
    return steps;
}
const comparison_steps* find_comparison(std::uint16_t opcode) { return find<comparisons>(opcode); }

step* remainder_step(null_form null) {
    constexpr step* steps[] = {step_of<leaves_remainder<nullable>, false>,
                               step_of<leaves_remainder<plain>, false>,
                               step_of<leaves_remainder<marked>, false>};
    return steps[null];
}

namespace {

// The quotient of a negative number is found among the others: it is turned round before and after.
template <std::uint16_t type, null_form null>
position divide_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const std::int32_t a = number_in<type_long>(slot(at, ip->a)), turn = a >> 31;
    const auto size = static_cast<std::uint32_t>(a ^ turn);
    const auto whole = static_cast<std::int32_t>(static_cast<unsigned __int128>(ip->bits) * size >> 64);
    put_outcome<type, null>(slot(at, ip->c), {static_cast<numbers::number<type>>(whole ^ turn)}, 0);
    NEXT(ip + 1, at);
}

}  // namespace

step* whole_quotient(std::uint16_t type, null_form null) {
    if (type == type_long)
        return null == plain ? divide_whole<type_long, plain> : divide_whole<type_long, marked>;
    return null == plain ? divide_whole<type_double, plain> : divide_whole<type_double, marked>;
}

bool join_quotient(std::vector<rt_instruction>& instructions) {
    constexpr step* becomes_double = apply<type_long, type_double, conversion_to<type_double>, plain>;
    constexpr step* divides = compute<type_double, division, from_instruction, plain>;
    constexpr step* multiplies = compute<type_double, multiplication, from_instruction, plain>;
    if (instructions.size() < 2) return false;
    rt_instruction &first = *(instructions.end() - 2), &second = instructions.back();
    const double divisor = second.run == divides                                      ? second.real
                           : second.run == multiplies && is_power_of_two(second.real) ? 1 / second.real
                                                                                      : 0;
    if (first.run != becomes_double || second.a != first.c || second.c != first.c || !(divisor >= 2) ||
        divisor > INT32_MAX || divisor != std::floor(divisor))
        return false;
    first.run = whole_quotient(type_double, plain);
    first.bits = reciprocal(static_cast<std::uint32_t>(divisor));
    instructions.pop_back();
    return true;
}

namespace {

// Other places than these may be too many.
bool rounds(const rt_instruction* ip, frame* at) {
    expr_stack_slot &number = slot(at, ip->a), &places = slot(at, ip->b), &to = slot(at, ip->c);
    if (is_null(number, places) || places.value.as_int() < 0) return false;
    if (!shr::small_decimal::round(decimal_in(to), decimal_in(number),
                                   static_cast<unsigned>(places.value.as_int())))
        shr_dec_round(&decimal_in(to), &decimal_in(number), places.value.as_int());
    mark_decimal(to);
    return true;
}

}  // namespace

position round_decimal_to(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return step_of<rounds, true>(session, ip, at);
}

namespace {

// The places stand where the instruction does not need its right operand.
template <operand_form form>
inline int places_of(const rt_instruction* ip) {
    return form == from_slot ? static_cast<int>(ip->bits) : ip->b;
}
template <operand_form form>
inline bool divides_rounding(const rt_instruction* ip, frame* at) {
    return !null_of<form>(ip, at) &&
           shr::small_decimal::divide_rounding(decimal_in(slot(at, ip->c)), decimal_in(slot(at, ip->a)),
                                               right_operand<type_decimal, form>(ip, at),
                                               static_cast<unsigned>(places_of<form>(ip)));
}
template <operand_form form>
bool divides_and_rounds(const rt_instruction* ip, frame* at) {
    if (null_of<form>(ip, at)) return false;
    const numbers::outcome<shr_dec> quotient =
        division::of(decimal_in(slot(at, ip->a)), right_operand<type_decimal, form>(ip, at));
    if (quotient.error) return false;
    expr_stack_slot& to = slot(at, ip->c);
    shr_dec_round(&decimal_in(to), &quotient.value, places_of<form>(ip));
    mark_decimal(to);
    return true;
}
template <operand_form form>
constexpr step* quotient_to_places =
    small_or<divides_rounding<form>, marked, step_of<divides_and_rounds<form>, true>>;

}  // namespace

bool round_quotient(rt_instruction& division, std::uint32_t places) {
    const operation_steps& steps = *find_operation(op_div_dec);
    const auto is_of = [&](operand_form form) {
        return std::ranges::find(steps.run[form], division.run) != std::end(steps.run[form]);
    };
    if (is_of(from_slot)) {
        division.run = quotient_to_places<from_slot>;
        division.bits = places;
    } else if (is_of(from_instruction)) {
        division.run = quotient_to_places<from_instruction>;
        division.b = static_cast<std::int32_t>(places);
    } else {
        return false;
    }
    return true;
}

position either_holds(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record &a = slot(at, ip->a).value, &b = slot(at, ip->b).value;
    std::uint16_t null = a.flags & b.flags & value_flag::null;
    expr_stack_slot& to = slot(at, ip->c);
    to.value.bits = (!a.is_null() && a.as_uint()) || (!b.is_null() && b.as_uint());
    put_type(to, type_boolean, value_word::inline16 | null);
    NEXT(ip + 1, at);
}

namespace {

// Calls the function with each kind until it gives something.
template <typename Function>
auto first_of_counting(Function function) {
    using enum direction;
    auto found = function(counting<up, from_instruction, from_instruction, plain>());
    const auto next = [&](auto kind) {
        if (!found) found = function(kind);
    };
    next(counting<up, from_instruction, from_slot, plain>());
    next(counting<up, from_instruction, from_slot, nullable>());
    next(counting<up, from_slot, from_slot, plain>());
    next(counting<up, from_slot, from_slot, nullable>());
    next(counting<down, from_instruction, from_instruction, plain>());
    next(counting<by_sign, from_slot, from_instruction, plain>());
    next(counting<by_sign, from_slot, from_slot, plain>());
    next(counting<by_sign, from_slot, from_slot, nullable>());
    return found;
}

}  // namespace

void join_counting(rt_instruction& last) {
    first_of_counting([&last](auto kind) { return kind.join(last); });
}
step* addition_in(step* joined) {
    return first_of_counting([joined](auto kind) -> step* {
        return std::ranges::find(kind.by_length, joined) != std::end(kind.by_length) ? kind.adds : nullptr;
    });
}

}  // namespace engine
