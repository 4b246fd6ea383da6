/*
 * Keeps track of work that may stretch over several events of a session, and tells whether an
 * error has left it unfinished. Each object enters itself in a list attached to the session and
 * leaves it when destroyed. goes_on ties the object to the running event; give_up_outside_work and
 * join_outside_work then find it in the list by that event, and is_half_done reads the resulting
 * mark.
 */
#include "sql/outsidework.h"

#include <vector>

#include "engine/runstate.h"
#include "objmgr/attachments.h"
#include "sql/transactions.h"

namespace sql {

struct outside_works {
    // If the list goes first, the objects that outlive it must not look for it in their
    // destructors.
    ~outside_works() {
        for (outside_work* const each : all) each->session_ = nullptr;
    }
    std::vector<outside_work*> all;
};

outside_work::outside_work(COB_THIS* session)
    : session_(session), ended_by_errors_(session->run->ended_by_errors) {
    session->attached->get<outside_works>().all.push_back(this);
}
outside_work::~outside_work() {
    if (session_) std::erase(session_->attached->get<outside_works>().all, this);
}

// Whoever reports or cleans up behind an error doesn't go on with what that has cut off.
void outside_work::goes_on() {
    if (!session_ || session_->run->system_error || session_->run->is_given_up) return;
    const std::uint64_t running = running_event(session_);
    // Stays set once the work has spanned two events; giving up just one of them then leaves it
    // unmarked, unlike event 0, which marks all.
    has_earlier_ |= event_ && event_ != running && !is_given_up_;
    event_ = running;
    is_given_up_ = false;
}

bool outside_work::is_half_done() const {
    return is_given_up_ || (session_ && is_cut_off(session_, ended_by_errors_));
}

void give_up_outside_work(COB_THIS* session, std::uint64_t event) {
    if (const outside_works* const works = session->attached->find<outside_works>())
        for (outside_work* const each : works->all)
            if (!event || (each->event_ == event && !each->has_earlier_)) each->is_given_up_ = true;
}

void join_outside_work(COB_THIS* session, std::uint64_t event, std::uint64_t to) {
    if (const outside_works* const works = session->attached->find<outside_works>())
        for (outside_work* const each : works->all)
            if (each->event_ == event) each->event_ = to;
}

}  // namespace sql
