// Queries on classes for the development tools, and for code that knows a class by its name or handle alone.
#include <algorithm>
#include <string>

#include "objmgr/classes.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"

ob_class_hndl ob_global_reference(COB_THIS* session, const char16_t* name, std::uint16_t* group_id) {
    shr::trace_scope trace(session->trace, trace::class_checks, "ob_global_reference");
    ob_class_id class_id = ob_global_class_search(session, name, group_id);
    return class_handle(*group_id, class_id);
}

ob_class_hndl ob_global_reference_of_class(COB_THIS* session, const char16_t* name, std::uint16_t* group_id,
                                           ob_class_id system_class) {
    ob_class_hndl found = ob_global_reference(session, name, group_id);
    if (class_of(found) == no_class) return found;
    std::uint32_t status;
    bool descends = ob_is_an_ancestor(session, find_group(session, *group_id), class_of(found),
                                      session->system_typedef_group, system_class, &status);
    return descends ? found : class_handle(*group_id, no_class);
}

const char16_t* ob_get_enum_item_name(COB_THIS* session, ob_group* group, std::uint16_t class_id,
                                      std::int16_t value) {
    std::uint32_t count;
    shr::heap_owner items(session->heap, ob_get_type_enum_info(session, group, class_id, &count));
    const ob_enum_item_info* end = items.get() + count;
    auto* found = std::find_if(items.get(), items.get() + count,
                               [value](const ob_enum_item_info& item) { return item.value == value; });
    return found == end ? nullptr : found->name;
}

ob_class_id ob_get_system_class(COB_THIS* session, ob_class_hndl handle) {
    if (!is_class_type(class_of(handle))) return class_of(handle);
    ob_group* group = find_group(session, group_of(handle));
    return ob_get_ancestor_system_class(session, &group, class_of(handle));
}

ob_class_id ob_get_obinst_system_class(COB_THIS* session, OB_OBJECT* object) {
    ob_group* group = nullptr;
    auto class_id = static_cast<ob_class_id>(ob_get_obinst_class_id(session, object, &group));
    return ob_get_ancestor_system_class(session, &group, class_id);
}

ob_group_type* ob_get_classes_within_group(COB_THIS* session, std::uint16_t group_id,
                                           std::uint16_t wanted_type, std::uint32_t* count) {
    *count = 0;
    ob_group* group = find_group(session, group_id);
    if (!group) return nullptr;
    ob_group* wanted_group = is_system_class(wanted_type) ? session->system_typedef_group : group;
    std::uint32_t all;
    shr::heap_owner types(session->heap, ob_list_group_types(session, group, &all));
    ob_group_type* end = std::remove_if(types.get(), types.get() + all, [&](const ob_group_type& type) {
        return !ob_type_matches_filter(session, group, type.class_id, wanted_group, wanted_type);
    });
    *count = static_cast<std::uint32_t>(end - types.get());
    return *count ? types.release() : nullptr;
}

ob_index ob_get_vtable_id_from_proto_id(COB_THIS* session, ob_class_hndl handle, std::uint16_t prototype) {
    ob_group* group = find_group(session, group_of(handle));
    const ob_class_entry* record = ob_get_class_entry(session, &group, class_of(handle));
    if (!record || !record->ext || prototype >= record->ext->prototype_count) return no_index;
    return record->prototypes[prototype].slot;
}

ob_flag ob_search_shared_or_global_var(COB_THIS* session, std::uint32_t qualified, ob_group* group,
                                       const char16_t* name, ob_index* index, std::uint32_t* kind,
                                       char16_t** qualified_name) {
    enum : std::uint32_t { global_variable = 1, shared_variable = 2 };
    std::uint16_t type, group_id;
    value_record* value;
    *qualified_name = nullptr;
    *kind = shared_variable;
    *index = ob_shared_var_reference(session, group, name, &type, &value);
    if (*index != no_index) return 1;

    *kind = global_variable;
    std::u16string_view entry = qualified && group->entry_name ? group->entry_name : u"";
    std::u16string whole(objmgr::name_part(entry));
    std::size_t colon = whole.rfind(u':');
    if (colon != whole.npos && shr_text_same_name(whole.c_str() + colon + 1, name))
        name = *qualified_name = shr_heap_strdup(session->heap, whole.c_str(), session->list_subpool);
    *index = name ? ob_global_decl_search(session, name, &group_id) : no_index;
    return *index != no_index;
}
