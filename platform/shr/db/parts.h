// What each event of a program has done in the open transaction, so that one that fails takes its own work
// with it, and nothing else.
//
// Before the first statement by which an event may write stands a savepoint, unless nobody has written since
// the last one. Nobody goes back to that of an event that is over and whole: it is released before the next
// is set. An event that waits may find the work of others behind its savepoint, and can't go back alone then.
#pragma once

#include "shr/database.h"
#include "shr/db/sqltext.h"

namespace shr::db {

enum class effect : std::uint8_t { none, possible, sure };
// What the text does to rows and locks. Functions in a query may do anything.
effect effect_of(const sql_text& text, dialect spoken);

class event_parts {
  public:
    // The running event is the last one. Null tells nobody apart.
    void serve(std::shared_ptr<const std::vector<std::uint64_t>> events) { events_ = std::move(events); }

    // Instead of the running event; 0 ends that.
    void act_for(std::uint64_t event) { acting_ = event; }

    // Whether the running event is to go back to where it is now.
    bool needs_savepoint(effect wanted) const;
    // One that is to be released before that; empty for none.
    std::u16string take_spent();
    void add_savepoint(std::u16string name) { all_.push_back({std::move(name)}); }
    bool has_savepoint(std::u16string_view name) const;
    bool lies_behind(std::u16string_view savepoint, std::u16string_view earlier) const {
        return place_of(savepoint) > place_of(earlier);
    }
    // What the running event does now.
    void note(effect done);
    // Whether it matters to other events that still run.
    bool has_waiting_work() const;
    // The caller's text has set savepoints, released them or gone back.
    void note_control(const sql_text& ran);
    // Work whose end has not been told before is lost.
    void clear();
    void tell_end(fate its);
    // Events that still run, and have lost what they had done since the transaction began.
    void note_losers();
    void forget_losers() { losers_.clear(); }
    void forget_loser(std::uint64_t event) { std::erase(losers_, event); }
    bool have_others_lost() const;
    std::shared_ptr<const fate> follow();

    std::uint64_t running_event() const { return acting_ ? acting_ : events_ ? events_->back() : 0; }
    // Whether others than this event have written behind the savepoint; empty: in all of the transaction.
    bool has_others(std::uint64_t event, std::u16string_view savepoint) const;

    struct way_back {
        bool is_needed = false, takes_others_along = false;
        std::u16string savepoint;  // empty: to the beginning
    };
    // From what these events have done.
    way_back find_way_back(std::span<const std::uint64_t> events) const;
    void go_back(std::u16string_view savepoint);
    void join(std::uint64_t event, std::uint64_t to);

  private:
    struct writer {
        std::uint64_t event;  // 0 when it is over
        bool is_sure;
    };
    struct part {
        std::u16string savepoint;  // before it; empty where the transaction begins
        bool is_of_event = true;   // the savepoint, and not of the caller
        std::vector<writer> writers = {};
        std::vector<std::shared_ptr<fate>> followed = {};
    };

    std::size_t first_of(std::span<const std::uint64_t> events) const;
    std::size_t place_of(std::u16string_view savepoint) const;
    void add_writer(part& to, writer added) const;
    void release(std::size_t place);
    void tell(fate its, std::size_t first);

    std::shared_ptr<const std::vector<std::uint64_t>> events_;
    std::uint64_t acting_ = 0;
    std::vector<part> all_;
    std::vector<std::uint64_t> losers_;
};

}  // namespace shr::db
