// Opcodes that steer a routine: jumps, returning, try statements and their finally blocks.
#include "engine/errornumbers.h"
#include "engine/runstate.h"
#include "exceptions.h"
#include "loop.h"
#include "objmgr/classes.h"
#include "objmgr/serverhost.h"
#include "results.h"
#include "values/assign.h"

namespace {

using namespace engine;

// Whether the exception is of the class that the id means in the group.
bool is_of_class(COB_THIS* session, OB_OBJECT* exception, std::uint16_t group_id, ob_class_id class_id) {
    // An exception whose class can't be found out belongs to no class, so no clause claims it.
    OB_RUNTIME_CLASS* its_class = nullptr;
    if (exception->getInstanceRecord(&its_class) < 0 || !its_class) return false;
    // no_index stands for no group; the class id is then looked up with a null group.
    ob_group* group = group_id == no_index ? nullptr : ob_group_data_srch(session, group_id);
    // The clause's class id and the exception's class id each count within their own group, so
    // both groups are passed. Any answer but 1 is a no.
    return ob_find_type_ancestor(session, group, class_id, its_class->group, its_class->class_id) == 1;
}

}  // namespace

// Returns go_on, not stop: the flag alone says that the routine is done.
OPCODE(return ) {
    session->routine_done = 1;
    return go_on;
}

// The operand word says whether a value is returned. If it is 0, the routine returns without one.
OPCODE(store_return_val) {
    if (ip[1])
        store_result(session);
    else
        ot_no_return_val(session);
    return go_on;
}

OPCODE(jump) {
    jump(session, ip[1]);
    return go_on;
}

// A null condition doesn't jump here, but does in jumpfalse, so both opcodes treat null as false.
// The value must be read before drop_numbers takes it off.
OPCODE(jumptrue) {
    const value_record& value = operand(session, 1).value;
    if (!value.is_null() && value.as_uint() == 1) jump(session, ip[1]);
    drop_numbers(session);
    return go_on;
}

// The exact opposite of jumptrue for null, 0 and 1. Any other number jumps in neither.
OPCODE(jumpfalse) {
    const value_record& value = operand(session, 1).value;
    if (value.is_null() || value.as_uint() == 0) jump(session, ip[1]);
    drop_numbers(session);
    return go_on;
}

// In a server component this is an error and ot_halt isn't called. Elsewhere the operand word 0 is
// passed on as true.
OPCODE(halt) {
    if (rt_in_server_component(session)) return fail(session, error::halt_in_server);
    ot_halt(session, ip[1] == 0);
    return stop;
}

OPCODE(breakpoint) { return go_on; }

OPCODE(push_try) {
    ob_push_exception(session, ip[1], ip[2]);
    return go_on;
}

OPCODE(pop_try) {
    ob_pop_exception(session);
    return go_on;
}

// The operand is a packet of the clause's variable; its type is the class that the clause catches.
OPCODE(catch_exception) {
    auto* packet = operand(session, 1).value.pointer<ot_refpak>();
    OB_OBJECT* caught = session->run->caught_exception;
    // A clause claims nothing if there is no caught exception or no packet. The packet's
    // class_group and type name the clause's class.
    bool claimed = caught && packet && is_of_class(session, caught, packet->class_group, packet->type);
    if (claimed && packet->kind == refpak_variable)
        ot_assign_lvalue_obinst(session, static_cast<value_record*>(packet->target), caught, 0);
    else if (claimed)
        ot_assign_ref_obinst(session, packet, caught, 0, ob_get_obinst_record(caught)->class_id);
    // Comes after the assignment, so the variable already refers to the exception when the run
    // lets go of it. An unclaimed one stays for the next clause.
    if (claimed) hold_exception(session, &session->run->caught_exception, nullptr);
    drop(session);
    put_boolean(push(session), claimed);
    return go_on;
}

// Throwing null raises the error for a missing object instead, and its status decides whether the
// routine goes on.
OPCODE(throw_exception) {
    auto* exception = operand(session, 1).value.pointer<OB_OBJECT>();
    if (!exception || operand(session, 1).value.is_null()) {
        std::int32_t status = fail_without_object(session, 1);
        drop(session);
        return status;
    }
    engine::throw_exception(session, exception);
    // Dropped after the throw, so the operand still refers to the object while it is thrown.
    drop(session);
    return go_on;
}

// Enters a finally block. The program counter is saved before the jump changes it, and return_sub
// goes back there. If the push fails, there is no jump.
OPCODE(gosub) {
    if (rt_exception_record* record = ob_get_routine_exception(session))
        record->state = try_state::in_finally;
    if (ob_push_gosub(session, program_counter(session))) jump(session, ip[1]);
    return go_on;
}

// Ends a finally block. It needs both the exception record and the gosub record; with either gone
// there is nowhere sure to return to, which is an error.
OPCODE(return_sub) {
    rt_exception_record* exception = ob_get_routine_exception(session);
    rt_gosub_record* gosub = ob_get_routine_gosub(session);
    std::int32_t status = go_on;
    if (exception && gosub) {
        jump(session, gosub->return_at);
        exception->state = try_state::finished;
    } else {
        status = fail(session, error::lost_return);
    }
    // Popped last, since return_at is read from the record, and also after the error, so that no
    // stale record is left.
    if (gosub) ob_pop_gosub(session);
    return status;
}
