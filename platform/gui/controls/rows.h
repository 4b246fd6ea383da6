// The rows of a list, found, put in and taken out anywhere in a moment, also when there are hundreds of
// thousands. Each may be chosen, and the chosen ones are found without walking over the others.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace gui {

// Merge sort: equal items keep their order, and a comparison that contradicts itself, as scripts may, does no
// harm. `after(a, b)` tells whether a belongs behind b.
template <class Item, class After>
void merge_sort(std::vector<Item>& items, After after) {
    std::vector<Item> merged(items.size());
    for (std::size_t run = 1; run < items.size(); run *= 2) {
        for (std::size_t begin = 0; begin < items.size(); begin += 2 * run) {
            const std::size_t middle = std::min(begin + run, items.size()),
                              end = std::min(middle + run, items.size());
            std::size_t a = begin, b = middle, to = begin;
            // The two runs are mostly in order already.
            if (b < end && !after(items[middle - 1], items[middle])) b = end + 1;
            while (a < middle && b < end)
                merged[to++] = std::move(after(items[a], items[b]) ? items[b++] : items[a++]);
            while (a < middle) merged[to++] = std::move(items[a++]);
            if (b > end) b = middle;
            while (b < end) merged[to++] = std::move(items[b++]);
        }
        items.swap(merged);
    }
}

template <class Row>
class rows {
  public:
    static constexpr std::size_t none = SIZE_MAX;

    std::size_t size() const { return size_; }
    bool empty() const { return !size_; }
    std::size_t chosen() const { return chosen_; }
    Row& operator[](std::size_t place) { return entry_at(place).row; }
    const Row& operator[](std::size_t place) const { return entry_at(place).row; }

    void insert(std::size_t place, Row row) {
        if (blocks_.empty()) blocks_.emplace_back().entries.reserve(most);
        std::size_t number = block_of(place == size_ && size_ ? place - 1 : place);
        if (blocks_[number].entries.size() == most) number = make_room(number, place);
        block& into = blocks_[number];
        into.entries.insert(into.entries.begin() + static_cast<std::ptrdiff_t>(place - begin_of(number)),
                            entry{std::move(row)});
        ++size_;
        shift(number + 1, 1);
    }

    Row take(std::size_t place) {
        choose(place, false);
        const std::size_t number = block_of(place);
        block& from = blocks_[number];
        const auto at = from.entries.begin() + static_cast<std::ptrdiff_t>(place - begin_of(number));
        Row row = std::move(at->row);
        from.entries.erase(at);
        --size_;
        shift(number + 1, static_cast<std::size_t>(-1));
        if (from.entries.empty()) {
            shift(blocks_.size(), 0);
            blocks_.erase(blocks_.begin() + static_cast<std::ptrdiff_t>(number));
            shifted_from_ = blocks_.size();
        }
        return row;
    }

    void clear() { *this = {}; }

    bool is_chosen(std::size_t place) const { return place < size_ && entry_at(place).chosen; }
    // Returns whether that changes anything.
    bool choose(std::size_t place, bool chosen) {
        const std::size_t number = block_of(place);
        block& in = blocks_[number];
        if (std::exchange(in.entries[place - begin_of(number)].chosen, chosen) == chosen) return false;
        in.chosen += chosen ? 1 : -1;
        chosen_ += chosen ? 1 : -1;
        return true;
    }
    // The first chosen row from the place `from` on, or none.
    std::size_t next_chosen(std::size_t from = 0) const {
        if (from >= size_ || !chosen_) return none;
        for (std::size_t number = block_of(from); number < blocks_.size(); ++number) {
            const block& in = blocks_[number];
            if (!in.chosen) continue;
            const std::size_t begin = begin_of(number);
            for (std::size_t at = std::max(from, begin) - begin; at < in.entries.size(); ++at)
                if (in.entries[at].chosen) return begin + at;
        }
        return none;
    }

    // Returns a new row's place among sorted ones, behind equals. `after(row)`: the row belongs behind it.
    template <class After>
    std::size_t place_for(After after) const {
        std::size_t low = 0, high = size_;
        while (low < high) {
            const std::size_t middle = low + (high - low) / 2;
            if (after((*this)[middle]))
                high = middle;
            else
                low = middle + 1;
        }
        return low;
    }

    // Returns the rows in their new order, for put_in_order(). They stay where they are meanwhile, since
    // comparisons may run scripts. `after(a, b)` gets two of `placed`.
    struct placed {
        const Row* row;
        std::size_t place;
    };
    template <class After>
    std::vector<placed> sorted(After after) const {
        std::vector<placed> order;
        order.reserve(size_);
        for (const block& each : blocks_)
            for (const entry& one : each.entries) order.push_back({&one.row, order.size()});
        merge_sort(order, after);
        return order;
    }
    void put_in_order(const std::vector<placed>& order) {
        rows ordered;
        for (const placed& each : order) {
            const bool chosen = is_chosen(each.place);
            ordered.insert(ordered.size_, std::move((*this)[each.place]));
            if (chosen) ordered.choose(ordered.size_ - 1, true);
        }
        *this = std::move(ordered);
    }

  private:
    static constexpr std::size_t most = 256;
    struct entry {
        Row row;
        bool chosen = false;
    };
    struct block {
        std::size_t begin = 0, chosen = 0;  // see begin_of
        std::vector<entry> entries;
    };

    // Blocks from `shifted_from_` on begin `shifted_by_` rows later than they say. Since changes that follow
    // each other are mostly near each other, few blocks have to be updated for each.
    std::size_t begin_of(std::size_t number) const {
        return blocks_[number].begin + (number >= shifted_from_ ? shifted_by_ : 0);
    }
    void shift(std::size_t from, std::size_t by) {
        for (; shifted_from_ < from; ++shifted_from_) blocks_[shifted_from_].begin += shifted_by_;
        while (shifted_from_ > from) blocks_[--shifted_from_].begin -= shifted_by_;
        shifted_by_ = from == blocks_.size() ? 0 : shifted_by_ + by;
    }

    std::size_t block_of(std::size_t place) const {
        // Finds the last block that begins at or before the place.
        std::size_t low = 1, high = blocks_.size();
        while (low < high) {
            const std::size_t middle = low + (high - low) / 2;
            if (place < begin_of(middle))
                high = middle;
            else
                low = middle + 1;
        }
        return low - 1;
    }
    const entry& entry_at(std::size_t place) const {
        const std::size_t number = block_of(place);
        return blocks_[number].entries[place - begin_of(number)];
    }
    entry& entry_at(std::size_t place) { return const_cast<entry&>(std::as_const(*this).entry_at(place)); }

    // Splits a full block, in halves unless the row comes at its end. Returns the block for the row.
    std::size_t make_room(std::size_t number, std::size_t place) {
        shift(blocks_.size(), 0);
        block& full = blocks_[number];
        const std::size_t keep = place == full.begin + most ? most : most / 2;
        block rest{full.begin + keep};
        rest.entries.reserve(most);
        for (std::size_t at = keep; at < most; ++at) {
            rest.chosen += full.entries[at].chosen;
            rest.entries.push_back(std::move(full.entries[at]));
        }
        full.entries.resize(keep);
        full.chosen -= rest.chosen;
        blocks_.insert(blocks_.begin() + static_cast<std::ptrdiff_t>(number) + 1, std::move(rest));
        shifted_from_ = blocks_.size();
        return place >= blocks_[number + 1].begin && place > blocks_[number].begin ? number + 1 : number;
    }

    std::vector<block> blocks_;
    std::size_t shifted_from_ = 0, shifted_by_ = 0;
    std::size_t size_ = 0, chosen_ = 0;
};

// Chooses the rows from one to the other, and leaves the others as they are or takes them back. `set(place,
// chosen)` answers false when the list has gone.
template <class Row, class Set>
bool choose_span(const rows<Row>& all, std::size_t from, std::size_t to, bool keep_others, Set set) {
    if (from > to) std::swap(from, to);
    if (!keep_others)
        for (std::size_t at = all.next_chosen(); at != rows<Row>::none; at = all.next_chosen(at + 1))
            if ((at < from || at > to) && !set(at, false)) return false;
    for (std::size_t at = from; at <= to && at < all.size(); ++at)
        if (!all.is_chosen(at) && !set(at, true)) return false;
    return true;
}

}  // namespace gui
