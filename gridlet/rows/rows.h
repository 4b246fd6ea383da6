// The rows of a Gridlet, in three buffers, with what has happened to them since they were retrieved.
//
// A row is a place in all columns, and buffers are lists of rows; so sorting and moving touch no item. Places
// in buffers count from 0. A place of the columns is used again when its row has gone, but an id never is.
//
// What was retrieved of a changed row lies in the columns, too: in a second row that no buffer lists.
// Gridlets that share their data share one of these.
#pragma once

#include <array>
#include <unordered_map>
#include <unordered_set>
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

    // While there is one, texts that were read stay, even when their items change.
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

    // Another one after each change of items, buffers or order.
    std::uint64_t version() const { return version_; }

    const std::vector<column>& columns() const { return columns_; }
    std::size_t count(buffer in) const { return order_of(in).size(); }
    row at(buffer in, std::size_t place) const { return order_of(in)[place]; }
    scratch<row> copy(buffer in) const { return order_of(in).copy(); }
    // Valid until the next change.
    std::span<const row> list(buffer in) const { return order_of(in).all(); }
    // To be sorted in place. Valid until the next change.
    std::span<row> all(buffer in) {
        ++version_;
        return order_of(in).all();
    }

    // Each row has to stand in one buffer when all are arranged.
    void arrange(buffer in, std::span<const row> rows) {
        ++version_;
        order_of(in).assign(rows);
    }

    // The rows that are shown, and those that a filter has left out where they stood before it.
    scratch<row> unfiltered(std::vector<bool>& was_left_out) const;
    // A filter keeps some of these rows and leaves out the others.
    void set_apart(std::span<const row> all, std::span<const row> kept, std::span<const row> left_out);
    // Shows a row again that the filter has left out, at the place where it stood before.
    void show_again(row each);
    // Among those that are shown, or where it would stand there.
    std::size_t place_shown(row each) const;

    std::uint32_t id_of(row each) const { return ids_[each]; }
    row find(std::uint32_t id) const;  // none when it has gone
    // Whether the row is there, or would come back if its transaction were lost.
    bool may_come_back(std::uint32_t id) const;
    // Before the first row, for rows that take the place of others: an id means none of these then.
    void count_on_from(const rows& earlier) { last_id_ = earlier.last_id_; }

    // All items are null.
    row insert(buffer in, std::size_t place, status as);
    // As scripts delete rows: those that the database knows go to the deleted ones.
    void erase(buffer in, std::size_t place);
    // Removes rows without a trace: no update deletes them from the table.
    void discard(buffer in, std::size_t place, std::size_t count = 1);
    // Moves rows to another place or buffer, with their statuses.
    void move(buffer from, std::size_t place, std::size_t count, buffer to, std::size_t before);
    // From another Gridlet, or the same: the copy is new, and all of its items count as changed. `places` has
    // the column here for each one there, or a number behind the last for none. False when a value does not
    // fit its column; nothing is inserted then.
    [[nodiscard]] bool copy(const rows& from, row copied, buffer to, std::size_t before,
                            std::span<const std::size_t> places);
    void clear();
    // All rows go, and can come back in place of those that there are then.
    [[nodiscard]] rows set_aside();
    void bring_back(rows earlier);
    // Keeps the ids of rows that have gone. `know_again` gives them to the next rows with the same keys.
    void note_ids(const rows& of, std::span<const row> gone, std::span<const std::size_t> keys);
    void know_again(std::span<const row> come, std::span<const std::size_t> keys);
    // While others come in the place of all rows, which are back at its end unless the others are kept.
    class replacement;

    value get(row each, std::size_t column) const { return columns_[column].get(each); }
    // As it was retrieved; null for new rows.
    value retrieved(row each, std::size_t column) const;
    // As the table had it, also where the column keeps fewer places.
    value in_table(row each, std::size_t column) const;
    // Marks the item. False when the value does not fit.
    [[nodiscard]] bool set(row each, std::size_t column, const value& given);
    // The user has put back what stood in the item before. It still counts as changed when it was saved in
    // between.
    void take_back_change(row each, std::size_t column);
    // Without a mark, for values that come from the database and those that new rows begin with.
    [[nodiscard]] bool fill(row each, std::size_t column, const value& given) {
        ++version_;
        return columns_[column].fill(each, given);
    }

    status status_of(row each) const { return statuses_[each]; }
    status status_of(row each, std::size_t column) const;
    void set_status(row each, status wanted);
    // False for what no item can be.
    [[nodiscard]] bool set_status(row each, std::size_t column, status wanted);
    // What updates have written counts as retrieved, and the rows that they have deleted go; everything,
    // where there was none. What has been changed between an update that resets itself and its commit stays a
    // change. New rows that hold nothing yet stay new.
    void reset_update();

    // An update goes through the rows, while scripts and people may go on with them. It writes a row as it is
    // when it passes it: what is set there behind that is a change of what was written.
    //
    // Until they are reset, the next update into the same table goes on from what the ones before it have
    // written there. One that is refused leaves all that as it was.
    void begin_update(std::u16string into = {});
    void pass(row each);
    bool is_passed(row each) const { return is_updating_ && updates_.back().has(each); }
    // Also when the update is over, until its rows are reset.
    bool is_written(row each) const { return latest_with(each, updates_); }
    bool awaits_reset() const { return !updates_.empty(); }
    // The row that has the items as the update has written them: the same one, or a copy when it was changed
    // since.
    row as_passed(row each) const;

    // What is still to be written into a table. It has a row as it is, or has it no more when it is deleted:
    bool is_done(row each, std::u16string_view into) const;
    status status_for(row each, std::u16string_view into) const;
    status status_for(row each, std::size_t column, std::u16string_view into) const;
    value in_table(row each, std::size_t column, std::u16string_view into) const;

    // The table has something else than it was told. An item that was left to the database doesn't count as
    // set: when the row is written again, the database makes another one.
    void take_made(row each, std::size_t column, const value& given, bool was_left);
    // What was written counts as retrieved, or stays a change until `reset_update`.
    void keep_update(std::shared_ptr<const fate> work, bool resets);
    // A document of the row was written, which keeps its id when it is retrieved again meanwhile.
    void keep_document(std::uint32_t id, std::shared_ptr<const fate> work);
    void give_up_update();
    // What a transaction has lost is a change again, and new rows lose the keys that the database had made.
    void bring_back_lost_changes();
    // These rows have been retrieved in place of earlier ones, perhaps in the same transaction. A row with
    // the same key as before keeps its id.
    void take_place_of(rows earlier, std::span<const std::size_t> keys);

  private:
    struct change {
        row retrieved = none;      // none for new rows
        std::vector<bool> marked;  // for each column
    };

    // What a row was before an update, by its id.
    struct written_row {
        std::uint32_t id;
        status was;
        bool is_listed;  // in changes_
        change its;
    };
    struct written_changes {
        std::shared_ptr<const fate> work;
        std::vector<written_row> rows;
        std::vector<std::pair<std::uint32_t, row>> deleted;  // ids and places, which stay taken
    };

    // What an update has written, until it is reset.
    struct written_update {
        std::u16string into;
        std::vector<bool> passed;
        std::shared_ptr<const fate> work = {};       // null: it is there for good
        std::unordered_map<row, change> later = {};  // than it has passed them; as it has written them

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

    // Without the one that is under way.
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
    std::unordered_map<std::uint32_t, row> places_of_ids() const;  // for many: `find` may go through all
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
    std::vector<std::uint32_t> ids_;  // 0 for places without a row
    std::vector<row> free_;
    // Among all, before the last filter. What came later has 0, or UINT32_MAX behind the last row.
    std::vector<std::uint32_t> places_;
    std::array<order, 3> buffers_;
    // A new row that is changed but not listed here was imported or copied: all of its items are marked.
    std::unordered_map<row, change> changes_;
    std::vector<written_changes> written_;  // in transactions that were open then
    std::vector<written_update> updates_;   // that are still to be reset; the last may be under way
    std::shared_ptr<const fate> saved_;     // by an update that has reset itself, while it is open
    std::vector<std::vector<bool>> made_;   // by the database, by columns and rows; not for all of them
    std::unordered_map<std::u16string, std::uint32_t> gone_;  // ids by keys (note_ids)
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
