// Names of library entries, whose extension tells the kind of object, and lists of these names.
#include "groups.h"
#include "objmgr/elements.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/openentry.h"
#include "shr/library.h"
#include "systemtypes/gridlet.h"
#include "systemtypes/windows.h"

using objmgr::elements;

namespace {

struct entry_kind {
    std::uint16_t system_type;
    std::u16string_view extension;
};
constexpr entry_kind entry_kinds[] = {{system_type::function_object::id, u"fun"},
                                      {system_type::structure::id, u"str"},
                                      {system_type::userobject::id, u"udo"},
                                      {system_type::application::id, u"apl"},
                                      {system_type::window::id, u"win"},
                                      {system_type::gridlet::id, u"gto"},
                                      {system_type::menu::id, u"men"},
                                      {system_type::remoteproxy::id, u"xxy"}};

// Returns the names of the entries that match the pattern; null when the library can't be opened.
shr_list* list_entries(COB_THIS* session, const char16_t* library, const char16_t* pattern) {
    shr_list* names = shr_list_create(session->heap, session->record_subpool);
    if (names && ob_enum_lib_entries(session, library, names, ob_get_group_in_list, pattern)) return names;
    if (names) shr_list_destroy(names);
    return nullptr;
}

void free_names(COB_THIS* session, shr_list* names) {
    for (char16_t* name : elements<char16_t>(names)) shr_heap_free(session->heap, name);
    if (names) shr_list_destroy(names);
}

// Returns the library and name of each entry of a kind, in one library or in all that are listed.
std::vector<std::pair<const char16_t*, std::u16string>> objects_of(COB_THIS* session,
                                                                   std::uint16_t system_type,
                                                                   const char16_t* only_library) {
    std::vector<std::pair<const char16_t*, std::u16string>> found;
    shr::heap_owner pattern(session->heap, ob_build_entry_pattern(session, system_type));
    auto add = [&](const char16_t* library) {
        shr_list* names = list_entries(session, library, pattern.get());
        for (const char16_t* name : elements<char16_t>(names)) found.emplace_back(library, name);
        free_names(session, names);
    };
    if (only_library) add(only_library);
    for (const ob_liblist_entry* library : elements<ob_liblist_entry>(session->liblist))
        if (!only_library && library->kind == library_listed) add(library->name);
    return found;
}

bool is_object_entry(std::u16string_view entry, bool applications, bool gridlets) {
    std::u16string_view extension = objmgr::extension_of(entry);
    if (extension.size() != 3) return false;
    for (const entry_kind& kind : entry_kinds) {
        if (!shr::same_name(kind.extension, extension)) continue;
        return kind.extension == u"apl" ? applications : kind.extension != u"gto" || gridlets;
    }
    return false;
}

}  // namespace

std::uint16_t objmgr::system_type_of(std::u16string_view entry) {
    for (const entry_kind& kind : entry_kinds)
        if (shr::same_name(kind.extension, extension_of(entry))) return kind.system_type;
    return 0;
}

std::u16string_view objmgr::entry_extension(std::uint16_t system_type) {
    for (const entry_kind& kind : entry_kinds)
        if (kind.system_type == system_type) return kind.extension;
    return u"grp";
}

char16_t** objmgr::pack_names(COB_THIS* session, const std::vector<std::u16string_view>& names,
                              shr_subpool subpool) {
    std::size_t size = names.size() * sizeof(char16_t*);
    for (std::u16string_view name : names) size += (name.size() + 1) * sizeof(char16_t);
    auto** pointers = static_cast<char16_t**>(shr_heap_alloc(session->heap, size, subpool));
    if (!pointers) return nullptr;
    auto* text = reinterpret_cast<char16_t*>(pointers + names.size());
    for (std::size_t i = 0; i < names.size(); ++i) {
        pointers[i] = text;
        text = std::copy(names[i].begin(), names[i].end(), text);
        *text++ = 0;
    }
    return pointers;
}

char16_t* ob_get_qualified_name(COB_THIS* session, const char16_t* name, std::uint16_t system_type) {
    std::u16string entry = name;
    entry += u'.';
    entry += objmgr::entry_extension(system_type);
    return shr_heap_strdup(session->heap, entry.c_str(), session->record_subpool);
}

// The extension of a source is "sr" and the first letter of the entry's own, but "zur" for Gridlet objects.
// Groups without a main object have no source.
std::u16string objmgr::source_entry_name(std::u16string_view entry) {
    std::u16string name(entry);
    std::u16string_view extension = extension_of(entry);
    if (extension.size() >= 3 && !shr::same_name(extension, u"grp")) {
        name.resize(name.size() - extension.size());
        name += shr::same_name(extension, u"gto") ? u"zur" : std::u16string{u's', u'r', extension[0]};
    }
    return name;
}

char16_t* ob_get_source_entry_name(COB_THIS* session, const char16_t* entry) {
    return shr_heap_strdup(session->heap, objmgr::source_entry_name(entry).c_str(), session->record_subpool);
}

char16_t* ob_build_entry_pattern(COB_THIS* session, std::uint16_t system_type) {
    std::u16string pattern = u".+\\.";
    pattern += objmgr::entry_extension(system_type);
    pattern += u'$';
    return shr_heap_strdup(session->heap, pattern.c_str(), session->record_subpool);
}

ob_flag ob_enum_lib_entries(COB_THIS* session, const char16_t* library, shr_list* list,
                            void (*callback)(const shr_lib_entry* entry, void* session),
                            const char16_t* pattern) {
    objmgr::library_aside aside(session);
    if (ob_open_lib_for_read(session, library)) return 0;
    shr_list* outer = std::exchange(session->entry->names, list);
    shr_lib_enum_entries(session->entry->library, pattern, callback, session);
    session->entry->names = outer;
    ob_close_lib(session);
    return 1;
}

void ob_get_group_in_list(const shr_lib_entry* entry, void* context) {
    auto* session = static_cast<COB_THIS*>(context);
    char16_t* name = shr_heap_strdup(session->heap, entry->name, session->record_subpool);
    if (name) shr_list_append(session->entry->names, name);
}

shr_list* ob_get_object_entries_of_lib(COB_THIS* session, const char16_t* library, bool applications,
                                       bool gridlets) {
    shr_list* names = list_entries(session, library, nullptr);
    if (!names) return nullptr;
    shr_list* objects = shr_list_create(session->heap, session->record_subpool);
    for (char16_t* name : elements<char16_t>(names)) {
        if (objects && is_object_entry(name, applications, gridlets))
            shr_list_append(objects, name);
        else
            shr_heap_free(session->heap, name);
    }
    shr_list_destroy(names);
    return objects;
}

void ob_free_entry_name_list(COB_THIS* session, shr_list* list) { free_names(session, list); }

char16_t** ob_get_objnames_of_class_in_lib(COB_THIS* session, std::uint16_t system_type, std::uint32_t* count,
                                           const char16_t* library) {
    auto objects = objects_of(session, system_type, library);
    std::vector<std::u16string_view> names;
    for (const auto& [place, entry] : objects) names.push_back(objmgr::name_part(entry));
    *count = static_cast<std::uint32_t>(names.size());
    return objmgr::pack_names(session, names, session->aux_subpool);
}

char16_t** ob_get_objnames_of_class(COB_THIS* session, std::uint16_t system_type, std::uint32_t* count) {
    return ob_get_objnames_of_class_in_lib(session, system_type, count, nullptr);
}

ob_flag ob_has_object_of_class(COB_THIS* session, std::uint16_t system_type) {
    for (const ob_liblist_entry* library : elements<ob_liblist_entry>(session->liblist))
        if (library->kind == library_listed && !objects_of(session, system_type, library->name).empty())
            return 1;
    return 0;
}

ob_class_hndl* ob_get_obj_classhndls_of_class(COB_THIS* session, std::uint16_t system_type,
                                              std::uint32_t* count) {
    auto objects = objects_of(session, system_type, nullptr);
    *count = static_cast<std::uint32_t>(objects.size());
    auto* handles = static_cast<ob_class_hndl*>(
        shr_heap_alloc(session->heap, objects.size() * sizeof(ob_class_hndl), session->aux_subpool));
    if (!handles) *count = 0;
    for (std::uint32_t i = 0; i < *count; ++i) {
        const auto& [library, entry] = objects[i];
        handles[i] = no_class_handle;
        ob_group* group = ob_load_group_by_lib_entry(session, library, entry.c_str(), lock_none, 0);
        if (!group) continue;
        std::u16string name(objmgr::name_part(entry));
        const ob_glbsym_entry* declared = ob_glbsym_decl_search(session, group, name.c_str(), glbsym_class);
        handles[i] = class_handle(group->id, declared ? declared->symbol_id : no_class);
    }
    return handles;
}
