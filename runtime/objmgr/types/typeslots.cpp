/*
 * Allocates the records of a group's types, hands them out by index and empties them when a type
 * is deleted. The table holds pointers to slots that are allocated in blocks, so growing it moves
 * the pointers while the records stay put. An index from ob_add_type_descript stays taken after
 * ob_del_type_descript, which frees what the record owns and clears its in-use flag. record_of
 * checks that flag before it hands out the record behind a name.
 */
#include "typeslots.h"
#include "objmgr/tracecategories.h"

#include "objmgr/linker.h"
#include "routineplace.h"
#include "tables/create.h"

namespace objmgr {

namespace {

// The record has to stay the first member, since slot_of casts a record's address to that of its
// slot. This holds for records that add_type_slots made.
struct type_slot {
    ob_class_entry record;
    ob_type_header header;
    ob_class_ext extension;
};

type_slot* slot_of(ob_class_entry* record) { return reinterpret_cast<type_slot*>(record); }

void free_text(COB_THIS* session, char16_t*& text, std::uint32_t& length) {
    free_block(session, text);
    length = 0;
}

void free_image(COB_THIS* session, ob_class_entry* record) {
    for (std::uint32_t i = 0; record->instance_image && i < record->ext->image_length; ++i)
        ot_free_out_node(session, record->instance_image + i);
    free_block(session, record->instance_image);
    record->ext->image_length = 0;
}

void free_class(COB_THIS* session, ob_class_entry* record) {
    free_image(session, record);
    free_block(session, record->prototypes);
    free_block(session, record->prototype_slots);
    forget_slot_names(session, record);
    free_block(session, record->vtable);
    free_block(session, record->event_table);
    free_block(session, record->vtable_overrides);
    free_block(session, record->indattr_funcs);
    free_text(session, record->instvar_text, record->instvar_text_length);
    free_text(session, record->prototype_text, record->prototype_text_length);
    free_text(session, record->third_text, record->third_text_length);
    ob_del_looksym(session, &record->prototype_names);
    ob_del_looksym(session, &record->fields);
    if (record->routines) ob_del_routlist(session, record->routines);
    record->routines = nullptr;
    // Resets the extension, so that no count outlives the array it counted.
    make_class(record);
}

void init_class_tables(COB_THIS* session, ob_class_entry* record, shr_subpool subpool) {
    make_class(record);
    ob_init_looksym(session, &record->prototype_names, 11, 16, 50, subpool);
    ob_init_looksym(session, &record->fields, 11, 16, 50, subpool);
    record->routines = ob_init_routlist(session, 8, subpool);
}

}  // namespace

// Returns false when memory runs out; capacity is raised last, so it still counts just the records
// that exist. With a capacity of 20 and a count of 10 the table grows to 30 pointers, and entries
// 20 to 29 point into the new block.
bool add_type_slots(COB_THIS* session, ob_type_descript* descriptors, std::uint32_t count,
                    shr_subpool subpool) {
    std::uint32_t capacity = descriptors->capacity + count;
    void* records =
        shr_heap_realloc(session->heap, descriptors->records, capacity * sizeof(ob_class_entry*), subpool);
    if (!records) return false;
    // Stored at once, because the reallocation may have moved the table and the next step can
    // still fail.
    descriptors->records = static_cast<ob_class_entry**>(records);
    auto* slots = create_array<type_slot>(session, count, subpool);
    if (!slots) return false;
    for (std::uint32_t i = 0; i < count; ++i) {
        ob_class_entry* record = &slots[i].record;
        record->header = &slots[i].header;
        record->field_base = 0xFFFFFFFF;
        for (auto& cached : record->proto_cache) cached.key = no_index;
        descriptors->records[descriptors->capacity + i] = record;
    }
    descriptors->capacity = capacity;
    return true;
}

// Needs no allocation and can't fail, as the extension already lies in the record's slot. A null
// ext marks a type that isn't a class.
void make_class(ob_class_entry* record) {
    record->ext = &slot_of(record)->extension;
    *record->ext = {};
    record->ext->ancestor = record->ext->outer_class = no_class;
    record->ext->current_prototype = no_index;
}

// Events are counted and functions are the rest: 5 prototypes with 2 events, one of them declared,
// give 2 events, 1 declared event and 3 functions.
void count_prototypes(const ob_class_entry* record) {
    ob_class_ext& ext = *record->ext;
    ext.event_count = ext.declared_event_count = 0;
    for (const ob_prototype& each : std::span(record->prototypes, ext.prototype_count)) {
        ext.event_count += each.is_event();
        ext.declared_event_count += each.is_event() && each.is_declared();
    }
    ext.function_count = ext.prototype_count - ext.event_count;
}

ob_class_entry* record_of(const ob_typedef* types, const ob_lookup_entry& name) {
    std::uint16_t slot = name.value.as_uint();
    // Compared with used, not capacity, since the records in between have not been handed out.
    if (!name.is_declared() || name.reference_kind() == 1 || slot >= types->descriptors->used) return nullptr;
    ob_class_entry* record = types->descriptors->records[slot];
    return record->header->is_in_use() ? record : nullptr;
}

}  // namespace objmgr

using namespace objmgr;

ob_typedef* ob_init_typedef(COB_THIS* session, std::uint32_t type_count, std::uint32_t item_count,
                            shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::search, "ob_init_typedef");
    auto* types = create<ob_typedef>(session, subpool);
    if (!types) return nullptr;
    auto name_room = [](std::uint32_t names) { return static_cast<std::uint16_t>(names * 12); };
    ob_init_looksym(session, &types->type_names, 17, static_cast<std::uint16_t>(type_count),
                    name_room(type_count), subpool);
    ob_init_looksym(session, &types->enum_item_names, 17, static_cast<std::uint16_t>(item_count),
                    name_room(item_count), subpool);
    types->name_pool = ob_init_conpool(session, 100, subpool);
    types->prototype_pool = ob_init_conpool(session, 100, subpool);
    types->descriptors = create<ob_type_descript>(session, subpool);
    if (!types->name_pool || !types->prototype_pool || !types->descriptors) return nullptr;
    // No slot exists yet; the first ob_add_type_descript adds them. A step of 0 would add none,
    // hence the minimum of 1.
    types->descriptors->grow_by = std::max(type_count, 1U);
    return types;
}

std::uint32_t ob_add_type_descript(COB_THIS* session, ob_group* group, std::uint16_t kind,
                                   ob_class_id class_id) {
    shr::trace_scope trace(session->trace, trace::search, "ob_add_type_descript");
    ob_type_descript* descriptors = group->types->descriptors;
    if (descriptors->used == no_index ||
        (descriptors->used == descriptors->capacity &&
         !add_type_slots(session, descriptors, descriptors->grow_by, group->subpool)))
        return no_index;
    ob_class_entry* record = descriptors->records[descriptors->used];
    record->header->flags = static_cast<std::uint16_t>(ob_type_header::in_use | kind << 1);
    record->header->class_id = class_id;
    if (kind == kind_class) init_class_tables(session, record, group->subpool);
    return descriptors->used++;
}

// The slot isn't used again, so the indexes of other types stay valid. Deleting a type twice does
// nothing, as the flag is already cleared.
void ob_del_type_descript(COB_THIS* session, ob_typedef* types, std::uint32_t slot) {
    shr::trace_scope trace(session->trace, trace::search, "ob_del_type_descript");
    if (slot >= types->descriptors->used) return;
    ob_class_entry* record = types->descriptors->records[slot];
    if (!record->header->is_in_use()) return;
    free_text(session, record->source, record->source_length);
    if (record->ext) free_class(session, record);
    free_block(session, record->enum_items);
    record->header->flags &= ~ob_type_header::in_use;
}
