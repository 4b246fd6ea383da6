#include "rows.h"

#include "itemtext.h"

namespace gridlet {

rows::rows(std::span<const column_type> types) : columns_(types.begin(), types.end()) {}

rows::row rows::find(std::uint32_t id) const {
    if (!id || id > last_id_) return none;
    // Most rows have kept the index for which their id was given.
    if (id <= ids_.size() && ids_[id - 1] == id) return id - 1;
    const auto found = std::ranges::find(ids_, id);
    return found == ids_.end() ? none : static_cast<row>(found - ids_.begin());
}

// Returns an unused row, without an id and with all items null.
rows::row rows::take_place() {
    if (!free_.empty()) {
        const row taken = free_.back();
        free_.pop_back();
        return taken;
    }
    const auto taken = static_cast<row>(ids_.size());
    ids_.push_back(0);
    statuses_.push_back(status::unchanged);
    // Leaves room for some more rows, since resizing each column takes time.
    if (!columns_.empty() && columns_[0].size() <= taken)
        for (column& each : columns_) each.resize(taken + taken / 8 + 16);
    return taken;
}

void rows::release(row each) {
    forget_change(each);
    for (written_update& by : updates_) {
        forget_later_change(by, each);
        by.forget(each);
    }
    for (column& items : columns_) items.set_null(each);
    for (std::vector<bool>& made : made_)
        if (each < made.size()) made[each] = false;
    ids_[each] = 0;
    free_.push_back(each);
}

void rows::forget_change(row each) {
    const auto found = changes_.find(each);
    if (found == changes_.end()) return;
    const row retrieved = found->second.retrieved;
    changes_.erase(found);
    if (retrieved != none) release(retrieved);
}

rows::row rows::insert(buffer in, std::size_t place, status as) {
    const row added = take_place();
    ++version_;
    ids_[added] = ++last_id_;
    if (!places_.empty()) {
        places_.resize(ids_.size());
        places_[added] = place == count(in) ? UINT32_MAX : 0;
    }
    statuses_[added] = as;
    order_of(in).insert(place, added);
    return added;
}

void rows::erase(buffer in, std::size_t place) {
    const row erased = at(in, place);
    if (in == buffer::deleted || (is_new(statuses_[erased]) && !is_written(erased)))
        return discard(in, place);
    move(in, place, 1, buffer::deleted, count(buffer::deleted));
}

void rows::discard(buffer in, std::size_t place, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) release(at(in, place + i));
    order_of(in).remove(place, count);
    ++version_;
    for (column& each : columns_) drop_unused_texts(each);
}

void rows::move(buffer from, std::size_t place, std::size_t count, buffer to, std::size_t before) {
    ++version_;
    std::vector<row> moved(count);
    for (std::size_t i = 0; i < count; ++i) moved[i] = at(from, place + i);
    order_of(from).remove(place, count);
    if (from == to && before > place) before -= std::min(count, before - place);
    for (const row each : moved) order_of(to).insert(before++, each);
    // A row that is deleted after an update has written it is still in the table, so it counts as changed.
    for (written_update& by : updates_)
        for (const row each : moved)
            if (from != to && to == buffer::deleted && by.has(each)) (void)later_change_of(by, each);
}

bool rows::copy(const rows& from, row copied, buffer to, std::size_t before,
                std::span<const std::size_t> places) {
    const row added = insert(to, before, status::new_changed);
    for (std::size_t i = 0; i < places.size(); ++i) {
        if (places[i] >= columns_.size() || columns_[places[i]].set(added, from.get(copied, i))) continue;
        discard(to, before);
        return false;
    }
    return true;
}

void rows::clear() {
    ++version_;
    for (column& each : columns_) each = column(each.type());
    statuses_.clear();
    ids_.clear();
    free_.clear();
    places_.clear();
    buffers_ = {};
    changes_.clear();
    written_.clear();
    updates_.clear();
    saved_ = nullptr;
    made_.clear();
    gone_.clear();
}

rows rows::set_aside() {
    rows kept = std::move(*this);
    columns_.clear();
    for (const column& each : kept.columns_) columns_.emplace_back(each.type());
    clear();
    return kept;
}

void rows::bring_back(rows earlier) {
    earlier.version_ = version_ + 1;
    earlier.last_id_ = last_id_;
    earlier.readers_ = readers_;
    *this = std::move(earlier);
}

scratch<rows::row> rows::unfiltered(std::vector<bool>& was_left_out) const {
    const scratch<row> left_out = copy(buffer::filtered);
    scratch<row> all;
    all.reserve(count(buffer::main) + left_out.size());
    was_left_out.reserve(all.capacity());
    const auto add = [&](row each, bool was_out) {
        all.push_back(each);
        was_left_out.push_back(was_out);
    };
    auto next = left_out.begin();
    for (const row shown : list(buffer::main)) {
        for (; next != left_out.end() && place_of(*next) < place_of(shown); ++next) add(*next, true);
        add(shown, false);
    }
    for (; next != left_out.end(); ++next) add(*next, true);
    return all;
}

void rows::set_apart(std::span<const row> all, std::span<const row> kept, std::span<const row> left_out) {
    places_.assign(left_out.empty() ? 0 : ids_.size(), 0);
    for (std::uint32_t i = 0; i < all.size() && !places_.empty(); ++i) places_[all[i]] = i + 1;
    arrange(buffer::main, kept);
    arrange(buffer::filtered, left_out);
}

std::size_t rows::place_shown(row each) const {
    const std::span<const row> shown = list(buffer::main);
    auto found = std::ranges::find(shown, each);
    if (found == shown.end())
        found = std::ranges::find_if(shown, [&](row other) { return place_of(other) > place_of(each); });
    return static_cast<std::size_t>(found - shown.begin());
}

void rows::show_again(row each) {
    const std::span<const row> left_out = list(buffer::filtered);
    const auto found = std::ranges::find(left_out, each);
    if (found == left_out.end()) return;
    move(buffer::filtered, static_cast<std::size_t>(found - left_out.begin()), 1, buffer::main,
         place_shown(each));
}

value rows::retrieved(row each, std::size_t column) const {
    if (is_new(statuses_[each])) return {columns_[column].type().type, true};
    const auto found = changes_.find(each);
    return get(found == changes_.end() ? each : found->second.retrieved, column);
}

value rows::in_table(row each, std::size_t column) const {
    if (is_new(statuses_[each])) return {columns_[column].type().type, true};
    const auto found = changes_.find(each);
    return columns_[column].get_whole(found == changes_.end() ? each : found->second.retrieved);
}

bool rows::set(row each, std::size_t column, const value& given) {
    value converted = given;
    if (!convert_exactly(converted, columns_[column].type().type)) return false;
    ++version_;
    mark(each, column);
    const bool is_set = columns_[column].set(each, converted);
    drop_unused_texts(columns_[column]);
    return is_set;
}

rows::row rows::copy_place(row copied) {
    const row made = take_place();
    for (column& items : columns_) items.copy(copied, made);
    return made;
}

// Returns the change record of a row. At the first change, copies the retrieved items for it.
rows::change& rows::change_of(row each) {
    const auto found = changes_.find(each);
    if (found != changes_.end()) return found->second;
    change made{none, std::vector<bool>(columns_.size())};
    if (!is_new(statuses_[each])) made.retrieved = copy_place(each);
    return changes_.emplace(each, std::move(made)).first->second;
}

void rows::mark(row each, std::size_t column) {
    for (written_update& by : updates_)
        if (by.has(each)) later_change_of(by, each).marked[column] = true;
    if (statuses_[each] == status::new_changed && !changes_.contains(each)) return;
    change_of(each).marked[column] = true;
    status& now = statuses_[each];
    if (now == status::unchanged) now = status::changed;
    if (now == status::new_) now = status::new_changed;
}

void rows::take_back_change(row each, std::size_t column) {
    const auto found = changes_.find(each);
    if (found == changes_.end() || is_written(each)) return;
    change& its = found->second;
    if (its.retrieved != none && !is_equal(get(each, column), columns_[column].get(its.retrieved))) return;
    its.marked[column] = false;
    if (std::ranges::count(its.marked, true)) return;
    set_status(each, is_new(statuses_[each]) ? status::new_ : status::unchanged);
}

status rows::status_of(row each, std::size_t column) const {
    const auto found = changes_.find(each);
    const bool is_marked =
        found == changes_.end() ? statuses_[each] == status::new_changed : found->second.marked[column];
    return is_marked ? status::changed : status::unchanged;
}

void rows::set_status(row each, status wanted) {
    // A row that an update has written stays new until that update is reset; setting the same status again
    // doesn't change this.
    if (is_new(wanted) && statuses_[each] == wanted && is_written(each)) return;
    if (wanted == status::changed) {
        if (is_new(statuses_[each])) {  // the present items count as retrieved
            forget_change(each);
            statuses_[each] = status::unchanged;
        }
        change_of(each).marked.assign(columns_.size(), true);
        for (written_update& by : updates_)
            if (by.has(each)) later_change_of(by, each).marked.assign(columns_.size(), true);
    } else {
        leave_updates(each, wanted);
        forget_change(each);
    }
    statuses_[each] = wanted;
}

bool rows::set_status(row each, std::size_t column, status wanted) {
    if (is_new(wanted)) return false;
    if (wanted == status::changed) {
        mark(each, column);
        return true;
    }
    for (written_update& by : updates_)
        if (const auto later = by.later.find(each); later != by.later.end()) {
            later->second.marked[column] = false;
            columns_[column].copy(each, later->second.retrieved);
        }
    unmark(each, column);
    return true;
}

void rows::unmark(row each, std::size_t column) {
    if (statuses_[each] == status::new_changed && !changes_.contains(each))
        change_of(each).marked.assign(columns_.size(), true);
    const auto found = changes_.find(each);
    if (found == changes_.end()) return;
    found->second.marked[column] = false;
    if (found->second.retrieved != none) columns_[column].copy(each, found->second.retrieved);
}

}  // namespace gridlet
