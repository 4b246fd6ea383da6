/*
 * Computes the expressions of a definition for single rows or ranges, and filters and searches the
 * rows by conditions. The steps for an element's property are made at first use and kept, like the
 * groups, so after a change to these texts forget() has to run before the new ones take effect.
 * Each computation gives a frame the steps and the surroundings, then reads the items that it
 * makes. Conditions for filter and find are analysed anew at each call and computed block by
 * block.
 */
#include "calculator.h"
#include "shr/textview.h"

namespace gridlet {

void calculator::forget() {
    computed_.clear();
    // The groups were given references to the expressions in group_fields_, so they go first.
    groups_.reset();
    group_fields_.clear();
}

surroundings calculator::sees(buffer in) {
    surroundings made{rows_, host_, groups()};
    made.at = in;
    made.page = page_;
    made.pages = pages_;
    return made;
}

// Builds the groups at the first call, and sees() makes that call too. The pointer holds until
// forget().
gridlet::groups* calculator::groups() {
    if (groups_) return &*groups_;
    groups_.emplace(rows_, host_);
    for (const std::u16string& each : definition_.groups) {
        quillon::report mistakes;
        group_fields_.push_back(analyser(names(false), mistakes).analyse(each, 1));
        // An expression with a mistake stays in the list as null and adds no level.
        if (group_fields_.back()) groups_->add_level(*group_fields_.back());
    }
    return &*groups_;
}

// Returns null when the element has no such expression, or one with a mistake.
const expression* calculator::find_expression(std::size_t element, property which) {
    const auto [found, is_new] = computed_.try_emplace({element, which});
    const gridlet::element& of = definition_.elements[element];
    // The entry exists from the first attempt on, so an expression with a mistake is not analysed
    // again at each call: its null is remembered. The report is dropped here.
    if (is_new && of.set.contains(which)) {
        quillon::report mistakes;
        found->second.steps = analyser(names(), mistakes).analyse(of[which], 1);
    }
    return found->second.steps.get();
}

value calculator::compute(std::size_t element, property which, const surroundings& sees, rows::row row,
                          std::size_t place) {
    const expression* steps = find_expression(element, which);
    if (!steps) return {type::text, true};
    // A new frame for each call, since a script that the expression calls may compute the same field.
    auto at = std::make_unique<frame>(*steps, sees, 1);
    const value made = at->compute({&row, 1}, place).get(0);
    // Keeps the frame until the same property is computed again or forget() runs, so whatever the
    // value refers to within it lasts that long.
    computed_[{element, which}].last = std::move(at);
    return made;
}

value calculator::compute(std::size_t element, buffer in, std::size_t place) {
    return compute(element, property::value, sees(in), rows_.at(in, place), place);
}

// Hands the results to take in blocks, in order of the rows. After a failure it returns false, but
// take may already have received earlier blocks. An empty range succeeds without a call.
bool calculator::compute(std::size_t element, property which, std::size_t first, std::size_t end,
                         const taking& take) {
    const expression* steps = find_expression(element, which);
    if (!steps) return false;
    frame at(*steps, sees(), end - first);
    std::vector<rows::row> part;
    for (; first < end && !at.has_failed(); first += part.size()) {
        part.resize(std::min(frame::block, end - first));
        for (std::size_t i = 0; i < part.size(); ++i) part[i] = rows_.at(buffer::main, first + i);
        const items& made = at.compute(part, first);
        if (!at.has_failed()) take(made, part.size());
    }
    return !at.has_failed();
}

// The expression is computed without a row: the columns that it names are null.
value calculator::initial(std::size_t element) {
    return compute(element, property::value, sees(buffer::deleted), rows::none, 0);
}

bool calculator::meets_check(std::size_t element, std::size_t place, const value& typed) {
    const expression* steps = find_expression(element, property::check);
    // An element without a check accepts everything, whereas a check that could not be analysed
    // accepts nothing.
    if (!steps) return !definition_.elements[element].set.contains(property::check);
    surroundings sees = this->sees();
    sees.typed = &typed;
    // Counts the columns before this element, the same numbering that the analyser gives to steps
    // that read a column.
    for (std::size_t i = 0; i < element; ++i)
        sees.typed_column += definition_.elements[i].kind == kinds::column;
    const value made = compute(element, property::check, sees, rows_.at(buffer::main, place), place);
    // A check whose result is null is not met.
    return !made.is_null && made.integer;
}

type calculator::type_of(std::size_t element) {
    if (definition_.elements[element].kind == kinds::column) return definition_.elements[element].type.type;
    const expression* steps = find_expression(element, property::value);
    return steps ? steps->type() : type::text;
}

// Only stores the condition; filter() applies it to the rows. A blank one removes the filter, and
// one with a mistake leaves the former filter in place.
bool calculator::set_filter(std::u16string_view condition) {
    quillon::report mistakes;
    const bool is_empty = shr::trimmed(condition).empty();
    if (is_empty)
        definition_.whole.set.erase(property::filter);
    else if (analyser(names(false, true), mistakes).analyse_condition(condition, 1))
        definition_.whole.set[property::filter] = condition;
    else
        return false;
    return true;
}

bool calculator::filter() {
    std::vector<bool> was_left_out;
    scratch<rows::row> kept = rows_.unfiltered(was_left_out), left_out;
    // A copy, because kept is cleared and filled again while the blocks are still read from here.
    const scratch<rows::row> all = kept;
    const std::u16string_view condition = definition_.whole[property::filter];
    // Without a condition, every row that was filtered out returns.
    bool came_back = rows_.count(buffer::filtered);
    if (!condition.empty()) {
        quillon::report mistakes;
        const auto steps = analyser(names(false), mistakes).analyse_condition(condition, 1);
        if (!steps) return false;
        surroundings sees{rows_, host_};
        sees.sees_filtered = true;
        frame at(*steps, sees, all.size());
        came_back = false;
        kept.clear();
        for (std::size_t first = 0; first < all.size(); first += frame::block) {
            const auto part = std::span(all).subspan(first, std::min(frame::block, all.size() - first));
            const items& holds = at.compute(part, first);
            for (std::size_t i = 0; i < part.size(); ++i) {
                // A row for which the condition is null is left out, as if it were false.
                const bool is_kept = !holds.nulls()[i] && holds.cells<std::int64_t>()[i];
                came_back |= is_kept && was_left_out[first + i];
                (is_kept ? kept : left_out).push_back(part[i]);
            }
        }
        // The rows are divided only after all blocks have succeeded, so a failure never applies
        // half a filter.
        if (at.has_failed()) return false;
    }
    rows_.set_apart(all, kept, left_out);
    // Leaving rows out keeps the order of the others. Only rows that return may stand at the wrong
    // place and need a sort.
    return !came_back || sort();
}

// Rows count from 1. When last is below first, the search runs upwards. The result is the row
// found, 0 for none, or answer::failed.
std::int32_t calculator::find(std::u16string_view condition, std::int32_t first, std::int32_t last,
                              buffer in) {
    quillon::report mistakes;
    const auto steps = analyser(names(true, true), mistakes).analyse_condition(condition, 1);
    if (!steps) return answer::failed;
    const auto count = static_cast<std::int32_t>(rows_.count(in));
    const bool goes_up = last < first;
    if (goes_up) std::swap(first, last);
    first = std::max(first, 1);
    last = std::min(last, count);
    std::vector<rows::row> part;
    // The row is mostly near the first one, so the blocks begin small.
    for (std::int32_t size = 16; first <= last; size = std::min<std::int32_t>(size * 4, frame::block)) {
        size = std::min(size, last - first + 1);
        // Upwards, the block is taken from the end of the range. For rows 1 to 100 the first block
        // of 16 starts at 85, and its items are read from the back, so row 100 is tested first.
        const std::int32_t start = goes_up ? last - size + 1 : first;
        part.clear();
        for (std::int32_t i = 0; i < size; ++i)
            part.push_back(rows_.at(in, static_cast<std::size_t>(start + i - 1)));
        frame at(*steps, sees(in), part.size());
        // The frame counts places from 0, hence the 1 less.
        const items& holds = at.compute(part, static_cast<std::size_t>(start) - 1);
        if (at.has_failed()) return answer::failed;
        for (std::int32_t i = 0; i < size; ++i) {
            const std::int32_t place = goes_up ? size - 1 - i : i;
            if (!holds.nulls()[place] && holds.cells<std::int64_t>()[place]) return start + place;
        }
        (goes_up ? last : first) += goes_up ? -size : size;
    }
    return 0;
}

std::int32_t calculator::find_group_change(std::int32_t row, std::int32_t level) {
    if (level < 1 || level > groups()->count()) return answer::failed;
    const auto starts = groups()->starts(level);
    // The starts count from 0 and must be in rising order. With starts 0, 4 and 9, row 5 looks for
    // 4 and gives 5, row 6 gives 10, and row 11 gives 0, as no group begins there or later.
    const auto found = std::ranges::lower_bound(starts, static_cast<std::uint32_t>(std::max(row, 1) - 1));
    return found == starts.end() ? 0 : static_cast<std::int32_t>(*found + 1);
}

}  // namespace gridlet
