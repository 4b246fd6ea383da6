// A rich text of 500 pages, as users work with it. The control has a status bar with page numbers, so each
// change lays out the pages.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "gui/gui.h"
#include "richtext.h"

namespace {

using namespace rich_text;

// Set while the globals are initialized, which is before main and so before the first window is
// created.
const int memory_screen = setenv("OV_SCREEN", "memory", 1);

// Makes 400000 words. Word 0 and every seventh after it is the longer one, so the lines do not all
// break alike; each 80th word ends a paragraph.
std::u16string long_text() {
    constexpr int paragraphs = 5000, words = 80;
    std::u16string text;
    for (int number = 0; number < paragraphs * words; ++number) {
        text += number % 7 ? u"words " : u"longer ";
        if (number % words == words - 1) text += u"\r\n";
    }
    return text;
}

// Returns as soon as the queue is empty, where a GetMessage loop would wait.
void run_messages() {
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE); DispatchMessageW(&message)) {
    }
}

struct open_text {
    open_text() {
        control = CreateWindowExW(0, control_kind, u"", WS_POPUP | WS_VISIBLE, 0, 0, 800, 600, nullptr,
                                  nullptr, nullptr, nullptr);
        std::int32_t shows = 1;
        // Switched on before the text is set, so the first layout already has the status bar.
        RTC_Attr_StatusBar(control, &shows, mode::write);
        SetWindowTextW(control, text.c_str());
        SetFocus(control);
        run_messages();
    }
    ~open_text() { DestroyWindow(control); }

    // Initialized before the constructor body, which hands it to the control.
    const std::u16string text = long_text();
    HWND control;
};

void type_at_the_front(benchmark::State& state) {
    const open_text open;
    for (auto _ : state) {
        // The text grows by one character each round.
        SendMessageW(open.control, WM_CHAR, u'x', 0);
        run_messages();  // paints the text
    }
    state.counters["pages"] = RTC_PageCount(open.control);
}
BENCHMARK(type_at_the_front);

void turn_pages(benchmark::State& state) {
    const open_text open;
    for (auto _ : state) {
        // When there is no next page, the message is sent instead, so the loop can go on for as
        // many rounds as it is given.
        if (!RTC_ScrollNextPage(open.control)) SendMessageW(open.control, message::scroll_to_down, 0, 0);
        run_messages();
    }
}
BENCHMARK(turn_pages);

void replace_all(benchmark::State& state) {
    const open_text open;
    // No messages are run here, so painting that waits in the queue is not timed.
    for (auto _ : state) SetWindowTextW(open.control, open.text.c_str());
}
BENCHMARK(replace_all)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
