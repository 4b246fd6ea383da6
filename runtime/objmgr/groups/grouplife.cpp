// Creates and frees group records, and finds groups by name.
#include <ctime>

#include "groups.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"
#include "sessiongroups.h"

ob_group* ob_create_group_structure(COB_THIS* session, const char16_t* entry) {
    shr_heap* heap = objmgr::group_heap();
    shr_subpool subpool = shr_subpool_get(heap);
    if (!subpool) return nullptr;
    trace_line(session, trace::memory, "GetSubPool  : SP = %4ld\n", static_cast<std::uint32_t>(subpool));
    trace_line(session, trace::memory, "Object group subpool:\n");
    shr_subpool_set_name(subpool, entry);

    void* block = shr_heap_alloc(heap, sizeof(ob_group), subpool);
    if (block) {
        auto* group = new (block) ob_group{};
        group->subpool = subpool;
        group->version = group_format_version;
        group->id = no_index;
        ob_init_looksym(session, &group->shared_variables, 8, 16, 50, subpool);
        group->pool = ob_init_conpool(session, 200, subpool);
        group->types = ob_init_typedef(session, 10, 20, subpool);
        group->symbols = ob_init_glbsym(session, 10, subpool);
        if (group->pool && group->types && group->symbols) {
            group->name_offset = objmgr::add_text(session, group->pool, entry);
            if (group->name_offset != no_offset) return group;
        }
    }
    shr_subpool_free(heap, subpool);
    return nullptr;
}

ob_group* ob_new_group(COB_THIS* session, const char16_t* library, const char16_t* entry,
                       std::uint32_t lock_state, std::uint32_t load_state) {
    OB_GroupLoader* loader = session->group_loader;
    return loader ? loader->createGroup(session, library, entry, lock_state, load_state) : nullptr;
}

ob_group* ob_load_group_by_lib_entry(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                     std::uint32_t lock_state, std::uint32_t create) {
    OB_GroupLoader* loader = session->group_loader;
    return loader ? loader->loadGroupByName(session, library, entry, lock_state, create) : nullptr;
}

ob_group* ob_get_group_by_lib_entry(COB_THIS* session, const char16_t* library, const char16_t* entry) {
    ob_index id = ob_find_group_id_in_lib(session, library, entry);
    ob_group_slot* slot = objmgr::slot_of(session, id);
    if (slot && slot->reference && slot->reference->group) return slot->reference->group;
    return ob_load_group_by_lib_entry(session, library, entry, lock_none, 0);
}

ob_group* ob_group_data_srch(COB_THIS* session, std::uint16_t group_id) {
    ob_group_slot* slot = objmgr::slot_of(session, group_id);
    if (slot && slot->reference && slot->reference->state == load_full) return slot->reference->group;
    OB_GroupLoader* loader = session->group_loader;
    return loader ? loader->loadGroupById(session, group_id, true) : nullptr;
}

ob_index ob_group_declare(COB_THIS* session, const char16_t* library, const char16_t* name,
                          std::uint16_t system_type) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_group_declare");
    trace_line(session, trace::groups, "Group : %s\n", name);
    shr::heap_owner entry(session->heap, ob_get_qualified_name(session, name, system_type));
    ob_group* group = ob_load_group_by_lib_entry(session, library, entry.get(), lock_none, 1);
    return group ? group->id : no_index;
}

ob_index ob_group_reference(COB_THIS* session, const char16_t* library, const char16_t* name,
                            std::uint16_t system_type) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_group_reference");
    trace_line(session, trace::groups, "Group : %s (%s) OBThis : %x\n", name, library ? library : u"???",
               trace_address(session));
    shr::heap_owner entry(session->heap, ob_get_qualified_name(session, name, system_type));
    if (!library) library = ob_grp_srch_in_appl(session, entry.get());
    ob_group* group = library ? ob_load_group_by_lib_entry(session, library, entry.get(), lock_none, 0)
                              : ob_loader_find_group(session, entry.get());
    return group ? group->id : no_index;
}

ob_flag ob_load_appl_group(COB_THIS* session) {
    return session->default_appl_name && ob_load_group_by_lib_entry(session, session->default_appl_file,
                                                                    session->default_appl_name, lock_none, 0);
}

void ob_add_group_to_session_list(COB_THIS* session, ob_group* group) {
    if (session->current_group) {
        if (!session->groups->outer)
            session->groups->outer = shr_list_create(session->heap, session->record_subpool);
        // The list gets the id + 1, because it takes 0 for its end.
        auto record = std::uintptr_t{session->current_group->id} + 1;
        if (session->groups->outer) shr_list_append(session->groups->outer, reinterpret_cast<void*>(record));
    }
    session->current_group = group;
}

ob_flag ob_release_session_groups(COB_THIS* session, std::uint32_t) {
    session->current_group = nullptr;
    // The cursor of the list is always at the last element.
    shr_list* list = session->groups->outer;
    void* last = list ? shr_list_current(list) : nullptr;
    if (!last) return 0;
    shr_list_remove_current(list);
    shr_list_prev(list);
    session->current_group =
        find_group(session, static_cast<std::uint16_t>(reinterpret_cast<std::uintptr_t>(last) - 1));
    return 1;
}

ob_group* ob_open_group_id(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_open_group_id");
    ob_group* group = find_group(session, group_id);
    if (!group) return nullptr;
    trace_line(session, trace::groups, "Group : %s\n", group->name());
    ob_add_group_to_session_list(session, group);
    return group;
}

void ob_close_group(COB_THIS* session) {
    trace_line(session, trace::groups, "In ob_close_group: %s\n",
               session->current_group ? session->current_group->name() : u"");
    ob_release_session_groups(session, 1);
}

void ob_close_typedef_group(COB_THIS* session) {
    trace_line(session, trace::groups, "In ob_close_typedef_group\n");
    ob_release_session_groups(session, 1);
}

void ob_touch_group_time(COB_THIS* session, ob_group* group) {
    group->modified = static_cast<std::uint64_t>(std::time(nullptr));
    if (ob_group_slot* slot = objmgr::slot_of(session, group->id)) slot->modified = group->modified;
}

void ob_copy_group_shrsym_data(COB_THIS* session, ob_group* group) {
    ob_group_slot* slot = objmgr::slot_of(session, group->id);
    if (!slot || !slot->shared_variables || !slot->shared_variables->names) return;
    ob_lookup* copy = ob_lookup_copy(session, slot->shared_variables->names, group->subpool);
    if (!copy) return;
    // Values on the session's heap, such as texts, stay the session's own.
    for (ob_lookup_entry* entry = copy->entries; entry != copy->entries + copy->count; ++entry)
        if (entry->value.kind() == storage_kind::heap) entry->value.bits = 0;
    if (group->shared_variables.names) ob_del_lookup(session, group->shared_variables.names);
    group->shared_variables.names = copy;
    group->copied = 1;
}
