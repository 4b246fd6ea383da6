/*
 * Reads list definitions and their uses, and counts through them to make the marks of paragraphs.
 * A paragraph names a use by its number, starting at 1; the use gives the id of a list, whose
 * levels are in all_. take_mark() advances the counters, so it has to be called once per
 * paragraph, in the order of the text.
 */
#include "lists.h"

#include "../listmarks.h"

namespace rich_text::binary {

namespace {

constexpr std::uint32_t bullet = 23, no_mark = 255;

list_table::level take_level(std::string_view& from) {
    constexpr std::size_t fixed = 28;
    constexpr char16_t behind[] = {u'\t', u' ', 0};
    list_table::level made;
    made.start = static_cast<std::int32_t>(number_at(from, 0, 4));
    made.kind = number_at(from, 4, 1);
    made.behind = behind[std::min(number_at(from, 15, 1), 2U)];
    const std::size_t letters = number_at(from, 24, 1), paragraph = number_at(from, 25, 1);
    made.paragraph = part_of(from, fixed, paragraph);
    made.letters = part_of(from, fixed + paragraph, letters);
    // The text follows both blocks of changes: with 10 bytes for the paragraph and 6 for letters,
    // its size is at 28 + 16 = 44.
    const std::size_t text = fixed + paragraph + letters, size = number_at(from, text, 2);
    for (std::size_t unit = 0; unit < std::min<std::size_t>(size, 255); ++unit)
        made.text += static_cast<char16_t>(number_at(from, text + 2 + unit * 2, 2));
    // Skips the full size, even if less text was kept, since the next level begins behind it.
    from.remove_prefix(std::min(text + 2 + size * 2, from.size()));
    return made;
}

// Takes what one use of a list changes in it, and returns the new first numbers, by level.
std::map<std::uint32_t, std::int32_t> take_starts(std::string_view& from, std::size_t changes) {
    constexpr std::uint32_t its_level = 15, has_start = 16, has_format = 32;
    std::map<std::uint32_t, std::int32_t> starts;
    from = part_of(from, 4, from.size());
    for (; changes > 0 && !from.empty(); --changes) {
        std::int32_t start = static_cast<std::int32_t>(number_at(from, 0, 4));
        const std::uint32_t flags = number_at(from, 4, 1);
        from = part_of(from, 8, from.size());
        // A whole level follows here and has to be consumed to reach the next change, though only
        // its start is used.
        if (flags & has_format) start = take_level(from).start;
        // Flags of 18, for example, are 16 + 2: a new start for level 2.
        if (flags & has_start) starts[flags & its_level] = start;
    }
    return starts;
}

}  // namespace

list_table::list_table(const file& from) {
    constexpr std::size_t list_size = 28, use_size = 16, flags_place = 26, changes_place = 12;
    constexpr std::uint32_t is_simple = 1;
    const std::string_view lists = from.table_of(table::lists), uses = from.table_of(table::used_lists);
    const std::size_t count = number_at(lists, 0, 2);
    // The levels of all lists follow the table.
    std::string_view rest = from.behind(lists);
    for (std::size_t each = 0; each < count && !rest.empty(); ++each) {
        const std::string_view one = part_of(lists, 2 + each * list_size, list_size);
        std::vector<level>& made = all_[number_at(one, 0, 4)];
        // If an id occurs twice, the later definition replaces the earlier one.
        made.clear();
        const std::size_t its = number_at(one, flags_place, 1) & is_simple ? 1 : levels;
        while (made.size() < its && !rest.empty()) made.push_back(take_level(rest));
    }
    // The changes of all uses follow the table.
    const std::size_t use_count = std::min<std::size_t>(number_at(uses, 0, 4), uses.size() / use_size);
    rest = part_of(uses, 4 + use_count * use_size, uses.size());
    for (std::size_t each = 0; each < use_count; ++each) {
        const std::string_view one = part_of(uses, 4 + each * use_size, use_size);
        // Added even when no changes are left, as paragraphs refer to uses by their position. Each
        // call moves `rest` on to the changes of the next use.
        used_.push_back({number_at(one, 0, 4), take_starts(rest, number_at(one, changes_place, 1))});
    }
}

const list_table::level* list_table::find(std::uint32_t list, std::uint32_t level) const {
    if (list == 0 || list > used_.size()) return nullptr;
    const auto found = all_.find(used_[list - 1].id);
    return found == all_.end() || level >= found->second.size() ? nullptr : &found->second[level];
}

std::u16string list_table::take_mark(std::uint32_t list, std::uint32_t number) {
    const level* own = find(list, number);
    if (!own || own->kind == no_mark) return {};
    const auto& [id, starts] = used_[list - 1];
    // Uses of a list without starts of their own share its counters and continue each other; a use
    // with its own starts counts separately.
    std::array<std::int32_t, levels>& counts = counts_[{id, starts.empty() ? 0 : list}];
    ++counts[number];
    // Deeper levels begin again after a mark on this one.
    std::fill(counts.begin() + number + 1, counts.end(), 0);
    constexpr std::size_t longest = 40;
    std::u16string mark;
    for (const char16_t each : own->text) {
        if (mark.size() > longest) break;
        // Units below `levels` stand for the number of that level, except in bullets. With starts
        // of 1 and counts of 2 and 3, the units 0, '.', 1 give "2.3".
        const level* told = each < levels && own->kind != bullet ? find(list, each) : nullptr;
        if (!told) {
            mark += each;
            continue;
        }
        const numbering as = told->kind <= 4 ? static_cast<numbering>(told->kind) : numbering::digits;
        const auto own_start = starts.find(each);
        const std::int32_t start = own_start == starts.end() ? told->start : own_start->second;
        // A level that has not been counted yet shows its start, as if it were at its first mark.
        // A start of 5 with a count of 3 gives 7.
        mark += numbered(start + std::max(counts[each], 1) - 1, as);
    }
    if (!mark.empty() && own->behind) mark += own->behind;
    return mark;
}

}  // namespace rich_text::binary
