// Add(int, int) of a .NET class: called from a script with the loop around it, through the bridge alone, and
// in C# with GetMethod and Invoke. Each with Mono and with an installed .NET.
#include <benchmark/benchmark.h>

#include "../tests/scripts/script.h"
#include "dotnet/dotnet.h"
#include "win/module.h"
#include "win/utf8.h"

namespace {

// The script's loop has to make as many calls as this says, since its time is divided by this
// number.
constexpr int calls = 1000;
const std::u16string sample_file = win::runtime_folder() + u"/dotnetsample.dll";

using loader = dotnet::loaded (*)();
dotnet::loaded with_mono() { return dotnet::load_with_mono(sample_file); }
dotnet::loaded with_net() { return dotnet::load_with_net(sample_file); }

// The loader is a template argument, so comparing it with with_mono selects the word that replaces
// @LOAD@ in the common source.
template <loader load>
void from_script(benchmark::State& state) {
    const script_program program(
        source_folder("/bench/dotnet.sru"),
        {{"@LOAD@", load == with_mono ? "loadwithdotnetframework" : "loadwithdotnetcore"},
         {"@FILE@", win::to_utf8(sample_file)}});
    script_run run(program);
    // Counts a thousand iterations per round, so the reported time is that of a single Add, as in
    // the other two benchmarks.
    while (state.KeepRunningBatch(calls))
        if (run.call("thousand_calls") != "long 1000") state.SkipWithError("wrong sum");
}

template <loader load>
void through_the_bridge(benchmark::State& state) {
    const dotnet::loaded library = load();
    dotnet::place add{dotnet::member::method, u"Add"};
    // The sample is known by a reference, which has to be given back to the same home after the
    // loop.
    const dotnet::reference sample = library.home->make(library.assembly, u"Sample", {}).result.bits;
    while (state.KeepRunningBatch(calls))
        for (std::int64_t i = 0; i < calls; ++i) {
            dotnet::cell numbers[] = {{i, dotnet::kind::int32}, {1, dotnet::kind::int32}};
            // Every call has its own expected sum, such as 41 + 1 = 42, so a stale result would be
            // noticed.
            if (library.home->call(sample, add, numbers).result.bits != i + 1)
                state.SkipWithError("wrong sum");
        }
    library.home->release(sample);
}

template <loader load>
void by_reflection(benchmark::State& state) {
    const dotnet::loaded library = load();
    dotnet::place add{dotnet::member::method, u"AddByReflection"};
    const dotnet::reference sample = library.home->make(library.assembly, u"Sample", {}).result.bits;
    while (state.KeepRunningBatch(calls)) {
        // The bridge is crossed once for the whole batch: the count goes in, and the same number
        // must come back. Its cost is spread over a thousand calls.
        dotnet::cell count[] = {{calls, dotnet::kind::int32}};
        if (library.home->call(sample, add, count).result.bits != calls) state.SkipWithError("wrong sum");
    }
    library.home->release(sample);
}

BENCHMARK(from_script<with_mono>);
BENCHMARK(through_the_bridge<with_mono>);
BENCHMARK(by_reflection<with_mono>);
BENCHMARK(from_script<with_net>);
BENCHMARK(through_the_bridge<with_net>);
BENCHMARK(by_reflection<with_net>);

}  // namespace

BENCHMARK_MAIN();
