/*
 * Brings the columns of a fetched row into the variables of a script, in two stages. An into_list
 * pairs each variable with its indicator and picks the type to fetch. Its fetch converts the row
 * into values that the list owns, and its assign later hands them to the variables.
 * rtdb_select_into runs both stages for a query that may give one row at most, and finishes with
 * the statement in between, so assignments come when the database work is over.
 */
#include "rows.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "values/arrays.h"
#include "values/convert.h"

namespace sql {

namespace {

// The flag is enough by itself, whatever type the packet names.
bool takes_any(const ot_refpak& packet) {
    return packet.type == type_any || packet.flags & value_flag::takes_any;
}
// The packet of a field's item has the flags of the field.
bool is_array(const ot_refpak& packet) {
    return packet.flags & value_flag::array && packet.kind != refpak_field_item && !takes_any(packet);
}

// An array of chars needs the whole text, which assign_characters then spreads over the items. A
// missing variable still needs some type, because its column has to be fetched with the others.
std::uint16_t fetched_type(const ot_refpak* packet) {
    if (!packet || takes_any(*packet) || is_array(*packet) || is_class_type(packet->type)) return type_string;
    return packet->type;
}

ob_array* array_behind(COB_THIS* session, const ot_refpak& packet) {
    value_record held{};
    if (packet.kind == refpak_variable)
        held = *static_cast<const value_record*>(packet.target);
    else if (packet.target)
        ob_get_field(session, static_cast<OB_OBJECT*>(packet.target), packet.field_index, &held);
    return held.is_array() && held.kind() == storage_kind::heap ? held.pointer<ob_array>() : nullptr;
}

// Assigns a text to an array of chars, as far as it fits. For null all items of a bounded array become null,
// and an unbounded one gets a single null item.
void assign_characters(COB_THIS* session, ot_refpak* packet, const value_record& value) {
    ob_array* old = array_behind(session, *packet);
    if (!old || old->item_type != type_char) return;
    std::u16string_view text = value.is_null() ? u"" : value.pointer<char16_t>();
    // The text goes into a new array that replaces the old one as a whole, so a failed allocation
    // leaves the variable unchanged.
    ob_array* made = old->is_unbounded() ? ot_array_create_unbounded(
                                               session, ot_array_class_hndl(session, old), old->item_flags)
                                         : ot_copy_array(session, old);
    if (!made) return;
    // For "abc", an unbounded array gets 3 items, and one bounded to 5 gets the 3 characters and
    // two zeros. An empty text that isn't null leaves an unbounded array without items; null
    // raises the count from 0 to 1.
    std::size_t count =
        old->is_unbounded() ? std::max<std::size_t>(text.size(), value.is_null()) : old->size();
    for (std::uint32_t i = 0; i < count; ++i) {
        value_record* item = array_item(made, i);
        if (!item) break;
        item->bits = i < text.size() ? text[i] : 0;
        values::put_null(item, value.is_null());
    }
    ot_assign_ref_array(session, packet, made, 0, type_char);
}

// Returns false when the packet's type isn't numeric, and assign_value then goes on to the other
// types.
bool assign_number(COB_THIS* session, const ot_refpak* packet, const value_record& value) {
    return numbers::visit(packet->type, [&](auto type) {
        values::assign_number<type>(session, packet, numbers::read_as<type>(session, value), value.is_null());
        return true;
    });
}

// The value keeps what the variable does not take over.
void assign_value(COB_THIS* session, ot_refpak* packet, value_record& value) {
    if (takes_any(*packet)) return ot_assign_ref_any(session, packet, &value, type_any);
    if (is_array(*packet)) return assign_characters(session, packet, value);
    if (assign_number(session, packet, value)) return;
    std::uint32_t null = value.is_null();
    auto cell = [&]<typename Cell>(void (*assign)(COB_THIS*, ot_refpak*, Cell*, std::uint32_t)) {
        // Clearing the bits passes ownership on: the destructor of into_list skips values without
        // bits, so the cell isn't freed twice.
        assign(session, packet, reinterpret_cast<Cell*>(std::exchange(value.bits, 0)), null);
    };
    switch (packet->type) {
        case type_boolean: return ot_assign_ref_bool(session, packet, value.as_int(), null);
        case type_char: return ot_assign_ref_char(session, packet, value.as_uint(), null);
        case type_string: return cell(ot_assign_ref_string);
        case type_blob: return cell(ot_assign_ref_blob);
        case type_date: return cell(ot_assign_ref_date);
        case type_time: return cell(ot_assign_ref_time);
        case type_datetime: return cell(ot_assign_ref_datetime);
        default: return;
    }
}

}  // namespace

// The entries are a flat list in which an indicator directly follows its variable. Three entries
// with the flag on the first make two targets: entries 0 and 1 together, then entry 2 alone.
into_list::into_list(COB_THIS* session, const record& statement, input_list entries) : session_(session) {
    targets_.reserve(statement.columns);
    const ob_conpool& pool = current_pool(session);
    for (std::size_t i = 0; i < entries.size(); ++i) {
        ot_refpak* variable = packet_of(entries[i]);
        bool has_indicator = item_at<std::uint16_t>(pool, statement.into_flags, i) & into_flag::has_indicator;
        targets_.push_back(
            {variable, has_indicator ? packet_of(entries[++i]) : nullptr, fetched_type(variable), {}});
    }
}

// Only the first taken_ values were converted; later ones own nothing.
into_list::~into_list() {
    for (std::size_t i = 0; i < taken_; ++i)
        if (value_record& left = targets_[i].value; left.bits && left.kind() == storage_kind::heap)
            ot_free_out_node(session_, &left);
}

shr::db::outcome into_list::fetch(shr::db::statement& from, std::vector<shr::db::value>& row,
                                  shr::db::direction where) {
    row.resize(size());
    // The types are requests and must be set before the fetch.
    for (std::size_t i = 0; i < size(); ++i) row[i].type = database_type(type(i));
    shr::db::outcome outcome = from.fetch(row, where);
    if (!outcome) return outcome;
    // Counts on in the member, so if the third of three conversions fails, two values remain to be
    // freed. Since it is never reset, a list takes over just one row.
    for (; taken_ < size(); ++taken_)
        if (!from_database(session_, row[taken_], type(taken_), targets_[taken_].value)) return no_memory();
    return outcome;
}

void into_list::assign() {
    // All or nothing: after a failed or partial fetch no variable changes.
    if (taken_ != size()) return;
    for (target& each : targets_) {
        // Worked out first, since assign_value may empty the value. The -1 marks a null and is
        // stored as 16 bits, which type_int reads back as signed.
        auto indicator = static_cast<std::uint16_t>(each.value.is_null() ? -1 : 0);
        if (each.variable) assign_value(session_, each.variable, each.value);
        if (each.indicator)
            assign_number(session_, each.indicator, {indicator, value_word::inline16, type_int});
    }
}

}  // namespace sql

void rtdb_select_into(rtdb_transaction& over, const sql::command& query, sql::into_list& into) {
    if (!query.preview(over)) return;
    shr::db::connection& connection = *over.connection;
    // A function in the query may write. That counts only if the query succeeds with one row.
    shr::db::whole_work work(connection);
    const bool may_write = connection.can().undoes_statements && !connection.only_reads(query.text());
    // With autocommit the database would keep the writes at once, so they need a transaction of
    // their own. Without it, undoing the statement further down is enough.
    shr::db::outcome outcome = may_write && connection.has_autocommit() ? work.begin() : shr::db::outcome{};
    shr::db::statement statement(connection);
    if (outcome) outcome = statement.execute(query.text(), query.parameters());
    std::uint32_t refusal = 0;
    if (outcome && !statement.columns().empty()) {
        std::vector<shr::db::value> row;
        if (statement.columns().size() != into.size()) {
            refusal = error::other_columns;
        } else if ((outcome = into.fetch(statement, row))) {
            // Looks for a row too many. Finding none is the good case and leaves the outcome
            // alone, while a real failure replaces it. The row buffer can be reused because the
            // list has already converted the first row.
            shr::db::outcome second = statement.fetch(row);
            if (second) refusal = error::several_rows;
            if (second.code == shr::db::outcome::failure) outcome = std::move(second);
        }
    }
    // A query that finds no row isn't a failure, so what it wrote is kept.
    const bool counts = !refusal && outcome.code != shr::db::outcome::failure;
    if (!counts && may_write && !work.is_open() && !statement.columns().empty()) statement.undo();
    // A failure to end the work replaces the earlier outcome, as the writes are then in doubt.
    if (work.is_open())
        if (const shr::db::outcome ended = counts ? work.keep() : work.take_back(); !ended) outcome = ended;
    statement.close();
    // After several_rows the variables still get the first row. After other_columns nothing was
    // fetched, so they keep their values.
    into.assign();
    if (refusal) return sql::refuse(over, refusal, query.shown());
    sql::report(over, outcome, query.shown());
}
