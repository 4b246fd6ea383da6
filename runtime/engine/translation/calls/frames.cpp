/*
 * Makes complete frames out of light ones, and ends routines in either state. A light call writes
 * only the return frame, the call and the object; when native code needs more, complete_frames
 * fills in the rest from the outermost light frame inwards, and operands known only from notes are
 * written to the stack, or marked as waiting until somebody reads them. A completed frame returns
 * to itself, which brings its return step to end_complete. Failures leave through bail_out or
 * unwind, which restore the program counter and stack top that native code expects.
 */
#include "frames.h"

#include "values/lastingtexts.h"

#include "../../exceptions.h"
#include "../../loop.h"
#include "../../results.h"
#include "../steps/steps.h"
#include "../texts/textsteps.h"
#include "engine/runstate.h"
#include "objmgr/activities.h"
#include "values/assign.h"
#include "values/convert.h"
#include "variablesteps.h"

namespace engine {

namespace {

// Places are distances in bytes from the frame. Variables lie in front of it, at negative places,
// and operands directly behind it, from this place on.
constexpr std::int32_t first_operand = sizeof(frame);

// Flag of an operand that waits (translation.h): its value field has the address of its note.
constexpr std::uint16_t is_waiting = 0x0040;

inline objmgr::told_call call_of(const frame& at) {
    return {class_handle(at.group_id, at.class_id), at.translated->slot, at.object};
}
[[gnu::noinline]] void tell_end(COB_THIS* session, const frame& ended, const objmgr::told_call& told) {
    // The frame saved the caller's last reported line when it was filled in. It is put back before
    // the exit is told, so that the report and what follows belong to the caller again.
    session->run->trace_last_line = ended.trace_line;
    told.tell(session, moment::exit);
}
[[gnu::noinline]] void tell_end(COB_THIS* session, const frame* ended) {
    tell_end(session, *ended, call_of(*ended));
}

// Whether there is nothing left of the routine but its frame and its result. Its variables are released.
inline bool has_ended_plainly(const COB_THIS* session, const frame* at) {
    // Only the newest record of each stack has to be looked at. At depth 4, one of level 3 belongs
    // to a caller and is no hindrance; one of level 4 is this routine's and needs the exact
    // ending.
    const rt_exception_record* attempt = session->run->exception_stack;
    const rt_gosub_record* last = session->run->gosub_stack;
    return at->caller_call && !(session->return_record->flags & expr_stack_slot::is_set) &&
           (!attempt || attempt->level != session->nesting_depth) &&
           (!last || last->level != session->nesting_depth);
}

[[gnu::noinline]] position end_exactly(COB_THIS* session, frame* at) {
    if (at->operands()->value.type == type_void)
        ot_no_return_val(session), drop_numbers(session);
    else
        store_result(session);
    return return_to_caller(session, at);
}

// Drops the operand that counts the object of the call; the result lies above it.
[[gnu::noinline]] position drop_object(COB_THIS* session, const rt_instruction* call, frame* at) {
    session->pcode_pc = skip_releases(behind_call(*at->translated, call)) + 2;
    // The object lies at c and the result one slot above, so the top is two slots from c.
    // Replacing one operand then removes the object and leaves the result in its place.
    session->expr_stack_top = &slot(at, call->c) + 2;
    replace_operands(session, 1);
    return proceed(session, call + 1, at);
}

// Ends a routine with a complete frame, whose first operand is the result.
position end_complete(COB_THIS* session, const rt_instruction*, frame* at) {
    session->expr_stack_top = at->operands() + 1;
    // The order matters: a frame opened by native code has no caller_call, so the first test keeps
    // `below` from being read. A caller with an outdated translation can't be continued at call +
    // 1, as is done below.
    if (!has_ended_plainly(session, at) || at->below->translated->is_outdated) [[unlikely]]
        return end_exactly(session, at);
    if (session->shared_operands && !objmgr::forget_shared_operands_quietly(session, at))
        return end_exactly(session, at);
    const rt_instruction* call = at->caller_call;
    frame* caller = at->below;
    // Takes back what complete_frame did on the way in, before the caller is entered.
    --session->nesting_depth;
    objmgr::end_call(session);
    if (session->told_activities) [[unlikely]]
        tell_end(session, at);
    enter(session, caller, *caller->translated);
    expr_stack_slot& place = slot(caller, call->c);
    // An object that was pushed and counted must survive until it is released, so the result goes
    // one slot above it. One that still waits was never counted, and the result may overwrite it
    // at c.
    bool counts_object = is_method_call(call) && !keeps_object(call) && !(place.flags & is_waiting);
    move_operand((&place)[counts_object], *at->operands());
    if (counts_object) return drop_object(session, call, caller);
    NEXT(call + 1, caller);
}

// A return puts its result at c of the call and goes on with the instruction behind. Since a
// completed frame is its own return_to, the result becomes its first operand and the second
// instruction runs end_complete. The routine's return steps need not know that the frame was
// completed.
const rt_instruction return_from_complete[2] = {{nullptr, 0, 0, first_operand}, {end_complete}};

void put_self(expr_stack_slot& to, OB_OBJECT* object) {
    ob_group* group = nullptr;
    std::uint16_t class_id = no_class;
    if (object) {
        class_id = static_cast<std::uint16_t>(ob_get_obinst_class_id(object->session, object, &group));
        // The operand counts as a use of the object, which whoever removes the operand must end.
        // Without an object, the operand is null with no class and no group.
        ++object->on_stack.operands;
    }
    to.value.set_pointer(object);
    put_type(to, class_id, value_word::heap);
    to.group_id = group ? group->id : no_index;
    to.flags = 0;
}

value_record subscript_in(const expr_stack_slot& item) {
    value_record subscript;
    std::memcpy(&subscript, item.cell, sizeof subscript);
    return subscript;
}

// Makes the packet of a field or item. Without an object, an assignment through it raises the error.
void put_packet(COB_THIS* session, expr_stack_slot& to, const expr_stack_slot& from,
                const operand_note& note) {
    auto* object = from.value.pointer<OB_OBJECT>();
    const OB_RUNTIME_CLASS* its_class = object ? ob_get_obinst_record(object) : nullptr;
    const std::uint16_t group_id = its_class ? its_class->group->id : no_index;
    const auto field = static_cast<std::uint32_t>(note.bits);
    // The subscript lies in the cell of `to`, so it must be read before `to` is cleared. Only
    // items use the position: subscript 5 with 1 in `flags` gives position 4.
    const std::uint32_t position = subscript_in(to).as_ulong() - note.flags;
    to = {};
    ot_refpak* packet = !object ? ot_build_simple_refpak(session, &to.value, no_index)
                        : note.is == operand_note::item
                            ? ot_build_obinst_field_refpak(session, 0, group_id, object, field, position)
                            : ot_build_field_refpak(session, group_id, object, field, 0, note.flags);
    if (!packet) return;
    // The packet names no type and no object, which is what makes a later assignment through it
    // fail.
    if (!object) *packet = {refpak_field, no_index, type_void, 0, nullptr};
    put_reference(to, packet, expr_stack_slot::owns_packet);
}

// Writes a number to an operand, or a constant when `from` is null.
void put_number(expr_stack_slot& to, const operand_note& note, const expr_stack_slot* from) {
    bool in_cell = (note.flags & value_flag::storage) == (value_word::heap & value_flag::storage);
    // For a variable the bit in the note only allows null, and the variable's own bit decides:
    // both must be set. For a constant the note's bit is the answer.
    std::uint16_t null = note.flags & value_flag::null;
    if (from) null &= from->value.flags;
    // A decimal doesn't fit into the note's bits, which have its address instead.
    if (!from && note.type == type_decimal)
        std::memcpy(to.cell, reinterpret_cast<const void*>(note.bits), sizeof(shr_dec));
    else if (!from)
        std::memcpy(in_cell ? static_cast<void*>(to.cell) : &to.value.bits, &note.bits, sizeof note.bits);
    else if (in_cell)
        std::memmove(to.cell, from->cell, sizeof to.cell);
    else
        to.value.bits = from->value.bits;
    // The pointer must lead to the operand's own cell. The one in `from` would go on pointing at
    // the variable, and follow its later changes.
    if (in_cell) to.value.set_pointer(to.cell);
    to.value.flags = (note.flags & ~value_flag::null) | null;
    to.value.type = note.type;
    to.flags = 0;
}

// The source of a waiting operand is read later, so it must lie in front of the operands, where
// pushing and popping don't overwrite it.
inline bool can_wait(const operand_note& note) {
    return note.place < first_operand && (note.is == operand_note::self || note.is == operand_note::field ||
                                          note.is == operand_note::item || note.is == operand_note::record ||
                                          note.is == operand_note::held);
}

inline void make_operands_whole(COB_THIS* session, frame* at, const rt_translation& code, std::uint16_t top) {
    // The notes form a chain from the topmost operand down. all_whole says that nothing from there
    // on needs work, which ends the walk early. A note's count is its operand's number from 1, so
    // count 3 means operands()[2].
    for (const operand_note* note = &code.notes[top]; !note->all_whole; note = &code.notes[note->below]) {
        if (can_wait(*note)) {
            expr_stack_slot& to = at->operands()[note->count - 1];
            to.value.set_pointer(note);
            put_type(to, type_void, value_word::inline64);
            to.flags = is_waiting;
        } else if (note->is != operand_note::whole) {
            make_whole(session, at, *note, code.group->id);
        }
    }
}

// Expects pcode_pc to be behind the call already, and the session still to describe the caller,
// since the caller's place, class, code and lines are saved from there.
void fill_in(COB_THIS* session, frame* at, const rt_translation& routine) {
    at->locals = routine.routine;
    at->variable_count = routine.variable_count;
    at->variables = reinterpret_cast<expr_stack_slot*>(at) - routine.variable_count;
    at->below = at->return_to;
    at->group_id = routine.group->id;
    at->class_id = routine.class_id;
    at->routine_index = routine.routine_index;
    at->argument_count = static_cast<std::uint16_t>(routine.parameters);
    at->call_kind = routine.call_kind;
    at->caller_place = static_cast<std::uint16_t>(program_counter(session));
    at->caller_class = session->running_class_handle;
    at->code = session->current_routine;
    at->debugger_line = session->run->debug_last_line;
    at->trace_line = session->run->trace_last_line;
    // These flags say what has to be released with a variable, so they outlast the reset of the
    // others; losing them would lose the packet or the share.
    constexpr std::uint16_t kept = expr_stack_slot::owns_packet | expr_stack_slot::shares_value;
    for (std::uint32_t i = 0; i < at->variable_count; ++i) {
        at->variables[i].group_id = at->group_id;
        at->variables[i].flags = expr_stack_slot::variable | (at->variables[i].flags & kept);
    }
    // `call` and return_to have been copied to caller_call and `below` before they are turned to
    // the frame itself. In the other order the way back to the caller would be lost.
    at->caller_call = at->call;
    at->translated = &routine;
    at->return_to = at;
    at->call = return_from_complete;
}

// Opens the frame as native code opens one. The caller's is complete.
void complete_frame(COB_THIS* session, frame* at) {
    const rt_instruction* call = at->call;
    const rt_translation &caller = *at->return_to->translated, &routine = *translation_of(at);
    // Only the operands under the arguments are the caller's now. The arguments have become
    // variables of the routine, and writing them from the notes would overwrite these.
    make_operands_whole(session, at->return_to, caller, under_arguments(caller, call));
    session->pcode_pc = behind_call(caller, call);
    fill_in(session, at, routine);
    session->expr_stack_top = at->operands();
    objmgr::begin_call(session, at->object);
    ++session->nesting_depth;
    enter(session, at, routine);
    objmgr::note_shared_operands(session, at);
}

}  // namespace

// Walks to the bottom of the stack and not just to all_whole, because it is the whole operands
// that can own something. The others exist only as notes, so there is nothing to release.
bool owns_nothing(frame* at, const rt_translation& code, std::uint16_t top) {
    constexpr std::uint16_t owns = expr_stack_slot::owns_value | expr_stack_slot::owns_packet;
    for (const operand_note* note = &code.notes[top]; note->count; note = &code.notes[note->below]) {
        const expr_stack_slot& operand = at->operands()[note->count - 1];
        if (note->is == operand_note::whole && (operand.flags & owns || holds_object(operand.value)))
            return false;
    }
    return true;
}

void complete_frames(COB_THIS* session, frame* innermost) {
    frame *inner = nullptr, *at = innermost;
    for (; at != session->call_stack_list; at = at->return_to) {
        // return_to leads only outwards, so `below` serves for a while as the link inwards. With B
        // and C light above a complete A, B is completed first and then C, each finding its caller
        // complete.
        at->below = inner;
        inner = at;
    }
    while (inner) {
        // fill_in gives `below` its final meaning, so the link is read before that.
        frame* next = inner->below;
        complete_frame(session, inner);
        inner = next;
    }
}

void copy_held(COB_THIS* session, expr_stack_slot& to, const expr_stack_slot& from) {
    // Copied first, because `to` and `from` may be the same slot. Numbers with a cell are written
    // anew; arrays and other values are shared and then made the operand's own, so that later
    // changes of the variable don't reach it.
    const value_record value = from.value;
    if (value.is_array() || !lies_in_cell(value.type)) {
        share_variable(to, from);
        if (values::owns_lasting_text(value))
            return static_cast<void>(to.flags = expr_stack_slot::owns_value);
        return make_owned(session, to);
    }
    numbers::visit(value.type, [&](auto type) {
        numbers::put<type>(to, numbers::get<type>(session, value), value.is_null());
        return 0;
    });
    to.flags = 0;
}

// Writes the operand that the note describes to its slot. `from` is where the note says the value
// lies, and may be that very slot; then its group is left alone for records and held values.
void make_whole(COB_THIS* session, frame* at, const operand_note& note, std::uint16_t group_id) {
    expr_stack_slot &to = at->operands()[note.count - 1], &from = slot(at, note.place);
    switch (note.is) {
        case operand_note::whole:
        case operand_note::unmade: break;
        case operand_note::record:
            if (&to != &from) to.group_id = group_id;
            share_variable(to, from);
            break;
        case operand_note::held:
            if (&to != &from) to.group_id = group_id;
            copy_held(session, to, from);
            break;
        case operand_note::number:
            put_number(to, note, &from);
            to.group_id = group_id;
            break;
        case operand_note::constant:
            put_number(to, note, nullptr);
            to.group_id = is_group_class(note.type) ? group_id : session->system_typedef_group_id;
            break;
        case operand_note::text:
            to.value = {note.bits, value_word::heap, type_string};
            // The text belongs to the code, so the operand must not own it, or releasing the
            // operand would free it.
            to.flags = 0;
            break;
        case operand_note::self: put_self(to, at->object); break;
        case operand_note::item:
        case operand_note::field: put_packet(session, to, from, note); break;
        case operand_note::lvalue:
            // The operand holds the address of the variable's value, not a copy, so it is good
            // only as long as the variable is.
            to.value = {bits_of(&from.value), from.value.flags, from.value.type};
            to.group_id = group_id;
            to.flags = expr_stack_slot::holds_address;
    }
}

void end_waiting(COB_THIS* session, frame* at, expr_stack_slot& operand) {
    if (!(operand.flags & is_waiting)) return;
    // A waiting operand stores the address of its note in its value. make_whole overwrites both
    // value and flags, so a second call finds nothing to do.
    make_whole(session, at, *operand.value.pointer<operand_note>(), at->group_id);
}

void end_waiting(COB_THIS* session) {
    frame* at = session->call_stack_list;
    for (expr_stack_slot* each = at->operands(); each < session->expr_stack_top; ++each)
        end_waiting(session, at, *each);
}

// Takes over a frame that native code has opened, and which is thus complete. Without a
// caller_call its end leaves to native code; open sets one afterwards when the call came from
// translated code.
void adopt(COB_THIS* session, frame* at, const rt_translation* code) {
    at->return_to = at;
    at->call = return_from_complete;
    at->caller_call = nullptr;
    at->object = session->current_object;
    at->translated = code;
}

void complete_all(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The frames come first: `translated` of a light frame is not set before, and completing a
    // frame moves pcode_pc and the stack top, which therefore get their final values at the end.
    complete_frames(session, at);
    const rt_translation& code = *at->translated;
    make_operands_whole(session, at, code, ip->note);
    session->pcode_pc = code.code->code + ip->pc;
    session->expr_stack_top = at->operands() + code.notes[ip->note].count;
}

void take_back(const rt_instruction* ip, frame* at) {
    const rt_translation& code = *at->translated;
    for (const operand_note* note = &code.notes[ip->note]; !note->all_whole;
         note = &code.notes[note->below]) {
        const value_record& operand = at->operands()[note->count - 1].value;
        // The operand is dropped without being released, so its count must be lowered by hand.
        // Numbers and texts have none.
        if (note->is == operand_note::record && operand.bits && holds_object(operand))
            --operand.pointer<OB_OBJECT>()->on_stack.operands;
    }
}

position bail_out(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    return leave(at);
}

void close_frame(COB_THIS* session, frame* at) {
    const rt_instruction* call = at->caller_call;
    frame* caller = at->below;
    std::uint16_t place = at->caller_place;
    // Whatever is needed of the frame is copied before ob_pop_routine, after which it must not be
    // read.
    const objmgr::told_call told = call_of(*at);
    if (session->run->gosub_stack) ob_pop_routine_gosubs(session);
    ob_pop_routine_exceptions(session);
    ob_pop_routine(session);
    ob_unset_curr_rtinst_and_return(session);
    if (session->told_activities) [[unlikely]]
        tell_end(session, *at, told);
    enter(session, caller, *caller->translated);
    // The place is an offset in the caller's code, so the caller has to be entered before the
    // jump.
    jump(session, place);
    if (session->pending_exception) note_failed_beginning(call, caller);
    push_used_arguments(session, call);
}

void note_failed_beginning(const rt_instruction* call, frame* caller) {
    if (!makes_object(call)) return;
    // An object whose create event failed was never fully set up, so its destroy event is not to
    // run.
    if (OB_OBJECT* made = new_object(call, caller))
        static_cast<OB_OBJECT_LOCAL*>(made)->no_destructor_event = true;
}

// The opcodes behind a call still remove its arguments, though the routine has consumed them.
// After a call with 2 arguments, two nulls are pushed so that this count comes out right.
void push_used_arguments(COB_THIS* session, const rt_instruction* call) {
    for (std::int32_t i = 0; i < call->a; ++i)
        push(session).value = {0, value_word::inline32 | value_flag::null, type_any};
}

void leave_null_result(COB_THIS* session, const rt_instruction* call, const frame* caller) {
    leave_no_result(session, type_any);
    // Without a call in translated code there are no opcodes to ask which number the caller
    // expects, and the null of type any stays.
    if (!call || is_outer_call(call)) return;
    expr_stack_slot& result = *objmgr::result_register(session);
    switch (number_called_for(caller->translated->code->code + call->pc)) {
        case type_double: return numbers::put<type_double>(result, 0, true);
        case type_longlong: return numbers::put<type_longlong>(result, 0, true);
        case type_decimal: return numbers::put<type_decimal>(result, shr_dec_zero, true);
        default: break;
    }
}

// Gives up light frames without completing them, as long as they own nothing and their variables
// can be released quietly. The first that can't be dropped, or is complete already, gets the
// failure, as though the call it made had returned null.
position unwind(COB_THIS* session, const rt_instruction* behind, frame* at) {
    const rt_instruction* call = nullptr;
    for (std::uint16_t top = behind->note; at != session->call_stack_list;) {
        const rt_translation& code = *translation_of(at);
        if (!owns_nothing(at, code, top) || !release_quietly(session, at, code)) break;
        call = at->call;
        at = at->return_to;
        // Further out, the operands to examine are those under the arguments, since the arguments
        // were the variables just released.
        top = under_arguments(*translation_of(at), call);
    }
    // Not one frame could be dropped, so the state is restored right at the failing instruction.
    if (!call) return bail_out(session, behind, at);
    complete_frames(session, at);
    const rt_translation& code = *at->translated;
    std::uint16_t top = under_arguments(code, call);
    make_operands_whole(session, at, code, top);
    session->pcode_pc = behind_call(code, call);
    // The top is set to below the arguments, and push_used_arguments then adds a null for each. If
    // B owns a text and the routine C it called was dropped, B is left with its own operands and
    // the nulls of that call.
    session->expr_stack_top = at->operands() + code.notes[top].count;
    note_failed_beginning(call, at);
    push_used_arguments(session, call);
    leave_null_result(session, call, at);
    return leave(at);
}

position end_outer_call(COB_THIS*, const rt_instruction*, frame*) { return leave(nullptr); }

position return_to_caller(COB_THIS* session, frame* at) {
    const rt_instruction* call = at->caller_call;
    // Native code opened this frame itself, and so closes it, too.
    if (!call) return leave(nullptr);
    frame* caller = at->below;
    close_frame(session, at);
    expr_stack_slot* result = objmgr::result_register(session);
    take_call_result(session, result);
    if (is_outer_call(call)) return leave(nullptr);
    // A create event has no result to put anywhere. What counts is whether the object still
    // exists; if not, the routine fails.
    if (makes_object(call)) {
        if (!new_object(call, caller)) session->routine_failed = 1;
        return proceed(session, call + 1, caller);
    }
    const std::uint16_t* next = skip_releases(session->pcode_pc);
    session->pcode_pc = next + 1 + opcode_table[*next].words;
    // next[1] is the number of operands that the result replaces. It includes the nulls that
    // close_frame has pushed for the arguments, so it must be used after that.
    replace_by_result(session, next[1], result);
    return proceed(session, end_of_call(call), caller);
}

}  // namespace engine
