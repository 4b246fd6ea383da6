#include "devtools/queries.h"

#include <bit>

#include "objmgr/fields.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"
#include "shr/text.h"
#include "varinfo.h"

namespace {

// Stores the names of an indirect attribute's functions. They take the members that say, for a watchpoint,
// which item of an array is meant: an indirect attribute has no watchpoint.
void set_functions(OB_VARINFO& info, const char16_t* const (&names)[5]) {
    std::uint64_t words[5];
    for (std::size_t i = 0; i < std::size(words); ++i) words[i] = std::bit_cast<std::uint64_t>(names[i]);
    info.is_array_item = words[0];
    info.array_item = words[1];
    std::copy(words + 2, words + 5, info.field_details);
}

// Describes a field, with its declared value if there is no object.
OB_VARINFO describe(COB_THIS* session, const ob_field_info& field, OB_OBJECT* object, std::uint16_t index) {
    OB_VARINFO info{};
    info.index = index;
    info.name = field.name;
    info.group_id = field.asked_group;
    info.declared_type = field.initial.type;
    info.value = field.initial;
    info.access[0] = field.access;
    info.access[1] = field.read_access;
    info.access[2] = field.write_access;
    info.flags = field.flags | variable_flag::of_object;
    if (field.initial.flags & field_flag::instance_variable) info.flags |= variable_flag::instance_variable;
    if (field.flags & field_is_indirect) set_functions(info, field.functions);
    if (object) {
        info.owner = object;
        ob_get_field(session, object, index, &info.value);
        info.place = object->fields ? object->fields + index : nullptr;
        info.watchpoint = info.place ? rt_find_watchpoint_by_address(session, info.place) : nullptr;
    } else if (field.initial.is_array()) {
        info.value.bits = std::bit_cast<std::uint64_t>(field.bounds);
    }
    info.item_name = devtools::name_of_item(session, field.asked_group, info.declared_type, info.value);
    return info;
}

std::vector<ob_field_info> fields_of(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                     bool only_numbered) {
    session->last_status = 0;
    return group ? objmgr::fields_of(session, group, class_id, only_numbered) : std::vector<ob_field_info>();
}
std::vector<ob_field_info> fields_of(COB_THIS* session, ob_class_hndl handle) {
    return is_class_type(class_of(handle))
               ? fields_of(session, find_group(session, group_of(handle)), class_of(handle), false)
               : std::vector<ob_field_info>();
}

// Without `only_numbered`, constants and indirect attributes are listed, too, but have no number.
std::vector<OB_VARINFO> fields_of(COB_THIS* session, OB_OBJECT* object, std::uint32_t only_numbered,
                                  bool with_internal) {
    ob_group* group = nullptr;
    const auto class_id = static_cast<ob_class_id>(ob_get_obinst_class_id(session, object, &group));
    std::vector<OB_VARINFO> infos;
    std::uint16_t number = 0;
    for (const ob_field_info& field : fields_of(session, group, class_id, only_numbered)) {
        const bool is_numbered = only_numbered || !(field.flags & (field_is_constant | field_is_indirect));
        const std::uint16_t index = is_numbered ? number++ : no_index;
        if (with_internal || field.name[0] != devtools::internal_name)
            infos.push_back(describe(session, field, is_numbered ? object : nullptr, index));
    }
    return infos;
}

std::vector<OB_VARINFO> declared_fields(COB_THIS* session, ob_class_hndl handle, bool own_variables) {
    std::vector<OB_VARINFO> infos;
    std::uint16_t number = 0;
    for (const ob_field_info& field : fields_of(session, handle)) {
        const bool is_numbered = !(field.flags & (field_is_constant | field_is_indirect));
        const std::uint16_t index = is_numbered ? number++ : no_index;
        const bool is_own =
            field.initial.flags & field_flag::instance_variable && !(field.flags & field_is_of_system_class);
        if (is_own || !own_variables) infos.push_back(describe(session, field, nullptr, index));
    }
    return infos;
}

}  // namespace

const char16_t* devtools::name_of_item(COB_THIS* session, std::uint16_t group_id, std::uint16_t type,
                                       const value_record& value) {
    if (!is_class_type(type) || value.is_null() || value.is_array()) return nullptr;
    ob_group* group = is_system_class(type) ? session->system_typedef_group : find_group(session, group_id);
    return group && ob_is_type_enum(session, group, type)
               ? ob_get_enum_item_name(session, group, type, value.as_int())
               : nullptr;
}

OB_ARRAYINFO* ob_get_array_info(COB_THIS* session, const value_record* value) {
    shr::trace_scope trace(session->trace, trace::general, "ob_get_array_info");
    ob_array* array = value->is_array() ? value->pointer<ob_array>() : nullptr;
    if (!array) return nullptr;
    std::size_t size = sizeof(OB_ARRAYINFO) + array->dimensions * sizeof(OB_ARRAYINFO::dimension);
    auto* info = static_cast<OB_ARRAYINFO*>(shr_heap_alloc(session->heap, size, session->record_subpool));
    if (!info) return nullptr;
    info->array = array;
    info->dimension_count = array->dimensions;
    if (array->is_unbounded())
        info->dimensions[0] = {static_cast<std::int32_t>(array->size()), 1};
    else
        for (std::uint32_t i = 0; i < array->dimensions; ++i)
            info->dimensions[i] = {array->bounds()[i].upper, array->bounds()[i].lower};
    return info;
}

ob_enum_item_info* ob_get_enum_info(COB_THIS* session, ob_class_hndl handle, std::uint32_t* count) {
    *count = 0;
    ob_group* group = is_class_type(class_of(handle)) ? find_group(session, group_of(handle)) : nullptr;
    if (!group || !ob_is_type_enum(session, group, class_of(handle))) return nullptr;
    return ob_get_type_enum_info(session, group, class_of(handle), count);
}

ob_class_hndl ob_get_obinst_class_hndl(COB_THIS* session, OB_OBJECT* object) {
    ob_group* group = nullptr;
    auto class_id = static_cast<ob_class_id>(ob_get_obinst_class_id(session, object, &group));
    return group ? class_handle(group->id, class_id) : no_class_handle;
}

OB_VARINFO* ob_get_obinst_field_info(COB_THIS* session, OB_OBJECT* object, std::uint32_t* count,
                                     std::uint32_t only_numbered) {
    shr::trace_scope trace(session->trace, trace::general, "ob_get_obinst_field_info");
    return devtools::give_array(session, fields_of(session, object, only_numbered, false), count);
}

OB_VARINFO* ob_get_obinst_all_field_info(COB_THIS* session, OB_OBJECT* object, std::uint32_t* count,
                                         std::uint32_t only_numbered) {
    return devtools::give_array(session, fields_of(session, object, only_numbered, true), count);
}

OB_VARINFO* ob_named_field_info(COB_THIS* session, OB_OBJECT* object, const char16_t* name) {
    for (const OB_VARINFO& each : fields_of(session, object, 0, true))
        if (shr_text_same_name(each.name, name)) return devtools::give_record(session, each);
    return nullptr;
}

OB_VARINFO* ob_get_instance_field_info(COB_THIS* session, ob_class_hndl handle, std::uint32_t* count) {
    return devtools::give_array(session, declared_fields(session, handle, true), count);
}

OB_VARINFO* ob_get_class_field_info(COB_THIS* session, ob_class_hndl handle, std::uint32_t* count) {
    return devtools::give_array(session, declared_fields(session, handle, false), count);
}

std::uint32_t ob_fetch_fields_of_class(COB_THIS* session, ob_class_hndl handle, ob_class_id wanted,
                                       field_choice choice, const char16_t*** names, std::uint16_t** types) {
    std::vector<const char16_t*> found_names;
    std::vector<std::uint16_t> found_types;
    ob_group *group = find_group(session, group_of(handle)),
             *wanted_group = is_system_class(wanted) ? session->system_typedef_group : group;
    std::uint32_t status, count;
    for (const ob_field_info& field : fields_of(session, handle)) {
        const bool is_variable = field.initial.flags & field_flag::instance_variable;
        const bool is_wanted =
            choice == field_choice::all || is_variable == (choice == field_choice::instance_variables);
        if (!is_wanted || !is_class_type(field.initial.type) || field.initial.kind() != storage_kind::heap ||
            !ob_is_an_ancestor_excl(session, group, field.initial.type, wanted_group, wanted, &status))
            continue;
        found_names.push_back(field.name);
        found_types.push_back(field.initial.type);
    }
    *names = devtools::give_array(session, found_names, &count);
    *types = devtools::give_array(session, found_types, &count);
    return count;
}

std::uint32_t ob_get_fields_of_class(COB_THIS* session, ob_class_hndl handle, ob_class_id wanted,
                                     const char16_t*** names, std::uint16_t** types) {
    return ob_fetch_fields_of_class(session, handle, wanted, field_choice::all, names, types);
}

std::uint16_t ob_get_obinst_group_hndl(COB_THIS* session, OB_OBJECT* object) {
    return group_of(ob_get_obinst_class_hndl(session, object));
}

const char16_t* ob_get_obinst_class_name(COB_THIS*, OB_OBJECT* object) {
    const char16_t* name = nullptr;
    return object->getClassName(&name) < 0 ? nullptr : name;
}

ob_class_hndl ob_global_reference_in_lib(COB_THIS* session, const char16_t* name, const char16_t* library,
                                         std::uint16_t* group_id, ob_class_id system_class) {
    shr::heap_owner entry(session->heap, ob_get_qualified_name(session, name, system_class));
    ob_class_hndl found =
        entry ? ob_global_reference_in_lib_search(session, library, entry.get()) : no_class_handle;
    *group_id = found == no_class_handle ? no_index : group_of(found);
    return found;
}
