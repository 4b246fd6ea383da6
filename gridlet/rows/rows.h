// The rows of a Gridlet, in three buffers, with the changes made to them since they were retrieved.
//
// A row is an index into all columns, and buffers are lists of rows; so sorting and moving touch no item.
// Places in buffers count from 0. The index of a removed row is used again, but its id never is.
//
// When a row is changed, its retrieved items are kept in the columns, too: in a second row that no buffer
// lists. Gridlets that share their data share one `rows`.
#pragma once

#include <array>
#include <unordered_map>
#include <utility>

#include "column.h"
#include "order.h"
#include "shr/database.h"

namespace gridlet {

class rows {
  public:
    using fate = shr::db::fate;
    using row = column::row;
    static constexpr row none = UINT32_MAX;

    // While such an object exists, texts that were read stay valid, even when their items change.
    class reading {
      public:
        explicit reading(const rows& read) : read_(read) { ++read_.readers_; }
        ~reading() { --read_.readers_; }
        reading(const reading&) = delete;
        reading& operator=(const reading&) = delete;

      private:
        const rows& read_;
    };

    explicit rows(std::span<const column_type> types);

    // Returns a number that grows with each change of items, buffers or order.
    std::uint64_t version() const { return version_; }

    const std::vector<column>& columns() const { return columns_; }
    std::size_t count(buffer in) const { return order_of(in).size(); }
    row at(buffer in, std::size_t place) const { return order_of(in)[place]; }
    scratch<row> copy(buffer in) const { return order_of(in).copy(); }
    // Valid until the next change.
    std::span<const row> list(buffer in) const { return order_of(in).all(); }
    // The same list, to be sorted in place. Valid until the next change.
    std::span<row> all(buffer in) {
        ++version_;
        return order_of(in).all();
    }

    // Replaces the order of a buffer. After the last buffer was arranged, each row must stand in exactly one.
    void arrange(buffer in, std::span<const row> rows) {
        ++version_;
        order_of(in).assign(rows);
    }

    // Returns the rows of the main buffer and the filtered ones, in their order before the filter.
    scratch<row> unfiltered(std::vector<bool>& was_left_out) const;
    // Puts the rows that a filter keeps into the main buffer, and the others into the filtered one.
    void set_apart(std::span<const row> all, std::span<const row> kept, std::span<const row> left_out);
    // Moves a filtered row back into the main buffer, to the place where it stood before the filter.
    void show_again(row each);
    // Returns the row's place in the main buffer; for a filtered row, where show_again() would put it.
    std::size_t place_shown(row each) const;

    std::uint32_t id_of(row each) const { return ids_[each]; }
    row find(std::uint32_t id) const;  // none when there is no such row now
    // Whether the row is there, or would come back if its transaction were lost.
    bool may_come_back(std::uint32_t id) const;
    // Keeps new rows from getting ids of `earlier`. Call it before the first row is inserted.
    void count_on_from(const rows& earlier) { last_id_ = earlier.last_id_; }

    // Inserts a row whose items are all null.
    row insert(buffer in, std::size_t place, status as);
    // Deletes a row for a script or the user: one that the database has goes to the deleted buffer.
    void erase(buffer in, std::size_t place);
    // Removes rows without a trace: no update deletes them from the table.
    void discard(buffer in, std::size_t place, std::size_t count = 1);
    // Moves rows to another place or buffer, with their statuses.
    void move(buffer from, std::size_t place, std::size_t count, buffer to, std::size_t before);
    // Copies a row of another Gridlet, or of this one, as a new row whose items all count as changed.
    // `places` gives the column here for each column of `from`, or a number past the last column for none.
    // Returns false and inserts nothing when a value does not fit its column.
    [[nodiscard]] bool copy(const rows& from, row copied, buffer to, std::size_t before,
                            std::span<const std::size_t> places);
    void clear();
    // Removes all rows and returns them; bring_back() puts them in place of the rows that there are then.
    [[nodiscard]] rows set_aside();
    void bring_back(rows earlier);
    // Remembers the ids of removed rows; know_again() gives them to the next rows with the same keys.
    void note_ids(const rows& of, std::span<const row> gone, std::span<const std::size_t> keys);
    void know_again(std::span<const row> come, std::span<const std::size_t> keys);
    // Sets all rows aside while others are filled in. The destructor brings them back, unless keep() is
    // called.
    class replacement;

    value get(row each, std::size_t column) const { return columns_[column].get(each); }
    // Returns the item as it was retrieved; null for new rows.
    value retrieved(row each, std::size_t column) const;
    // Returns the retrieved item with all decimal places, also where the column keeps fewer.
    value in_table(row each, std::size_t column) const;
    // Sets an item and marks it as changed. Returns false when the value does not fit.
    [[nodiscard]] bool set(row each, std::size_t column, const value& given);
    // Removes the mark of an item that holds its retrieved value again, after the user has undone the change.
    // The item stays marked when an update has written the row in between.
    void take_back_change(row each, std::size_t column);
    // Sets an item without marking it, for values from the database and initial values of new rows.
    [[nodiscard]] bool fill(row each, std::size_t column, const value& given) {
        ++version_;
        return columns_[column].fill(each, given);
    }

    status status_of(row each) const { return statuses_[each]; }
    status status_of(row each, std::size_t column) const;
    void set_status(row each, status wanted);
    // Returns false for statuses that an item can't have.
    [[nodiscard]] bool set_status(row each, std::size_t column, status wanted);
    // Makes the rows that updates have written unchanged, and removes those that they have deleted; without
    // an update, does so with all rows. Changes made between an update that resets itself and its commit stay
    // changes. New rows without any values stay new.
    void reset_update();

    // Begins an update, which passes through the rows while scripts and the user may go on changing them. It
    // writes each row as it is at pass(); later changes of the row count as changes of what was written.
    //
    // Until reset_update(), the next update into the same table starts from what earlier ones have written
    // there. An update that fails is dropped by give_up_update(), and the earlier ones stay as they were.
    void begin_update(std::u16string into = {});
    void pass(row each);
    bool is_passed(row each) const { return is_updating_ && updates_.back().has(each); }
    // Whether an update has written the row; true until reset_update().
    bool is_written(row each) const { return latest_with(each, updates_); }
    bool awaits_reset() const { return !updates_.empty(); }
    // Returns the row that holds the items as the update has written them: `each` itself, or a copy when
    // `each` was changed since.
    row as_passed(row each) const;

    // These tell what is still to be written into the table `into`, after earlier updates:
    bool is_done(row each, std::u16string_view into) const;
    status status_for(row each, std::u16string_view into) const;
    status status_for(row each, std::size_t column, std::u16string_view into) const;
    value in_table(row each, std::size_t column, std::u16string_view into) const;

    // Stores a value that the table has in place of the written one. When the update had left the item to the
    // database, it doesn't count as set: the database makes a new value when the row is written again.
    void take_made(row each, std::size_t column, const value& given, bool was_left);
    // Ends an update that has succeeded. Its rows stay changed until reset_update(), unless it `resets` them.
    void keep_update(std::shared_ptr<const fate> work, bool resets);
    // Lets the row keep its id when it is retrieved again before the document's transaction ends.
    void keep_document(std::uint32_t id, std::shared_ptr<const fate> work);
    void give_up_update();
    // Marks changes again whose transaction was rolled back. New rows lose keys that the database had made.
    void bring_back_lost_changes();
    // Call it when these rows have been retrieved in place of earlier ones, perhaps in the same transaction:
    // a row with the same key as before gets its old id.
    void take_place_of(rows earlier, std::span<const std::size_t> keys);

  private:
    struct change {
        row retrieved = none;      // the row with the retrieved items; none for new rows
        std::vector<bool> marked;  // the changed columns
    };

    // The state of a row before an update.
    struct written_row {
        std::uint32_t id;
        status was;
        bool is_listed;  // whether changes_ had an entry for the row
        change its;
    };
    struct written_changes {
        std::shared_ptr<const fate> work;
        std::vector<written_row> rows;
        std::vector<std::pair<std::uint32_t, row>> deleted;  // ids and rows, whose indexes stay in use
    };

    // The rows that an update has written; kept until reset_update().
    struct written_update {
        std::u16string into;
        std::vector<bool> passed;
        std::shared_ptr<const fate> work = {};       // null: written for good
        std::unordered_map<row, change> later = {};  // changes after pass(); `retrieved` is as written

        bool has(row each) const { return each < passed.size() && passed[each]; }
        row as_written(row each) const {
            const auto found = later.find(each);
            return found == later.end() ? each : found->second.retrieved;
        }
        bool is_settled() const { return !work || *work == fate::committed; }
        void forget(row each) {
            if (has(each)) passed[each] = false;
        }
    };

    // Returns the updates that have ended, without the running one.
    std::span<const written_update> done_updates() const {
        return std::span(updates_).first(updates_.size() - is_updating_);
    }
    static const written_update* latest_with(row each, std::span<const written_update> of,
                                             const std::u16string_view* into = nullptr);
    void keep_changes(written_update& by);
    written_row take_change(row each);
    void leave_updates(row each, status wanted);
    void forget_later_change(written_update& by, row each);
    change& later_change_of(written_update& by, row each);
    void forget_update(std::size_t place);
    void forget_lost_updates();
    void join_settled_updates();
    void forget_settled_changes();
    void note_saved();
    bool has_changes() const;
    void reset();
    void reset(written_update& by);
    void reset(written_update& by, row each);
    std::vector<row> take_deleted(const written_update& by);
    void bring_back(written_row& lost, row now);
    std::unordered_map<std::uint32_t, row> places_of_ids() const;  // for many: find() may search all rows
    bool is_made(row each, std::size_t column) const {
        return column < made_.size() && each < made_[column].size() && made_[column][each];
    }
    void mark_made(row each, std::size_t column);
    void keep_ids(rows& earlier, std::span<const std::size_t> keys);
    value item_for_key(row each, std::size_t column) const;
    std::u16string key_of(row each, std::span<const std::size_t> keys) const;
    void take_written(rows earlier, std::span<const std::size_t> keys);
    void find_written(rows& earlier, std::span<const std::size_t> keys);
    row copy_place(const rows& from, row copied);
    row copy_place(row copied);
    void forget_made(row each);
    void forget_made();

    static bool is_new(status each) { return each >= status::new_; }
    order& order_of(buffer in) { return buffers_[static_cast<std::size_t>(in)]; }
    const order& order_of(buffer in) const { return buffers_[static_cast<std::size_t>(in)]; }
    std::uint32_t place_of(row each) const { return each < places_.size() ? places_[each] : 0; }
    row take_place();
    void release(row each);
    void forget_change(row each);
    void mark(row each, std::size_t column);
    void unmark(row each, std::size_t column);
    change& change_of(row each);
    void drop_unused_texts(column& of) {
        if (!readers_) of.drop_unused_texts();
    }

    std::vector<column> columns_;
    std::vector<status> statuses_;
    std::vector<std::uint32_t> ids_;  // 0 for indexes without a row
    std::vector<row> free_;
    // The rows' places before the last filter, from 1. Rows that were inserted since have 0, or UINT32_MAX if
    // they were added at the end.
    std::vector<std::uint32_t> places_;
    std::array<order, 3> buffers_;
    // A new row that is changed but not listed here was imported or copied: all of its items are marked.
    std::unordered_map<row, change> changes_;
    std::vector<written_changes> written_;  // what was written in transactions that may still be lost
    std::vector<written_update> updates_;   // not yet reset; the last may be running
    std::shared_ptr<const fate> saved_;     // the transaction of an update that has reset itself
    std::vector<std::vector<bool>> made_;   // items that the database has made: [column][row]
    std::unordered_map<std::u16string, std::uint32_t, text_hash> gone_;  // ids by keys, see note_ids()
    std::uint32_t last_id_ = 0;
    std::uint64_t version_ = 0;
    bool is_updating_ = false;
    mutable int readers_ = 0;
};

class rows::replacement {
  public:
    explicit replacement(rows& of) : of_(of), earlier_(of.set_aside()) {}
    ~replacement() {
        if (earlier_) of_.bring_back(std::move(*earlier_));
    }
    replacement(const replacement&) = delete;
    replacement& operator=(const replacement&) = delete;

    void keep(std::span<const std::size_t> keys) {
        of_.take_place_of(std::move(*std::exchange(earlier_, std::nullopt)), keys);
    }

  private:
    rows& of_;
    std::optional<rows> earlier_;
};

}  // namespace gridlet
