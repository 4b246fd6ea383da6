/*
 * Moves values between a call's records and the places that receive them, and checks that they
 * fit. write_back() hands results to the caller's variables, while the functions for receivers
 * build arrays and objects directly in their place and fill the fields. declared_place tells what
 * a parameter, result or field was declared as, and fits_place() compares a value with it before
 * compiled code relies on the type. room_of() and is_cut() deal separately with decimals and blobs
 * that fit by type but would lose digits or bytes.
 */
#include "objmgr/crossing.h"

#include <algorithm>

#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "values/any.h"
#include "values/arrays.h"
#include "values/assign.h"
#include "values/convert.h"
#include "values/fixedblobs.h"
#include "win/stack.h"

namespace objmgr {

// Nested values are handled by recursion, so the stack left is asked for before going a level
// deeper. Sending demands twice the room of receiving and therefore stops first on equal stacks.
bool may_send_deeper() { return win::stack_room() >= 256 * 1024; }
bool may_receive_deeper() { return win::stack_room() >= 128 * 1024; }

// ---- the caller's variables

static void assign_simple(COB_THIS* session, ot_refpak* packet, value_record& value) {
    // Read before cell() changes the record.
    bool null = value.is_null();
    // Takes the pointer out of the record and leaves 0 there, so that the contents have one owner
    // once the variable has them.
    auto cell = [&] { return reinterpret_cast<void*>(std::exchange(value.bits, 0)); };
    switch (value.type) {
        case type_boolean: return ot_assign_ref_bool(session, packet, value.as_int(), null);
        case type_char: return ot_assign_ref_char(session, packet, value.as_uint(), null);
        case type_string: return ot_assign_ref_string(session, packet, static_cast<char16_t*>(cell()), null);
        case type_date: return ot_assign_ref_date(session, packet, static_cast<shr_datetime*>(cell()), null);
        case type_time: return ot_assign_ref_time(session, packet, static_cast<shr_datetime*>(cell()), null);
        case type_datetime:
            return ot_assign_ref_datetime(session, packet, static_cast<shr_datetime*>(cell()), null);
        case type_blob:
            // Only a blob on the heap can change its owner; for any other kind the variable is
            // given a null pointer.
            if (value.kind() != storage_kind::heap) value.bits = 0;
            return ot_assign_ref_blob(session, packet, static_cast<ob_blob*>(cell()), null);
    }
    // The remaining types are numbers. visit() passes the type as a constant, so that it can be a
    // template argument.
    numbers::visit(value.type, [&](auto type) {
        values::assign_number<type>(session, packet, numbers::read_as<type>(session, value), null);
        return 0;
    });
}

// The order of the tests matters. An any may hold an array or an object, so it is tested first; an
// array of objects has the class as its type, so arrays come before objects. A class type that
// gets past the object test is an enumeration.
void write_back(COB_THIS* session, ot_refpak* packet, value_record& value) {
    if (values::takes_any(value)) {
        ot_assign_ref_any(session, packet, &value, type_any);
    } else if (value.is_array()) {
        // The array moves to the variable, so the record must not keep it.
        auto* array = reinterpret_cast<ob_array*>(std::exchange(value.bits, 0));
        ot_assign_ref_array(session, packet, array, value.is_null(), value.type);
    } else if (holds_object(value)) {
        // A structure that has a holder would be copied once more.
        auto* object = value.pointer<OB_OBJECT>();
        ob_clear_instance_ref_no_del(session, &value);
        ot_assign_ref_obinst(session, packet, object, value.is_null(), value.type);
    } else if (is_class_type(value.type)) {
        ot_assign_ref_enum(session, packet, value.as_int(), value.is_null(), value.type);
    } else {
        assign_simple(session, packet, value);
    }
}

// ---- what a receiver makes

OB_RUNTIME_CLASS* runtime_class_of(COB_THIS* session, ob_class_hndl handle) {
    if (class_of(handle) == no_class) return nullptr;
    return ob_get_runtime_class(session, find_group(session, group_of(handle)), class_of(handle));
}

// A collection finds items through their array; any other place counts as an external holder.
void hold_received(value_record* place, OB_OBJECT* object, bool is_item) {
    place->set_pointer(object);
    // The type comes from the object and not from the declaration, so a descendant keeps its own
    // class.
    place->type = ob_get_obinst_record(object)->class_id;
    ob_add_reference_entry(object, place, is_item);
}

// Simple types belong to no group and get no_index. The numbers of system classes count in the
// system's group, all others in the given one.
ob_class_hndl declared_class(COB_THIS* session, std::uint16_t group_id, std::uint16_t type) {
    if (!is_class_type(type)) return class_handle(no_index, type);
    return class_handle(is_system_class(type) ? session->system_typedef_group_id : group_id, type);
}

// The items begin empty: initial ones would be made only to be replaced.
ob_array* make_received_array(COB_THIS* session, value_record* place, ob_class_hndl item_class,
                              std::uint16_t item_flags, std::span<const ob_array_bound> bounds,
                              std::uint32_t count) {
    // A bounded array is created with all its items at once, an unbounded one is created empty and
    // grown to count at the end.
    ob_array* array = bounds.empty() ? ot_array_create_unbounded(session, item_class, item_flags)
                                     : ob_narray_create_static(session, session->value_subpool, count,
                                                               item_class, sizeof(value_record),
                                                               static_cast<std::uint16_t>(bounds.size()),
                                                               bounds.data(), item_flags, 0, 1, nullptr);
    if (!array) return nullptr;
    array->item_callback = ob_array_item_init_callback;
    // The place gets the array before it grows. If growing fails, null is returned, but the place
    // still holds the array and it isn't lost.
    place->set_pointer(array);
    place->type = class_of(item_class);
    return bounds.empty() && !ob_dynarray_grow(session, array->elements(), count, 0) ? nullptr : array;
}

OB_OBJECT* make_received_copy(COB_THIS* session, value_record* place, OB_RUNTIME_CLASS* its_class,
                              std::uint32_t field_count, bool is_item) {
    OB_OBJECT* object;
    if (OB_OBJECT_LOCAL::create(session, its_class, nullptr, &object) < 0) return nullptr;
    // Held before the checks, so that the place has the object even when null is returned.
    hold_received(place, object, is_item);
    // Field values arrive by position, so a class with another number of fields than the sender
    // told can't be filled.
    return session->pending_exception || ob_get_no_fields(session, object) != field_count ? nullptr : object;
}

bool take_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, value_record* value) {
    // Fitting comes first, since it may give an enumeration the type number of this place. When
    // either step fails, the value stays with the caller.
    return fit_into_place(session, declared_place::of_field(object, field), *value) &&
           move_into_field(object, field, value) >= 0;
}

ob_status move_into_field(OB_OBJECT* object, std::uint32_t field, value_record* value) {
    ob_status result = object->setField(field, value);
    // Arrays and blobs belong to the field now, but are still in the record.
    if (result >= 0 && (value->is_array() || value->type == type_blob)) value->bits = 0;
    return result;
}

// ---- what compiled code relies on

declared_place declared_place::of_parameter(ob_group* group, const ob_prototype_argument& parameter) {
    const ob_arraydef* const bounds = parameter.is_array() ? bounds_of(group, parameter) : nullptr;
    declared_place place{group, parameter.type, parameter.is_array()};
    // An array without declared bounds keeps an empty span, which stands for unbounded.
    if (bounds) place.bounds = {bounds->bounds, bounds->dimensions()};
    return place;
}

// A prototype tells only that an array is returned, not its bounds. take_bounds() can add them
// from a value.
declared_place declared_place::of_result(ob_group* group, const ob_prototype& prototype) {
    return {group, prototype.return_type, (prototype.flags & ob_prototype::returns_array) != 0};
}

void declared_place::take_bounds(const value_record& value) {
    const auto* const array = value.is_array() ? value.pointer<ob_array>() : nullptr;
    // The bounds are a view into the array, so the place must not be used after the array is gone.
    if (array && !array->is_unbounded()) bounds = {array->bounds(), array->dimensions};
}

declared_place declared_place::of_field(OB_OBJECT* object, std::uint32_t field) {
    const OB_RUNTIME_CLASS* const its_class = ob_get_obinst_record(object);
    value_record now{};
    declared_place place{its_class->group, type_void};
    // A field that can't be read gives a place of type void, which no value of another type fits.
    // The index is tested before the image is read with it.
    if (field >= its_class->field_count || !its_class->instance_image || object->getField(field, &now) < 0)
        return place;
    // Type and flags come from the class's image, since an any in the object may hold a value of
    // another type. The bounds come from the array that is in the field now.
    const value_record& declared = its_class->instance_image[field];
    place.type = declared.flags & value_flag::takes_any ? std::uint16_t{type_any} : declared.type;
    place.is_array = declared.is_array();
    const auto* const array = place.is_array ? now.pointer<ob_array>() : nullptr;
    if (array && !array->is_unbounded()) place.bounds = {array->bounds(), array->dimensions};
    return place;
}

value_record as_place(const ob_prototype_argument& parameter) {
    // The shift is done before the mask. With 2 in the bits above the lowest three, flags of 16
    // give 2 places, which the record keeps one bit up, as 4.
    const unsigned places = parameter.type == type_decimal ? parameter.flags >> 3 & no_places : 0;
    return {0, static_cast<std::uint16_t>(places << 1), parameter.type};
}

// Counts decimal places for a decimal and bytes for a value of fixed length. The decimal test
// comes before the array test, so an array of decimals has the room of its items.
std::size_t room_of(const value_record& place) {
    if (place.flags & value_flag::takes_any) return unlimited_room;
    if (place.type == type_decimal && place.detail() != no_places) return place.detail();
    return values::has_fixed_length(place) && !place.is_array() ? values::length_of(place) : unlimited_room;
}

bool is_cut(const value_record& place, const value_record& value) {
    // A value of another type, or one without contents, counts as not cut.
    const std::size_t room = value.type == place.type && value.bits ? room_of(place) : unlimited_room;
    if (room == unlimited_room || value.is_null() || value.is_packet()) return false;
    if (value.is_array()) {
        auto* const array = value.pointer<ob_array>();
        for (std::uint32_t i = 0; i < array->size(); ++i)
            if (is_cut(place, *array_item(array, i))) return true;
        return false;
    }
    if (value.type == type_blob) {
        const std::span bytes(value.pointer<ob_blob>()->data, value.pointer<ob_blob>()->length);
        // Zero bytes beyond the room are no loss: with room for 4, a blob 1 2 3 4 0 0 is not cut,
        // but 1 2 3 4 5 is. min() keeps subspan() within a shorter blob.
        return std::ranges::any_of(bytes.subspan(std::min(room, bytes.size())),
                                   [](auto byte) { return byte != std::byte{}; });
    }
    const auto& number = *value.pointer<shr_dec>();
    shr_dec rounded;
    // A decimal is cut if rounding changes it: with 2 places, 1.250 stays equal, while 1.255
    // doesn't.
    shr_dec_round(&rounded, &number, static_cast<int>(room));
    return shr_dec_compare(&rounded, &number) != 0;
}

bool is_cut_by_field(OB_OBJECT* object, std::uint32_t field, const value_record& value) {
    value_record now{};
    // Asks for the field only with the types that can have limited room. The record it returns
    // carries the declared places or length.
    return (value.type == type_decimal || value.type == type_blob) && object->getField(field, &now) >= 0 &&
           is_cut(now, value);
}

static bool fits_array(COB_THIS* session, const declared_place& place, const ob_array& array) {
    const std::span<const ob_array_bound> bounds = array.is_unbounded()
                                                       ? std::span<const ob_array_bound>()
                                                       : std::span(array.bounds(), array.dimensions);
    const auto same_bound = [](const ob_array_bound& a, const ob_array_bound& b) {
        return a.lower == b.lower && a.upper == b.upper;
    };
    // Lower bounds count too: 1 to 10 doesn't fit 0 to 9, though both have ten items. An unbounded
    // array has no bounds here and fits only an unbounded place.
    if (!std::ranges::equal(bounds, place.bounds, same_bound)) return false;
    if (!is_class_type(place.type)) return place.type == array.item_type;
    return ot_types_match(session, place.group, place.type,
                          find_group(session, array.group_of_items(place.group->id)), array.item_type);
}

// Values from other programs, or out of an any, tell their class. All others were checked by the compiler;
// the number of their type may be one of another group.
static bool is_item(COB_THIS* session, const declared_place& place, const value_record& value) {
    if (value.is_null()) return true;
    // System types have the same number in every group, so the numbers can be compared directly.
    if (is_system_class(value.type) || is_system_class(place.type)) return value.type == place.type;
    // A made-up item of the declared enumeration, so that both sides are named by the same
    // function and can be compared.
    const value_record any_item{0, value_word::inline16 | value_flag::enumerated, place.type};
    return !values::tells_class(value) ||
           values::class_in_any(session, value) == values::class_in_any(session, any_item, place.group->id);
}

static bool fits_class(COB_THIS* session, const declared_place& place, const value_record& value) {
    const ob_class_hndl declared = class_handle(
        is_system_class(place.type) ? session->system_typedef_group_id : place.group->id, place.type);
    const bool is_enumeration = ob_is_class_enum(session, declared);
    // Without an object, only an item of an enumeration can fit a class type.
    if (!holds_object(value)) return is_enumeration && is_item(session, place, value);
    if (is_enumeration) return false;
    // A structure must be there, or be null.
    if (!value.bits) return value.is_null() || !obIsClassAutoinstantiate(session, declared);
    // The class number means something only together with its group, so the call fills in both.
    ob_group* group = nullptr;
    const auto its_class =
        static_cast<ob_class_id>(ob_get_obinst_class_id(session, value.pointer<OB_OBJECT>(), &group));
    return ob_compare_class_relation(session, find_group(session, group_of(declared)), place.type, group,
                                     its_class) == 1;
}

// No conversion is considered: a simple value needs exactly the declared type. An any takes
// whatever is not a packet, arrays included, but an array of any still has to match as an array.
// An array record without an array is refused.
bool fits_place(COB_THIS* session, const declared_place& place, const value_record& value) {
    if (value.is_packet()) return false;
    if (place.type == type_any && !place.is_array) return true;
    if (value.is_array() != place.is_array) return false;
    if (value.is_array()) return value.bits && fits_array(session, place, *value.pointer<ob_array>());
    if (is_class_type(place.type)) return is_class_type(value.type) && fits_class(session, place, value);
    return value.type == place.type;
}

bool fit_into_place(COB_THIS* session, const declared_place& place, value_record& value) {
    if (!fits_place(session, place, value)) return false;
    // What fits a class type without being an object is an enumeration. Its type number may be
    // that of another group, so it is replaced by this place's, and the bits are reduced to the
    // item's number.
    if (is_class_type(place.type) && !value.is_array() && !holds_object(value)) {
        value.type = place.type;
        value.bits = value.as_uint();
    }
    return true;
}

}  // namespace objmgr
