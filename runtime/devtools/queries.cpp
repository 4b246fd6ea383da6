#include "queries.h"

#include <algorithm>
#include <bit>
#include <span>

#include "fields.h"
#include "librarylist.h"
#include "linker.h"
#include "loader.h"
#include "objects.h"
#include "tracecategories.h"

namespace {

constexpr char16_t internal_name = 1;  // the first unit of names that no source has

const char16_t* item_name(COB_THIS* session, const ob_field_info& field, const value_record& value) {
    if (!is_class_type(field.initial.type) || value.is_null()) return nullptr;
    ob_group* group = is_system_class(field.initial.type) ? session->system_typedef_group
                                                          : find_group(session, field.asked_group);
    if (!group || !ob_is_type_enum(session, group, field.initial.type)) return nullptr;
    return ob_get_enum_item_name(session, group, field.initial.type, value.as_int());
}

// Nobody watches an indirect attribute: it has its functions in place of an item's position.
void set_functions(OB_VARINFO& info, const char16_t* const (&names)[5]) {
    std::uint64_t words[5];
    for (std::size_t i = 0; i < std::size(words); ++i) words[i] = std::bit_cast<std::uint64_t>(names[i]);
    info.is_array_item = words[0];
    info.array_item = words[1];
    std::copy(words + 2, words + 5, info.field_details);
}

// Without an object the field has its declared value.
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
    if (!info.value.is_array()) info.item_name = item_name(session, field, info.value);
    return info;
}

}  // namespace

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
    *count = 0;
    ob_group* group = nullptr;
    auto class_id = static_cast<ob_class_id>(ob_get_obinst_class_id(session, object, &group));
    if (!group) return nullptr;
    std::uint32_t all, status;
    shr::heap_owner fields(session->heap,
                           ob_get_type_field_info(session, group, class_id, &all, &status, only_numbered));
    if (!fields) return nullptr;
    auto* infos = static_cast<OB_VARINFO*>(
        shr_heap_alloc(session->heap, all * sizeof(OB_VARINFO), session->record_subpool));
    if (!infos) return nullptr;
    std::uint16_t number = 0;
    for (const ob_field_info& field : std::span(fields.get(), all)) {
        bool is_numbered = only_numbered || !(field.flags & (field_is_constant | field_is_indirect));
        std::uint16_t index = is_numbered ? number++ : no_index;
        if (field.name[0] != internal_name)
            infos[(*count)++] = describe(session, field, is_numbered ? object : nullptr, index);
    }
    return infos;
}

ob_class_hndl ob_global_reference_in_lib(COB_THIS* session, const char16_t* name, const char16_t* library,
                                         std::uint16_t* group_id, ob_class_id system_class) {
    shr::heap_owner entry(session->heap, ob_get_qualified_name(session, name, system_class));
    ob_class_hndl found =
        entry ? ob_global_reference_in_lib_search(session, library, entry.get()) : no_class_handle;
    *group_id = found == no_class_handle ? no_index : group_of(found);
    return found;
}
