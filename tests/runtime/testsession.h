// A session for tests, with a heap of its own.
#pragma once

#include <utility>

#include "engine/engine.h"
#include "engine/runstate.h"
#include "objmgr/session.h"

struct told_error {
    const COB_THIS* session = nullptr;
    std::uint16_t number = 0;
    std::u16string text;
};

class test_session {
  public:
    // The first library holds the system classes.
    explicit test_session(const char16_t* first_library = nullptr, shr_trace_context* trace = nullptr)
        : heap_(shr_heap_create(0)), session_(ob_mgr_init_ex(trace, heap_, first_library)) {
        session_->run->host_error_hook = keep_error;
        last_error_ = {};
    }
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

    // The runtime error that was raised last, pending or reported already; forgets it, so that the session
    // goes on.
    told_error take_error() {
        if (session_->pending_exception || session_->run->current_error)
            rt_report_unhandled_exception(session_);
        session_->stop_requested = session_->routine_failed = 0;
        told_error last = std::exchange(last_error_, {});
        return last.session == session_ ? last : told_error();
    }
    bool raised(std::uint32_t message) {
        const std::uint16_t number = take_error().number;
        return number && number == rt_normalize_error_id(session_, message);
    }

  private:
    static void keep_error(const rt_error_record* error, std::uint32_t* answer, std::uint32_t* action) {
        last_error_ = {error->session, error->number, error->text};
        *answer = 0;
        *action = 1;
    }

    static inline thread_local told_error last_error_;

    shr_heap* heap_;
    COB_THIS* session_;
};
