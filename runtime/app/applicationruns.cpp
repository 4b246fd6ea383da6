// A run ends when the event "open" has ended, no posted event waits, no timing object runs and nothing
// listens for clients. Once it has shown a window, it ends with the last window, whatever else still runs.
#include "app/applicationruns.h"

#include <cstdio>
#include <optional>

#include "app/app.h"
#include "builds/builds.h"
#include "distrib/listeners.h"
#include "engine/engine.h"
#include "engine/pendingexception.h"
#include "engine/runstate.h"
#include "gui/window.h"
#include "objmgr/processmanager.h"
#include "objmgr/sessionwindows.h"
#include "objmgr/timingobjects.h"
#include "objmgr/tracecategories.h"
#include "programlibrary.h"
#include "testing/testing.h"
#include "win/module.h"
#include "win/utf8.h"
#include "windows/messageloop.h"

namespace {

constexpr int failed = 1;

bool waits_for_events(COB_THIS* session) {
    const session_windows& windows = *windows_of(session);
    return windows.had_windows ? windows.controls.seen() != 0
                               : objmgr::has_running_timers(session) || distrib::has_listeners(session);
}

// Runs one request at a time, since any event may end the run or stop the last timer.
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

// Whether the application has asked for a restart and has its new object. Calls that it has posted run first.
bool restarts(COB_THIS* session) {
    if (!session->rtdata->restart) return false;
    ob_run_dispatch_loop(session, 1, 1);
    return !session->close_event_ran && app::create_application(session, session->appl_class);
}

// Finds the trace switches in a command line. Several "/DEBUG=" make one number, as callers expect: /DEBUG=1
// /DEBUG=2 means 12.
std::optional<std::uint32_t> wanted_trace(std::u16string_view line) {
    std::u16string text(line);
    for (char16_t& each : text)
        if (each >= u'a' && each <= u'z') each -= u'a' - u'A';
    constexpr std::u16string_view all = u"OVDEBUG", level = u"DEBUG=";
    std::optional<std::uint32_t> wanted;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (text[at] != u'/' && text[at] != u'-') continue;
        const std::u16string_view word = std::u16string_view(text).substr(at + 1);
        if (word.starts_with(all)) return wanted.value_or(0);
        if (!word.starts_with(level)) continue;
        std::uint32_t number = wanted.value_or(0);
        for (at += 1 + level.size(); at < text.size() && text[at] >= u'0' && text[at] <= u'9'; ++at)
            number = number * 10 + (text[at] - u'0');
        wanted = number;
        --at;
    }
    return wanted;
}

void tell_missing_application(COB_THIS* session, const std::u16string& program) {
    const std::string name = win::to_utf8(program);
    const rt_error_record* error = session->run->current_error;
    if (!error && session->pending_exception)
        error = engine::error_of_exception(session, session->pending_exception);
    if (error && error->text)
        app::tell(name + ": " + win::to_utf8(error->text));
    else
        app::tell_fault(name.c_str(), {program, {}, {}});
}

}  // namespace

shr_trace_context* trace_of_program(std::u16string_view command_line, const std::u16string& program) {
    const std::optional<std::uint32_t> wanted = wanted_trace(command_line);
    if (!wanted) return nullptr;
    const std::size_t name = program.rfind(u'/') + 1, dot = program.rfind(u'.');
    const bool has_ending = dot != program.npos && dot > name;
    shr_trace_context* const trace =
        shr_trace_context_create((program.substr(0, has_ending ? dot : program.npos) + u".dbg").c_str());
    if (*wanted) {
        shr_trace_category_enable(trace, *wanted);
    } else {
        shr_trace_category_enable(trace, trace::calls);
        shr_trace_category_enable(trace, trace::lines);
    }
    return trace;
}

// Each run gets the same random numbers, also after a restart. Sessions that it opens later go on in the same
// sequence.
void run_application(COB_THIS* session, const std::function<bool()>& open) {
    do {
        ot_randomize(session, 1);
        if (!session->stop_requested && open()) run_events(session);
    } while (restarts(session));
}

int run_as_program(COB_THIS* session, const std::u16string& command_line, std::int32_t show_command) {
    ob_register_session_with_process(session);
    // Errors in the close event and the last destructors also count for the exit code.
    std::atomic<bool> has_shown_error = false;
    FN_RTDATA& data = *session->rtdata;
    data.has_shown_error = &has_shown_error;
    data.start_flags |= run_from_executable;
    data.show_command = show_command;
    auto tested = testing_tools::tested_session::begin(session);
    run_application(
        session, [&] { return session->appl_object && app::run_open_event(session, command_line.c_str()); });
    // HALT sets both members; an error that no script has handled sets only `stop_requested`.
    const bool is_broken = !session->close_event_ran && (session->stop_requested || !session->appl_object);
    int code = app::close_application(session, 1);
    tested.reset();
    distrib::stop_listeners(session);
    if (data.is_broken_off)
        std::fprintf(stderr, "A script was broken off%s\n", win::to_utf8(data.broken_off_at).c_str());
    const bool has_lost_screen = gui::has_lost_screen();
    if (has_lost_screen) std::fputs("The program has ended, since its display has gone\n", stderr);
    const bool has_failed = is_broken || data.is_broken_off || has_lost_screen;
    const bool is_alone = objmgr::leave_process(session);
    FN_RuntimeDestroy(session);
    if ((has_failed || has_shown_error) && !code) code = failed;
    if (is_alone) return code;
    // Scripts still run on other threads: a normal exit would destroy global objects that they use.
    std::fflush(nullptr);
    std::_Exit(code);
}

std::int32_t FN_RunExecutable(HMODULE executable, HMODULE previous, const char16_t* command_line,
                              std::uint32_t show_command, const char16_t* icon, std::uint32_t is_host) {
    const FN_RUN_EXECUTABLE request{executable, previous, command_line, show_command, icon, is_host};
    return FN_RunExecutableEx(&request);
}

std::int32_t FN_RunExecutableEx(const FN_RUN_EXECUTABLE* request) {
    const std::u16string program = win::module_path(request->executable),
                         command_line = request->command_line ? request->command_line : u"";
    const std::unique_ptr<shr_trace_context, decltype(&shr_trace_context_destroy)> trace(
        trace_of_program(command_line, program), shr_trace_context_destroy);
    app::own_heap heap;
    COB_THIS* const session = make_run_session(trace.get(), heap, request->is_host == 1);
    if (!session) return failed;
    FN_Init(session, heap, request->executable, 0);
    session->exe_path = shr_heap_strdup(heap, program.c_str(), 0);
    rt_start_run(session);
    const ob_class_hndl application = ob_init_executable(session, program.c_str());
    if (class_of(application) == no_class) {
        tell_missing_application(session, program);
        FN_RuntimeDestroy(session);
        return failed;
    }
    if (request->icon) windows_of(session)->icon = request->icon;
    app::create_application(session, application);
    return run_as_program(session, command_line, static_cast<std::int32_t>(request->show_command));
}
