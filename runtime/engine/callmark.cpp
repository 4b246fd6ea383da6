/*
 * Notes how high a session's stacks are when a call begins, and can later cut them back to that
 * height, ending the routines and calls begun since.
 */
#include "engine/runstate.h"
#include "exceptions.h"
#include "objmgr/nativecalls.h"

namespace objmgr {

call_mark::call_mark(COB_THIS* session)
    : session_(session),
      words_(words_of_calls(session)),
      routine_(session->call_stack_list),
      operands_(session->expr_stack_top),
      frame_(session->rtinst_top),
      exceptions_(session->run->exception_stack),
      gosubs_(session->run->gosub_stack) {}

// The loops for gosubs and exceptions stop at the very entry noted, so it must still be on its
// stack.
void call_mark::restore() const {
    while (session_->run->gosub_stack != gosubs_) ob_pop_gosub(session_);
    while (session_->run->exception_stack != exceptions_) ob_pop_exception(session_);
    end_routines(session_, routine_);
    cut_stack(session_, operands_);
    while (session_->rtinst_top > frame_) end_call(session_);
    words_of_calls(session_) = words_;
}

}  // namespace objmgr
