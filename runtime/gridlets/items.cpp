// Functions for items and definitions whose arguments or results gridlet.def can't describe.
#include "engine/errornumbers.h"
#include "host.h"
#include "reading.h"
#include "sql/transactions.h"

using gridlet::column_place;
using gridlet::type;
namespace answer = gridlet::answer;
using gridlets::argument_reader;

namespace {

bool is_number(type of) { return of <= type::decimal; }

// The arguments that all GetItem functions have.
struct item_place {
    explicit item_place(argument_reader& given)
        : row(given.read<std::int32_t>()),
          column(given.read<column_place>()),
          in(given.read<std::optional<gridlet::buffer>>().value_or(gridlet::buffer::main)),
          is_retrieved(given.read<std::optional<std::int32_t>>().value_or(0) != 0) {}

    std::int32_t row;
    column_place column;
    gridlet::buffer in;
    bool is_retrieved;
};

std::uint32_t refuse(COB_THIS* session, std::uint32_t error) {
    rt_error(session, error);
    return 0;
}

// Returns an item to the script. `fits` tells whether the function takes columns of a type. `give_item` reads
// the item and returns it, or gives an answer below 0.
template <typename Fits, typename Give>
std::uint32_t get_item(COB_THIS* session, std::uint32_t count, std::uint16_t result, const Fits& fits,
                       const Give& give_item) {
    const auto gridlet = gridlets::find(session, session->current_object);
    argument_reader given(session, count, gridlet.get());
    item_place place(given);
    if (given.has_failed()) return 0;
    if (given.has_null() || !gridlet || !gridlet->has_definition())
        return sysfunc::give_null(session, result);
    const std::optional<type> column_type = gridlet->type_of(place.column);
    if (!column_type || !given.is_sound()) return refuse(session, error::no_gridlet_item);
    if (!fits(*column_type)) return refuse(session, error::gridlet_item_type);
    const std::int32_t found = give_item(*gridlet, place);
    if (found == answer::null) return sysfunc::give_null(session, result);
    return found == answer::not_there ? refuse(session, error::no_gridlet_item) : 1;
}

template <std::uint16_t result, typename Fits>
std::uint32_t get_value(COB_THIS* session, std::uint32_t count, const Fits& fits) {
    return get_item(
        session, count, result, fits, [&](gridlet::semantic_functions& from, const item_place& place) {
            gridlet::value item;
            const std::int32_t found =
                from.get_item(place.row, place.column, place.in, place.is_retrieved, item);
            if (found < 0) return found;
            value_record made;
            if (!sql::from_database(session, item, gridlets::script_type(item.type), made))
                return answer::null;
            if (made.type == type_boolean) made.type = type_int;  // both are stored in the same way
            if constexpr (result == type_double)
                sysfunc::give_double(session, ot_get_double_value(session, &made));
            else if constexpr (result == type_decimal)
                sysfunc::give_number<type_decimal>(session, numbers::read_as<type_decimal>(session, made));
            else
                return sysfunc::give(session, made), found;
            ot_free_val_ptr(session, &made);
            return found;
        });
}

template <typename Fits>
std::uint32_t get_text(COB_THIS* session, std::uint32_t count, bool formatted, const Fits& fits) {
    return get_item(
        session, count, type_string, fits, [&](gridlet::semantic_functions& from, const item_place& place) {
            std::u16string text;
            const std::int32_t found =
                from.get_text_of(place.row, place.column, place.in, place.is_retrieved, formatted, text);
            if (found > 0) sysfunc::give_text(session, text);
            return found;
        });
}

template <type wanted>
bool is(type of) {
    return of == wanted;
}

// Whether a value can be set in a column. Numbers fit all columns of numbers, dates and times fit each other.
bool fits_column(const gridlet::value& item, type column) {
    if (is_number(item.type)) return is_number(column);
    return column == item.type || (item.type >= type::date && column >= type::date);
}

}  // namespace

OV_SYSTEM_FUNCTION(fnGetItemDate, get_value<type_date>, is<type::date>)
OV_SYSTEM_FUNCTION(fnGetItemTime, get_value<type_time>, is<type::time>)
OV_SYSTEM_FUNCTION(fnGetItemDateTime, get_value<type_datetime>, is<type::datetime>)
OV_SYSTEM_FUNCTION(fnGetItemNumber, get_value<type_double>, is_number)
OV_SYSTEM_FUNCTION(fnGetItemDecimal, get_value<type_decimal>, is_number)
// GetItemString() takes columns of all types.
OV_EXPORT std::uint32_t fnGetItemString(COB_THIS* session, std::uint32_t count) {
    return get_text(session, count, false, [](type) { return true; });
}
OV_SYSTEM_FUNCTION(fnGetItemUnformattedString, get_text, false, is<type::text>)
OV_SYSTEM_FUNCTION(fnGetItemFormattedString, get_text, true, is<type::text>)

OV_EXPORT std::uint32_t fngtSetItem(COB_THIS* session, std::uint32_t count) {
    const auto gridlet = gridlets::find(session, session->current_object);
    argument_reader given(session, count, gridlet.get());
    const auto row = given.read<std::int32_t>();
    const auto column = given.read<column_place>();
    const value_record* value = given.plain().value();
    if (given.has_failed()) return 0;
    if (given.has_null() || !gridlet || !gridlet->has_definition())
        return sysfunc::give_null(session, type_int);
    gridlet::value item;
    std::u16string room;
    const std::optional<type> column_type = gridlet->type_of(column);
    const bool fits = column_type && value && !value->is_array() &&
                      sql::to_database(session, *value, item, room) &&
                      (item.is_null || fits_column(item, *column_type));
    if (fits && item.is_null) item.type = *column_type;
    return sysfunc::give_success(session, fits && gridlet->set_item(row, column, item) > 0);
}

OV_EXPORT std::uint32_t fngtCreate(COB_THIS* session, std::uint32_t count) {
    const auto gridlet = gridlets::find(session, session->current_object);
    sysfunc::arguments given(session, count);
    const std::u16string_view definition = given.text();
    const bool wants_mistakes = given.has_more();
    const sysfunc::variable told = wants_mistakes ? given.reference() : sysfunc::variable();
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    std::u16string mistakes;
    const bool is_made = gridlet && gridlet->define(definition, mistakes);
    if (wants_mistakes && !is_made) told.set_text(mistakes);
    return sysfunc::give_success(session, is_made);
}
