// What a session keeps of its databases, and whose work its transactions hold.
#pragma once

#include <atomic>
#include <future>

#include "objmgr/attachments.h"
#include "objmgr/session.h"
#include "sql/leftwork.h"
#include "sql/transactions.h"

namespace sql {

class pool;
// About what a call has left open.
enum class decision : std::uint8_t {
    open,      // it has failed, and others don't build on its half
    whole,     // it went well, or whoever has caught its error did
    kept,      // or there is nothing left to decide
    given_up,  // goes, even if others lose their work
    withdrawn  // was whole: goes, unless others have worked since
};
using shared_decision = std::shared_ptr<std::atomic<decision>>;

struct running_events {
    // Those whose work may still have to go, then those that wait, and the running one. An event stands there
    // twice while it waits for its own calls.
    std::vector<std::uint64_t> numbers{new_number()};

    struct level {
        const void* waits_at = nullptr;  // the routine of the innermost that waits for others
        std::uint64_t caller = 0;        // for whom the running event works; 0: for itself
        bool is_called_back = false;     // by another program, while a script waits for it
        bool has_worked = false;         // or somebody within it: statements have been run
    };
    std::vector<level> levels{{}};

    // Calls about whose work their callers still decide, the latest last.
    struct left {
        std::uint64_t event, caller;
        shared_decision its;
        bool goes_on = false;
        std::promise<void> end = {};  // kept or broken: it is forgotten here
    };
    std::vector<left> lefts;
    // Those of other sessions, by the event here that has been told.
    std::vector<std::pair<std::uint64_t, std::shared_ptr<left_work>>> told;

    static std::uint64_t new_number();  // that no session of the process has had
    std::uint64_t running() const { return numbers.back(); }
    void enter(level next, std::uint64_t number);
    void leave();
    void forget(std::uint64_t number);
    left* latest_of(std::uint64_t caller);  // null for none
    left_works take_told(std::uint64_t event);
    void give_up_told();
};

struct databases {
    // In the order of their connects. The record of an object stays while the object lives, so that a
    // statement whose event has disconnected it, and even connected it again, still knows whom to tell.
    std::vector<transaction> records;
    std::shared_ptr<sql::pool> pool;  // other sessions read it under the session's lock
    bool had_pool = false;            // and makes no other
    bool is_given_up = false;         // by its run or its client; other sessions read it as well
    shr::db::outcome refused;         // see take_refusal
    std::shared_ptr<running_events> events = std::make_shared<running_events>();
};

inline databases* databases_of(const COB_THIS* session) { return session->attached->find<databases>(); }
// A copy, which scripts can't change.
std::vector<transaction> connected_records(const COB_THIS* session);
bool has_error(const COB_THIS* session);
// A statement would have told it to its object.
void tell_lost_work(COB_THIS* session, const shr::db::outcome& refused);
// Takes back what has been given up. Before another caller uses a connection, what failed calls have left
// there goes as well, if nothing else has to go with it; before he commits, in any case.
void settle_left(COB_THIS* session, const shr::db::connection* used, bool commits = false);
// The session ends, and nobody can go on with them.
void give_up_halves(COB_THIS* session);
// When the program ends, events of other sessions may still run, and fail. Before it saves what it has done
// for them, a session waits for their end.
void await_decisions(COB_THIS* session);

}  // namespace sql
