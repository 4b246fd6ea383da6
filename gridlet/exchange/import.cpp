#include "import.h"

#include "gridlet/rows/itemtext.h"

namespace gridlet {

importer::importer(const definition& of, rows& to, const import_range& range) : rows_(to), range_(range) {
    for (const element& each : of.elements)
        if (each.kind == kinds::column) columns_.push_back(&each);
}

bool importer::fits(std::size_t column, const value& item) const {
    const column_type& type = columns_[column]->type;
    return item.is_null || type.type != type::text || type.detail < 0 ||
           item.text.size() <= static_cast<std::size_t>(type.detail);
}

bool importer::take_heading(const text_row& given) {
    std::vector<std::size_t> places;
    for (const auto& each : given) {
        const auto found = std::ranges::find_if(
            columns_, [&](const element* column) { return each && same_name(column->name, *each); });
        if (found == columns_.end()) return false;
        places.push_back(static_cast<std::size_t>(found - columns_.begin()));
    }
    places_ = std::move(places);
    return !places_.empty();
}

bool importer::take(const text_row& given) {
    if (!std::exchange(has_begun_, true) && take_heading(given)) return true;
    if (++row_ < range_.first_row || !(range_.last_row < range_.first_row || row_ <= range_.last_row))
        return true;
    std::vector<std::pair<std::size_t, value>> items;
    const auto first = static_cast<std::size_t>(std::max(range_.first_column, 1)) - 1;
    std::size_t last = given.size();
    if (range_.last_column >= range_.first_column && range_.last_column > 0)
        last = std::min(last, static_cast<std::size_t>(range_.last_column));
    const auto start = static_cast<std::size_t>(std::max(range_.gridlet_column, 1)) - 1;
    for (std::size_t i = first; i < last; ++i) {
        const std::size_t column = i < places_.size() ? places_[i] : start + i - first;
        if (column >= columns_.size()) return false;
        value item{columns_[column]->type.type, !given[i]};
        if (given[i] && !read_item(*given[i], item.type, item)) return false;
        items.emplace_back(column, item);
    }
    return take(items);
}

bool importer::take(std::span<const std::pair<std::size_t, value>> items) {
    // All items of a row that is new and changed from the start count as changed.
    const bool is_whole = items.size() == columns_.size();
    const rows::row row =
        rows_.insert(range_.to, rows_.count(range_.to), is_whole ? status::new_changed : status::new_);
    ++count_;
    for (const auto& [column, item] : items) {
        if (!fits(column, item)) return false;
        if (!(is_whole ? rows_.fill(row, column, item) : rows_.set(row, column, item))) return false;
    }
    return true;
}

void importer::undo() {
    rows_.discard(range_.to, rows_.count(range_.to) - static_cast<std::size_t>(count_),
                  static_cast<std::size_t>(count_));
    count_ = 0;
}

}  // namespace gridlet
