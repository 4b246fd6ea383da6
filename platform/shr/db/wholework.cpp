// Work that counts as a whole: a transaction of its own, the beginning of one, or a savepoint in one.
#include "shr/db/cursor.h"

namespace shr::db {

whole_work::~whole_work() {
    (void)take_back();  // if this fails, the server gives the work up itself
}

// Unlike link::run, this lets the link note the statement in the transaction. The link's list of open works
// is empty meanwhile, since it would undo them before a ROLLBACK or RELEASE.
outcome whole_work::run(link& over, std::u16string_view word) const {
    const std::u16string sql = std::u16string(word) + savepoint_;
    std::vector<whole_work*> around = std::exchange(over.works, {});
    outcome done = cursor(over).execute({sql, over.spoken}, {});
    over.works = std::move(around);
    return done;
}

outcome whole_work::begin() {
    link& over = *over_.link_;
    outcome done = over.state();
    if (!done) return done;
    // A transaction may be open that has changed nothing yet, but holds settings, locks and savepoints. It
    // may be that of another connection over the handle, also with autocommit.
    if (over.is_open()) {
        kind_ = kind::within_transaction;
        savepoint_ = over.new_name();
        done = run(over, u"savepoint ");
    } else if (over.autocommit) {
        kind_ = kind::own_transaction;
        done = over.set_autocommit(false);
    } else {
        kind_ = kind::first_in_transaction;
    }
    followed_ = over.followed_count();
    is_first_change_ = !over.has_begun();
    if (done) (link_ = &over)->works.push_back(this);
    return done;
}

// Ends the work that was begun within this one, too.
link* whole_work::close() {
    link* const over = link_;
    while (link_) {
        over->works.back()->link_ = nullptr;
        over->works.pop_back();
    }
    return over;
}

outcome whole_work::keep() {
    link* const over = close();
    if (!over) return failure(u"The transaction has ended before");
    if (kind_ == kind::first_in_transaction) return over->state();
    if (kind_ == kind::within_transaction) return run(*over, u"release savepoint ");
    const outcome done = over->end_transaction(SQL_COMMIT), back = over->set_autocommit(true);
    return done ? back : done;
}

outcome whole_work::take_back() {
    link* const over = close();
    if (!over) return {};
    if (kind_ == kind::within_transaction) {
        over->tell(fate::lost, followed_);
        if (is_first_change_) over->forget_writers();
        const outcome done = run(*over, u"rollback to savepoint ");
        return done ? run(*over, u"release savepoint ") : done;
    }
    const outcome done = over->end_transaction(SQL_ROLLBACK);
    if (kind_ != kind::own_transaction) return done;
    const outcome back = over->set_autocommit(true);
    return done ? back : done;
}

}  // namespace shr::db
