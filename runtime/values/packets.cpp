// Reference packets, and assignment through them. A variable or an item is written in place. A field is set
// by its object, which may lie in another session; then the window or session behind it is told.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/itemplaces.h"
#include "engine/missingobject.h"
#include "objmgr/backing.h"
#include "objmgr/fields.h"
#include "objmgr/objects.h"
#include "objmgr/remoteobject.h"
#include "values/assign.h"

namespace {

// Fills the packet in place: the processor would delay a copy of one that was just written.
[[gnu::always_inline]] inline ot_refpak* new_packet(COB_THIS* session, std::uint32_t kind, void* target,
                                                    const value_record& declared) {
    // Leaves class_group unset, so each caller must fill it in. Lack of memory raises an error and
    // gives null.
    auto* made =
        static_cast<ot_refpak*>(shr_heap_alloc(session->heap, sizeof(ot_refpak), session->value_subpool));
    if (!made) return rt_error(session, error::out_of_memory), nullptr;
    made->kind = kind;
    made->type = declared.type;
    made->flags = declared.flags;
    made->target = target;
    made->field_index = made->item_index = 0;
    made->update_callback = nullptr;
    return made;
}

// Only class ids need the group that they belong to.
std::uint16_t group_of_class(std::uint16_t class_group, std::uint16_t type) {
    // Simple types mean the same in every group, so they get no_index.
    return is_class_type(type) ? class_group : no_index;
}

// Names the class of an array item as its array does, which may come from another group.
void name_item_class(COB_THIS* session, ot_refpak& packet) {
    // A null target means that the object has ended. The packet then keeps the class it has, as
    // there is no array to ask.
    auto* object = static_cast<OB_OBJECT*>(packet.target);
    if (packet.kind != refpak_field_item || !is_class_type(packet.type) || !object) return;
    const value_record* field = nullptr;
    // A remote object's field cannot be reached in place, so the array that its proxy last read is
    // asked instead.
    if (!object->isRemote())
        field = ot_get_field_lv(session, object, packet.field_index);
    else if (const OB_OBJECT_REMOTE* proxy = as_proxy(object))
        field = proxy->last_read(packet.field_index);
    const ob_array* array = field && field->is_array() ? field->pointer<ob_array>() : nullptr;
    if (!array || array->item_group == no_index) return;
    // The type and group must change together, since a class id only has a meaning within its
    // group. If the array says class 3 of group 7, the packet gets both numbers, whatever the
    // field was declared with.
    packet.type = array->item_type;
    packet.class_group = array->item_group;
}

[[gnu::always_inline]] inline ot_refpak* new_field_packet(COB_THIS* session, refpak_kind kind,
                                                          OB_OBJECT* object, std::uint32_t field,
                                                          std::uint16_t class_group) {
    // A null object, a class without an instance image and a field number out of range all give
    // null here, without raising an error.
    const OB_RUNTIME_CLASS* runtime_class = object ? ob_get_obinst_record(object) : nullptr;
    if (!runtime_class || !runtime_class->instance_image || field >= runtime_class->field_count)
        return nullptr;
    const value_record& declared = runtime_class->instance_image[field];
    ot_refpak* made = new_packet(session, kind, object, declared);
    if (!made) return nullptr;
    // Replaces the flags that new_packet took from the declaration with those that the field has
    // in an instance.
    made->flags = ob_flags_in_instance(declared);
    made->class_group = group_of_class(class_group, declared.type);
    made->field_index = field;
    name_item_class(session, *made);
    // Registers the address of the packet's target with the object, so that the target is emptied
    // when the object ends; object_of relies on that. The packet must therefore stay where it is
    // until rtReferenceArgFree takes the address back.
    ob_insert_inst_ref_dbg(session, object, &made->target, "otassign", __LINE__);
    return made;
}

// Whether the native code behind the object must hear of a change. It ignores fields that scripts added.
bool is_told(OB_OBJECT* object, std::uint32_t field) {
    const OB_RUNTIME_CLASS* const its_class = object->runtime_class;
    // Fields are numbered with the native ones first. If first_user_field is 12, a change of field
    // 11 is told and one of field 12 is not.
    return its_class && !its_class->backings.empty() && field < its_class->record->ext->first_user_field;
}

// Returns the packet's object. When that has ended, raises an error and returns null.
OB_OBJECT* object_of(COB_THIS* session, const ot_refpak* packet) {
    auto* object = static_cast<OB_OBJECT*>(packet->target);
    if (!object) engine::raise_missing_object(session, engine::assigned_object);
    return object;
}

void tell_backings(COB_THIS* session, const ot_refpak* packet) {
    // Reads the target again, because storing the value can run code that ends the object. There
    // is nobody left to tell then.
    auto* object = static_cast<OB_OBJECT*>(packet->target);
    if (packet->update_callback && object)
        packet->update_callback(session, object, packet->field_index, packet->item_index);
}

// Sets a field of the object. A value that it refuses is freed here, except for numbers and objects.
void set_field(COB_THIS* session, const ot_refpak* packet, value_record* value) {
    OB_OBJECT* object = object_of(session, packet);
    // Only a packet with a callback asks can_assign first. A refusal clears the object, so that
    // the field is not set and nothing is told.
    if (object && packet->update_callback && !objmgr::can_assign(session, object, packet->field_index))
        object = nullptr;
    bool stored = object && object->setField(packet->field_index, value) >= 0;
    if (!stored && !holds_object(*value)) ot_free_out_node(session, value);
    if (object) tell_backings(session, packet);
}

// Returns the record to store into; null for a field. Raises an error if the record or its array is gone.
value_record* record_of(COB_THIS* session, const ot_refpak* packet) {
    // A variable's packet points to the record itself, while an item is looked up again at each
    // use, since its array may have been resized or replaced since the packet was made.
    if (packet->kind == refpak_variable) return static_cast<value_record*>(packet->target);
    if (packet->kind != refpak_field_item) return nullptr;
    value_record* record = ot_get_field_item_lv(session, static_cast<OB_OBJECT*>(packet->target),
                                                packet->field_index, packet->item_index);
    // An exception that is already waiting explains the failure better, so it is not covered by a
    // second error.
    if (!record && !session->pending_exception) rt_error(session, error::not_assignable);
    return record;
}

// `store` writes into a record, `value` is what a field gets.
template <typename Store>
void assign(COB_THIS* session, const ot_refpak* packet, value_record* value, Store store) {
    if (packet->kind == refpak_field) return set_field(session, packet, value);
    if (value_record* record = record_of(session, packet)) {
        store(record);
        // Told after the store, so that the callback finds the new item in the array.
        if (packet->kind == refpak_field_item) tell_backings(session, packet);
    } else if (!holds_object(*value)) {
        ot_free_out_node(session, value);
    }
}

void assign_inline16(COB_THIS* session, const ot_refpak* packet, std::uint16_t bits, std::uint32_t null,
                     std::uint16_t type, std::uint16_t detail = 0) {
    // Any nonzero null becomes 1 in the flags. The record built here is what a field gets.
    value_record value{bits, static_cast<std::uint16_t>(value_word::inline16 | detail | (null != 0)), type};
    assign(session, packet, &value, [&](value_record* record) {
        // Writes only the bits and the null mark, so a variable or item keeps its declared type.
        record->bits = bits;
        values::put_null(record, null);
    });
}

// Takes over the cell: the caller must not use or free it afterwards, whether or not the
// assignment works.
void assign_cell(COB_THIS* session, const ot_refpak* packet, void* cell, std::uint32_t null,
                 std::uint16_t type) {
    // A cell that comes with a null value is not stored.
    if (null) shr_heap_free(session->heap, std::exchange(cell, nullptr));
    value_record value{reinterpret_cast<std::uint64_t>(cell),
                       static_cast<std::uint16_t>(value_word::heap | (null != 0)), type};
    assign(session, packet, &value,
           [&](value_record* record) { values::store_cell(session, record, cell, null); });
}

}  // namespace

template <std::uint16_t type>
void values::assign_number(COB_THIS* session, const ot_refpak* packet, const numbers::number<type>& number,
                           bool null) {
    // A field gets the number in its own type and the object deals with it, whereas a record has
    // it turned into its declared type by store_as_declared.
    expr_stack_slot value{};
    numbers::put<type>(value, number, null);
    assign(session, packet, &value.value,
           [&](value_record* record) { store_as_declared<type>(session, record, number, null); });
}
// The template's body is only in this file, so other files can link only to the types listed here.
// Another number type needs a line of its own.
#define FOR(type)                                                                                        \
    template void values::assign_number<type>(COB_THIS*, const ot_refpak*, const numbers::number<type>&, \
                                              bool);
FOR(type_int)
FOR(type_uint)
FOR(type_byte)
FOR(type_long)
FOR(type_ulong)
FOR(type_longptr)
FOR(type_longlong)
FOR(type_real)
FOR(type_double)
FOR(type_decimal)
#undef FOR

void values::assign_value(COB_THIS* session, const ot_refpak* packet, value_record value) {
    // The parameter is a copy, so the caller's record does not change, but the data behind it is
    // handed over.
    assign(session, packet, &value, [&](value_record* record) {
        // A value that the record did not take is freed here, except for an object, which is left
        // to its owner.
        if (!ot_set_lvalue(session, packet->class_group, record, &value, 0) && !holds_object(value))
            ot_free_out_node(session, &value);
    });
}

// The packet points to the record itself and not to a copy, so the record must stay in place as
// long as the packet is used.
ot_refpak* ot_build_simple_refpak(COB_THIS* session, value_record* record, std::uint16_t class_group) {
    ot_refpak* made = new_packet(session, refpak_variable, record, *record);
    if (made) made->class_group = group_of_class(class_group, record->type);
    return made;
}

ot_refpak* objmgr::refer_to(COB_THIS* session, value_record* record, value_record* variable,
                            std::uint16_t class_group) {
    ot_refpak* packet = ot_build_simple_refpak(session, variable, class_group);
    // Without a packet the record is left as it was, and new_packet has already raised the error.
    if (packet) carry_packet(record, packet, variable->flags, variable->type);
    return packet;
}

ot_refpak* ot_build_field_refpak(COB_THIS* session, std::uint16_t class_group, OB_OBJECT* object,
                                 std::uint32_t field, std::uint32_t, std::uint32_t callback) {
    ot_refpak* made = new_field_packet(session, refpak_field, object, field, class_group);
    // A callback is set only if the caller asks for one and native code stands behind the field.
    // Without it, set_field neither asks can_assign nor tells anyone.
    if (made && callback && is_told(object, field)) made->update_callback = FN_FieldUpdate;
    return made;
}

ot_refpak* ot_build_obinst_field_refpak(COB_THIS* session, std::uint32_t, std::uint16_t class_group,
                                        OB_OBJECT* object, std::uint32_t field, std::uint32_t item) {
    ot_refpak* made = new_field_packet(session, refpak_field_item, object, field, class_group);
    if (!made) return nullptr;
    // Set after new_field_packet, which leaves the index at 0. The item is not checked here but
    // when something is assigned.
    made->item_index = item;
    // For a remote object the item is written into an array on this side, so the callback has to
    // pass the change on. This comes before the question about native code, which concerns objects
    // of this session.
    if (object->isRemote() && as_proxy(object))
        made->update_callback = objmgr::send_remote_array;
    else if (is_told(object, field))
        made->update_callback = FN_FieldItemUpdate;
    return made;
}

std::uint32_t rtReferenceArgFree(COB_THIS* session, value_record* record) {
    // Emptied first: until the routine has ended, its operands are searched for packets (sharedoperands.cpp).
    auto* packet = reinterpret_cast<ot_refpak*>(std::exchange(record->bits, 0));
    // The exchange above has left 0 in the record, so a second call ends here and frees nothing
    // twice.
    if (!packet) return 1;
    // A variable has no item, and new_packet sets its index to 0, so the index is free to serve as
    // a mark. The kind is tested too, because the same number could be a real index in an item
    // packet.
    const bool keeps_array = packet->kind == refpak_variable && packet->item_index == objmgr::keeps_array;
    // Takes the target's address back from the object. Otherwise the object would write into the
    // freed packet when it ends.
    if (packet->kind != refpak_variable) ob_clear_instance_ref(session, &packet->target);
    // Must come before the packet is freed, as it still reads the packet.
    if (keeps_array) objmgr::free_waiting_array(session, packet);
    shr_heap_free(session->heap, packet);
    return 1;
}

// Like the number functions that follow, this fixes the type of the value and lets any nonzero
// null count as true. A conversion to the target's type is left to assign_number.
void ot_assign_ref_int(COB_THIS* session, ot_refpak* packet, std::int16_t value, std::uint32_t null) {
    values::assign_number<type_int>(session, packet, value, null);
}
void ot_assign_ref_uint(COB_THIS* session, ot_refpak* packet, std::uint16_t value, std::uint32_t null) {
    values::assign_number<type_uint>(session, packet, value, null);
}
void ot_assign_ref_byte(COB_THIS* session, ot_refpak* packet, std::uint8_t value, std::uint32_t null) {
    values::assign_number<type_byte>(session, packet, value, null);
}
void ot_assign_ref_long(COB_THIS* session, ot_refpak* packet, std::int32_t value, std::uint32_t null) {
    values::assign_number<type_long>(session, packet, value, null);
}
void ot_assign_ref_ulong(COB_THIS* session, ot_refpak* packet, std::uint32_t value, std::uint32_t null) {
    values::assign_number<type_ulong>(session, packet, value, null);
}
void ot_assign_ref_longptr(COB_THIS* session, ot_refpak* packet, std::int64_t value, std::uint32_t null) {
    values::assign_number<type_longptr>(session, packet, value, null);
}
void ot_assign_ref_float(COB_THIS* session, ot_refpak* packet, float value, std::uint32_t null) {
    values::assign_number<type_real>(session, packet, value, null);
}
void ot_assign_ref_double(COB_THIS* session, ot_refpak* packet, double value, std::uint32_t null) {
    values::assign_number<type_double>(session, packet, value, null);
}
void ot_assign_ref_longlong(COB_THIS* session, ot_refpak* packet, std::int64_t value, std::uint32_t null) {
    values::assign_number<type_longlong>(session, packet, value, null);
}
// The cast keeps the 16 bits as they are, so -1 is stored as 0xFFFF.
void ot_assign_ref_bool(COB_THIS* session, ot_refpak* packet, std::int16_t value, std::uint32_t null) {
    assign_inline16(session, packet, static_cast<std::uint16_t>(value), null, type_boolean);
}
void ot_assign_ref_char(COB_THIS* session, ot_refpak* packet, char16_t value, std::uint32_t null) {
    assign_inline16(session, packet, value, null, type_char);
}
// The type is the class id of the enumeration, and the enumerated flag tells such a value from an
// object of a class. Only a field gets both; a variable or item keeps its own type.
void ot_assign_ref_enum(COB_THIS* session, ot_refpak* packet, std::int16_t value, std::uint32_t null,
                        std::uint16_t type) {
    assign_inline16(session, packet, static_cast<std::uint16_t>(value), null, type, value_flag::enumerated);
}

void ot_assign_ref_dec(COB_THIS* session, ot_refpak* packet, const shr_dec* value, std::uint32_t null) {
    // With null set, the pointer is not read and may itself be null; zero takes its place.
    values::assign_number<type_decimal>(session, packet, null ? shr_dec_zero : *value, null);
}

// Hands the text over to assign_cell, as do the three functions for dates and times below. The
// caller must pass a block from the session's heap that nothing else will free.
void ot_assign_ref_string(COB_THIS* session, ot_refpak* packet, char16_t* value, std::uint32_t null) {
    assign_cell(session, packet, value, null, type_string);
}
void ot_assign_ref_date(COB_THIS* session, ot_refpak* packet, shr_datetime* value, std::uint32_t null) {
    assign_cell(session, packet, value, null, type_date);
}
void ot_assign_ref_time(COB_THIS* session, ot_refpak* packet, shr_datetime* value, std::uint32_t null) {
    assign_cell(session, packet, value, null, type_time);
}
void ot_assign_ref_datetime(COB_THIS* session, ot_refpak* packet, shr_datetime* value, std::uint32_t null) {
    assign_cell(session, packet, value, null, type_datetime);
}

void ot_assign_ref_blob(COB_THIS* session, ot_refpak* packet, ob_blob* value, std::uint32_t null) {
    // A blob that comes with a null is freed at once, and both ways of storing then see a null
    // pointer. The blob belongs to this function from here on.
    if (null) shr_heap_free(session->heap, std::exchange(value, nullptr));
    value_record blob{reinterpret_cast<std::uint64_t>(value),
                      static_cast<std::uint16_t>(value_word::heap | (null != 0)), type_blob};
    assign(session, packet, &blob,
           [&](value_record* record) { ot_assign_lvalue_blob(session, record, value, null); });
}

std::uint32_t ot_assign_ref_obinst(COB_THIS* session, ot_refpak* packet, OB_OBJECT* value, std::uint32_t null,
                                   std::uint16_t type) {
    if (packet->kind == refpak_field) {
        // Nulls and fields without a class type skip the check. Otherwise an object of the wrong
        // class gives 0 before anything has changed, and it is still the caller's.
        if (!null && value && is_class_type(packet->type)) {
            const value_record declared{0, packet->flags, packet->type};
            if (!values::check_class(session, declared, value, packet->class_group)) return 0;
            // The copy replaces value before the record is built, so the field gets a structure of
            // its own and later changes to the source do not show in it.
            value = values::copy_if_structure(session, packet->type, value, packet->class_group);
        }
        value_record object{reinterpret_cast<std::uint64_t>(value),
                            static_cast<std::uint16_t>(value_word::heap | (null != 0)), type};
        set_field(session, packet, &object);
        return 1;
    }
    value_record* record = record_of(session, packet);
    // record_of has made sure that an error is raised; 0 tells the caller that the object was not
    // stored.
    if (!record) return 0;
    name_item_class(session, *packet);  // the field may have another array by now
    // Uses the packet's class group, which is why name_item_class must run before it. The status
    // goes back to the caller, who may have to destroy an object that was turned down.
    std::uint32_t status = ot_assign_lvalue_obinst_checked(session, record, value, null, packet->class_group);
    if (packet->kind == refpak_field_item) tell_backings(session, packet);
    return status;
}

void ot_assign_ref_array(COB_THIS* session, ot_refpak* packet, ob_array* value, std::uint32_t null,
                         std::uint16_t item_type) {
    // The type in this record is that of the items; the array flag is what marks the value as an
    // array.
    value_record array{reinterpret_cast<std::uint64_t>(value),
                       static_cast<std::uint16_t>(value_word::array | (null != 0)), item_type};
    assign(session, packet, &array,
           [&](value_record* record) { ot_assign_lvalue_array(session, record, value, null); });
}

void ot_assign_ref_any(COB_THIS* session, ot_refpak* packet, value_record* source, std::uint16_t declared) {
    // A field gets the source record itself. The declared type is used only where a variable or
    // item is written.
    assign(session, packet, source,
           [&](value_record* record) { ot_assign_lvalue_any(session, record, source, declared); });
}
