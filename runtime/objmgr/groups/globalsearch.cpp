// Searches the libraries for global names, in the order of the list: in each library first the application,
// if it is there, then the entry that bears the name. Loads the entry's group, whose global symbols tell what
// it declares.
//
// While a program runs, libraries stay as they are: their entry names are kept with the list, and classes
// that were found are remembered by name. The names are also kept while a program is compiled, with those
// that are written meanwhile.
#include "foundclasses.h"
#include "groups.h"
#include "listednames.h"
#include "objmgr/editing.h"
#include "objmgr/elements.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/tracecategories.h"
#include "sessiongroups.h"
#include "shr/library.h"
#include "systemtypes/base.h"

using objmgr::elements;
using objmgr::extension_of;
using objmgr::name_part;

namespace {

struct declaration {
    ob_index id = no_index;
    std::uint16_t type = no_class;  // for a function its class, for a class its system class
    std::uint16_t group_id = no_index;
    bool unusable = false;  // there is an entry of that name, but it can't be loaded

    explicit operator bool() const { return id != no_index; }
};

declaration declared_in(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t kind) {
    const ob_glbsym_entry* found = ob_glbsym_decl_search(session, group, name, kind);
    if (!found) return {};
    return {found->symbol_id, found->type, group->id};
}

ob_group* load(COB_THIS* session, const char16_t* library, const char16_t* entry) {
    if (session->run_mode == mode_import) return ob_get_group_by_lib_entry(session, library, entry);
    return ob_load_group_by_lib_entry(session, library, entry, lock_none, 0);
}

bool keeps_entry_names(const COB_THIS* session, const ob_liblist_entry* library) {
    if (session->runtime_flag || library->kind == library_runtime || session->groups->keeps_entry_names)
        return true;
    switch (session->run_mode) {
        case mode_build:
        case mode_minimal:
        case mode_debug:
        case mode_report: return true;
    }
    return session->run_mode == 9;
}

std::unique_ptr<ob_listed_names> list_names(COB_THIS* session, const char16_t* library) {
    shr_list* entries = ob_get_object_entries_of_lib(session, library, true, true);
    if (!entries) return nullptr;
    auto names = std::make_unique<ob_listed_names>();
    for (const char16_t* each : elements<char16_t>(entries)) names->add(each);
    ob_free_entry_name_list(session, entries);
    return names;
}

// Returns the first matching entry of the library with an object of that name, or an empty name.
template <typename Matches>
std::u16string find_entry(COB_THIS* session, ob_liblist_entry* library, std::u16string_view name,
                          Matches matches) {
    std::unique_ptr<ob_listed_names> read;
    const ob_listed_names* names = library->entry_names;
    if (!names) names = (read = list_names(session, library->name)).get();
    if (!names) return {};
    const std::u16string* entry = names->find(name, matches);
    std::u16string found = entry ? *entry : u"";
    if (read && keeps_entry_names(session, library)) library->entry_names = read.release();
    return found;
}

// Finds an entry by its name with the extension.
std::u16string find_entry(COB_THIS* session, ob_liblist_entry* library, std::u16string_view entry) {
    return find_entry(session, library, name_part(entry),
                      [entry](std::u16string_view each) { return shr::same_name(each, entry); });
}

declaration search_entry(COB_THIS* session, ob_liblist_entry* library, const std::u16string& entry,
                         const char16_t* name, std::uint16_t kind) {
    if (entry.empty()) return {};
    ob_group* group = load(session, library->name, entry.c_str());
    return group ? declared_in(session, group, name, kind) : declaration{.unusable = true};
}

// Finds the entry that declares a global name. Skips applications, which are searched on their own, Gridlets
// and entries whose extension begins with "d", which declare nothing, and the runtime's own library, which
// was searched before.
std::u16string find_declaring_entry(COB_THIS* session, ob_liblist_entry* library, const char16_t* name) {
    if (std::size_t size; shr_lib_registered_entry(library->name, typedef_entry_name, &size)) return {};
    return find_entry(session, library, name, [](std::u16string_view each) {
        std::u16string_view extension = extension_of(each);
        char16_t first = extension.empty() ? u'\0' : shr_fold_case(extension[0]);
        return first != u'a' && first != u'd' && !shr::same_name(extension, u"gto");
    });
}

declaration search_named_entry(COB_THIS* session, ob_liblist_entry* library, const char16_t* name,
                               std::uint16_t kind) {
    return search_entry(session, library, find_declaring_entry(session, library, name), name, kind);
}

declaration search_whole_name(COB_THIS* session, ob_liblist_entry* library, const std::u16string& qualified,
                              const char16_t* name, std::uint16_t kind) {
    return search_entry(session, library, find_entry(session, library, qualified), name, kind);
}

declaration search_application(COB_THIS* session, const ob_liblist_entry* library, const char16_t* name,
                               std::uint16_t kind) {
    if (!session->default_appl_name || !session->default_appl_file ||
        !shr_text_same_name(library->name, session->default_appl_file))
        return {};
    ob_group* group = load(session, session->default_appl_file, session->default_appl_name);
    session->last_status = 0;
    return group ? declared_in(session, group, name, kind) : declaration{};
}

declaration search_library(COB_THIS* session, ob_liblist_entry* library, const char16_t* name,
                           std::uint16_t kind) {
    if (declaration found = search_application(session, library, name, kind)) return found;
    if (kind == glbsym_function)
        return search_whole_name(session, library, std::u16string(name) + u".fun", name, kind);
    return search_named_entry(session, library, name, kind);
}

declaration search_libraries(COB_THIS* session, const char16_t* name, std::uint16_t kind) {
    for (ob_liblist_entry* library : elements<ob_liblist_entry>(session->liblist)) {
        if (library->kind == library_implicit) continue;
        if (declaration found = search_library(session, library, name, kind)) return found;
    }
    return {};
}

// Of several groups that declare a class, the last one counts.
declaration search_system_classes(COB_THIS* session, const ob_liblist_entry* library, const char16_t* name) {
    declaration found;
    find_group(session, typedef_group_id);
    for (const void* element : elements<void>(library->group_ids)) {
        auto id = static_cast<std::uint16_t>(reinterpret_cast<std::uintptr_t>(element) - 1);
        const ob_group_slot* slot = objmgr::slot_of(session, id);
        if (!slot || !slot->entry_name) continue;
        std::u16string_view extension = extension_of(slot->entry_name);
        if (extension.empty() || shr_fold_case(extension[0]) != u'g') continue;
        ob_group* group = find_group(session, id);
        if (!group) continue;
        if (declaration here = declared_in(session, group, name, glbsym_class)) found = here;
    }
    return found;
}

declaration search_classes(COB_THIS* session, const char16_t* name) {
    bool first = true;
    for (ob_liblist_entry* library : elements<ob_liblist_entry>(session->liblist)) {
        if (library->kind == library_implicit) continue;
        if (library->kind == library_runtime)
            if (declaration found = search_system_classes(session, library, name)) return found;
        declaration found = search_library(session, library, name, glbsym_class);
        if (found || found.unusable) return found;
        if (first && library->kind == library_listed && session->run_mode == mode_run)
            if (declaration system = search_system_classes(session, library, name)) return system;
        first = false;
    }
    return {};
}

}  // namespace

void objmgr::keep_entry_names(COB_THIS* session, bool keeps) {
    session->groups->keeps_entry_names = keeps;
    if (!keeps) ob_free_liblist_entry_lists(session);
}

void objmgr::add_entry_name(COB_THIS* session, const char16_t* library, const char16_t* entry) {
    ob_liblist_entry* place = ob_liblist_find_library(session, library, session->liblist);
    if (!place || !session->groups->keeps_entry_names) return ob_free_liblist_entry_lists(session);
    if (place->entry_names && system_type_of(entry)) place->entry_names->add(entry);
    forget_found_classes(session);
}

bool objmgr::is_in_other_library(COB_THIS* session, const ob_group* group, const char16_t* name) {
    for (ob_liblist_entry* library : elements<ob_liblist_entry>(session->liblist))
        if (library->kind != library_implicit && !find_declaring_entry(session, library, name).empty())
            return library != session->group_table[group->id].library;
    return false;
}

void objmgr::forget_found_classes(COB_THIS* session) {
    delete std::exchange(session->groups->found_classes, nullptr);
}

ob_index ob_global_decl_search(COB_THIS* session, const char16_t* name, std::uint16_t* group_id) {
    session->last_status = 0;
    declaration found = search_libraries(session, name, glbsym_variable);
    *group_id = found.group_id;
    return found.id;
}

ob_index ob_global_func_decl_search(COB_THIS* session, const char16_t* name, std::uint16_t* group_id,
                                    std::uint16_t* class_id) {
    session->last_status = 0;
    declaration found = search_libraries(session, name, glbsym_function);
    *group_id = found.group_id;
    *class_id = found.type;
    return found.id;
}

ob_class_id ob_global_class_search(COB_THIS* session, const char16_t* name, std::uint16_t* group_id) {
    if (session->groups->found_classes) {
        const auto& known = session->groups->found_classes->handles;
        auto found = known.find(name);
        if (found != known.end() && find_group(session, group_of(found->second))) {
            *group_id = group_of(found->second);
            return class_of(found->second);
        }
    }
    declaration found = search_classes(session, name);
    *group_id = found.group_id;
    if (!found) return no_class;
    if (session->runtime_flag) {
        if (!session->groups->found_classes) session->groups->found_classes = new ob_found_classes;
        session->groups->found_classes->handles.insert_or_assign(name,
                                                                 class_handle(found.group_id, found.id));
    }
    return found.id;
}

// The runtime's own library is searched last: it holds only system classes, and programs start sooner.
const char16_t* ob_grp_srch_in_appl(COB_THIS* session, const char16_t* entry) {
    for (bool is_own : {false, true})
        for (ob_liblist_entry* library : elements<ob_liblist_entry>(session->liblist)) {
            if ((library->kind == library_runtime) != is_own) continue;
            if (!find_entry(session, library, entry).empty()) return library->name;
        }
    return nullptr;
}

ob_flag ob_is_a_system_class(COB_THIS* session, const char16_t* name) {
    shr::trace_scope trace(session->trace, trace::class_checks, "ob_is_a_system_class");
    for (const ob_liblist_entry* library : elements<ob_liblist_entry>(session->liblist))
        if (library->kind == library_runtime)
            return static_cast<bool>(search_system_classes(session, library, name));
    return 0;
}

ob_index ob_find_function_entry_in_lib(COB_THIS* session, const char16_t* function, const char16_t* library,
                                       std::uint16_t* group_id, std::uint16_t* class_id,
                                       std::uint32_t* found) {
    ob_liblist_entry* place = ob_liblist_find_library(session, library, session->liblist);
    if (!place) place = ob_liblist_add_library(session, session->liblist, library, library_implicit);
    const declaration declared =
        search_whole_name(session, place, std::u16string(function) + u".fun", function, glbsym_function);
    *group_id = declared.group_id;
    *class_id = declared.type;
    *found = static_cast<bool>(declared);
    return declared.id;
}

ob_group* ob_get_appl_info(COB_THIS* session, ob_class_id* class_id) {
    *class_id = no_class;
    if (!session->default_appl_name) return nullptr;
    ob_group* group = ob_load_group_by_lib_entry(session, session->default_appl_file,
                                                 session->default_appl_name, lock_none, 0);
    if (!group) return nullptr;
    std::u16string name(name_part(session->default_appl_name));
    *class_id = ob_type_reference(session, group, name.c_str());
    return group;
}

char16_t** ob_get_global_func_names_in_lib(COB_THIS* session, std::uint32_t* count, const char16_t* library) {
    return ob_get_objnames_of_class_in_lib(session, system_type::function_object::id, count, library);
}

ob_global_var_info* ob_get_global_vars_of_class(COB_THIS* session, std::uint16_t type, std::uint32_t* count) {
    *count = 0;
    ob_class_id class_id;
    ob_group* group = ob_get_appl_info(session, &class_id);
    return group ? ob_collect_global_vars_of_type(session, group, type, count) : nullptr;
}
