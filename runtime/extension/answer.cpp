/*
 * Carries out a script's call of an extension on the topmost operands of the stack. An
 * answered_call wraps these operands as values, prepares a typed null for the result and makes it
 * known through the session's current call. Its run() then passes the OVCallInfo to the extension
 * and, on success, has give_result() return the value. The destructor withdraws the result and
 * drops the operands.
 */
#include "answer.h"

#include "objmgr/prototypes.h"
#include "values/arguments.h"

namespace extension {

operand_list::operand_list(COV_Session& session, const ob_called_routine& routine, std::uint32_t count) {
    const ob_prototype& prototype = routine.prototype();
    const ob_prototype_argument* parameters = objmgr::arguments_of(routine.group, prototype);
    values_.reserve(count);
    // The stack top lies just past the last operand: with 3 arguments, the first is 3 slots below
    // it.
    expr_stack_slot* first = session.session->expr_stack_top - count;
    for (std::uint32_t i = 0; i < count; ++i) {
        // The type id of a variable belongs to the method's group, that of an operand to its caller's.
        const bool is_declared = first[i].flags & expr_stack_slot::variable;
        // Operands beyond the declared parameters have no mode to look up and count as writable.
        const bool is_read_only = i < prototype.argument_count() && parameters[i].mode() == pass_readonly;
        values_.emplace_back(place(session.session, &first[i].value,
                                   is_declared ? routine.group->id : first[i].group_id, is_read_only),
                             session.texts_are_wide);
    }
}

answered_call::answered_call(COV_Session& session, bool texts_are_wide, const ob_called_routine& routine,
                             std::uint32_t count)
    : session_(session),
      routine_(routine),
      count_(count),
      outward_(session, texts_are_wide),
      can_run_(objmgr::take_native_parameters(session.session, routine, count)),
      arguments_(session, routine, count),
      result_(session.session,
              objmgr::null_of_type(session.session, routine.group, routine.prototype().return_type,
                                   routine.prototype().flags & ob_prototype::returns_array),
              routine.group->id, session.texts_are_wide),
      info_{&arguments_, &result_.shown, result_.shown.GetClass()} {
    session.call().result = &result_;
    session.call().group = routine.group;
}

answered_call::~answered_call() {
    session_.call().result = nullptr;
    objmgr::drop_native_parameters(session_.session, count_);
}

void answered_call::give_result() {
    COB_THIS* session = session_.session;
    if (!routine_.prototype().return_type) return ot_no_return_val(session);
    // The type id of the result belongs to the routine's group, which therefore has to be current
    // during the handover.
    ob_group* outer = std::exchange(session->current_group, routine_.group);
    ot_set_return_val(session, &result_.record);
    session->current_group = outer;
}

}  // namespace extension
