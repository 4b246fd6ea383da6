// Comparing two texts, or a part of one with another (textsteps.h).
#include "answers.h"
#include "shr/sametext.h"
#include "texts.h"

namespace engine {

using namespace texts;

namespace {

constexpr int no_order = INT_MIN;  // one of the texts is null

template <typename Relation>
constexpr bool is_by_equality = std::is_same_v<Relation, equal> || std::is_same_v<Relation, unequal>;

// Compares texts that lie in a block or are constant, as most do. Returns `undecided` for others.
template <typename Relation>
inline int quick_order(const rt_instruction* texts, frame* at) {
    const char16_t *a = lent_units(texts, at), *b = lent_units(texts + 1, at);
    // An owned text ends up here too, as lent_units() gives null for it. So the quick way never
    // has a block to free.
    if (!a || !b) [[unlikely]]
        return shr::undecided;
    if constexpr (!is_by_equality<Relation>) return shr::tell_order(a, b);
    const int is_equal = shr::tell_equality(a, b);
    return is_equal == shr::undecided ? is_equal : !is_equal;
}

[[gnu::noinline]] int exact_order(COB_THIS* session, const rt_instruction* texts, frame* at) {
    const char16_t *a = units_at(session, texts, at), *b = units_at(session, texts + 1, at);
    int order = a && b ? shr_text_compare(a, b) : no_order;
    // Before give_answer() writes to c: if c were the slot of an owned operand, its block would be
    // lost or the answer cleared.
    release(session, texts, 2, at);
    return order;
}

// Stands apart, so that compare() saves no registers.
template <typename Relation, answer wanted>
[[gnu::noinline]] position compare_exactly(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const int order = exact_order(session, ip + 1, at);
    // no_order is tested first because INT_MIN < 0 would make `less` hold beside a null, and
    // `unequal` as well. As a jump, null then counts as false: when_false jumps and when_true goes
    // on.
    return give_answer<wanted>(session, ip, at, order != no_order && Relation()(order, 0), order == no_order);
}
template <typename Relation, answer wanted>
[[gnu::flatten]] position compare(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const int order = quick_order<Relation>(ip + 1, at);
    if (order == shr::undecided) return compare_exactly<Relation, wanted>(session, ip, at);
    return give_answer<wanted>(session, ip, at, Relation()(order, 0));
}

// Two units of a text from `at` on, with a null behind the text's end.
struct text_end {
    // From "abc" at 2 it takes 'c' and a null; at 3, both are null. A part of a text has no null
    // of its own behind it, so the length has to be the limit.
    char16_t units[2] = {};
    text_end(const text& from, std::uint32_t at) {
        for (std::uint32_t i = 0; i < 2 && at + i < from.length; ++i) units[i] = from.units[at + i];
    }
};

// Finds the first difference, and compares in full only when that doesn't settle it. For "abc" and
// "abd" `at` is 2; for "ab" and "abc" it is 2 too, with the first text already at its end.
bool are_equal(const text& a, const text& b) {
    const std::uint32_t shorter = std::min(a.length, b.length);
    std::uint32_t at = 0;
    while (at < shorter && a.units[at] == b.units[at]) ++at;
    if (at == a.length && at == b.length) return true;
    // Different units prove the texts unequal only if they stand alone on both sides; otherwise
    // shr_text_compare() may still find them equal.
    if (shr::stands_alone(text_end(a, at).units) && shr::stands_alone(text_end(b, at).units)) return false;
    // Copies, because shr_text_compare() takes no lengths and a part may go on in its text without
    // a null.
    const std::u16string left(a.units, a.length), right(b.units, b.length);
    return shr_text_compare(left.c_str(), right.c_str()) == 0;
}

// Returns 1 when the texts are equal, 0 when not, -1 when one is null.
[[gnu::noinline]] int equal_parts(COB_THIS* session, const rt_instruction* texts, frame* at) {
    text both[2];
    for (std::size_t i = 0; i < 2; ++i)
        both[i] = texts[i].b == text_part ? part_at(texts + i, at) : text_at(session, texts + i, at);
    // -1 is kept apart from 0, since null is neither equal nor unequal.
    const int answer = both[0].units && both[1].units ? are_equal(both[0], both[1]) : -1;
    release(session, texts, 2, at);
    return answer;
}

template <typename Relation, answer wanted>
position compare_parts(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const int equality = equal_parts(session, ip + 1, at);
    // Compares with 1, the result for equal texts: `equal` holds for 1, `unequal` for 0. Without
    // the test for >= 0, a null's -1 would make `unequal` hold.
    return give_answer<wanted>(session, ip, at, equality >= 0 && Relation()(equality, 1), equality < 0);
}

// Fits only `equal` and `unequal`, because equal_parts() tells no order.
template <typename Relation>
constexpr pair_comparison part_comparison{
    compare_parts<Relation, answer::value>,
    {compare_parts<Relation, answer::when_false>, compare_parts<Relation, answer::when_true>}};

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

// Null for the opcodes of order, which find_text_comparison() does know.
const pair_comparison* find_part_comparison(std::uint16_t opcode) {
    return opcode == op_eq_string   ? &part_comparison<equal>
           : opcode == op_ne_string ? &part_comparison<unequal>
                                    : nullptr;
}

}  // namespace engine
