// Putting values into constant pools.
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

// Turns the heap data of a table's variables or fields into constants of the group, or of the open routine.
// Returns false when a value could not be stored; that one stays as it is, and the others are stored.
bool move_to_constants(COB_THIS* session, ob_group* group, ob_looksym& table);

}  // namespace objmgr
