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
// counts the slots that name it: code that writes it into an operand adds one to on_stack.operands, and code
// that drops the operand takes that back through ob_clear_instance_ref or cut_stack.
//
// Beside it stand the frames that say whose routine runs and take its result. A result belongs to its frame
// until the caller takes it out and clears the value field; a result that was left is released with the next
// call.
#pragma once

#include <atomic>
#include <new>
#include <utility>

#include "objmgr/objects.h"
#include "values/arguments.h"

// The last word of DOTFUNCCALL.
enum call_flag : std::uint16_t { call_posted = 1, call_by_name = 2, call_event = 4 };

// A frame of the current-instance stack. The result is the null any until the call stores one; a double,
// decimal or longlong lies in the slot's own cell.
struct ob_instance_frame {
    OB_OBJECT* saved_object;
    expr_stack_slot result;
};

// A running routine. While a routine is declared there are no variables: the values are those of its table.
//
// Translated code fills in only the fields from return_to on when it calls a routine. engine::complete()
// fills in the others before any other code runs.
struct ob_routine_instance {
    ob_routine* locals;
    expr_stack_slot* variables;
    ob_routine_instance* below;
    std::uint32_t variable_count;
    std::uint16_t group_id;
    std::uint16_t class_id;
    std::uint16_t routine_index;
    std::uint16_t debugger_line;
    std::uint16_t trace_line;
    std::uint16_t argument_count;
    std::uint16_t call_kind;     // 1 function, 2 event
    std::uint16_t caller_place;  // of the next instruction in the caller's code, in bytes
    ob_class_hndl caller_class;
    ob_pcode_blk* code;  // the caller's, if there is one
    // For translated code: where it goes on when the routine returns.
    ob_routine_instance* return_to;
    const struct rt_instruction* call;
    OB_OBJECT* object;  // whose routine it is; null when that has ended
    const struct rt_instruction* caller_call;
    const struct rt_translation* translated;

    value_record* variable(std::uint32_t index) const {
        if (!variables) return &locals->locals.names->entries[index].value;
        return &variables[index].value;
    }
    static constexpr std::uint32_t link_slots = 3;
    expr_stack_slot* operands() { return reinterpret_cast<expr_stack_slot*>(this) + link_slots; }
};
static_assert(sizeof(ob_routine_instance) == ob_routine_instance::link_slots * sizeof(expr_stack_slot));

// An operand of a routine that is calling another, if it shares the text or array of a variable or is the
// place of an item; or an argument of that kind. While the call lasts, a text or an array that would be freed
// is left to such an operand.
struct ob_shared_operand {
    expr_stack_slot* slot;
    ob_array* left;  // the array that was left to an item's reference packet
};

struct ob_call_stacks {
    static constexpr std::uint32_t slot_count = 1 << 20, event_count = 1 << 12;
    // A frame for every routine that has room, and as many others.
    static constexpr std::uint32_t frame_count = slot_count / 2;
    // Kept for those who report and handle that a stack is full.
    static constexpr std::uint32_t slot_reserve = 1 << 14, frame_reserve = 1 << 10;

    expr_stack_slot slots[slot_count];
    ob_instance_frame frames[frame_count];
    expr_stack_slot result;  // of the last call or concatenation, until an opcode takes it
    ob_event_nesting events[event_count];
    ob_shared_operand shared[slot_count];
};

namespace objmgr {

// Makes sure of room above the top of the expression stack. False after the runtime error that it is full.
bool make_room(COB_THIS* session, std::uint32_t slots);
inline expr_stack_slot* result_register(COB_THIS* session) {
    return &reinterpret_cast<ob_call_stacks*>(session->expr_stack_base)->result;
}
inline bool has_room(COB_THIS* session, std::uint32_t slots) {
    return session->expr_stack_limit - session->expr_stack_top >= static_cast<std::ptrdiff_t>(slots) ||
           make_room(session, slots);
}

// Whether the value has a text, blob, date, time or array behind it, which has an owner.
inline bool has_data(const value_record& value) {
    if (!value.bits || value.is_packet()) return false;
    if (value.is_array()) return true;
    constexpr std::uint32_t types =
        1 << type_string | 1 << type_blob | 1 << type_date | 1 << type_time | 1 << type_datetime;
    return value.kind() == storage_kind::heap && value.type < simple_type_count && types >> value.type & 1;
}
// What lies behind the value, if anything does, was made for this slot.
inline void own(expr_stack_slot& slot) {
    slot.flags &= ~expr_stack_slot::owns_value;
    if (has_data(slot.value)) slot.flags |= expr_stack_slot::owns_value;
}

// At the begin of a call, when the routine's frame is there, and at its end.
void note_shared_operands(COB_THIS* session, const ob_routine_instance* opened);
void forget_shared_operands(COB_THIS* session, const ob_routine_instance* ended);
// The same as far as nothing is to be freed; false when it came to that. Some routine has called this one.
bool forget_shared_operands_quietly(COB_THIS* session, const ob_routine_instance* ended);
// Whether an operand has taken over what was to be freed.
bool leave_cell_to_operand(COB_THIS* session, const void* cell);
bool leave_array_to_operand(COB_THIS* session, ob_array* array);
bool leave_items_to_operand(COB_THIS* session, const ob_array& array);
bool is_shared_by_operand(const COB_THIS* session, const void* cell);
// The same for an array and what its items hold; or an operand has the place of an item.
bool shares_array_with_operand(const COB_THIS* session, const ob_array& array);

// The owned value or packet of an operand, which is empty then.
void release_owned(COB_THIS* session, expr_stack_slot& operand);
// Ends the operand's use of what it names. The operand stays, empty.
inline void release_operand(COB_THIS* session, expr_stack_slot& operand) {
    if (operand.flags & (expr_stack_slot::owns_packet | expr_stack_slot::owns_value)) {
        release_owned(session, operand);
    } else if (holds_object(operand.value) && !(operand.flags & expr_stack_slot::holds_address)) {
        auto* object = operand.value.pointer<OB_OBJECT>();
        if (!object) return;
        operand.value.bits = 0;
        if (!--object->on_stack.operands && object->is_unused()) destroy_unused(session, object);
    }
}
// Moves the operand's value into a record that owns it and stays where it is, as one holder of an object.
// Packets are copied (posting.cpp). False when memory runs out.
bool keep_operand(COB_THIS* session, expr_stack_slot& operand, value_record& kept);
// Drops the operands above the new top.
void cut_stack(COB_THIS* session, expr_stack_slot* top);
// Ends what is left of all routines after a run.
void clear_stacks(COB_THIS* session);

// What identifies a routine. Call kinds are 1 function, 2 event.
struct routine_names {
    std::uint16_t group_id;
    std::uint16_t class_id;
    std::uint16_t routine_index;
    std::uint32_t call_kind;
    std::uint32_t argument_count;
};
// The topmost operands become its first variables as they stand. Null after the error that the stack is full.
ob_routine_instance* push_routine(COB_THIS* session, ob_routine* routine, const routine_names& names,
                                  std::uint32_t arguments);
// Gives the variable its initial value again.
void init_parameter(COB_THIS* session, const ob_routine_instance* routine, std::uint32_t index);
// The topmost operands become its parameters, converted where they must be; they are used up, also when it
// can't be opened. 1 done, 0 the stack is full, or the status of an assignment that failed.
std::uint32_t open_routine(COB_THIS* session, ob_routine* routine, const routine_names& names,
                           std::uint32_t count);
// Turns the arguments of a native caller into operands. Texts, blobs, dates, times, arrays and the cells of
// numbers pass over and leave null pointers behind; packets and holds of objects stay the caller's. The group
// is that in whose terms classes are named. False after the error that the stack is full.
bool push_arguments(COB_THIS* session, value_record* arguments, std::uint32_t count, std::uint16_t group_id);

// Frees the result of the call that ended last, unless it has been taken.
inline void drop_last_result(COB_THIS* session) {
    expr_stack_slot* result = std::exchange(session->last_return_record, nullptr);
    if (result && result->value.bits &&
        (result->value.is_array() || result->value.kind() == storage_kind::heap)) {
        release_result(session, *result);
        // Destructors may have run, whose result lies where the next call has its own.
        session->last_return_record = nullptr;
    }
}

// Every call lies between these two: the object is current and in use, and the result has a place. Null after
// the error that the stack is full.
bool make_frame_room(COB_THIS* session);
inline expr_stack_slot* begin_call(COB_THIS* session, OB_OBJECT* object) {
    drop_last_result(session);
    if (session->rtinst_top == session->rtinst_limit && !make_frame_room(session)) [[unlikely]]
        return nullptr;
    ob_instance_frame* frame = session->rtinst_top++;
    frame->saved_object = std::exchange(session->current_object, object);
    if (object) ++object->on_stack.frames;
    frame->result.value = {0, value_word::inline32 | value_flag::null, type_any};
    frame->result.group_id = no_index;
    frame->result.flags = 0;
    return session->return_record = &frame->result;
}
// The result becomes the session's last one. The object stays alive even if the call took its last holder.
inline void end_call(COB_THIS* session) {
    drop_last_result(session);
    ob_instance_frame* frame = --session->rtinst_top;
    session->last_return_record = &frame->result;
    if (OB_OBJECT* ended = std::exchange(session->current_object, frame->saved_object))
        --ended->on_stack.frames;
    session->return_record = frame == session->rtinst_stack ? nullptr : &frame[-1].result;
}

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

// Finding a routine, and running it on the topmost operands. These are used up: they stay on the stack, and
// what is left in them goes when they are dropped. Operands that don't own their data lend it to the call.
// The result lies in the session's last return record.
struct ob_called_routine {
    ob_group* group = nullptr;  // null: none
    ob_class_entry* record = nullptr;
    ob_prototype_slot* slot = nullptr;

    explicit operator bool() const { return slot; }
    const ob_prototype& prototype() const { return *slot->prototype; }
    ob_class_hndl handle() const { return class_handle(group->id, record->header->class_id); }
};

namespace objmgr {

// The routine behind a slot of a class's virtual table. A caller that remembers it for the class saves the
// search.
ob_called_routine find_routine(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot);
// The same by name and by the types of the operands. Events are asked for with their plain name.
ob_status find_routine_named(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, const char16_t* name,
                             bool is_event, std::uint32_t count, ob_called_routine* found);
// Whether the operands are passed as the prototype wants; converts them on demand.
bool prepare_arguments(COB_THIS* session, const ob_called_routine& routine, std::uint32_t count,
                       bool convert);
// Finds the routine and prepares its arguments. Answers that are positive say that nothing is to run.
ob_status find_called(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, const ob_call_name& call,
                      std::uint32_t count, ob_called_routine* routine);
// A function that an open class does not declare (openclasses.h). The operands stay as they are.
struct named_operands {
    const char16_t* name;
    std::uint32_t count;
};
ob_status call_open_member(COB_THIS* session, const OB_RUNTIME_CLASS& its_class, OB_OBJECT* object,
                           const named_operands& called, value_record* result);
// A routine of any kind on arguments that are prepared. status::nothing_ran: an event without a script;
// status::unwound: it was stopped, or could not begin and the error is raised.
ob_status run_routine(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object,
                      std::uint32_t count);

// What a machine-code application has in place of the routine of a slot.
ob_status run_compiled(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot,
                       OB_OBJECT* object, std::uint32_t count);
// The result of a call that did not take place.
void leave_null_result(COB_THIS* session, std::uint16_t type);
// Raises the runtime error for a call that failed, unless there is one or the run is ending.
void report_failed_call(COB_THIS* session, ob_status failure, std::uint32_t other_error);

using native_routine = std::uint32_t (*)(COB_THIS* session, std::uint32_t argument_count);

// The body of a system function or event, bound when first asked for; null when there is none.
native_routine bind_native_body(COB_THIS* session, const ob_called_routine& routine);
inline native_routine native_body(COB_THIS* session, const ob_called_routine& routine) {
    void* bound = std::atomic_ref(routine.slot->entry_point).load(std::memory_order_relaxed);
    return bound ? reinterpret_cast<native_routine>(bound) : bind_native_body(session, routine);
}

// Raises the runtime error.
std::uint32_t run_out_of_memory(COB_THIS* session);

// The body of a call, on arguments that lend what they don't own.
inline std::uint32_t run_body(COB_THIS* session, native_routine routine, expr_stack_slot* first,
                              std::uint32_t count) {
    for (expr_stack_slot* each = first; each != first + count; ++each)
        if (!(each->flags & expr_stack_slot::owns_value) && has_data(each->value))
            each->value.flags |= value_flag::read_only;
    value_record* outer_values = std::exchange(session->arg_values, count ? &first->value : nullptr);
    std::uint16_t* outer_groups = std::exchange(session->arg_groups, nullptr);
    std::uint32_t outer_next = std::exchange(session->arg_next, 0);
    std::uint32_t outer_size = std::exchange(session->arg_size, sizeof(expr_stack_slot));
    std::uint32_t done;
    try {
        done = routine(session, count);
    } catch (const std::bad_alloc&) {
        done = run_out_of_memory(session);
    }
    session->arg_values = outer_values;
    session->arg_groups = outer_groups;
    session->arg_next = outer_next;
    session->arg_size = outer_size;
    return done;
}

// False when it failed or the run is to stop.
inline bool run_native(COB_THIS* session, native_routine routine, OB_OBJECT* object, std::uint32_t count) {
    if (!begin_call(session, object)) return false;
    std::uint32_t done = run_body(session, routine, session->expr_stack_top - count, count);
    end_call(session);
    return done && !session->stop_requested;
}

}  // namespace objmgr

// What an argument is, seen through a packet. Simple types have no group.
OV_EXPORT void ob_get_arg_lvalue_info(COB_THIS* session, const value_record* value,
                                      std::uint16_t default_group, std::uint16_t* group_id,
                                      std::uint16_t* type, std::uint32_t* array);
// Numbers and texts in the result record are the caller's; an object is not: a caller that keeps it holds it
// before the next call. Without a result record all that stays in the last return record.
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

// Routines of other kinds, on the topmost operands: functions of native libraries, and procedures of a
// transaction's database. They set the running call's result. 0 after a runtime error.
std::uint32_t ot_run_dllfunccall(COB_THIS* session, const ob_called_routine& routine, std::uint32_t count);
std::uint32_t ot_run_rpcfunccall(COB_THIS* session, OB_OBJECT* transaction, const ob_called_routine& routine,
                                 std::uint32_t count);
namespace extension {
ob_status run_native_method(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object,
                            std::uint32_t count);
}

// Entry points by name. Without success null and a runtime error; that of a system function is kept in the
// slot.
OV_EXPORT void* ot_get_dll_funcptr_by_name(COB_THIS* session, const char16_t* library, const char16_t* entry);
OV_EXPORT void* ot_resolve_sysdll_funcptr(COB_THIS* session, ob_group* group, ob_prototype_slot* slot,
                                          const char16_t* name);

// Pushes the value that a variable of type any holds; and gives an operand, 1 is the topmost, data of its
// own.
OV_EXPORT void ot_push_any_value(COB_THIS* session, const value_record* value, std::uint16_t group_id,
                                 std::uint32_t zero);
OV_EXPORT void ot_dup_stack_value(COB_THIS* session, std::uint32_t depth);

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
