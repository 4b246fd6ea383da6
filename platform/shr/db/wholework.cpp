// Work that counts as a whole: a transaction of its own, the beginning of one, or a savepoint in one.
#include "shr/db/cursor.h"

namespace shr::db {

whole_work::~whole_work() {
    (void)take_back();  // what fails is given up by the server
}

// Not by link::run, which tells the transaction nothing. The work around it goes on, and nobody takes back
// what lies before the savepoint.
outcome whole_work::run(link& over, const std::u16string& sql) {
    std::vector<whole_work*> around = std::exchange(over.works, {});
    std::function<void()> before_statement = std::exchange(over.before_statement, {});
    outcome done = cursor(over).execute({sql, over.spoken}, {});
    over.works = std::move(around);
    over.before_statement = std::move(before_statement);
    return done;
}

outcome whole_work::begin() {
    link& over = *over_.link_;
    if (outcome usable = over.state(); !usable) return usable;
    (void)over.settle();  // which the first statement tells
    return begin(over);
}

outcome whole_work::begin(link& over) {
    outcome done;
    savepoint_.clear();
    enclosing_.clear();
    // That of another connection over the handle may be open, also with autocommit.
    if (over.has_begun()) {
        kind_ = kind::within_transaction;
        savepoint_ = over.new_name();
        done = run(over, u"savepoint " + savepoint_);
    } else if (over.autocommit) {
        kind_ = kind::own_transaction;
        done = over.set_autocommit(false);
    } else {
        kind_ = kind::first_in_transaction;
    }
    if (!done) return done;
    (link_ = &over)->works.push_back(this);
    event_ = over.parts.running_event();
    over.parts.note(effect::possible);
    return done;
}

// It may have read what it counts on, or hold locks.
bool whole_work::can_begin_again(std::span<const std::uint64_t> without) const {
    return kind_ == kind::within_transaction && !has_run_ && !others_have_written_ &&
           std::ranges::find(without, event_) == without.end();
}

// For its own event, which waits. If that fails it stays closed.
void whole_work::begin_again() {
    link& over = *std::exchange(link_, nullptr);
    over.parts.act_for(event_);
    (void)begin(over);
    over.parts.act_for(0);
}

// Else somebody could go back into the middle of it when it is over. Without a savepoint of its own it gets
// one when it is needed.
outcome whole_work::enclose_savepoint() {
    if (kind_ != kind::first_in_transaction || link_->parts.has_savepoint(enclosing_)) return {};
    enclosing_ = link_->new_name();
    return run(*link_, u"savepoint " + enclosing_);
}

// What was begun within it is over, too.
link* whole_work::close() {
    link* const over = link_;
    while (link_) {
        over->works.back()->link_ = nullptr;
        over->works.pop_back();
    }
    if (over && !over->has_begun()) over->parts.clear();
    return over;
}

outcome whole_work::keep() {
    link* const over = close();
    if (!over) return failure(u"The transaction has ended before");
    if (!over->works.empty() && (has_written_ || others_have_written_)) over->works.back()->note_writer();
    if (kind_ != kind::own_transaction) {
        const bool is_first = kind_ == kind::first_in_transaction;
        if (is_first && !over->parts.has_savepoint(enclosing_)) return over->state();
        const outcome kept = run(*over, u"release " + (is_first ? enclosing_ : savepoint_));
        return kept ? over->settle() : kept;
    }
    const outcome done = over->end_transaction(SQL_COMMIT), back = over->set_autocommit(true);
    return done ? back : done;
}

outcome whole_work::take_back() {
    link* const over = close();
    return over ? roll_back(*over, over->parts.has_others(event_, savepoint_)) : outcome{};
}

outcome whole_work::roll_back(link& over, bool loses_others) {
    if (kind_ == kind::within_transaction && !loses_others) {
        over.parts.go_back(savepoint_);
        const outcome done = run(over, u"rollback to " + savepoint_);
        return done ? run(over, u"release " + savepoint_) : done;
    }
    if (loses_others && !over.works.empty()) over.works.front()->close();
    const outcome done = over.end_transaction(SQL_ROLLBACK);
    if (kind_ != kind::within_transaction) over.parts.forget_loser(event_);  // whom keep() tells
    if (kind_ != kind::own_transaction) {
        if (loses_others) over.lose_work();
        return done;
    }
    if (loses_others) over.lose_work_once();
    const outcome back = over.set_autocommit(true);
    return done ? back : done;
}

// A commit keeps what scripts have written, as long as nothing unfinished lies before it.
outcome link::break_works_off(bool commits) {
    if (works.empty()) return {};
    whole_work& outermost = *works.front();
    const auto has_any = [this](bool whole_work::*what) {
        return std::ranges::any_of(works, std::mem_fn(what));
    };
    if (!commits || !has_any(&whole_work::others_have_written_)) return outermost.take_back();
    const bool is_all_theirs = !has_any(&whole_work::has_written_);
    if (is_all_theirs && outermost.kind_ != whole_work::kind::own_transaction) return outermost.keep();
    outermost.close();
    return outermost.roll_back(*this, true);
}

}  // namespace shr::db
