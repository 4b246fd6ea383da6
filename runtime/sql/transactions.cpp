// Connecting transaction objects, ending their transactions, and the end of their records.
#include "sql/transactions.h"

#include <cstdio>

#include "databases.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/pendingexception.h"
#include "engine/runstate.h"
#include "gridlets/gridlets.h"
#include "objmgr/backing.h"
#include "objmgr/calls.h"
#include "objmgr/rtdata.h"
#include "objmgr/serverhost.h"
#include "pool.h"
#include "sqlstatus.h"
#include "sysfunc/arguments.h"
#include "systemtypes/base.h"
#include "systemtypes/database.h"
#include "values/arguments.h"
#include "values/convert.h"
#include "win/utf8.h"

using field = system_type::transaction::field;
using shr::db::outcome;

namespace {

using error::null_object;

using sql::databases;
using sql::databases_of;

std::shared_ptr<sql::pool> pool_for(COB_THIS* session) {
    objmgr::session_lock lock(session);
    const databases* owner = databases_of(objmgr::root_of(session));
    return owner ? owner->pool : nullptr;
}

rtdb_transaction* record_of(const COB_THIS* session, const OB_OBJECT* object) {
    if (const databases* all = object ? databases_of(session) : nullptr)
        for (const sql::transaction& each : all->records)
            if (each->object == object) return each.get();
    return nullptr;
}

rtdb_transaction* connected_record_of(const COB_THIS* session, const OB_OBJECT* object) {
    rtdb_transaction* record = record_of(session, object);
    return record && record->connection ? record : nullptr;
}

void rtdb_add_transaction_record(COB_THIS* session, OB_OBJECT* object,
                                 std::shared_ptr<shr::db::connection> connection, bool autocommit,
                                 bool is_borrowed) {
    rtdb_transaction* record = record_of(session, object);
    databases& all = session->attached->get<databases>();
    if (!record) record = all.records.emplace_back(std::make_shared<rtdb_transaction>()).get();
    record->session = session;
    record->object = object;
    record->connection = std::move(connection);
    record->autocommit = autocommit;
    record->is_borrowed = is_borrowed;
    record->errors_before = engine::errors_on_their_way(session);
}

// Returns the error when the object is connected and the caller doesn't want that, or the other way round; 0
// when all is well.
std::uint32_t complaint(COB_THIS* session, const rtdb_transaction* record, bool wants_record) {
    if (bool(record) == wants_record) return 0;
    if (record) return error::already_connected;
    const std::shared_ptr<sql::pool> pool = session->parent ? pool_for(session) : nullptr;
    return pool && pool->is_exhausted() ? error::pool_exhausted : error::not_connected;
}

bool is_set(OB_OBJECT* object, std::uint32_t number) {
    return !object->fields[number].is_null() && object->fields[number].as_int();
}

// Whether the object asks for autocommit. There is none in the transaction of a server, which ends for all
// databases together; the field is switched off then.
bool wants_autocommit(COB_THIS* session, OB_OBJECT* object) {
    if (!is_set(object, field::autocommit)) return false;
    if (!server_host::of(session).is_in_transaction) return true;
    object->fields[field::autocommit].bits = 0;
    return false;
}

void show_autocommit(rtdb_transaction& record, bool is_on) {
    record.autocommit = is_on;
    if (record.object) record.object->fields[field::autocommit].bits = is_on;
}

outcome open_connection(COB_THIS* session, OB_OBJECT* object,
                        std::shared_ptr<shr::db::connection>& connection) {
    const shr::db::settings wanted = sql::settings_of(object);
    if (std::shared_ptr<sql::pool> pool = pool_for(session)) {
        outcome taken = pool->acquire(wanted, connection);
        if (!taken && taken.message.empty())
            taken.message = sql::message_text(session, error::pool_exhausted);
        return taken;
    }
    connection = std::make_shared<shr::db::connection>();
    const value_record& handle = object->fields[field::connection];
    if (!handle.bits || handle.is_null()) return connection->open(wanted);
    void* const its = handle.pointer<void>();
    const std::vector<sql::transaction> all = sql::connected_records(session);
    const auto owner = std::ranges::find_if(
        all, [=](auto& each) { return !each->is_borrowed && each->connection->native_handle(0) == its; });
    return connection->attach(its, wanted.parameters,
                              owner == all.end() ? nullptr : (*owner)->connection.get());
}

// Whether the program has failed: its error also ends the sessions that it has started.
bool has_failed(COB_THIS* session) {
    COB_THIS* const root = objmgr::root_of(session);
    if (root != session && session->run->is_given_up) return true;
    const objmgr::session_lock lock(root);
    const databases* const all = databases_of(root);
    return all && all->have_failed;
}

bool has_error(const COB_THIS* session) { return session->pending_exception || session->run->current_error; }

// Notes which transactions the running event has begun, and returns the event.
std::uint32_t note_begun(const sql::databases& all) {
    for (const sql::transaction& each : all.records)
        if (each->connection && each->connection->has_begun() && !each->connection->begun_by())
            each->connection->begun_by() = all.events.back();
    return all.events.back();
}

template <typename Which>
void take_back(COB_THIS* session, const Which& is_chosen) {
    for (const sql::transaction& each : sql::connected_records(session))
        if (!each->is_borrowed && each->connection->has_begun() && is_chosen(each->connection->begun_by()))
            (void)sql::end(*each, sql::ending::rollback);  // after a failure the server gives the work up
}

// Writes to standard error, since no statement can report the failure to its object.
void tell_lost_work(COB_THIS* session, const outcome& refused) {
    std::fprintf(stderr, "What the program has done in a database is lost: %s\n",
                 win::to_utf8(refused.message).c_str());
    if (session->rtdata && session->rtdata->has_shown_error) *session->rtdata->has_shown_error = true;
}

bool keeps_work(const rtdb_transaction& record, sql::ending why) {
    using enum sql::ending;
    const bool is_usual = record.connection->can().commits_at_disconnect;
    switch (why) {
        case commit: return true;
        case disconnect: return is_usual;
        case left_behind:
            return is_usual && !sql::is_cut_off(record.session, record.errors_before) &&
                   server_host::of(record.session).commits();
        case rollback: break;
    }
    return false;
}

std::int32_t end_and_report(COB_THIS* session, OB_OBJECT* object, sql::ending why) {
    if (!object) return rt_error(session, error::null_object);
    const sql::transaction record = sql::resolve(session, object);
    if (!record) return 1;
    const bool commits = why == sql::ending::commit;
    const char16_t* const statement = commits ? u"COMMIT" : u"ROLLBACK";
    // The client of a component commits the transaction of its host. A script can only roll it back.
    if (commits && server_host::of(session).is_in_transaction) {
        sql::report_to(
            object,
            {outcome::failure, outcome::failure, 0, u"The client of the component ends the transaction"},
            statement);
        return 1;
    }
    if (!commits) sql::give_up_common_transaction(session);
    sql::report(*record, sql::end(*record, why), statement);
    return 1;
}

// Returns the outcome of the transaction's end.
outcome disconnect(rtdb_transaction& record, sql::ending why) {
    outcome ended = sql::end(record, why);
    const std::shared_ptr<shr::db::connection> connection = std::move(record.connection);
    gridlets::connection_ends(record.session, *connection);
    return ended;
}

// In the transaction of a host the connection stays without its object, until that transaction ends.
bool stays_for_host(rtdb_transaction& record, sql::ending why) {
    const bool is_lost =
        why == sql::ending::left_behind && sql::is_cut_off(record.session, record.errors_before);
    if (is_lost || record.is_borrowed || !server_host::of(record.session).is_in_transaction) return false;
    record.cursors.clear();
    record.object = nullptr;
    return true;
}

std::int32_t stop(COB_THIS* session, OB_OBJECT* transaction, sql::ending why) {
    if (!transaction) return rt_error(session, error::null_object);
    rtdb_transaction* const found = rtdb_transaction_resolve(session, transaction, 1);
    if (!found) return 1;
    const sql::transaction record = found->shared_from_this();
    if (stays_for_host(*record, why))
        sql::report_to(transaction, {});
    else
        sql::report(*record, disconnect(*record, why), u"DISCONNECT");
    return 1;
}

OB_OBJECT* current_object(COB_THIS* session) {
    OB_OBJECT* object = nullptr;
    std::uint32_t is_null;
    ot_get_curr_obinst_expr(session, &object, &is_null);
    return object;
}

}  // namespace

std::vector<sql::transaction> sql::connected_records(const COB_THIS* session) {
    std::vector<transaction> found;
    if (const databases* all = databases_of(session))
        std::ranges::copy_if(all->records, std::back_inserter(found),
                             [](auto& each) { return each->connection != nullptr; });
    return found;
}

rtdb_transaction* rtdb_transaction_resolve(COB_THIS* session, OB_OBJECT* transaction, std::uint32_t report) {
    rtdb_transaction* record = connected_record_of(session, transaction);
    if (std::uint32_t message = complaint(session, record, report)) {
        rtdb_set_sqlca(session, transaction, outcome::failure, 0, 0, message, nullptr);
        return record ? connected_record_of(session, transaction) : nullptr;
    }
    return record;
}

rtdb_transaction* rtdb_find_transaction_record(COB_THIS* session, OB_OBJECT* transaction,
                                               std::uint32_t report) {
    rtdb_transaction* record = connected_record_of(session, transaction);
    if (std::uint32_t message = complaint(session, record, report))
        rtdb_set_sqlca_quiet(transaction, outcome::failure, 0, 0, sql::message_text(session, message));
    return record;
}

shr::db::settings sql::settings_of(OB_OBJECT* object) {
    auto text = [&](std::uint32_t number) { return std::u16string(sql::text_field(object, number)); };
    const bool has_first_login = !text(field::logintext1).empty() || !text(field::logintext2).empty();
    return {text(field::connecttext),
            text(field::connecttext1),
            text(field::connecttext2),
            text(field::connecttext3),
            text(has_first_login ? field::logintext1 : field::logintext3),
            text(has_first_login ? field::logintext2 : field::logintext4),
            text(field::databaseparameters)};
}

sql::transaction sql::resolve(COB_THIS* session, OB_OBJECT* object) {
    rtdb_transaction* const record = rtdb_transaction_resolve(session, object, 1);
    return record ? record->shared_from_this() : nullptr;
}

std::int32_t rtdb_start(COB_THIS* session, OB_OBJECT* transaction) {
    if (!sql::is_transaction(transaction)) return rt_error(session, error::null_object);
    if (connected_record_of(session, transaction)) {
        rtdb_transaction_resolve(session, transaction, 0);
        return 1;
    }
    const bool asks_autocommit = is_set(transaction, field::autocommit),
               autocommit = wants_autocommit(session, transaction);
    std::shared_ptr<shr::db::connection> connection;
    outcome opened = open_connection(session, transaction, connection);
    if (opened) opened = connection->set_autocommit(autocommit);
    if (opened) {
        connection->reserve_end(server_host::of(session).is_in_transaction);
        sql::set_text_field(transaction, field::returndata, connection->product());
        rtdb_add_transaction_record(session, transaction, connection, autocommit, false);
        record_of(session, transaction)->had_autocommit = asks_autocommit && !autocommit;
    }
    connection.reset();
    if (!opened) sql::give_up_common_transaction(session);
    sql::report_to(transaction, opened);
    return 1;
}

std::int32_t rtdb_stop(COB_THIS* session, OB_OBJECT* transaction) {
    return stop(session, transaction, sql::ending::disconnect);
}
std::int32_t rtdb_commit(COB_THIS* session, OB_OBJECT* transaction) {
    return end_and_report(session, transaction, sql::ending::commit);
}
std::int32_t rtdb_rollback(COB_THIS* session, OB_OBJECT* transaction) {
    return end_and_report(session, transaction, sql::ending::rollback);
}

void rtdb_set_transaction(COB_THIS* session, OB_OBJECT* transaction, shr::db::connection* connection,
                          std::uint32_t autocommit) {
    if (!sql::is_transaction(transaction)) return;
    if (rtdb_transaction* record = connection ? connected_record_of(session, transaction)
                                              : rtdb_transaction_resolve(session, transaction, 1)) {
        record->cursors.clear();
        if (const auto taken = std::move(record->connection)) gridlets::connection_ends(session, *taken);
    }
    if (connection)
        rtdb_add_transaction_record(session, transaction, {connection, [](auto*) {}}, autocommit != 0, true);
}

void rtdb_reset_autocommit(COB_THIS*, rtdb_transaction* changed, std::uint32_t autocommit) {
    const sql::transaction record = changed->shared_from_this();
    if (record->autocommit == (autocommit != 0)) return;
    record->autocommit = autocommit != 0;
    const outcome ended = autocommit ? sql::end(*record, sql::ending::commit) : outcome{};
    const outcome switched = record->connection->set_autocommit(record->autocommit);
    if (!ended || !switched) sql::report(*record, ended ? switched : ended);
}

namespace backing {

const object_backing& transactions() {
    static constexpr struct : object_backing {
        void assigned(COB_THIS* session, OB_OBJECT* object, std::uint32_t number) const override {
            sql::keep_assigned(object, number);
            if (number == field::databaseparameters) {
                if (rtdb_transaction* record = connected_record_of(session, object))
                    record->connection->set_parameters(sql::text_field(object, number));
            } else if (number == field::autocommit) {
                if (rtdb_transaction* record = rtdb_find_transaction_record(session, object, 1))
                    rtdb_reset_autocommit(session, record, wants_autocommit(session, object));
            }
        }
        // The object's destroy event may have left it connected.
        void ends(COB_THIS* session, OB_OBJECT* object) const override {
            rtdb_transaction* record = record_of(session, object);
            if (!record || (record->connection && stays_for_host(*record, sql::ending::left_behind))) return;
            record->object = nullptr;
            if (record->connection)
                (void)disconnect(*record, sql::ending::left_behind);  // reports lost work itself
            std::erase_if(databases_of(session)->records,
                          [record](auto& each) { return each.get() == record; });
        }
    } of_transactions;
    return of_transactions;
}

}  // namespace backing

shr::db::outcome sql::end(rtdb_transaction& record, ending why) {
    const std::shared_ptr<shr::db::connection> connection = record.connection;
    const bool keeps = keeps_work(record, why), has_begun = connection->has_begun();
    const bool leaves = why == ending::disconnect || why == ending::left_behind;
    if (leaves && connection->is_of_others()) {
        record.cursors.clear();
        return {};
    }
    const bool has_others = leaves && connection->has_others();
    outcome ended = keeps ? connection->commit() : connection->rollback();
    if (leaves && !has_begun) ended = {};  // there was nothing to keep, also when the server has gone
    // The next statements of the others must fail.
    if (has_others && (!keeps || !ended)) connection->lose_work();
    record.cursors.clear();
    if (keeps && !ended && has_begun && why == ending::left_behind) {
        tell_lost_work(record.session, ended);
        databases_of(record.session)->refused = ended;
    }
    return ended;
}

bool sql::is_cut_off(COB_THIS* session, std::uint32_t errors_before) {
    return engine::errors_on_their_way(session) > errors_before || has_failed(session);
}

void sql::end_all(COB_THIS* session, ending why) {
    for (const transaction& each : connected_records(session))
        if (!each->is_borrowed) (void)end(*each, why);  // after a failure the server gives the work up
}

outcome sql::take_refusal(COB_THIS* session) {
    databases* const all = databases_of(session);
    return all ? std::exchange(all->refused, {}) : outcome();
}

outcome sql::settle(COB_THIS* session) {
    const databases* const all = databases_of(session);
    if (!all) return {};
    for (const transaction& each : connected_records(session))
        if (!each->is_borrowed && each->connection->has_begun())
            // When a commit fails, end() keeps the outcome for take_refusal().
            (void)end(*each, all->refused ? ending::left_behind : ending::rollback);
    return take_refusal(session);
}

void sql::give_up_session(COB_THIS* session) {
    if (!session->call_stack_list) return end_all(session, ending::rollback);
    session->run->is_given_up = true;
}

void sql::give_up_run(COB_THIS* session) {
    end_all(session, ending::rollback);
    const objmgr::session_lock lock(session);
    session->attached->get<databases>().have_failed = session->run->is_given_up;
}

void sql::begin_run(COB_THIS* session) {
    const objmgr::session_lock lock(session);
    if (databases* const all = databases_of(session)) all->have_failed = false;
}

sql::waiting_work::waiting_work(COB_THIS* session) : session_(session) {
    databases& all = session->attached->get<databases>();
    note_begun(all);
    depth_ = all.events.size();
    all.events.push_back(++all.last_event);
}
// After an error in scripts that ran meanwhile, their transactions belong to the script that has waited.
sql::waiting_work::~waiting_work() {
    databases& all = session_->attached->get<databases>();
    if (!has_error(session_)) note_begun(all);
    all.events.resize(depth_);
}

void sql::end_event(COB_THIS* session) {
    databases* const all = databases_of(session);
    if (!all) return;
    note_begun(*all);
    all->events.back() = ++all->last_event;
}

void sql::give_up_event(COB_THIS* session) {
    if (server_host::of(session).is_in_transaction) return give_up_common_transaction(session);
    if (const databases* const all = databases_of(session))
        take_back(session, [running = note_begun(*all)](std::uint32_t by) { return by == running; });
}

void sql::halt(COB_THIS* session) {
    // The session that has called this one gets a failure, so nothing of this one's work may stay.
    if (session->parent) return end_all(session, ending::rollback);
    const databases* const all = databases_of(session);
    if (!all) return;
    const std::uint32_t running = note_begun(*all);
    // A halt in "systemerror" ends the program with the error: only the work of that event counts.
    take_back(session, [&](std::uint32_t by) {
        return by != running && (session->run->system_error || std::ranges::count(all->events, by));
    });
}

void sql::served_call::end(bool has_failed) {
    has_failed = has_failed || has_error(session_) || session_->run->is_given_up;
    server_host::record* const host = server_host::nearest<server_host::record>(session_);
    // An inner call: the outermost one tells the host of failures.
    if (host && session_->call_stack_list) return;
    if (host) host->end_call(has_failed);
    if (has_failed && rt_in_server_component(session_) && !host->is_in_transaction)
        end_all(session_, ending::rollback);
    else if (has_failed)
        give_up_event(session_);
}

sql::common_end sql::end_together(std::span<COB_THIS* const> sessions, bool keeps) {
    keeps = keeps &&
            std::ranges::all_of(sessions, [](COB_THIS* each) { return server_host::of(each).commits(); });
    bool is_refused = !keeps, has_committed = false;
    for (COB_THIS* const session : sessions)
        for (const transaction& each : connected_records(session)) {
            if (each->is_borrowed || !each->connection) continue;
            is_refused = is_refused || !end(*each, ending::commit);
            if (is_refused)
                (void)end(*each, ending::rollback);  // after a failure the server gives the work up
            else
                has_committed = true;
        }
    if (!is_refused) return common_end::committed;
    return has_committed ? common_end::in_part : common_end::rolled_back;
}

void sql::give_up_common_transaction(COB_THIS* session) {
    if (server_host::of(session).is_in_transaction) server_host::of_hosted(session).is_aborted = true;
}

void sql::enter_common_transaction(COB_THIS* session) {
    server_host::record& host = server_host::of_hosted(session);
    host.is_in_transaction = true;
    host.is_aborted = false;
    for (const transaction& each : connected_records(session)) {
        if (each->is_borrowed) continue;
        each->connection->reserve_end(true);
        if (!each->autocommit) continue;
        each->had_autocommit = true;
        show_autocommit(*each, false);
        host.is_aborted = !each->connection->set_autocommit(false) || host.is_aborted;
    }
}

void sql::leave_common_transaction(COB_THIS* session) {
    server_host::record& host = server_host::of_hosted(session);
    host.is_in_transaction = host.is_aborted = false;
    host.vote(true, false);
    for (const transaction& each : connected_records(session)) {
        if (!each->is_borrowed) each->connection->reserve_end(false);
        if (!each->object) (void)disconnect(*each, ending::left_behind);  // there is no object to report to
        if (!std::exchange(each->had_autocommit, false) || !each->connection) continue;
        show_autocommit(*each, true);
        (void)each->connection->set_autocommit(true);  // on a broken connection the next statement fails
    }
    if (databases* const all = databases_of(session))
        std::erase_if(all->records, [](auto& each) { return !each->object; });
}

void rtdb_free_all_transactions(COB_THIS* session) {
    databases* const all = databases_of(session);
    if (!all) return;
    for (const sql::transaction& each : sql::connected_records(session))
        if (each->connection) (void)disconnect(*each, sql::ending::left_behind);  // reports lost work itself
    for (const sql::transaction& each : std::exchange(all->records, {})) each->object = nullptr;
    std::shared_ptr<sql::pool> pool;
    {
        objmgr::session_lock lock(session);
        pool = std::exchange(all->pool, nullptr);
    }
    if (!pool) return;
    pool->close();
    all->had_pool = true;
}

OV_EXPORT std::uint32_t rtdb_set_trans_pool(COB_THIS* session, std::uint32_t count) {
    if (count != 3) return sysfunc::give_success(session, false);
    sysfunc::arguments given(session, count);
    const std::int16_t minimum = given.int_number(), maximum = given.int_number(), wait = given.int_number();
    // An application server's first session runs no scripts: the first component that asks makes the pool.
    const bool serves_components =
        session->parent && server_host::of(session).host == server_host::kind::application_server;
    bool is_made = minimum >= 1 && maximum >= minimum && (!session->parent || serves_components) &&
                   sql::connected_records(session).empty();
    if (is_made) {
        auto other = std::make_shared<sql::pool>(minimum, maximum, std::chrono::seconds(wait));
        {
            objmgr::session_lock lock(session);
            databases& all = objmgr::root_of(session)->attached->get<databases>();
            is_made = !all.had_pool;
            if (is_made && !(serves_components && all.pool)) other.swap(all.pool);
        }
        if (other) other->close();
    }
    return sysfunc::give_success(session, is_made);
}

OV_EXPORT std::uint32_t fnDestroyTrans(COB_THIS* session, std::uint32_t) {
    if (OB_OBJECT* object = current_object(session);
        object && rtdb_find_transaction_record(session, object, 1))
        stop(session, object, sql::ending::left_behind);
    ot_no_return_val(session);
    return 1;
}

OV_EXPORT std::uint32_t fnDBHandle(COB_THIS* session, std::uint32_t count) {
    OB_OBJECT* object = current_object(session);
    sysfunc::arguments given(session, count);
    const std::uint16_t kind = given.has_more() ? given.uint_number() : 0;
    if (!object || given.has_null()) return sysfunc::give_null(session, type_longptr);
    const rtdb_transaction* record = rtdb_transaction_resolve(session, object, 1);
    void* const handle = record ? record->connection->native_handle(kind) : nullptr;
    return sysfunc::give_number<type_longptr>(session, reinterpret_cast<std::intptr_t>(handle));
}
