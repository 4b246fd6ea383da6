#include "gui/dialogs.h"
#include "gui/notes.h"
#include "gui/tips.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "draw/draw.h"
#include "form.h"
#include "gui/accessible.h"
#include "user.h"
#include "win/path.h"
#include "win/utf8.h"

namespace {

using namespace gui;
using namespace tests;
namespace fs = std::filesystem;

// The user's home has a few files, all with the same date.
class FileDialogs : public testing::Test {
  protected:
    const fs::path home = fs::path("/tmp") / ("ann" + std::to_string(10'000'000 + getpid()));
    const std::string home_before = std::getenv("HOME") ? std::getenv("HOME") : "";
    tests::form owner;
    tests::user user;

    void SetUp() override {
        fs::remove_all(home);
        fs::create_directories(home / "Documents/Letters");
        fs::create_directories(home / "Downloads");
        fs::create_directories(home / ".config");
        std::ofstream(home / ".config/user-dirs.dirs") << "XDG_DOCUMENTS_DIR=\"$HOME/Documents\"\n"
                                                          "XDG_DOWNLOAD_DIR=\"$HOME/Downloads\"\n";
        for (const char* const name : {"apple.txt", "Pear.TXT", "plum.png", "two\nlines.txt", ".hidden.txt",
                                       "back\\slash.txt", "no \xFF utf-8.txt"})
            std::ofstream(home / "Documents" / name) << std::string(1500, 'x');
        for (const auto& each : fs::recursive_directory_iterator(home)) {
            const timespec times[]{{1'000'000'000, 0}, {1'000'000'000, 0}};
            utimensat(AT_FDCWD, each.path().c_str(), times, 0);
        }
        setenv("HOME", home.c_str(), 1);
        setenv("TZ", "UTC", 1);
        unsetenv("XDG_CONFIG_HOME");
    }
    void TearDown() override {
        setenv("HOME", home_before.c_str(), 1);
        fs::remove_all(home);
    }

    // Returns the names of the chosen files, relative to the home, or "-" when the user has cancelled.
    std::string ask(file_question question) {
        if (question.folder.empty()) question.folder = u"~/Documents";
        if (question.title.empty()) question.title = u"Pick one";
        const auto found = choose_files(owner.window, question);
        if (!found) return "-";
        std::string names;
        for (const std::u16string& each : *found)
            names +=
                (names.empty() ? "" : "|") + fs::path(win::to_utf8(each)).lexically_relative(home).string();
        return names;
    }
    std::string ask_by(std::string_view keys, const file_question& question = {}) {
        user.then([this, keys] {
            user.press(keys);
            if (!user.sees(u"Cancel")) return;
            ADD_FAILURE() << keys << " does not end the dialog";
            if (const char* const folder = std::getenv("OV_SHOW"))
                user.save_picture(folder + ("/" + std::string(keys)) + ".png");
            user.press("Escape");
        });
        return ask(question);
    }
};

TEST_F(FileDialogs, ByKeysAlone) {
    EXPECT_EQ(ask_by("Escape"), "-");
    EXPECT_EQ(ask_by("Down Down Enter"), "Documents/apple.txt") << "behind the folder";
    EXPECT_EQ(ask_by("Down T W Enter"), "Documents/two\nlines.txt");
    EXPECT_EQ(ask_by("Down Enter Backspace Backspace D O W Enter Escape"), "-");
    EXPECT_EQ(ask_by("Down End Shift+Up Enter", {.several = true}),
              "Documents/plum.png|Documents/two\nlines.txt");
    EXPECT_EQ(ask_by("Down Down Alt+S", {.what = file_question::kind::folder}), "Documents/Letters");
    EXPECT_EQ(ask_by("Enter", {.what = file_question::kind::folder}), "Documents");
    EXPECT_EQ(ask_by("N E W Alt+Up Enter", {.what = file_question::kind::save}), "new");
    EXPECT_TRUE(IsWindowEnabled(owner.window));
    EXPECT_EQ(GetActiveWindow(), owner.window);
}

TEST_F(FileDialogs, TypedPaths) {
    const auto type = [&](std::u16string text, file_question question = {}) {
        user.then([this, text] {
            user.type(text);
            user.press("Enter");
            if (!user.sees(u"Cancel")) return;
            user.press("Escape");
        });
        return ask(std::move(question));
    };
    EXPECT_EQ(type(u"apple.txt"), "Documents/apple.txt");
    EXPECT_EQ(type(u"~/Documents/../Documents/plum.png"), "Documents/plum.png");
    EXPECT_EQ(type(u"apple", {.extension = u"txt"}), "Documents/apple.txt");
    EXPECT_EQ(type(u"missing"), "-");
    EXPECT_EQ(type(u"missing", {.must_exist = false}), "Documents/missing");
    EXPECT_EQ(type(u"Letters"), "-") << "goes there";
    EXPECT_EQ(type(u"\"apple.txt\" \"plum.png\"", {.several = true}),
              "Documents/apple.txt|Documents/plum.png");
    const auto save = file_question::kind::save;
    EXPECT_EQ(type(u"new", {.what = save, .extension = u"txt"}), "Documents/new.txt");
    EXPECT_EQ(type(u"new", {.what = save, .extension = u"txt", .filters = {{u"Tables", {u"*.csv"}}}}),
              "Documents/new.csv");
    EXPECT_EQ(type(u"new.old", {.what = save, .extension = u"txt"}), "Documents/new.old");
    EXPECT_EQ(type(u"nowhere/new", {.what = save}), "-");
    EXPECT_EQ(type(u"apple.txt", {.what = save, .ask_before_replacing = false}), "Documents/apple.txt");
}

TEST_F(FileDialogs, AskBeforeTheyReplace) {
    std::ofstream(home / "Documents/R&D.txt") << "x";
    const file_question question{.what = file_question::kind::save, .name = u"R&D.txt"};
    user.then([&] { user.press("Enter"); });
    user.then([&] {
        EXPECT_TRUE(user.sees(u"A file named “R&D.txt” already exists.  Do you want to replace it?"));
        user.press("Enter");  // the default is not to replace the file
    });
    user.then([&] { user.press("Escape"); });
    EXPECT_EQ(ask(question), "-");
    user.then([&] { user.press("Enter"); });
    user.then([&] { user.press("Alt+R"); });
    EXPECT_EQ(ask(question), "Documents/R&D.txt");
    user.then([&] {
        user.type(u"R&B.txt");
        user.press("Enter");
        EXPECT_TRUE(user.sees(u"There is no file “R&B.txt”."));
        user.press("Escape");
    });
    EXPECT_EQ(ask({}), "-");
}

TEST_F(FileDialogs, ByPointer) {
    user.then([&] {
        EXPECT_FALSE(user.sees(u".hidden.txt"));
        user.click(u"Create Folder");
    });
    user.then([&] {
        user.type(u"Bills");
        user.press("Enter");
    });
    user.then([&] {
        user.click(u"Documents");  // the folder above, in the path
        EXPECT_FALSE(user.sees(u"Bills"));
        user.click(u"Select");
    });
    EXPECT_EQ(ask({.what = file_question::kind::folder}), "Documents");
    EXPECT_TRUE(fs::is_directory(home / "Documents/Bills"));
}

TEST_F(FileDialogs, Look) {
    const auto picture = [&](const std::string& name, file_question question) {
        question.folder = u"~/Documents";
        user.then([&] {
            user.press("Down Down");
            expect_picture(user.picture(GetActiveWindow()), name);
            user.press("Escape");
        });
        ask(question);
    };
    picture("dialog-open",
            {.title = u"Open a text", .filters = {{u"All files", {}}, {u"Texts", {u"*.txt"}}}});
    picture("dialog-folder", {.what = file_question::kind::folder, .title = u"Choose a folder"});
}

TEST(ColourDialog, FollowsWhatIsChosen) {
    tests::form owner;
    tests::user user;
    own_colours own;
    own.fill(draw::white);
    user.then([&] {
        expect_picture(user.picture(GetActiveWindow()), "dialog-colour");
        const HWND usual_ones = GetFocus();
        EXPECT_EQ(ask_window(usual_ones).name, u"Usual colors");
        EXPECT_EQ(ask_window(usual_ones, 1).name, u"light red, #FFCCCC");
        user.press("Alt+N");
        user.type(u"#3366CC");
        user.press("Alt+K");
        user.click(u"OK");
    });
    EXPECT_EQ(choose_colour(owner.window, {200, 30, 30}, own), (draw::colour{0x33, 0x66, 0xCC}));
    EXPECT_EQ(own[0], (draw::colour{0x33, 0x66, 0xCC}));
    user.then([&] { user.press("Right Escape"); });
    EXPECT_FALSE(choose_colour(owner.window, draw::black, own));
    user.then([&] {
        user.press("Alt+C Right Right Alt+N");
        user.type(u"#112233");
        user.press("Alt+K");
        user.click(u"OK");
    });
    EXPECT_TRUE(choose_colour(owner.window, draw::black, own));
    EXPECT_EQ(own[2], (draw::colour{0x11, 0x22, 0x33})) << "an own colour was marked, and changed";
}

TEST(PrinterDialog, WritesAFile) {
    tests::form owner;
    tests::user user;
    const std::string file = testing::TempDir() + std::to_string(getpid()) + "dialog.pdf";
    fs::remove(file);
    user.then([&] {
        user.wait_for([&] { return user.sees(u"Save"); });
        expect_picture(user.picture(GetActiveWindow()), "dialog-printer");
        user.then([&] {
            user.type(win::from_utf8(file));
            user.press("Enter");
        });
        user.press("Alt+G");
        user.press("Tab");
        user.type(u"2");
        user.press("Tab");
        user.type(u"3");
        user.press("Alt+S");
        user.type(u"4");
        user.press("Enter");
    });
    const auto found = choose_printer(owner.window, {});
    ASSERT_TRUE(found);
    EXPECT_EQ(win::to_utf8(found->settings.file), file);
    EXPECT_EQ(found->settings.copies, 4);
    EXPECT_EQ(found->first_page, 2);
    EXPECT_EQ(found->last_page, 3);
}

TEST(PrinterDialog, KeepsWhatIsWantedUntilItKnowsThePrinter) {
    tests::form owner;
    tests::user user;
    const auto choose = [&](const printer_choice& now, std::string_view keys) {
        user.then([&] {
            user.press(keys);
            user.wait_for([&] { return user.sees(u"Save"); });
            user.then([&] {
                user.type(u"/tmp/none.pdf");
                user.press("Enter");
            });
            user.press("Enter");
        });
        return choose_printer(owner.window, now).value_or(printer_choice()).settings;
    };
    const printer_choice letter{
        .settings = {.paper = "iso_c5_162x229mm", .both = draw::print_sides::long_edge}};
    EXPECT_EQ(choose(letter, "").paper, "iso_c5_162x229mm");
    EXPECT_EQ(choose(letter, "").both, draw::print_sides::long_edge);
    EXPECT_EQ(choose({}, "Alt+R Down").paper, "iso_a4_210x297mm");
}

// Work that is soon done shows no dialog. Its owner may be destroyed meanwhile.
TEST(Dialogs, LetLongWorkBeCancelled) {
    tests::user user;
    auto owner = std::make_unique<form>();
    long_work work(owner->window, u"Printing");
    EXPECT_TRUE(work.goes_on(u"Page", 1, 40));
    EXPECT_FALSE(user.sees(u"Cancel"));
    std::this_thread::sleep_for(std::chrono::milliseconds(510));
    EXPECT_TRUE(work.goes_on(u"Page", 12, 40));
    EXPECT_TRUE(user.sees(u"Page 12 of 40"));
    EXPECT_FALSE(IsWindowEnabled(owner->window));
    expect_picture(user.picture(user.find(u"Printing")), "long-work");
    user.click(u"Cancel");
    EXPECT_FALSE(work.goes_on(u"Page", 13, 40));
    EXPECT_TRUE(IsWindowEnabled(owner->window));

    long_work other(owner->window, u"Printing");
    std::this_thread::sleep_for(std::chrono::milliseconds(510));
    EXPECT_TRUE(other.goes_on(u"Page", 1, 2));
    owner.reset();
    EXPECT_TRUE(other.goes_on(u"Page", 2, 2));
}

// There are two monitors side by side, each half of the screen.
TEST(Dialogs, AndTipsStayOnTheMonitorOfTheirWindow) {
    tests::user user;
    memory_screen& screen = *memory_screen::get();
    const std::vector<monitor> usual = screen.monitors();
    const draw::rectangle left{0, 0, 640, 960}, right{640, 0, 1280, 960};
    screen.set_monitors({{left, left, true}, {right, right, false}});
    const form owner;
    const HWND window = owner.window;
    MoveWindow(window, 660, 50, 100, 100, true);
    RECT place{};
    user.then([&] {
        GetWindowRect(user.find(u"Question"), &place);
        user.press("Enter");
    });
    ask(window, u"Shall all the orders of this customer be paid by the end of the month?", u"Question",
        MB_OK);
    EXPECT_EQ(place.left, 640);
    user.then([&] {
        GetWindowRect(user.find(u"A file"), &place);
        user.press("Escape");
    });
    EXPECT_FALSE(choose_files(window, {.title = u"A file"}));
    EXPECT_EQ(place.left, 640);
    EXPECT_EQ(place.right, 1280) << "it is no wider than its monitor";

    MoveWindow(window, 530, 50, 100, 100, true);
    constexpr const char16_t* note = u"A note that is much wider than its window";
    show_note(window, note);
    GetWindowRect(user.find(note), &place);
    EXPECT_EQ(place.right, 640);
    end_tip();
    DestroyWindow(window);
    screen.set_monitors(usual);
}

// A dialog ends when its owner is destroyed, and when the program ends.
TEST(Dialogs, EndWithTheirOwner) {
    tests::user user;
    auto owner = std::make_unique<form>();
    user.then([&] { owner.reset(); });
    EXPECT_FALSE(choose_files(owner->window, {.title = u"Open"}));
    owner = std::make_unique<form>();
    user.then([&] {
        EXPECT_EQ(text_of(GetForegroundWindow()), u"Save") << "the title where the program has none";
        PostQuitMessage(3);
    });
    EXPECT_FALSE(choose_files(owner->window, {.what = file_question::kind::save}));
    MSG message;
    EXPECT_TRUE(PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE));
    EXPECT_EQ(message.message, WM_QUIT);
}

}  // namespace
