/*
 * Keeps two linked stacks for a session, one of try records and one of gosub records, and moves
 * exceptions between the pointers that hold them. Each record carries the nesting depth at which
 * it was pushed, and the lookups compare it with the present depth, so that a routine finds only
 * its own records. A push parks the caught exception in the record, and a pop brings it back or
 * drops it. The routine's records therefore have to be popped while the depth is still that of the
 * routine.
 */
#include "exceptions.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/pendingexception.h"
#include "engine/runstate.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"

namespace {

template <typename Record>
Record* push_record(COB_THIS* session, Record*& innermost, const Record& record) {
    auto* pushed = static_cast<Record*>(shr_heap_alloc(session->heap, sizeof(Record), 0));
    if (!pushed) {
        rt_error(session, error::out_of_memory);
        return nullptr;
    }
    *pushed = record;
    // Set after the copy, which has just overwritten the link with the caller's null.
    pushed->below = innermost;
    return innermost = pushed;
}

// The stack must not be empty. The record's `saved` has to be cleared or moved first, because the
// address of that pointer is known to the exception as a holder.
template <typename Record>
Record* pop_record(COB_THIS* session, Record*& innermost) {
    Record* popped = innermost;
    innermost = popped->below;
    shr_heap_free(session->heap, popped);
    return innermost;
}

// Looks at the innermost record only. At depth 3, a record of level 2 belongs to a caller and
// gives null.
template <typename Record>
Record* of_running_routine(COB_THIS* session, Record* innermost) {
    return innermost && innermost->level == session->nesting_depth ? innermost : nullptr;
}

}  // namespace

namespace engine {

void hold_exception(COB_THIS* session, OB_OBJECT** place, OB_OBJECT* exception) {
    // Without this exit, the release below would take away the hold that was just added.
    if (*place == exception) return;
    if (exception) ob_insert_instance_ref(session, exception, place);
    // Destroying the former exception sets the pointer to null, so the new value is stored only
    // afterwards.
    if (*place) ob_clear_instance_ref(session, place);
    *place = exception;
}

void move_exception(COB_THIS* session, OB_OBJECT** from, OB_OBJECT** to) {
    OB_OBJECT* exception = *from;
    if (!exception && !*to) return;
    // The short way for an empty target. The new holder is added before the old one goes, so the
    // exception is never without one. If adding fails, the longer way follows.
    if (!*to && exception->holders.add(to, true)) {
        exception->holders.remove(from);
        *to = std::exchange(*from, nullptr);
        return;
    }
    if (exception) ob_insert_instance_ref(session, exception, to);
    if (*to) ob_clear_instance_ref(session, to);
    *to = exception;
    // The source lets go last, when the target already holds the exception.
    if (exception) ob_clear_instance_ref(session, from);
}

std::uint32_t errors_on_their_way(const COB_THIS* session) {
    const rt_run_state& run = *session->run;
    // A pending exception and a current error count as one together. With one waiting error, both
    // of these and one saved exception, the result is 3.
    std::uint32_t count = run.waiting_errors + (session->pending_exception || run.current_error);
    for (const rt_gosub_record* each = run.gosub_stack; each; each = each->below)
        count += each->saved != nullptr;
    return count;
}

}  // namespace engine

std::uint32_t ob_push_exception(COB_THIS* session, std::uint32_t catch_at, std::uint32_t finally_at) {
    shr::trace_scope trace(session->trace, trace::general, "ob_push_exception");
    trace_line(session, trace::general, "Pushing catchLoc = %x, finallyLoc = %x, routine_level = %d\n",
               catch_at, finally_at, session->nesting_depth);
    // The difference of the pointers counts slots, not bytes.
    auto operands = static_cast<std::uint32_t>(session->expr_stack_top - session->expr_stack_base);
    rt_exception_record* record = push_record(
        session, session->run->exception_stack,
        {nullptr, catch_at, finally_at, session->nesting_depth, operands, try_state::in_body, nullptr});
    if (!record) return 0;
    // Parks the exception of an enclosing try statement, so that the new one starts with none
    // caught.
    engine::move_exception(session, &session->run->caught_exception, &record->saved);
    return 1;
}

rt_exception_record* ob_pop_exception(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::general, "ob_pop_exception");
    rt_exception_record* record = session->run->exception_stack;
    if (!record) return nullptr;
    trace_line(session, trace::general, "Popping catchLoc = %x, finallyLoc = %04x, routine_level = %d\n",
               record->catch_at, record->finally_at, record->level);
    // An exception that is already pending takes precedence. The caught one then stays here and is
    // released by the next move.
    if (session->run->caught_exception && !session->pending_exception)
        engine::move_exception(session, &session->run->caught_exception, &session->pending_exception);
    engine::move_exception(session, &record->saved, &session->run->caught_exception);
    return pop_record(session, session->run->exception_stack);
}

rt_exception_record* ob_get_routine_exception(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::general, "ob_get_routine_exception");
    return of_running_routine(session, session->run->exception_stack);
}

void ob_pop_routine_exceptions(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::general, "ob_pop_routine_exceptions");
    while (of_running_routine(session, session->run->exception_stack)) ob_pop_exception(session);
}

std::uint32_t ob_push_gosub(COB_THIS* session, std::uint32_t return_at) {
    shr::trace_scope trace(session->trace, trace::general, "ob_push_gosub");
    trace_line(session, trace::general, "Pushing returnLoc = %x, routine_level = %d\n", return_at,
               session->nesting_depth);
    rt_gosub_record* record = push_record(session, session->run->gosub_stack,
                                          {nullptr, return_at, session->nesting_depth, nullptr});
    if (!record) return 0;
    engine::move_exception(session, &session->run->caught_exception, &record->saved);
    return 1;
}

rt_gosub_record* ob_pop_gosub(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::general, "ob_pop_gosub");
    rt_gosub_record* record = session->run->gosub_stack;
    if (!record) return nullptr;
    trace_line(session, trace::general, "Popping gosub stack returnLoc = %x, routine_level = %d\n",
               record->return_at, record->level);
    // An exception caught since the push replaces the saved one, which is dropped. Otherwise the
    // saved one is caught again.
    if (session->run->caught_exception)
        engine::hold_exception(session, &record->saved, nullptr);
    else
        engine::move_exception(session, &record->saved, &session->run->caught_exception);
    return pop_record(session, session->run->gosub_stack);
}

rt_gosub_record* ob_get_routine_gosub(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::general, "ob_get_routine_gosub");
    return of_running_routine(session, session->run->gosub_stack);
}

// Stops at the first record of another level, so the callers' records stay.
void ob_pop_routine_gosubs(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::general, "ob_pop_routine_gosubs");
    while (of_running_routine(session, session->run->gosub_stack)) ob_pop_gosub(session);
}
