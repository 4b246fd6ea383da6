// Calls: the stacks that they stand on, how a routine is found and run, its arguments and its result.
//
// The stacks of a session lie in one block that is taken at the first call and never moves or grows; pages
// are used as the stacks reach them. A stack that is full gives the runtime error 20608.
//
// The expression stack holds everything that a routine works with:
//
//     variables of the caller | its link | its operands | variables | link | operands | ...
//
// The variables begin with the arguments, so a caller that computes these as its last operands has them in
// place. The link is the routine's ob_routine_instance. Everything below the top is always whole. An object
// counts the slots that name it: whoever writes it into an operand adds one to on_stack.operands, whoever
// drops the operand takes that back through ob_clear_instance_ref or cut_stack.
//
// Beside it stand the frames that say whose routine runs and take its result. A result belongs to its frame
// until somebody takes it out and clears the value field; what nobody took is released with the next call.
#pragma once

#include "objects.h"
#include "routlist.h"

// A frame of the current-instance stack. The result is the null any until the call stores one; a double,
// decimal or longlong lies in the slot's own cell.
struct ob_instance_frame {
    OB_OBJECT* saved_object;
    expr_stack_slot result;
};

// A running routine. While a routine is declared there are no variables: the values are those of its table.
struct ob_routine_instance {
    ob_routine* locals;
    expr_stack_slot* variables;
    ob_routine_instance* below;
    std::uint32_t variable_count;
    std::uint16_t group_id;
    std::uint16_t class_id;
    std::uint16_t routine_index;
    std::uint32_t call_kind;  // 1 function, 2 event
    std::uint32_t argument_count;
    ob_class_hndl caller_class;
    const std::uint16_t* caller_pc;
    ob_pcode_blk* code;
    void* caller_state[2];
    std::uint16_t debugger_line;
    std::uint16_t trace_line;

    value_record* variable(std::uint32_t index) const {
        if (!variables) return &locals->locals.names->entries[index].value;
        return &variables[index].value;
    }
    static constexpr std::uint32_t link_slots = 3;
    expr_stack_slot* operands() { return reinterpret_cast<expr_stack_slot*>(this) + link_slots; }
};
static_assert(sizeof(ob_routine_instance) <= ob_routine_instance::link_slots * sizeof(expr_stack_slot));

struct ob_call_stacks {
    static constexpr std::uint32_t slot_count = 1 << 20, frame_count = 1 << 16, event_count = 1 << 12;
    // Kept for those who report and handle that a stack is full.
    static constexpr std::uint32_t slot_reserve = 1 << 14, frame_reserve = 1 << 10;

    expr_stack_slot slots[slot_count];
    ob_instance_frame frames[frame_count];
    ob_event_nesting events[event_count];
};

namespace objmgr {

// Makes sure of room above the top of the expression stack. False after the runtime error that it is full.
bool make_room(COB_THIS* session, std::uint32_t slots);
inline bool has_room(COB_THIS* session, std::uint32_t slots) {
    return session->expr_stack_limit - session->expr_stack_top >= static_cast<std::ptrdiff_t>(slots) ||
           make_room(session, slots);
}

// Drops the operands above the new top.
void cut_stack(COB_THIS* session, expr_stack_slot* top);
// Ends what is left of all routines after a run.
void clear_stacks(COB_THIS* session);

// Calls for every slot below the top, the topmost first, until the call gives false.
template <typename Call>
void for_each_slot(COB_THIS* session, Call&& call) {
    auto walk = [&](expr_stack_slot* first, expr_stack_slot* end) {
        while (end != first)
            if (!call(*--end)) return false;
        return true;
    };
    expr_stack_slot* end = session->expr_stack_top;
    for (ob_routine_instance* each = session->call_stack_list; each; each = each->below) {
        if (!walk(each->operands(), end) || !walk(each->variables, each->variables + each->variable_count))
            return;
        end = each->variables;
    }
    walk(session->expr_stack_base, end);
}

}  // namespace objmgr

// The new frame's result.
OV_EXPORT expr_stack_slot* ob_set_curr_rtinst_and_return(COB_THIS* session, OB_OBJECT* object);
// The frames that are left, null for none.
OV_EXPORT ob_instance_frame* ob_unset_curr_rtinst_and_return(COB_THIS* session);
void ob_forget_instance_in_frames(COB_THIS* session, OB_OBJECT* object);
ob_flag ob_is_instance_in_frames(COB_THIS* session, OB_OBJECT* object);
// Null when the stack is full.
OV_EXPORT ob_routine* ob_push_routine(COB_THIS* session, ob_routine* routine, shr_subpool subpool,
                                      std::uint16_t group_id, std::uint16_t class_id,
                                      std::uint16_t routine_index, std::uint32_t call_kind,
                                      std::uint32_t argument_count);
OV_EXPORT ob_routine* ob_pop_routine(COB_THIS* session);
// The routine takes over the arguments, also when it can't be opened.
OV_EXPORT std::uint32_t ob_open_routine_inst(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                             std::uint16_t routine_index, value_record* arguments,
                                             std::uint32_t count, std::uint32_t call_kind);
OV_EXPORT void ob_close_routine_inst(COB_THIS* session);
OV_EXPORT void ob_push_event_nesting(COB_THIS* session);
OV_EXPORT void ob_pop_event_nesting(COB_THIS* session);
OV_EXPORT ob_flag ob_is_current_event_nesting(COB_THIS* session);
// The innermost call of a routine.
ob_routine_instance* ob_find_routine_locals(COB_THIS* session, std::uint16_t group_id, std::uint16_t class_id,
                                            std::uint16_t routine_index);

// Finding and running.
struct ob_resolved_call {
    ob_group* group;
    std::uint16_t class_id;
    std::uint16_t routine_id;
    const char16_t* name;
    std::uint32_t mode;
    std::uint32_t kind;
    ob_prototype_slot* prototype;
    value_record* arguments;
    std::uint32_t count;
    std::uint32_t convert;
    std::uint32_t posting;
    value_record* prepared;
    std::uint8_t* states;
    std::uint16_t* group_ids;
};
ob_status ob_resolve_call(COB_THIS* session, ob_resolved_call* call);
OV_EXPORT void ob_get_arg_lvalue_info(COB_THIS* session, const value_record* value,
                                      std::uint16_t default_group, std::uint16_t* group_id,
                                      std::uint16_t* type, std::uint32_t* array);
OV_EXPORT ob_status ob_invoke_native_method(OB_RUNTIME_CLASS* runtime_class, COB_THIS* session,
                                            OB_OBJECT* object, std::uint16_t routine_id, std::uint32_t count,
                                            value_record* arguments, value_record* result);
OV_EXPORT ob_status ob_invoke_dynamic_native(OB_RUNTIME_CLASS* runtime_class, COB_THIS* session,
                                             OB_OBJECT* object, std::uint32_t mode, const char16_t* name,
                                             std::uint32_t count, value_record* arguments,
                                             value_record* result);
OV_EXPORT ob_status ob_post_method_call(OB_RUNTIME_CLASS* runtime_class, COB_THIS* session, OB_OBJECT* object,
                                        std::uint16_t routine_id, std::uint32_t count,
                                        value_record* arguments);
OV_EXPORT ob_status ob_post_dynamic_call(OB_RUNTIME_CLASS* runtime_class, COB_THIS* session,
                                         OB_OBJECT* object, std::uint32_t mode, const char16_t* name,
                                         std::uint32_t count, value_record* arguments);

// Arguments and results of system functions: each is called as f(session, count), reads its arguments in
// order, sets its result and gives 1.
OV_EXPORT void ot_set_arglist(COB_THIS* session, value_record* arguments, std::uint16_t* groups);
OV_EXPORT std::uint32_t ot_init_arglist(COB_THIS* session, std::uint32_t count);
OV_EXPORT OB_OBJECT** ot_get_curr_obinst_expr(COB_THIS* session, OB_OBJECT** object, std::uint32_t* flag);
OV_EXPORT value_record* ot_get_next_evaled_arg(COB_THIS* session);
OV_EXPORT value_record* ot_get_next_evaled_arg_no_convert(COB_THIS* session);
OV_EXPORT value_record* ot_get_next_lvalue_arg(COB_THIS* session, std::uint16_t** group);
OV_EXPORT std::int32_t ot_get_simple_intarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::uint32_t ot_get_simple_longarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::int16_t ot_get_intarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::uint16_t ot_get_uintarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::int32_t ot_get_longarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::int64_t ot_get_longptrarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::uint32_t ot_get_ulongarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT struct shr_dec* ot_get_decarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT float* ot_get_floatarg(COB_THIS* session, float* value, std::uint32_t* null);
OV_EXPORT double* ot_get_doublearg(COB_THIS* session, double* value, std::uint32_t* null);
OV_EXPORT std::int64_t* ot_get_longlongarg(COB_THIS* session, std::int64_t* value, std::uint32_t* null);
OV_EXPORT OB_OBJECT** ot_get_obinstarg(COB_THIS* session, OB_OBJECT** object, std::uint32_t* null);
OV_EXPORT void* ot_get_valptr_arg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT void ot_set_return_val(COB_THIS* session, value_record* value);
OV_EXPORT void ot_set_return_double(COB_THIS* session, const double* value, std::uint32_t null);
OV_EXPORT void ot_set_return_longlong(COB_THIS* session, const std::int64_t* value, std::uint32_t null);
OV_EXPORT void ot_set_return_dec(COB_THIS* session, struct shr_dec* value, std::uint32_t null);
OV_EXPORT void ot_no_return_val(COB_THIS* session);
OV_EXPORT void ot_set_null_return_val(COB_THIS* session, std::uint16_t type);
OV_EXPORT void ot_store_return_val(COB_THIS* session, const value_record* value, std::uint16_t class_group);
OV_EXPORT std::uint16_t ot_get_call_return_type(COB_THIS* session);
OV_EXPORT expr_stack_slot* ot_get_call_return_val(COB_THIS* session, std::uint16_t* class_group);
OV_EXPORT expr_stack_slot* ot_get_call_return_double(COB_THIS* session, double* value,
                                                     std::uint16_t* class_group);
OV_EXPORT expr_stack_slot* ot_get_call_return_longlong(COB_THIS* session, std::int64_t* value,
                                                       std::uint16_t* class_group);
OV_EXPORT expr_stack_slot* ot_get_call_return_dec(COB_THIS* session, struct shr_dec* value,
                                                  std::uint16_t* class_group);

// Dynamic calls of the engine and the debugger.
std::uint32_t ot_process_dotfunccall(COB_THIS* session, std::uint32_t descriptor, std::uint32_t count,
                                     std::uint16_t flags);
std::uint32_t ot_process_classcall(COB_THIS* session, std::uint16_t group_id, ob_class_entry* record,
                                   std::uint16_t type, std::uint16_t routine_id, std::uint16_t count,
                                   std::uint8_t flags);
std::uint32_t ot_process_eventcall(COB_THIS* session, std::uint16_t routine_id, std::uint16_t count,
                                   std::uint16_t class_id);
std::uint32_t ot_post_call(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class, std::uint16_t routine_id,
                           std::uint16_t count, std::uint64_t argument);
OV_EXPORT expr_stack_slot* ot_eval_expr(COB_THIS* session, ob_group* group, const std::uint16_t* code,
                                        void* context, value_record* result);
void ot_dbg_funccall(COB_THIS* session, const char16_t* verb, ob_group* group, std::uint16_t class_id,
                     const char16_t* name);
OV_EXPORT std::uint32_t ot_find_new_class(COB_THIS* session, ob_group* group, std::uint16_t class_id,
                                          const char16_t* name, ob_group** found_group, std::uint16_t* found);

// Variables, as the debugger and the development tools set them.
OV_EXPORT value_record* ot_get_local_var(COB_THIS* session, std::uint16_t group_id, std::uint16_t variable);
OV_EXPORT value_record* ot_get_shared_var(COB_THIS* session, std::uint16_t group_id, std::uint16_t variable);
OV_EXPORT ob_flag ot_set_local_var(COB_THIS* session, std::uint16_t variable, value_record* value);
OV_EXPORT ob_flag ot_set_shared_var(COB_THIS* session, std::uint16_t group_id, std::uint16_t variable,
                                    value_record* value);
OV_EXPORT ob_flag ot_set_obinst_var(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                    value_record* value);
OV_EXPORT ob_flag ot_set_local_array_item(COB_THIS* session, std::uint16_t variable, std::uint32_t item,
                                          value_record* value);
OV_EXPORT ob_flag ot_set_shared_array_item(COB_THIS* session, std::uint16_t group_id, std::uint16_t variable,
                                           std::uint32_t item, value_record* value);
OV_EXPORT ob_flag ot_set_obinst_array_item(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                           std::uint32_t item, value_record* value);
// The kind of each argument says how it was passed: 2 by reference, 3 owned by the call. Without kinds, no
// argument is released.
OV_EXPORT std::uint32_t ot_free_inv_meth_args(COB_THIS* session, ob_array** arguments,
                                              const std::uint16_t* kinds);
