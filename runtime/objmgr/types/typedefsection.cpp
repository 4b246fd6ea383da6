// The typedef section of a compiled entry.
//
//   u16 slots, u16 classes
//   name pool, prototype pool, type names, names of enumeration items
//   a header for each slot; an extension for each slot of a class, also of a deleted one
//   for each slot in use: the body of a class, or the items of an enumeration
#include <vector>

#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/tracecategories.h"
#include "routineplace.h"
#include "tables/create.h"
#include "tables/section.h"
#include "typeslots.h"

using namespace objmgr;

namespace {

struct section_head {
    std::uint16_t slots;
    std::uint16_t classes;
};

bool read_tables(COB_THIS* session, ob_typedef* types, shr_subpool subpool) {
    types->name_pool = ob_const_read(session, 100, subpool, true);
    if (!types->name_pool) return false;
    types->prototype_pool = ob_const_read(session, 100, subpool, true);
    return types->prototype_pool &&
           ob_looksym_read(session, &types->type_names, subpool, looksym_use::variables) == 0 &&
           ob_looksym_read(session, &types->enum_item_names, subpool, looksym_use::variables) == 0;
}

bool read_slots(COB_THIS* session, ob_type_descript* descriptors, const section_head& head,
                shr_subpool subpool) {
    if (head.slots == 0) return head.classes == 0;
    std::uint32_t header_bytes = head.slots * sizeof(ob_type_header);
    std::uint32_t extension_bytes = head.classes * sizeof(ob_class_ext);
    entry_reader reader(session);
    const std::byte* headers = reader.take(header_bytes);
    const std::byte* extensions = headers ? reader.take(extension_bytes) : nullptr;
    if (!extensions || !add_type_slots(session, descriptors, head.slots, subpool)) return false;
    count_section(session, io_typedef, header_bytes);
    if (extension_bytes) count_section(session, io_typedef, extension_bytes);
    descriptors->used = head.slots;

    std::uint32_t classes = 0;
    for (std::uint32_t i = 0; i < head.slots; ++i) {
        ob_class_entry* record = descriptors->records[i];
        std::memcpy(record->header, headers + i * sizeof(ob_type_header), sizeof(ob_type_header));
        if (record->header->kind() != kind_class) continue;
        if (classes == head.classes) return false;
        make_class(record);
        std::memcpy(record->ext, extensions + classes++ * sizeof(ob_class_ext), sizeof(ob_class_ext));
    }
    return classes == head.classes;
}

// Runs `call` for each slot in use, until it returns false.
template <typename Call>
bool for_each_body(COB_THIS* session, const ob_type_descript* descriptors, Call call) {
    for (std::uint32_t i = 0; i < descriptors->used; ++i) {
        ob_class_entry* record = descriptors->records[i];
        if (!record->header->is_in_use()) continue;
        trace_line(session, trace::io, "Class slot = %d\n", i);
        if (!call(record)) return false;
    }
    return true;
}

bool read_section(COB_THIS* session, ob_group* group, ob_typedef* types, shr_subpool subpool) {
    section_head head;
    if (!entry_reader(session).read(head)) return false;
    count_section(session, io_typedef, sizeof(head));
    return read_tables(session, types, subpool) && read_slots(session, types->descriptors, head, subpool) &&
           for_each_body(session, types->descriptors, [&](ob_class_entry* record) {
               switch (record->header->kind()) {
                   case kind_class: return ob_class_body_read(session, group, record, subpool) != 0;
                   case kind_enumeration: return ob_enum_items_read(session, record, subpool) != 0;
                   default: return true;
               }
           });
}

std::uint32_t write_slots(COB_THIS* session, ob_group* group) {
    ob_typedef* types = group->types;
    std::vector<ob_type_header> headers;
    std::vector<ob_class_ext> extensions;
    for (std::uint32_t i = 0; i < types->descriptors->used; ++i) {
        ob_class_entry* record = types->descriptors->records[i];
        // Every prototype has a slot of its own. If a class with prototypes gets no entries, memory has run
        // out.
        if (record->ext && record->vtable && !ob_collect_own_vtable_entries(session, group, record) &&
            record->ext->prototype_count > 0)
            return group_short_write;
        headers.push_back(*record->header);
        if (record->ext) extensions.push_back(*record->ext);
    }
    section_head head{static_cast<std::uint16_t>(headers.size()),
                      static_cast<std::uint16_t>(extensions.size())};
    std::uint32_t failure = write_record(session, head);
    if (!failure) failure = ob_const_write(session, types->name_pool);
    if (!failure) failure = ob_const_write(session, types->prototype_pool);
    if (!failure) failure = ob_looksym_write(session, &types->type_names);
    if (!failure) failure = ob_looksym_write(session, &types->enum_item_names);
    if (!failure) failure = write_records(session, headers.data(), head.slots);
    return failure ? failure : write_records(session, extensions.data(), head.classes);
}

}  // namespace

ob_typedef* ob_typedef_read(COB_THIS* session, std::uint32_t grow_by, ob_group* group, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::io, "ob_typedef_read");
    auto* types = create<ob_typedef>(session, subpool);
    if (types) types->descriptors = create<ob_type_descript>(session, subpool);
    if (!types || !types->descriptors) return nullptr;
    types->descriptors->grow_by = grow_by;
    if (!read_section(session, group, types, subpool)) return nullptr;
    group->types = types;
    return types;
}

std::uint32_t ob_typedef_write(COB_THIS* session, ob_group* group) {
    shr::trace_scope trace(session->trace, trace::io, "ob_typedef_write");
    std::uint32_t failure = write_slots(session, group);
    if (failure) return failure;
    for_each_body(session, group->types->descriptors, [&](ob_class_entry* record) {
        if (record->header->kind() == kind_class)
            failure = ob_class_body_write(session, group, record);
        else if (record->header->kind() == kind_enumeration)
            failure = write_records(session, record->enum_items, record->header->item_count);
        return failure == 0;
    });
    return failure;
}

std::uint32_t ob_resolve_inherited_type(COB_THIS* session, ob_group* group, ob_class_entry* record) {
    ob_group* ancestor_group = group;
    ob_class_id ancestor = record->header->inherited_through;
    std::uint32_t result = ob_class_indirect(session, &ancestor_group, &ancestor);
    const ob_lookup_entry* entry = group->type_entry(record->header->class_id);
    if (result != 1 || !ancestor_group || !entry) return result;
    std::u16string_view qualified = group->types->type_names.name(*entry);
    // Without a grave accent the whole name is that of the type.
    const char16_t* name = qualified.substr(qualified.rfind(u'`') + 1).data();
    record->header->item_count = ob_type_reference(session, ancestor_group, name);
    return result;
}

std::uint32_t ob_build_typedef_tables(COB_THIS* session, ob_group* group) {
    shr::trace_scope trace(session->trace, trace::io, "ob_build_typedef_tables");
    std::uint32_t result = 1;
    // All tables go first: building one also builds those of ancestors in the group that have none.
    for (ob_class_entry* record : *group->types->descriptors) {
        forget_slot_names(session, record);
        free_block(session, record->vtable);
    }
    for (ob_class_entry* record : *group->types->descriptors) {
        if (result != 1) break;
        if (!record->header->is_in_use()) continue;
        if (record->header->kind() == kind_inherited) {
            result = ob_resolve_inherited_type(session, group, record);
        } else if (record->header->kind() == kind_class) {
            if (!record->vtable) result = ob_build_proto_vtable(session, group, record);
            if (result == 1 && session->run_mode != mode_minimal)
                result = ob_build_instance_image(session, group, record->header->class_id) == 0;
            if (!session->runtime_flag) result = 1;
        }
    }
    return result;
}
