// A session with a heap of its own, for as long as this object lives. It runs nothing by itself.
#pragma once

#include "objmgr/session.h"
#include "shr/heap.h"

namespace objmgr {

class own_session {
  public:
    // The first library holds the system classes.
    explicit own_session(const char16_t* first_library = nullptr, shr_trace_context* trace = nullptr)
        : heap_(shr_heap_create(0)), session_(ob_mgr_init_ex(trace, heap_, first_library)) {}
    ~own_session() {
        ob_mgr_terminate(session_);
        shr_heap_destroy(heap_);
    }
    own_session(const own_session&) = delete;
    own_session& operator=(const own_session&) = delete;

    operator COB_THIS*() const { return session_; }
    COB_THIS* operator->() const { return session_; }

  private:
    shr_heap* heap_;
    COB_THIS* session_;
};

}  // namespace objmgr
