// Variables as the compiler and the development tools declare them, and the constants that they begin with.
#include "objmgr/variables.h"
#include "objmgr/calls.h"
#include "objmgr/fields.h"
#include "tables/constantscope.h"
#include "values/convert.h"
#include "variabletables.h"

using namespace objmgr;

namespace {

void write_bits(value_record* value, std::uint64_t bits, std::uint64_t mask) {
    if (value) value->bits = (value->bits & ~mask) | bits;
}

}  // namespace

bool objmgr::move_to_constants(COB_THIS* session, ob_group* group, ob_looksym& table) {
    bool all_stored = true;
    for (std::uint32_t i = 0; ob_lookup_entry* entry = table.entry(i); ++i) {
        value_record& value = entry->value;
        if (!entry->is_declared() || entry->reference_kind() != 0 || value.kind() != storage_kind::heap ||
            !value.bits || entry->attributes & field_attribute::indirect)
            continue;
        std::uint32_t stored = 1;
        if (value.is_array())
            stored = ob_store_array_as_const(session, group, &value) == 1;
        else if (!is_class_type(value.type))
            ot_move_value_to_const(session, &value, &stored);
        all_stored = all_stored && stored;
    }
    return all_stored;
}

ob_index ob_local_var_declare(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t type,
                              std::uint16_t flags, std::uint16_t attributes, std::uint32_t* error) {
    return ob_var_declare(session, local_or_shared_table(session, group), name, flags, attributes, type,
                          error);
}
ob_index ob_local_array_declare(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t type,
                                std::uint16_t flags, std::uint16_t attributes, const ob_arraydef* bounds,
                                std::uint32_t* error) {
    return ob_array_declare(session, local_or_shared_table(session, group), name, flags, attributes, type,
                            bounds, error);
}
ob_index ob_global_var_declare(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t type,
                               std::uint16_t flags, std::uint16_t attributes, std::uint32_t* error) {
    return ob_var_declare(session, shared_table(session, group), name, flags, attributes, type, error);
}
ob_index ob_global_array_declare(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t type,
                                 std::uint16_t flags, std::uint16_t attributes, const ob_arraydef* bounds,
                                 std::uint32_t* error) {
    return ob_array_declare(session, shared_table(session, group), name, flags, attributes, type, bounds,
                            error);
}

ob_index ob_local_var_reference(COB_THIS* session, const char16_t* name, std::uint16_t* type,
                                value_record** value) {
    ob_looksym* locals = local_table(session);
    std::uint16_t flags;
    ob_index index = locals ? ob_var_reference(session, locals, name, type, &flags) : no_index;
    if (index != no_index) *value = value_in(session, locals, index);
    return index;
}
ob_index ob_shared_var_reference(COB_THIS* session, ob_group* group, const char16_t* name,
                                 std::uint16_t* type, value_record** value) {
    std::uint16_t flags;
    ob_index index = ob_var_reference(session, shared_table(session, group), name, type, &flags);
    if (index != no_index) *value = value_in(session, shared_table(session, group), index);
    return index;
}

void ob_local_set_var(COB_THIS* session, ob_group* group, std::uint16_t index, std::uint32_t value) {
    write_bits(value_in(session, local_or_shared_table(session, group), index), value, 0xFFFFFFFF);
}
void ob_local_set_id_var(COB_THIS* session, ob_group* group, std::uint16_t index, std::uint16_t id) {
    write_bits(value_in(session, local_or_shared_table(session, group), index), id, 0xFFFF);
}
void ob_global_set_var(COB_THIS* session, ob_group* group, std::uint16_t index, std::uint32_t value) {
    write_bits(value_in(session, shared_table(session, group), index), value, 0xFFFFFFFF);
}
void ob_global_set_id_var(COB_THIS* session, ob_group* group, std::uint16_t index, std::uint16_t id) {
    write_bits(value_in(session, shared_table(session, group), index), id, 0xFFFF);
}

ob_flag ob_lookup_shared_var_info(COB_THIS* session, std::uint16_t group_id, std::uint16_t index,
                                  std::uint16_t* type, std::uint16_t* flags, std::uint16_t* attributes,
                                  value_record** value, const char16_t** name) {
    ob_group* group = find_group(session, group_id);
    ob_looksym* table = group ? shared_table(session, group) : nullptr;
    ob_lookup_entry* entry = table ? table->entry(index) : nullptr;
    if (!entry) return 0;
    *type = entry->value.type;
    *flags = entry->value.flags;
    *attributes = entry->attributes;
    *value = &entry->value;
    *name = table->name(*entry);
    return 1;
}

ob_flag ob_convert_vars_to_const(COB_THIS* session, ob_group* group) {
    ob_looksym* table = local_or_shared_table(session, group);
    ob_routine_instance* open = session->current_routine_instance;
    constant_scope scope(session, group);
    session->current_routine_instance = open;
    return move_to_constants(session, group, *table);
}

void ob_clear_shared_vars(COB_THIS* session, ob_group* group, std::uint32_t sort) {
    constexpr std::uint16_t second_sort = 0x0200;
    ob_looksym* table = shared_table(session, group);
    for (std::uint32_t i = 0; const ob_lookup_entry* entry = table->entry(i); ++i)
        if (entry->is_declared() && (sort == 2) == ((entry->value.flags & second_sort) != 0))
            ob_looksym_delete(session, table, static_cast<ob_index>(i));
}

void ob_init_var_data(COB_THIS* session, value_record* record, ob_group* group) {
    if (ot_type_loc(session, record)) ot_init_field_value(session, record, group, session->value_subpool);
}
