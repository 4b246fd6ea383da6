#pragma once

#include "objmgr/calls.h"
#include "objmgr/routinelist.h"

namespace objmgr {

// While it lives, texts and arrays that the running routine's operands share or refer into are not freed,
// since the routine counts as calling another one. Errors still name the routine's own place.
class kept_operands {
  public:
    explicit kept_operands(COB_THIS* session) : session_(session) {
        const ob_routine_instance* caller = session->call_stack_list;
        if (!caller) return;
        without_variables_ = *caller->locals;
        without_variables_.locals.names = nullptr;
        is_open_ = push_routine(
            session, &without_variables_,
            {caller->group_id, caller->class_id, caller->routine_index, caller->call_kind, 0}, 0);
    }
    ~kept_operands() {
        if (is_open_) ob_pop_routine(session_);
    }
    kept_operands(const kept_operands&) = delete;
    kept_operands& operator=(const kept_operands&) = delete;

  private:
    COB_THIS* session_;
    ob_routine without_variables_{};
    bool is_open_ = false;
};

}  // namespace objmgr
