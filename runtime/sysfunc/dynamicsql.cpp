// The methods of a dynamic description area: a script sets the inputs of a statement, and reads its outputs.
// A null index gives null. If the index is out of range, setting gives -1, and reading gives 0, an empty text
// or 1900-01-01.
#include "sql/descriptionarea.h"
#include "sysfunc/arguments.h"

using namespace sysfunc;
using sql::parameter;

namespace {

// The description area and the index, with which every method begins.
struct asked_place {
    OB_OBJECT* area = nullptr;
    std::int32_t place;  // counted from 0
    bool is_null;

    asked_place(COB_THIS* session, arguments& given) : place(given.int_number() - 1) {
        std::uint32_t no_object = 0;
        ot_get_curr_obinst_expr(session, &area, &no_object);
        is_null = !area || given.has_null();
    }
};

// Gives the output at the script's index: `find` returns it or null, and `give` turns that into the result.
template <typename Find, typename Give>
std::uint32_t give_output(COB_THIS* session, std::uint32_t count, std::uint16_t type, Find find, Give give) {
    arguments given(session, count);
    asked_place asked(session, given);
    if (asked.is_null) return give_null(session, type);
    const value_record* found = find(sql::description_side::outputs(session, asked.area), asked.place);
    return found && found->is_null() ? give_null(session, type) : give(found);
}

// Reads the area's array for the result's type, although the output may lie in that of another type.
std::uint32_t fn_get_dynamic_datetime_value(COB_THIS* session, std::uint32_t count, std::uint16_t type) {
    auto find = [&](sql::description_side outputs, std::int32_t place) {
        return outputs.type(place) ? outputs.value(sql::parameter_type_of(type), place) : nullptr;
    };
    return give_output(session, count, type, find, [&](const value_record* found) {
        shr_datetime moment;
        shr_datetime_set(&moment, 1900, 1, type != type_time, 0, 0, 0, 0);
        if (const void* data = found ? ot_get_valptr(session, found) : nullptr)
            std::memcpy(&moment, data, sizeof moment);
        return give_datetime(session, type, moment);
    });
}

}  // namespace

OV_EXPORT std::uint32_t fnSetDynamicParm(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    asked_place asked(session, given);
    value_record* value = given.value();
    if (asked.is_null || !value) return give_null(session, type_int);
    auto inputs = sql::description_side::inputs(session, asked.area);
    if (!inputs.value(parameter::parameterint, asked.place) || value->is_array())
        return give_int(session, -1);
    auto place = static_cast<std::uint32_t>(asked.place);
    sql::parameter_type type = sql::parameter_type_of(value->type);
    inputs.set_type(place, type);
    if (type == parameter::parameterother) return give_int(session, -1);
    inputs.set_value(place, *value);
    return give_int(session, 1);
}

OV_EXPORT std::uint32_t fnGetDynamicNumber(COB_THIS* session, std::uint32_t count) {
    auto find = [](sql::description_side outputs, std::int32_t place) -> const value_record* {
        std::optional<sql::parameter_type> type = outputs.type(place);
        if (!type) return nullptr;
        bool is_number =
            ot_type_attr(sql::simple_type_of(*type)) == 1 || *type == parameter::parameterboolean;
        return outputs.value(is_number ? *type : sql::parameter_type{parameter::parameterdouble}, place);
    };
    return give_output(session, count, type_double, find, [&](const value_record* found) {
        if (!found) return give_double(session, 0);
        return give_double(
            session, found->type == type_boolean ? found->as_int() : ot_get_double_value(session, found));
    });
}

OV_EXPORT std::uint32_t fnGetDynamicDecimal(COB_THIS* session, std::uint32_t count) {
    auto find = [](sql::description_side outputs, std::int32_t place) {
        std::optional<sql::parameter_type> type = outputs.type(place);
        bool is_exact = type == parameter::parameterdecimal || type == parameter::parameterlonglong;
        return is_exact ? outputs.value(*type, place) : nullptr;
    };
    return give_output(session, count, type_decimal, find, [&](const value_record* found) {
        return give_number<type_decimal>(
            session, found ? numbers::read_as<type_decimal>(session, *found) : shr_dec_zero);
    });
}

OV_EXPORT std::uint32_t fnGetDynamicString(COB_THIS* session, std::uint32_t count) {
    auto find = [](sql::description_side outputs, std::int32_t place) {
        return outputs.value(parameter::parameterstring, place);
    };
    return give_output(session, count, type_string, find, [&](const value_record* found) {
        const char16_t* text = found ? ot_get_string_value(session, found) : nullptr;
        return give_text(session, text ? text : u"");
    });
}

OV_SYSTEM_FUNCTION(fnGetDynamicDate, fn_get_dynamic_datetime_value, type_date)
OV_SYSTEM_FUNCTION(fnGetDynamicTime, fn_get_dynamic_datetime_value, type_time)
OV_SYSTEM_FUNCTION(fnGetDynamicDateTime, fn_get_dynamic_datetime_value, type_datetime)
