// What the sources about objects share.
#pragma once

#include <cstring>

#include "objmgr/activities.h"
#include "objmgr/arrays.h"
#include "objmgr/objects.h"

namespace objmgr {

// Places are aligned as value records are, less than pointers.
inline OB_OBJECT* object_at(const void* place) {
    OB_OBJECT* object;
    std::memcpy(&object, place, sizeof object);
    return object;
}
// In one piece: other threads look whether an exported object is still there.
inline void set_object_at(void* place, OB_OBJECT* object) {
    __atomic_store_n(static_cast<OB_OBJECT**>(place), object, __ATOMIC_RELAXED);
}

inline bool names(const expr_stack_slot& slot, const OB_OBJECT* object) {
    return slot.value.bits == reinterpret_cast<std::uintptr_t>(object) && holds_object(slot.value) &&
           !(slot.flags & expr_stack_slot::holds_address);
}

// A new structure gets its place, which is listed in the object itself.
inline void hold_structure(const value_record& place) {
    if (place.bits && holds_structure(place)) (void)place.pointer<OB_OBJECT>()->holders.add(&place, false);
}

// The class of an array's items.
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

// Objects are also made while an exception is pending; one that their constructors throw takes its place.
inline bool has_new_exception(const COB_THIS* session, const OB_OBJECT* earlier) {
    return session->pending_exception && session->pending_exception != earlier;
}

// Only the development tools save groups; elsewhere they are shared.
inline void note_change(COB_THIS* session, ob_group* group) {
    if (session->development_env) group->unsaved = 1;
}

inline const char16_t* class_name_of(OB_OBJECT* object) {
    const char16_t* name = nullptr;
    return object->getClassName(&name) >= 0 && name ? name : u"";
}

// Whether it ends without running anything and without the end of parts.
bool has_plain_end(COB_THIS* session, const OB_OBJECT_LOCAL* object);

// Tells of an object's life: activity::object_create or object_destroy.
void tell_life(activity kind, moment when, OB_OBJECT* object);

// For objects that are no local ones: whether the class has its initial values, and a field that starts so.
bool provide_image(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class);
void make_field(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint32_t number,
                value_record* field);

bool finds_event(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot);
// Nothing runs for an event that the class and its ancestors leave empty.
inline bool runs_event(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot) {
    if (slot < std::size(runtime_class->lifetime_events) && !session->development_env &&
        !session->native_code_app)
        if (std::uint8_t known =
                std::atomic_ref(runtime_class->lifetime_events[slot]).load(std::memory_order_relaxed))
            return known == 2;
    return finds_event(session, runtime_class, slot);
}

// No script waits for the end of objects of the class, and nobody is told how they come and go.
inline bool come_and_go_unseen(COB_THIS* session, OB_RUNTIME_CLASS* its_class) {
    return !is_told(session, activity::object_destroy) && !is_told(session, activity::object_create) &&
           !trace_active(session) && !runs_event(session, its_class, 1);
}

inline bool have_same_items(const ob_array& to, const ob_array& from) {
    return to.item_type == from.item_type && to.item_flags == from.item_flags &&
           to.item_group == from.item_group && to.owns_items;
}
// Whether items of the first array can get the values of others by take_item.
bool can_take_items(const ob_array& to, const ob_array& from);
// False when it takes more than looking and copying. The item has a whole value in any case.
bool take_item(COB_THIS* session, value_record& to, const value_record& from);
// What the item holds goes. False when that is more than a cell, a plain structure or the name of an object
// that others hold, too.
bool end_plain_item(COB_THIS* session, value_record& item);
// Makes so many items of an unbounded array exist, of which the new ones are still to be written. False when
// there is no memory.
bool extend_unwritten(ob_array& array, std::uint32_t count);

}  // namespace objmgr
