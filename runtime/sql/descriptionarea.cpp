#include "sql/descriptionarea.h"

#include "sysfunc/objectfields.h"
#include "values/assign.h"

namespace sql {

namespace {

// In the order of the script enumeration `parametertype`, which is also that of the arrays.
constexpr std::uint16_t simple_types[] = {
    type_int,  type_long,  type_real, type_double, type_decimal,  type_string,   type_boolean,
    type_uint, type_ulong, type_date, type_time,   type_datetime, type_longlong, type_byte};
static_assert(std::size(simple_types) == parameter::parameterbyte);

parameter_type known(parameter_type type) {
    return type >= parameter::parameterint && type <= parameter::parameterbyte
               ? type
               : parameter_type{parameter::parameterstring};
}

}  // namespace

parameter_type parameter_type_of(std::uint16_t simple_type) {
    const std::uint16_t* found = std::ranges::find(simple_types, simple_type);
    if (found == std::end(simple_types)) return parameter::parameterother;
    return static_cast<parameter_type>(found - simple_types + parameter::parameterint);
}

std::uint16_t simple_type_of(parameter_type type) {
    return simple_types[known(type) - parameter::parameterint];
}

std::uint32_t description_side::value_field(parameter_type type) const {
    return type_field() + static_cast<std::uint32_t>(known(type));
}

ob_array* description_side::array(std::uint32_t field) const {
    value_record held{};
    bool is_there =
        area_->getField(field, &held) >= 0 && held.is_array() && held.kind() == storage_kind::heap;
    return is_there ? held.pointer<ob_array>() : nullptr;
}

const value_record* description_side::item(std::uint32_t field, std::int64_t place) const {
    ob_array* items = array(field);
    if (!items || place < 0 || place >= items->size()) return nullptr;
    return array_item(items, static_cast<std::uint32_t>(place));
}

void description_side::reset(std::uint32_t count) const {
    ob_set_int_field(session_, area_, count_field_, static_cast<std::int16_t>(count));
    for (std::uint32_t field = type_field(); field <= value_field(parameter::parameterbyte); ++field)
        sysfunc::renew_items(session_, area_, field, count);
}

void description_side::fit(std::uint32_t count) const {
    auto has_size = [&](std::uint32_t field) {
        const ob_array* items = array(field);
        return items && items->size() == count;
    };
    if (!has_size(type_field()) || !has_size(value_field(parameter::parameterint))) return reset(count);
    ob_set_int_field(session_, area_, count_field_, static_cast<std::int16_t>(count));
}

std::optional<parameter_type> description_side::type(std::int64_t place) const {
    const value_record* found = item(type_field(), place);
    if (!found) return std::nullopt;
    return found->as_int();
}

const value_record* description_side::value(parameter_type type, std::int64_t place) const {
    return item(value_field(type), place);
}

void description_side::set_type(std::uint32_t place, parameter_type type) const {
    value_record* found = ot_get_field_item_lv(session_, area_, type_field(), place);
    if (!found) return;
    found->bits = static_cast<std::uint16_t>(type);
    values::put_null(found, false);
}

void description_side::set_value(std::uint32_t place, value_record& value) const {
    value_record* found =
        ot_get_field_item_lv(session_, area_, value_field(parameter_type_of(value.type)), place);
    if (!found || !ot_set_lvalue(session_, no_index, found, &value, 0)) ot_free_out_node(session_, &value);
}

}  // namespace sql
