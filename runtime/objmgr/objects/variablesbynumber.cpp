// Variables by number while a program runs, and references to them.
#include "objectparts.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/compilermessages.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "types/declared.h"
#include "values/assign.h"
#include "values/convert.h"
#include "variabletables.h"

using namespace objmgr;

namespace {

bool names_other_group(const value_record& value) {
    return value.reference_mode() == variable_of_other_group;
}

// Finds a global variable by name, with its group and index; null when there is none.
value_record* find_by_name(COB_THIS* session, const char16_t* name, ob_group** group, std::uint16_t* index) {
    std::uint16_t group_id;
    ob_index found = ob_global_decl_search(session, name, &group_id);
    ob_group* holder = found == no_index ? nullptr : find_group(session, group_id);
    if (!holder) return nullptr;
    *group = holder;
    *index = found;
    return ob_shared_lv(session, holder, found);
}

const char16_t* name_of_symbol(const ob_group* group, std::uint16_t index) {
    return index < group->symbols->count ? group->pool->text(group->symbols->entries[index].name_offset)
                                         : nullptr;
}

std::uint16_t refer(COB_THIS* session, value_record* result, value_record* variable, const ob_group* group) {
    const bool is_made = variable && refer_to(session, result, variable, group->id);
    if (!is_made) *result = {0, value_word::heap | value_flag::null, type_void};
    return result->type;
}

}  // namespace

value_record* objmgr::find_global_variable(COB_THIS* session, ob_group** group, std::uint16_t* index) {
    ob_glbsym_entry variable;
    ob_group* holder = nullptr;
    if (objmgr::target_of_symbol(session, *group, *index, &variable) == 1)
        holder = find_group(session, variable.group_id);
    ob_looksym* table = holder ? shared_table(session, holder) : nullptr;
    ob_lookup_entry* entry = table ? table->entry(variable.symbol_id) : nullptr;
    if (!entry) {
        trace_line(session, trace::always, "Variable not resolved correctly in ob_global_indirect\n");
        return nullptr;
    }
    if (entry->value.kind() == storage_kind::constant && session->runtime_flag)
        init_variable(session, *table, *entry, holder, &entry->value);
    *group = holder;
    *index = variable.symbol_id;
    return &entry->value;
}

value_record* objmgr::packet_target(COB_THIS* session, const ot_refpak& packet) {
    auto* object = static_cast<OB_OBJECT*>(packet.target);
    switch (packet.kind) {
        case refpak_variable: return static_cast<value_record*>(packet.target);
        case refpak_field: return ot_get_field_lv(session, object, packet.field_index);
        case refpak_field_item:
            return ot_get_field_item_lv(session, object, packet.field_index, packet.item_index);
        default: return nullptr;
    }
}

value_record* objmgr::find_variable_behind(COB_THIS* session, ob_group** group, value_record* variable) {
    if (names_other_group(*variable)) {
        std::uint16_t index = variable->as_uint();
        return global_variable(session, group, &index);
    }
    const auto* packet = variable->pointer<ot_refpak>();
    if (!packet) return nullptr;
    if (ob_group* holder = find_group(session, packet->class_group)) *group = holder;
    return packet_target(session, *packet);
}

value_record* ob_get_var(COB_THIS* session, ob_group** group, ob_looksym* table, std::uint16_t index) {
    shr::trace_scope trace(session->trace, trace::general, "ob_get_var");
    value_record* value = value_in(session, table, index);
    return value ? variable_behind(session, group, value) : nullptr;
}

value_record* ob_global_indirect(COB_THIS* session, ob_group** group, std::uint16_t* index) {
    return global_variable(session, group, index);
}

ob_group* ob_get_global_var_lvalue(COB_THIS* session, ob_group* group, std::uint16_t reference) {
    return global_variable(session, &group, &reference) ? group : nullptr;
}

value_record* ob_get_unupdated_var(COB_THIS* session, ob_group** group, ob_looksym* table,
                                   std::uint16_t index) {
    value_record* value = value_in(session, table, index);
    if (!value || value->reference_mode() == 0) return value;
    if (names_other_group(*value)) return ob_get_unupdated_global_var(session, group, value->as_uint());
    if (session->run_mode != mode_minimal) return variable_behind(session, group, value);
    if (session->declared->compiler_message)
        session->declared->compiler_message(session->compiler, compile_error::no_value_yet, nullptr);
    return nullptr;
}

ob_looksym* ob_get_symtab(COB_THIS* session, ob_group** group, ob_looksym* table, std::uint16_t* index) {
    const value_record* value = value_in(session, table, *index);
    if (!value || !names_other_group(*value)) return table;
    const char16_t* name = name_of_symbol(*group, value->as_uint());
    return name && find_by_name(session, name, group, index) ? shared_table(session, *group) : nullptr;
}

value_record* ob_get_unupdated_global_var(COB_THIS* session, ob_group** group, std::uint16_t reference) {
    const char16_t* name = name_of_symbol(*group, reference);
    return name ? find_by_name(session, name, group, &reference) : nullptr;
}

value_record* ob_get_global_var_data(COB_THIS* session, const char16_t* name) {
    ob_group* group;
    std::uint16_t index;
    return find_by_name(session, name, &group, &index);
}

value_record* ob_get_shared_var_of_group(COB_THIS* session, ob_group** group, std::uint16_t index) {
    return ob_get_unupdated_var(session, group, shared_table(session, *group), index);
}
value_record* ob_get_shared_var_of_obinst(COB_THIS* session, ob_group** group, std::uint16_t index) {
    return ob_get_unupdated_var(session, group, local_or_shared_table(session, *group), index);
}
value_record* ob_get_unconverted_var(COB_THIS* session, ob_group** group, std::uint16_t index,
                                     std::uint32_t shared) {
    return shared ? ob_get_shared_var_of_group(session, group, index)
                  : ob_get_shared_var_of_obinst(session, group, index);
}
ob_looksym* ob_get_local_symtab(COB_THIS* session, ob_group** group, std::uint16_t* index) {
    return ob_get_symtab(session, group, local_or_shared_table(session, *group), index);
}

value_record* ob_get_local_var_lvalue(COB_THIS* session, std::uint16_t* group_id, std::uint16_t index) {
    value_record* value = value_in(session, local_table(session), index);
    if (!value) return nullptr;
    *group_id = session->current_routine_instance->group_id;
    if (!value->is_packet()) return value;
    const auto* packet = value->pointer<ot_refpak>();
    if (!packet) return nullptr;
    *group_id = packet->class_group;
    return packet_target(session, *packet);
}

std::uint32_t ob_resolve_local_indirect(COB_THIS* session, ob_group** group, std::uint16_t* index) {
    constexpr std::uint16_t is_no_local = 0x8000;
    *group = session->current_group;
    if (*index & is_no_local) return 1;
    const value_record* value = value_in(session, local_or_shared_table(session, *group), *index);
    if (!value || !names_other_group(*value)) return 1;
    *index = value->as_uint();
    return global_variable(session, group, index) != nullptr;
}

value_record* ob_local_global_lv(COB_THIS* session, ob_group* group, std::uint16_t index) {
    return global_variable(session, &group, &index);
}
value_record* ob_shared_global_lv(COB_THIS* session, ob_group* group, std::uint16_t index) {
    return global_variable(session, &group, &index);
}
value_record* ob_shared_lv(COB_THIS* session, ob_group* group, std::uint16_t index) {
    return value_in(session, shared_table(session, group), index);
}

std::uint16_t ob_local_global_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                                     std::uint16_t index) {
    return ob_shared_global_refpkt(session, result, group, index);
}
std::uint16_t ob_shared_global_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                                      std::uint16_t index) {
    value_record* variable = global_variable(session, &group, &index);
    return refer(session, result, variable, group);
}
std::uint16_t ob_shared_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                               std::uint16_t index) {
    return refer(session, result, ob_shared_lv(session, group, index), group);
}
