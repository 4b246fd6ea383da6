#include "frames.h"

#include "assign.h"
#include "exceptions.h"
#include "loop.h"
#include "results.h"
#include "steps.h"

namespace engine {

namespace {

constexpr std::int32_t first_operand = sizeof(frame);

// The value lies in the frame's first operand.
position end_complete(COB_THIS* session, const rt_instruction*, frame* at) {
    session->expr_stack_top = at->operands() + 1;
    if (at->operands()->value.type == type_void)
        ot_no_return_val(session), drop_numbers(session);
    else
        store_result(session);
    return return_to_caller(session, at);
}

const rt_instruction return_from_complete[2] = {{nullptr, 0, 0, first_operand}, {end_complete}};

// As a push leaves it: numbers lie in the operand's own cell, an object counts the operand.
void copy_record(expr_stack_slot& to, const expr_stack_slot& from, std::uint16_t group_id) {
    std::memmove(to.cell, from.cell, sizeof to.cell);
    bool in_cell = from.value.bits == reinterpret_cast<std::uint64_t>(from.cell);
    to.value = from.value;
    if (in_cell) to.value.set_pointer(to.cell);
    to.group_id = group_id;
    to.flags = to.value.reference_mode() ? 0 : expr_stack_slot::shares_value;
    if (to.value.bits && holds_object(to.value)) ++to.value.pointer<OB_OBJECT>()->on_stack.operands;
}

void put_object(expr_stack_slot& to, OB_OBJECT* object) {
    ob_group* group = nullptr;
    std::uint16_t class_id = no_class;
    if (object) {
        class_id = static_cast<std::uint16_t>(ob_get_obinst_class_id(object->session, object, &group));
        ++object->on_stack.operands;
    }
    to.value = {reinterpret_cast<std::uint64_t>(object), value_word::heap, class_id};
    to.group_id = group ? group->id : no_index;
    to.flags = 0;
}

void put_packet(COB_THIS* session, expr_stack_slot& to, const expr_stack_slot& from,
                const operand_note& note) {
    auto* object = from.value.pointer<OB_OBJECT>();
    std::uint16_t group_id = object && object->runtime_class ? object->runtime_class->group->id : no_index;
    to = {};
    if (const ot_refpak* packet = ot_build_field_refpak(session, group_id, object,
                                                        static_cast<std::uint32_t>(note.bits), 0, note.flags))
        put_reference(to, packet, expr_stack_slot::owns_packet);
}

// Whether there is a null bit to look at says the note's.
void put_number(expr_stack_slot& to, const operand_note& note, const expr_stack_slot* from) {
    bool in_cell = (note.flags & value_flag::storage) == (value_word::heap & value_flag::storage);
    std::uint16_t null = note.flags & value_flag::null;
    if (from) null &= from->value.flags;
    if (!from)
        std::memcpy(in_cell ? static_cast<void*>(to.cell) : &to.value.bits, &note.bits, sizeof note.bits);
    else if (in_cell)
        std::memmove(to.cell, from->cell, sizeof to.cell);
    else
        to.value.bits = from->value.bits;
    if (in_cell) to.value.set_pointer(to.cell);
    to.value.flags = (note.flags & ~value_flag::null) | null;
    to.value.type = note.type;
    to.flags = 0;
}

void make_operands_whole(COB_THIS* session, frame* at, const rt_translation& code, std::uint16_t top) {
    for (const operand_note* note = &code.notes[top]; !note->all_whole; note = &code.notes[note->below])
        make_whole(session, at, *note, code.group->id);
}

std::uint16_t under_arguments(const rt_translation& code, const rt_instruction* call) {
    std::uint16_t note = call->note;
    for (std::int32_t i = 0; i < call->a; ++i) note = code.notes[note].below;
    return note;
}

void fill_in(COB_THIS* session, frame* at, const rt_translation& routine) {
    at->locals = routine.routine;
    at->variable_count = routine.variable_count;
    at->variables = reinterpret_cast<expr_stack_slot*>(at) - routine.variable_count;
    at->below = at->return_to;
    at->group_id = routine.group->id;
    at->class_id = routine.class_id;
    at->routine_index = routine.routine_index;
    at->argument_count = static_cast<std::uint16_t>(at->call->a);
    at->call_kind = 1;
    at->caller_place = static_cast<std::uint16_t>(program_counter(session));
    at->caller_class = session->running_class_handle;
    at->code = session->current_routine;
    at->debugger_line = session->debug_last_line;
    at->trace_line = session->trace_last_line;
    for (std::uint32_t i = 0; i < at->variable_count; ++i) {
        at->variables[i].group_id = at->group_id;
        at->variables[i].flags = expr_stack_slot::variable;
    }
    at->caller_call = at->call;
    at->translated = &routine;
    at->return_to = at;
    at->call = return_from_complete;
}

// Opens the frame as native code opens one. The caller's is complete.
void complete_frame(COB_THIS* session, frame* at) {
    const rt_instruction* call = at->call;
    const rt_translation &caller = *at->return_to->translated, &routine = *translation_of(at);
    make_operands_whole(session, at->return_to, caller, under_arguments(caller, call));
    session->pcode_pc = behind_call(caller, call);
    fill_in(session, at, routine);
    session->expr_stack_top = at->operands();
    if (call->run) at->object = nullptr;  // a function: nobody has written it
    ob_set_curr_rtinst_and_return(session, at->object);
    ++session->nesting_depth;
    enter(session, at, routine);
    objmgr::note_shared_operands(session, at);
}

void complete_frames(COB_THIS* session, frame* innermost) {
    if (innermost == session->call_stack_list) return;
    frame *inner = nullptr, *at = innermost;
    for (; at != session->call_stack_list; at = at->return_to) {
        at->below = inner;
        inner = at;
    }
    while (inner) {
        frame* next = inner->below;
        complete_frame(session, inner);
        inner = next;
    }
}

}  // namespace

void make_whole(COB_THIS* session, frame* at, const operand_note& note, std::uint16_t group_id) {
    expr_stack_slot &to = at->operands()[note.count - 1], &from = slot(at, note.place);
    switch (note.is) {
        case operand_note::whole:
        case operand_note::unmade: break;
        case operand_note::record: copy_record(to, from, group_id); break;
        case operand_note::number: put_number(to, note, &from); break;
        case operand_note::constant: put_number(to, note, nullptr); break;
        case operand_note::text:
            to.value = {note.bits, value_word::heap, type_string};
            to.flags = 0;
            break;
        case operand_note::self: put_object(to, at->object); break;
        case operand_note::field: put_packet(session, to, from, note); break;
        case operand_note::lvalue:
            to.value = {reinterpret_cast<std::uint64_t>(&from.value), from.value.flags, from.value.type};
            to.group_id = group_id;
            to.flags = expr_stack_slot::holds_address;
    }
}

const std::uint16_t* behind_call(const rt_translation& code, const rt_instruction* call) {
    const std::uint16_t* words = code.code->code + call->pc;
    while (opcode_details[*words].family != opcode_family::call) words += 1 + opcode_table[*words].words;
    return words + 1 + opcode_table[*words].words;
}

void enter(COB_THIS* session, frame* at, const rt_translation& routine) {
    session->call_stack_list = session->current_routine_instance = at;
    session->running_class_handle = class_handle(routine.group->id, routine.class_id);
    session->current_routine = routine.code;
    session->current_group = routine.group;
}

void adopt(COB_THIS* session, frame* at, const rt_translation* code) {
    at->return_to = at;
    at->call = return_from_complete;
    at->caller_call = nullptr;
    at->object = session->current_object;
    at->translated = code;
}

void complete_all(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete_frames(session, at);
    const rt_translation& code = *at->translated;
    make_operands_whole(session, at, code, ip->note);
    session->pcode_pc = code.code->code + ip->pc;
    session->expr_stack_top = at->operands() + code.notes[ip->note].count;
}

void take_back(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const rt_translation& code = *at->translated;
    for (const operand_note* note = &code.notes[ip->note]; note->is_counted;
         note = &code.notes[note->below]) {
        expr_stack_slot& operand = at->operands()[note->count - 1];
        bool may_count = note->is == operand_note::record || note->is == operand_note::self;
        if (note->is == operand_note::field)
            objmgr::release_operand(session, operand);
        else if (may_count && operand.value.bits && holds_object(operand.value))
            --operand.value.pointer<OB_OBJECT>()->on_stack.operands;
    }
}

position bail_out(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    return {nullptr, at};
}

void close_frame(COB_THIS* session, frame* at) {
    const rt_instruction* call = at->caller_call;
    frame* caller = at->below;
    std::uint16_t place = at->caller_place;
    ob_pop_routine_gosubs(session);
    ob_pop_routine_exceptions(session);
    ob_pop_routine(session);
    ob_unset_curr_rtinst_and_return(session);
    enter(session, caller, *caller->translated);
    jump(session, place);
    for (std::int32_t i = 0; i < call->a; ++i)
        push(session).value = {0, value_word::inline32 | value_flag::null, type_any};
}

position proceed(COB_THIS* session, const rt_instruction* next, frame* at) {
    at->object = session->current_object;  // it may be gone
    // Native code has called a routine whose result nobody took.
    if (expr_stack_slot* result = session->last_return_record)
        if (result->value.bits) ot_free_out_node(session, &result->value);
    bool leaves = session->pending_exception || session->stop_requested || session->routine_failed ||
                  is_watched(session) || at->translated->is_outdated;
    if (leaves) return {nullptr, at};
    if (at->translated->notes[next->note].is_counted) take_back(session, next, at);
    NEXT(next, at);
}

position return_to_caller(COB_THIS* session, frame* at) {
    const rt_instruction* call = at->caller_call;
    if (!call) return {nullptr, nullptr};
    frame* caller = at->below;
    close_frame(session, at);
    expr_stack_slot* result = objmgr::result_register(session);
    if (!take_call_result(session, result)) return {nullptr, caller};
    const std::uint16_t* next = session->pcode_pc;
    session->pcode_pc += 1 + opcode_table[*next].words;
    replace_by_result(session, next[1], result);
    return proceed(session, call + 1, caller);
}

}  // namespace engine
