#include "app/records/families.h"
#include "objmgr/arrays.h"
#include "objmgr/calls.h"
#include "objmgr/objects.h"
#include "objmgr/rtdata.h"
#include "values/convert.h"

namespace {

// Returns a null value when the object has no such field.
value_record read(COB_THIS* session, OB_OBJECT* object, std::uint8_t field) {
    value_record value{};
    value.flags |= value_flag::null;
    if (object && field != no_field) ob_get_field(session, object, field, &value);
    return value;
}

}  // namespace

std::int32_t visible_fields::number_at(std::uint8_t field) const {
    const value_record value = read(session_, owner(), field);
    if (value.is_null() || value.is_array()) return 0;
    switch (value.type) {
        case type_long:
        case type_ulong:
        case type_longptr: return value.as_long();
        case type_uint:
        case type_char: return value.as_uint();
        case type_string: return 0;
        default:
            return value.kind() == storage_kind::inline16 ? value.as_int()
                                                          : ot_get_long_value(session_, &value);
    }
}

double visible_fields::real(attribute name) const {
    const value_record value = read(session_, owner(), its_class_->field_of(name));
    return value.is_null() || value.is_array() ? 0 : ot_get_double_value(session_, &value);
}

std::u16string visible_fields::text(attribute name) const {
    const value_record value = read(session_, owner(), its_class_->field_of(name));
    if (value.type != type_string || value.is_null() || value.is_array()) return {};
    const auto* text = static_cast<const char16_t*>(ot_get_valptr(session_, &value));
    return text ? text : u"";
}

OB_OBJECT* visible_fields::object(attribute name) const {
    const value_record value = read(session_, owner(), its_class_->field_of(name));
    return holds_object(value) && !value.is_null() ? value.pointer<OB_OBJECT>() : nullptr;
}

std::vector<std::u16string> visible_fields::texts(attribute name) const {
    std::vector<std::u16string> all;
    if (!has(name)) return all;
    std::uint32_t count = 0;
    ob_array* items = ob_get_array_field(session_, owner(), its_class_->field_of(name), &count);
    for (std::uint32_t i = 0; items && i < count; ++i) {
        value_record* item = array_item(items, i);
        const auto* text =
            item->is_null() ? nullptr : static_cast<const char16_t*>(ot_get_valptr(session_, item));
        all.emplace_back(text ? text : u"");
    }
    if (all.size() == 1 && all[0].empty()) all.clear();
    return all;
}

std::vector<std::int32_t> visible_fields::numbers(attribute name) const {
    std::vector<std::int32_t> all;
    if (!has(name)) return all;
    std::uint32_t count = 0;
    ob_array* items = ob_get_array_field(session_, owner(), its_class_->field_of(name), &count);
    for (std::uint32_t i = 0; items && i < count; ++i)
        all.push_back(ot_get_long_value(session_, array_item(items, i)));
    return all;
}

std::optional<shr_datetime> visible_fields::date(attribute name) const {
    const value_record value = read(session_, owner(), its_class_->field_of(name));
    if (value.is_null() || value.is_array()) return {};
    const auto* date = static_cast<const shr_datetime*>(ot_get_valptr(session_, &value));
    return date ? std::optional(*date) : std::nullopt;
}

void visible_fields::set(attribute name, std::int32_t number) const {
    if (!has(name)) return;
    const std::uint8_t field = its_class_->field_of(name);
    switch (ob_get_field_type(session_, owner(), field)) {
        case type_long: ob_set_long_field(session_, owner(), field, number); break;
        case type_ulong:
            ob_set_ulong_field(session_, owner(), field, static_cast<std::uint32_t>(number));
            break;
        case type_longptr: ob_set_longptr_field(session_, owner(), field, number); break;
        case type_int: number = std::clamp<std::int32_t>(number, INT16_MIN, INT16_MAX); [[fallthrough]];
        default: ob_set_int_field(session_, owner(), field, static_cast<std::int16_t>(number));
    }
}

void visible_fields::set(attribute name, std::u16string_view text) const {
    if (!has(name)) return;
    ob_set_ptr_field(session_, owner(), its_class_->field_of(name),
                     ob_dup_string(session_, std::u16string(text).c_str()));
}

bool visible_fields::replace(attribute name, std::size_t length, std::size_t place, std::size_t removed,
                             std::u16string_view text) const {
    value_record* const own =
        has(name) ? ob_get_field_data(session_, owner(), its_class_->field_of(name)) : nullptr;
    if (!own || own->is_null() || !values::owns_text(*own) || values::text_length(session_, *own) != length)
        return false;
    if (session_->shared_operands && objmgr::is_shared_by_operand(session_, own->pointer<void>()))
        return false;
    return values::replace_part(session_, own, place, removed, text);
}

void visible_fields::set(attribute name, const shr_datetime& date) const {
    if (has(name))
        ob_set_ptr_field(session_, owner(), its_class_->field_of(name), ob_dup_time(session_, &date));
}

const char16_t* FN_FieldGetAppString(COB_THIS* session, std::uint32_t field) {
    if (!FN_RtActive(session) || !session->appl_object) return nullptr;
    return static_cast<const char16_t*>(ob_get_ptr_field(session, session->appl_object, field));
}

std::u16string app::text_of_application(COB_THIS* session, std::uint8_t field) {
    const char16_t* const text = FN_FieldGetAppString(session, field);
    return text ? text : u"";
}
