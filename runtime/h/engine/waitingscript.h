// A script that waits for an answer, of the user or of another program, while events run other scripts.
//
// Errors of those scripts are reported to the application at once, even if it is the event "systemerror" that
// waits, and the waiting script goes on. The loops of gui::run_messages_until run within a waiting_script.
#pragma once

#include "objmgr/calls.h"
#include "sql/transactions.h"

struct rt_error_record;

namespace engine {

// Scripts that start in its scope are events of their own: their errors are reported when they end, and not
// passed on to the scripts that were running before.
class event_nesting {
  public:
    explicit event_nesting(COB_THIS* session) : session_(session), work_(session) {
        ob_push_event_nesting(session_);
    }
    ~event_nesting() { ob_pop_event_nesting(session_); }
    event_nesting(const event_nesting&) = delete;
    event_nesting& operator=(const event_nesting&) = delete;

  private:
    COB_THIS* session_;
    sql::waiting_work work_;
};

class waiting_script {
  public:
    explicit waiting_script(COB_THIS* session);
    ~waiting_script();
    waiting_script(const waiting_script&) = delete;
    waiting_script& operator=(const waiting_script&) = delete;

  private:
    COB_THIS* session_;
    event_nesting nesting_;
    const rt_error_record* system_error_;
    bool told_another_;
};

// Its scope is a function that a formula of a Gridlet has called, as when rows are painted or sorted. The
// rows are locked meanwhile, so functions that wait for the user are refused.
class formula_call {
  public:
    explicit formula_call(COB_THIS* session);
    ~formula_call() { --*running_; }
    formula_call(const formula_call&) = delete;
    formula_call& operator=(const formula_call&) = delete;

  private:
    int* running_;
};

// Paints the windows while a script waits for another session, but not while a formula runs.
void paint_while_waiting(COB_THIS* session);

// Whether a formula runs. If so, raises the error that the function failed, since it would wait for the user.
[[nodiscard]] bool is_in_formula(COB_THIS* session, const char16_t* function);

}  // namespace engine
