// Global and shared variables by number, and references to them.
#include "assign.h"
#include "calls.h"
#include "objectparts.h"
#include "variables.h"

namespace {

// The variable behind an entry; one of another group makes that group the current one.
value_record* resolve(COB_THIS* session, ob_group** group, value_record* value) {
    constexpr std::uint16_t of_other_group = 0x40;
    if (!value || value->reference_mode() != of_other_group) return value;
    std::uint16_t index = value->as_uint();
    return ob_global_indirect(session, group, &index);
}

value_record* local_variable(COB_THIS* session, ob_group** group, std::uint16_t index) {
    const ob_routine_instance* routine = session->current_routine_instance;
    if (!routine) return resolve(session, group, ob_shared_lv(session, *group, index));
    return resolve(session, group, routine->locals->locals.entry(index) ? routine->variable(index) : nullptr);
}

std::uint16_t refer_to(COB_THIS* session, value_record* result, value_record* variable,
                       const ob_group* group) {
    if (!variable) {
        *result = {0, value_word::heap | value_flag::null, type_void};
        return type_void;
    }
    objmgr::carry_packet(result, ot_build_simple_refpak(session, variable, group->id), variable->flags,
                         variable->type);
    return variable->type;
}

}  // namespace

value_record* ob_local_global_lv(COB_THIS* session, ob_group* group, std::uint16_t index) {
    return local_variable(session, &group, index);
}
value_record* ob_shared_global_lv(COB_THIS* session, ob_group* group, std::uint16_t index) {
    return resolve(session, &group, ob_shared_lv(session, group, index));
}
value_record* ob_shared_lv(COB_THIS* session, ob_group* group, std::uint16_t index) {
    if (group->id >= session->group_table_size) return nullptr;
    const ob_looksym* variables = session->group_table[group->id].shared_variables;
    ob_lookup_entry* entry = variables ? variables->entry(index) : nullptr;
    return entry ? &entry->value : nullptr;
}

std::uint16_t ob_local_global_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                                     std::uint16_t index) {
    value_record* variable = local_variable(session, &group, index);
    return refer_to(session, result, variable, group);
}
std::uint16_t ob_shared_global_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                                      std::uint16_t index) {
    value_record* variable = resolve(session, &group, ob_shared_lv(session, group, index));
    return refer_to(session, result, variable, group);
}
std::uint16_t ob_shared_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                               std::uint16_t index) {
    return refer_to(session, result, ob_shared_lv(session, group, index), group);
}
