// Which entry of which library declares a global name: one table for each library, in the order of the list.
// The development tools order their compilations by it.
#include "groups.h"
#include "objmgr/elements.h"
#include "objmgr/librarylist.h"
#include "objmgr/names.h"

using objmgr::elements;

namespace {

struct library_names {
    std::u16string library;
    objmgr::name_map<ob_global_decl_entry> entries;  // by entry names without extension
};

}  // namespace

shr_list* ob_build_global_decl_hashes(COB_THIS* session, shr_subpool subpool) {
    shr_list* tables = shr_list_create(session->heap, subpool);
    for (const ob_liblist_entry* library : elements<ob_liblist_entry>(session->liblist)) {
        auto* const table = new library_names{library->name, {}};
        if (!tables || !shr_list_append(tables, table)) {
            delete table;
            break;
        }
        shr_list* names = ob_get_object_entries_of_lib(session, library->name, true, false);
        for (const char16_t* entry : elements<char16_t>(names)) {
            const auto [place, is_new] = table->entries.try_emplace(std::u16string(objmgr::name_part(entry)));
            if (is_new) place->second = {place->first.c_str(), table->library.c_str()};
        }
        if (names) ob_free_entry_name_list(session, names);
    }
    return tables;
}

const ob_global_decl_entry* ob_find_global_decl_in_hashes(COB_THIS*, shr_list* list, const char16_t* name) {
    for (const library_names* table : elements<library_names>(list))
        if (const auto found = table->entries.find(name); found != table->entries.end())
            return &found->second;
    return nullptr;
}

void ob_free_global_decl_hashes(COB_THIS*, shr_list* list) {
    for (const library_names* table : elements<library_names>(list)) delete table;
    shr_list_destroy(list);
}
