// 10,000 strokes: how long they take to paint, beside cairo alone with the same paths, and how many moves of
// a pen are drawn in a second while they are in the control.
#include <benchmark/benchmark.h>
#include <cairo.h>

#include <random>

#include "gui/controls/ink/inkpicture.h"
#include "gui/gui.h"
#include "gui/screen/memory.h"
#include "ink/paint.h"

namespace {

// Times painting 10,000 made-up strokes with ink::paint, drawing the same points with cairo, and
// moving a pen over a control that holds them. handwriting() has a fixed seed, so all three work
// on the same strokes. The pen benchmark feeds a screen in memory and empties the message queue
// after each move.
constexpr int width = 800, height = 600;

std::vector<ink::stroke> handwriting() {
    std::mt19937 random(7);
    const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
    std::vector<ink::stroke> all;
    for (int i = 0; i < 10000; ++i) {
        std::vector<ink::point> points{{below(width * 26), below(height * 26)}};
        // A step goes -40 to 49 across and -45 to 44 down, so strokes drift to the right as
        // writing does.
        for (int step = 0; step < 30; ++step)
            points.push_back({points.back().x + below(90) - 40, points.back().y + below(90) - 45});
        all.emplace_back(std::move(points), ink::pen());
    }
    return all;
}

void paint(benchmark::State& state) {
    const std::vector<ink::stroke> all = handwriting();
    draw::picture sheet({width, height}, draw::white);
    for (auto _ : state) {
        // Made anew in each pass, so that its setting up and finishing count as well.
        draw::painter on(sheet);
        ink::paint(on, all);
    }
}

void cairo_alone(benchmark::State& state) {
    const std::vector<ink::stroke> all = handwriting();
    cairo_surface_t* const sheet = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
    cairo_t* const on = cairo_create(sheet);
    cairo_set_line_cap(on, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(on, CAIRO_LINE_JOIN_ROUND);
    cairo_set_line_width(on, 53 / ink::per_pixel);
    for (auto _ : state)
        for (const ink::stroke& each : all) {
            // After a stroke cairo has no current point, so the first cairo_line_to only moves
            // there and the strokes stay separate.
            for (const ink::point& at : each.points())
                cairo_line_to(on, at.x / ink::per_pixel, at.y / ink::per_pixel);
            cairo_stroke(on);
        }
    cairo_destroy(on);
    cairo_surface_destroy(sheet);
}

void take_messages() {
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);) DispatchMessageW(&message);
}

// Each move is painted before the next one comes.
void pen_moves(benchmark::State& state) {
    // Must come before the first window is made.
    setenv("OV_SCREEN", "memory", 1);
    const HWND form = CreateWindowExW(0, u"inkpicture", u"", WS_POPUP | WS_VISIBLE, 0, 0, width, height,
                                      nullptr, nullptr, nullptr, nullptr);
    gui::ink_picture::show(form, handwriting());
    // Paints the 10,000 strokes once before the clock starts.
    take_messages();
    gui::memory_screen& screen = *gui::memory_screen::get();
    screen.move_pen({10, 300, 16000});
    // The pen stays down for the whole loop, so the moves add to one stroke.
    screen.press(1);
    double x = 10;
    for (auto _ : state) {
        // Goes in steps of 3 up to 781, the first value above 780, and then starts again at 10.
        x = x > width - 20 ? 10 : x + 3;
        screen.move_pen({x, 300 + 40 * std::sin(x / 20), 16000});
        take_messages();
    }
    screen.release(1);
    take_messages();
    DestroyWindow(form);
    state.SetItemsProcessed(static_cast<std::int64_t>(state.iterations()));
}

}  // namespace

BENCHMARK(paint)->Unit(benchmark::kMillisecond);
BENCHMARK(cairo_alone)->Unit(benchmark::kMillisecond);
// A fixed number of moves makes the stroke equally long in each run.
BENCHMARK(pen_moves)->Iterations(500);

BENCHMARK_MAIN();
