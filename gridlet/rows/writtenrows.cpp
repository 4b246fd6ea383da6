// Keeps what updates have written in open transactions, and makes it changes again when one is lost.
#include <unordered_set>

#include "itemtext.h"
#include "rows.h"

namespace gridlet {

namespace {

std::u16string key_in_table(const rows& of, rows::row each, std::span<const std::size_t> keys) {
    std::u16string made;
    for (const std::size_t key : keys) (made += comparable_text(of.in_table(each, key))) += u'\0';
    return made;
}

}  // namespace

void rows::begin_update(std::u16string into) {
    bring_back_lost_changes();  // the script of `updatestart` may have ended a transaction
    give_up_update();
    join_settled_updates();
    updates_.push_back({std::move(into), std::vector<bool>(ids_.size() + 1)});
    is_updating_ = true;
}

void rows::pass(row each) {
    forget_later_change(updates_.back(), each);
    updates_.back().passed[each] = true;
}

const rows::written_update* rows::latest_with(row each, std::span<const written_update> of,
                                              const std::u16string_view* into) {
    for (std::size_t i = of.size(); i-- > 0;)
        if (of[i].has(each) && (!into || of[i].into == *into)) return &of[i];
    return nullptr;
}

rows::row rows::as_passed(row each) const {
    const written_update* const by = latest_with(each, updates_);
    return by ? by->as_written(each) : each;
}

bool rows::is_done(row each, std::u16string_view into) const {
    const written_update* const by = latest_with(each, done_updates(), &into);
    return by && !by->later.contains(each);
}

status rows::status_for(row each, std::u16string_view into) const {
    const written_update* const by = latest_with(each, done_updates(), &into);
    return !by ? statuses_[each] : by->later.contains(each) ? status::changed : status::unchanged;
}

status rows::status_for(row each, std::size_t column, std::u16string_view into) const {
    const written_update* const by = latest_with(each, done_updates(), &into);
    if (!by) return status_of(each, column);
    const auto later = by->later.find(each);
    return later != by->later.end() && later->second.marked[column] ? status::changed : status::unchanged;
}

value rows::in_table(row each, std::size_t column, std::u16string_view into) const {
    const written_update* const by = latest_with(each, done_updates(), &into);
    return by ? columns_[column].get_whole(by->as_written(each)) : in_table(each, column);
}

rows::change& rows::later_change_of(written_update& by, row each) {
    if (const auto found = by.later.find(each); found != by.later.end()) return found->second;
    change made{copy_place(each), std::vector<bool>(columns_.size())};
    return by.later.emplace(each, std::move(made)).first->second;
}

void rows::forget_later_change(written_update& by, row each) {
    if (const auto later = by.later.extract(each)) release(later.mapped().retrieved);
}

void rows::forget_update(std::size_t place) {
    const written_update gone = std::move(updates_[place]);
    updates_.erase(updates_.begin() + static_cast<std::ptrdiff_t>(place));
    for (const auto& [each, its] : gone.later) release(its.retrieved);
}

void rows::give_up_update() {
    if (is_updating_) forget_update(updates_.size() - 1);
    is_updating_ = false;
}

// Joins neighbouring updates of the same table that are committed: none of them can be lost any more, so they
// need not be kept apart.
void rows::join_settled_updates() {
    for (std::size_t i = updates_.size(); i-- > 1;) {
        written_update &first = updates_[i - 1], &second = updates_[i];
        if (first.into != second.into || !first.is_settled() || !second.is_settled()) continue;
        for (row each = 0; each < first.passed.size(); ++each) {
            if (!first.passed[each] || second.has(each)) continue;
            if (second.passed.size() <= each) second.passed.resize(first.passed.size());
            second.passed[each] = true;
            second.later.insert(first.later.extract(each));
        }
        forget_update(i - 1);
    }
}

void rows::keep_update(std::shared_ptr<const fate> work, bool resets) {
    is_updating_ = false;
    updates_.back().work = work;
    saved_ = resets ? std::move(work) : nullptr;
    if (resets) reset();
}

void rows::keep_document(std::uint32_t id, std::shared_ptr<const fate> work) {
    written_.push_back({std::move(work), {{id, status::unchanged, false, {}}}, {}});
}

void rows::reset_update() {
    if (updates_.empty() && !saved_) updates_.push_back({{}, std::vector<bool>(ids_.size(), true)});
    saved_ = nullptr;
    reset();
}

// When the same changes went into several tables, only the updates of the last table count.
void rows::reset() {
    ++version_;
    for (written_update& by : updates_)
        if (by.into == updates_.back().into) reset(by);
    while (!updates_.empty()) forget_update(updates_.size() - 1);
    for (column& each : columns_) drop_unused_texts(each);
}

void rows::reset(written_update& by) {
    if (!by.is_settled()) keep_changes(by);
    for (const row each : take_deleted(by)) release(each);
    for (row each = 0; each < by.passed.size(); ++each)
        if (by.passed[each] && statuses_[each] != status::new_) reset(by, each);
}

void rows::reset(written_update& by, row each) {
    by.passed[each] = false;
    forget_change(each);
    statuses_[each] = status::unchanged;
    if (auto later = by.later.extract(each)) {
        statuses_[each] = status::changed;
        changes_.insert(std::move(later));
    }
}

// Removes from the deleted buffer the rows that this update has deleted from the table, and returns them.
std::vector<rows::row> rows::take_deleted(const written_update& by) {
    std::vector<row> gone, others;
    for (const row each : list(buffer::deleted))
        (by.has(each) && !by.later.contains(each) ? gone : others).push_back(each);
    order_of(buffer::deleted).assign(others);
    return gone;
}

rows::written_row rows::take_change(row each) {
    auto listed = changes_.extract(each);
    written_row taken{ids_[each], statuses_[each], !listed.empty(), {}};
    if (taken.is_listed) taken.its = std::move(listed.mapped());
    return taken;
}

// Makes updates forget a row whose status a script sets, since that status counts. If the transaction is
// lost, the status from before the update comes back.
void rows::leave_updates(row each, status wanted) {
    for (written_update& by : updates_) {
        if (!by.has(each)) continue;
        if (wanted == status::unchanged && by.into == updates_.back().into) {
            if (!by.is_settled()) written_.push_back({by.work, {take_change(each)}, {}});
            reset(by, each);
        }
        forget_later_change(by, each);
        by.forget(each);
    }
}

void rows::keep_changes(written_update& by) {
    written_changes made{by.work, {}, {}};
    for (row each = 0; each < ids_.size(); ++each) {
        if (!by.has(each) || !ids_[each]) continue;
        if (statuses_[each] == status::unchanged || statuses_[each] == status::new_) continue;
        made.rows.push_back(take_change(each));
    }
    for (const row each : take_deleted(by)) made.deleted.emplace_back(std::exchange(ids_[each], 0), each);
    if (!made.rows.empty() || !made.deleted.empty()) written_.push_back(std::move(made));
}

void rows::forget_settled_changes() {
    std::erase_if(written_, [this](const written_changes& each) {
        if (*each.work != fate::committed) return false;
        for (const written_row& one : each.rows)
            if (one.its.retrieved != none) release(one.its.retrieved);
        for (const auto& [id, place] : each.deleted) release(place);
        return true;
    });
}

void rows::forget_lost_updates() {
    const std::size_t before = updates_.size();
    for (std::size_t i = before; i-- > 0;)
        if (updates_[i].work && *updates_[i].work == fate::lost) forget_update(i);
    if (updates_.size() == before) return;
    forget_made();
    // A later reset_update() must change nothing.
    if (updates_.empty()) updates_.emplace_back();
}

bool rows::has_changes() const {
    const auto is_changed = [this](row each) {
        return statuses_[each] == status::changed || statuses_[each] == status::new_changed;
    };
    return count(buffer::deleted) || std::ranges::any_of(list(buffer::main), is_changed) ||
           std::ranges::any_of(list(buffer::filtered), is_changed);
}

// After an update that has reset its rows, changes that are there when its transaction ends are not in the
// table. An empty update then keeps reset_update() from making these rows unchanged.
void rows::note_saved() {
    if (!saved_ || *saved_ == fate::open) return;
    const bool is_lost = *std::exchange(saved_, nullptr) == fate::lost;
    if (updates_.empty() && (is_lost || has_changes())) updates_.emplace_back();
}

// Goes from the latest update to the first, so that each finds the rows as it has left them.
void rows::bring_back_lost_changes() {
    note_saved();
    forget_lost_updates();
    if (written_.empty() || (*written_.front().work == fate::open && *written_.back().work == fate::open))
        return;
    forget_settled_changes();
    if (written_.empty()) return;
    std::unordered_map<std::uint32_t, row> places = places_of_ids();
    for (std::size_t i = written_.size(); i-- > 0;) {
        if (*written_[i].work != fate::lost) continue;
        written_changes lost = std::move(written_[i]);
        written_.erase(written_.begin() + static_cast<std::ptrdiff_t>(i));
        ++version_;
        for (const auto& [id, place] : lost.deleted) {
            ids_[place] = id;
            places[id] = place;
            order_of(buffer::deleted).insert(count(buffer::deleted), place);
        }
        for (written_row& each : lost.rows) {
            const auto found = places.find(each.id);
            bring_back(each, found == places.end() || !ids_[found->second] ? none : found->second);
        }
    }
}

std::unordered_map<std::uint32_t, rows::row> rows::places_of_ids() const {
    std::unordered_map<std::uint32_t, row> places;
    for (row each = 0; each < ids_.size(); ++each)
        if (ids_[each]) places.emplace(ids_[each], each);
    return places;
}

bool rows::may_come_back(std::uint32_t id) const {
    return find(id) != none || std::ranges::any_of(written_, [id](const written_changes& work) {
               return std::ranges::count(work.deleted, id, &std::pair<std::uint32_t, row>::first);
           });
}

// Restores the state of a row from before a lost update. Items that were changed since stay changed.
void rows::bring_back(written_row& lost, row now) {
    if (lost.was == status::unchanged) return;  // only a document was written
    // The row has gone, or a script has made it new.
    if (now == none || (is_new(statuses_[now]) && !is_new(lost.was))) {
        if (lost.its.retrieved != none) release(lost.its.retrieved);
        return;
    }
    const std::span<const row> deleted = list(buffer::deleted);
    if (const auto found = std::ranges::find(deleted, now); is_new(lost.was) && found != deleted.end())
        return discard(buffer::deleted, static_cast<std::size_t>(found - deleted.begin()));
    if (const auto later = changes_.find(now); later != changes_.end() && lost.is_listed) {
        const change& its = later->second;
        // A script may have marked the whole row as changed. Items that the database has made don't count as
        // set by that.
        const auto is_set = [&](std::size_t i) {
            return !is_made(now, i) || its.retrieved == none || !columns_[i].is_same(now, its.retrieved);
        };
        for (std::size_t i = 0; i < columns_.size(); ++i)
            if (its.marked[i] && is_set(i)) lost.its.marked[i] = true;
    }
    forget_change(now);
    statuses_[now] = lost.was;
    if (!lost.is_listed) return;
    for (std::size_t i = 0; i < columns_.size() && lost.its.retrieved != none; ++i)
        if (!lost.its.marked[i]) columns_[i].copy(lost.its.retrieved, now);
    changes_.emplace(now, std::move(lost.its));
    if (is_new(lost.was)) forget_made(now);
}

void rows::take_made(row each, std::size_t column, const value& given, bool was_left) {
    written_update& by = updates_.back();
    const auto later = by.later.find(each);
    const bool is_set = later != by.later.end() && later->second.marked[column];
    // Other tables may have made another value, so the row counts as changed for them.
    for (written_update& other : updates_)
        if (&other != &by && other.has(each)) (void)later_change_of(other, each);
    // `fill` can't fail here: the value was read as the column's type.
    if (later != by.later.end()) (void)fill(later->second.retrieved, column, given);
    if (!is_set) (void)fill(each, column, given);
    if (!is_set && was_left) unmark(each, column);
    if (was_left) mark_made(each, column);
}

void rows::mark_made(row each, std::size_t column) {
    made_.resize(columns_.size());
    if (made_[column].size() <= each) made_[column].resize(ids_.size());
    made_[column][each] = true;
}

void rows::forget_made() {
    for (const buffer in : {buffer::main, buffer::filtered})
        for (const row each : list(in))
            if (is_new(statuses_[each]) && !latest_with(each, done_updates())) forget_made(each);
}

void rows::forget_made(row each) {
    ++version_;
    for (std::size_t i = 0; i < columns_.size(); ++i) {
        if (!is_made(each, i)) continue;
        made_[i][each] = false;
        if (status_of(each, i) == status::unchanged) columns_[i].set_null(each);
    }
}

// Gives rows that an update has written, and that were retrieved again, their old ids; finds them by key. A
// deleted row that is found in the table is not deleted again, unless a new row has taken its key.
void rows::find_written(rows& earlier, std::span<const std::size_t> keys) {
    std::unordered_map<std::u16string, row, text_hash> here;
    std::unordered_set<row> added;
    for (const buffer in : {buffer::main, buffer::filtered, buffer::deleted})
        for (const row each : list(in))
            if (!is_new(statuses_[each])) here.emplace(key_in_table(*this, each, keys), each);
    const std::unordered_map<std::uint32_t, row> places = earlier.places_of_ids();
    for (const written_changes& work : earlier.written_)
        for (const written_row& each : work.rows) {
            const auto its = places.find(each.id);
            if (its == places.end()) continue;
            const row before = its->second;
            const auto found = here.find(key_in_table(earlier, before, keys));
            if (found == here.end()) continue;
            if (is_new(each.was)) added.insert(found->second);
            ids_[found->second] = each.id;
            for (std::size_t i = 0; i < columns_.size(); ++i)
                if (earlier.is_made(before, i)) mark_made(found->second, i);
        }
    for (written_changes& work : earlier.written_)
        std::erase_if(work.deleted, [&](const std::pair<std::uint32_t, row>& each) {
            const auto found = here.find(key_in_table(earlier, each.second, keys));
            return found != here.end() && !added.contains(found->second);
        });
}

rows::row rows::copy_place(const rows& from, row copied) {
    if (copied == none) return none;
    const row made = take_place();
    statuses_[made] = status::unchanged;
    for (std::size_t i = 0; i < columns_.size(); ++i)
        (void)columns_[i].fill(made, from.columns_[i].get_whole(copied));  // can't fail: same type
    return made;
}

void rows::take_place_of(rows earlier, std::span<const std::size_t> keys) {
    if (earlier.awaits_reset()) {
        earlier.reset_update();
        updates_.emplace_back();  // no update has written these rows, so reset_update() must change nothing
    }
    keep_ids(earlier, keys);
    take_written(std::move(earlier), keys);
}

void rows::note_ids(const rows& of, std::span<const row> gone, std::span<const std::size_t> keys) {
    for (const row each : gone) gone_.emplace(of.key_of(each, keys), of.ids_[each]);
}

void rows::know_again(std::span<const row> come, std::span<const std::size_t> keys) {
    for (const row each : come) {
        if (gone_.empty()) return;
        if (const auto found = gone_.extract(key_of(each, keys))) ids_[each] = found.mapped();
    }
    gone_.clear();
}

// Gives retrieved rows the ids that rows with the same keys had before. Mostly the rows come in the same
// order, so equal ones at the beginning and at the end are found without a search.
void rows::keep_ids(rows& earlier, std::span<const std::size_t> keys) {
    std::span<const row> before = earlier.list(buffer::main), now = list(buffer::main);
    const auto is_kept = [&](row was, row is) {
        const bool is_same = std::ranges::all_of(keys, [&](std::size_t key) {
            return is_equal(item_for_key(is, key), earlier.item_for_key(was, key));
        });
        if (is_same) ids_[is] = earlier.ids_[was];
        return is_same;
    };
    if (!keys.empty()) {
        const auto first = std::ranges::mismatch(before, now, is_kept);
        before = {first.in1, before.end()}, now = {first.in2, now.end()};
        const auto last = std::mismatch(before.rbegin(), before.rend(), now.rbegin(), now.rend(), is_kept);
        before = {before.begin(), last.first.base()}, now = {now.begin(), last.second.base()};
    }
    if (now.empty()) return;
    gone_ = std::move(earlier.gone_);
    note_ids(earlier, before, keys);
    note_ids(earlier, earlier.list(buffer::filtered), keys);
    know_again(now, keys);
}

// Returns the item that identifies the row: the present one for a new row, which the table doesn't have yet.
value rows::item_for_key(row each, std::size_t column) const {
    return is_new(statuses_[each]) ? get(each, column) : in_table(each, column);
}

// Returns the row's key as text; without key columns, that of all columns.
std::u16string rows::key_of(row each, std::span<const std::size_t> keys) const {
    std::u16string made;
    const auto add = [&](std::size_t column) {
        (made += comparable_text(item_for_key(each, column))) += u'\0';
    };
    std::ranges::for_each(keys, add);
    for (std::size_t i = 0; keys.empty() && i < columns_.size(); ++i) add(i);
    return made;
}

// Takes over what was written in open transactions, in case one is lost. Rows that were not retrieved again
// are dropped, except deleted ones, which may have to be deleted once more.
void rows::take_written(rows earlier, std::span<const std::size_t> keys) {
    saved_ = std::move(earlier.saved_);
    earlier.forget_settled_changes();
    if (earlier.written_.empty() || keys.empty()) return;
    find_written(earlier, keys);
    std::unordered_map<std::uint32_t, row> kept = places_of_ids();
    for (written_changes& work : earlier.written_)
        for (auto& [id, place] : work.deleted) kept[id] = place = copy_place(earlier, place);
    for (written_changes& work : earlier.written_) {
        std::erase_if(work.rows, [&](const written_row& each) { return !kept.contains(each.id); });
        for (written_row& each : work.rows) each.its.retrieved = copy_place(earlier, each.its.retrieved);
    }
    written_ = std::move(earlier.written_);
}

}  // namespace gridlet
