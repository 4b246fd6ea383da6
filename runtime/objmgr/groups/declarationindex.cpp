// Which entry of which library declares a global name: one table for each library, in the order of the list.
// The development tools order their compilations by it.
#include "groups.h"
#include "objmgr/elements.h"
#include "objmgr/librarylist.h"
#include "objmgr/names.h"

using objmgr::elements;

namespace {

constexpr std::uint32_t buckets = 229;

const char16_t* key_of(const void* entry, const void*) {
    return static_cast<const ob_global_decl_entry*>(entry)->name;
}

// The name is cut at its dot, so that the key has no extension.
void add(COB_THIS* session, shr_hash* table, const char16_t* library, const char16_t* entry,
         shr_subpool subpool) {
    shr::heap_owner record(session->heap, static_cast<ob_global_decl_entry*>(shr_heap_alloc(
                                              session->heap, sizeof(ob_global_decl_entry), subpool)));
    shr::heap_owner name(session->heap, shr_heap_strdup(session->heap, entry, subpool));
    shr::heap_owner place(session->heap, shr_heap_strdup(session->heap, library, subpool));
    if (!record || !name || !place) return;
    char16_t* dot = name.get() + objmgr::name_part(entry).size();
    *dot = 0;
    *record.get() = {name.get(), dot, place.get()};
    if (shr_hash_insert(table, record.get()) != 0) return;
    (void)record.release();
    (void)name.release();
    (void)place.release();
}

}  // namespace

shr_list* ob_build_global_decl_hashes(COB_THIS* session, shr_subpool subpool) {
    shr_list* tables = shr_list_create(session->heap, subpool);
    for (const ob_liblist_entry* library : elements<ob_liblist_entry>(session->liblist)) {
        shr_hash* table = tables ? shr_hash_create(buckets, key_of, session->heap, subpool) : nullptr;
        if (!table) break;
        shr_list* names = ob_get_object_entries_of_lib(session, library->name, true, false);
        for (const char16_t* entry : elements<char16_t>(names))
            add(session, table, library->name, entry, subpool);
        if (names) ob_free_entry_name_list(session, names);
        shr_list_append(tables, table);
    }
    return tables;
}

ob_global_decl_entry* ob_find_global_decl_in_hashes(COB_THIS*, shr_list* list, const char16_t* name) {
    for (const shr_hash* table : elements<shr_hash>(list))
        if (void* found = shr_keytable_find(table, name)) return static_cast<ob_global_decl_entry*>(found);
    return nullptr;
}

void ob_free_global_decl_hashes(COB_THIS* session, shr_list* list) {
    for (shr_hash* table : elements<shr_hash>(list)) {
        while (auto* entry = static_cast<ob_global_decl_entry*>(shr_hash_first(table))) {
            shr_hash_remove_current(table);
            shr_heap_free(session->heap, entry->name);
            shr_heap_free(session->heap, entry->library);
            shr_heap_free(session->heap, entry);
        }
        shr_hash_destroy(table);
    }
    shr_list_destroy(list);
}
