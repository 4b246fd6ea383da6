#include "momentsteps.h"

#include "answers.h"
#include "moments.h"
#include "texts.h"

namespace engine {

using namespace texts;

namespace {

// Null for null.
inline const shr_datetime* moment_at(const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    return value.is_null() || value.kind() != storage_kind::heap ? nullptr : value.pointer<shr_datetime>();
}
inline void put_in_slot(expr_stack_slot& to, const shr_datetime& moment, std::uint16_t type) {
    std::memcpy(to.cell, &moment, sizeof moment);
    to.value.set_pointer(to.cell);
    put_type(to, type, value_word::heap);
    to.group_id = no_index;
    to.flags = 0;
}

}  // namespace

void own_moment(COB_THIS* session, expr_stack_slot& made) {
    make_owned(session, made);
}

position take_moment(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const shr_datetime* moment = moment_at(ip + 1, at);
    if (!moment) [[unlikely]]
        return bail_out(session, ip, at);
    put_in_slot(slot(at, ip->c), *moment, slot(at, ip[1].a).value.type);
    NEXT(ip + 2, at);
}

position put_moment(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    const shr_datetime* moment = moment_at(ip + 1, at);
    constexpr std::uint16_t kind = value_flag::null | value_flag::storage | value_flag::reference_mode;
    if (!moment || !record.bits || (record.flags & kind) != (value_word::heap & kind)) [[unlikely]]
        return bail_out(session, ip, at);
    std::memmove(record.pointer<void>(), moment, sizeof *moment);
    if (is_owned(ip + 1, at)) release(session, ip + 1, 1, at);
    NEXT(ip + 2, at);
}

// ---- comparing

namespace {

using order_function = int(const shr_datetime& a, const shr_datetime& b);

template <order_function* order, typename Relation, answer wanted>
position compare(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const shr_datetime *a = moment_at(ip + 1, at), *b = moment_at(ip + 2, at);
    if (!a || !b) [[unlikely]]
        return bail_out(session, ip, at);
    const bool holds = Relation::of(order(*a, *b), 0);
    if (is_owned(ip + 1, at) || is_owned(ip + 2, at)) release(session, ip + 1, 2, at);
    return put_answer<wanted>(session, ip, at, holds);
}

template <order_function* order, typename Relation>
constexpr text_comparison comparison{
    compare<order, Relation, answer::value>,
    {compare<order, Relation, answer::when_false>, compare<order, Relation, answer::when_true>}};

}  // namespace

const text_comparison* find_moment_comparison(std::uint16_t opcode) {
#define COMPARISONS(type)                                                                 \
    case op_eq_##type: return &comparison<moments::order_of_##type##s, equal>;            \
    case op_ne_##type: return &comparison<moments::order_of_##type##s, unequal>;          \
    case op_gt_##type: return &comparison<moments::order_of_##type##s, greater>;          \
    case op_lt_##type: return &comparison<moments::order_of_##type##s, less>;             \
    case op_ge_##type: return &comparison<moments::order_of_##type##s, greater_or_equal>; \
    case op_le_##type: return &comparison<moments::order_of_##type##s, less_or_equal>;
    switch (opcode) {
        COMPARISONS(date)
        COMPARISONS(time)
        COMPARISONS(datetime)
        default: return nullptr;
    }
#undef COMPARISONS
}

// ---- functions

namespace {

// How a function's argument lies in its slot.
template <typename T>
struct argument {
    static bool is_there(const value_record& value) { return !value.is_null(); }
    static T of(const value_record& value) { return static_cast<T>(value.bits); }
};
template <>
struct argument<const shr_datetime&> {
    static bool is_there(const value_record& value) {
        return !value.is_null() && value.kind() == storage_kind::heap && value.bits;
    }
    static const shr_datetime& of(const value_record& value) { return *value.pointer<shr_datetime>(); }
};

inline void put_result(expr_stack_slot& to, const shr_datetime& made, std::int32_t type) {
    put_in_slot(to, made, static_cast<std::uint16_t>(type));
}
inline void put_result(expr_stack_slot& to, std::int16_t number, std::int32_t) {
    put_complete<type_int>(to, number, 0);
    to.flags = 0;
}
inline void put_result(expr_stack_slot& to, std::int32_t number, std::int32_t) {
    put_complete<type_long>(to, number, 0);
    to.flags = 0;
}

// A function that needs the address of a local would keep the step from jumping to the next one.
template <auto* function, typename Result, typename... Arguments>
[[gnu::noinline]] Result apart(Arguments... arguments) {
    return function(arguments...);
}

// Whatever has to be released is so before the result comes, which may take the slot of an argument.
template <auto* function, typename Result, typename... Arguments, std::size_t... i>
[[gnu::always_inline]] inline position call(COB_THIS* session, const rt_instruction* ip, frame* at,
                                            Result (*)(Arguments...), std::index_sequence<i...>) {
    if (!(argument<Arguments>::is_there(slot(at, ip[1 + i].a).value) && ...)) [[unlikely]]
        return bail_out(session, ip, at);
    const Result result =
        apart<function, Result, Arguments...>(argument<Arguments>::of(slot(at, ip[1 + i].a).value)...);
    if ((is_owned(ip + 1 + i, at) || ...)) release(session, ip + 1, sizeof...(i), at);
    put_result(slot(at, ip->c), result, ip->b);
    NEXT(ip + 1 + sizeof...(i), at);
}
template <typename Result, typename... Arguments>
constexpr auto places_of(Result (*)(Arguments...)) {
    return std::index_sequence_for<Arguments...>();
}
template <auto* function>
position run(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return call<function>(session, ip, at, function, places_of(function));
}

shr_datetime made_date(std::int32_t year, std::int16_t month, std::int16_t day) {
    return moments::made_date(year, month, day);
}
shr_datetime made_time(std::int32_t hour, std::int16_t minute, std::int16_t second) {
    return moments::made_time(hour, minute, second);
}

constexpr moment_function functions[] = {
    {u"year", "d", type_int, run<moments::year>},
    {u"month", "d", type_int, run<moments::month>},
    {u"day", "d", type_int, run<moments::day>},
    {u"daynumber", "d", type_int, run<moments::day_number>},
    {u"hour", "t", type_int, run<moments::hour>},
    {u"minute", "t", type_int, run<moments::minute>},
    {u"second", "t", type_int, run<moments::second>},
    {u"daysafter", "dd", type_long, run<moments::days_after>},
    {u"secondsafter", "tt", type_long, run<moments::seconds_after>},
    {u"relativedate", "dl", type_date, run<moments::relative_date>},
    {u"relativetime", "tl", type_time, run<moments::relative_time>},
    {u"date", "wii", type_date, run<made_date>},
    {u"time", "wii", type_time, run<made_time>},
    {u"datetime", "dt", type_datetime, run<moments::joined>},
};

}  // namespace

const moment_function* find_moment_function(std::u16string_view name, std::size_t arguments) {
    const auto* found = std::ranges::find_if(functions, [&](const moment_function& each) {
        return each.name == name && each.takes.size() == arguments;
    });
    return found == std::end(functions) ? nullptr : found;
}

}  // namespace engine
