// Programs that are started from the command line.
//
// A run ends with its last event: when "open" has ended, no posted event waits and no timing object runs.
// Once it has shown a window, it ends with the last one, whatever timing objects do.
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "app.h"
#include "processmanager.h"
#include "program.h"
#include "sessionwindows.h"
#include "shr/heap.h"
#include "sources.h"
#include "timingobjects.h"
#include "win/utf8.h"

namespace fs = std::filesystem;

namespace {

constexpr int failed = 1;

class own_heap {
  public:
    own_heap() : heap_(shr_heap_create(0)) {}
    ~own_heap() { shr_heap_destroy(heap_); }
    own_heap(const own_heap&) = delete;
    own_heap& operator=(const own_heap&) = delete;
    operator shr_heap*() const { return heap_; }

  private:
    shr_heap* heap_;
};

void tell(const std::string& text) { std::fprintf(stderr, "%s\n", text.c_str()); }

void tell_messages(COB_THIS* session) {
    const compiler_context* context = session->local_class;
    for (const compiler_message* each = context ? context->messages : nullptr; each; each = each->next) {
        std::string place = each->entry ? win::to_utf8(each->entry) : "";
        if (each->line) place += ":" + std::to_string(each->line);
        tell(place + (place.empty() ? "" : ": ") + win::to_utf8(each->text));
    }
}

bool compile(const fs::path& folder, const fs::path& library) {
    own_heap heap;
    COB_THIS* session = ob_mgr_init(nullptr, heap);
    if (!session) return false;
    bool is_compiled =
        ob_compile_program(session, folder.u16string().c_str(), library.u16string().c_str()) != 0;
    tell_messages(session);
    if (session->local_class) ob_close_compiler(session);
    ob_mgr_terminate(session);
    return is_compiled;
}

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
    return windows.had_windows ? windows.controls.seen() != 0 : ob_has_running_timers(session) != 0;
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
    do {
        if (!session->stop_requested && FN_AppRunOpenEvent(session, arguments.c_str())) run_events(session);
    } while (restarts(session));
    // An error that nobody handled stops a run, too, but without its close event.
    bool is_broken = !session->close_event_ran && (session->stop_requested || !session->appl_object);
    std::int32_t code = FN_AppClose(session, 1);
    const char16_t* broken_off = session->rtdata->broken_off;
    if (broken_off) tell("A script was broken off" + win::to_utf8(broken_off));
    return (is_broken || broken_off) && !code ? failed : code;
}

}  // namespace

int FN_RunProgram(const char* program, int count, const char* const* arguments) {
    std::error_code error;
    fs::path path = fs::absolute(program, error).lexically_normal(), library = path;
    if (path.filename().empty()) path = path.parent_path();
    if (fs::is_directory(path, error)) {
        library = path.string() + ".ovl";
        if (!compile(path, library)) return failed;
    }
    const std::u16string name = library.u16string(),
                         application = ob_find_application(name.c_str(), name.c_str());
    if (application.empty()) {
        tell(std::string(program) + (fs::exists(path, error)
                                         ? " has no application: no entry's name ends with .sra"
                                         : " does not exist"));
        return failed;
    }
    own_heap heap;
    const char16_t* names[] = {name.c_str()};
    std::uint32_t status;
    COB_THIS* session = FN_RuntimeCreate(nullptr, application.c_str(), names, 1, heap, 0, nullptr, &status);
    if (!session) {
        tell(std::string(program) + " can't be started");
        return failed;
    }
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
