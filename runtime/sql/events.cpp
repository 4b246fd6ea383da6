// Whose work transactions hold, and what of it goes when an event or a call fails.
#include <algorithm>

#include "databases.h"
#include "engine/runstate.h"
#include "gridlets/gridlets.h"
#include "objmgr/calls.h"
#include "objmgr/request.h"
#include "objmgr/serverhost.h"
#include "sql/outsidework.h"

using taken = shr::db::connection::taken;

struct sql::left_work {
    explicit left_work(OB_ILOCAL_SESSION* its_session) : session(its_session) {}
    ~left_work();
    left_work(const left_work&) = delete;
    left_work& operator=(const left_work&) = delete;

    slots::counted<OB_ILOCAL_SESSION> session;  // which does not end before it is decided
    const shared_decision its = std::make_shared<std::atomic<decision>>(decision::open);
};

namespace {

// Others may wait for the rows.
class settling final : public OB_LOCAL_REQUEST {
  public:
    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }
    ob_status execute(COB_THIS* session) override {
        sql::settle_halves(session, nullptr);
        return status::ok;
    }
    std::uint32_t isSynchronous() override { return 0; }
    std::uint32_t keepsBooks() override { return 1; }
};

sql::running_events& events_of(COB_THIS* session) { return *session->attached->get<sql::databases>().events; }

template <typename Act>
void for_each_open(COB_THIS* session, const Act& act) {
    for (const sql::transaction& each : sql::connected_records(session))
        if (!each->is_borrowed && each->connection->has_begun()) act(*each);
}

// What these events have done and opened. Where nothing is open, cursors stay. Gives the transactions in
// which others have lost work, too.
std::vector<sql::transaction> take_back(COB_THIS* session, std::span<const std::uint64_t> events) {
    std::vector<sql::transaction> shared;
    for_each_open(session, [&](rtdb_transaction& each) {
        std::erase_if(each.cursors,
                      [=](auto& open) { return std::ranges::find(events, open->event) != events.end(); });
        const taken went = each.connection->take_back(events);
        if (went == taken::nothing) return;
        gridlets::tell_end(session, gridlets::ended::work, *each.connection);
        if (went == taken::more) shared.push_back(each.shared_from_this());
    });
    return shared;
}

void take_back_or_lose(COB_THIS* session, std::uint64_t event) {
    for (const sql::transaction& each : take_back(session, {&event, 1})) {
        each->cursors.clear();
        each->connection->lose_work();
    }
}

// The most that it would cost in a transaction of the session.
taken cost_of(COB_THIS* session, std::uint64_t event) {
    taken most = taken::nothing;
    for_each_open(session, [&](const rtdb_transaction& each) {
        most = std::max(most, each.connection->would_take_back({&event, 1}));
    });
    return most;
}

bool has_done(const shr::db::connection& in, std::uint64_t event) {
    return in.would_take_back({&event, 1}) != taken::nothing;
}

void join(COB_THIS* session, std::uint64_t event, std::uint64_t to) {
    sql::join_outside_work(session, event, to);
    for_each_open(session, [=](rtdb_transaction& each) {
        each.connection->join_events(event, to);
        for (const auto& open : each.cursors)
            if (open->event == event) open->event = to;
    });
}

// What calls of the event have left in other sessions.
void decide(COB_THIS* session, std::uint64_t event, bool is_kept) {
    for (const auto& each : events_of(session).take_told(event))
        if (is_kept) each->its->store(sql::decision::kept);
}

}  // namespace

sql::left_work::~left_work() {
    if (its->load() == decision::kept) return;
    its->store(decision::given_up);
    const slots::counted<OB_REQUEST> told(slots::make<settling>());
    if (told) (void)session->addRequest(told.get());  // one that has closed gives up what is open
}

// ---- events

std::uint64_t sql::running_events::new_number() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
}

void sql::running_events::enter(level next, std::uint64_t number) {
    levels.push_back(next);
    numbers.push_back(number);
}

void sql::running_events::leave() {
    levels.pop_back();
    numbers.pop_back();
}

sql::left_works sql::running_events::take_told(std::uint64_t event) {
    left_works taken;
    for (auto& [of, left] : told)
        if (of == event) taken.push_back(std::move(left));
    std::erase_if(told, [](const auto& each) { return !each.second; });
    return taken;
}

sql::running_events::half* sql::running_events::half_of(std::uint64_t caller) {
    const auto found = std::ranges::find(halves, caller, &half::caller);
    return found == halves.end() ? nullptr : &*found;
}

sql::waiting_work::waiting_work(COB_THIS* session, meanwhile what)
    : events_(session->attached->get<databases>().events) {
    if (what == meanwhile::others_run)
        events_->enter({session->call_stack_list}, running_events::new_number());
    else
        events_->enter(events_->levels.back(), events_->running());
}
sql::waiting_work::~waiting_work() { events_->leave(); }

std::uint64_t sql::running_event(COB_THIS* session) { return events_of(session).running(); }

void sql::end_event(COB_THIS* session) {
    const databases* const all = databases_of(session);
    if (!all) return;
    if (!all->events->told.empty()) decide(session, all->events->running(), true);
    all->events->numbers.back() = running_events::new_number();
}

void sql::note_caught(COB_THIS* session, std::uint32_t connects) {
    for (const transaction& each : connected_records(session))
        if (each->connect > connects) each->is_abandoned = true;
}

void sql::give_up_event(COB_THIS* session) {
    const std::uint64_t running = running_event(session);
    decide(session, running, false);
    give_up_outside_work(session, running);
    if (server_host::of(session).is_in_transaction) return give_up_common_transaction(session);
    for_each_open(session, [=](const rtdb_transaction& each) {
        if (has_done(*each.connection, running)) settle_halves(session, each.connection.get());
    });
    take_back_or_lose(session, running);
    end_event(session);
}

void sql::halt(COB_THIS* session) {
    // Whoever has called another session hears of a failure.
    if (session->parent) return end_all(session, ending::error);
    const databases* const all = databases_of(session);
    if (!all) return;
    const std::vector<std::uint64_t> waiting(all->events->numbers.begin(), all->events->numbers.end() - 1);
    for (const std::uint64_t each : waiting) decide(session, each, false);
    if (!take_back(session, waiting).empty())
        tell_lost_work(session,
                       {.message = u"a script that was waiting in the same transaction has been cut off"});
}

// ---- calls

std::uint64_t sql::calling_event(COB_THIS* session) {
    const running_events& events = events_of(session);
    return events.levels.back().caller ? events.levels.back().caller : events.running();
}

// What a script here has led to counts as its own. Another program may have called by itself.
sql::served_call::served_call(COB_THIS* session, std::uint64_t caller) : session_(session) {
    running_events& events = events_of(session);
    const void* const waits_at = events.levels.back().waits_at;
    const bool has_waiting = session->call_stack_list != waits_at;
    events.enter({waits_at, caller, has_waiting && !caller},
                 has_waiting && caller ? events.running() : running_events::new_number());
}

sql::served_call::~served_call() {
    running_events& events = events_of(session_);
    const running_events::level ended = events.levels.back();
    const std::uint64_t own = events.running(), outer = events.numbers.end()[-2];
    if (own != outer) {
        keep();
        running_events::half* const earlier = events.half_of(ended.caller);
        if (ended.is_called_back) {
            join(session_, own, outer);
        } else if (earlier && cost_of(session_, own) != taken::nothing) {
            join(session_, own, earlier->event);
            earlier->goes_on = true;
        }
    }
    events.leave();
}

void sql::served_call::keep() {
    const std::vector<std::uint64_t>& numbers = events_of(session_).numbers;
    if (numbers.back() != numbers.end()[-2]) decide(session_, numbers.back(), true);
}

sql::left_works sql::leave_work(COB_THIS* session) {
    running_events& events = events_of(session);
    const running_events::level ended = events.levels.back();
    // A script that waits below is going to hear of it.
    if (session->call_stack_list != ended.waits_at) return {};
    const std::uint64_t own = events.running();
    left_works left = events.take_told(own);
    if (!ended.caller || cost_of(session, own) == taken::nothing) return left;
    if (const running_events::half* const earlier = events.half_of(ended.caller)) {
        join(session, own, earlier->event);
    } else {
        left.push_back(std::make_shared<left_work>(session->local_session));
        events.halves.push_back({own, ended.caller, left.back()->its});
        events.numbers.insert(events.numbers.begin(), own);
    }
    events.numbers.back() = running_events::new_number();
    return left;
}

void sql::take_over(COB_THIS* session, left_works left) {
    // Without a script nobody goes on.
    if (session->nesting_depth == 0) return;
    running_events& events = events_of(session);
    // An event that lasts may hear of many.
    std::erase_if(events.told, [](const auto& each) { return each.second->its->load() == decision::kept; });
    for (auto& each : left) events.told.emplace_back(events.running(), std::move(each));
}

std::size_t sql::event_depth(COB_THIS* session) { return events_of(session).levels.size(); }

// Their work goes with the next statement: the driver may be what has crashed.
void sql::cut_events_off(COB_THIS* session, std::size_t depth) {
    running_events& events = events_of(session);
    while (events.levels.size() > depth) {
        const std::uint64_t own = events.running();
        events.leave();
        if (own == events.running()) continue;
        decide(session, own, false);
        events.halves.push_back({own, own, std::make_shared<std::atomic<decision>>(decision::given_up)});
        events.numbers.insert(events.numbers.begin(), own);
    }
}

void sql::settle_halves(COB_THIS* session, const shr::db::connection* used, bool commits) {
    const databases* const all = databases_of(session);
    if (!all || all->events->halves.empty()) return;
    running_events& events = *all->events;
    const std::uint64_t caller = calling_event(session);
    const auto stays = [=](const running_events::half& each) {
        const taken cost = cost_of(session, each.event);
        return each.its->load() == decision::open && cost != taken::nothing &&
               (!used || each.goes_on || each.caller == caller || !has_done(*used, each.event) ||
                (cost == taken::more && !commits));
    };
    // The latest first. Each is forgotten before it goes, which may run scripts.
    for (std::size_t i = events.halves.size(); i-- > 0;) {
        if (i >= events.halves.size() || stays(events.halves[i])) continue;
        const running_events::half one = events.halves[i];
        events.halves.erase(events.halves.begin() + static_cast<std::ptrdiff_t>(i));
        if (one.its->exchange(decision::kept) != decision::kept) take_back_or_lose(session, one.event);
        std::erase(events.numbers, one.event);
    }
}

void sql::give_up_halves(COB_THIS* session) {
    for (const running_events::half& each : events_of(session).halves)
        if (each.its->load() == decision::open) each.its->store(decision::given_up);
    settle_halves(session, nullptr);
}

void sql::end_call(COB_THIS* session, bool has_failed) {
    has_failed = has_failed || has_error(session) || session->run->is_given_up;
    session->run->has_broken_off = false;
    const bool is_called_back = events_of(session).levels.back().is_called_back;
    server_host::record* const host = server_host::nearest<server_host::record>(session);
    if (host && !is_called_back) host->end_call(has_failed);
    if (!has_failed) return;
    if (is_called_back || !rt_in_server_component(session))
        give_up_event(session);
    else if (!host->is_in_transaction)
        end_all(session, ending::error);
}
