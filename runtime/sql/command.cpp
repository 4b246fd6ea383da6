#include "command.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "systemtypes/database.h"
#include "values/convert.h"

namespace sql {

using staging_field = system_type::dynamicstagingarea::field;

connected raise(COB_THIS* session, std::uint32_t error) {
    return {nullptr, static_cast<std::int32_t>(rt_error(session, error))};
}

connected connect_through(COB_THIS* session, OB_OBJECT* transaction) {
    if (!transaction) return raise(session, error::null_object);
    connected over{resolve(session, transaction)};
    if (!over) give_up_common_transaction(session);
    return over;
}

connected connect_through_staging_area(COB_THIS* session, OB_OBJECT* staging_area) {
    if (!staging_area) return raise(session, error::null_object);
    value_record held{};
    ob_get_field(session, staging_area, staging_field::transaction, &held);
    if (!holds_object(held) || !held.bits) return raise(session, error::not_prepared);
    return connect_through(session, held.pointer<OB_OBJECT>());
}

std::u16string prepared_text(COB_THIS* session, OB_OBJECT* staging_area) {
    value_record held{};
    ob_get_field(session, staging_area, staging_field::preparedtext, &held);
    const char16_t* text = held.is_null() ? nullptr : ot_get_string_value(session, &held);
    return text ? text : u"";
}

const ob_conpool& current_pool(COB_THIS* session) { return *session->current_group->pool; }

// A marker that begins outside of the text comes behind a blank; one that ends outside replaces the rest.
std::u16string stored_text(const ob_conpool& pool, const record& statement, std::size_t markers) {
    std::u16string_view stored = pool.text(statement.text);
    std::u16string text;
    text.reserve(stored.size());
    std::size_t rest = 0;
    for (std::size_t i = 0; i < markers; ++i) {
        auto marker = item_at<stored_marker>(pool, statement.markers, i);
        bool is_inside = marker.begin >= rest && marker.begin <= stored.size();
        text += is_inside ? stored.substr(rest, marker.begin - rest) : u" ";
        text += u'?';
        rest = std::clamp<std::size_t>(marker.end, rest, stored.size());
    }
    return text += stored.substr(rest);
}

bool command::take_values(rtdb_transaction& over, input_list inputs, std::size_t always_bound) {
    parameters_.resize(inputs.size());
    texts_.resize(inputs.size());
    for (std::size_t i = 0; i < inputs.size(); ++i) {
        shr::db::value& parameter = parameters_[i];
        if (!to_database(over.session, inputs[i], parameter, texts_[i]))
            return report(over, own_failure(u"An object or an array is no value for a database"), text_);
        if (parameter.text.data() != texts_[i].data()) parameter.text = texts_[i] = parameter.text;
    }
    if (inputs.empty() || over.connection->can().binds_parameters) return true;
    std::optional<std::u16string> whole = with_literals(*over.connection, always_bound);
    if (!whole) return refuse(over, error::other_markers, text_), false;
    text_ = std::move(*whole);
    parameters_.resize(always_bound);
    return true;
}

bool command::take_counted_values(rtdb_transaction& over, input_list inputs) {
    if (over.connection->find_markers(text_).size() == inputs.size()) return take_values(over, inputs);
    refuse(over, error::other_markers, text_);
    return false;
}

std::optional<std::u16string> command::with_literals(const shr::db::connection& connection,
                                                     std::size_t kept) const {
    std::vector<std::uint32_t> markers = connection.find_markers(text_);
    if (markers.size() != parameters_.size()) return std::nullopt;
    std::u16string whole;
    std::size_t rest = 0;
    for (std::size_t i = kept; i < markers.size(); ++i) {
        whole.append(text_, rest, markers[i] - rest);
        rest = markers[i] + 1;
        connection.append_literal(whole, parameters_[i]);
        // The text behind the literal must not become a part of it.
        if (rest < text_.size() && std::u16string_view(u" ),").find(text_[rest]) == text_.npos) whole += u' ';
    }
    return whole.append(text_, rest);
}

void command::show_as(statement_kind kind, std::u16string text) {
    shown_kind_ = kind;
    shown_ = std::move(text);
}

bool command::preview(rtdb_transaction& over) const {
    return sql::preview(over, shown_kind_ ? *shown_kind_ : kind_of(text_), shown());
}

}  // namespace sql

void rtdb_execute_sql(rtdb_transaction& over, const sql::command& command) {
    if (!command.preview(over)) return;
    shr::db::outcome outcome =
        shr::db::statement(*over.connection).execute(command.text(), command.parameters());
    sql::report(over, outcome, command.shown());
}
