/*
 * Compares two texts for the string opcodes, and answers with a value or a jump.
 * find_text_comparison() picks the steps of one relation; its compare() tries the quick way, which
 * frees nothing. What stays undecided goes to compare_exactly(), which also copes with null and
 * owned texts. The two instructions after ip describe the texts.
 */
#include "answers.h"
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
    // Turned into an order, so that one call of Relation::of serves both ways: equal texts give !1
    // = 0, others !0 = 1, and unequal::of(1, 0) holds.
    const int is_equal = shr::tell_equality(a, b);
    return is_equal == shr::undecided ? is_equal : !is_equal;
}

[[gnu::noinline]] int exact_order(COB_THIS* session, const rt_instruction* texts, frame* at) {
    const char16_t *a = units_at(session, texts, at), *b = units_at(session, texts + 1, at);
    int order = a && b ? shr_text_compare(a, b) : no_order;
    // Only after comparing, since a and b may point into the blocks freed here.
    release(session, texts, 2, at);
    return order;
}

// The exact form stands apart, so that the other saves no registers.
template <typename Relation, answer wanted>
[[gnu::noinline]] position compare_exactly(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const int order = exact_order(session, ip + 1, at);
    // Beside a null no relation holds, not even `unequal`.
    return give_answer<wanted>(session, ip, at, order != no_order && Relation::of(order, 0),
                               order == no_order);
}
template <typename Relation, answer wanted>
[[gnu::flatten]] position compare(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const int order = quick_order<Relation>(ip + 1, at);
    if (order == shr::undecided) return compare_exactly<Relation, wanted>(session, ip, at);
    return give_answer<wanted>(session, ip, at, Relation::of(order, 0));
}

template <typename Relation>
constexpr pair_comparison comparison{
    compare<Relation, answer::value>,
    {compare<Relation, answer::when_false>, compare<Relation, answer::when_true>}};

}  // namespace

const pair_comparison* find_text_comparison(std::uint16_t opcode) {
    switch (opcode) {
        COMPARISONS_OF(string, comparison)
        default: return nullptr;
    }
}

}  // namespace engine
