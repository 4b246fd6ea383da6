// A C function with two numbers, called from a script with the loop around it, and by libffi alone.
#include <benchmark/benchmark.h>
#include <ffi.h>

#include "../tests/scripts/script.h"
#include "shr/dynlib.h"

namespace {

constexpr int calls = 1000;

void bare_libffi(benchmark::State& state) {
    void* add = shr_get_proc_address(shr_load_library(u"nativetest.dll"), "add");
    ffi_type* types[] = {&ffi_type_sint32, &ffi_type_sint32};
    ffi_cif interface;
    ffi_prep_cif(&interface, FFI_DEFAULT_ABI, 2, &ffi_type_sint32, types);
    while (state.KeepRunningBatch(calls)) {
        // libffi widens small integer results to a full ffi_arg, so an std::int32_t would be too
        // small to receive one.
        ffi_arg sum = 0;
        for (std::int32_t i = 1; i <= calls; ++i) {
            // The sum is both the first argument and the result, so the loop adds up 1 to 1000.
            void* arguments[] = {&sum, &i};
            ffi_call(&interface, FFI_FN(add), &sum, arguments);
        }
    }
}
BENCHMARK(bare_libffi);

void from_script(benchmark::State& state) {
    script_program program(source_folder("/bench/external.sru"));
    script_run run(program);
    // The script must add up the same numbers as the loop above: 1000 * 1001 / 2 = 500500.
    while (state.KeepRunningBatch(calls))
        if (run.call("thousand_calls") != "long 500500") state.SkipWithError("wrong sum");
}
BENCHMARK(from_script);

}  // namespace

BENCHMARK_MAIN();
