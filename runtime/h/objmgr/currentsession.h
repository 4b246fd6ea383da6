// Restores the thread's current session at the end of the scope. Making and destroying runtimes changes it.
#pragma once

#include "objmgr/session.h"

class kept_current_session {
  public:
    kept_current_session() = default;
    // Makes another session the current one for the scope.
    explicit kept_current_session(COB_THIS* current) { rt_set_current_this(current); }
    ~kept_current_session() { rt_set_current_this(current_); }
    kept_current_session(const kept_current_session&) = delete;
    kept_current_session& operator=(const kept_current_session&) = delete;

  private:
    COB_THIS* current_ = rt_get_current_this();
};
