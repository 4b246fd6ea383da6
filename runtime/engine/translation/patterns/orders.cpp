// Comparisons of the same two texts, one after the other (selections.h).
#include "../steps/placesteps.h"
#include "../steps/steps.h"
#include "../texts/texts.h"
#include "selections.h"
#include "shr/sametext.h"

namespace engine {

namespace {

// Turns a chain of comparisons of the same two texts into one branch that compares them once. For
// each of the three orders (less, equal, greater) join_order follows the chain to its end, and
// when the three ends differ it puts branch_by_order in place of the first comparison. That step
// jumps straight to the end for the order found, or runs the first comparison when the order stays
// undecided.
bool are_same(const rt_instruction& a, const rt_instruction& b) {
    return a.run == b.run && a.a == b.a && a.b == b.b && a.c == b.c && a.bits == b.bits;
}

// The comparison of the same texts that follows there, as soon as they have been loaded again.
std::optional<text_jump> repetition_at(const rt_instruction* ip, const rt_instruction* first) {
    const rt_instruction* test = ip;
    while (is_load(test->run)) ++test;
    const auto found = text_jump_at(test, test->run);
    // The code begins with an instruction that runs nothing, so no comparison reaches beyond it.
    for (const rt_instruction *each = test, *former = first; found && each-- != ip;)
        if (!are_same(*each, *--former)) return {};
    return found && are_same(test[1], first[1]) && are_same(test[2], first[2]) ? found : std::nullopt;
}

// In IF a = b, ELSEIF a < b, the orders -1 and 1 leave the first comparison for the same place,
// and only the repeated one parts them. A place at or before the first comparison ends the walk.
const rt_instruction* follow(const text_jump& first, int order) {
    const rt_instruction* ip = first.next(order);
    while (ip > first.at) {
        const auto again = repetition_at(ip, first.at);
        if (!again) break;
        ip = again->next(order);
    }
    return ip;
}

bool names_lent_text(const rt_instruction& text) { return text.b == text_record || text.b == text_constant; }

void join_order(rt_translation& code, rt_instruction& first) {
    const auto jump = text_jump_at(&first, first.run);
    if (!jump || !names_lent_text((&first)[1]) || !names_lent_text((&first)[2])) return;
    const std::array targets{follow(*jump, -1), follow(*jump, 0), follow(*jump, 1)};
    const bool has_three_ways =
        targets[0] != targets[1] && targets[0] != targets[2] && targets[1] != targets[2];
    if (!has_three_ways || std::ranges::any_of(targets, [&](auto* to) { return to <= &first; })) return;
    // The old step is saved here before first.run is overwritten. The selections own the record,
    // and its targets are addresses of instructions, so these must not move afterwards.
    code.selections.push_back(std::make_shared<text_selection>(text_selection{&first, first.run}));
    code.selections.back()->by_order = targets;
    first.run = branch_by_order;
    first.data = code.selections.back().get();
}

}  // namespace

position branch_by_order(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const auto& all = *static_cast<const text_selection*>(ip->data);
    const char16_t *a = texts::lent_units(ip + 1, at), *b = texts::lent_units(ip + 2, at);
    const int order = a && b ? shr::tell_order(a, b) : shr::undecided;
    if (order == shr::undecided) [[unlikely]]
        return all.comparison(session, ip, at);
    NEXT(all.by_order[static_cast<std::size_t>(order + 1)], at);
}

void join_orders(rt_translation& code) {
    for (rt_instruction& each : code.instructions) join_order(code, each);
}

}  // namespace engine
