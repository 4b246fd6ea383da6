// Values on their way into constant pools.
#pragma once

#include <utility>

#include "objmgr/group.h"

namespace objmgr {

// While this lives, new constants go to the pool of the group and not to that of a routine, which may be
// running or open.
class constant_scope {
  public:
    constant_scope(COB_THIS* session, ob_group* group)
        : session_(session),
          group_(std::exchange(session->current_group, group)),
          routine_(std::exchange(session->current_routine_instance, nullptr)) {}
    ~constant_scope() {
        session_->current_group = group_;
        session_->current_routine_instance = routine_;
    }
    constant_scope(const constant_scope&) = delete;
    constant_scope& operator=(const constant_scope&) = delete;

  private:
    COB_THIS* session_;
    ob_group* group_;
    ob_routine_instance* routine_;
};

// Moves what the variables or fields of a table hold in the heap into constants of the group, or of the open
// routine. False when one could not be stored; it keeps its value, and the others are stored all the same.
bool move_to_constants(COB_THIS* session, ob_group* group, ob_looksym& table);

}  // namespace objmgr
