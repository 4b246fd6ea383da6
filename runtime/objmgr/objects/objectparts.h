// What the sources about objects share.
#pragma once

#include <cstring>

#include "objmgr/activities.h"
#include "objmgr/arrays.h"
#include "objmgr/objects.h"

namespace objmgr {

// The place may be aligned like a value record, which is less than a pointer needs.
inline OB_OBJECT* object_at(const void* place) {
    OB_OBJECT* object;
    std::memcpy(&object, place, sizeof object);
    return object;
}
// Writes atomically, since other threads check whether an exported object still exists.
inline void set_object_at(void* place, OB_OBJECT* object) {
    __atomic_store_n(static_cast<OB_OBJECT**>(place), object, __ATOMIC_RELAXED);
}

inline bool names(const expr_stack_slot& slot, const OB_OBJECT* object) {
    return slot.value.bits == reinterpret_cast<std::uintptr_t>(object) && holds_object(slot.value) &&
           !(slot.flags & expr_stack_slot::holds_address);
}

// Lists the place of a new structure among the structure's holders.
inline void hold_structure(const value_record& place) {
    if (place.bits && holds_structure(place)) (void)place.pointer<OB_OBJECT>()->holders.add(&place, false);
}

// Returns the handle of the class of an array's items.
inline std::uint32_t item_handle(std::uint16_t group_id, std::uint16_t type) {
    return class_handle(is_class_type(type) ? group_id : no_index, type);
}

// Whether a new variable or field starts with a plain copy of its declared value: it needs no cell, no array
// and no object of its own.
inline bool starts_as_copy(const value_record& declared) {
    if (declared.is_array()) return false;
    switch (declared.kind()) {
        case storage_kind::constant: return false;
        case storage_kind::heap:
            return is_class_type(declared.type) && !(declared.flags & value_flag::autoinstantiated);
        default: return declared.type != type_blob;
    }
}

inline value_record copied_value(const value_record& declared) {
    std::uint16_t dropped =
        value_flag::declared | (declared.kind() == storage_kind::heap ? value_flag::null : 0);
    return {declared.bits, static_cast<std::uint16_t>(declared.flags & ~dropped), declared.type};
}

// Whether a new exception is pending in place of `earlier`: objects are also made while one is pending.
inline bool has_new_exception(const COB_THIS* session, const OB_OBJECT* earlier) {
    return session->pending_exception && session->pending_exception != earlier;
}

// Marks a group as unsaved. Only the development tools save groups; elsewhere they are shared.
inline void note_change(COB_THIS* session, ob_group* group) {
    if (session->development_env) group->unsaved = 1;
}

inline const char16_t* class_name_of(OB_OBJECT* object) {
    const char16_t* name = nullptr;
    return object->getClassName(&name) >= 0 && name ? name : u"";
}

// Whether the object has no destructor event, no parent and no native object that must be told of its end.
bool has_plain_end(COB_THIS* session, const OB_OBJECT_LOCAL* object);

// Reports the activity object_create or object_destroy of an object.
void tell_life(activity kind, moment when, OB_OBJECT* object);

// For proxies. provide_image() makes sure that the class has the initial values of its fields, and
// make_field() gives a field its own.
bool provide_image(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class);
void make_field(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint32_t number,
                value_record* field);

bool finds_event(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot);
// Whether the class or an ancestor has a script for the event.
inline bool runs_event(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot) {
    if (slot < std::size(runtime_class->lifetime_events) && !session->development_env &&
        !session->native_code_app)
        if (std::uint8_t known =
                std::atomic_ref(runtime_class->lifetime_events[slot]).load(std::memory_order_relaxed))
            return known == 2;
    return finds_event(session, runtime_class, slot);
}

// Whether objects of the class are made and destroyed without a destructor event, a trace or a report.
inline bool come_and_go_unseen(COB_THIS* session, OB_RUNTIME_CLASS* its_class) {
    return !is_told(session, activity::object_destroy) && !is_told(session, activity::object_create) &&
           !trace_active(session) && !runs_event(session, its_class, 1);
}

// Whether items of the second array can simply be copied to the first.
bool can_take_items(const ob_array& to, const ob_array& from);
// Frees what the item holds. Returns false when that is more than a cell, a plain structure or a reference to
// an object that has other holders.
bool end_plain_item(COB_THIS* session, value_record& item);

}  // namespace objmgr
