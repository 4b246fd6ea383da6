// Cursors and procedures. An open one has a database statement to itself, and stands in the list of its
// transaction until it is closed or the transaction ends, however long its variable lives. It is found by its
// declaration: the group, the number there, and the name. If a class declares it, the group doesn't count.
#include "describing.h"
#include "engine/errornumbers.h"
#include "rows.h"
#include "sql/embeddedsql.h"

using namespace sql;

namespace {

enum class declared_as : bool { cursor, procedure };

struct result : open_cursor {
    result(shr::db::connection& connection, const record& declaration, declared_as kind, std::u16string text)
        : statement(connection),
          group(declaration.group),
          id(declaration.id),
          name(group->pool->text(declaration.name)),
          kind(kind),
          text(std::move(text)) {}

    shr::db::statement statement;
    const ob_group* group;  // only compared
    std::uint32_t id;
    std::u16string name;
    declared_as kind;
    std::u16string text;
    std::vector<shr::db::value> row;
};

// The declaration comes from a variable, so the engine has not checked it.
connected connect_declared(COB_THIS* session, const record* declaration, OB_OBJECT* object, bool is_dynamic) {
    if (!declaration) return raise(session, error::null_object);
    if (!declaration->group || !declaration->group->pool->holds_text(declaration->name))
        return raise(session, error::damaged_code);
    return is_dynamic ? connect_through_staging_area(session, object) : connect_through(session, object);
}
connected connect_declared(COB_THIS* session, const record* declaration, OB_OBJECT* object) {
    return connect_declared(session, declaration, object, declaration && declaration->is_dynamic());
}

std::shared_ptr<result> rtdb_find_open_cursor(const rtdb_transaction& over, const record& declaration) {
    for (const std::shared_ptr<open_cursor>& each : over.cursors) {
        const auto& open = static_cast<const result&>(*each);
        const bool is_of_class = declaration.id & record::of_class;
        if (open.id == declaration.id && (is_of_class || open.group == declaration.group) &&
            open.name == declaration.group->pool->text(declaration.name))
            return std::static_pointer_cast<result>(each);
    }
    return nullptr;
}

// Returns null after reporting the failure.
std::shared_ptr<result> expect_open(rtdb_transaction& over, const record& declaration,
                                    std::uint32_t missing) {
    std::shared_ptr<result> found = rtdb_find_open_cursor(over, declaration);
    if (!found) refuse(over, missing);
    return found;
}

bool expect_closed(rtdb_transaction& over, const record& declaration, declared_as kind) {
    if (!rtdb_find_open_cursor(over, declaration)) return true;
    refuse(over, kind == declared_as::cursor ? error::cursor_is_open : error::procedure_is_executed);
    return false;
}

// A statement without columns is over at once, and a procedure then reports "not found". But a dynamic
// declaration can also change rows with the values of a description area: it stays open, and is a success.
void rtdb_execute_declared(rtdb_transaction& over, const record& declaration, declared_as kind,
                           const command& start) {
    if (!start.preview(over) || !expect_closed(over, declaration, kind)) return;
    statement_kind verb = kind_of(start.text());
    bool changes =
        verb == statement_kind::insert || verb == statement_kind::update || verb == statement_kind::delete_;
    auto made = std::make_shared<result>(*over.connection, declaration, kind, start.text());
    shr::db::statement& statement = made->statement;
    shr::db::outcome outcome = changes ? statement.execute(start.text(), start.parameters())
                               : kind == declared_as::cursor
                                   ? statement.open(start.text(), start.parameters())
                                   : statement.execute_procedure(start.text(), start.parameters());
    bool stays = outcome && (!statement.columns().empty() || (changes && declaration.is_dynamic()));
    if (stays) over.cursors.push_back(std::move(made));
    made.reset();
    if (report(over, outcome, start.text()) && !stays && kind == declared_as::procedure)
        report_no_result(over);
}

std::int32_t rtdb_open_static(COB_THIS* session, input_list inputs, OB_OBJECT* transaction,
                              const record* declaration, declared_as kind) {
    connected over = connect_declared(session, declaration, transaction, false);
    if (!over) return over.answer;
    const ob_conpool& pool = *declaration->group->pool;
    if (declaration->inputs != inputs.size() || !has_text(pool, *declaration, declaration->inputs))
        return raise(session, error::damaged_code).answer;
    command start(stored_text(pool, *declaration, inputs.size()));
    if (expect_closed(*over, *declaration, kind) && start.take_values(*over, inputs))
        rtdb_execute_declared(*over, *declaration, kind, start);
    return 1;
}

std::int32_t rtdb_open_dynamic(COB_THIS* session, input_list inputs, OB_OBJECT* staging_area,
                               const record* declaration, declared_as kind) {
    connected over = connect_declared(session, declaration, staging_area, true);
    if (!over) return over.answer;
    command start(prepared_text(session, staging_area));
    if (expect_closed(*over, *declaration, kind) && start.take_counted_values(*over, inputs))
        rtdb_execute_declared(*over, *declaration, kind, start);
    return 1;
}

std::int32_t open_described(COB_THIS* session, OB_OBJECT* staging_area, OB_OBJECT* description_area,
                            const record* declaration, declared_as kind) {
    if (!description_area) return raise(session, error::null_object).answer;
    return rtdb_open_dynamic(session, rtdb_build_descriptor_inputs(session, description_area), staging_area,
                             declaration, kind);
}

shr::db::direction direction_of(const record& fetch) {
    switch (fetch.direction) {
        case direction::first: return shr::db::direction::first;
        case direction::last: return shr::db::direction::last;
        case direction::prior: return shr::db::direction::prior;
        default: return shr::db::direction::next;
    }
}

// Returns null after reporting the failure.
std::shared_ptr<result> fetched_from(rtdb_transaction& over, const record& declaration,
                                     shr::db::direction where) {
    if (where == shr::db::direction::next || over.connection->can().scrolls)
        return expect_open(over, declaration, error::cursor_not_open);
    refuse(over, error::no_scrolling);
    return nullptr;
}

// At the end of one of its results a procedure goes on to the next.
void finish_fetch(rtdb_transaction& over, result& from, const shr::db::outcome& outcome) {
    if (outcome.code == shr::db::outcome::not_found && from.kind == declared_as::procedure) {
        shr::db::outcome next = from.statement.next_result();
        if (next.code == shr::db::outcome::failure) return void(report(over, next, from.text));
    }
    report(over, outcome, from.text);
}

std::int32_t rtdb_execute_current_of(COB_THIS* session, std::uint32_t reference, input_list inputs,
                                     OB_OBJECT* object, const record* declaration) {
    connected over = connect_declared(session, declaration, object);
    if (!over) return over.answer;
    const ob_conpool& pool = current_pool(session);
    command change(stored_text(pool, item_at<record>(pool, reference), inputs.size()));
    if (!over.record->connection->can().current_of)
        return refuse(*over, error::no_current_of, change.text()), 1;
    if (!expect_open(*over, *declaration, error::cursor_not_open) || !change.take_values(*over, inputs) ||
        !change.preview(*over))
        return 1;
    // The preview event may have closed the cursor.
    std::shared_ptr<result> cursor = expect_open(*over, *declaration, error::cursor_not_open);
    if (!cursor) return 1;
    shr::db::outcome outcome = shr::db::statement(*over.record->connection)
                                   .execute_current_of(cursor->statement, change.text(), change.parameters());
    report(*over, outcome, change.text());
    return 1;
}

}  // namespace

std::int32_t rtdb_open(COB_THIS* session, std::uint32_t input_count, const value_record* inputs,
                       OB_OBJECT* transaction, const record* declaration) {
    return rtdb_open_static(session, {inputs, input_count}, transaction, declaration, declared_as::cursor);
}
std::int32_t rtdb_execute(COB_THIS* session, std::uint32_t input_count, const value_record* inputs,
                          OB_OBJECT* transaction, const record* declaration) {
    return rtdb_open_static(session, {inputs, input_count}, transaction, declaration, declared_as::procedure);
}
std::int32_t rtdb_opendyn(COB_THIS* session, std::uint32_t, std::uint32_t input_count,
                          const value_record* inputs, OB_OBJECT* staging_area, const record* declaration) {
    return rtdb_open_dynamic(session, {inputs, input_count}, staging_area, declaration, declared_as::cursor);
}
std::int32_t rtdb_execdynproc(COB_THIS* session, std::uint32_t, std::uint32_t input_count,
                              const value_record* inputs, OB_OBJECT* staging_area,
                              const record* declaration) {
    return rtdb_open_dynamic(session, {inputs, input_count}, staging_area, declaration,
                             declared_as::procedure);
}
std::int32_t rtdb_opendynwithdesc(COB_THIS* session, std::uint32_t, OB_OBJECT* staging_area,
                                  OB_OBJECT* description_area, const record* declaration) {
    return open_described(session, staging_area, description_area, declaration, declared_as::cursor);
}
std::int32_t rtdb_execdynwithdesc(COB_THIS* session, std::uint32_t, OB_OBJECT* staging_area,
                                  OB_OBJECT* description_area, const record* declaration) {
    return open_described(session, staging_area, description_area, declaration, declared_as::procedure);
}

std::int32_t rtdb_fetch(COB_THIS* session, std::uint32_t reference, std::uint32_t into_count,
                        const value_record* into, OB_OBJECT* object, const record* declaration) {
    connected over = connect_declared(session, declaration, object);
    if (!over) return over.answer;
    auto fetch = item_at<record>(current_pool(session), reference);
    std::shared_ptr<result> from = fetched_from(*over, *declaration, direction_of(fetch));
    if (!from) return 1;
    std::size_t columns = from->statement.columns().size();
    if (!columns) return report_no_result(*over), 1;
    if (columns != fetch.columns) return refuse(*over, error::other_columns, from->text), 1;
    into_list variables(session, fetch, {into, into_count});
    shr::db::outcome outcome = variables.fetch(from->statement, from->row, direction_of(fetch));
    variables.assign();
    finish_fetch(*over, *from, outcome);
    return 1;
}

std::int32_t rtdb_fetchwithdesc(COB_THIS* session, std::uint32_t reference, OB_OBJECT* staging_area,
                                OB_OBJECT* description_area, const record* declaration) {
    connected over = description_area ? connect_declared(session, declaration, staging_area, true)
                                      : raise(session, error::null_object);
    if (!over) return over.answer;
    shr::db::direction where = direction_of(item_at<record>(current_pool(session), reference));
    std::shared_ptr<result> from = fetched_from(*over, *declaration, where);
    if (!from) return 1;
    if (from->statement.columns().empty())
        return refuse(*over, error::no_description, prepared_text(session, staging_area)), 1;
    finish_fetch(*over, *from,
                 sql::fetch_described(session, description_area, from->statement, from->row, where));
    return 1;
}

std::int32_t rtdb_close(COB_THIS* session, OB_OBJECT* object, const record* declaration) {
    connected over = connect_declared(session, declaration, object);
    if (!over) return over.answer;
    std::shared_ptr<open_cursor> open = expect_open(*over, *declaration, error::procedure_not_executed);
    if (!open) return 1;
    std::erase(over.record->cursors, open);
    open.reset();
    report(*over, {});
    return 1;
}

std::int32_t rtdb_updatewithcurs(COB_THIS* session, std::uint32_t reference, std::uint32_t input_count,
                                 const value_record* inputs, OB_OBJECT* object, const record* declaration) {
    return rtdb_execute_current_of(session, reference, {inputs, input_count}, object, declaration);
}
std::int32_t rtdb_deletewithcurs(COB_THIS* session, std::uint32_t reference, std::uint32_t input_count,
                                 const value_record* inputs, OB_OBJECT* object, const record* declaration) {
    return rtdb_execute_current_of(session, reference, {inputs, input_count}, object, declaration);
}
