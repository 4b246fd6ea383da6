// The library list of a session. The runtime's own library comes first, then those that the host named.
// Libraries of other groups that the session uses are listed, too, but names in scripts are not looked up
// there.
#include "objmgr/librarylist.h"

#include "groups.h"
#include "listednames.h"
#include "objects/spareobjects.h"
#include "objmgr/calls.h"
#include "objmgr/elements.h"
#include "objmgr/loader.h"
#include "objmgr/tracecategories.h"
#include "sessiongroups.h"

using objmgr::elements;

namespace {

// The lists hold each group id plus one in place of a pointer, because a null element would end a
// walk through the list. Element 1 stands for group 0 and element 6 for group 5.
std::uint16_t group_id_of(const void* element) {
    return static_cast<std::uint16_t>(reinterpret_cast<std::uintptr_t>(element) - 1);
}

// The pointers belong to the records in the list and are valid only as long as those records.
// Runtime and implicit libraries are left out.
std::vector<const char16_t*> listed_libraries(COB_THIS* session) {
    std::vector<const char16_t*> names;
    for (const ob_liblist_entry* library : elements<ob_liblist_entry>(session->liblist))
        if (library->kind == library_listed) names.push_back(library->name);
    return names;
}

bool has_locked_group(COB_THIS* session, const ob_liblist_entry* library) {
    for (const void* id : elements<void>(library->group_ids))
        if (ob_is_group_locked(session, group_id_of(id))) return true;
    return false;
}

// Whether a routine of the group is running or it has objects; a global function runs without an object.
bool is_needed(COB_THIS* session, std::uint16_t group_id) {
    // Finds routines that run without an object, which the count of live instances below would
    // miss.
    for (const ob_routine_instance* each = session->call_stack_list; each; each = each->below)
        if (each->group_id == group_id) return true;
    // Spare objects go first, so that they do not make a group look needed in the count below.
    objmgr::free_spares(session);
    const ob_group_slot* slot = objmgr::slot_of(session, group_id);
    return slot && slot->live_instances;
}

// Asks for a loader that fits the present list, so the list must be complete before. The result
// carries a reference that the caller has to release.
OB_GroupLoader* take_loader(COB_THIS* session, bool force_new) {
    std::vector<const char16_t*> names = listed_libraries(session);
    return OB_GroupLoaderFactory::getInstance().getLoader(
        session, names.data(), static_cast<std::uint32_t>(names.size()), false, true, force_new);
}

// Gives the session the loader for its new list of libraries.
void change_loader(COB_THIS* session) {
    // Used only for its address in the trace.
    OB_GroupLoader* former = session->group_loader;
    OB_GroupLoader* loader = take_loader(session, false);
    trace_line(session, trace::loader, "SetLibList:Loader-New 0x%08x Old 0x%08x ObThis 0x%08x\n",
               trace_address(loader), trace_address(former), trace_address(session));
    // Gives back the reference that getLoader() added for its caller; the loader is not used here
    // afterwards.
    loader->Release();
    // Classes found under the former list may come from a library that is gone or now stands in
    // another place.
    objmgr::forget_found_classes(session);
}

// Adds a library to the session's list: its record from the old list, with its groups, or a new one.
void list_library(COB_THIS* session, shr_list* old, const char16_t* name, std::uint32_t kind) {
    // The search leaves the old list's position on the record it finds, and the removal below
    // relies on that. Do not walk the old list in between.
    ob_liblist_entry* library = old ? ob_liblist_find_library(session, name, old) : nullptr;
    if (!library) {
        ob_liblist_add_library(session, session->liblist, name, kind);
        return;
    }
    shr_list_remove_current(old);
    // The kind follows the new use: an implicit library that the host now names becomes a listed
    // one and keeps its groups.
    library->kind = kind;
    shr_list_append(session->liblist, library);
}

}  // namespace

// Makes a new loader even when one for the same libraries exists. The caller has to release the
// reference it gets.
OB_GroupLoader* objmgr::renew_loader(COB_THIS* session) { return take_loader(session, true); }

// Returns the first record with that name, or null. On a match the list's current element is that
// record, so shr_list_remove_current() can take it out.
ob_liblist_entry* ob_liblist_find_library(COB_THIS*, const char16_t* name, shr_list* list) {
    for (void* each = shr_list_first(list); each; each = shr_list_next(list)) {
        auto* library = static_cast<ob_liblist_entry*>(each);
        if (shr_text_same_name(library->name, name)) return library;
    }
    return nullptr;
}

// Appends a record with its own copy of the name and an empty list of groups. Returns null, with
// the list unchanged, when there is no memory for the record.
ob_liblist_entry* ob_liblist_add_library(COB_THIS* session, shr_list* list, const char16_t* name,
                                         std::uint32_t kind) {
    void* block = shr_heap_alloc(session->heap, sizeof(ob_liblist_entry), session->list_subpool);
    if (!block) return nullptr;
    // The record is built in a block from the session's heap, so it is freed with shr_heap_free()
    // and not with delete.
    auto* library = new (block) ob_liblist_entry{};
    library->kind = kind;
    library->name = shr_heap_strdup(session->heap, name, session->list_subpool);
    library->group_ids = shr_list_create(session->heap, session->list_subpool);
    shr_list_append(list, library);
    return library;
}

// Removes one occurrence of the id; a library without that group stays as it is.
void ob_liblist_remove_group_id(COB_THIS*, ob_liblist_entry* library, std::uint16_t group_id) {
    shr_list* ids = library->group_ids;
    for (void* each = shr_list_first(ids); each; each = shr_list_next(ids)) {
        if (group_id_of(each) != group_id) continue;
        shr_list_remove_current(ids);
        return;
    }
}

// Frees the record but does not take it out of its list, which is up to the caller. The table
// serves as a switch: when it is null, the slots of ordinary groups are left alone; otherwise they
// are cleared in the session's own table.
void ob_liblist_free_library(COB_THIS* session, ob_liblist_entry* library, ob_group_slot* table) {
    for (const void* each : elements<void>(library->group_ids)) {
        std::uint16_t id = group_id_of(each);
        if (id >= session->group_table_size) continue;
        // The slot of the system classes is not cleared here and only loses its library.
        // ob_set_liblist() recognizes it by that null and clears it afterwards.
        if (id == typedef_group_id)
            session->group_table[id].library = nullptr;
        else if (table)
            ob_clear_group_slot(session, session->group_table, id);
    }
    shr_list_destroy(library->group_ids);
    // The entry names were made with new, unlike the rest of the record, which comes from the
    // session's heap.
    delete library->entry_names;
    shr_heap_free(session->heap, library->name);
    shr_heap_free(session->heap, library);
}

void ob_liblist_free(COB_THIS* session, shr_list* list, ob_group_slot* table) {
    for (ob_liblist_entry* library : elements<ob_liblist_entry>(list))
        ob_liblist_free_library(session, library, table);
    shr_list_destroy(list);
}

// Groups of libraries that remain in the list are kept, whatever the last argument says: objects and class
// handles refer to them.
std::int32_t ob_set_liblist(COB_THIS* session, const char16_t* const* names, std::uint32_t count,
                            std::uint32_t) {
    shr::trace_scope trace(session->trace, trace::loader, "ob_set_liblist");
    shr_list* old;
    {
        // Covers the exchange and the rebuilding, so that whoever takes the session lock meets
        // either the old list or the finished new one.
        objmgr::session_lock lock(session);
        old = std::exchange(session->liblist, shr_list_create(session->heap, session->list_subpool));
        // getLoader() picks its first library by the same rule; the two must agree.
        list_library(
            session, old,
            session->groups->vm_library_name ? session->groups->vm_library_name : runtime_library_name,
            library_runtime);
        // Records move from the old list in the order of the names. With runtime, A, B, C before
        // and the names C, A, the new list is runtime, C, A, while B stays in the old list and is
        // freed with its groups.
        for (std::uint32_t i = 0; i < count; ++i) list_library(session, old, names[i], library_listed);
        // An implicit library is carried over only while one of its groups is locked. The others
        // stay in the old list and lose their groups below.
        for (const ob_liblist_entry* left : elements<ob_liblist_entry>(old))
            if (left->kind == library_implicit && has_locked_group(session, left))
                list_library(session, old, left->name, library_implicit);
    }
    // The old list is null at the first call. Otherwise it now holds just the records that nobody
    // took over. This has to come before the check of the system classes, whose library it may set
    // to null.
    if (old) ob_liblist_free(session, old, session->group_table);
    // System classes of a library that is gone make room for those of the new one.
    if (ob_group_slot* classes = objmgr::slot_of(session, typedef_group_id); classes && !classes->library)
        ob_clear_group_slot(session, session->group_table, typedef_group_id);
    // Comes last, because the loader is chosen by the names in the new list.
    change_loader(session);
    return 1;
}

// Returns 1, or -2 without any change when the session has no loader or no list yet or no names
// are given.
std::int32_t ob_add_liblist(COB_THIS* session, const char16_t* const* names, std::uint32_t count) {
    shr::trace_scope trace(session->trace, trace::loader, "ob_add_liblist");
    if (!session->group_loader || !session->liblist || !names || !count) return -2;
    {
        objmgr::session_lock lock(session);
        for (std::uint32_t i = 0; i < count; ++i) {
            const ob_liblist_entry* there = ob_liblist_find_library(session, names[i], session->liblist);
            // Libraries that are already listed, and the runtime's own, keep their place. An
            // implicit one moves to the end and becomes listed, so names are looked up there after
            // the libraries that were listed before.
            if (!there || there->kind == library_implicit)
                list_library(session, session->liblist, names[i], library_listed);
        }
    }
    change_loader(session);
    return 1;
}

// Returns one block: the pointers, then the names.
char16_t** ob_get_liblist(COB_THIS* session, std::uint32_t* count) {
    // The count covers the libraries that the host named, not the runtime's own or the implicit
    // ones.
    std::vector<const char16_t*> names = listed_libraries(session);
    *count = static_cast<std::uint32_t>(names.size());
    return objmgr::pack_names(session, {names.begin(), names.end()}, 0);
}

// Copies the names, so the result stays valid when the list changes.
std::vector<std::u16string> objmgr::libraries_of(COB_THIS* session) {
    const std::vector<const char16_t*> names = listed_libraries(session);
    return {names.begin(), names.end()};
}

// Tells whether the list could be cut down to these names without losing a group that is in use: 1
// if so, -2 if not. Only the marks change, and names that are not in the list yet do not matter.
std::int32_t ob_validate_liblist(COB_THIS* session, const char16_t* const* names, std::uint32_t count) {
    std::vector<ob_liblist_entry*> libraries = elements<ob_liblist_entry>(session->liblist);
    // Marks of an earlier call would make a library look as if it were named now.
    for (ob_liblist_entry* library : libraries) library->mark = 0;
    for (std::uint32_t i = 0; i < count; ++i)
        if (ob_liblist_entry* kept = ob_liblist_find_library(session, names[i], session->liblist))
            kept->mark = 1;
    for (const ob_liblist_entry* library : libraries) {
        // The runtime's own library stays in any new list, so its groups are not at stake.
        if (library->mark || library->kind == library_runtime) continue;
        for (const void* id : elements<void>(library->group_ids)) {
            if (is_needed(session, group_id_of(id))) return -2;
        }
    }
    return 1;
}

void ob_set_default_appl(COB_THIS* session, const char16_t* library, const char16_t* application) {
    // The session keeps the name with its ending, so "orders" becomes "orders.apl";
    // application_name() takes the ending off again.
    std::u16string entry = std::u16string(application) + u".apl";
    char16_t* file = shr_heap_strdup(session->heap, library, session->list_subpool);
    char16_t* name = shr_heap_strdup(session->heap, entry.c_str(), session->list_subpool);
    // Both copies are made before the former strings are freed, so the arguments may point to
    // those very strings.
    shr_heap_free(session->heap, std::exchange(session->default_appl_file, file));
    shr_heap_free(session->heap, std::exchange(session->default_appl_name, name));
    objmgr::forget_found_classes(session);
}

std::u16string objmgr::application_name(COB_THIS* session) {
    std::u16string name = session->default_appl_name ? session->default_appl_name : default_application;
    // Cuts at the last dot only: "a.b.apl" gives "a.b". Without a dot, rfind() returns npos and
    // the whole name remains.
    return name.substr(0, name.rfind(u'.'));
}

void ob_free_liblist_entry_lists(COB_THIS* session) {
    // The pointer is set to null as the names are deleted, so that ob_liblist_free_library() does
    // not delete them a second time.
    for (ob_liblist_entry* library : elements<ob_liblist_entry>(session->liblist))
        delete std::exchange(library->entry_names, nullptr);
    objmgr::forget_found_classes(session);
}
