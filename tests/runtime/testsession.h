// A session for tests, which keeps its last error.
#pragma once

#include <utility>

#include "engine/engine.h"
#include "engine/runstate.h"
#include "objmgr/ownsession.h"

struct told_error {
    const COB_THIS* session = nullptr;
    std::uint16_t number = 0;
    std::u16string text;
};

// The error hook is a plain function without a pointer to its session, so it leaves the error in a
// static variable, from where take_error() fetches it.
class test_session : public objmgr::own_session {
  public:
    explicit test_session(const char16_t* first_library = nullptr, shr_trace_context* trace = nullptr)
        : own_session(first_library, trace) {
        (*this)->run->host_error_hook = keep_error;
        // Drops what an earlier session on this thread left behind. A new session at the same
        // address would otherwise take that error for its own.
        last_error_ = {};
    }

    // Returns the last runtime error, pending or reported, and forgets it, so that the session goes on.
    told_error take_error() {
        COB_THIS* const session = *this;
        // Reporting calls keep_error(), which fills last_error_. An error that was already
        // reported is there without this.
        if (session->pending_exception || session->run->current_error) rt_report_unhandled_exception(session);
        session->stop_requested = session->routine_failed = 0;
        told_error last = std::exchange(last_error_, {});
        // An error of another session is forgotten too, but an empty one is returned for it.
        return last.session == session ? last : told_error();
    }
    // Takes the error, so a second call for the same error gives false. Number 0 means that there
    // was none and never matches.
    bool raised(std::uint32_t message) {
        const std::uint16_t number = take_error().number;
        return number && number == rt_normalize_error_id(*this, message);
    }

  private:
    static void keep_error(const rt_error_record* error, std::uint32_t* answer, std::uint32_t* action) {
        last_error_ = {error->session, error->number, error->text};
        *answer = 0;
        *action = 1;
    }

    // One for each thread, so sessions on different threads do not overwrite each other's errors.
    static inline thread_local told_error last_error_;
};
