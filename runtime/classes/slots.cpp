#include "slots.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <sstream>

namespace classes {

namespace {

constexpr char reserved[] = "-";

std::size_t first_slot(const numbered_class& of) { return of.ancestor ? of.ancestor->slots.size() : 0; }

std::string name_at(const numbered_class& of, std::size_t slot) {
    return of.slots[slot]->is_hidden ? reserved : narrow(of.slots[slot]->name);
}

void check(declarations& all, const numbered_class& now, std::istream& stored) {
    const auto report = [&all](const source_line& where, std::size_t slot, const std::string& name) {
        all.mistakes.push_back(where.with("in compiled programs slot " + std::to_string(slot) +
                                          " is that of " + name + ": what is new stands behind all others"));
    };
    std::size_t slot = 0;
    stored >> slot;
    const bool has_moved = slot != first_slot(now);
    for (std::string name; stored >> name; ++slot) {
        const bool is_there = slot < now.slots.size();
        if (!has_moved && is_there && (name == reserved || name == name_at(now, slot))) continue;
        return report(is_there && !has_moved ? now.slots[slot]->where : now.declared->where, slot, name);
    }
}

}  // namespace

std::string slot_list(const std::vector<std::unique_ptr<numbered_class>>& numbered) {
    std::set<std::string> lines;
    for (const auto& each : numbered) {
        const std::size_t first = first_slot(*each);
        std::string line = narrow(each->declared->name) + ' ' + std::to_string(first);
        for (std::size_t slot = first; slot < each->slots.size(); ++slot) line += ' ' + name_at(*each, slot);
        if (first < each->slots.size()) lines.insert(line + '\n');
    }
    return std::accumulate(lines.begin(), lines.end(), std::string());
}

void check_slots(declarations& all, const std::vector<std::unique_ptr<numbered_class>>& numbered,
                 const std::string& stored) {
    std::istringstream lines(stored);
    for (std::string line; all.mistakes.empty() && std::getline(lines, line);) {
        std::istringstream words(line);
        std::string name;
        words >> name;
        const auto found = std::ranges::find_if(
            numbered, [&name](const auto& each) { return narrow(each->declared->name) == name; });
        if (found != numbered.end()) check(all, **found, words);
    }
}

}  // namespace classes
