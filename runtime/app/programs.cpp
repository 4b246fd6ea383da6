// Programs that are started from the command line.
//
// A run ends with its last event: when "open" has ended, no posted event waits, no timing object runs and
// nothing listens for clients. Once it has shown a window, it ends with the last one, whatever these do.
#include <cstdio>
#include <cstdlib>

#include "app.h"
#include "listeners.h"
#include "processmanager.h"
#include "program.h"
#include "programlibrary.h"
#include "sessionwindows.h"
#include "shr/process.h"
#include "timingobjects.h"
#include "win/module.h"
#include "win/utf8.h"

namespace {

constexpr int failed = 1;

// As it was written, for programs that read it as one text.
std::u16string command_line(int count, const char* const* arguments) {
    std::string line;
    for (int i = 0; i < count; ++i) {
        std::string_view each = arguments[i];
        bool quoted = each.empty() || each.find(' ') != each.npos;
        line.append(i ? " " : "").append(quoted ? "\"" : "").append(each).append(quoted ? "\"" : "");
    }
    return win::from_utf8(line);
}

bool waits_for_events(COB_THIS* session) {
    const session_windows& windows = *windows_of(session);
    return windows.had_windows ? windows.controls.seen() != 0
                               : ob_has_running_timers(session) || ob_has_listeners(session);
}

// Step by step, since any event may end the run or stop the last timer.
void run_events(COB_THIS* session) {
    RT_StandardDispatchHandler handler(false);
    OB_DISPATCH_HANDLER* previous = ob_set_windows_dispatch_handler(session, &handler);
    OB_REQUEST_QUEUE* queue = session->request_queue;
    for (std::uint32_t more, quit = 0; !quit && !session->stop_requested;) {
        if (ob_dispatch_next_request(session, queue, queue_all, 1, &more, &quit) != status::nothing_done)
            continue;
        if (quit || !waits_for_events(session) || !queue->waitForRequest(queue_all)) break;
    }
    ob_set_windows_dispatch_handler(session, previous);
}

// True when the application has asked for a restart and has its new object. Calls that it has posted run
// first.
bool restarts(COB_THIS* session) {
    if (!session->rtdata->restart) return false;
    ob_run_dispatch_loop(session, 1, 1);
    return !session->close_event_ran && FN_AppCreateObject(session, session->appl_class);
}

int run(COB_THIS* session, const std::u16string& arguments) {
    session->rtdata->run_flags |= run_from_executable;
    session->rtdata->show_command = shr::wanted_show_command();
    do {
        if (!session->stop_requested && FN_AppRunOpenEvent(session, arguments.c_str())) run_events(session);
    } while (restarts(session));
    // An error that nobody handled stops a run, too, but without its close event.
    bool is_broken = !session->close_event_ran && (session->stop_requested || !session->appl_object);
    std::int32_t code = FN_AppClose(session, 1);
    ob_stop_listeners(session);
    const FN_RTDATA& data = *session->rtdata;
    if (data.is_broken_off) app::tell("A script was broken off" + win::to_utf8(data.broken_off_at));
    return (is_broken || data.is_broken_off) && !code ? failed : code;
}

// Runs the application, whose object is there, and ends its session.
int run_to_end(COB_THIS* session, int count, const char* const* arguments) {
    ob_register_session_with_process(session);
    // The close event and the last destructors may fail, too.
    bool has_shown_error = false;
    session->rtdata->has_shown_error = &has_shown_error;
    int code = run(session, command_line(count, arguments));
    bool is_alone = ob_leave_process(session);
    FN_RuntimeDestroy(session);
    if (has_shown_error && !code) code = failed;
    if (!is_alone) {
        // The usual end would take the process apart under the scripts that still run.
        std::fflush(nullptr);
        std::_Exit(code);
    }
    return code;
}

}  // namespace

int FN_RunProgram(const char* program, int count, const char* const* arguments) {
    const std::optional<app::program_library> library = app::find_program(program);
    if (!library) return failed;
    app::own_heap heap;
    const char16_t* names[] = {library->path.c_str()};
    std::uint32_t status;
    COB_THIS* session =
        FN_RuntimeCreate(nullptr, library->application.c_str(), names, 1, heap, 0, nullptr, &status);
    if (session) return run_to_end(session, count, arguments);
    app::tell_fault(program, *library);
    return failed;
}

int FN_RunOwnProgram(int count, const char* const* arguments) {
    app::own_heap heap;
    if (COB_THIS* session = FN_RuntimeCreateOfExecutable(win::module_path(nullptr).c_str(), heap))
        return run_to_end(session, count, arguments);
    app::tell("This program can't be started: its file is damaged");
    return failed;
}
