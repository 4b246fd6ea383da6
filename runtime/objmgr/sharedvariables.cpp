// Global and shared variables by number, and references to them.
#include "assign.h"
#include "objectparts.h"
#include "variables.h"

namespace {

// Group and index become those of the group that declares the variable.
value_record* global_variable(COB_THIS* session, ob_group** group, std::uint16_t index) {
    return ob_global_indirect(session, group, &index);
}

std::uint16_t refer_to(COB_THIS* session, value_record* result, value_record* variable, const ob_group* group) {
    if (!variable) {
        *result = {0, value_word::heap | value_flag::null, type_void};
        return type_void;
    }
    objmgr::carry_packet(result, ot_build_simple_refpak(session, variable, group->id), variable->flags, variable->type);
    return variable->type;
}

}  // namespace

value_record* ob_local_global_lv(COB_THIS* session, ob_group* group, std::uint16_t index) {
    return global_variable(session, &group, index);
}
value_record* ob_shared_global_lv(COB_THIS* session, ob_group* group, std::uint16_t index) {
    return global_variable(session, &group, index);
}
value_record* ob_shared_lv(COB_THIS* session, ob_group* group, std::uint16_t index) {
    if (group->id >= session->group_table_size) return nullptr;
    const ob_looksym* variables = session->group_table[group->id].shared_variables;
    ob_lookup_entry* entry = variables ? variables->entry(index) : nullptr;
    return entry ? &entry->value : nullptr;
}

std::uint16_t ob_local_global_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                                     std::uint16_t index) {
    value_record* variable = global_variable(session, &group, index);
    return refer_to(session, result, variable, group);
}
std::uint16_t ob_shared_global_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                                      std::uint16_t index) {
    return ob_local_global_refpkt(session, result, group, index);
}
std::uint16_t ob_shared_refpkt(COB_THIS* session, value_record* result, ob_group* group, std::uint16_t index) {
    return refer_to(session, result, ob_shared_lv(session, group, index), group);
}
