#include <algorithm>

#include "distrib/servedobjects.h"
#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/crossing.h"
#include "objmgr/loader.h"
#include "shr/format.h"
#include "systemtypes/base.h"
#include "valueforms.h"
#include "values.h"
#include "values/any.h"
#include "values/arrays.h"
#include "valuetrace.h"

namespace distrib {

namespace {

class message_carrier final : public objmgr::carrier {
  public:
    bool carries(std::uint16_t simple_type) const override { return form::is_simple(simple_type); }
    // A variable of an ancestor's class may hold an object that can be sent.
    bool carries_objects(COB_THIS* session, ob_class_hndl declared) const override {
        const ob_class_hndl travelling =
            class_handle(session->system_typedef_group_id, system_type::nonvisualobject::id);
        return may_travel(session, objmgr::runtime_class_of(session, declared)) ||
               ob_is_class_descendant(session, declared, travelling);
    }
};

failure without_form(const char16_t* type) {
    return fail(failures::without_form, {shr::format(u"a %s can't be passed", type ? type : u"value")});
}

// Structures are sent without their class, unless one of them is null.
std::uint8_t form_of_items(COB_THIS* session, ob_array* array) {
    if (!is_class_type(array->item_type)) return static_cast<std::uint8_t>(array->item_type);
    const ob_class_hndl items = class_handle(array->item_group, array->item_type);
    if (ob_is_class_enum(session, items)) return form::enumerated;
    if (!obIsClassAutoinstantiate(session, items)) return form::object;
    for (std::uint32_t i = 0; i < array->size(); ++i)
        if (const value_record* item = array_item(array, i); item->is_null() || !item->bits)
            return form::object;
    return form::structure;
}

}  // namespace

const objmgr::carrier& by_message() {
    static const message_carrier carrier;
    return carrier;
}

void write_shapes(message& to, const objmgr::declared_shapes& shapes) {
    if (shapes.text().empty()) return;
    to.write_uint32(static_cast<std::uint32_t>(shapes.text().size()));
    to.write_bytes(shapes.text());
}

void value_writer::note(ob_class_hndl its_class) {
    if (std::ranges::find(classes_, its_class) == classes_.end()) classes_.push_back(its_class);
}

failure value_writer::write(const value_record& value, const char16_t* declared_class) {
    trace_value(objects_.trace(), session_, u"Write", value);
    if (value.is_array()) return write_array(value, declared_class);
    if (holds_object(value)) return write_object(value, declared_class);
    return is_class_type(value.type) ? write_enumerated(value, declared_class) : write_simple(value);
}

failure value_writer::write_simple(const value_record& value) {
    if (!form::is_simple(value.type)) return without_form(values::type_name(session_, value));
    to_.write_byte(static_cast<std::uint8_t>(value.type | (value.is_null() ? form::null_bit : 0)));
    if (value.is_null()) return {};
    const void* const data = ot_get_valptr(session_, &value);
    switch (value.type) {
        case type_int: to_.write_int16(value.as_int()); break;
        case type_long: to_.write_int32(value.as_long()); break;
        case type_real: to_.write_float(value.as_real()); break;
        case type_double: to_.write_double(*static_cast<const double*>(data)); break;
        case type_decimal: to_.write_decimal(*static_cast<const shr_dec*>(data)); break;
        case type_string: to_.write_text(data ? static_cast<const char16_t*>(data) : u""); break;
        case type_boolean: to_.write_boolean(value.as_int()); break;
        case type_uint: to_.write_uint16(value.as_uint()); break;
        case type_ulong: to_.write_uint32(value.as_ulong()); break;
        case type_blob: {
            const auto* const blob = static_cast<const ob_blob*>(data);
            to_.write_blob(blob ? std::string_view(reinterpret_cast<const char*>(blob->data), blob->length)
                                : std::string_view());
            break;
        }
        case type_date:
        case type_time:
        case type_datetime:
            to_.write_datetime(data ? *static_cast<const shr_datetime*>(data) : shr_datetime{});
            break;
        case type_char: to_.write_char(value.as_uint()); break;
        case type_longptr:
            if (value.bits > 0xFFFFFFFF) return without_form(u"longptr of more than 32 bits");
            to_.write_uint32(value.as_ulong());
            break;
    }
    return {};
}

// The declared class names the program's own enumerations; in an any, the value itself does.
failure value_writer::write_enumerated(const value_record& value, const char16_t* declared_class) {
    if (value.is_null()) return to_.write_byte(form::enumerated | form::null_bit), failure();
    const bool is_declared = !is_system_class(value.type) && declared_class && *declared_class;
    const ob_class_hndl its_class = is_declared ? no_class_handle : values::class_in_any(session_, value);
    const char16_t* const name = is_declared ? declared_class : ob_class_name(session_, its_class);
    if (!name) return fail(failures::no_such_enumeration);
    if (!is_declared) note(its_class);
    items_.add(name, value.as_uint());
    to_.write_byte(form::enumerated);
    to_.write_text(name);
    to_.write_int16(value.as_int());
    return {};
}

failure value_writer::write_array(const value_record& value, const char16_t* declared_class) {
    auto* const array = value.pointer<ob_array>();
    if (!array || value.kind() == storage_kind::constant || !objmgr::may_send_deeper())
        return fail(failures::internal);
    if (!is_class_type(array->item_type) && !form::is_simple(array->item_type))
        return without_form(values::type_name(session_, value));
    const std::uint8_t items = form_of_items(session_, array);
    to_.write_byte(form::array);
    to_.write_byte(items | (array->is_unbounded() ? 0 : form::bounded_bit));
    if (is_class_type(array->item_type)) {
        const char16_t* const name =
            ob_class_name(session_, class_handle(array->item_group, array->item_type));
        if (!name) return fail(failures::no_such_class);
        if (items != form::object) note(ot_array_class_hndl(session_, array));
        to_.write_text(objects_.name_there(name));
        to_.write_text(declared_class ? objects_.name_there(declared_class) : u"");
        if (items == form::enumerated) declared_class = name;
    }
    to_.write_uint16(array->item_flags);
    if (!array->is_unbounded()) {
        to_.write_uint16(array->dimensions);
        for (std::uint32_t i = 0; i < array->dimensions; ++i) {
            to_.write_int32(array->bounds()[i].lower);
            to_.write_int32(array->bounds()[i].upper);
        }
    }
    to_.write_uint32(array->size());
    for (std::uint32_t i = 0; i < array->size(); ++i) {
        const value_record& item = *array_item(array, i);
        failure error =
            items == form::structure ? write_fields(item.pointer<OB_OBJECT>()) : write(item, declared_class);
        if (error) return error;
    }
    return {};
}

failure value_writer::write_object(const value_record& value, const char16_t* declared_class) {
    auto* const object = value.is_null() ? nullptr : value.pointer<OB_OBJECT>();
    if (!object) {
        to_.write_byte(form::no_object | (value.is_null() ? form::null_bit : 0));
        return {};
    }
    const char16_t* name = nullptr;
    if (object->getClassName(&name) < 0 || !name) return fail(failures::no_such_class);
    if (!object->isRemote() && ob_is_rtinst_autoinstantiate(session_, object)) {
        note(values::class_in_any(session_, value));
        to_.write_byte(form::structure);
        to_.write_text(name);
        return write_fields(object);
    }
    const std::uint32_t number = objects_.hand_out(object);
    if (!number) return without_form(name);
    to_.write_byte(form::object);
    to_.write_boolean(false);
    to_.write_uint32(ob_get_local_session(session_)->getSessionId());
    to_.write_uint32(number);
    to_.write_text(name);
    to_.write_text(declared_class ? objects_.name_there(declared_class) : u"");
    return {};
}

failure value_writer::write_fields(OB_OBJECT* object) {
    if (!objmgr::may_send_deeper()) return fail(failures::internal);
    const OB_RUNTIME_CLASS* const its_class = ob_get_obinst_record(object);
    const std::uint32_t count = ob_get_no_fields(session_, object);
    to_.write_uint32(count);
    for (std::uint32_t i = 0; i < count; ++i) {
        value_record field;
        if (object->getField(i, &field) < 0) return fail(failures::internal);
        const std::uint16_t type =
            its_class->instance_image ? its_class->instance_image[i].type : std::uint16_t{};
        const char16_t* const declared =
            is_class_type(type) ? ob_class_name(session_, class_handle(its_class->group->id, type)) : nullptr;
        if (failure error = write(field, declared)) return error;
    }
    return {};
}

}  // namespace distrib
