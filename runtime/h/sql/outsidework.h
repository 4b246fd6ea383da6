// What others do for the scripts of a session, such as a server that they are connected to. Half of it counts
// as little as in the session's own databases, so whoever ends such a connection asks first. But nobody there
// can part it from what earlier events have had done: while the program goes on, that stays, and the half
// with it.
#pragma once

#include <cstdint>

struct COB_THIS;

namespace sql {

// It may last longer than the session.
class outside_work {
  public:
    explicit outside_work(COB_THIS* session);
    ~outside_work();
    outside_work(const outside_work&) = delete;
    outside_work& operator=(const outside_work&) = delete;

    // The running event has more done.
    void goes_on();
    // Whether an error ends it, or has ended the event that had something done last.
    bool is_half_done() const;

  private:
    friend void give_up_outside_work(COB_THIS* session, std::uint64_t event);
    friend void join_outside_work(COB_THIS* session, std::uint64_t event, std::uint64_t to);

    friend struct outside_works;
    COB_THIS* session_;                    // null when it has ended
    const std::uint32_t ended_by_errors_;  // of the run, when it began
    std::uint64_t event_ = 0;              // the last one
    bool has_earlier_ = false;             // that have ended well
    bool is_given_up_ = false;
};

// For those who end an event or, without one, all work of the session.
void give_up_outside_work(COB_THIS* session, std::uint64_t event = 0);
// What the one has had done counts as the other's.
void join_outside_work(COB_THIS* session, std::uint64_t event, std::uint64_t to);

}  // namespace sql
