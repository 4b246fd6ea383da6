#include "shr/db/link.h"

#include <clocale>
#include <filesystem>

#include "shr/db/cursor.h"
#include "shr/db/values.h"
#include "shr/textview.h"
#include "win/path.h"
#include "win/sqlite.h"
#include "win/utf8.h"

namespace shr::db {

namespace {

constexpr char16_t lost_work[] =
    u"The whole transaction has been rolled back, since a part of it had failed or was not finished";

constexpr char16_t ended_by_host[] = u"A statement can't end this transaction";

thread_local sqlite3** connecting = nullptr;  // where to put the SQLite connection that a driver is opening

// SQLite calls this for each new connection of the process. Where a driver opens one for this layer,
// statements can't load extensions of SQLite, which run code from outside; the connection's parameter LoadExt
// still can. Other connections stay as they are.
int refuse_extensions(sqlite3* opened, const char**, const void*) {
    constexpr int any_count = -1;
    const auto refuse = [](sqlite3_context* call, int, sqlite3_value**) {
        win::sqlite().result_error(call, "Statements load no extensions", -1);
    };
    if (!connecting) return SQLITE_OK;
    *connecting = opened;
    return win::sqlite().create_function(opened, "load_extension", any_count, SQLITE_UTF8, nullptr, refuse,
                                         nullptr, nullptr);
}

SQLRETURN connect_by_driver(SQLHDBC handle, const connect_text& made) {
    // A server may accept the connection and then never answer. A driver may ignore the timeout.
    constexpr std::uintptr_t seconds_to_connect = 60;
    if (made.expected == dialect::sqlite)
        return odbc().SQLDriverConnect(handle, nullptr, odbc_text(win::to_utf8(made.text).c_str()), SQL_NTS,
                                       nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT);
    odbc().SQLSetConnectAttr(handle, SQL_ATTR_LOGIN_TIMEOUT, odbc_number(seconds_to_connect), 0);
    return odbc().SQLDriverConnectW(handle, nullptr, odbc_text(made.text.c_str()), SQL_NTS, nullptr, 0,
                                    nullptr, SQL_DRIVER_NOPROMPT);
}

SQLRETURN connect(SQLHDBC handle, const connect_text& made, sqlite3*& library) {
    static const int told = win::sqlite().auto_extension(reinterpret_cast<void (*)()>(refuse_extensions));
    if (told != SQLITE_OK) return SQL_ERROR;
    const std::string letters = std::setlocale(LC_CTYPE, nullptr);
    connecting = &library;
    const SQLRETURN result = connect_by_driver(handle, made);
    connecting = nullptr;
    // PostgreSQL's driver sets the environment's locale for the whole process.
    if (letters != std::setlocale(LC_CTYPE, nullptr)) std::setlocale(LC_CTYPE, letters.c_str());
    return result;
}

// Adds that the folder is missing, since SQLite's driver only says that it has failed.
void add_reason(std::u16string& message, const connect_text& made) {
    const std::filesystem::path folder = std::filesystem::path(win::native_path(made.file)).parent_path();
    std::error_code failed;
    if (!folder.empty() && !std::filesystem::is_directory(folder, failed))
        message += u": there is no folder " + win::from_utf8(folder.string());
}

bool has_feature(SQLHDBC handle, SQLUSMALLINT question, SQLUINTEGER bit) {
    SQLUINTEGER bits = 0;
    odbc().SQLGetInfo(handle, question, &bits, sizeof bits, nullptr);
    return bits & bit;
}

std::u16string information(SQLHDBC handle, SQLUSMALLINT question) {
    char answer[256] = {};
    odbc().SQLGetInfo(handle, question, answer, sizeof answer - 1, nullptr);
    return win::from_utf8(answer);
}

SQLUINTEGER attribute_of(SQLHDBC handle, SQLINTEGER attribute) {
    SQLULEN answer = 0;
    odbc().SQLGetConnectAttr(handle, attribute, &answer, 0, nullptr);
    return static_cast<SQLUINTEGER>(answer);
}

// Returns whether a text that ends the transaction has kept its work.
fate end_in(const sql_text& text) {
    return text.has_statement({"rollback", "abort"}) ? fate::lost : fate::committed;
}

}  // namespace

link::~link() {
    cut_statements_off();
    std::erase_if(works, [this](whole_work* each) {
        const bool is_own = each->link_ == this;
        if (is_own) each->link_ = nullptr;
        return is_own;
    });
    const bool leaves = is_of_others();
    std::erase(transaction_->writers, this);
    if (!handle) return;
    // If a rollback fails, the server gives the work up itself.
    if (is_attached_) {
        if (autocommit_found_ && !leaves) {
            (void)finish(SQL_ROLLBACK);
            forget_transaction();
        }
        (void)set_autocommit(autocommit_found_);
        return;
    }
    (void)finish(SQL_ROLLBACK);
    forget_transaction();
    odbc().SQLDisconnect(handle);
    odbc().SQLFreeHandle(SQL_HANDLE_DBC, handle);
}

outcome link::open(const settings& wanted) {
    if (!odbc().environment) return odbc_failure();
    connect_text made;
    if (outcome built = make_connect_text(wanted, made); !built) return built;
    SQLHDBC opened = nullptr;
    if (!SQL_SUCCEEDED(odbc().SQLAllocHandle(SQL_HANDLE_DBC, odbc().environment, &opened)))
        return failure(diagnostics(spoken, SQL_HANDLE_ENV, odbc().environment));
    if (!SQL_SUCCEEDED(connect(opened, made, library))) {
        outcome refused = failure(diagnostics(made.expected, SQL_HANDLE_DBC, opened));
        if (made.expected == dialect::sqlite) add_reason(refused.message, made);
        hide_login(refused.message, wanted);
        odbc().SQLFreeHandle(SQL_HANDLE_DBC, opened);
        return refused;
    }
    handle = opened;
    transaction_->port = wanted.port;
    learn(options_in(wanted.parameters));
    if (outcome readable = read_sqlite_file(); !readable) {
        odbc().SQLDisconnect(handle);
        odbc().SQLFreeHandle(SQL_HANDLE_DBC, std::exchange(handle, nullptr));
        readable.message += u": " + made.file;
        return readable;
    }
    // By default SQLite keeps only 2 MB of a file in memory, so a larger table would be read anew each time
    // that its rows are changed.
    if (spoken == dialect::sqlite) (void)run(u"pragma cache_size = -8192");  // on failure it is only slower
    return {};
}

// SQLite opens any file. Only damage counts here: a file that another connection has locked may be good.
outcome link::read_sqlite_file() {
    constexpr std::int32_t is_damaged = 11, is_no_database = 26;
    outcome read = spoken == dialect::sqlite ? run(u"select 1 from sqlite_master limit 1") : outcome{};
    return read.dbms_code == is_damaged || read.dbms_code == is_no_database ? read : outcome{};
}

outcome link::attach(SQLHDBC given, std::u16string_view parameters) {
    if (!odbc().environment) return odbc_failure();
    // The driver manager knows its handles, and refuses any other number.
    if (information(given, SQL_DBMS_NAME).empty()) return failure(u"That is no open ODBC connection");
    handle = given;
    is_attached_ = true;
    autocommit = autocommit_found_ = attribute_of(handle, SQL_ATTR_AUTOCOMMIT) != SQL_AUTOCOMMIT_OFF;
    learn(options_in(parameters));
    return {};
}

std::shared_ptr<open_transaction> link::shared_transaction(std::u16string_view parameters) const {
    return keeps_transactions() && !options_in(parameters).is_standard ? transaction_
                                                                       : std::make_shared<open_transaction>();
}

std::u16string link::database_name() const {
    const std::u16string name = information(handle, SQL_DATABASE_NAME);
    const bool has_place = !name.empty() && name.find(u":memory:") == name.npos;
    return information(handle, SQL_DATA_SOURCE_NAME) + u" " + information(handle, SQL_SERVER_NAME) + u" " +
           transaction_->port + u" " + name +
           (has_place ? u"" : win::from_utf8(std::to_string(reinterpret_cast<std::uintptr_t>(handle))));
}

bool link::has_written() const { return std::ranges::count(transaction_->writers, this); }
bool link::has_others() const {
    return std::ranges::any_of(transaction_->writers, [this](const link* each) { return each != this; });
}

void link::learn(const options& given) {
    product = information(handle, SQL_DBMS_NAME);
    spoken = given.is_standard ? dialect::standard : dialect_named(product);
    if (spoken == dialect::standard) {
        can.scrolls = has_feature(handle, SQL_SCROLL_OPTIONS, SQL_SO_STATIC);
        can.current_of = has_feature(handle, SQL_POSITIONED_STATEMENTS, SQL_PS_POSITIONED_UPDATE);
        can.procedures = information(handle, SQL_PROCEDURES) == u"Y";
    } else {
        can.scrolls = can.undoes_statements = true;
        can.current_of = can.procedures = can.array_arguments = spoken == dialect::postgresql;
    }
    take_options(given);
}

void link::take_options(const options& given) {
    // Values can only be written as literals where it is known how the database reads them.
    can.binds_parameters = !given.disables_binding || spoken == dialect::standard;
    can.commits_at_disconnect = given.commits_at_disconnect;
}

outcome link::state() const {
    if (!handle) return failure(u"The connection is closed");
    if (is_lost_) return failure(u"The connection to the database has been lost");
    return {};
}

outcome link::set_autocommit(bool on) {
    if (outcome usable = state(); !usable || on == autocommit) return usable;
    if (!keeps_transactions() &&
        !SQL_SUCCEEDED(odbc().SQLSetConnectAttr(handle, SQL_ATTR_AUTOCOMMIT,
                                                odbc_number(on ? SQL_AUTOCOMMIT_ON : SQL_AUTOCOMMIT_OFF), 0)))
        return failure_of(SQL_HANDLE_DBC, handle);
    autocommit = on;
    return {};
}

void link::drop_results() {
    for (cursor* each : cursors) each->drop_results();
}

outcome link::end_transaction(SQLSMALLINT how) {
    // A driver that has lost its server believes that nothing is open, and would call any commit a success.
    outcome ended = state();
    if (ended) ended = has_lost_work_ && how == SQL_COMMIT ? failure(lost_work) : finish(how);
    // A server takes back the open work of a connection that it has lost.
    if (is_lost_ && how == SQL_ROLLBACK) ended = {};
    if (!ended && state()) (void)finish(SQL_ROLLBACK);
    forget_transaction(ended && how == SQL_COMMIT ? fate::committed : fate::lost);
    has_lost_work_ = false;
    return ended;
}

outcome link::finish(SQLSMALLINT how) {
    if (!keeps_transactions())
        return autocommit || SQL_SUCCEEDED(odbc().SQLEndTran(SQL_HANDLE_DBC, handle, how))
                   ? outcome{}
                   : failure_of(SQL_HANDLE_DBC, handle);
    if (!has_begun_) return {};
    if (how == SQL_ROLLBACK) return run(u"rollback");
    // PostgreSQL rolls back at the commit of a failed transaction, without an error. The select gives one.
    return run(spoken == dialect::postgresql ? u"select; commit" : u"commit");
}

void link::cut_statements_off() {
    for (cursor* each : std::exchange(cursors, {})) each->cut_off();
}

outcome link::break_works_off(bool commits) {
    if (works.empty()) return {};
    const bool loses_others = commits && works.front()->others_have_written_;
    const outcome done = works.front()->take_back();
    if (!done || !loses_others) return done;
    (void)end_transaction(SQL_ROLLBACK);  // if this fails, the server gives the work up itself
    return failure(lost_work);
}

outcome link::before(const sql_text& text, bool has_run) {
    if (is_ended_by_host && text.behind_transaction()) return failure(ended_by_host);
    // A statement that ends the transaction, in whatever words, first undoes the layer's open work. So does
    // one that gives up a savepoint, which may be older than this work.
    if (!works.empty() && (text.behind_transaction() || text.has_statement({"rollback", "release"})))
        if (outcome ready = break_works_off(text.has_statement({"commit", "end"})); !ready) return ready;
    if (has_lost_work_ && !(text.begins_with({"rollback"}) && text.tokens().size() <= 2))
        return failure(lost_work);
    has_lost_work_ = false;
    return keeps_transactions() && is_in_transaction() ? begin_statement(text, has_run) : outcome{};
}

outcome link::begin_statement(const sql_text& text, bool has_run) {
    if (spoken == dialect::postgresql) return renew_savepoint(text, has_run);
    if (has_begun_ || text.begins_with({"select", "pragma", "vacuum", "attach", "detach", "begin"}))
        return {};
    (void)run(u"begin");  // fails when the handle's owner has begun a transaction, which serves as well
    has_begun_ = true;
    return {};
}

// Each savepoint has a new name, since an older one stays when the caller has set a savepoint after it.
outcome link::renew_savepoint(const sql_text& text, bool has_run) {
    // When a whole_work writes one row after the other, a refused row undoes them all. So they need no
    // savepoint each, which would take as long as the row. What scripts run meanwhile undoes itself alone.
    if (has_run && !works.empty() && !works.back()->others_run_ && !text.only_reads()) return {};
    std::u16string sql = std::exchange(has_begun_, true) ? u"" : u"begin;";
    if (!savepoint_.empty()) sql += u"release " + std::exchange(savepoint_, {}) + u';';
    const bool needs_top_level =
        text.begins_with({"set"}) && text.tokens().size() > 1 && text.tokens()[1].is("transaction");
    if (!needs_top_level) sql += u"savepoint " + (savepoint_ = new_name());
    outcome ready = run(sql);
    if (!ready) give_up_transaction();
    return ready;
}

void link::after(const sql_text& text, const outcome& ran) {
    if (ran && is_in_transaction() && !text.only_reads()) {
        if (transaction_->writers.empty()) begun_by() = 0;
        if (!has_written()) transaction_->writers.push_back(this);
        if (!works.empty()) works.front()->others_have_written_ |= works.front()->others_run_;
    }
    if (!keeps_transactions()) {
        if (ran && text.behind_transaction()) forget_transaction(end_in(text));
        return;
    }
    const bool may_begin_or_end = text.has_statement(
        {"begin", "start", "savepoint", "release", "commit", "end", "rollback", "abort", "prepare"});
    if (!may_begin_or_end && (ran || !has_begun_)) return;
    // SQL can ask SQLite for an open transaction only by BEGIN, which fails then. If none is open, BEGIN
    // makes an empty one, which give_up_transaction() ends again.
    if (spoken == dialect::sqlite)
        has_begun_ = !run(u"begin");
    else if (ran)
        has_begun_ = bool(run(u"savepoint " + (savepoint_ = new_name())));
    else
        has_begun_ = !savepoint_.empty() && run(u"rollback to " + savepoint_);
    if (has_begun_) return;
    if (ran) forget_transaction(end_in(text));
    give_up_transaction();
}

void link::tell(fate its, std::size_t behind) {
    std::vector<std::shared_ptr<fate>>& all = transaction_->followed;
    for (std::size_t i = behind; i < all.size(); ++i) *all[i] = its;
    all.resize(std::min(all.size(), behind));
}

void link::give_up_transaction() {
    (void)run(u"rollback");  // no need to report a failure: the statement before has failed already
    has_lost_work_ = has_begun();
    forget_transaction();
}

void link::forget_transaction(fate its) {
    savepoint_.clear();
    transaction_->writers.clear();
    tell(its);
    has_begun_ = false;
}

std::u16string link::new_name() { return u"orvant_" + digits(++names_); }

outcome link::run(std::u16string_view sql) {
    const std::size_t notice_count = notices.size();
    outcome ran = result(*this).execute(sql_text(sql, spoken), {});
    notices.resize(notice_count);
    return ran;
}

outcome link::failure_of(SQLSMALLINT handle_type, SQLHANDLE failed) {
    const std::vector<diagnostic> reasons = diagnostics(spoken, handle_type, failed);
    // With a state of 57P0x PostgreSQL says that it shuts down or has crashed.
    is_lost_ |= !reasons.empty() && (reasons[0].state == "08S01" || reasons[0].state.starts_with("57P0"));
    is_lost_ |= spoken != dialect::sqlite && attribute_of(handle, SQL_ATTR_CONNECTION_DEAD) == SQL_CD_TRUE;
    outcome made = failure(reasons);
    if (is_lost_) made.dbms_code = state().dbms_code;  // by which scripts know that they have to reconnect
    return made;
}

connection::connection() : link_(std::make_unique<link>()) {}
connection::~connection() = default;

outcome connection::open(const settings& wanted) { return (link_ = std::make_unique<link>())->open(wanted); }
outcome connection::attach(void* handle, std::u16string_view parameters, const connection* owner) {
    link_ = owner ? std::make_unique<link>(owner->link_->shared_transaction(parameters))
                  : std::make_unique<link>();
    return link_->attach(handle, parameters);
}
void connection::set_parameters(std::u16string_view parameters) {
    link_->take_options(options_in(parameters));
}

const capabilities& connection::can() const { return link_->can; }
const std::u16string& connection::product() const { return link_->product; }
std::u16string connection::database_name() const { return link_->database_name(); }
void* connection::native_handle(std::uint32_t kind) const {
    return kind == 0 ? link_->handle : kind == 1 ? odbc().environment : nullptr;
}

outcome connection::set_autocommit(bool on) {
    // While a whole_work with its own transaction lasts, autocommit is only off for its sake.
    if (whole_work* const outermost = link_->works.empty() ? nullptr : link_->works.front();
        outermost && outermost->link_ == link_.get() &&
        outermost->kind_ == whole_work::kind::own_transaction) {
        if (!on) outermost->kind_ = whole_work::kind::first_in_transaction;
        return link_->state();
    }
    return link_->set_autocommit(on);
}
void connection::reserve_end(bool is_reserved) { link_->is_ended_by_host = is_reserved; }
outcome connection::commit() {
    const outcome ready = link_->break_works_off(true);
    link_->drop_results();
    const outcome ended = link_->end_transaction(ready ? SQL_COMMIT : SQL_ROLLBACK);
    return ready ? ended : ready;
}
outcome connection::rollback() {
    (void)link_->break_works_off(false);  // the rest is rolled back below
    link_->drop_results();
    return link_->end_transaction(SQL_ROLLBACK);
}
bool connection::has_begun() const { return link_->has_begun(); }
std::uint32_t& connection::begun_by() { return link_->begun_by(); }
bool connection::only_reads(std::u16string_view sql) const {
    return sql_text(sql, link_->spoken).only_reads();
}
bool connection::has_others() const { return link_->has_others(); }
bool connection::is_of_others() const { return link_->is_of_others(); }

void connection::lose_work() {
    (void)rollback();  // if this fails, the server gives the work up itself
    link_->lose_work();
}
std::shared_ptr<const fate> connection::follow_work() {
    return link_->has_begun() ? link_->follow() : nullptr;
}

outcome connection::reset() {
    link_->cut_statements_off();
    reserve_end(false);
    outcome done = rollback();
    if (done) done = set_autocommit(true);
    if (done && link_->spoken == dialect::postgresql) done = link_->run(u"select 1");
    link_->notices.clear();
    return done;
}

bool connection::has_notices() const { return !link_->notices.empty(); }
std::vector<std::u16string> connection::take_notices() { return std::exchange(link_->notices, {}); }

void connection::append_literal(std::u16string& sql, const value& given) const {
    db::append_literal(sql, given, link_->spoken);
}

std::vector<std::uint32_t> connection::find_markers(std::u16string_view sql) const {
    const sql_text text(sql, link_->spoken);
    std::vector<std::uint32_t> places;
    for (const token& each : text.tokens())
        if (each.what == token::kind::marker)
            places.push_back(static_cast<std::uint32_t>(text.place_of(each)));
    return places;
}

}  // namespace shr::db
