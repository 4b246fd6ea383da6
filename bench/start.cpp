// What a program pays before its first statement: the process, a session, the system classes. An empty
// program may take at most half as long as Python.
#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sys/wait.h>

#include <cstring>

#include "../tests/runtime/testsession.h"
#include "objmgr/loader.h"

// Times the start of a session within this process, and of whole child processes. The executable
// plays both parts: with --once or --nothing it does that one thing and ends, otherwise it runs
// the benchmarks, two of which start it again through /proc/self/exe. Comparing these two shows
// what the session adds to a bare process.
extern char** environ;

namespace {

class started_session {
  public:
    started_session() {
        session_->development_env = 0;
        if (!ob_open_typedef_group(session_, runtime_library_name, typedef_entry_name, 0)) std::abort();
    }

  private:
    test_session session_;
};

// The arguments begin with the program's own name and must end with a null pointer, as
// posix_spawnp expects. A child that ends with another status than 0 stops the run.
void spawn(benchmark::State& state, const char* program, std::vector<const char*> arguments) {
    for (auto _ : state) {
        pid_t child;
        int status;
        if (posix_spawnp(&child, program, nullptr, nullptr, const_cast<char**>(arguments.data()), environ) ||
            waitpid(child, &status, 0) < 0 || status != 0)
            std::abort();
    }
}

void first_session(benchmark::State& state) {
    for (auto _ : state) started_session session;
}
void another_session(benchmark::State& state) {
    // This session stays open through the loop, so the measured ones start beside an existing one.
    started_session first;
    for (auto _ : state) started_session session;
}
void process(benchmark::State& state) { spawn(state, "/proc/self/exe", {"start", "--once", nullptr}); }
void process_without_session(benchmark::State& state) {
    spawn(state, "/proc/self/exe", {"start", "--nothing", nullptr});
}
void python(benchmark::State& state) { spawn(state, "python3", {"python3", "-c", "pass", nullptr}); }

BENCHMARK(first_session)->Unit(benchmark::kMillisecond);
BENCHMARK(another_session)->Unit(benchmark::kMillisecond);
BENCHMARK(process)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(process_without_session)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(python)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

int main(int count, char** arguments) {
    // Both words are handled before the benchmark library starts, or a child would run the
    // benchmarks and start children itself.
    if (count == 2 && std::strcmp(arguments[1], "--nothing") == 0) return 0;
    if (count == 2 && std::strcmp(arguments[1], "--once") == 0) {
        started_session session;
        return 0;
    }
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
