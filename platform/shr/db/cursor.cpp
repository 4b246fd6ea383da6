/*
 * Runs statements on a link and hands out their rows. A statement owns a cursor on the heap, so
 * the pointer that the link keeps stays right when the statement is moved. Public calls that run
 * something begin with start(), which closes the previous results and checks the link. Each
 * execution is then framed by the link's before() and after(), and its result joins the end of the
 * list. A statement that repeats keeps its read texts and prepared results for the next run.
 */
#include "shr/db/cursor.h"

namespace shr::db {

// Limits the read texts and the prepared results of a cursor, each by itself.
static constexpr std::size_t most_prepared = 4;

cursor::cursor(link& its_link) : over(&its_link) { over->cursors.push_back(this); }

cursor::~cursor() {
    close();
    if (over) std::erase(over->cursors, this);
}

outcome cursor::start() {
    close();
    return over ? over->state() : failure(u"The connection is closed");
}

// Puts the result at the end of `results`, where execute() relies on finding it. A prepared one is
// moved there, not copied, when its text is the same as the one the driver would get now.
result& cursor::make_result(const sql_text& text, std::span<const value> parameters) {
    if (repeats) {
        // Must outlive `sql`, which may point into it.
        const std::u16string for_driver = over->has_library() ? u"" : text.for_driver(parameters);
        const std::u16string_view sql = over->has_library() ? text.text() : for_driver;
        const auto found = std::ranges::find_if(
            prepared_, [&](const result& each) { return is_same(each.prepared_text(), sql); });
        if (found != prepared_.end()) {
            results.splice(results.end(), prepared_, found);
            return results.back();
        }
    }
    result& made = results.emplace_back(*over);
    if (repeats) made.stay_prepared();
    return made;
}

outcome cursor::execute(std::u16string_view sql, std::span<const value> parameters) {
    if (!repeats) return execute(sql_text(sql, over->spoken), parameters);
    const auto found =
        std::ranges::find_if(read_, [&](const read_text& each) { return is_same(each.sql, sql); });
    const bool has_run = found != read_.end();
    const read_text& again = has_run ? *found : read_.emplace_back(sql, over->spoken);
    const outcome ran = execute(again.text, parameters, false, has_run);
    // Only now, because `again` refers into the list. A text just added is the last, so a fifth
    // text pushes out the first. A text found again keeps its place.
    if (read_.size() > most_prepared) read_.pop_front();
    return ran;
}

outcome cursor::execute(const sql_text& text, std::span<const value> parameters, bool scrolls, bool has_run) {
    if (text.marker_count() != parameters.size())
        return failure(u"The statement has another number of parameters");
    if (over->spoken == dialect::postgresql) {
        // The driver would wait for data for ever.
        if (text.copies_through_client()) return failure(u"COPY needs a file or a program of the server");
        // Sent in one piece with the end of the transaction, the statements behind it would be committed at
        // once.
        const std::optional<std::size_t> next = text.behind_transaction();
        if (!over->autocommit && next && *next < text.text().size())
            return execute_in_two(text.text(), *next, parameters);
    }
    if (outcome ready = over->before(text, has_run); !ready) return ready;
    result& made = make_result(text, parameters);
    // Has to be set before the execution.
    if (scrolls) made.let_scroll();
    outcome ran = made.execute(text, parameters);
    // Removes just the failed result, even if it came from prepared_; earlier results stay.
    if (!ran) results.pop_back();
    over->after(text, ran);
    return ran;
}

// Each piece takes as many parameters as it has markers: with one marker before the cut and two
// behind it, they get one and two. The rest goes through execute() again, so it may be cut again.
// If the first piece fails, the rest isn't run.
outcome cursor::execute_in_two(std::u16string_view text, std::size_t cut, std::span<const value> parameters) {
    const sql_text first(text.substr(0, cut), over->spoken);
    const std::size_t count = first.marker_count();
    const outcome ran = execute(first, parameters.first(count));
    return ran ? execute({text.substr(cut), over->spoken}, parameters.subspan(count)) : ran;
}

outcome cursor::declare(std::u16string_view sql, std::span<const value> parameters) {
    const std::u16string name = over->new_name();
    outcome ran =
        execute({u"declare " + name + u" cursor for " + std::u16string(sql), over->spoken}, parameters);
    if (!ran) return ran;
    results.clear();
    // Set only when the cursor exists in the server, so close() never names one that was not
    // declared, but before the fetch, so that it gets closed even if that fails. FETCH 0 reads no
    // row yet and gives columns() its answer.
    declared_name = name;
    return execute({u"fetch 0 from " + name, over->spoken}, {});
}

outcome cursor::fetch(std::span<value> row, direction where, bool exactly) {
    if (results.empty() || results.front().columns().empty())
        return failure(u"There is no result to fetch from");
    if (!declared_name.empty()) {
        if (where != direction::next) return failure(u"A cursor FOR UPDATE goes forward only");
        // The new row's result joins behind the old one, which is then dropped. If this fails, the
        // old result stays current.
        if (outcome ran = execute({u"fetch next from " + declared_name, over->spoken}, {}); !ran) return ran;
        results.pop_front();
    }
    return results.front().fetch(row, where, exactly);
}

// Looks for a further result within the current one first, and then takes the next in the list, as
// execute_in_two() may leave several. A failure of advance() is returned and changes nothing in
// the list.
outcome cursor::next_result() {
    if (results.empty()) return not_found();
    outcome found = results.front().advance();
    if (found.code != outcome::not_found) return found;
    results.pop_front();
    return results.empty() ? found : outcome{};
}

void cursor::close() {
    // This fails without harm when the server has already closed the cursor.
    if (!declared_name.empty() && over->state()) (void)execute({u"close " + declared_name, over->spoken}, {});
    drop_results();
}

// Lets results rest for their next execution, up to the first that can't; that one and those
// behind it are destroyed. The name is forgotten without a word to the server, so close() has to
// send its CLOSE before.
void cursor::drop_results() {
    while (repeats && !results.empty() && results.front().rest()) {
        prepared_.splice(prepared_.end(), results, results.begin());
        if (prepared_.size() > most_prepared) prepared_.pop_front();
    }
    results.clear();
    declared_name.clear();
    outputs.clear();
    item_texts.clear();
}

void cursor::cut_off() {
    drop_results();
    // Must follow drop_results(), which may just have moved results here. They were made for this
    // link and can't outlast it.
    prepared_.clear();
    over = nullptr;
}

statement::statement(connection& over) : cursor_(std::make_unique<cursor>(*over.link_)) {}
statement::~statement() = default;
statement::statement(statement&&) noexcept = default;
statement& statement::operator=(statement&&) noexcept = default;

statement statement::repeated(connection& over) {
    statement made(over);
    made.cursor_->repeats = true;
    return made;
}

outcome statement::execute(std::u16string_view sql, std::span<const value> parameters) {
    if (outcome usable = cursor_->start(); !usable) return usable;
    return cursor_->execute(sql, parameters);
}

// Declares a cursor in the server only within a transaction, as PostgreSQL closes it at the end of
// one; with autocommit the query runs like any other.
outcome statement::open(std::u16string_view sql, std::span<const value> parameters) {
    if (outcome usable = cursor_->start(); !usable) return usable;
    const link& over = *cursor_->over;
    const sql_text text(sql, over.spoken);
    const bool is_for_update = text.is_for_update();
    if (is_for_update && over.spoken == dialect::postgresql && !over.autocommit)
        return cursor_->declare(sql, parameters);
    return cursor_->execute(text, parameters, over.can.scrolls && !is_for_update);
}

outcome statement::execute_current_of(const statement& opened, std::u16string_view sql,
                                      std::span<const value> parameters) {
    if (outcome usable = cursor_->start(); !usable) return usable;
    const cursor& other = *opened.cursor_;
    const dialect spoken = cursor_->over->spoken;
    if (other.over != cursor_->over || other.results.empty()) return failure(u"The cursor is not open");
    // SQLite has neither kind of name, so it ends in the failure below.
    const std::u16string name =
        spoken == dialect::standard ? other.results.front().cursor_name() : other.declared_name;
    if (name.empty()) return failure(u"WHERE CURRENT OF needs a cursor FOR UPDATE, with autocommit off");
    const sql_text text(sql, spoken);
    const std::span<const token> tokens = text.tokens();
    if (tokens.size() < 2 || !tokens.end()[-2].is("of"))
        return failure(u"The statement does not end with WHERE CURRENT OF");
    // Replaces the last word by the real name: delete from t where current of c keeps all before
    // c.
    return execute(std::u16string(sql.substr(0, text.place_of(tokens.back()))) + name, parameters);
}

// Prepares the text without executing it. The result stays in the list, where columns() finds it.
outcome statement::describe(std::u16string_view sql) {
    if (outcome usable = cursor_->start(); !usable) return usable;
    link& over = *cursor_->over;
    const sql_text query(u"select", over.spoken);  // describing affects the transaction like a query
    outcome found = over.before(query);
    if (!found) return found;
    found = cursor_->results.emplace_back(over).prepare({sql, over.spoken});
    if (!found) close();
    over.after(query, found);
    return found;
}

std::span<const column> statement::columns() const {
    if (cursor_->results.empty()) return {};
    return cursor_->results.front().columns();
}

outcome statement::fetch(std::span<value> row, direction where) { return cursor_->fetch(row, where); }
outcome statement::fetch_exactly(std::span<value> row) { return cursor_->fetch(row, direction::next, true); }
outcome statement::next_result() { return cursor_->next_result(); }
// Tells the link of a failed query, as a failing execute() would, though nothing was run.
void statement::undo() {
    close();
    if (link* const over = cursor_->over) over->after({u"select", over->spoken}, failure(u""));
}
void statement::close() { cursor_->close(); }

}  // namespace shr::db
