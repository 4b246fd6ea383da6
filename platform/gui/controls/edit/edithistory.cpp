#include "gui/controls/edit/edithistory.h"

#include <utility>

namespace gui {

namespace {

std::size_t size_of(const text_change& change) { return change.removed.size() + change.inserted.size(); }

// Joins a letter with the change before it: typed behind it, or deleted beside it. With each line begins a
// new change, or somebody who has written for long would lose it all.
bool join(text_change& last, const text_change& next) {
    const bool begins_line = next.inserted.starts_with(u'\r');
    if (next.removed.empty() && !begins_line && next.place == last.place + last.inserted.size()) {
        last.inserted += next.inserted;
        return true;
    }
    if (!next.inserted.empty() || !last.inserted.empty()) return false;
    if (next.place == last.place) {
        last.removed += next.removed;
        return true;
    }
    if (next.place + next.removed.size() != last.place) return false;
    last.removed.insert(0, next.removed);
    last.place = next.place;
    return true;
}

}  // namespace

void edit_history::add(text_change change, bool letter) {
    while (changes_.size() > done_) {
        units_ -= size_of(changes_.back());
        changes_.pop_back();
    }
    units_ += size_of(change);
    if (!(letter && joins_ && !changes_.empty() && join(changes_.back(), change)))
        changes_.push_back(std::move(change));
    joins_ = letter;
    // The last one is kept, however large it is.
    std::size_t oldest = 0;
    while (units_ > most_units && oldest + 1 < changes_.size()) units_ -= size_of(changes_[oldest++]);
    changes_.erase(changes_.begin(), changes_.begin() + static_cast<std::ptrdiff_t>(oldest));
    done_ = changes_.size();
}

void edit_history::clear() { *this = {}; }

const text_change* edit_history::back() {
    joins_ = false;
    return done_ ? &changes_[--done_] : nullptr;
}

const text_change* edit_history::forth() {
    joins_ = false;
    return done_ < changes_.size() ? &changes_[done_++] : nullptr;
}

}  // namespace gui
