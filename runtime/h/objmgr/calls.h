// Calls: the stacks that they use, how a routine is found and run, its arguments and its result.
//
// The stacks of a session lie in one block that is taken at the first call and never moves or grows; pages
// are used as the stacks reach them. A stack that is full gives the runtime error 20608.
//
// The expression stack holds everything that a routine works with:
//
//     variables of the caller | its link | its operands | variables | link | operands | ...
//
// The variables begin with the arguments, so a caller that computes these as its last operands has them in
// place. The link is the routine's ob_routine_instance. Everything below the top is always valid. An object
// counts the slots that refer to it: code that writes it into an operand adds one to on_stack.operands, and
// code that drops the operand takes that back through ob_clear_instance_ref or cut_stack.
//
// A second stack has a frame (ob_instance_frame) for each call, with its result. A result belongs to its
// frame until the caller takes it out and clears the value field; otherwise the next call frees it.
#pragma once

#include <atomic>
#include <new>
#include <utility>

#include "objmgr/objects.h"
#include "values/arguments.h"

// Flags in the last word of the instruction DOTFUNCCALL.
enum call_flag : std::uint16_t { call_posted = 1, call_by_name = 2, call_event = 4 };

// A call: the object that was current before it, and its result. The result is a null of type any until the
// routine stores one; a double, decimal or longlong lies in the slot's own cell.
struct ob_instance_frame {
    OB_OBJECT* saved_object;
    expr_stack_slot result;
};

// A running routine. For a routine that is only being declared, `variables` is null: its values are those of
// the table `locals`.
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
    std::uint16_t caller_place;  // offset of the caller's next instruction in its code, in bytes
    ob_class_hndl caller_class;
    ob_pcode_blk* code;  // the caller's code; without a caller the routine's own
    // For translated code: where it goes on when the routine returns.
    ob_routine_instance* return_to;
    const struct rt_instruction* call;
    OB_OBJECT* object;  // on which the routine runs; null when it has been destroyed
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

// An operand or argument that, while a routine is called, shares the text or array of a variable or refers to
// an item. When the call would free that text or array, it is left to the operand instead.
struct ob_shared_operand {
    expr_stack_slot* slot;
    ob_array* left;  // kept from being freed, since the operand refers to an item of it
};

struct ob_call_stacks {
    static constexpr std::uint32_t slot_count = 1 << 20, event_count = 1 << 12;
    // More frames than routines that fit into the slots, since native functions have frames, too.
    static constexpr std::uint32_t frame_count = slot_count / 2;
    // Kept free for the code that reports and handles a full stack.
    static constexpr std::uint32_t slot_reserve = 1 << 14, frame_reserve = 1 << 10;

    expr_stack_slot slots[slot_count];
    ob_instance_frame frames[frame_count];
    expr_stack_slot result;  // of the last call or concatenation, until an opcode takes it
    ob_event_nesting events[event_count];
    ob_shared_operand shared[slot_count];
};

namespace objmgr {

// Makes sure that the expression stack has room. Returns false after the runtime error for a full stack.
bool make_room(COB_THIS* session, std::uint32_t slots);
inline expr_stack_slot* result_register(COB_THIS* session) {
    return &reinterpret_cast<ob_call_stacks*>(session->expr_stack_base)->result;
}
inline bool has_room(COB_THIS* session, std::uint32_t slots) {
    return session->expr_stack_limit - session->expr_stack_top >= static_cast<std::ptrdiff_t>(slots) ||
           make_room(session, slots);
}

// Whether the value has a text, blob, date, time or array behind it, which an owner has to free.
inline bool has_data(const value_record& value) {
    if (!value.bits || value.is_packet()) return false;
    if (value.is_array()) return true;
    constexpr std::uint32_t types =
        1 << type_string | 1 << type_blob | 1 << type_date | 1 << type_time | 1 << type_datetime;
    return value.kind() == storage_kind::heap && value.type < simple_type_count && types >> value.type & 1;
}
// Makes the slot the owner of the data behind its value, if there is any.
inline void own(expr_stack_slot& slot) {
    slot.flags &= ~expr_stack_slot::owns_value;
    if (has_data(slot.value)) slot.flags |= expr_stack_slot::owns_value;
}

// Record the shared operands when a call has its frame, and forget them when it ends.
void note_shared_operands(COB_THIS* session, const ob_routine_instance* opened);
void forget_shared_operands(COB_THIS* session, const ob_routine_instance* ended);
// Like forget_shared_operands, but stops with false before it frees an array. The routine must have a caller.
bool forget_shared_operands_quietly(COB_THIS* session, const ob_routine_instance* ended);
// Hand data that is to be freed to an operand that shares it. Return false when there is none.
bool leave_cell_to_operand(COB_THIS* session, const void* cell);
bool leave_array_to_operand(COB_THIS* session, ob_array* array);
bool leave_items_to_operand(COB_THIS* session, const ob_array& array);
bool is_shared_by_operand(const COB_THIS* session, const void* cell);
// Whether an operand shares the array or data of its items, or refers to one of its items.
bool shares_array_with_operand(const COB_THIS* session, const ob_array& array);

// Frees the value or packet that an operand owns. The operand stays, empty.
void release_owned(COB_THIS* session, expr_stack_slot& operand);
// Frees what the operand owns, or gives up its object. The operand stays, empty.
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
// Moves the operand's value into a record that owns it; data that the operand only shares is copied. The
// record must not move, since objects know where their holders lie. Returns false without memory.
bool keep_operand(COB_THIS* session, expr_stack_slot& operand, value_record& kept);
// Drops the operands above the new top.
void cut_stack(COB_THIS* session, expr_stack_slot* top);
// Ends all routines that a run has left on the stacks.
void clear_stacks(COB_THIS* session);

// What identifies a routine. Call kinds are 1 function, 2 event.
struct routine_names {
    std::uint16_t group_id;
    std::uint16_t class_id;
    std::uint16_t routine_index;
    std::uint32_t call_kind;
    std::uint32_t argument_count;
};
// Puts a routine on the stack. The topmost operands become its first variables as they are. Returns null when
// the stack is full.
ob_routine_instance* push_routine(COB_THIS* session, ob_routine* routine, const routine_names& names,
                                  std::uint32_t arguments);
// Gives the variable its initial value again.
void init_parameter(COB_THIS* session, const ob_routine_instance* routine, std::uint32_t index);
// Puts a routine on the stack. The topmost operands become its parameters, converted if need be; they are
// used up also after a failure. Returns 1, 0 for a full stack, or the status of a failed assignment.
std::uint32_t open_routine(COB_THIS* session, ob_routine* routine, const routine_names& names,
                           std::uint32_t count);
// Turns the arguments of a native caller into operands. Texts, blobs, dates, times, arrays and the cells of
// numbers pass over and leave null pointers behind; packets and holds of objects stay the caller's.
// `group_id` is the group whose class numbers the arguments use. Returns false when the stack is full.
bool push_arguments(COB_THIS* session, value_record* arguments, std::uint32_t count, std::uint16_t group_id);

// Frees the result of the call that ended last, unless it has been taken.
inline void drop_last_result(COB_THIS* session) {
    expr_stack_slot* result = std::exchange(session->last_return_record, nullptr);
    if (result && result->value.bits &&
        (result->value.is_array() || result->value.kind() == storage_kind::heap)) {
        release_result(session, *result);
        // Destructors may have run, and left their result where the next call has its own.
        session->last_return_record = nullptr;
    }
}

// Every call lies between begin_call and end_call, which make the object the current one, keep it in use and
// give the result a place. begin_call returns null after the runtime error for a full stack.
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
// The frame's result becomes last_return_record. The object stays alive even without any holder.
inline void end_call(COB_THIS* session) {
    drop_last_result(session);
    ob_instance_frame* frame = --session->rtinst_top;
    session->last_return_record = &frame->result;
    if (OB_OBJECT* ended = std::exchange(session->current_object, frame->saved_object))
        --ended->on_stack.frames;
    session->return_record = frame == session->rtinst_stack ? nullptr : &frame[-1].result;
}

// Calls `call` with every slot below the top, the topmost first, until it returns false.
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

// Begins a call, and returns the place of its result.
OV_EXPORT expr_stack_slot* ob_set_curr_rtinst_and_return(COB_THIS* session, OB_OBJECT* object);
// Ends a call. Returns the frames that are left, null for none.
OV_EXPORT ob_instance_frame* ob_unset_curr_rtinst_and_return(COB_THIS* session);
void ob_forget_instance_in_frames(COB_THIS* session, OB_OBJECT* object);
ob_flag ob_is_instance_in_frames(COB_THIS* session, OB_OBJECT* object);
// Returns null when the stack is full.
OV_EXPORT ob_routine* ob_push_routine(COB_THIS* session, ob_routine* routine, shr_subpool subpool,
                                      std::uint16_t group_id, std::uint16_t class_id,
                                      std::uint16_t routine_index, std::uint32_t call_kind,
                                      std::uint32_t argument_count);
OV_EXPORT ob_routine* ob_pop_routine(COB_THIS* session);
// The routine takes over the arguments, also when assigning one fails. They stay the caller's when there is
// no such routine or the stack is full.
OV_EXPORT std::uint32_t ob_open_routine_inst(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                             std::uint16_t routine_index, value_record* arguments,
                                             std::uint32_t count, std::uint32_t call_kind);
OV_EXPORT void ob_close_routine_inst(COB_THIS* session);
OV_EXPORT void ob_push_event_nesting(COB_THIS* session);
OV_EXPORT void ob_pop_event_nesting(COB_THIS* session);
OV_EXPORT ob_flag ob_is_current_event_nesting(COB_THIS* session);

// A routine that was found for a call. It runs on the topmost operands and uses them up: they stay on the
// stack, and the data left in them is freed when they are dropped. Operands that don't own their data lend it
// to the call. The result lies in the session's last_return_record.
struct ob_called_routine {
    ob_group* group = nullptr;  // null when no routine was found
    ob_class_entry* record = nullptr;
    ob_prototype_slot* slot = nullptr;

    explicit operator bool() const { return slot; }
    const ob_prototype& prototype() const { return *slot->prototype; }
    ob_class_hndl handle() const { return class_handle(group->id, record->header->class_id); }
};

namespace objmgr {

// Finds the routine behind a slot of a class's virtual table. Callers may remember it for the class.
ob_called_routine find_routine(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot);
// Finds a routine by its name and the types of the operands. Events are named without the "+" in front.
ob_status find_routine_named(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, const char16_t* name,
                             bool is_event, std::uint32_t count, ob_called_routine* found);
// Whether the operands are passed as the prototype wants; `convert` has them converted first.
bool prepare_arguments(COB_THIS* session, const ob_called_routine& routine, std::uint32_t count,
                       bool convert);
// Finds the routine and prepares its arguments. A positive status says that there is nothing to run.
ob_status find_called(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, const ob_call_name& call,
                      std::uint32_t count, ob_called_routine* routine);
// A call of a function that an open class does not declare (openclasses.h). The operands stay as they are.
struct named_operands {
    const char16_t* name;
    std::uint32_t count;
};
ob_status call_open_member(COB_THIS* session, const OB_RUNTIME_CLASS& its_class, OB_OBJECT* object,
                           const named_operands& called, value_record* result);
// Runs a routine of any kind on prepared arguments. Returns status::nothing_ran for an event without a
// script, and status::unwound when the routine was stopped, or could not begin and the error is raised.
ob_status run_routine(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object,
                      std::uint32_t count);

// Runs the native function that an application compiled to machine code has for the slot.
ob_status run_compiled(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot,
                       OB_OBJECT* object, std::uint32_t count);
// Leaves a null as the result of a call that did not take place.
void leave_null_result(COB_THIS* session, std::uint16_t type);
// Raises the runtime error for a call that failed, unless an error is pending or the run is ending.
void report_failed_call(COB_THIS* session, ob_status failure, std::uint32_t other_error);

using native_routine = std::uint32_t (*)(COB_THIS* session, std::uint32_t argument_count);

// The native function of a system function or event, bound when first asked for; null when there is none.
native_routine bind_native_body(COB_THIS* session, const ob_called_routine& routine);
inline native_routine native_body(COB_THIS* session, const ob_called_routine& routine) {
    void* bound = std::atomic_ref(routine.slot->entry_point).load(std::memory_order_relaxed);
    return bound ? reinterpret_cast<native_routine>(bound) : bind_native_body(session, routine);
}

std::uint32_t run_out_of_memory(COB_THIS* session);

// Calls a native function. Data that its arguments don't own is marked read-only.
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

// Returns false when the function failed or the run is to stop.
inline bool run_native(COB_THIS* session, native_routine routine, OB_OBJECT* object, std::uint32_t count) {
    if (!begin_call(session, object)) return false;
    std::uint32_t done = run_body(session, routine, session->expr_stack_top - count, count);
    end_call(session);
    return done && !session->stop_requested;
}

}  // namespace objmgr

// Gets the group and type of an argument, or of the variable behind its packet. Simple types have no group.
OV_EXPORT void ob_get_arg_lvalue_info(COB_THIS* session, const value_record* value,
                                      std::uint16_t default_group, std::uint16_t* group_id,
                                      std::uint16_t* type, std::uint32_t* array);
// The caller owns numbers and texts in `result`, but not an object: a caller that keeps it must hold it
// before the next call. Without `result` they stay in the last return record.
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

// Run functions of native libraries, and procedures of a transaction's database, on the topmost operands.
// They set the running call's result, and return 0 after a runtime error.
std::uint32_t ot_run_dllfunccall(COB_THIS* session, const ob_called_routine& routine, std::uint32_t count);
std::uint32_t ot_run_rpcfunccall(COB_THIS* session, OB_OBJECT* transaction, const ob_called_routine& routine,
                                 std::uint32_t count);
namespace extension {
ob_status run_native_method(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object,
                            std::uint32_t count);
}

// Find an entry point by name; null after a runtime error. That of a system function is kept in the slot.
OV_EXPORT void* ot_get_dll_funcptr_by_name(COB_THIS* session, const char16_t* library, const char16_t* entry);
OV_EXPORT void* ot_resolve_sysdll_funcptr(COB_THIS* session, ob_group* group, ob_prototype_slot* slot,
                                          const char16_t* name);

// ot_push_any_value pushes the value of a variable of type any. ot_dup_stack_value gives the operand at this
// depth, 1 for the topmost, a copy of its data.
OV_EXPORT void ot_push_any_value(COB_THIS* session, const value_record* value, std::uint16_t group_id,
                                 std::uint32_t zero);
OV_EXPORT void ot_dup_stack_value(COB_THIS* session, std::uint32_t depth);

// Get and set variables for the debugger and the development tools.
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
// `kinds` says how each argument was passed: 2 by reference, 3 owned by the call. When `kinds` is null, no
// argument is released.
OV_EXPORT std::uint32_t ot_free_inv_meth_args(COB_THIS* session, ob_array** arguments,
                                              const std::uint16_t* kinds);
