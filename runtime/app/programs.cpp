// Starts programs from the command line: sources are compiled first.
#include <malloc.h>
#include <sys/mman.h>

#include <cstdio>
#include <mutex>
#include <new>

#include "app/app.h"
#include "app/applicationruns.h"
#include "objmgr/activities.h"
#include "objmgr/libraryfiles.h"
#include "program.h"
#include "programlibrary.h"
#include "shr/process.h"
#include "tracing/recording.h"
#include "win/module.h"
#include "win/signals.h"
#include "win/utf8.h"

namespace {

constexpr int failed = 1;

// Joins the arguments to one text. Those with blanks are quoted.
std::u16string command_line(int count, const char* const* arguments) {
    std::string line;
    for (int i = 0; i < count; ++i) {
        std::string_view each = arguments[i];
        bool quoted = each.empty() || each.find(' ') != each.npos;
        line.append(i ? " " : "").append(quoted ? "\"" : "").append(each).append(quoted ? "\"" : "");
    }
    return win::from_utf8(line);
}

// Makes the C library reuse freed memory. By default it maps new memory for each larger block, until the
// first such blocks have been freed.
void keep_freed_memory() {
    constexpr int largest_block = 32 << 20;
    mallopt(M_MMAP_THRESHOLD, largest_block);
    mallopt(M_TRIM_THRESHOLD, 2 * largest_block);
}

// Makes the C library's heap continue in one large page: that takes the system as long as a dozen small
// pages, and the start and the first translations need far more. The page must be untouched until madvise(),
// so `kept` fills the heap up to its beginning, and `room` makes the heap grow over it.
void begin_large_page() {
    constexpr std::uintptr_t large_page = 2 << 20, heads = 64;
    void* const first = std::malloc(large_page / 16);
    const auto start = reinterpret_cast<std::uintptr_t>(first);
    std::free(first);
    const std::uintptr_t page = (start + 2 * heads + large_page - 1) / large_page * large_page;
    const void* const kept = std::malloc(page - start - heads);
    void* const room = std::malloc(large_page + 2 * heads);
    if (kept && room) madvise(reinterpret_cast<void*>(page), large_page, MADV_HUGEPAGE);
    std::free(room);
}

void prepare_process() {
    keep_freed_memory();
    begin_large_page();
    win::outlive_readers();
}

int tell_no_memory() {
    std::fputs("There is not enough memory\n", stderr);
    return failed;
}

int run_program(const char* program, int count, const char* const* arguments, bool is_profiled) try {
    prepare_process();
    const std::optional<app::program_library> library = app::find_program(program);
    if (!library) return failed;
    app::own_heap heap;
    const char16_t* names[] = {library->path.c_str()};
    std::uint32_t status;
    COB_THIS* session =
        FN_RuntimeCreate(nullptr, library->application.c_str(), names, 1, heap, 0, nullptr, &status);
    if (!session) {
        app::tell_fault(program, *library);
        return failed;
    }
    if (is_profiled) tracing::profile_run(session);
    // Desktops group windows by the program's name, so it becomes the application's. If a process runs
    // several, the first one counts.
    static std::once_flag named;
    std::call_once(named, [&library] {
        static const std::string name = win::to_utf8(library->application);
        program_invocation_short_name = const_cast<char*>(name.c_str());
    });
    const std::u16string line = command_line(count, arguments);
    const std::unique_ptr<shr_trace_context, decltype(&shr_trace_context_destroy)> trace(
        trace_of_program(line, library->path), shr_trace_context_destroy);
    session->trace = trace.get();
    return run_as_program(session, line, shr::wanted_show_command());
} catch (const std::bad_alloc&) {
    return tell_no_memory();
}

}  // namespace

int FN_RunProgram(const char* program, int count, const char* const* arguments) {
    return run_program(program, count, arguments, false);
}

int FN_ProfileProgram(const char* program, int count, const char* const* arguments) {
    bool is_told;
    if (tracing::tell_profile(program, &is_told)) return is_told ? 0 : failed;
    return run_program(program, count, arguments, true);
}

int FN_RunOwnProgram(int count, const char* const* arguments) try {
    prepare_process();
    if (!libraries::open(win::module_path(nullptr).c_str(), SHR_LIB_READ)) {
        app::tell("This file holds no program");
        return failed;
    }
    return FN_RunExecutable(nullptr, nullptr, command_line(count, arguments).c_str(),
                            shr::wanted_show_command(), nullptr, 0);
} catch (const std::bad_alloc&) {
    return tell_no_memory();
}
