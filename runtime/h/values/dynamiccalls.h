// Calls whose routine is found when they run, as the engine, the debugger and machine-code applications make
// them.
#pragma once

#include "objmgr/group.h"

std::uint32_t ot_process_dotfunccall(COB_THIS* session, std::uint32_t descriptor, std::uint32_t count,
                                     std::uint16_t flags);
std::uint32_t ot_process_classcall(COB_THIS* session, std::uint16_t group_id, ob_class_entry* record,
                                   std::uint16_t routine_id, std::uint16_t count, std::uint16_t flags);
std::uint32_t ot_process_eventcall(COB_THIS* session, std::uint16_t routine_id, std::uint16_t count,
                                   std::uint16_t class_id);
// Runs code that leaves a value, which `result` then owns. Returns null when it fails.
OV_EXPORT expr_stack_slot* ot_eval_expr(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                        ob_pcode_blk* code, value_record* result);
void ot_dbg_funccall(COB_THIS* session, const char16_t* verb, ob_group* group, std::uint16_t class_id,
                     const char16_t* name);
// Finds the class that the name means in the given class, 0xC000 for none (newclass.cpp).
OV_EXPORT std::uint32_t ot_find_new_class(COB_THIS* session, ob_group* group, std::uint16_t class_id,
                                          const char16_t* name, ob_group** found_group, std::uint16_t* found);

// Called by applications in machine code. The first two set the running call's result.
OV_EXPORT std::uint32_t otcg_string_cat(COB_THIS* session, const char16_t* a, std::uint32_t a_null,
                                        const char16_t* b, std::uint32_t b_null);
OV_EXPORT std::uint32_t otcg_binary_cat(COB_THIS* session, const ob_blob* a, std::uint32_t a_null,
                                        const ob_blob* b, std::uint32_t b_null);
OV_EXPORT void otcg_add_object_argument_reference(COB_THIS* session, value_record* argument);
OV_EXPORT ob_group* otcg_embedded_group(COB_THIS* session, ob_group* group, std::uint16_t class_id);
