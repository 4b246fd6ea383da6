// Libraries and entry points that programs call.
//
// A root session keeps the libraries that it and its children have loaded, until its run ends; a
// group keeps those whose addresses it remembers. System functions are found among the runtime's own exports.
#include "nativelibraries.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/runstate.h"
#include "objmgr/calls.h"
#include "objmgr/prototypes.h"
#include "shr/dynlib.h"
#include "shr/text.h"

struct ob_loaded_library {
    ob_loaded_library* next;
    HMODULE module;
    char16_t* name;
};

namespace {

HMODULE load(COB_THIS* session, const char16_t* library, std::int32_t* status) {
    HMODULE module = shr_load_library(library, status);
    if (!module) return nullptr;
    auto* loaded =
        static_cast<ob_loaded_library*>(shr_heap_alloc(session->heap, sizeof(ob_loaded_library), 0));
    char16_t* name = ob_dup_string_in_subpool(session, library, 0);
    if (loaded && name) {
        *loaded = {session->run->native_libraries, module, name};
        session->run->native_libraries = loaded;
        return module;
    }
    shr_heap_free(session->heap, loaded);
    shr_heap_free(session->heap, name);
    shr_free_library(module);
    *status = 0;
    return nullptr;
}

}  // namespace

HMODULE ot_get_dll_handle(COB_THIS* session, const char16_t* library, std::uint32_t* status) {
    session = objmgr::root_of(session);
    objmgr::session_lock lock(session);
    *status = 1;
    for (const ob_loaded_library* each = session->run->native_libraries; each; each = each->next)
        if (shr_text_same_name(each->name, library)) return each->module;
    std::int32_t loaded = 0;
    HMODULE module = load(session, library, &loaded);
    *status = static_cast<std::uint32_t>(loaded);
    return module;
}

void* ot_get_dll_funcptr_by_name(COB_THIS* session, const char16_t* library, const char16_t* entry) {
    std::uint32_t status = 1;
    HMODULE module = ot_get_dll_handle(session, library, &status);
    if (!module) {
        rt_formatted_error(session, error::library_missing, library);
        return nullptr;
    }
    // Options follow the name, behind a semicolon.
    std::u16string name(entry);
    name.resize(std::min(name.find(u';'), name.size()));
    void* found = shr_get_proc_address(module, name.c_str());
    if (!found) rt_formatted_error(session, error::external_call_failed, entry);
    return found;
}

void ot_free_loaded_dlls(COB_THIS* session) {
    if (session->parent) return;
    objmgr::session_lock lock(session);
    while (ob_loaded_library* freed = session->run->native_libraries) {
        session->run->native_libraries = freed->next;
        shr_free_library(freed->module);
        shr_heap_free(session->heap, freed->name);
        shr_heap_free(session->heap, freed);
    }
}

ob_bound_entry* engine::bind_entry(COB_THIS* session, ob_group* group, const char16_t* library,
                                   const char16_t* name, ob_bound_entry entry) {
    entry.address = ot_get_dll_funcptr_by_name(session, library, name);
    if (!entry.address) return nullptr;
    std::uint32_t status;
    entry.module = win::hold_module(ot_get_dll_handle(session, library, &status));
    auto* kept = new ob_bound_entry(std::move(entry));
    while (!group->bound_entries.compare_exchange_weak(kept->next, kept)) continue;
    return kept;
}

void engine::release_bound_entries(ob_group* group) {
    for (ob_bound_entry* next = group->bound_entries.exchange(nullptr); next;) {
        std::unique_ptr<ob_bound_entry> entry(std::exchange(next, next->next));
        shr_free_library(entry->module);
    }
}

void* ot_resolve_sysdll_funcptr(COB_THIS* session, ob_group* group, ob_prototype_slot* slot,
                                const char16_t* name) {
    const ob_prototype& prototype = *slot->prototype;
    const ob_conpool* names = group->types->name_pool;
    const char16_t* exported =
        prototype.external_name == no_offset ? name : names->text(prototype.external_name);
    void* found = nullptr;
    if (prototype.alias == no_offset) {
        found = shr_get_proc_address(vmGetInstance(), exported);
        if (!found) rt_formatted_error(session, error::external_call_failed, exported);
    } else if (auto* entry = engine::bind_entry(session, group, exported, names->text(prototype.alias))) {
        found = entry->address;
    }
    // The slot of an external function holds an ob_bound_entry.
    if (found && prototype.kind() != routine_external)
        std::atomic_ref(slot->entry_point).store(found, std::memory_order_relaxed);
    return found;
}

objmgr::native_routine objmgr::bind_native_body(COB_THIS* session, const ob_called_routine& routine) {
    const char16_t* name = plain_name(routine.group, routine.prototype());
    return reinterpret_cast<native_routine>(
        ot_resolve_sysdll_funcptr(session, routine.group, routine.slot, name));
}
