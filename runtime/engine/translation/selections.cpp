#include "selections.h"

#include <bit>
#include <set>

#include "steps.h"

namespace engine {

using texts::text;

namespace {

constexpr std::size_t least_branches = 3;

// Texts of these letters alone are equal when they are the same.
bool is_plain(const text& each) {
    constexpr char16_t first = u' ', last = u'~';
    return std::all_of(each.units, each.units + each.length,
                       [](char16_t unit) { return unit >= first && unit <= last; });
}

const rt_instruction* find_branch(const text_selection& all, const text& sought) {
    if (!sought.units || sought.length > texts::short_length) return nullptr;
    for (std::size_t i = all.first_place(sought); all.branches[i].text;
         i = (i + 1) & (all.branches.size() - 1)) {
        const text_selection::branch& each = all.branches[i];
        const bool is_same = each.text == sought.units ||
                             (each.length == sought.length &&
                              std::memcmp(each.text, sought.units, sought.length * sizeof(char16_t)) == 0);
        if (is_same) return each.start;
    }
    return is_plain(sought) ? all.otherwise : nullptr;
}

// A comparison of a variable with a constant, and where control goes then.
struct comparison {
    std::int32_t variable;
    text constant;
    const rt_instruction *equal, *unequal;
};
std::optional<comparison> comparison_at(const rt_instruction* ip) {
    const auto& equality = *find_text_comparison(op_eq_string);
    const auto& inequality = *find_text_comparison(op_ne_string);
    const bool if_equal = ip->run == equality.jump[true] || ip->run == inequality.jump[false],
               if_unequal = ip->run == equality.jump[false] || ip->run == inequality.jump[true];
    if ((!if_equal && !if_unequal) || ip[1].b != text_record || ip[2].b != text_constant) return {};
    const text constant{static_cast<const char16_t*>(ip[2].data), static_cast<std::uint32_t>(ip[2].c)};
    const rt_instruction *there = jump_target(ip), *behind = ip + 3;
    if (!is_plain(constant) || constant.length > texts::short_length) return {};
    return comparison{ip[1].a, constant, if_equal ? there : behind, if_equal ? behind : there};
}

// Those that follow each other when nothing is equal.
std::vector<comparison> comparisons_from(const rt_instruction* ip) {
    std::vector<comparison> all;
    for (auto next = comparison_at(ip); next && (all.empty() || next->variable == all[0].variable);
         next = comparison_at(ip)) {
        all.push_back(*next);
        if (next->unequal <= ip) break;
        ip = next->unequal;
    }
    return all;
}

text_selection select_among(const std::vector<comparison>& comparisons, step* replaced) {
    text_selection made{{}, comparisons.back().unequal, replaced};
    made.branches.resize(std::bit_ceil(2 * comparisons.size()));
    for (const comparison& each : comparisons) {
        std::size_t i = made.first_place(each.constant);
        while (made.branches[i].text && made.branches[i].text != each.constant.units)
            i = (i + 1) & (made.branches.size() - 1);
        if (!made.branches[i].text)
            made.branches[i] = {each.constant.units, each.constant.length, each.equal};
    }
    return made;
}

}  // namespace

position select_branch(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const auto& all = *static_cast<const text_selection*>(ip->data);
    const rt_instruction* branch = find_branch(all, texts::known_text(ip + 1, at));
    if (!branch) [[unlikely]]
        return all.comparison(session, ip, at);
    NEXT(branch, at);
}

void join_comparisons(rt_translation& code) {
    std::set<const rt_instruction*> joined;
    for (rt_instruction& each : code.instructions) {
        if (joined.contains(&each)) continue;
        const std::vector<comparison> all = comparisons_from(&each);
        if (all.size() < least_branches) continue;
        for (std::size_t i = 1; i < all.size(); ++i) joined.insert(all[i - 1].unequal);
        code.selections.push_back(std::make_shared<text_selection>(select_among(all, each.run)));
        each.run = select_branch;
        each.bits = reinterpret_cast<std::uint64_t>(code.selections.back().get());
    }
}

}  // namespace engine
