// A session for tests, with a heap of its own.
#pragma once

#include "engine.h"
#include "session.h"

class test_session {
  public:
    // The first library holds the system classes.
    explicit test_session(const char16_t* first_library = nullptr, shr_trace_context* trace = nullptr)
        : heap_(shr_heap_create(0)), session_(ob_mgr_init_ex(trace, heap_, first_library)) {}
    ~test_session() {
        if (session_) ob_mgr_terminate(session_);
        shr_heap_destroy(heap_);
    }
    test_session(const test_session&) = delete;
    test_session& operator=(const test_session&) = delete;

    operator COB_THIS*() const { return session_; }
    COB_THIS* operator->() const { return session_; }
    // Somebody else has ended the session.
    void forget() { session_ = nullptr; }

    // Whether the message is the runtime error that was raised last; forgets it.
    bool raised(std::uint32_t message) {
        rt_error_record* error = std::exchange(session_->current_error, nullptr);
        bool same = error && error->number == rt_normalize_error_id(session_, message);
        rt_free_error_struct(session_, error);
        return same;
    }

  private:
    shr_heap* heap_;
    COB_THIS* session_;
};
