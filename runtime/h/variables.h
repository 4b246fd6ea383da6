// Routines and variables as the compiler declares them, and as the engine and the debugger reach them.
// "Local" operations work on the open routine, or on the group's shared variables when none is open.
#pragma once

#include "arrays.h"
#include "group.h"

// Adds routines, variables and constants to a group and finds them again by name, 16-bit index or
// reference. The session carries the state between calls: ob_open_routine sets what the local
// calls reach, and ob_close_routine is given nothing but the session to end that. Lookups that
// return a value_record give its address and not a copy, so its flags decide how it may be read,
// written or freed. Where a group or index is passed by address, the call can replace it, and the
// caller goes on with what it finds there afterwards.
ob_index ob_rout_declare(COB_THIS* session, ob_group* group, ob_class_entry* record, const char16_t* name,
                         const char16_t* alias, std::uint32_t is_event, std::uint32_t kind,
                         std::uint16_t prototype, std::uint16_t reference, std::uint16_t* routine_id,
                         shr_subpool subpool, std::uint32_t with_code, std::uint32_t* duplicate);
// While no routine is open, the same local calls reach the group's shared variables, so a missing
// open or close changes their target without any change at the call.
OV_EXPORT ob_routine* ob_open_routine(COB_THIS* session, ob_class_entry* record, std::uint16_t index);
OV_EXPORT void ob_close_routine(COB_THIS* session);
OV_EXPORT const char16_t* ob_get_module_name(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                             std::uint16_t index);
OV_EXPORT ob_index ob_local_var_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                        std::uint16_t type, std::uint16_t flags, std::uint16_t attributes,
                                        std::uint32_t* error);
// An array is known by value_flag::array and not by its type: is_any() is false for an array of
// type_any.
OV_EXPORT ob_index ob_local_array_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                          std::uint16_t type, std::uint16_t flags, std::uint16_t attributes,
                                          const ob_arraydef* bounds, std::uint32_t* error);
OV_EXPORT ob_index ob_global_var_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                         std::uint16_t type, std::uint16_t flags, std::uint16_t attributes,
                                         std::uint32_t* error);
OV_EXPORT ob_index ob_global_array_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                           std::uint16_t type, std::uint16_t flags, std::uint16_t attributes,
                                           const ob_arraydef* bounds, std::uint32_t* error);
// No group is passed, so where to search can come only from the session.
OV_EXPORT ob_index ob_local_var_reference(COB_THIS* session, const char16_t* name, std::uint16_t* type,
                                          value_record** value);
OV_EXPORT ob_index ob_shared_var_reference(COB_THIS* session, ob_group* group, const char16_t* name,
                                           std::uint16_t* type, value_record** value);
OV_EXPORT std::uint32_t ob_set_const(COB_THIS* session, ob_group* group, const void* item, std::uint32_t size,
                                     std::uint16_t kind, std::uint32_t flags);
// The reference counts only together with its group, since each constant lies in the pool of one
// group.
OV_EXPORT void* ob_get_const(COB_THIS* session, ob_group* group, std::uint32_t reference);
OV_EXPORT void* ob_get_group_const(COB_THIS* session, std::uint16_t group_id, std::uint32_t reference);
// The value field of a constant record is no address to follow. Flags of 0x1000 give kind 4, a
// constant, whose data ot_get_valptr finds; 0x0D00 gives kind 3, a cell that pointer() reaches.
OV_EXPORT std::uint32_t ob_convert_vars_to_const(COB_THIS* session, ob_group* group);
OV_EXPORT void ob_clear_shared_vars(COB_THIS* session, ob_group* group, std::uint32_t sort);
OV_EXPORT std::uint32_t ob_func_indirect(COB_THIS* session, ob_group** group, ob_class_entry** record,
                                         std::uint16_t* index);

// The group matters even after the record is found: ot_get_valptr looks in the current group's
// pool, so a constant of another group needs ot_get_group_valptr with that group's id.
OV_EXPORT value_record* ob_get_var(COB_THIS* session, ob_group** group, ob_looksym* table,
                                   std::uint16_t index);
OV_EXPORT value_record* ob_global_indirect(COB_THIS* session, ob_group** group, std::uint16_t* index);
OV_EXPORT ob_group* ob_get_global_var_lvalue(COB_THIS* session, ob_group* group, std::uint16_t reference);
OV_EXPORT value_record* ob_get_unupdated_var(COB_THIS* session, ob_group** group, ob_looksym* table,
                                             std::uint16_t index);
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
// The group is passed as an id, the form in which a stack slot keeps it.
OV_EXPORT value_record* ob_get_local_var_lvalue(COB_THIS* session, std::uint16_t* group_id,
                                                std::uint16_t index);
OV_EXPORT std::uint32_t ob_resolve_local_indirect(COB_THIS* session, ob_group** group, std::uint16_t* index);
// A null number without a cell needs 0 in its value field as well as the null flag, because
// numbers::get reads that field without testing the flag.
OV_EXPORT void ob_init_var_data(COB_THIS* session, value_record* record, ob_group* group);
void ob_init_group_vars(COB_THIS* session, ob_group* group);
OV_EXPORT value_record* ob_local_global_lv(COB_THIS* session, ob_group* group, std::uint16_t index);
OV_EXPORT value_record* ob_shared_global_lv(COB_THIS* session, ob_group* group, std::uint16_t index);
OV_EXPORT value_record* ob_shared_lv(COB_THIS* session, ob_group* group, std::uint16_t index);
// The result becomes a reference packet to the variable. They give its type.
std::uint16_t ob_local_global_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                                     std::uint16_t index);
// The packet does not own the variable, which must therefore outlive it. Test it with is_packet(),
// since read_only, 0x00C0, also contains the packet bit 0x0080.
std::uint16_t ob_shared_global_refpkt(COB_THIS* session, value_record* result, ob_group* group,
                                      std::uint16_t index);
std::uint16_t ob_shared_refpkt(COB_THIS* session, value_record* result, ob_group* group, std::uint16_t index);
