// Programs with windows that run at once in one process, each on a thread of its own.
#include <thread>

#include "gui/user.h"
#include "run.h"

namespace {

// Opens the menu of a window, chooses its first item, and drags its toolbar away from the upper edge.
void use(const draw::rectangle& window) {
    gui::memory_screen& screen = *gui::memory_screen::get();
    const auto press = [&](draw::point place) {
        screen.move(window.corner() + place);
        screen.press(1);
    };
    for (const draw::point place : {draw::point{15, 10}, draw::point{30, 32}}) {
        press(place);
        screen.release(1);
    }
    press({5, 33});
    for (int step = 1; step <= 4; ++step)
        screen.move(window.corner() + draw::point{5 + 30 * step, 33 + 30 * step});
    screen.release(1);
}

}  // namespace

TEST(ProgramThreads, PaintWhileTheyWait) {
    const script_program program("windows/paintwaits");
    ASSERT_TRUE(program);
    const tests::user opens_the_screen;
    for (const char* const way : {"event", "formula"})
        EXPECT_EQ(FN_RunProgram(program.library().c_str(), 1, &way), 7) << way;
}

TEST(ProgramThreads, UseMenusAndToolbarsAtOnce) {
    const script_program program("windows/twins");
    ASSERT_TRUE(program);
    { const tests::user opens_the_screen; }
    const std::string library = program.library();
    std::vector<std::jthread> threads;
    for (int i = 0; i < 2; ++i)
        threads.emplace_back([&] { EXPECT_EQ(FN_RunProgram(library.c_str(), 0, nullptr), 50); });
    constexpr int gestures = 100;
    for (int i = 0; i < gestures; ++i, std::this_thread::sleep_for(std::chrono::milliseconds(2)))
        for (const auto& each : gui::memory_screen::get()->windows())
            if (each.title.starts_with(u"Tools")) use(each.place);
}
