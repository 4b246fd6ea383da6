// What updates have written in transactions that are still open.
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

void rows::begin_update() {
    bring_back_lost_changes();  // of a transaction that `updatestart` has ended
    give_up_update();
    passed_.resize(ids_.size() + 1);  // without rows there was an update, too
    is_updating_ = true;
}

void rows::pass(row each) {
    forget_later_change(each);
    passed_[each] = true;
}

rows::row rows::as_passed(row each) const {
    const auto found = later_.find(each);
    return found == later_.end() ? each : found->second.retrieved;
}

rows::change& rows::later_change_of(row each) {
    if (const auto found = later_.find(each); found != later_.end()) return found->second;
    change made{copy_place(each), std::vector<bool>(columns_.size())};
    return later_.emplace(each, std::move(made)).first->second;
}

void rows::forget_later_change(row each) {
    if (const auto later = later_.extract(each)) release(later.mapped().retrieved);
}

void rows::give_up_update() {
    is_updating_ = false;
    passed_.clear();
    while (!later_.empty()) forget_later_change(later_.begin()->first);
}

void rows::keep_update(std::shared_ptr<const fate> work, bool resets) {
    is_updating_ = false;
    saved_ = resets ? work : nullptr;
    if (resets) return reset(work);
    if (work) unreset_.push_back(std::move(work));
}

void rows::keep_document(std::uint32_t id, std::shared_ptr<const fate> work) {
    written_.push_back({std::move(work), {{id, status::unchanged, false, {}}}, {}});
}

void rows::reset_update() {
    const bool is_open = !passed_.empty() && !unreset_.empty() && *unreset_.back() == fate::open;
    if (passed_.empty() && !saved_) passed_.assign(ids_.size(), true);
    saved_ = nullptr;
    reset(is_open ? unreset_.back() : nullptr);
}

void rows::reset(const std::shared_ptr<const fate>& work) {
    ++version_;
    if (work) keep_changes(work);
    for (const row each : take_deleted()) release(each);
    const std::vector<bool> written = std::exchange(passed_, {});
    for (row each = 0; each < written.size(); ++each) {
        if (!written[each] || statuses_[each] == status::new_) continue;
        forget_change(each);
        statuses_[each] = status::unchanged;
    }
    for (auto& [each, its] : std::exchange(later_, {})) {
        statuses_[each] = status::changed;
        changes_.emplace(each, std::move(its));
    }
    for (column& each : columns_) drop_unused_texts(each);
}

// Those that the table has no more.
std::vector<rows::row> rows::take_deleted() {
    std::vector<row> gone, others;
    for (const row each : list(buffer::deleted))
        (is_written(each) && !later_.contains(each) ? gone : others).push_back(each);
    order_of(buffer::deleted).assign(others);
    return gone;
}

rows::written_row rows::take_change(row each) {
    auto listed = changes_.extract(each);
    written_row taken{ids_[each], statuses_[each], !listed.empty(), {}};
    if (taken.is_listed) taken.its = std::move(listed.mapped());
    return taken;
}

// What a script says of a row counts, and not what the update has made of it. Only a transaction that is lost
// knows better what is saved.
void rows::leave_update(row each, status wanted) {
    if (is_updating_ || !is_written(each)) return;
    passed_[each] = false;
    if (wanted == status::unchanged && !unreset_.empty() && *unreset_.back() == fate::open)
        written_.push_back({unreset_.back(), {take_change(each)}, {}});
}

void rows::keep_changes(std::shared_ptr<const fate> work) {
    written_changes made{std::move(work), {}, {}};
    for (row each = 0; each < ids_.size(); ++each) {
        if (!is_written(each) || !ids_[each]) continue;
        if (statuses_[each] == status::unchanged || statuses_[each] == status::new_) continue;
        made.rows.push_back(take_change(each));
    }
    for (const row each : take_deleted()) made.deleted.emplace_back(std::exchange(ids_[each], 0), each);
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

bool rows::has_changes() const {
    const auto is_changed = [this](row each) {
        return statuses_[each] == status::changed || statuses_[each] == status::new_changed;
    };
    return count(buffer::deleted) || std::ranges::any_of(list(buffer::main), is_changed) ||
           std::ranges::any_of(list(buffer::filtered), is_changed);
}

// What is changed already was so before the commit, and has not been written.
void rows::note_saved() {
    if (!saved_ || *saved_ == fate::open) return;
    const bool is_kept = *std::exchange(saved_, nullptr) == fate::committed;
    if (is_kept && passed_.empty() && has_changes()) passed_.resize(1);
}

// The latest first: what is older was there before it.
void rows::bring_back_lost_changes() {
    note_saved();
    bool has_lost_new = false;
    for (; !unreset_.empty() && *unreset_.back() != fate::open; unreset_.pop_back())
        has_lost_new |= *unreset_.back() == fate::lost;
    if (has_lost_new) forget_made();
    if (has_lost_new && !is_updating_) give_up_update();
    if (written_.empty() || (*written_.front().work == fate::open && *written_.back().work == fate::open))
        return;
    forget_settled_changes();
    for (std::size_t i = written_.size(); i-- > 0;) {
        if (*written_[i].work != fate::lost) continue;
        written_changes lost = std::move(written_[i]);
        written_.erase(written_.begin() + static_cast<std::ptrdiff_t>(i));
        ++version_;
        for (const auto& [id, place] : lost.deleted) {
            ids_[place] = id;
            order_of(buffer::deleted).insert(count(buffer::deleted), place);
        }
        for (written_row& each : lost.rows) bring_back(each);
    }
}

bool rows::may_come_back(std::uint32_t id) const {
    return find(id) != none || std::ranges::any_of(written_, [id](const written_changes& work) {
               return std::ranges::count(work.deleted, id, &std::pair<std::uint32_t, row>::first);
           });
}

// What has been changed since then stays changed.
void rows::bring_back(written_row& lost) {
    if (lost.was == status::unchanged) return;  // but for a document
    const row now = find(lost.id);
    if (now == none || (is_new(statuses_[now]) && !is_new(lost.was))) {  // a script has made it new since
        if (lost.its.retrieved != none) release(lost.its.retrieved);
        return;
    }
    const std::span<const row> deleted = list(buffer::deleted);
    if (const auto found = std::ranges::find(deleted, now); is_new(lost.was) && found != deleted.end())
        return discard(buffer::deleted, static_cast<std::size_t>(found - deleted.begin()));
    if (const auto later = changes_.find(now); later != changes_.end() && lost.is_listed) {
        const change& its = later->second;
        // Whoever has marked the whole row has not set what the database had made.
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
    const auto later = later_.find(each);
    const bool is_set = later != later_.end() && later->second.marked[column];
    // It was read as the column's type, and any item can be unchanged.
    if (later != later_.end()) (void)fill(later->second.retrieved, column, given);
    if (!is_set) (void)fill(each, column, given);
    if (!is_set && was_left) (void)set_status(each, column, status::unchanged);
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
            if (is_new(statuses_[each])) forget_made(each);
}

void rows::forget_made(row each) {
    ++version_;
    for (std::size_t i = 0; i < columns_.size(); ++i) {
        if (!is_made(each, i)) continue;
        made_[i][each] = false;
        if (status_of(each, i) == status::unchanged) columns_[i].set_null(each);
    }
}

// By its key a row is the one that was written before it came again. Then it is not to be deleted either,
// unless it is a new one that has got the key of a deleted row.
void rows::find_written(rows& earlier, std::span<const std::size_t> keys) {
    std::unordered_map<std::u16string, row> here;
    std::unordered_set<row> added;
    for (const buffer in : {buffer::main, buffer::filtered, buffer::deleted})
        for (const row each : list(in))
            if (!is_new(statuses_[each])) here.emplace(key_in_table(*this, each, keys), each);
    for (const written_changes& work : earlier.written_)
        for (const written_row& each : work.rows) {
            const row before = earlier.find(each.id);
            const auto found = before == none ? here.end() : here.find(key_in_table(earlier, before, keys));
            if (found == here.end()) continue;
            if (is_new(each.was)) added.insert(found->second);
            keep_id(found->second, each.id);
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
        (void)columns_[i].fill(made, from.columns_[i].get_whole(copied));  // of the same type
    return made;
}

// Rows that were not retrieved again are out of sight. But those that were deleted may have to go once more.
void rows::take_written(rows earlier, std::span<const std::size_t> keys) {
    if (!earlier.passed_.empty()) {
        earlier.reset_update();
        passed_.resize(1);  // the update has written none of these, whenever it is reset
    }
    saved_ = std::move(earlier.saved_);
    earlier.forget_settled_changes();
    if (earlier.written_.empty() || keys.empty()) return;
    find_written(earlier, keys);
    std::unordered_set<std::uint32_t> deleted;
    for (written_changes& work : earlier.written_)
        for (auto& [id, place] : work.deleted) {
            place = copy_place(earlier, place);
            deleted.insert(id);
        }
    for (written_changes& work : earlier.written_) {
        std::erase_if(work.rows, [&](const written_row& each) {
            return find(each.id) == none && !deleted.contains(each.id);
        });
        for (written_row& each : work.rows) each.its.retrieved = copy_place(earlier, each.its.retrieved);
    }
    written_ = std::move(earlier.written_);
}

}  // namespace gridlet
