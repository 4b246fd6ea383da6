/*
 * Compares, calculates, copies and stores dates, times and datetimes, which are read through the
 * same functions as texts. Comparisons first try to borrow both operands, and take the slower way
 * with a release only when that fails. System functions are rows of a table, and one template
 * calls them all according to their signatures. Results that outlive the step get a heap block
 * with one owner, which a store can hand over to a variable without copying.
 */
#include "momentsteps.h"

#include "../texts/answers.h"
#include "../texts/texts.h"
#include "values/moments.h"

namespace engine {

using namespace texts;

namespace {

using moment = shr_datetime;
using moment_order = std::int32_t(const moment&, const moment&);

// Returns null for a null value.
inline const moment* moment_at(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return reinterpret_cast<const moment*>(units_at(session, ip, at));
}
// Returns null for a moment that its operand owns, or that isn't found at once.
inline const moment* lent_moment(const rt_instruction* ip, frame* at) {
    return reinterpret_cast<const moment*>(lent_units(ip, at));
}

// Copies a date, a time or both to a new block that the operand owns. False when there is no memory.
template <typename Moment>
inline bool put_moment(COB_THIS* session, expr_stack_slot& to, std::uint16_t type, const Moment& value) {
    // The slot is written only after the allocation has succeeded, so a failure leaves it as it
    // was.
    void* cell = shr_heap_alloc(session->heap, sizeof value, session->value_subpool);
    if (!cell) return false;
    std::memcpy(cell, &value, sizeof value);
    to.value.set_pointer(cell);
    put_type(to, type, value_word::heap);
    to.group_id = no_index;
    to.flags = expr_stack_slot::owns_value;
    return true;
}

// Copies a moment into the slot itself, for instructions that only look at it.
template <typename Moment>
inline void put_in_slot(expr_stack_slot& to, std::uint16_t type, const Moment& value) {
    std::memcpy(to.cell, &value, sizeof value);
    // The slot points into itself and owns nothing. Copying such a slot elsewhere would leave the
    // copy pointing at this one's cell.
    to.value.set_pointer(to.cell);
    put_type(to, type, value_word::heap);
    to.group_id = no_index;
    to.flags = 0;
}

// ---- comparison

enum class truth { no, yes, unknown };

template <typename Relation, moment_order order>
[[gnu::noinline]] truth relate_exactly(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Both operands are fetched before either is tested, since both are released below in any
    // case. The release has to wait for the comparison, as it may free what a and b point to.
    const moment *a = moment_at(session, ip, at), *b = moment_at(session, ip + 1, at);
    const truth holds = !a || !b ? truth::unknown : Relation()(order(*a, *b), 0) ? truth::yes : truth::no;
    release(session, ip, 2, at);
    return holds;
}
template <typename Relation, moment_order order>
[[gnu::always_inline]] inline truth relate(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Borrowed moments need no release, which is what makes this way short. If just one can't be
    // borrowed, relate_exactly reads both again from the start.
    const moment *a = lent_moment(ip, at), *b = lent_moment(ip + 1, at);
    if (!a || !b) [[unlikely]]
        return relate_exactly<Relation, order>(session, ip, at);
    // The order is compared with 0: for a less-than relation, an order of -1 gives -1 < 0 and so
    // yes, while 0 gives no.
    return Relation()(order(*a, *b), 0) ? truth::yes : truth::no;
}
template <typename Relation, moment_order order, answer wanted>
position compare(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The operands are named by the two instructions behind the step. Unknown is passed on
    // separately, so that a comparison with null isn't mistaken for one that is false.
    const truth holds = relate<Relation, order>(session, ip + 1, at);
    return give_answer<wanted>(session, ip, at, holds == truth::yes, holds == truth::unknown);
}

template <typename Relation, moment_order order>
constexpr pair_comparison comparison{
    compare<Relation, order, answer::value>,
    {compare<Relation, order, answer::when_false>, compare<Relation, order, answer::when_true>}};

// ---- functions

template <auto function, typename... Arguments>
inline constexpr bool takes = std::is_invocable_v<decltype(function), Arguments...>;

// Null arguments are left to the system function itself.
template <auto function, std::uint16_t type>
[[gnu::noinline]] bool calculates(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The signature of the function decides how many moments are read from the instructions
    // behind. A text counts as one, because it is fetched in the same way and cast back before the
    // call. A function of three numbers reads none.
    constexpr bool of_two = takes<function, moment, moment>, of_one = takes<function, moment>,
                   moves = takes<function, moment, std::int32_t>;
    constexpr bool of_text = takes<function, const char16_t*>;
    constexpr std::int32_t moments = of_two ? 2 : of_one || moves || of_text;
    // An array of texts is no text.
    if (of_text && ip[1].b != text_constant && slot(at, ip[1].a).value.is_array()) return false;
    const moment *a = moments > 0 ? moment_at(session, ip + 1, at) : nullptr,
                 *b = moments > 1 ? moment_at(session, ip + 2, at) : nullptr;
    // Each return of false comes before the release and before the result slot is written, so the
    // operands are still there for whoever takes over.
    if ((moments > 0 && !a) || (moments > 1 && !b)) return false;
    const auto number = [at](std::int32_t place) { return slot(at, place).value.as_long(); };
    // Branches that don't fit the signature are discarded at compile time; otherwise their calls
    // wouldn't compile.
    const auto result = [&] {
        if constexpr (of_two)
            return function(*a, *b);
        else if constexpr (of_one)
            return function(*a);
        else if constexpr (of_text)
            return function(reinterpret_cast<const char16_t*>(a));
        else if constexpr (moves)
            return function(*a, number(ip->a));
        else
            return function(number(ip->a), number(ip->b), number(ip[1].a));
    }();
    expr_stack_slot& to = slot(at, ip->c);
    // Size alone tells a moment from a number here, so a function that returns a number must not
    // have a result as large as a moment.
    if constexpr (sizeof result == sizeof(moment)) {
        expr_stack_slot made;
        const bool is_looked_at = ip->bits;
        // The block is made in a local slot first. Written directly, it could overwrite an operand
        // in the same slot before that is released, and a failed allocation could no longer be
        // undone.
        if (!is_looked_at && !put_moment(session, made, type, result)) return false;
        release(session, ip + 1, moments, at);
        if (is_looked_at)
            put_in_slot(to, type, result);
        else
            to = made;
    } else {
        release(session, ip + 1, moments, at);
        put_complete<type>(to, static_cast<numbers::number<type>>(result), 0);
        to.flags = 0;
    }
    return true;
}
// behind is the number of instructions that follow the step and belong to it: 2 for daysafter,
// which reads two moments, but 1 for relativedate, whose number is named by the step's own a.
template <auto function, std::uint16_t type, std::int32_t behind>
constexpr step* calculate = attempt<calculates<function, type>, behind>;

// A name can occur more than once: date takes a datetime, a text or three numbers. Rows have to be
// told apart by name and takes together, and takes must agree with the function's signature.
constexpr moment_function functions[] = {
    {u"year", "d", calculate<moments::year, type_int, 1>, type_int},
    {u"month", "d", calculate<moments::month, type_int, 1>, type_int},
    {u"day", "d", calculate<moments::day, type_int, 1>, type_int},
    {u"daynumber", "d", calculate<moments::day_number, type_int, 1>, type_int},
    {u"hour", "t", calculate<moments::hour, type_int, 1>, type_int},
    {u"minute", "t", calculate<moments::minute, type_int, 1>, type_int},
    {u"second", "t", calculate<moments::second, type_int, 1>, type_int},
    {u"daysafter", "dd", calculate<moments::days_after, type_long, 2>, type_long},
    {u"secondsafter", "tt", calculate<moments::seconds_after, type_long, 2>, type_long},
    {u"relativedate", "dn", calculate<moments::relative_date, type_date, 1>, type_date},
    {u"relativetime", "tn", calculate<moments::relative_time, type_time, 1>, type_time},
    {u"datetime", "dt", calculate<moments::joined, type_datetime, 2>, type_datetime},
    {u"date", "m", calculate<moments::date_of, type_date, 1>, type_date},
    {u"time", "m", calculate<moments::time_of, type_time, 1>, type_time},
    {u"date", "s", calculate<moments::date_in, type_date, 1>, type_date},
    {u"time", "s", calculate<moments::time_in, type_time, 1>, type_time},
    {u"date", "nnn", calculate<moments::date, type_date, 1>, type_date},
    {u"time", "nnn", calculate<moments::time, type_time, 1>, type_time}};

}  // namespace

const pair_comparison* find_moment_comparison(std::uint16_t opcode) {
    switch (opcode) {
        COMPARISONS_OF(date, comparison, moments::order_dates)
        COMPARISONS_OF(time, comparison, moments::order_times)
        COMPARISONS_OF(datetime, comparison, moments::order_datetimes)
        default: return nullptr;
    }
}

std::span<const moment_function> moment_functions() { return functions; }

position copy_moment(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Null also for a moment that the operand owns, so that case bails out just as a lack of
    // memory does.
    const moment* from = lent_moment(ip + 1, at);
    if (!from || !put_moment(session, slot(at, ip->a), static_cast<std::uint16_t>(ip->c), *from)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 2, at);
}

// Moves a moment that the operand owns, such as a result. Others are copied.
position put_moment(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    expr_stack_slot& from = slot(at, ip[1].a);
    // The record must have a block of its own, since the code below either frees that block or
    // writes into it. Null on either side is left to the handler.
    if (!values::owns_text(record) || record.is_null() || is_null(from)) [[unlikely]]
        return bail_out(session, ip, at);
    if (is_owned(ip + 1, at)) {
        shr_heap_free(session->heap, record.pointer<void>());
        // The pointer moves and the operand is emptied with its ownership flag, so the block keeps
        // exactly one owner and isn't freed twice.
        record.bits = std::exchange(from.value.bits, 0);
        from.flags = 0;
        NEXT(ip + 2, at);
    }
    const moment* source = lent_moment(ip + 1, at);
    if (!source) [[unlikely]]
        return bail_out(session, ip, at);
    // Source and target can be the same block, as when a variable is assigned to itself; memmove
    // allows that.
    std::memmove(record.pointer<void>(), source, sizeof *source);
    NEXT(ip + 2, at);
}

position put_public_moment(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    // Asked before put_moment, because both of its ways destroy the old data that another operand
    // may still be using.
    if (!may_replace_data(session, at, record)) return bail_out(session, ip, at);
    return put_moment(session, ip, at, record);
}

}  // namespace engine
