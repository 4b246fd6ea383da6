#include "shr/sametext.h"
#include "texts.h"

namespace engine {

using namespace texts;

namespace {

constexpr int no_order = INT_MIN;  // beside a null text

template <typename Relation>
constexpr bool is_by_equality = std::is_same_v<Relation, equal> || std::is_same_v<Relation, unequal>;

// Most texts lie in a block or are constant, and need no closer look; it is `undecided` about all others.
template <typename Relation>
inline int quick_order(const rt_instruction* texts, frame* at) {
    const char16_t *a = lent_units(texts, at), *b = lent_units(texts + 1, at);
    if (!a || !b) [[unlikely]]
        return shr::undecided;
    if constexpr (!is_by_equality<Relation>) return shr::tell_order(a, b);
    const int is_equal = shr::tell_equality(a, b);
    return is_equal == shr::undecided ? is_equal : !is_equal;
}

[[gnu::noinline]] int exact_order(COB_THIS* session, const rt_instruction* texts, frame* at) {
    const char16_t *a = units_at(session, texts, at), *b = units_at(session, texts + 1, at);
    int order = a && b ? shr_text_compare(a, b) : no_order;
    release(session, texts, 2, at);
    return order;
}

template <typename Relation>
inline position put_answer(COB_THIS* session, const rt_instruction* ip, frame* at, int order) {
    expr_stack_slot& to = slot(at, ip->c);
    to.value.bits = order != no_order && Relation::of(order, 0);
    put_type(to, type_boolean, value_word::inline16 | (order == no_order ? value_flag::null : 0));
    to.flags = 0;
    NEXT(ip + 3, at);
}
template <typename Relation, bool when>
inline position jump_by(COB_THIS* session, const rt_instruction* ip, frame* at, int order) {
    if ((order != no_order && Relation::of(order, 0)) != when) NEXT(ip + 3, at);
    NEXT(jump_target(ip), at);
}

// The exact forms stand apart, so that the others save no registers.
template <typename Relation>
[[gnu::noinline]] position compare_exactly(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return put_answer<Relation>(session, ip, at, exact_order(session, ip + 1, at));
}
template <typename Relation>
[[gnu::flatten]] position compare(COB_THIS* session, const rt_instruction* ip, frame* at) {
    int order = quick_order<Relation>(ip + 1, at);
    if (order == shr::undecided) return compare_exactly<Relation>(session, ip, at);
    return put_answer<Relation>(session, ip, at, order);
}
template <typename Relation, bool when>
[[gnu::noinline]] position compare_exactly_and_jump(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return jump_by<Relation, when>(session, ip, at, exact_order(session, ip + 1, at));
}
template <typename Relation, bool when>
[[gnu::flatten]] position compare_and_jump(COB_THIS* session, const rt_instruction* ip, frame* at) {
    int order = quick_order<Relation>(ip + 1, at);
    if (order == shr::undecided) return compare_exactly_and_jump<Relation, when>(session, ip, at);
    return jump_by<Relation, when>(session, ip, at, order);
}

template <typename Relation>
constexpr text_comparison comparison{compare<Relation>,
                                     {compare_and_jump<Relation, false>, compare_and_jump<Relation, true>}};

}  // namespace

const text_comparison* find_text_comparison(std::uint16_t opcode) {
    switch (opcode) {
        case op_eq_string: return &comparison<equal>;
        case op_ne_string: return &comparison<unequal>;
        case op_gt_string: return &comparison<greater>;
        case op_lt_string: return &comparison<less>;
        case op_ge_string: return &comparison<greater_or_equal>;
        case op_le_string: return &comparison<less_or_equal>;
        default: return nullptr;
    }
}

}  // namespace engine
