#include "children.h"

#include "object.h"

namespace gridlet {

namespace {

std::u16string key_of(const element& column) {
    return column.name + u" " + std::u16string(column[property::child]);
}

}  // namespace

void children::end() {
    for (const auto& [column, child] : std::exchange(all_, {})) end_gridlet(child);
}

std::uint64_t children::version() const {
    std::uint64_t sum = 0;
    for (const auto& [column, child] : all_)
        if (const auto found = find_gridlet(child)) sum += found->shown_rows().version() + 1;
    return sum;
}

number children::find(const element& column) const {
    const auto found = all_.empty() ? all_.end() : all_.find(key_of(column));
    return found == all_.end() ? 0 : found->second;
}

number children::make(const element& column) {
    const std::u16string key = key_of(column), entry(column[property::child]);
    std::u16string definition, mistakes;
    if (entry.empty() || !of_.host().read_entry(entry, definition)) return 0;
    const number made = make_gridlet(of_.host());
    if (!find_gridlet(made)->define(definition, mistakes, entry)) {
        end_gridlet(made);
        return 0;
    }
    return all_[key] = made;
}

std::shared_ptr<object> children::retrieved(std::u16string_view column) {
    std::shared_ptr<object> child = find_gridlet(of_.child_of(column));
    if (child && !child->row_count() && !child->shown_definition().select.empty())
        (void)child->retrieve({});  // after a failure the child has no rows
    return child;
}

void children::retrieve_all() {
    if (are_retrieved_ || !of_.row_count() || !of_.is_connected()) return;
    are_retrieved_ = true;
    std::vector<std::u16string> names;
    for (const element& each : of_.shown_definition().elements)
        if (!each[property::child].empty()) names.push_back(each.name);
    for (const std::u16string& each : names) {
        const std::shared_ptr<object> child = find_gridlet(of_.child_of(each));
        // After a failure the list is empty.
        if (child && child->shown_definition().arguments.empty()) (void)retrieved(each);
    }
}

std::unordered_map<std::u16string, std::optional<std::u16string>> children::stored_texts(
    std::u16string_view column) {
    std::unordered_map<std::u16string, std::optional<std::u16string>> made;
    const std::shared_ptr<object> child = retrieved(column);
    for (std::int32_t row = 1; child && row <= child->row_count(); ++row) {
        std::u16string stored;
        (void)child->get_text_of(row, {1}, buffer::main, false, false, stored);  // empty on failure
        const auto [known, is_new] = made.try_emplace(child->offers().text(row), stored);
        if (!is_new && known->second != stored) known->second.reset();
    }
    return made;
}

std::optional<std::u16string> children::text(const element& column, const value& item) const {
    const std::shared_ptr<object> child = find_gridlet(find(column));
    if (!child || item.is_null || !child->type_of({2})) return {};
    const std::int32_t row = child->offers().find(item);
    return row ? std::optional(child->offers().text(row)) : std::nullopt;
}

std::int32_t offered_rows::find(const value& item) {
    if (const contents::version now = of_.now(); std::exchange(seen_, now) != now) {
        rows_.clear();
        for (std::int32_t row = 1; row <= of_.row_count(); ++row) {
            value offered;
            (void)of_.get_item(row, {1}, buffer::main, false, offered);  // null on failure
            rows_.emplace(comparable_text(offered), row);
        }
    }
    const auto found = rows_.find(comparable_text(item));
    return found == rows_.end() ? 0 : found->second;
}

std::u16string offered_rows::text(std::int32_t row) const {
    std::u16string text;
    // After a failure the text is empty.
    (void)of_.get_text_of(row, {of_.type_of({2}) ? 2 : 1}, buffer::main, false, true, text);
    return text;
}

}  // namespace gridlet
