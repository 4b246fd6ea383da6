// The group of the system classes in a session, and the end of a session's groups.
#include "groups.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/tracecategories.h"
#include "sessiongroups.h"

ob_flag ob_open_typedef_group(COB_THIS* session, const char16_t* library, const char16_t* entry,
                              std::uint32_t create) {
    shr::trace_scope trace(session->trace, trace::general, "ob_open_typedef_group");
    return OB_GroupLoaderFactory::getInstance().setTypedefGroup(session, library, entry, create) ==
           status::ok;
}

// Gives a session the system classes of its parent when it has none yet. Loaders with the same first library
// have the same ones.
ob_flag ob_share_typedef_group(COB_THIS* session, COB_THIS* parent) {
    shr::trace_scope trace(session->trace, trace::general, "ob_share_typedef_group");
    if (!parent->system_typedef_group || !session->group_loader) return 0;
    session->parent = parent;
    if (!session->system_typedef_group)
        session->group_loader->share_system_classes(session, parent->system_typedef_group);
    ob_add_group_to_session_list(session, session->system_typedef_group);
    return 1;
}

ob_flag ob_unshare_typedef_group(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::general, "ob_unshare_typedef_group");
    if (!session->parent) return 0;
    if (ob_group* group = session->system_typedef_group) ob_remove_group(session, group);
    return 1;
}

void ob_release_group_table(COB_THIS* session) {
    COB_THIS* current = rt_get_current_this();
    if (current != session) rt_set_current_this(session);
    for (std::uint32_t id = 0; id < session->group_table_size; ++id)
        session->group_table[id].library = nullptr;
    // The system classes go last: all others descend from them.
    for (std::uint32_t id = session->group_table_size; id-- > 0;)
        ob_clear_group_slot(session, session->group_table, static_cast<std::uint16_t>(id));
    ob_group_slot* table;
    OB_GroupLoader* loader;
    {
        objmgr::session_lock lock(session);
        table = std::exchange(session->group_table, nullptr);
        loader = std::exchange(session->group_loader, nullptr);
        session->group_table_size = 0;
    }
    shr_heap_free(session->heap, table);
    if (loader) loader->Release();
    if (session->groups->outer) shr_list_destroy(std::exchange(session->groups->outer, nullptr));
    session->current_group = nullptr;
    objmgr::forget_found_classes(session);
    if (current != session) rt_set_current_this(current);
}
