// The current-instance stack: whose routine runs, and where its result goes. Also the block in which all
// stacks of a session lie.
#include "calls.h"
#include "engine.h"
#include "objectparts.h"

namespace {

constexpr std::uint32_t out_of_memory = 20608;

ob_call_stacks* stacks_of(COB_THIS* session) {
    return reinterpret_cast<ob_call_stacks*>(session->expr_stack_base);
}

bool take_stacks(COB_THIS* session) {
    auto* stacks = static_cast<ob_call_stacks*>(shr_heap_alloc(session->heap, sizeof(ob_call_stacks), 0));
    if (!stacks) return false;
    session->expr_stack_base = session->expr_stack_top = stacks->slots;
    session->expr_stack_capacity = ob_call_stacks::slot_count;
    session->expr_stack_limit = std::end(stacks->slots) - ob_call_stacks::slot_reserve;
    session->rtinst_stack = session->rtinst_top = stacks->frames;
    session->rtinst_limit = std::end(stacks->frames) - ob_call_stacks::frame_reserve;
    session->event_nesting_stack = stacks->events;
    session->event_nesting_capacity = ob_call_stacks::event_count;
    return true;
}

// Whoever reports and handles the error may use the reserve; what is short of room meanwhile fails silently.
template <typename T>
void report_full(COB_THIS* session, T*& limit, T* end) {
    if (limit == end && end) return;
    T* usual = std::exchange(limit, end);
    rt_error(session, out_of_memory);
    limit = usual;
}

void set_null_any(expr_stack_slot& slot) {
    slot.value = {0, value_word::inline32 | value_flag::null, type_any};
    slot.group_id = no_index;
    slot.flags = 0;
}

// What nobody took of the call that ended last.
void release_last_result(COB_THIS* session) {
    expr_stack_slot* result = std::exchange(session->last_return_record, nullptr);
    if (result && result->value.bits) ot_free_out_node(session, &result->value);
}

void begin_use(OB_OBJECT* object) {
    if (object) ++object->on_stack.frames;
}

}  // namespace

void ot_init_expr_stack(COB_THIS* session) {
    session->expr_stack_base = session->expr_stack_top = session->expr_stack_limit = nullptr;
    session->expr_stack_capacity = 0;
    session->rtinst_stack = session->rtinst_top = session->rtinst_limit = nullptr;
    session->return_record = session->last_return_record = nullptr;
    session->event_nesting_stack = nullptr;
    session->event_nesting_capacity = session->event_nesting_count = 0;
    session->call_stack_list = session->current_routine_instance = nullptr;
}

void ot_free_expr_stack(COB_THIS* session) {
    shr_heap_free(session->heap, session->expr_stack_base);
    ot_init_expr_stack(session);
}

bool objmgr::make_room(COB_THIS* session, std::uint32_t slots) {
    if (!session->expr_stack_base && !take_stacks(session)) {
        rt_error(session, out_of_memory);
        return false;
    }
    if (session->expr_stack_limit - session->expr_stack_top >= static_cast<std::ptrdiff_t>(slots))
        return true;
    report_full(session, session->expr_stack_limit, std::end(stacks_of(session)->slots));
    return false;
}

expr_stack_slot* ob_set_curr_rtinst_and_return(COB_THIS* session, OB_OBJECT* object) {
    release_last_result(session);
    if (session->rtinst_top == session->rtinst_limit) [[unlikely]] {
        if (!objmgr::has_room(session, 1)) return nullptr;
        if (session->rtinst_top == session->rtinst_limit) {
            report_full(session, session->rtinst_limit, std::end(stacks_of(session)->frames));
            return nullptr;
        }
    }
    ob_instance_frame* frame = session->rtinst_top++;
    frame->saved_object = std::exchange(session->current_object, object);
    begin_use(object);
    set_null_any(frame->result);
    return session->return_record = &frame->result;
}

ob_instance_frame* ob_unset_curr_rtinst_and_return(COB_THIS* session) {
    if (session->rtinst_top == session->rtinst_stack) {
        session->current_object = nullptr;
        session->return_record = nullptr;
        return nullptr;
    }
    release_last_result(session);
    ob_instance_frame* frame = --session->rtinst_top;
    session->last_return_record = &frame->result;
    OB_OBJECT* ended = std::exchange(session->current_object, frame->saved_object);
    if (ended) --ended->on_stack.frames;
    bool empty = frame == session->rtinst_stack;
    session->return_record = empty ? nullptr : &frame[-1].result;
    return empty ? nullptr : session->rtinst_stack;
}

namespace {

// Calls with each place of the frames that may name an object: the address of the pointer, and whether it
// does. The frame that was popped last still holds its result.
template <typename Call>
void for_each_frame_place(COB_THIS* session, const OB_OBJECT* object, Call&& call) {
    if (session->last_return_record && objmgr::names(*session->last_return_record, object) &&
        !call(&session->last_return_record->value))
        return;
    if (session->current_object == object && !call(&session->current_object)) return;
    for (ob_instance_frame* frame = session->rtinst_top; frame != session->rtinst_stack;) {
        --frame;
        if (objmgr::names(frame->result, object) && !call(&frame->result.value)) return;
        if (frame->saved_object == object && !call(&frame->saved_object)) return;
    }
}

}  // namespace

void ob_forget_instance_in_frames(COB_THIS* session, OB_OBJECT* object) {
    for_each_frame_place(session, object, [object](void* place) {
        objmgr::set_object_at(place, nullptr);
        return --object->on_stack.frames != 0;
    });
}

ob_flag ob_is_instance_in_frames(COB_THIS* session, OB_OBJECT* object) {
    bool found = false;
    if (object->on_stack.frames)
        for_each_frame_place(session, object, [&found](void*) { return !(found = true); });
    return found;
}
