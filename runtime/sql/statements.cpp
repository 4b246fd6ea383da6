// Statements that run one text and are over then, and the staging area that keeps a text for later.
#include "engine/errornumbers.h"
#include "rows.h"
#include "sql/embeddedsql.h"
#include "systemtypes/database.h"

using namespace sql;

namespace {

std::int32_t rtdb_execute_static(COB_THIS* session, std::uint32_t reference, input_list inputs,
                                 OB_OBJECT* transaction) {
    connected over = connect_through(session, transaction);
    if (!over) return over.answer;
    const ob_conpool& pool = current_pool(session);
    command change(stored_text(pool, item_at<record>(pool, reference), inputs.size()));
    if (change.take_values(*over, inputs)) rtdb_execute_sql(*over, change);
    return 1;
}

}  // namespace

std::int32_t rtdb_insert(COB_THIS* session, std::uint32_t reference, std::uint32_t input_count,
                         const value_record* inputs, OB_OBJECT* transaction) {
    return rtdb_execute_static(session, reference, {inputs, input_count}, transaction);
}
std::int32_t rtdb_update(COB_THIS* session, std::uint32_t reference, std::uint32_t input_count,
                         const value_record* inputs, OB_OBJECT* transaction) {
    return rtdb_execute_static(session, reference, {inputs, input_count}, transaction);
}
std::int32_t rtdb_delete(COB_THIS* session, std::uint32_t reference, std::uint32_t input_count,
                         const value_record* inputs, OB_OBJECT* transaction) {
    return rtdb_execute_static(session, reference, {inputs, input_count}, transaction);
}

std::int32_t rtdb_select(COB_THIS* session, std::uint32_t reference, std::uint32_t input_count,
                         std::uint32_t into_count, const value_record* inputs, const value_record* into,
                         OB_OBJECT* transaction) {
    connected over = connect_through(session, transaction);
    if (!over) return over.answer;
    stored_select select(session, reference, input_count, {into, into_count});
    command query(std::move(select.text));
    if (query.take_values(*over, {inputs, input_count})) rtdb_select_into(*over, query, select.variables);
    return 1;
}

std::int32_t rtdb_executeimmed(COB_THIS* session, const char16_t* text, OB_OBJECT* transaction) {
    connected over = connect_through(session, transaction);
    if (over) rtdb_execute_sql(*over, command(text ? text : u""));
    return over.answer;
}

// Keeps the text. The database gets it when it is executed.
std::int32_t rtdb_prepare(COB_THIS* session, OB_OBJECT* staging_area, const char16_t* text,
                          OB_OBJECT* transaction) {
    using field = system_type::dynamicstagingarea::field;
    connected over =
        staging_area ? connect_through(session, transaction) : raise(session, error::null_object);
    if (!over) return over.answer;
    char16_t* kept = ob_dup_string(session, text ? text : u" ");
    if (!kept) return raise(session, error::out_of_memory).answer;
    std::size_t markers = over.record->connection->find_markers(kept).size();
    ob_set_int_field(session, staging_area, field::markercount, static_cast<std::int16_t>(markers));
    value_record its_text{reinterpret_cast<std::uint64_t>(kept), value_word::heap, type_string};
    if (staging_area->setField(field::preparedtext, &its_text) < 0) ot_free_out_node(session, &its_text);
    // This may end the transaction that the area had before, and so run script.
    value_record its_transaction{reinterpret_cast<std::uint64_t>(transaction), value_word::heap,
                                 system_type::transaction::id};
    ob_set_field(session, staging_area, field::transaction, &its_transaction);
    report(*over, {});
    return 1;
}

std::int32_t rtdb_executedyn(COB_THIS* session, std::uint32_t, std::uint32_t input_count,
                             const value_record* inputs, OB_OBJECT* staging_area) {
    connected over = connect_through_staging_area(session, staging_area);
    if (!over) return over.answer;
    command prepared(prepared_text(session, staging_area));
    if (!input_count || prepared.take_counted_values(*over, {inputs, input_count}))
        rtdb_execute_sql(*over, prepared);
    return 1;
}
