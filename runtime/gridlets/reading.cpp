#include "reading.h"

#include "engine/errornumbers.h"
#include "engine/namederror.h"

namespace gridlets {

void argument_reader::fail(std::uint32_t error, const char16_t* name) {
    if (!has_failed_) name ? engine::raise_missing(session_, error, name) : rt_error(session_, error);
    has_failed_ = true;
}

// Finds a column by its name. Numbers are passed on unchecked.
gridlet::column_place argument_reader::take(tag<gridlet::column_place>) {
    const value_record* argument = given_.value();
    if (!argument || argument->is_null()) return {};
    if (argument->type != type_string) return {ot_get_long_value(session_, argument)};
    const auto* name = static_cast<const char16_t*>(ot_get_valptr(session_, argument));
    if (!gridlet_ || !gridlet_->has_definition()) return {};
    const std::int32_t found = gridlet_->column_number(name ? name : u"");
    if (!found) fail(error::no_gridlet_item, name);
    return {found};
}

gridlet::other_gridlet argument_reader::take(tag<gridlet::other_gridlet>) {
    OB_OBJECT* object = given_.object();
    if (!object) fail(error::null_object);
    return {object ? gridlets::find_number(session_, object) : 0};
}

referred<std::int32_t> argument_reader::take(tag<std::int32_t&>) {
    referred<std::int32_t> made{0, given_.reference()};
    const value_record held = made.variable.look();
    has_null_ |= held.is_null();
    if (!held.is_null())
        made.value = is_class_type(held.type) ? held.as_int() : ot_get_long_value(session_, &held);
    return made;
}

referred<bool> argument_reader::take(tag<bool&>) {
    referred<bool> made{false, given_.reference()};
    const value_record held = made.variable.look();
    has_null_ |= held.is_null();
    made.value = !held.is_null() && held.as_int();
    return made;
}

referred<std::u16string> argument_reader::take(tag<std::u16string&>) {
    referred<std::u16string> made{{}, given_.reference()};
    has_null_ |= made.variable.look().is_null();
    return made;
}

}  // namespace gridlets
