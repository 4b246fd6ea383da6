#include "describing.h"

#include "engine/errornumbers.h"
#include "sql/descriptionarea.h"
#include "sql/embeddedsql.h"

using namespace sql;

namespace {

// Returns the type of the area's array for a column. There is none for blobs: they become strings.
std::uint16_t type_in_area(shr::db::type type) {
    for (parameter_type each = parameter::parameterint; each <= parameter::parameterbyte; ++each)
        if (database_type(simple_type_of(each)) == type) return simple_type_of(each);
    return type_string;
}

void rtdb_describe_outputs(description_side outputs, std::span<const shr::db::column> columns) {
    for (std::uint32_t i = 0; i < columns.size(); ++i)
        outputs.set_type(i, parameter_type_of(type_in_area(columns[i].type)));
}

}  // namespace

std::vector<value_record> rtdb_build_descriptor_inputs(COB_THIS* session, OB_OBJECT* area) {
    auto inputs = description_side::inputs(session, area);
    std::vector<value_record> values;
    for (std::int32_t i = 0; i < inputs.count(); ++i) {
        const value_record* value = inputs.value(inputs.type(i).value_or(parameter::parameterother), i);
        values.push_back(value ? *value : value_record{0, value_word::heap | value_flag::null, type_string});
    }
    return values;
}

shr::db::outcome sql::fetch_described(COB_THIS* session, OB_OBJECT* area, shr::db::statement& from,
                                      std::vector<shr::db::value>& row, shr::db::direction where) {
    auto outputs = description_side::outputs(session, area);
    std::span<const shr::db::column> columns = from.columns();
    outputs.fit(static_cast<std::uint32_t>(columns.size()));
    rtdb_describe_outputs(outputs, columns);
    row.resize(columns.size());
    for (std::size_t i = 0; i < row.size(); ++i) row[i].type = database_type(type_in_area(columns[i].type));
    shr::db::outcome outcome = from.fetch(row, where);
    for (std::uint32_t i = 0; outcome && i < row.size(); ++i) {
        value_record value;
        if (!from_database(session, row[i], type_in_area(row[i].type), value)) return no_memory();
        outputs.set_value(i, value);
    }
    return outcome;
}

std::int32_t rtdb_describe(COB_THIS* session, OB_OBJECT* staging_area, OB_OBJECT* description_area) {
    connected over = description_area ? connect_through_staging_area(session, staging_area)
                                      : raise(session, error::null_object);
    if (!over) return over.answer;
    shr::db::connection& connection = *over.record->connection;
    std::u16string text = prepared_text(session, staging_area);
    description_side::inputs(session, description_area)
        .reset(static_cast<std::uint32_t>(connection.find_markers(text).size()));

    shr::db::statement statement(connection);
    shr::db::outcome outcome = statement.describe(text);
    auto outputs = description_side::outputs(session, description_area);
    outputs.reset(static_cast<std::uint32_t>(statement.columns().size()));
    rtdb_describe_outputs(outputs, statement.columns());
    statement.close();
    outcome.rows = 0;
    report(*over, outcome, text);
    return 1;
}
