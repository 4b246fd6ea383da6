// Finding the types of a group by class id and by name, and listing them.
#include <algorithm>
#include <numeric>
#include <vector>

#include "objmgr/classes.h"
#include "objmgr/tracecategories.h"
#include "shr/text.h"
#include "tables/create.h"
#include "typeslots.h"

using namespace objmgr;

namespace {

constexpr ob_class_id referenced_class(std::uint32_t index) {
    return static_cast<ob_class_id>(index | 0x8000);
}

// The class id and kind of a declared name.
ob_class_id identify(const ob_typedef* types, std::uint32_t index, std::uint16_t* kind) {
    *kind = kind_class;
    const ob_lookup_entry* entry = types->type_names.entry(index);
    if (!entry || !entry->is_declared()) return no_class;
    if (entry->reference_kind() == 1) return referenced_class(index);
    ob_class_entry* record = record_of(types, *entry);
    if (!record) return no_class;
    *kind = record->header->kind();
    return record->header->class_id;
}

}  // namespace

ob_class_entry* ob_get_class_entry(COB_THIS* session, ob_group** group, ob_class_id class_id) {
    if (!*group || ob_class_indirect(session, group, &class_id) != 1 || !*group || class_id == no_class)
        return nullptr;
    const ob_lookup_entry* entry = (*group)->type_entry(class_id);
    return entry ? record_of((*group)->types, *entry) : nullptr;
}

ob_class_id ob_type_reference(COB_THIS* session, ob_group* group, const char16_t* name) {
    shr::trace_scope trace(session->trace, trace::search, "ob_type_reference");
    if (!group) return no_class;
    std::uint16_t kind;
    return identify(group->types, ob_looksym_reference(session, &group->types->type_names, name), &kind);
}

ob_class_id ob_type_reference_in_ancestry(COB_THIS* session, ob_group** group, ob_class_id class_id,
                                          const char16_t* name) {
    for (std::uint32_t level = 0; level < deepest_ancestry; ++level) {
        ob_class_entry* record = ob_get_class_entry(session, group, class_id);
        if (!record || !record->ext || *group == session->system_typedef_group) break;
        ob_class_id found = ob_type_reference(session, *group, name);
        if (found != no_class && !ob_is_class_indirect(session, *group, found)) return found;
        class_id = record->ext->ancestor;
    }
    return no_class;
}

ob_flag ob_is_class_indirect(COB_THIS*, ob_group* group, ob_class_id class_id) {
    const ob_lookup_entry* entry = group ? group->type_entry(class_id) : nullptr;
    return entry && entry->is_declared() && entry->reference_kind() == 1;
}

ob_class_id ob_get_nested_class(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    shr::trace_scope trace(session->trace, trace::search, "ob_get_nested_class");
    ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
    return record && record->ext ? record->ext->outer_class : no_class;
}

ob_routine* ob_fetch_routine(ob_class_entry* record, std::uint16_t routine_id, std::uint32_t* inherited) {
    *inherited = (routine_id & inherited_routine) != 0;
    std::uint32_t index = routine_id & ~inherited_routine;
    return record->routines && index < record->routines->count ? record->routines->routines + index : nullptr;
}

char16_t* ob_get_class_source(COB_THIS* session, ob_group* group, ob_class_id class_id,
                              std::uint32_t* length) {
    ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
    *length = record ? record->source_length : 0;
    return record ? record->source : nullptr;
}

ob_group_type* ob_list_group_types(COB_THIS* session, ob_group* group, std::uint32_t* count) {
    const ob_typedef* types = group->types;
    *count = 0;
    auto* list = create_array<ob_group_type>(session, types->descriptors->used, session->aux_subpool);
    for (std::uint32_t i = 0; list && i < types->descriptors->used; ++i) {
        const ob_type_header* header = types->descriptors->records[i]->header;
        const ob_lookup_entry* entry = group->type_entry(header->class_id);
        if (header->is_in_use() && header->kind() <= kind_enumeration && entry)
            list[(*count)++] = {types->type_names.name(*entry), group->id, header->class_id};
    }
    return list;
}

void ob_sort_names(COB_THIS*, const ob_conpool* names, void* items, std::uint32_t item_size,
                   std::uint32_t count) {
    auto* bytes = static_cast<std::byte*>(items);
    auto name_of = [&](std::uint32_t item) {
        std::uint32_t offset;
        std::memcpy(&offset, bytes + std::size_t{item} * item_size, sizeof(offset));
        return names->text(offset);
    };
    std::vector<std::uint32_t> order(count);
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](std::uint32_t left, std::uint32_t right) {
        return shr_text_compare_no_case(name_of(left), name_of(right)) < 0;
    });
    std::vector<std::byte> sorted(std::size_t{count} * item_size);
    for (std::uint32_t i = 0; i < count; ++i)
        std::memcpy(sorted.data() + std::size_t{i} * item_size, bytes + std::size_t{order[i]} * item_size,
                    item_size);
    if (count) std::memcpy(items, sorted.data(), sorted.size());
}
