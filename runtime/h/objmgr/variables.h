// Routines and variables as the compiler declares them, and as the engine and the debugger reach them.
//
// "Local" operations work on the current routine, the one that runs or that the compiler has open, or on the
// group's shared variables when there is none. Every session has its own values of a group's variables.
//
// A variable may stand for another one: for that of another group, named by a global symbol, or for what a
// caller passed by reference. Functions that look up variables take the group in which the variable is named,
// and change it to the group that the variable belongs to.
//
// Two numbers lead to a routine. Its slot in the virtual table is the same in all descendants. Its module
// index is its place among the routine names of one class.
#pragma once

#include "objmgr/arrays.h"
#include "objmgr/loader.h"

struct ot_refpak;

namespace objmgr {

// What an entry of a class's routine names leads to: the prototype of a script, else a reference.
inline routine_kind kind_of_routine(const ob_lookup_entry& name) {
    return static_cast<routine_kind>(name.value.detail());
}

}  // namespace objmgr

// Returns the module index; 65535 when there is no room, or when the name may not be declared again. Only a
// script has a routine of its own, whose id is returned, too. A routine that the prototype had before is used
// again; `with_code` also drops its code.
OV_EXPORT ob_index ob_rout_declare(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                   const char16_t* name, const char16_t* alias, std::uint32_t is_event,
                                   std::uint32_t kind, std::uint16_t prototype, std::uint16_t reference,
                                   std::uint16_t* routine_id, shr_subpool subpool, std::uint32_t with_code,
                                   std::uint32_t* duplicate);
// Makes a routine the current one, so that its variables and constants can be declared. Null for none.
OV_EXPORT ob_routine* ob_open_routine(COB_THIS* session, ob_class_entry* record, std::uint16_t module_index);
OV_EXPORT void ob_close_routine(COB_THIS* session);
// Names of events begin with "+".
OV_EXPORT const char16_t* ob_get_module_name(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                             std::uint16_t module_index);
// Follows references to global functions of other groups. Returns 1 when it has found the function.
OV_EXPORT std::uint32_t ob_func_indirect(COB_THIS* session, ob_group** group, ob_class_entry** record,
                                         std::uint16_t* module_index);

OV_EXPORT ob_index ob_local_var_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                        std::uint16_t type, std::uint16_t flags, std::uint16_t attributes,
                                        std::uint32_t* error);
OV_EXPORT ob_index ob_local_array_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                          std::uint16_t type, std::uint16_t flags, std::uint16_t attributes,
                                          const ob_arraydef* bounds, std::uint32_t* error);
OV_EXPORT ob_index ob_global_var_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                         std::uint16_t type, std::uint16_t flags, std::uint16_t attributes,
                                         std::uint32_t* error);
OV_EXPORT ob_index ob_global_array_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                           std::uint16_t type, std::uint16_t flags, std::uint16_t attributes,
                                           const ob_arraydef* bounds, std::uint32_t* error);
OV_EXPORT ob_index ob_local_var_reference(COB_THIS* session, const char16_t* name, std::uint16_t* type,
                                          value_record** value);
OV_EXPORT ob_index ob_shared_var_reference(COB_THIS* session, ob_group* group, const char16_t* name,
                                           std::uint16_t* type, value_record** value);
// Write the first 32 or 16 bits of a value.
OV_EXPORT void ob_local_set_var(COB_THIS* session, ob_group* group, std::uint16_t index, std::uint32_t value);
OV_EXPORT void ob_local_set_id_var(COB_THIS* session, ob_group* group, std::uint16_t index, std::uint16_t id);
OV_EXPORT void ob_global_set_var(COB_THIS* session, ob_group* group, std::uint16_t index,
                                 std::uint32_t value);
OV_EXPORT void ob_global_set_id_var(COB_THIS* session, ob_group* group, std::uint16_t index,
                                    std::uint16_t id);
// 0 when the group is not loaded or has no such variable.
OV_EXPORT ob_flag ob_lookup_shared_var_info(COB_THIS* session, std::uint16_t group_id, std::uint16_t index,
                                            std::uint16_t* type, std::uint16_t* flags,
                                            std::uint16_t* attributes, value_record** value,
                                            const char16_t** name);

// A reference has its highest bit set when the constant is the group's, and clear when it is the current
// routine's; 65535 when it can't be stored.
OV_EXPORT std::uint32_t ob_set_const(COB_THIS* session, ob_group* group, const void* item, std::uint32_t size,
                                     std::uint16_t kind, std::uint32_t flags);
OV_EXPORT void* ob_get_const(COB_THIS* session, ob_group* group, std::uint32_t reference);
OV_EXPORT void* ob_get_group_const(COB_THIS* session, std::uint16_t group_id, std::uint32_t reference);
// Turns values in the heap into constants. Returns 0 when one could not be stored.
OV_EXPORT ob_flag ob_convert_vars_to_const(COB_THIS* session, ob_group* group);
// Deletes shared variables: with sort 2 those declared with flag 0x200, with sort 1 the others.
OV_EXPORT void ob_clear_shared_vars(COB_THIS* session, ob_group* group, std::uint32_t sort);

// These find a variable in a table, or return null. For the running routine, the table only has the names of
// the variables, and the values lie on the stack.
OV_EXPORT value_record* ob_get_var(COB_THIS* session, ob_group** group, ob_looksym* table,
                                   std::uint16_t index);
// `index` is that of a global symbol, and becomes that of the variable in its group.
OV_EXPORT value_record* ob_global_indirect(COB_THIS* session, ob_group** group, std::uint16_t* index);
OV_EXPORT ob_group* ob_get_global_var_lvalue(COB_THIS* session, ob_group* group, std::uint16_t reference);
// These search the libraries for the name and leave references to other groups as they are. In mode_minimal,
// a variable that was passed by reference has no value.
OV_EXPORT value_record* ob_get_unupdated_var(COB_THIS* session, ob_group** group, ob_looksym* table,
                                             std::uint16_t index);
// Returns the table that holds the variable itself.
OV_EXPORT ob_looksym* ob_get_symtab(COB_THIS* session, ob_group** group, ob_looksym* table,
                                    std::uint16_t* index);
OV_EXPORT value_record* ob_get_unupdated_global_var(COB_THIS* session, ob_group** group,
                                                    std::uint16_t reference);
OV_EXPORT value_record* ob_get_global_var_data(COB_THIS* session, const char16_t* name);
OV_EXPORT value_record* ob_get_shared_var_of_group(COB_THIS* session, ob_group** group, std::uint16_t index);
OV_EXPORT value_record* ob_get_shared_var_of_obinst(COB_THIS* session, ob_group** group, std::uint16_t index);
OV_EXPORT value_record* ob_get_unconverted_var(COB_THIS* session, ob_group** group, std::uint16_t index,
                                               std::uint32_t shared);
OV_EXPORT ob_looksym* ob_get_local_symtab(COB_THIS* session, ob_group** group, std::uint16_t* index);
// Returns a local variable, or the variable that the caller passed for it by reference.
OV_EXPORT value_record* ob_get_local_var_lvalue(COB_THIS* session, std::uint16_t* group_id,
                                                std::uint16_t index);
// If a local variable stands for one of another group, `group` and `index` become those of that one.
// Otherwise `group` becomes the current group.
OV_EXPORT std::uint32_t ob_resolve_local_indirect(COB_THIS* session, ob_group** group, std::uint16_t* index);
OV_EXPORT void ob_init_var_data(COB_THIS* session, value_record* record, ob_group* group);
// Gives the session's values of the group's variables their initial data while a program runs. May run
// scripts.
void ob_init_group_vars(COB_THIS* session, ob_group* group);

// The first two take the index of a global symbol, the last one that of a variable of the group.
OV_EXPORT value_record* ob_local_global_lv(COB_THIS* session, ob_group* group, std::uint16_t index);
OV_EXPORT value_record* ob_shared_global_lv(COB_THIS* session, ob_group* group, std::uint16_t index);
OV_EXPORT value_record* ob_shared_lv(COB_THIS* session, ob_group* group, std::uint16_t index);
// Make a packet that refers to the variable, which the caller frees with rtReferenceArgFree. Return the
// variable's type; without a variable the result is null and its type void.
OV_EXPORT std::uint16_t ob_local_global_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                                               std::uint16_t index);
OV_EXPORT std::uint16_t ob_shared_global_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                                                std::uint16_t index);
OV_EXPORT std::uint16_t ob_shared_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                                         std::uint16_t index);

namespace objmgr {

// A flag of variables that stand for one of another group: the value is the index of a global symbol.
inline constexpr std::uint16_t variable_of_other_group = 0x0040;

value_record* find_global_variable(COB_THIS* session, ob_group** group, std::uint16_t* index);
value_record* find_variable_behind(COB_THIS* session, ob_group** group, value_record* variable);
// What the packet refers to. Null when that is gone.
value_record* packet_target(COB_THIS* session, const ot_refpak& packet);

// The session's value of a variable. The group is loaded and has it.
inline value_record* shared_variable(COB_THIS* session, std::uint16_t group_id, std::uint16_t index) {
    return &session->group_table[group_id].shared_variables->names->entries[index].value;
}

// Does what ob_global_indirect does, in a few loads once the symbol is linked.
inline value_record* global_variable(COB_THIS* session, ob_group** group, std::uint16_t* index) {
    const ob_glbsym_entry* symbol = linked_symbol(session, *group, *index);
    if (symbol && symbol->is_resolved() && symbol->group_id < session->group_table_size) [[likely]] {
        const ob_group_slot& slot = session->group_table[symbol->group_id];
        ob_group* holder = slot.reference && slot.reference->state != load_symbols_only
                               ? slot.reference->group.load()
                               : nullptr;
        ob_lookup_entry* entry =
            holder && slot.shared_variables ? slot.shared_variables->entry(symbol->symbol_id) : nullptr;
        if (entry && entry->value.kind() != storage_kind::constant) [[likely]] {
            *group = holder;
            *index = symbol->symbol_id;
            return &entry->value;
        }
    }
    return find_global_variable(session, group, index);
}

// Returns the variable that this one stands for, which is mostly the variable itself.
inline value_record* variable_behind(COB_THIS* session, ob_group** group, value_record* variable) {
    std::uint16_t mode = variable->reference_mode();
    if (mode == 0 || mode == value_flag::read_only) [[likely]]
        return variable;
    return find_variable_behind(session, group, variable);
}

}  // namespace objmgr
