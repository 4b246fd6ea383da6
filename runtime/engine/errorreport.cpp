// What happens to an exception that no routine caught, when the outermost one has ended.
//
// The application's event "systemerror" runs, with the details in the global variable "error", and the run
// goes on. Without such an event, or when the event itself fails, the host may deal with the error; else the
// user is told, and the run ends.
#include <cstdio>

#include "engine/errornumbers.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "errors.h"
#include "exceptions.h"
#include "gui/dialogs.h"
#include "objmgr/activities.h"
#include "objmgr/calls.h"
#include "objmgr/prototypes.h"
#include "objmgr/rtdata.h"
#include "objmgr/serverhost.h"
#include "objmgr/tracecategories.h"
#include "sql/transactions.h"
#include "systemtypes/base.h"
#include "win/utf8.h"

namespace {

using namespace engine;

// A copy of an error and its texts, which scripts can't change.
class kept_error {
  public:
    explicit kept_error(const rt_error_record& error)
        : texts_{error.text, error.group_name, error.class_name, error.routine_name}, error_(error) {
        error_.text = texts_[0].c_str();
        error_.group_name = texts_[1].c_str();
        error_.class_name = texts_[2].c_str();
        error_.routine_name = texts_[3].c_str();
    }
    kept_error(const kept_error&) = delete;
    kept_error& operator=(const kept_error&) = delete;

    const rt_error_record& operator*() const { return error_; }
    const rt_error_record* operator->() const { return &error_; }

  private:
    std::u16string texts_[4];
    rt_error_record error_;
};

// Returns where a script has thrown the pending exception; for other errors, the running line.
ob_script_line origin_of_error(COB_THIS* session) {
    bool is_thrown = session->pending_exception && session->pending_exception == session->run->last_thrown;
    return is_thrown ? session->run->last_throw : running_line(session);
}

// Returns what the pending exception tells, or the error for which no exception object could be made. The
// exception stays pending.
rt_error_record unhandled_error(COB_THIS* session, const ob_script_line& origin, std::u16string& text) {
    if (!session->pending_exception) return *session->run->current_error;
    rt_error_record error;
    if (!read_exception(session, session->pending_exception, &error)) {
        text = message_text(error::unhandled_exception);
        error = place_of(session, origin);
        append_place(session, origin, text);
        error.number = rt_normalize_error_id(session, error::unhandled_exception);
        error.text = text.c_str();
    } else {
        text = error.text + more_about(session, session->pending_exception);
        error.text = text.c_str();
    }
    return error;
}

void forget_error(COB_THIS* session) {
    if (session->pending_exception)
        hold_exception(session, &session->pending_exception, nullptr);
    else
        rt_free_error_struct(session, std::exchange(session->run->current_error, nullptr));
}

// Returns 0 when the event ran.
std::uint32_t run_system_error(COB_THIS* session) {
    const rt_call_target application{0, session->appl_object, target_object, 0};
    return rtRoutineExec(session, &application, nullptr, 0, system_type::application::slot::systemerror, 1,
                         0);
}

bool has_system_error(COB_THIS* session) {
    return class_of(session->appl_class) != no_class &&
           objmgr::has_event_script(session, session->appl_class,
                                    system_type::application::slot::systemerror);
}

// Appends the place, unless the text has one: a script's own error doesn't tell where it was thrown.
std::u16string text_with_place(COB_THIS* session, const rt_error_record& error,
                               const ob_script_line& origin) {
    std::u16string text = error.text;
    if (error.number < first_fatal_message && !tells_place(text)) append_place(session, origin, text);
    return text;
}

void write(COB_THIS* session, const rt_error_record& error, const ob_script_line& origin) {
    std::fprintf(stderr, "%s\n", win::to_utf8(text_with_place(session, error, origin)).c_str());
}

void show(COB_THIS* session, const rt_error_record& error, const ob_script_line& origin) {
    constexpr std::uint32_t no_message_box = 1 | 4;
    std::uint32_t title = error.number < first_fatal_message ? error::title : error::fatal_title;
    const std::u16string text = text_with_place(session, error, origin);
    trace_line(session, trace::always, "%s\n", text.c_str());
    if (session->rtdata && session->rtdata->has_shown_error) *session->rtdata->has_shown_error = true;
    if (session->run->error_flags & no_message_box || rt_in_server_component(session)) return;
    rt_message_box(session, formatted_message(error::application_terminated, text.c_str()).c_str(),
                   formatted_message(title, std::uint32_t{error.number}).c_str());
}

void shut_down(COB_THIS* session) {
    FN_RtTerminate(session, 1);
    trace_line(session, trace::invocation, "Terminating shutdown code\n");
}

void tell(COB_THIS* session, const rt_error_record& error, const ob_script_line& origin) {
    if (rt_call_error_hook(session, &error, 1) == 1) show(session, error, origin);
}

// Keeps the last result for the caller that is about to read it, while other scripts run in a frame above it.
class kept_result {
  public:
    explicit kept_result(COB_THIS* session)
        : session_(session), result_(session->last_return_record), running_(session->return_record) {
        constexpr std::ptrdiff_t frames = 2;
        if (!result_ || result_ != &session->rtinst_top->result ||
            session->rtinst_limit - session->rtinst_top < frames) {
            result_ = nullptr;
            return;
        }
        session->rtinst_top++->saved_object = nullptr;
        session->last_return_record = nullptr;
        (void)objmgr::begin_call(session, session->current_object);
    }
    ~kept_result() {
        if (!result_) return;
        objmgr::end_call(session_);
        objmgr::drop_last_result(session_);
        --session_->rtinst_top;
        session_->last_return_record = result_;
        session_->return_record = running_;
    }
    kept_result(const kept_result&) = delete;
    kept_result& operator=(const kept_result&) = delete;

  private:
    COB_THIS* session_;
    expr_stack_slot *result_, *running_;
};

}  // namespace

std::uint32_t rt_message_box(COB_THIS* session, const char16_t* text, const char16_t* title) {
    std::fprintf(stderr, "%s\n%s\n", win::to_utf8(title).c_str(), win::to_utf8(text).c_str());
    (void)engine::ask_user(session, text, title, MB_ICONHAND);  // there is only one button
    return 1;
}

std::uint32_t rt_call_error_hook(COB_THIS* session, const rt_error_record* error, std::uint32_t act) {
    if (!session->run->host_error_hook) return 1;
    const rt_error_record nothing{session, u"", 0, 0, u"", u"", u""};
    std::uint32_t answer = 0, action = 0;
    session->run->host_error_hook(error ? error : &nothing, &answer, &action);
    if (act && action != 1) ot_halt(session, action != 2);
    return answer;
}

void rt_report_unhandled_exception(COB_THIS* session) {
    if (!session->pending_exception && !session->run->current_error) return;
    std::u16string text;
    const ob_script_line origin = origin_of_error(session);
    kept_error error(unhandled_error(session, origin, text));
    bool has_application = session->appl_object && class_of(session->appl_class) != no_class;
    bool is_fatal = error->number >= first_fatal_message;
    rt_run_state& run = *session->run;
    // An error within the event doesn't run the event again.
    const bool has_event = !is_fatal && has_application && !session->native_caller && !run.system_error &&
                           has_system_error(session);
    // Limits how many errors wait for their messages to be read, while a timer goes on failing.
    constexpr std::uint32_t most_at_once = 10;
    // This comes before the exception is released, whose object may run scripts as events of their own.
    if (has_event) sql::give_up_event(session);
    forget_error(session);
    if (has_event && run.system_errors == most_at_once) {
        write(session, *error, origin);
        return;
    }
    if (!is_fatal && has_application) fill_error_variable(session, *error, error->number);
    if (has_event) {
        run.system_error = &*error;
        ++run.system_errors;
        run_system_error(session);
        rt_call_error_hook(session, &*error, 1);
        if (session->stop_requested) sql::give_up_run(session);
        --run.system_errors;
        run.system_error = nullptr;
        run.has_told_error = true;
        return;
    }
    if (session->native_caller) {
        constexpr std::uint32_t mode_of_tools = 9;
        if (session->run_mode == mode_design || session->run_mode == mode_of_tools) return;
        sql::end_all(session, sql::ending::rollback);
        tell(session, *error, origin);
        shut_down(session);
        return;
    }
    if (session->rtdata) FN_RtSuspend(session, 1);
    run.is_given_up = !run.host_error_hook;
    // Transactions end before the message is shown: until the user closes it, other programs would wait for
    // the rows that this run has changed.
    if (!session->debugger) sql::give_up_run(session);
    tell(session, *error, origin);
    trace_line(session, trace::invocation, "Initiating shutdown code\n");
    if (!session->debugger) shut_down(session);
    session->stop_requested = 1;
}

void rt_hit_level_0(COB_THIS* session) {
    if (!session->stop_requested) {
        rt_report_unhandled_exception(session);
    } else if (session->pending_exception || session->run->current_error) {
        // The program is ending, so no event hears of this. Other objects may fail too, but the user hears
        // once.
        const FN_RTDATA* const data = session->rtdata;
        const bool is_told = data && data->has_shown_error && *data->has_shown_error;
        std::u16string text;
        const ob_script_line origin = origin_of_error(session);
        const kept_error error(unhandled_error(session, origin, text));
        forget_error(session);
        is_told ? write(session, *error, origin) : tell(session, *error, origin);
        FN_RtTerminate(session, 1);
    }
    sql::end_event(session);
    const kept_result kept(session);
    ob_run_garbage_collection(session, 0);
}

std::uint32_t rt_user_error(COB_THIS* session, std::uint32_t number, const char16_t* text,
                            std::uint32_t run_handler) {
    rt_error_record error = running_place(session);
    error.number = static_cast<std::uint16_t>(number);
    std::u16string message = text;
    error.text = message.c_str();
    tell_activity(session, activity::error, moment::point, std::uint32_t{error.number}, error.text);
    if (run_handler && !has_system_error(session)) {
        rt_call_error_hook(session, &error, 0);
        return 1;
    }
    if (run_handler) append_place(session, running_line(session), message);
    error.text = message.c_str();
    kept_error kept(error);
    fill_error_variable(session, *kept, static_cast<std::int32_t>(number));
    rt_call_error_hook(session, &*kept, 0);
    return !run_handler || !session->appl_object || run_system_error(session) == 0;
}
