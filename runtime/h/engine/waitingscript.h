// A script that waits for an answer, of people or of another program, while events run others.
//
// What goes wrong in these is told to the application at once, also when it is "systemerror" that waits, and
// the waiting script goes on. The loops of gui::run_messages_until have this around them.
#pragma once

#include "objmgr/calls.h"
#include "sql/transactions.h"

struct rt_error_record;

namespace engine {

// What runs meanwhile are events of their own: their errors are reported when they end, not handed to what
// runs already.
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

// While a function runs that a formula of a Gridlet has called, as when rows are painted or sorted. The rows
// stay where they are meanwhile, and what people do would find them locked: so nothing waits for people.
class formula_call {
  public:
    explicit formula_call(COB_THIS* session);
    ~formula_call() { --*running_; }
    formula_call(const formula_call&) = delete;
    formula_call& operator=(const formula_call&) = delete;

  private:
    int* running_;
};

// For a script that waits for another session, a few times a second. What a formula needs is no time to
// paint.
void paint_while_waiting(COB_THIS* session);

// Whether a formula runs. If so, the system function that was about to wait has got an error.
[[nodiscard]] bool is_in_formula(COB_THIS* session, const char16_t* function);

}  // namespace engine
