// The example that copies a folder with rsync, and what may happen while a program runs for a window.
#include "gui/controls/ranges.h"
#include "gui/user.h"
#include "run.h"
#include "win/utf8.h"

namespace {

namespace fs = std::filesystem;

class Synchronising : public testing::Test {
  protected:
    // Writes the program that the example runs, beside its sources.
    void put_program(const std::string& script) const {
        const fs::path path = program.library().parent_path() / "synchronising/dbqxsync";
        write_file(path, script);
        fs::permissions(path, fs::perms(0755));
    }
    int run() const { return FN_RunProgram(program.library().c_str(), 0, nullptr); }

    const script_program program{source_folder("/examples/synchronising")};
    const temporary_folder folder;
    tests::user user;
};

TEST_F(Synchronising, BringsAFolderUpToDate) {
    const fs::path from = folder.path() / "from here", to = folder.path() / "to";
    fs::create_directories(from / "inner");
    fs::create_directories(to);
    for (int i = 0; i < 50; ++i) write_file(from / "inner" / std::to_string(i), std::string(20'000, 'x'));
    put_program(read_file(source_folder("/examples/synchronising/dbqxsync")));
    user.then([&] {
        const HWND window = user.find(u"Bring up to date");
        user.press("Enter");  // without folders nothing is copied
        EXPECT_FALSE(user.sees(u"Up to date"));
        user.type(win::from_utf8(from.string()));
        user.press("Tab");
        user.type(win::from_utf8(to.string()));
        user.press("Enter");
        EXPECT_TRUE(user.sees(u"Up to date"));
        user.close(window);
    });
    EXPECT_EQ(run(), 0);
    EXPECT_EQ(read_file(to / "inner/49"), std::string(20'000, 'x'));
}

// The program writes lines without an end, faster than the window can show them. The user must still be able
// to stop it.
TEST_F(Synchronising, EndsWhenTheUserWantsIt) {
    put_program("#!/bin/sh\nexec yes '  1,000  50%  1MB/s'\n");
    static gui::memory_screen& screen = *gui::memory_screen::get();
    static HWND window, bar;
    static void (*ending)();
    constexpr void (*endings[])(){[] { screen.press_key(VK_ESCAPE), screen.release_key(VK_ESCAPE); },
                                  [] { screen.close(window); }, [] { PostQuitMessage(0); }};
    for (const auto each : endings) {
        ending = each;
        user.then([&] {
            window = user.find(u"Bring up to date");
            bar = GetWindow(user.find(u"Start"), GW_HWNDPREV);
            SetTimer(nullptr, 0, 10, [](HWND, std::uint32_t, std::uintptr_t timer, std::uint32_t) {
                if (gui::progress::position(bar) == 0) return;
                KillTimer(nullptr, timer);
                ending();
            });
            user.click(u"Start");
            if (IsWindow(window)) user.close(window);
        });
        EXPECT_EQ(run(), 0);
    }
}

}  // namespace
