// The stack of ob_instance_frame: the object and result of each call. Also the block with all stacks.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objects/objectparts.h"
#include "objmgr/calls.h"
#include "sharedchains.h"
#include "shr/sparseblock.h"

namespace {

// The cast holds because take_stacks points expr_stack_base at the first member of the block. The
// stacks must exist already.
ob_call_stacks* stacks_of(COB_THIS* session) {
    return reinterpret_cast<ob_call_stacks*>(session->expr_stack_base);
}

// One allocation carries the slots, frames, events and the register for the last result. The
// session is changed only after it succeeds, so a later make_room can try again.
bool take_stacks(COB_THIS* session) {
    auto* stacks = static_cast<ob_call_stacks*>(
        shr_heap_alloc_sparse(session->heap, sizeof(ob_call_stacks) + sizeof(ob_shared_chains)));
    if (!stacks) return false;
    session->expr_stack_base = session->expr_stack_top = stacks->slots;
    session->expr_stack_capacity = ob_call_stacks::slot_count;
    session->expr_stack_limit = std::end(stacks->slots) - ob_call_stacks::slot_reserve;
    session->rtinst_stack = session->rtinst_top = stacks->frames;
    session->rtinst_limit = std::end(stacks->frames) - ob_call_stacks::frame_reserve;
    session->event_nesting_stack = stacks->events;
    session->event_nesting_capacity = ob_call_stacks::event_count;
    stacks->result = {};
    // The shared chains have no pointer in the session. They lie directly behind ob_call_stacks,
    // in the extra bytes asked for above.
    std::ranges::fill(reinterpret_cast<ob_shared_chains*>(stacks + 1)->innermost, 0);
    return true;
}

// Raises the error for a full stack. Reporting and handling it may use the reserve; calls that need more than
// that fail silently.
template <typename T>
void report_full(COB_THIS* session, T*& limit, T* end) {
    // A limit already at the end means that an outer report_full is still inside rt_error. Without
    // this test, an overflow in the error's handler would raise the error again and recurse.
    if (limit == end && end) return;
    // With 100 slots of which 10 are reserved, the limit would go from 90 to 100 while the error
    // is handled, then back to 90.
    T* usual = std::exchange(limit, end);
    rt_error(session, error::calls_too_deep);
    limit = usual;
}

}  // namespace

// Frees nothing, so the session must not own a block when this runs. The null base makes the next
// make_room allocate one.
void ot_init_expr_stack(COB_THIS* session) {
    session->expr_stack_base = session->expr_stack_top = session->expr_stack_limit = nullptr;
    session->expr_stack_capacity = 0;
    session->rtinst_stack = session->rtinst_top = session->rtinst_limit = nullptr;
    session->return_record = session->last_return_record = nullptr;
    session->event_nesting_stack = nullptr;
    session->event_nesting_capacity = session->event_nesting_count = 0;
    session->call_stack_list = session->current_routine_instance = nullptr;
}

// The base is also the address of the whole block, so frames and events go with it. Data still
// owned by slots or frames is not released here.
void ot_free_expr_stack(COB_THIS* session) {
    shr_heap_free(session->heap, session->expr_stack_base);
    ot_init_expr_stack(session);
}

bool objmgr::make_room(COB_THIS* session, std::uint32_t slots) {
    if (!session->expr_stack_base && !take_stacks(session)) {
        rt_error(session, error::out_of_memory);
        return false;
    }
    // With 5 slots left below the limit, a request for 5 succeeds and one for 6 fails. The
    // comparison is signed, so a top that lies in the reserve gives a negative number and counts
    // as full.
    if (session->expr_stack_limit - session->expr_stack_top >= static_cast<std::ptrdiff_t>(slots))
        return true;
    report_full(session, session->expr_stack_limit, std::end(stacks_of(session)->slots));
    return false;
}

// Clearing the bits keeps a second release from finding the freed data. Type and flags stay.
void objmgr::release_result(COB_THIS* session, expr_stack_slot& result) {
    ot_free_out_node(session, &result.value);
    result.value.bits = 0;
}

bool objmgr::make_frame_room(COB_THIS* session) {
    // This comes first because without stacks rtinst_top and rtinst_limit are both null, which the
    // next test would take for a full stack.
    if (!has_room(session, 1)) return false;
    if (session->rtinst_top != session->rtinst_limit) return true;
    report_full(session, session->rtinst_limit, std::end(stacks_of(session)->frames));
    return false;
}

expr_stack_slot* ob_set_curr_rtinst_and_return(COB_THIS* session, OB_OBJECT* object) {
    return objmgr::begin_call(session, object);
}

ob_instance_frame* ob_unset_curr_rtinst_and_return(COB_THIS* session) {
    if (session->rtinst_top == session->rtinst_stack) {
        session->current_object = nullptr;
        session->return_record = nullptr;
        return nullptr;
    }
    objmgr::end_call(session);
    // Gives the bottom frame, not the innermost one, as a sign that calls remain. Ending the inner
    // of two calls returns it; ending the other returns null.
    return session->rtinst_top == session->rtinst_stack ? nullptr : session->rtinst_stack;
}

namespace {

// Calls `call` with the address of each pointer to the object in the frames, until it returns false. The
// frame that was popped last still holds its result.
template <typename Call>
void for_each_frame_place(COB_THIS* session, const OB_OBJECT* object, Call&& call) {
    if (session->last_return_record && objmgr::names(*session->last_return_record, object) &&
        !call(&session->last_return_record->value))
        return;
    // The register lies in the block, so it has an address only once the stacks exist.
    if (session->expr_stack_base && objmgr::names(*objmgr::result_register(session), object) &&
        !call(&objmgr::result_register(session)->value))
        return;
    if (session->current_object == object && !call(&session->current_object)) return;
    // The top points past the innermost frame, hence the decrement before each use.
    for (ob_instance_frame* frame = session->rtinst_top; frame != session->rtinst_stack;) {
        --frame;
        if (objmgr::names(frame->result, object) && !call(&frame->result.value)) return;
        if (frame->saved_object == object && !call(&frame->saved_object)) return;
    }
}

}  // namespace

// Routines of the object may still be running. They go on without an object.
void ob_forget_instance_in_frames(COB_THIS* session, OB_OBJECT* object) {
    for (ob_routine_instance* each = session->call_stack_list; each; each = each->below)
        if (each->object == object) each->object = nullptr;
    // on_stack.frames counts the places left to clear. With 2, the first clearing leaves 1 and the
    // walk goes on; the second leaves 0 and ends it early.
    for_each_frame_place(session, object, [object](void* place) {
        objmgr::set_object_at(place, nullptr);
        return --object->on_stack.frames != 0;
    });
}

ob_flag ob_is_instance_in_frames(COB_THIS* session, OB_OBJECT* object) {
    bool found = false;
    // A count of zero answers without a walk. Otherwise the callback returns false at the first
    // place found, which stops the search.
    if (object->on_stack.frames)
        for_each_frame_place(session, object, [&found](void*) { return !(found = true); });
    return found;
}
