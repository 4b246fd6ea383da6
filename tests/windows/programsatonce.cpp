// Programs with windows that run at once in one process, each on a thread of its own. The thread sanitizer
// takes the pools of cairo for races, so it does not run them.
#include <thread>

#include "gui/user.h"
#include "run.h"

TEST(ProgramsAtOnce, UseMenusToolbarsAndFiftyWindowsEach) {
    const script_program program("windows/twins");
    ASSERT_TRUE(program);
    const tests::user opens_the_screen;
    const std::string library = program.library();
    std::vector<std::jthread> threads;
    for (int i = 0; i < 2; ++i)
        threads.emplace_back([&] { EXPECT_EQ(FN_RunProgram(library.c_str(), 0, nullptr), 50); });
}
