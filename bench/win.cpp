// The steps in each pass of a message loop, and the time that a message or a wake-up takes between threads.
#include "win/win.h"

#include <benchmark/benchmark.h>

namespace {

// Times single steps of a message loop on one thread, then a round trip between two threads by
// events. The steps on one thread undo what they do within a pass, such as posting one message and
// taking one, so that later passes start from the same state.
void section(benchmark::State& state) {
    CRITICAL_SECTION section;
    InitializeCriticalSection(&section);
    for (auto _ : state) {
        EnterCriticalSection(&section);
        LeaveCriticalSection(&section);
    }
}
BENCHMARK(section);

void idle_peek(benchmark::State& state) {
    MSG message;
    for (auto _ : state) benchmark::DoNotOptimize(PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE));
}
BENCHMARK(idle_peek);

void post_and_take(benchmark::State& state) {
    MSG message;
    for (auto _ : state) {
        PostThreadMessageW(GetCurrentThreadId(), WM_USER, 0, 0);
        PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);
    }
}
BENCHMARK(post_and_take);

void set_and_wait(benchmark::State& state) {
    // The wait must reset the event itself, or the passes after the first would find it still set.
    const HANDLE event = CreateEventW(false, false);
    for (auto _ : state) {
        SetEvent(event);
        WaitForSingleObject(event, INFINITE);
    }
    CloseHandle(event);
}
BENCHMARK(set_and_wait);

void guarded_call(benchmark::State& state) {
    int calls = 0;
    for (auto _ : state) benchmark::DoNotOptimize(win::guard([&] { ++calls; }));
}
BENCHMARK(guarded_call);

void thread_round_trip(benchmark::State& state) {
    struct {
        HANDLE ask = CreateEventW(false, false), answer = CreateEventW(false, false);
        std::atomic<bool> end{false};
    } shared;
    // The thread gets a pointer to `shared`, which lives on this stack, so this function waits for
    // it before returning.
    const HANDLE thread = CreateThread(
        0,
        [](void* argument) -> std::uint32_t {
            auto& both = *static_cast<decltype(shared)*>(argument);
            // `end` is read after the wait, so the last request ends the loop and gets no answer.
            while (WaitForSingleObject(both.ask, INFINITE) == WAIT_OBJECT_0 && !both.end)
                SetEvent(both.answer);
            return 0;
        },
        &shared, nullptr);
    for (auto _ : state) {
        SetEvent(shared.ask);
        WaitForSingleObject(shared.answer, INFINITE);
    }
    // Set before the last request: in the other order the thread could still read false, answer,
    // and wait forever.
    shared.end = true;
    SetEvent(shared.ask);
    WaitForSingleObject(thread, INFINITE);
    for (HANDLE handle : {thread, shared.ask, shared.answer}) CloseHandle(handle);
}
BENCHMARK(thread_round_trip);

}  // namespace
BENCHMARK_MAIN();
