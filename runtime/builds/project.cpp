/*
 * Links an application in build mode and works out which groups and resources belong to the
 * result. Linking leaves marks in the session's group table, from which `collect_resources`
 * gathers group ids and then the resources of these groups. Since that can link more groups, it
 * repeats until no new ones appear. The session holds the mode, the request and the marks, so the
 * destructor has to restore it.
 */
#include "project.h"

#include "objmgr/elements.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "systemtypes/gridlet.h"

namespace builds {

project::project(COB_THIS* session, const OB_BUILD_REQUEST& request)
    : session_(session), mode_(ob_set_mode(session, mode_build)), leftovers_(session), resources_(session) {
    // Only the address is stored, so the request must outlive the project.
    session->linking->request = &request;
    session->linking->has_failed = 0;
    clear();
}

project::~project() {
    // The symbols are freed while the slots still exist, before `clear` releases the groups. The
    // exchange leaves null behind, so no slot keeps a freed pointer.
    for (std::uint32_t id = 0; id < session_->group_table_size; ++id)
        shr_heap_free(session_->heap, std::exchange(session_->group_table[id].linker_symbols, nullptr));
    session_->linking->request = nullptr;
    ob_set_mode(session_, mode_);
    clear();
}

// Releases all groups except locked ones, on which the development environment may be working.
void project::clear() {
    ob_free_liblist_entry_lists(session_);
    ob_clear_unlocked_groups(session_);
    session_->group_loader->clearGroups(session_, true, no_index, true);
}

ob_group* project::load(const char16_t* library, const char16_t* entry) {
    // Null if either name is missing; `link_further` treats that as a failed link.
    return library && entry ? ob_load_group_by_lib_entry(session_, library, entry, lock_none, 0) : nullptr;
}

bool project::link_application() {
    trace_step(session_, "%ld 'Before doing link'\n");
    ob_group* application = load(session_->default_appl_file, session_->default_appl_name);
    const bool is_linked = application && ob_link_project(session_, application->id);
    trace_step(session_, "%ld 'After doing link'\n");
    return is_linked;
}

// Links a further group. Unresolved references are handled as for the application.
bool project::link_further(ob_group* group) {
    session_->linking->is_active = 1;
    const bool is_linked = group && ob_link_group(session_, group) == 1;
    session_->linking->is_active = 0;
    return is_linked;
}

bool project::link(const OB_BUILD_OBJECT& object) {
    if (object.kind == system_type::gridlet::id) {
        // Gridlets aren't linked. Their names are kept until `collect_resources`, which is where a
        // missing one is noticed.
        gridlets_.push_back(object.name);
        return true;
    }
    const shr::heap_owner entry(session_->heap, ob_get_qualified_name(session_, object.name, object.kind));
    const std::u16string library =
        object.library ? object.library : library_with(session_, entry ? entry.get() : u"");
    return link_further(load(library.c_str(), entry.get()));
}

// Adds the linked groups to `groups_` and returns the new ones.
std::vector<std::uint16_t> project::note_linked_groups() {
    std::vector<std::uint16_t> added;
    for (std::uint32_t id = typedef_group_id + 1; id < session_->group_table_size; ++id) {
        const ob_group_slot& slot = session_->group_table[id];
        // Takes marked groups whose library is neither flagged nor part of the runtime. `insert`
        // reports whether the id is new, so each group is returned only once.
        if (slot.link_mark && !slot.library_flag && slot.library && slot.library->kind != library_runtime &&
            groups_.insert(static_cast<std::uint16_t>(id)).second)
            added.push_back(static_cast<std::uint16_t>(id));
    }
    return added;
}

// Gridlets may call functions that nothing else uses, and these refer to further groups.
bool project::collect_resources() {
    trace_step(session_, "%ld 'Before resolving resources'\n");
    bool is_complete = true;
    for (const std::u16string& each : gridlets_) is_complete &= resources_.add_gridlet(each, nullptr);
    // Ends when a round adds no group. If group 12 has a Gridlet that calls a function in group
    // 15, the first round returns 12, the second 15, and the third nothing.
    for (std::vector<std::uint16_t> added; !(added = note_linked_groups()).empty();) {
        for (const std::uint16_t id : added) {
            ob_group* group = find_group(session_, id);
            is_complete &= group && resources_.add_from(group);
        }
        // The result is ignored on purpose of the flow: a function that can't be linked doesn't
        // make the collection incomplete.
        for (const std::u16string& each : resources_.take_functions())
            link_further(load(library_with(session_, each).c_str(), each.c_str()));
    }
    for (const ob_liblist_entry* each : objmgr::elements<ob_liblist_entry>(session_->liblist))
        if (each->kind == library_listed) resources_.add_pipelines(each->name);
    // `groups_` holds ids rather than pointers, so it stays usable after the groups are released.
    ob_clear_unlocked_groups(session_);
    return is_complete;
}

}  // namespace builds
