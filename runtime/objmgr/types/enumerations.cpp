// Enumerations. While one is declared, its items are collected in the session; then they become the item list
// of its class, sorted by name.
#include "classplace.h"
#include "objmgr/tracecategories.h"
#include "tables/create.h"
#include "types/declared.h"

using namespace objmgr;

namespace {

// Room for one more item; null when memory runs out.
ob_enum_item* next_item(COB_THIS* session) {
    if (session->declared->enum_item_count == session->declared->enum_item_capacity) {
        std::uint32_t capacity = session->declared->enum_item_capacity * 2 + 10;
        void* moved = shr_heap_realloc(session->heap, session->declared->enum_items,
                                       capacity * sizeof(ob_enum_item), session->list_subpool);
        if (!moved) return nullptr;
        session->declared->enum_items = static_cast<ob_enum_item*>(moved);
        session->declared->enum_item_capacity = capacity;
    }
    return session->declared->enum_items + session->declared->enum_item_count;
}

bool is_collected(const COB_THIS* session, std::uint32_t name_offset) {
    ob_enum_item* end = session->declared->enum_items + session->declared->enum_item_count;
    return std::any_of(session->declared->enum_items, end,
                       [name_offset](const ob_enum_item& item) { return item.name_offset == name_offset; });
}

const ob_lookup_entry* find_item(COB_THIS* session, ob_group* group, const char16_t* name) {
    if (!group) return nullptr;
    ob_looksym* names = &group->types->enum_item_names;
    return names->entry(ob_looksym_reference(session, names, name));
}

ob_class_entry* enumeration_record(COB_THIS* session, ob_group** group, ob_class_id class_id) {
    if (!is_system_class(class_id) && !is_group_class(class_id)) return nullptr;
    ob_class_entry* record = ob_get_class_entry(session, group, class_id);
    return record && record->header->kind() == kind_enumeration ? record : nullptr;
}

}  // namespace

ob_flag ob_enum_entry_decl(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name,
                           std::uint32_t value_given, std::uint16_t value) {
    shr::trace_scope trace(session->trace, trace::general, "ob_enum_entry_decl");
    ob_enum_item* item = next_item(session);
    if (!item) return 0;
    // An enumeration may be declared again, with names that it had before.
    const ob_lookup_entry* present = find_item(session, group, name);
    if (present && (present->value.type != class_id || is_collected(session, present->name_offset))) return 0;
    ob_looksym* names = &group->types->enum_item_names;
    std::uint32_t status = 0;
    ob_lookup_entry* entry = names->entry(ob_looksym_declare(session, names, name, &status));
    if (!entry) return 0;
    if (!value_given) value = static_cast<std::uint16_t>(session->declared->enum_item_count);
    entry->value.bits = value;
    entry->value.type = class_id;
    *item = {entry->name_offset, static_cast<std::int16_t>(value), 0};
    ++session->declared->enum_item_count;
    return 1;
}

void ob_enum_decl_process(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    shr::trace_scope trace(session->trace, trace::general, "ob_enum_decl_process");
    std::uint32_t count = std::exchange(session->declared->enum_item_count, 0);
    session->declared->enum_item_capacity = 0;
    shr::heap_owner collected(session->heap, std::exchange(session->declared->enum_items, nullptr));
    ob_class_entry* record = enumeration_record(session, &group, class_id);
    if (!record) return;
    auto* items = create_array<ob_enum_item>(session, count, group->subpool);
    if (!items) return;
    std::copy_n(collected.get(), count, items);
    ob_sort_names(session, group->types->enum_item_names.pool, items, sizeof(ob_enum_item), count);
    free_block(session, record->enum_items);
    record->enum_items = items;
    record->header->item_count = static_cast<std::uint16_t>(count);
}

ob_flag ob_enum_reference(COB_THIS* session, ob_group* group, const char16_t* name, std::int32_t* value,
                          std::uint16_t* class_id, std::uint16_t* group_id) {
    const ob_lookup_entry* entry = find_item(session, group, name);
    if (!entry) {
        group = session->system_typedef_group;
        entry = find_item(session, group, name);
    }
    if (!entry) return 0;
    *value = entry->value.as_int();
    *class_id = entry->value.type;
    *group_id = group->id;
    return 1;
}

ob_enum_item_info* ob_get_type_enum_info(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                         std::uint32_t* count) {
    *count = 0;
    const ob_class_entry* record = enumeration_record(session, &group, class_id);
    if (!record || !record->header->item_count) return nullptr;
    auto* items = create_array<ob_enum_item_info>(session, record->header->item_count, session->aux_subpool);
    if (!items) return nullptr;
    *count = record->header->item_count;
    for (std::uint32_t i = 0; i < *count; ++i)
        items[i] = {group->types->enum_item_names.pool->text(record->enum_items[i].name_offset),
                    record->enum_items[i].value};
    return items;
}

ob_flag ob_is_type_enum(COB_THIS* session, ob_group* group, std::uint16_t type) {
    return enumeration_record(session, &group, type) != nullptr;
}
