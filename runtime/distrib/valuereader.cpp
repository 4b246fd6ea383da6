#include <cstring>

#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/crossing.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "systemtypes/base.h"
#include "valueforms.h"
#include "values.h"
#include "values/any.h"
#include "valuetrace.h"

namespace distrib {

namespace {

constexpr std::uint8_t form_bits = 0x7F;

failure malformed() { return fail(failures::wrong_format, {0u}); }

// Whether copies of the class may arrive. Native code trusts the fields of all other system classes.
bool may_be_copied(COB_THIS* session, ob_class_hndl handle) {
    const ob_class_hndl structure =
        class_handle(session->system_typedef_group_id, system_type::structure::id);
    return obIsClassAutoinstantiate(session, handle) &&
           (ob_get_system_class(session, handle) == system_type::nonvisualobject::id ||
            ob_is_class_descendant(session, structure, handle));
}

// Whether the class is an enumeration, a structure or another class, as the form in the message says.
bool is_of_kind(COB_THIS* session, ob_class_hndl handle, std::uint8_t kind) {
    if (handle == no_class_handle) return false;
    const bool is_enumeration = ob_is_class_enum(session, handle);
    return kind == form::enumerated  ? is_enumeration
           : kind == form::structure ? may_be_copied(session, handle)
                                     : !is_enumeration;
}

// Whether the count fits the bounds, and the rest of the message can hold so many items.
bool is_possible(const std::vector<ob_array_bound>& bounds, std::uint32_t count, std::size_t size_left) {
    if (count > size_left) return false;
    std::uint64_t items = 1;
    for (const ob_array_bound& bound : bounds) {
        const std::int64_t extent = std::int64_t{bound.upper} - bound.lower + 1;
        if (extent < 0 || (items *= static_cast<std::uint64_t>(extent)) > count) return false;
    }
    return bounds.empty() || items == count;
}

}  // namespace

std::uint16_t declaration_of(const value_record& value, std::uint16_t flags) {
    const bool has_places = value.type == type_decimal && !value.is_array();
    return flags & (value_flag::takes_any | (has_places ? value_flag::detail : 0));
}

std::string_view read_shapes(message_reader& from) {
    return from.size_left() ? from.read_blob() : std::string_view();
}

static failure differs(const std::u16string& type) {
    return type.empty() ? failure() : fail(failures::without_form, {objmgr::declared_otherwise(type)});
}
failure compare_items(COB_THIS* session, std::string_view told, const objmgr::carried_items& items) {
    return differs(find_other_item(session, by_message(), told, items));
}
failure compare_shapes(COB_THIS* session, std::string_view told, const objmgr::carried_items& items) {
    failure other = differs(find_other_shape(session, by_message(), told));
    return other ? other : compare_items(session, told, items);
}

failure value_reader::read(value_record* place, bool is_item) {
    failure error = read_form(place, is_item);
    if (!error) trace_value(objects_.trace(), session_, u"Read", *place);
    return error;
}

failure value_reader::read_form(value_record* place, bool is_item) {
    *place = {};
    const std::uint8_t first = from_.read_byte();
    const bool is_null = first & form::null_bit;
    switch (first & form_bits) {
        case form::array: return objmgr::may_receive_deeper() ? read_array(place) : malformed();
        case form::enumerated: return read_enumerated(is_null, place);
        case form::structure: {
            std::u16string name;
            const ob_class_hndl its_class = read_class(name);
            if (!is_of_kind(session_, its_class, form::structure))
                return fail(failures::no_such_class, {name});
            return read_structure(its_class, place, is_item);
        }
        case form::no_object:
            *place = {0, value_word::heap, system_type::kernobject::id};
            if (is_null) place->flags |= value_flag::null;
            return {};
        case form::object: return read_object(place, is_item);
        default: return read_simple(first & form_bits, is_null, place);
    }
}

// Reads a value that needs memory of its own; returns null when that runs out.
void* value_reader::read_cell(std::uint8_t type) {
    switch (type) {
        case type_double: {
            const double number = from_.read_double();
            return ob_dup_double(session_, &number);
        }
        case type_decimal: {
            const shr_dec number = from_.read_decimal();
            return ob_dup_dec(session_, &number);
        }
        case type_string: return ob_dup_string(session_, from_.read_text().value_or(u"").c_str());
        case type_blob: {
            const std::string_view bytes = from_.read_blob();
            ob_blob* const blob = ob_alloc_blob(session_, static_cast<std::uint32_t>(bytes.size()));
            if (blob) bytes.copy(reinterpret_cast<char*>(blob->data), bytes.size());
            return blob;
        }
        default: {
            const shr_datetime date = from_.read_datetime();
            return ob_dup_time(session_, &date);
        }
    }
}

failure value_reader::read_simple(std::uint8_t type, bool is_null, value_record* place) {
    if (!form::is_simple(type)) return fail(failures::internal);
    value_record value{0, objmgr::flags_of_received(session_, class_handle(no_index, type)), type};
    if (is_null) {
        value.flags |= value_flag::null;
        *place = value;
        return {};
    }
    switch (type) {
        case type_void:
        case type_any: break;
        case type_int:
        case type_uint:
        case type_char: value.bits = from_.read_uint16(); break;
        case type_real:
        case type_long:
        case type_ulong:
        case type_longptr: value.bits = from_.read_uint32(); break;
        case type_boolean: value.bits = from_.read_byte() != 0; break;
        default:
            value.set_pointer(read_cell(type));
            if (!value.bits) return fail(failures::no_memory);
    }
    *place = value;
    return from_.failed() ? fail(failures::message_cut) : failure();
}

failure value_reader::read_enumerated(bool is_null, value_record* place) {
    *place = {0, value_word::inline16 | value_flag::enumerated, no_class};
    if (is_null) {
        place->flags |= value_flag::null;
        return {};
    }
    std::u16string name;
    const ob_class_hndl its_class = read_class(name);
    place->bits = static_cast<std::uint16_t>(from_.read_int16());
    if (from_.failed()) return fail(failures::message_cut);
    if (!is_of_kind(session_, its_class, form::enumerated))
        return fail(failures::no_such_enumeration, {name});
    items_.add(name, static_cast<std::uint16_t>(place->bits));
    place->type = class_of(its_class);
    values::name_enumeration(session_, *place, group_of(its_class));
    return {};
}

ob_class_hndl value_reader::read_class(std::u16string& name) {
    name = from_.read_text().value_or(u"");
    if (name.empty()) return no_class_handle;
    std::uint16_t group_id;
    const ob_class_hndl found = ob_global_reference(session_, objects_.name_here(name).c_str(), &group_id);
    return class_of(found) == no_class ? no_class_handle : found;
}

failure value_reader::read_structure(ob_class_hndl its_class, value_record* place, bool is_item) {
    const std::uint32_t count = from_.read_uint32();
    if (from_.failed()) return fail(failures::message_cut);
    OB_RUNTIME_CLASS* const runtime_class = objmgr::runtime_class_of(session_, its_class);
    if (!runtime_class || !objmgr::may_receive_deeper()) return malformed();
    const char16_t* const name = runtime_class->class_name;
    if (runtime_class->field_count != count)
        return fail(failures::field_count, {name, count, runtime_class->field_count});
    place->flags = value_word::heap | value_flag::autoinstantiated;
    OB_OBJECT* const object = objmgr::make_received_copy(session_, place, runtime_class, count, is_item);
    if (!object) return fail(failures::object_not_made, {name});
    for (std::uint32_t i = 0; i < count; ++i) {
        value_record field;
        failure error = read(&field);
        has_cut_ = has_cut_ || (!error && place->bits && objmgr::is_cut_by_field(object, i, field));
        if (!error && !(place->bits && objmgr::take_field(session_, object, i, &field)))
            error = fail(failures::field_not_assigned, {i, name});
        ot_free_out_node(session_, &field);
        if (error) return error;
    }
    return {};
}

failure value_reader::read_object(value_record* place, bool is_item) {
    from_.read_byte();
    from_.read_uint32();
    const std::uint32_t number = from_.read_uint32();
    const std::u16string name = from_.read_text().value_or(u""), declared = from_.read_text().value_or(u"");
    if (from_.failed()) return fail(failures::message_cut);
    *place = {0, value_word::heap, system_type::kernobject::id};
    OB_OBJECT* const object = objects_.take_in(number, name, declared);
    if (!object) return fail(failures::no_such_class, {name});
    objmgr::hold_received(place, object, is_item);
    return {};
}

failure value_reader::read_array(value_record* place) {
    const std::uint8_t first = from_.read_byte();
    const std::uint8_t kind = first & form_bits;
    ob_class_hndl items = class_handle(no_index, kind);
    if (kind == form::enumerated || kind == form::structure || kind == form::object) {
        std::u16string name, declared;
        items = read_class(name);
        const ob_class_hndl otherwise = read_class(declared);
        if (items == no_class_handle) items = otherwise;
        if (!is_of_kind(session_, items, kind)) return fail(failures::no_such_class, {name});
    } else if (!form::is_simple(kind)) {
        return malformed();
    }
    const std::uint16_t given_flags = from_.read_uint16();
    std::vector<ob_array_bound> bounds;
    if (first & form::bounded_bit) {
        const std::uint16_t dimensions = from_.read_uint16();
        if (!dimensions || dimensions > from_.size_left() / sizeof(ob_array_bound)) return malformed();
        for (bounds.resize(dimensions); ob_array_bound & bound : bounds)
            bound = {from_.read_int32(), from_.read_int32()};
    }
    const std::uint32_t count = from_.read_uint32();
    if (from_.failed()) return fail(failures::message_cut);
    const std::size_t left = from_.size_left();
    if (!is_possible(bounds, count, left - std::min(awaited_, left))) return malformed();

    // The array's flags also describe its items. Only null and the places of decimals come from the sender.
    std::uint16_t item_flags = objmgr::flags_of_received(session_, items) | (given_flags & value_flag::null);
    if (kind == type_decimal)
        item_flags = (item_flags & ~value_flag::detail) | (given_flags & value_flag::detail);
    place->flags = value_word::array | (item_flags & (value_flag::null | value_flag::detail));
    ob_array* const array = objmgr::make_received_array(session_, place, items, item_flags, bounds, count);
    if (!array) return fail(failures::no_memory);
    return read_items(array, kind == form::structure ? items : no_class_handle);
}

// `structures` is the class of the items if they are structures, which don't name it themselves.
failure value_reader::read_items(ob_array* array, ob_class_hndl structures) {
    const objmgr::declared_place wanted{find_group(session_, array->item_group), array->item_type, false};
    awaited_ += array->size();
    for (std::uint32_t i = 0; i < array->size(); ++i) {
        --awaited_;
        value_record* const item = array_item(array, i);
        failure error =
            structures == no_class_handle ? read(item, true) : read_structure(structures, item, true);
        if (!error && !objmgr::fit_into_place(session_, wanted, *item)) error = malformed();
        if (error) return error;
        item->flags |= declaration_of(*item, array->item_flags);
        if (is_class_type(array->item_type)) item->type = array->item_type;
    }
    return {};
}

}  // namespace distrib
