// What a group needs after it was read, before its classes can be used.
//
// A group in a running program is taken as it was compiled: its classes get their tables from what the entry
// holds. In the development environment ancestors may have changed since; then its inherited types are
// resolved again, and when an ancestor is newer, all tables are built anew.
#include "groupformat.h"
#include "groups.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/tracecategories.h"
#include "types/nativetables.h"

namespace {

template <typename Visit>
std::uint32_t for_each_class(ob_group* group, type_kind kind, Visit visit) {
    for (ob_class_entry* record : *group->types->descriptors)
        if (record->header->is_in_use() && record->header->kind() == kind)
            if (const std::uint32_t result = visit(record); result != 1) return result;
    return 1;
}

void load_vtables(COB_THIS* session, ob_group* group, bool free_overrides) {
    for_each_class(group, kind_class, [&](ob_class_entry* record) {
        ob_load_class_vtable(session, group, record, free_overrides);
        return 1u;
    });
}

std::uint32_t resolve_inherited_types(COB_THIS* session, ob_group* group) {
    return for_each_class(group, kind_inherited, [&](ob_class_entry* record) {
        return ob_resolve_inherited_type(session, group, record);
    });
}

// Whether a class bears the group's name and has a known ancestor. An enumeration needs none.
bool has_main_class(COB_THIS* session, ob_group* group) {
    ob_class_id main = ob_type_reference(session, group, group->name());
    if (main == no_class) return false;
    ob_group* holder = group;
    const ob_class_entry* record = ob_get_class_entry(session, &holder, main);
    if (record && record->header->kind() == kind_enumeration) return true;
    if (!record || !record->ext || record->ext->outer_class != no_class || record->ext->ancestor == no_class)
        return false;
    return ob_get_class_entry(session, &holder, record->ext->ancestor) != nullptr;
}

// Gives the classes their tables. Returns 0 when the group is unusable.
std::uint32_t refresh(COB_THIS* session, ob_group* group, bool free_overrides) {
    bool newer = false;
    for_each_class(group, kind_class, [&](ob_class_entry* record) {
        newer = ob_is_ancestor_newer(session, group, record->header->class_id);
        return newer ? 0u : 1u;
    });
    if (newer) return ob_build_typedef_tables(session, group);
    load_vtables(session, group, free_overrides);
    return 1;
}

bool complete(COB_THIS* session, ob_group* group, const char16_t* entry, const char16_t* library) {
    bool is_system = group->id == typedef_group_id;
    bool full_check = session->development_env && !is_system && session->run_mode != mode_import &&
                      session->run_mode != mode_build;
    if (full_check) {
        std::uint32_t result = resolve_inherited_types(session, group);
        if (result != 1) return result != 0;
    }
    if (!is_system && !has_main_class(session, group)) return false;
    objmgr::bind_native_tables(session, group, entry, library);
    if (full_check) return refresh(session, group, true) != 0;
    objmgr::renumber_ancestors(session, group);
    load_vtables(session, group, true);
    return objmgr::fits_ancestors(session, group);
}

}  // namespace

std::uint32_t ob_refresh_group_if_ancestor_modified(COB_THIS* session, ob_group* group, bool free_overrides) {
    std::uint32_t result = refresh(session, group, free_overrides);
    if (result == 0) ob_remove_group(session, group);
    return result;
}

ob_flag ob_complete_loaded_group(COB_THIS* session, ob_group* group, const char16_t* entry,
                                 const char16_t* library, std::uint32_t load_state) {
    if (load_state == load_symbols_only) return 1;
    if (!complete(session, group, entry, library)) return 0;
    if (shr_trace_category_on(session->trace, trace::group_dump)) ob_dump_group(session, group);
    return 1;
}
