// What calls leave open in the transactions of other sessions. When the caller's event fails, it is taken
// back.
//
// What went well is whole, and others may build on it: it stays when they have done so, or have committed it.
//
// When a call fails, its caller may still catch the error and go on, so its half stays open until his event
// has ended. Another caller doesn't build on it: it goes before his first statement. It stays where that
// would take other work along, or when its caller has gone on with it.
//
// Another program can't take up a half, and nobody does for what was posted: it is taken back at once.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

struct COB_THIS;

namespace sql {

// Whoever lets go of the last one gives a half up, and keeps what is whole.
struct left_work;
using left_works = std::vector<std::shared_ptr<left_work>>;

// By which other sessions know for whom they work: the event that all calls of a chain come from. Never 0.
std::uint64_t calling_event(COB_THIS* session);

// Around what runs for a caller from outside of the session; 0 for one that can't go on with a half.
class served_call {
  public:
    served_call(COB_THIS* session, std::uint64_t caller);
    // What was done well counts as the work of a script that waits below, or goes on with what the caller has
    // left here before.
    ~served_call();
    served_call(const served_call&) = delete;
    served_call& operator=(const served_call&) = delete;

    // Before the caller hears that all is well, and uses what the call has led to. Gives what goes with his
    // event.
    left_works keep();

  private:
    COB_THIS* const session_;
};
// The call fails, and its caller is about to hear of it. Gives what that one decides about.
left_works leave_work(COB_THIS* session);
// What callers have given up here goes before the session does anything else.
void end_given_up(COB_THIS* session);
// The running event has been told of it.
void take_over(COB_THIS* session, left_works left);

// How many events and calls run within each other. What a crash has cut off is given up.
std::size_t event_depth(COB_THIS* session);
void cut_events_off(COB_THIS* session, std::size_t depth);

}  // namespace sql
