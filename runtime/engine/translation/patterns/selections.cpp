/*
 * Chains of comparisons of one variable with constant texts are decided in one go. During
 * translation join_comparisons finds them and puts select_branch in place of the first
 * comparison's step, while the later ones keep theirs. select_branch goes by the first letter and
 * by whether a second one follows. What that doesn't settle goes to select_long, which has the
 * tables made at its eighth use, looks the whole text up in a hash table, and otherwise runs the
 * step that was replaced.
 */
#include "selections.h"

#include <bit>
#include <set>

#include "../steps/steps.h"
#include "../steps/transfersteps.h"
#include "../texts/texts.h"
#include "shr/sametext.h"
#include "shr/text.h"

namespace engine {

using texts::text;

namespace {

struct comparison : text_jump {
    text constant;
};

// Where control gets to from there without a step.
const rt_instruction* follow_jumps(const rt_instruction* ip) {
    while (ip->run == jump_always && jump_target(ip) > ip) ip = jump_target(ip);
    // Jumps backwards aren't followed, so this comes to an end even in a loop.
    return ip;
}

// The step is given apart from the instruction, because the first comparison of a selection has
// select_branch there, and its own step is kept in the text_selection.
std::optional<comparison> comparison_at(const rt_instruction* ip, step* run) {
    const auto found = text_jump_at(ip, run);
    if (!found || ip[2].b != text_constant || ip[1].b == text_constant) return {};
    return comparison{*found,
                      {static_cast<const char16_t*>(ip[2].data), static_cast<std::uint32_t>(ip[2].c)}};
}

// All of the same variable that can follow the first one, in the order of the code. An operand is gone after
// one.
std::vector<comparison> comparisons_from(const rt_instruction* first, step* run) {
    std::vector<comparison> all;
    // The set is ordered by address, and only later instructions are added. So a comparison is
    // visited once and comes before those it leads to, which follow and add_branches rely on.
    std::set<const rt_instruction*> open{first};
    while (!open.empty()) {
        const rt_instruction* ip = open.extract(open.begin()).value();
        const auto found = comparison_at(ip, ip == first ? run : ip->run);
        const bool is_same = ip == first || (ip[1].a == first[1].a && ip[1].b == text_record);
        if (!found || !is_same) continue;
        all.push_back(*found);
        if (first[1].b != text_record) break;
        for (const rt_instruction* next : {found->there, found->behind})
            if (next > ip) open.insert(next);
    }
    return all;
}

// Texts of these letters alone are equal when they are the same, and comparing them needs no other library.
bool is_plain(char16_t unit) { return unit >= u' ' && unit <= u'~'; }
bool is_plain(const text& each) {
    return std::all_of(each.units, each.units + each.length, [](char16_t unit) { return is_plain(unit); });
}

// As shr_text_compare tells it; nothing when the first letter of a longer text does not decide.
std::optional<int> order_of(char16_t letter, bool is_longer, const text& constant) {
    // A text of one letter is compared as a whole, with letter 0 for the empty text. For a longer
    // one the ranks of the first letters decide; equal ranks leave it open, as with "ab" and "ac".
    const char16_t alone[] = {letter, 0}, first = *constant.units;
    if (!is_longer) return shr_text_compare(alone, constant.units);
    const int rank = shr::ranks[letter], other = first ? shr::ranks[first] : 0;
    return rank == other ? std::nullopt : std::optional(rank < other ? -1 : 1);
}

// Where the text of that letter leads, or a longer one that begins so. Null when that takes a closer look.
const rt_instruction* follow(const std::vector<comparison>& all, char16_t letter, bool is_longer) {
    const rt_instruction* ip = all.front().at;
    // Letter 0 is the empty text, so a longer one can't begin with it.
    if (letter ? !is_plain(letter) : is_longer) return nullptr;
    for (const comparison& each : all) {
        // Comparisons that the way doesn't reach are passed over. One pass is enough, since the
        // way leads only forwards.
        if (each.at != ip) continue;
        const auto order =
            is_plain(each.constant) ? order_of(letter, is_longer, each.constant) : std::nullopt;
        if (!order) return nullptr;
        ip = each.next(*order);
    }
    return ip;
}

// The mask needs a power of two. For "ab" and 8 places, 97 + 98 * 5 + 2 is 589, and 589 & 7 gives
// 5. Of an empty text units[0] is read, too.
std::size_t place_of(const text& each, std::size_t places) {
    const std::uint32_t last = each.length ? each.length - 1 : 0;
    return (each.units[0] + each.units[last] * 5u + each.length) & (places - 1);
}

void add_branches(text_selection& made, const std::vector<comparison>& all) {
    // At least half of the places stay free, so the search for a place or a text ends: 3
    // comparisons get 8 places.
    std::vector<text_selection::branch> branches(std::bit_ceil(2 * all.size()));
    const rt_instruction* ip = all.front().at;
    for (const comparison& each : all) {
        if (each.at != ip) continue;
        // Leaves the branches empty, and find_branch then gives null.
        if (!each.is_equality() || !is_plain(each.constant)) return;
        std::size_t i = place_of(each.constant, branches.size());
        while (branches[i].text && branches[i].text != each.constant.units)
            i = (i + 1) & (branches.size() - 1);
        // If a text is compared twice, its first comparison counts: the same pointer isn't entered
        // again, and a copy elsewhere gets a place further on.
        if (!branches[i].text) branches[i] = {each.constant.units, each.constant.length, each.next(0)};
        // Any order but 0 stands for a different text here, since only equalities get this far.
        ip = each.next(1);
    }
    made.otherwise = ip;
    made.branches = std::move(branches);
}

// Null for a text that has to go through the comparisons.
const rt_instruction* find_branch(const text_selection& all, const text& sought) {
    if (all.branches.empty() || !sought.units || sought.length > texts::short_length) return nullptr;
    for (std::size_t i = place_of(sought, all.branches.size()); all.branches[i].text;
         i = (i + 1) & (all.branches.size() - 1)) {
        const text_selection::branch& each = all.branches[i];
        const bool is_same = each.text == sought.units ||
                             (each.length == sought.length &&
                              std::memcmp(each.text, sought.units, sought.length * sizeof(char16_t)) == 0);
        if (is_same) return each.start;
    }
    // A plain text that wasn't found differs from all these constants. Another one might still be
    // equal to one of them by shr_text_compare, so the comparisons have to tell.
    return is_plain(sought) ? all.otherwise : nullptr;
}

[[gnu::noinline]] position select_long(COB_THIS* session, const rt_instruction* ip, frame* at) {
    constexpr std::uint32_t uses_that_pay = 8;
    auto& all = *static_cast<text_selection*>(ip->data);
    // Before that the branches are empty, so the comparisons run as usual. The use that makes the
    // tables already profits from them.
    if (!all.is_prepared() && ++all.uses == uses_that_pay) all.prepare();
    const rt_instruction* branch =
        texts::is_owned(ip + 1, at) ? nullptr : find_branch(all, texts::known_text(ip + 1, at));
    if (!branch) return all.comparison(session, ip, at);
    NEXT(branch, at);
}

}  // namespace

const rt_instruction* text_jump::next(int order) const {
    // For op_ne_string with when false, order 0 makes holds false, which is the same as when, so
    // equal texts lead there.
    const bool holds = relation == op_eq_string   ? order == 0
                       : relation == op_ne_string ? order != 0
                       : relation == op_gt_string ? order > 0
                       : relation == op_lt_string ? order < 0
                       : relation == op_ge_string ? order >= 0
                                                  : order <= 0;
    return holds == when ? there : behind;
}

// The step alone tells the relation and the outcome that jumps. Two operands follow the
// instruction, so what is behind it starts three further on.
std::optional<text_jump> text_jump_at(const rt_instruction* ip, step* run) {
    for (std::uint16_t relation :
         {op_eq_string, op_ne_string, op_gt_string, op_lt_string, op_ge_string, op_le_string})
        for (bool when : {false, true})
            if (run == find_text_comparison(relation)->jump[when])
                return text_jump{ip, follow_jumps(jump_target(ip)), follow_jumps(ip + 3), relation, when};
    return {};
}

void text_selection::prepare() {
    const std::vector<engine::comparison> all = comparisons_from(first, comparison);
    for (std::size_t i = 0; i < by_letter.size(); ++i) {
        // The first half of by_letter is for texts of at most one letter, the second for longer
        // ones that begin with that letter.
        const rt_instruction* target =
            follow(all, static_cast<char16_t>(i % letter_count), i >= letter_count);
        const auto known = std::ranges::find(targets, target);
        // A new target gets the index that it will have once it is added. Null is a target, too,
        // and sends select_branch to select_long.
        by_letter[i] = static_cast<std::uint8_t>(known - targets.begin());
        if (known == targets.end()) targets.push_back(target);
    }
    add_branches(*this, all);
}

position select_branch(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const auto& all = *static_cast<const text_selection*>(ip->data);
    const char16_t* units = texts::lent_units(ip + 1, at);
    // The second unit is read only if the first isn't 0, so nothing behind the end of the text is
    // touched.
    const char16_t first = units ? units[0] : u'\0', second = first ? units[1] : u'\0';
    const bool is_known = units && (first | second) < text_selection::letter_count;
    // The index is laid out as in prepare: 98 for "b", and 98 + letter_count for "bc".
    const std::size_t letter = first + (second ? text_selection::letter_count : 0);
    const rt_instruction* target = is_known ? all.targets[all.by_letter[letter]] : nullptr;
    if (!target) return select_long(session, ip, at);
    NEXT(target, at);
}

void join_comparisons(rt_translation& code) {
    std::set<const rt_instruction*> joined;
    for (rt_instruction& each : code.instructions) {
        if (joined.contains(&each) || !comparison_at(&each, each.run)) continue;
        const std::vector<comparison> all = comparisons_from(&each, each.run);
        // A lone comparison is worth it only with a constant of at most one letter.
        if (all.size() == 1 && all[0].constant.length > 1) continue;
        // They start no selection of their own but keep their steps, because control may still get
        // to them one by one.
        for (const comparison& one : all) joined.insert(one.at);
        // The step is saved before it is replaced, since select_long and prepare need it. The
        // instruction gets a bare pointer, and code.selections keeps the selection alive.
        code.selections.push_back(std::make_shared<text_selection>(text_selection{&each, each.run}));
        each.run = select_branch;
        each.bits = bits_of(code.selections.back().get());
    }
}

}  // namespace engine
