// Groups and their entries in libraries: saving, copying, moving and deleting.
#include "groups.h"
#include "objmgr/companions.h"
#include "objmgr/editing.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/tracecategories.h"
#include "shr/dynlib.h"
#include "sourcecontrol.h"
#include "systemtypes/windows.h"

using namespace objmgr;

namespace {

constexpr ob_class_id window_class = system_type::window::id;

void tell_source_control(const char16_t* library, ob_group* group) {
    constexpr std::uint32_t interface_version = 4, saved = 1;
    HMODULE module = shr_load_library(u"ovSourceControl190.dll");
    if (!module) return;
    auto create = reinterpret_cast<create_source_control*>(
        shr_get_proc_address(module, "CreateSourceControlInterface"));
    if (source_control* control = create ? create(interface_version) : nullptr) {
        control->saved(library, group->types, saved);
        control->release();
    }
    shr_free_library(module);
}

// Writes the group's entries, and moves the group to that library.
bool save(COB_THIS* session, std::uint16_t group_id, const char16_t* library, const char16_t* comment) {
    session->last_status = 0;
    if (std::uint32_t failure = ob_write_group_entries(session, library, group_id, 1, comment)) {
        session->last_status = failure;
        return false;
    }
    bool moved = ob_move_group(session, group_id, library);
    ob_group* group = find_group(session, group_id);
    group->stored_library = group->stored_entry = nullptr;
    return moved;
}

}  // namespace

ob_flag ob_group_save(COB_THIS* session, std::uint16_t group_id, const char16_t* library,
                      const char16_t* comment) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_group_save");
    ob_group* group = find_group(session, group_id);
    if (!group) return 0;
    trace_line(session, trace::groups, "Group : %s\n", group->name());
    if (!save(session, group_id, library, comment)) return 0;
    tell_source_control(library, group);
    return 1;
}

ob_flag ob_group_save_win(COB_THIS* session, std::uint16_t group_id, const char16_t* library,
                          const char16_t* comment, std::uint32_t window_flag) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_group_save_win");
    ob_group* group = find_group(session, group_id);
    if (!group) return 0;
    trace_line(session, trace::groups, "Group : %s\n", group->name());
    if (group->system_type == window_class)
        group->flags = static_cast<std::uint16_t>((group->flags & ~2) | (window_flag & 1) << 1);
    return save(session, group_id, library, comment);
}

ob_flag ob_copy_group_with_name(COB_THIS* session, const char16_t* entry, const char16_t* from,
                                const char16_t* to) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_copy_group_with_name");
    trace_line(session, trace::groups, "Group : %s\n", entry);
    ob_flag copied = ob_copy_lib_entry_with_companions(session, entry, from, to);
    ob_free_liblist_entry_lists(session);
    return copied;
}

ob_flag ob_move_group_with_name(COB_THIS* session, const char16_t* entry, const char16_t* from,
                                const char16_t* to) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_move_group_with_name");
    trace_line(session, trace::groups, "Group : %s\n", entry);
    ob_flag moved = ob_move_lib_entry_with_companions(session, entry, from, to);
    ob_free_liblist_entry_lists(session);
    return moved;
}

ob_flag ob_delete_group(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_delete_group");
    trace_line(session, trace::groups, "Group ID: %d\n", std::uint32_t{group_id});
    const ob_group_slot* slot = slot_of(session, group_id);
    if (!slot || !slot->entry_name || !slot->library) return 0;
    ob_flag deleted = ob_delete_lib_entry_with_source(session, slot->library->name, slot->entry_name);
    ob_free_liblist_entry_lists(session);
    return deleted;
}

ob_flag ob_delete_group_with_name(COB_THIS* session, const char16_t* library, const char16_t* name,
                                  std::uint16_t system_type) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_delete_group_with_name");
    trace_line(session, trace::groups, "Group : %s\n", name);
    shr::heap_owner entry(session->heap, ob_get_qualified_name(session, name, system_type));
    if (!entry) return 0;
    ob_flag deleted = ob_delete_lib_entry_with_source(session, library, entry.get());
    if (ob_index id = ob_find_group_id_in_lib(session, library, entry.get()); id != no_index)
        ob_clear_group_slot(session, session->group_table, id);
    ob_free_liblist_entry_lists(session);
    return deleted;
}
