// New groups, and whole group tables: what the development tools and the start of an executable need of a
// loader.
#include <ctime>

#include "groups.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"

using stage = OB_GroupReference::stage;

ob_group* OB_GroupLoader::createGroup(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                      std::uint32_t lock_state, std::uint32_t load_state) {
    std::u16string name(objmgr::name_part(entry));
    ob_group* group = ob_create_group_structure(session, name.c_str());
    if (!group) return nullptr;
    if (registerGroup(session, group, {library, entry, lock_state, load_state}) < 0) {
        ob_del_group_structure(session, group);
        return nullptr;
    }
    group->system_type = objmgr::system_type_of(entry);
    ob_touch_group_time(session, group);
    group->unsaved = 1;
    // An existing entry that the group will replace may have properties, which are not the group's.
    group->properties = no_property_list;
    return group;
}

void OB_GroupLoader::forget(COB_THIS* session, std::uint16_t id) {
    ob_group* unused = nullptr;
    {
        std::lock_guard lock(lock_);
        OB_GroupReference* reference = reference_at(id);
        if (!reference || reference->count) return;
        (reference->library ? *reference->library : unplaced_).remove(reference->entry_name, reference);
        unused = reference->group;
        references_[id].reset();
    }
    if (unused) objmgr::let_go(session, unused);
}

// Takes groups out of the session, and frees their ids unless other sessions use them.
void OB_GroupLoader::clearGroups(COB_THIS* session, bool keep_typedef, std::uint16_t kept_id,
                                 bool keep_locked) {
    std::uint32_t end;
    {
        std::lock_guard lock(lock_);
        end = next_id_;
    }
    for (std::uint32_t each = 0; each < end; ++each) {
        auto id = static_cast<std::uint16_t>(each);
        if (id == kept_id || (id == typedef_group_id && keep_typedef)) continue;
        if (keep_locked && ob_is_group_locked(session, id)) continue;
        ob_clear_group_slot(session, session->group_table, id);
        if (id != typedef_group_id) forget(session, id);
    }
    std::lock_guard lock(lock_);
    while (next_id_ > typedef_group_id + 1u && !reference_at(next_id_ - 1)) --next_id_;
}

// Gives the i-th name the id i; an empty name leaves the id free. When the loader's other sessions know the
// ids by other names, this session gets a loader of its own.
ob_status OB_GroupLoader::loadGroupTable(COB_THIS* session, const char16_t* names, std::uint32_t count) {
    std::vector<const char16_t*> entries;
    for (; entries.size() < count; names += std::char_traits<char16_t>::length(names) + 1)
        entries.push_back(names);
    if (count == 0 || count > no_index || !shr_text_same_name(entries[0], typedef_entry_name))
        return status::fail;
    for (std::uint32_t id = 0; id < session->group_table_size; ++id)
        if (id != typedef_group_id)
            ob_clear_group_slot(session, session->group_table, static_cast<std::uint16_t>(id));

    {
        std::unique_lock lock(lock_);
        bool fits = true;
        for (std::uint32_t id = 0; id < count; ++id) {
            const OB_GroupReference* there = reference_at(id);
            if (there && *entries[id] && !shr_text_same_name(there->entry_name, entries[id])) fits = false;
        }
        if (!fits) {
            // Unlocks first: when no other session uses this loader, renewing frees it.
            lock.unlock();
            OB_GroupLoader* own = objmgr::renew_loader(session);
            ob_status result = own->loadGroupTable(session, entries[0], count);
            own->Release();
            return result;
        }
        for (std::uint32_t id = 1; id < count; ++id)
            if (*entries[id] && !reference_at(id))
                make_reference(static_cast<std::uint16_t>(id),
                               entries[id][0] == u'_' ? libraries_.front().get() : nullptr, entries[id]);
    }
    while (session->group_table_size < count) ob_grow_group_table(session);
    for (std::uint32_t id = 1; id < count; ++id)
        if (*entries[id])
            objmgr::name_slot(session, static_cast<std::uint16_t>(id), entries[id],
                              entries[id][0] == u'_' ? libraries_.front()->name.c_str() : nullptr);
    return status::ok;
}
