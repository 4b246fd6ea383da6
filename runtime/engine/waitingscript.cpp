/*
 * Sets aside a script's error state while the script waits for something that may run other code,
 * and puts it back afterwards. A waiting_script object does this for its scope: the constructor
 * takes the state out of the run and the destructor returns it. Loops of the gui layer get such an
 * object through run_apart, and painting through paint_while_waiting. Running formulas are counted
 * in the session's attachments; while the count isn't 0, painting is skipped and is_in_formula
 * reports an error.
 */
#include "engine/waitingscript.h"

#include "com/waitingfilter.h"
#include "engine/errornumbers.h"
#include "errors.h"
#include "gui/loops.h"
#include "objmgr/attachments.h"
#include "win/cause.h"

using namespace engine;

waiting_script::waiting_script(COB_THIS* session)
    : session_(session),
      nesting_(session),
      system_error_(std::exchange(session->run->system_error, nullptr)),
      told_another_(std::exchange(session->run->has_told_error, false)) {}

// Restores the global variable "error" for the event "systemerror", if other errors came while it waited.
waiting_script::~waiting_script() {
    win::go_on_by_answer();
    rt_run_state& run = *session_->run;
    run.system_error = system_error_;
    if (!run.has_told_error) {
        run.has_told_error = told_another_;
    } else if (system_error_) {
        // Without a system error to return to, neither branch runs and the flag stays set, so the
        // script still learns of the error told during its wait.
        fill_error_variable(session_, *system_error_, system_error_->number);
        run.has_told_error = told_another_;
    }
}

namespace {

struct formula_calls {
    int running = 0;
};

void run_apart(void (*loop)(void*), void* argument) {
    COB_THIS* const session = rt_get_current_this();
    if (!session || !session->run) return loop(argument);
    const waiting_script waits(session);
    loop(argument);
}

// Initialising this constant installs the hook as a side effect.
const bool is_known = (gui::around_loops = run_apart) != nullptr;

}  // namespace

formula_call::formula_call(COB_THIS* session) : running_(&session->attached->get<formula_calls>().running) {
    ++*running_;
}

static bool runs_formula(COB_THIS* session) {
    const formula_calls* const calls = session->attached->find<formula_calls>();
    return calls && calls->running;
}

void engine::paint_while_waiting(COB_THIS* session) {
    if (!session->run || runs_formula(session)) return;
    const waiting_script waits(session);
    com::paint_windows();
}

bool engine::is_in_formula(COB_THIS* session, const char16_t* function) {
    if (!runs_formula(session)) return false;
    rt_formatted_error(session, error::function_failed, function);
    return true;
}
