#include "objmgr/companions.h"

#include "groups.h"
#include "objmgr/editing.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/names.h"
#include "objmgr/openentry.h"
#include "objmgr/tracecategories.h"
#include "shr/library.h"

using namespace objmgr;

namespace {

bool holds(const libraries::open_library& library, const char16_t* entry) {
    return library && !shr_lib_entry_missing(library.get(), entry);
}

enum class copied { nothing, without_source, whole };

// Copies an entry with its companions; after a failure the target stays as it was. Resources and properties
// that only the target has are deleted: they belong to another object.
copied copy_together(const char16_t* entry, const companions& others, shr_lib* from, shr_lib* to) {
    if (shr_lib_begin(to) != SHR_LIB_OK || shr_lib_entry_copy(from, to, entry) != SHR_LIB_OK)
        return copied::nothing;
    std::int32_t source = SHR_LIB_OK;
    if (!others.source.empty()) source = shr_lib_entry_copy(from, to, others.source.c_str());
    if (source != SHR_LIB_OK && source != SHR_LIB_NO_ENTRY) return copied::nothing;
    for (const std::u16string& each : {others.resources, others.properties}) {
        if (each.empty()) continue;
        std::int32_t result = shr_lib_entry_copy(from, to, each.c_str());
        if (result == SHR_LIB_NO_ENTRY) result = shr_lib_entry_delete(to, each.c_str());
        if (result != SHR_LIB_OK && result != SHR_LIB_NO_ENTRY) return copied::nothing;
    }
    if (shr_lib_commit(to) != SHR_LIB_OK) return copied::nothing;
    return source == SHR_LIB_OK ? copied::whole : copied::without_source;
}

bool delete_together(const char16_t* entry, const companions& others, shr_lib* from) {
    for (const std::u16string& each :
         {std::u16string(entry), others.source, others.resources, others.properties}) {
        std::int32_t result = each.empty() ? SHR_LIB_OK : shr_lib_entry_delete(from, each.c_str());
        if (result != SHR_LIB_OK && result != SHR_LIB_NO_ENTRY) return false;
    }
    return shr_lib_commit(from) == SHR_LIB_OK;
}

}  // namespace

companions objmgr::companions_of(std::u16string_view entry) {
    companions found;
    std::u16string name(name_part(entry));
    if (!name.empty()) found.properties = name + u".prp";
    std::u16string source = source_entry_name(entry);
    if (source == entry) return found;
    switch (shr_fold_case(source.back())) {
        case u'a': found.resources = name + u".pra"; break;
        case u'u':
        case u'w': found.resources = name + u".bin"; break;
    }
    found.source = std::move(source);
    return found;
}

bool objmgr::delete_with_companions(COB_THIS* session, const char16_t* entry) {
    if (!ob_lib_entry_delete(session, entry)) return false;
    companions others = companions_of(entry);
    if (!others.source.empty() && ob_lib_entry_delete(session, others.source.c_str()) &&
        !others.resources.empty())
        ob_lib_entry_delete(session, others.resources.c_str());
    if (!others.properties.empty()) ob_lib_entry_delete(session, others.properties.c_str());
    return true;
}

stored_place objmgr::place_of_entry(COB_THIS* session, const ob_group* group) {
    if (group->stored_library &&
        holds(libraries::open(group->stored_library, SHR_LIB_READ), group->stored_entry))
        return {group->stored_library, group->stored_entry};
    const ob_group_slot* slot = slot_of(session, group->id);
    if (!slot || !slot->library || !slot->entry_name) return {};
    return {slot->library->name, slot->entry_name};
}

void objmgr::keep_place_of_entry(COB_THIS* session, const ob_group* from, ob_group* group) {
    stored_place place = place_of_entry(session, from);
    group->stored_entry = shr_heap_strdup(session->heap, place.entry.c_str(), group->subpool);
    group->stored_library =
        group->stored_entry ? shr_heap_strdup(session->heap, place.library.c_str(), group->subpool) : nullptr;
}

ob_flag ob_delete_lib_entry_with_source(COB_THIS* session, const char16_t* library, const char16_t* entry) {
    shr::trace_scope trace(session->trace, trace::io, "ob_delete_lib_entry_with_source");
    if (ob_open_lib_for_write(session, library)) return 0;
    bool deleted = shr_lib_begin(session->entry->library) == SHR_LIB_OK &&
                   delete_with_companions(session, entry) &&
                   shr_lib_commit(session->entry->library) == SHR_LIB_OK;
    ob_close_lib(session);
    return deleted;
}

ob_flag ob_copy_lib_entry_with_companions(COB_THIS*, const char16_t* entry, const char16_t* from,
                                          const char16_t* to) {
    const auto source = libraries::open(from, SHR_LIB_READ), target = libraries::open(to, SHR_LIB_READ_WRITE);
    return source && target &&
           copy_together(entry, companions_of(entry), source.get(), target.get()) == copied::whole;
}

// The source library is locked for writers from the beginning. Its entries are deleted when the target
// library has them safely. Closing a library undoes a transaction that was not committed.
ob_flag ob_move_lib_entry_with_companions(COB_THIS* session, const char16_t* entry, const char16_t* from,
                                          const char16_t* to) {
    shr::trace_scope trace(session->trace, trace::io, "ob_move_lib_entry_with_companions");
    companions others = companions_of(entry);
    const auto source = libraries::open(from, SHR_LIB_READ_WRITE);
    if (!holds(source, entry)) return 0;
    if (shr_lib_same_file(from, to)) return others.source.empty() || holds(source, others.source.c_str());
    const auto target = libraries::open(to, SHR_LIB_READ_WRITE);
    if (!target || shr_lib_begin(source.get()) != SHR_LIB_OK) return 0;
    copied result = copy_together(entry, others, source.get(), target.get());
    return result != copied::nothing && delete_together(entry, others, source.get()) &&
           result == copied::whole;
}
