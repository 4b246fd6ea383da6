// The scripts of a class, by the slots of its virtual table.
#include "devtools/sources.h"
#include "objmgr/classes.h"
#include "objmgr/editing.h"
#include "objmgr/groupsource.h"
#include "objmgr/linker.h"
#include "objmgr/prototypes.h"
#include "objmgr/variables.h"
#include "storedtext.h"
#include "varinfo.h"

using namespace devtools;

namespace {

struct slot_place : class_place {
    slot_place(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot)
        : class_place(session, handle), session_(session) {
        if (record && record->ext && slot < record->ext->vtable_count) entry = record->vtable + slot;
    }

    bool is_own() const {
        return entry && entry->group_id == group->id && entry->class_id == record->header->class_id;
    }
    // Returns the class's own prototype for the slot; null for none.
    ob_prototype* prototype() const {
        return is_own() && entry->prototype < record->ext->prototype_count
                   ? record->prototypes + entry->prototype
                   : nullptr;
    }
    ob_routine* routine() const {
        const ob_prototype* own = prototype();
        std::uint32_t inherited;
        ob_routine* found = own && own->routine_id != no_index
                                ? ob_fetch_routine(record, own->routine_id, &inherited)
                                : nullptr;
        return found && found->header->state == 1 ? found : nullptr;
    }
    // Returns the routine, or declares one, with the name by which the class finds its script.
    ob_routine* needed_routine() const {
        ob_prototype* own = prototype();
        if (!own || routine()) return routine();
        std::uint16_t id;
        if (own->module_index == no_index) {
            std::uint32_t duplicate;
            const std::u16string name = objmgr::plain_name(group, *own);
            own->module_index =
                ob_rout_declare(session_, group, record, name.c_str(), nullptr, own->is_event(), own->kind(),
                                entry->prototype, entry->prototype, &id, group->subpool, 1, &duplicate);
        } else {
            id = ob_add_routine(session_, record->routines, 0, entry->prototype, group->subpool);
        }
        own->routine_id = entry->routine_id = id;
        return routine();
    }

    ob_vtable_entry* entry = nullptr;

  private:
    COB_THIS* session_;
};

void keep_script(COB_THIS* session, const slot_place& place, ob_routine& routine, const char16_t* text,
                 std::uint32_t length) {
    keep_text(session, place.group, routine.source, routine.source_length, text, length);
    place.group->unsaved = 1;
}

bool has_no_script(const ob_prototype& prototype) {
    routine_kind kind = prototype.kind();
    return kind == routine_external || kind == routine_rpc || kind == routine_system;
}

std::vector<std::uint16_t> slots_in_table(COB_THIS* session, ob_class_hndl handle, bool events,
                                          bool with_private) {
    std::vector<std::uint16_t> slots;
    class_place place(session, handle);
    for (std::uint16_t slot = 0; place.record && place.record->ext && slot < place.record->ext->vtable_count;
         ++slot) {
        const ob_vtable_entry& entry = place.record->vtable[slot];
        if (entry.is_empty()) continue;
        class_place owner(session, class_handle(entry.group_id, entry.class_id));
        if (!owner.record || !owner.record->ext || entry.prototype >= owner.record->ext->prototype_count)
            continue;
        const ob_prototype& prototype = owner.record->prototypes[entry.prototype];
        bool is_left_out = with_private ? prototype.kind() == routine_rpc : has_no_script(prototype);
        if (prototype.is_event() == events && !is_left_out) slots.push_back(slot);
    }
    return slots;
}

using list_names = ob_proto_name*(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                  std::uint32_t kind, std::uint32_t with_ancestors,
                                  std::uint32_t declared_only, std::uint32_t* count, std::uint32_t* status);

std::uint16_t* function_slots(COB_THIS* session, ob_class_hndl handle, bool with_private, bool from_table,
                              std::uint32_t* count, list_names* list) {
    if (from_table) return give_array(session, slots_in_table(session, handle, false, with_private), count);
    class_place place(session, handle);
    std::vector<std::uint16_t> slots;
    std::uint32_t names = 0, status;
    shr::heap_owner found(session->heap, place.record ? list(session, place.group, place.id, proto_functions,
                                                             1, 0, &names, &status)
                                                      : nullptr);
    for (std::uint32_t i = 0; found && i < names; ++i) {
        const ob_proto_name& name = found.get()[i];
        class_place owner(session, class_handle(name.group_id, name.class_id));
        if (owner.record && (with_private || !has_no_script(owner.record->prototypes[name.prototype])))
            slots.push_back(name.slot);
    }
    return give_array(session, slots, count);
}

// Stores the script of an event that the class has already.
ob_flag store_own_event(COB_THIS* session, ob_class_hndl handle, const char16_t* name, char16_t* text,
                        std::uint32_t length) {
    std::uint16_t slot = no_index;
    ob_get_event_token_id(session, handle, name, &slot);
    if (slot != no_index) return ob_store_routine_src(session, handle, slot, text, length) != no_index;
    ob_free_memory(session, text);
    return 0;
}

}  // namespace

ob_flag ob_is_valid_event_index(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    return slot_place(session, handle, slot).entry != nullptr;
}

const char16_t* ob_get_routine_name(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    while (class_of(handle) != no_class && handle != no_handle) {
        slot_place place(session, handle, slot);
        if (!place.record) break;
        if (const ob_prototype* own = place.prototype()) return objmgr::plain_name(place.group, *own);
        handle = ob_get_parent_class(session, handle);
    }
    return u"<UNKNOWN EVENT>";
}

char16_t* ob_get_routine_src(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    ob_load_group_source(session, group_of(handle));
    slot_place place(session, handle, slot);
    if (!place.entry) return nullptr;
    place.record->ext->current_event = slot;
    const ob_routine* routine = place.routine();
    return routine ? routine->source : nullptr;
}

ob_index ob_store_routine_src(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot, char16_t* text,
                              std::uint32_t length) {
    ob_load_group_source(session, group_of(handle));
    slot_place place(session, handle, slot);
    if (place.entry && !place.prototype()) {
        std::uint32_t status;
        class_place owner(session, class_handle(place.entry->group_id, place.entry->class_id));
        if (owner.record)
            ob_type_proto_clone(session, owner.group, owner.id, slot, place.group, place.id, &status);
        place = slot_place(session, handle, slot);
    }
    ob_routine* routine = place.needed_routine();
    if (routine) {
        keep_script(session, place, *routine, text, length);
        place.record->ext->current_event = slot;
    }
    ob_free_memory(session, text);
    return routine ? slot : no_index;
}

std::uint16_t ob_get_curr_routine(COB_THIS* session, ob_class_hndl handle) {
    class_place place(session, handle);
    return place.record && place.record->ext ? place.record->ext->current_event : std::uint16_t{0};
}

ob_index ob_get_curr_function(COB_THIS* session, ob_class_hndl handle) {
    class_place place(session, handle);
    if (!place.record || !place.record->ext) return no_index;
    std::uint16_t current = place.record->ext->current_prototype;
    return current < place.record->ext->prototype_count ? place.record->prototypes[current].slot : no_index;
}

ob_flag ob_decl_and_store_routine_src(COB_THIS* session, ob_class_hndl handle, const char16_t* name,
                                      const char16_t* return_type, std::uint32_t count,
                                      const std::uint16_t* modes, const char16_t* const* names,
                                      const char16_t* const* types, const std::uint16_t* arrays,
                                      char16_t* text, std::uint32_t length) {
    ob_load_group_source(session, group_of(handle));
    if (!text) return ob_delete_event(session, handle, name);
    if (ob_new_event(session, handle, name, nullptr, return_type, count, modes, types, names, arrays, 0) ==
        no_index) {
        ob_free_memory(session, text);
        return 0;
    }
    return store_own_event(session, handle, name, text, length);
}

ob_flag ob_store_create_src(COB_THIS* session, ob_class_hndl handle, char16_t* text, std::uint32_t length) {
    return store_own_event(session, handle, u"create", text, length);
}
ob_flag ob_store_destroy_src(COB_THIS* session, ob_class_hndl handle, char16_t* text, std::uint32_t length) {
    return store_own_event(session, handle, u"destroy", text, length);
}

const char16_t* ob_get_function_name(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    slot_place place(session, handle, slot);
    if (!place.entry || place.entry->is_empty()) return nullptr;
    class_place owner(session, class_handle(place.entry->group_id, place.entry->class_id));
    return owner.record ? objmgr::name_of(owner.group, owner.record->prototypes[place.entry->prototype])
                        : nullptr;
}

char16_t* ob_get_function_src(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    ob_load_group_source(session, group_of(handle));
    const ob_routine* routine = slot_place(session, handle, slot).routine();
    return routine ? routine->source : nullptr;
}

void ob_store_function_src(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot, char16_t* text,
                           std::uint32_t length) {
    ob_load_group_source(session, group_of(handle));
    slot_place place(session, handle, slot);
    if (ob_routine* routine = place.needed_routine()) keep_script(session, place, *routine, text, length);
    if (place.record) objmgr::write_forward_prototypes(session, place.group, *place.record);
    ob_free_memory(session, text);
}

ob_flag ob_delete_function(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    ob_load_group_source(session, group_of(handle));
    slot_place place(session, handle, slot);
    const ob_prototype* own = place.prototype();
    if (!own) return 0;
    std::uint16_t module = own->module_index;
    if (ob_routine* routine = place.routine()) ob_del_routine(session, routine);
    if (ob_type_proto_delete(session, place.group, place.id, place.entry->prototype) != 1) return 0;
    if (module != no_index) ob_looksym_delete_routine(session, &place.record->prototype_names, module);
    place.group->unsaved = 1;
    objmgr::write_forward_prototypes(session, place.group, *place.record);
    return 1;
}

std::uint16_t* ob_get_function_vtable_ids(COB_THIS* session, ob_class_hndl handle, std::uint32_t with_private,
                                          std::uint32_t from_table, std::uint32_t* count) {
    return function_slots(session, handle, with_private, from_table, count, ob_get_type_proto_names);
}
std::uint16_t* ob_get_function_vtable_ids_for_ide(COB_THIS* session, ob_class_hndl handle,
                                                  std::uint32_t with_private, std::uint32_t from_table,
                                                  std::uint32_t* count) {
    return function_slots(session, handle, with_private, from_table, count, ob_get_type_proto_names_for_ide);
}
std::uint16_t* ob_get_event_vtable_ids(COB_THIS* session, ob_class_hndl handle, std::uint32_t with_private,
                                       std::uint32_t* count) {
    return give_array(session, slots_in_table(session, handle, true, with_private), count);
}
