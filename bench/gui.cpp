// Windows on the screen in memory: messages, creating and painting.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "draw/painter.h"
#include "gui/gui.h"
#include "win/win.h"

namespace {

// Times sending a message, making and destroying 200 child windows, and painting all or one of
// them. The variable is set during static initialization, before main makes the first window. A
// form registers the window class and makes the top window, and add() puts children on it, all
// handled by field(). Painting waits in the queue until run_messages() dispatches it.
const int memory_screen = setenv("OV_SCREEN", "memory", 1);
constexpr int control_count = 200;

// WM_USER is answered at once, so send_message measures little more than the way to the window and
// back.
LRESULT field(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message == WM_USER) return 1;
    if (message != WM_PAINT) return DefWindowProcW(window, message, first, second);
    const gui::painting painter(window);
    RECT area;
    GetClientRect(window, &area);
    painter->shape(draw::shape_kind::rectangle, {0, 0, area.right, area.bottom}, draw::black, draw::white);
    return 0;
}

// PeekMessageW doesn't wait, so this returns as soon as the queue is empty.
void run_messages() {
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE); DispatchMessageW(&message)) {
    }
}

struct form {
    form() {
        WNDCLASSW description{};
        description.lpfnWndProc = field;
        description.lpszClassName = u"Field";
        RegisterClassW(&description);
        top = CreateWindowExW(0, u"Field", u"form", WS_CAPTION | WS_VISIBLE, 0, 0, 1000, 700, nullptr,
                              nullptr, nullptr, nullptr);
        // Handles what creating the window has queued, so that it doesn't fall into a measurement.
        run_messages();
    }
    ~form() { DestroyWindow(top); }
    // Ten fields to a row: place 57 is in column 7 of row 5, at 665, 150.
    HWND add(int place) const {
        return CreateWindowExW(0, u"Field", u"field", WS_CHILD | WS_VISIBLE, place % 10 * 95, place / 10 * 30,
                               90, 24, top, nullptr, nullptr, nullptr);
    }
    HWND top;
};

void send_message(benchmark::State& state) {
    const form form;
    const HWND window = form.add(0);
    for (auto _ : state) benchmark::DoNotOptimize(SendMessageW(window, WM_USER, 0, 0));
}
BENCHMARK(send_message);

void make_200_controls(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        auto* const made = new form;
        state.ResumeTiming();
        for (int place = 0; place < control_count; ++place) made->add(place);
        state.PauseTiming();
        delete made;
        state.ResumeTiming();
    }
}
BENCHMARK(make_200_controls)->Unit(benchmark::kMicrosecond);

void destroy_200_controls(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        auto* const made = new form;
        for (int place = 0; place < control_count; ++place) made->add(place);
        state.ResumeTiming();
        // Destroying the top window destroys its children with it.
        delete made;
    }
}
BENCHMARK(destroy_200_controls)->Unit(benchmark::kMicrosecond);

void paint(benchmark::State& state, bool all) {
    const form form;
    HWND window = nullptr;
    // Keeps the last field, the one painted when all is false.
    for (int place = 0; place < control_count; ++place) window = form.add(place);
    run_messages();
    for (auto _ : state) {
        // This only marks the area as invalid; the painting itself happens in run_messages().
        InvalidateRect(all ? form.top : window, nullptr, true);
        run_messages();
    }
}
BENCHMARK_CAPTURE(paint, all, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(paint, one_field, false)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
