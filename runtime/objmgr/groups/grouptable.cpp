// The group table of a session: which groups it has, and its own part of each: shared variables, instances
// and locks. Only the session's own thread changes slots, under a lock, since others may read them.
#include <algorithm>

#include "engine/engine.h"
#include "groups.h"
#include "groupusers.h"
#include "objects/spareobjects.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "reflect/reflection.h"

namespace {

constexpr std::uint32_t group_table_step = 10;

bool grow(COB_THIS* session, std::uint32_t size) {
    objmgr::session_lock lock(session);
    void* grown = shr_heap_realloc(session->heap, session->group_table, size * sizeof(ob_group_slot),
                                   session->list_subpool);
    if (!grown) return false;
    session->group_table = static_cast<ob_group_slot*>(grown);
    for (std::uint32_t id = session->group_table_size; id < size; ++id) {
        session->group_table[id] = {};
        session->group_table[id].lock_state = lock_none;
    }
    session->group_table_size = size;
    return true;
}

void set_library(COB_THIS* session, ob_group_slot& slot, std::uint16_t group_id, const char16_t* name) {
    ob_liblist_entry* library = ob_liblist_find_library(session, name, session->liblist);
    if (!library) library = ob_liblist_add_library(session, session->liblist, name, library_implicit);
    if (!library) return;
    shr_list_append(library->group_ids, reinterpret_cast<void*>(std::uintptr_t{group_id} + 1));
    slot.library = library;
}

}  // namespace

void ob_grow_group_table(COB_THIS* session) { grow(session, session->group_table_size + group_table_step); }

ob_group_slot* objmgr::name_slot(COB_THIS* session, std::uint16_t group_id, const char16_t* entry,
                                 const char16_t* library) {
    std::uint32_t size = session->group_table_size;
    if (group_id >= size && !grow(session, std::max(group_id + 1u, size + group_table_step))) return nullptr;
    objmgr::session_lock lock(session);
    ob_group_slot& slot = session->group_table[group_id];
    if (!slot.entry_name) {
        slot.entry_name = ob_dup_string_in_subpool(session, entry, session->list_subpool);
        shr_array_init(&slot.instances, session->heap, 20, sizeof(void*), session->list_subpool);
    }
    if (!slot.library && library) set_library(session, slot, group_id, library);
    return &slot;
}

void ob_enter_group_in_session(COB_THIS* session, OB_GroupReference* reference, std::uint32_t lock_state,
                               bool copy_shared) {
    std::uint16_t id = reference->id;
    ob_group_slot* slot = objmgr::slot_of(session, id);
    if (slot && slot->reference) return;
    const char16_t* library = reference->library->name.c_str();
    bool update = slot && slot->library;
    slot = objmgr::name_slot(session, id, reference->entry_name, library);
    if (!slot) return;
    ob_group* group = reference->group;
    if (group) reference->AddRef();
    {
        objmgr::session_lock lock(session);
        slot->validated = 0;
        slot->compile_result = reference->source_value;
        if (slot->lock_state != lock_kept) slot->lock_state = lock_state;
        if (group) {
            slot->reference = reference;
            slot->modified = group->modified;
        }
    }
    if (objmgr::group_users* users = objmgr::users_kept_by(session)) users->has_changed(id);
    trace_line(session, trace::loader,
               "%s Group : %s (%s)\n                 GroupPtr:0x%08x ObThis:0x%08x Group ID : %d\n",
               update ? u"Update" : u"Adding", reference->entry_name, library, trace_address(group),
               trace_address(session), std::uint32_t{id});
    if (id == typedef_group_id) {
        session->system_typedef_group = group;
        session->system_typedef_group_id = id;
    }
    if (copy_shared && group) ob_copy_shared_symbols(session, group, reference->state != load_symbols_only);
}

ob_flag ob_copy_shared_symbols(COB_THIS* session, ob_group* group, bool initialise) {
    ob_group_slot* slot = objmgr::slot_of(session, group->id);
    if (!slot || (slot->shared_variables && slot->shared_variables->names)) return 0;
    trace_line(session, trace::loader,
               "Copying shared symbol table Group : %s\n                 GroupPtr:0x%08x ObThis:0x%08x Group "
               "ID : %d\n",
               group->entry_name, trace_address(group), trace_address(session), std::uint32_t{group->id});
    const ob_looksym& original = group->shared_variables;
    ob_looksym* copy = slot->shared_variables;
    if (!copy) copy = static_cast<ob_looksym*>(shr_heap_alloc(session->heap, sizeof(ob_looksym), 0));
    if (!copy) return 0;
    *copy = original;
    if (original.names) copy->names = ob_lookup_copy(session, original.names, session->list_subpool);
    slot->shared_variables = copy;
    if (initialise && session->run_mode != mode_import && session->run_mode != mode_build)
        ob_init_group_vars(session, group);
    return 1;
}

void objmgr::free_shared_variables(COB_THIS* session, ob_group_slot& slot) {
    ob_looksym* table = std::exchange(slot.shared_variables, nullptr);
    if (!table) return;
    if (table->names) {
        // Translated code has the addresses of the variables.
        if (table->names->count) engine::forget_code(session);
        ob_looksym_free_values(session, table);
        ob_del_lookup(session, table->names);
    }
    shr_heap_free(session->heap, table);
}

void objmgr::leave_group(COB_THIS* session, std::uint16_t group_id) {
    ob_group_slot* slot = slot_of(session, group_id);
    if (!slot || !slot->reference) return;
    engine::forget_code(session);
    free_shared_variables(session, *slot);
    OB_GroupReference* reference;
    {
        session_lock lock(session);
        // The destructors of the variables' objects may have made the table grow.
        slot = slot_of(session, group_id);
        reference = std::exchange(slot->reference, nullptr);
        slot->validated = 0;
    }
    if (group_id == typedef_group_id) session->system_typedef_group = nullptr;
    if (group_users* users = users_kept_by(session)) users->has_left(group_id);
    reference->releaseGroup(session);
}

void ob_clear_group_slot(COB_THIS* session, ob_group_slot* table, std::uint16_t group_id) {
    if (table != session->group_table || group_id >= session->group_table_size) return;
    reflection::free_caches(session);
    if (OB_GroupReference* reference = table[group_id].reference; reference && reference->group)
        ob_remove_group(session, reference->group);
    objmgr::leave_group(session, group_id);
    objmgr::free_shared_variables(session, session->group_table[group_id]);
    objmgr::session_lock lock(session);
    // Destroying the group's objects may have made the table grow.
    ob_group_slot& slot = session->group_table[group_id];
    shr_heap_free(session->heap, slot.entry_name);
    if (slot.entry_name) shr_array_free(&slot.instances);
    if (slot.library) ob_liblist_remove_group_id(session, slot.library, group_id);
    slot = {};
    slot.lock_state = lock_none;
}

ob_index ob_find_group_id_in_lib(COB_THIS* session, const char16_t* library, const char16_t* entry) {
    if (!library || !entry) return no_index;
    for (std::uint32_t id = 0; id < session->group_table_size; ++id) {
        const ob_group_slot& slot = session->group_table[id];
        if (slot.entry_name && slot.library && shr_text_same_name(slot.entry_name, entry) &&
            shr_text_same_name(slot.library->name, library))
            return static_cast<ob_index>(id);
    }
    return no_index;
}

ob_index ob_get_group_slot_for_entry(COB_THIS* session, const char16_t* entry, const char16_t* library) {
    objmgr::session_lock lock(session);
    ob_index known = ob_find_group_id_in_lib(session, library, entry);
    if (known != no_index) return known;
    std::uint32_t id = typedef_group_id + 1;
    while (id < session->group_table_size && session->group_table[id].entry_name) ++id;
    return static_cast<ob_index>(std::min<std::uint32_t>(id, no_index));
}

ob_index ob_is_group_in_memory(COB_THIS* session, const char16_t* library, const char16_t* entry) {
    trace_line(session, trace::general, "In ob_is_group_in_memory : %s\n", entry);
    return ob_find_group_id_in_lib(session, library, entry);
}

ob_group* ob_loader_find_group(COB_THIS* session, const char16_t* entry) {
    if (!session->group_loader) return nullptr;
    OB_GroupReference* reference;
    if (session->group_loader->attachGroupByName(session, entry, &reference) < 0) return nullptr;
    ob_group* group = reference->group;
    reference->releaseGroup(session);
    return group;
}

const char16_t* ob_get_group_name(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_get_group_name");
    trace_line(session, trace::groups, "Group ID : %d\n", std::uint32_t{group_id});
    ob_group* group = find_group(session, group_id);
    return group ? group->name() : nullptr;
}

char16_t* ob_get_group_full_name(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_get_group_full_name");
    trace_line(session, trace::groups, "Group ID : %d\n", std::uint32_t{group_id});
    const ob_group_slot* slot = objmgr::slot_of(session, group_id);
    if (!slot || !slot->entry_name) return nullptr;
    std::u16string_view name = slot->entry_name;
    std::u16string full(name.substr(0, name.rfind(u':')));
    return ob_dup_string_in_subpool(session, full.c_str(), session->record_subpool);
}

const char16_t* ob_get_group_lib(COB_THIS* session, std::uint16_t group_id) {
    trace_line(session, trace::groups, "In ob_get_group_lib\n");
    const ob_group_slot* slot = objmgr::slot_of(session, group_id);
    return slot && slot->library ? slot->library->name : nullptr;
}

// The system classes have id 0, which the list's cursor can't tell from its end: walk with shr_list_for_each.
shr_list* ob_get_groups_shlist(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_get_groups");
    if (!session->group_table_size) return nullptr;
    shr_list* list = shr_list_create(session->heap, session->record_subpool);
    for (std::uint32_t id = 0; list && id < session->group_table_size; ++id)
        if (session->group_table[id].reference)
            shr_list_append(list, reinterpret_cast<void*>(std::uintptr_t{id}));
    return list;
}

void ob_delete_groups_shlist(COB_THIS*, shr_list* list) {
    if (list) shr_list_destroy(list);
}

void ob_delete_instlist_shlist(COB_THIS*, shr_list* list) {
    if (list) shr_list_destroy(list);
}

shr_list* ob_get_group_instlist_as_shlist(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_get_group_instlist_as_shlist");
    trace_line(session, trace::groups, "Group ID: %d\n", std::uint32_t{group_id});
    objmgr::free_spares(session);
    const ob_group_slot* slot = find_group(session, group_id) ? objmgr::slot_of(session, group_id) : nullptr;
    if (!slot || !slot->live_instances) return nullptr;
    shr_list* list = shr_list_create(session->heap, session->record_subpool);
    for (std::uint32_t i = 0; list && i < slot->instances.count; ++i)
        if (OB_OBJECT* object = slot->instance(i)) shr_list_append(list, object);
    return list;
}
