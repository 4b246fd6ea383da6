// Declaring, renaming and deleting the types of a group.
//
// A type has a name and, unless it belongs to another group, a record. The name's place in the table is the
// class id, so it never changes. Declaring a name again keeps the class id and, when the type stays of the
// same kind, the record with all that it holds.
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/tracecategories.h"
#include "reflect/reflection.h"
#include "types/declared.h"
#include "typeslots.h"

using namespace objmgr;

namespace {

enum reference_kind : std::uint16_t { own_type = 0, indirect_type = 1, inherited_type = 2 };

constexpr std::uint16_t name_flags = 0x1500;  // declared, and the value is an index
constexpr std::uint16_t largest_index = 0x3FFF;

void set_name_entry(ob_lookup_entry* entry, std::uint16_t index, reference_kind reference) {
    entry->value = {index, static_cast<std::uint16_t>(name_flags | reference << 6), 0};
}

ob_class_id declare_name(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t kind_bits,
                         bool again, std::uint32_t* error) {
    ob_looksym* names = &group->types->type_names;
    std::uint32_t status = 0;
    ob_index index = again ? ob_looksym_declare_routine(session, names, name, &status)
                           : ob_looksym_declare(session, names, name, &status);
    *error = status != 0 || index > largest_index;
    return *error ? no_class : static_cast<ob_class_id>(index | kind_bits << 14);
}

// Adds the record of a type; null when memory runs out.
ob_class_entry* add_record(COB_THIS* session, ob_group* group, ob_class_id class_id, std::uint16_t kind,
                           reference_kind reference) {
    std::uint32_t slot = ob_add_type_descript(session, group, kind, class_id);
    if (slot == no_index) return nullptr;
    set_name_entry(group->type_entry(class_id), static_cast<std::uint16_t>(slot), reference);
    return group->types->descriptors->records[slot];
}

// The record of a name that was declared before; null for a new one and for a type of another group.
ob_class_entry* present_record(ob_group* group, ob_class_id class_id) {
    ob_lookup_entry* entry = group->type_entry(class_id);
    return entry->value.kind() == storage_kind::none ? nullptr : record_of(group->types, *entry);
}

// Finds the type by its global symbol, since types of several other groups may have the same name.
ob_index find_indirect_type(COB_THIS* session, ob_looksym* names, const char16_t* name,
                            ob_index global_symbol) {
    ob_index index = ob_looksym_reference(session, names, name);
    while (const ob_lookup_entry* entry = names->entry(index)) {
        if (entry->reference_kind() == indirect_type && entry->value.as_uint() == global_symbol) return index;
        index = objmgr::next_of_name(session, names, name, index);
    }
    return no_index;
}

bool is_ancestor_autoinstantiated(COB_THIS* session, ob_group* group, ob_class_id ancestor) {
    if (ancestor == no_class) return false;
    ob_class_entry* record = ob_get_class_entry(session, &group, ancestor);
    return record && record->header->is_autoinstantiated();
}

}  // namespace

ob_class_id ob_type_declare_class(COB_THIS* session, ob_group* group, const ob_class_declaration& declared,
                                  std::uint32_t* error) {
    const auto [name, kind_bits, kind, ancestor, outer, autoinstantiate] = declared;
    ob_class_id class_id = declare_name(session, group, name, kind_bits, false, error);
    if (class_id == no_class) return no_class;
    ob_class_entry* record = present_record(group, class_id);
    if (record && record->header->kind() != kind) {
        ob_del_type_descript(session, group->types, group->type_entry(class_id)->value.as_uint());
        record = nullptr;
    }
    if (!record) record = add_record(session, group, class_id, kind, own_type);
    if (!record) {
        *error = 1;
        return no_class;
    }
    if (kind == kind_inherited) {
        record->header->item_count = ancestor;
        record->header->inherited_through = outer;
    } else if (kind == kind_class) {
        record->ext->ancestor = ancestor;
        record->ext->outer_class = outer;
        set_flag(record->header->flags, ob_type_header::autoinstantiated,
                 autoinstantiate || is_ancestor_autoinstantiated(session, group, ancestor));
        if (session->group_loader && ancestor != no_class && !is_system_class(ancestor))
            session->group_loader->keep_ancestors(session, group);
    }
    return class_id;
}

ob_class_id ob_type_declare(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t kind_bits,
                            std::uint16_t kind, ob_class_id ancestor, ob_class_id outer,
                            std::uint32_t autoinstantiate, std::uint32_t* error) {
    shr::trace_scope trace(session->trace, trace::search, "ob_type_declare");
    trace_line(session, trace::search, "In ob_type_declare, declaring type: %s", name);
    ob_class_id class_id = ob_type_declare_class(
        session, group, {name, kind_bits, kind, ancestor, outer, autoinstantiate}, error);
    if (kind == kind_class && class_id != no_class)
        ob_type_declare_vtab(session, group, class_id, ancestor, error);
    trace_line(session, trace::search, "In ob_type_declare, class id returned: %4x", class_id);
    return class_id;
}

ob_class_id ob_inherited_type_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                      std::uint16_t kind_bits, ob_class_id class_in_ancestor,
                                      ob_class_id ancestor, std::uint32_t* error) {
    shr::trace_scope trace(session->trace, trace::search, "ob_inherited_type_declare");
    trace_line(session, trace::search, "In ob_inherited_type_declare, declaring type: %s", name);
    ob_class_id class_id = declare_name(session, group, name, kind_bits, false, error);
    if (class_id != no_class) {
        ob_class_entry* record = present_record(group, class_id);
        if (!record) record = add_record(session, group, class_id, kind_inherited, inherited_type);
        if (!record) {
            *error = 1;
            class_id = no_class;
        } else if (record->header->kind() == kind_inherited) {  // not hidden by a type of the group
            record->header->item_count = class_in_ancestor;
            record->header->inherited_through = ancestor;
        }
    }
    trace_line(session, trace::search, "In ob_inherited_type_declare, class id returned: %4x", class_id);
    return class_id;
}

ob_class_id ob_indirect_type_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                     ob_index global_symbol, std::uint32_t* error) {
    shr::trace_scope trace(session->trace, trace::search, "ob_indirect_type_declare");
    trace_line(session, trace::search, "In ob_indirect_type_declare, declaring type: %s", name);
    constexpr std::uint16_t kind_bits = 2;
    ob_looksym* names = &group->types->type_names;
    *error = 0;
    ob_index present = find_indirect_type(session, names, name, global_symbol);
    auto class_id = static_cast<ob_class_id>(present == no_index ? no_class : present | kind_bits << 14);
    if (class_id == no_class) {
        class_id = declare_name(session, group, name, kind_bits, true, error);
        if (class_id != no_class) set_name_entry(group->type_entry(class_id), global_symbol, indirect_type);
    }
    trace_line(session, trace::search, "In ob_indirect_type_declare, class_id returned: %4x", class_id);
    return class_id;
}

ob_flag ob_type_rename(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* new_name) {
    const ob_lookup_entry* entry = group->type_entry(class_id);
    return entry && entry->is_declared() &&
           ob_looksym_rename(session, &group->types->type_names, class_index(class_id), new_name) == 0;
}

void ob_type_delete(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    shr::trace_scope trace(session->trace, trace::search, "ob_type_delete");
    if (ob_class_indirect(session, &group, &class_id) != 1 || !group) return;
    const ob_lookup_entry* entry = group->type_entry(class_id);
    if (!entry || !record_of(group->types, *entry)) return;
    reflection::free_caches(session);
    ob_del_type_descript(session, group->types, entry->value.as_uint());
    ob_looksym_delete_routine(session, &group->types->type_names, class_index(class_id));
}

void ob_set_class_source(COB_THIS* session, ob_group* group, ob_class_id class_id, char16_t* text,
                         std::uint32_t length) {
    ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
    if (!record) return;
    if (record->source && record->source != text) shr_heap_free(session->heap, record->source);
    record->source = text;
    record->source_length = length;
    set_flag(record->header->flags, ob_type_header::source_text, text != nullptr);
}

void ob_type_decl_process(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    shr::trace_scope trace(session->trace, trace::search, "ob_type_decl_process");
    if (ob_class_indirect(session, &group, &class_id) == 1) ob_type_process_protos(session, group, class_id);
}

void ob_type_init_process(COB_THIS* session, ob_group* group, ob_class_id class_id, std::uint32_t reset) {
    if (reset) {
        session->declared->enum_item_count = 0;
    } else if (ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
               record && record->ext) {
        ob_reinit_looksym(session, &record->fields);
    }
    session->declared->prototype_count = 0;
}
