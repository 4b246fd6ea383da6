// Messages to the user, and programs that end in the middle of something.
#include "gui/user.h"
#include "run.h"
#include "win/utf8.h"

namespace {

struct told {
    int code;
    std::string output, errors;
};

// Runs tests/data/windows/ending. Returns its exit code, and what it has printed.
told run_and_listen() {
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    const int code = tests::run("windows/ending");
    return {code, testing::internal::GetCapturedStdout(), testing::internal::GetCapturedStderr()};
}

}  // namespace

TEST(Endings, MessageBoxesAreDialogs) {
    tests::user user;
    user.then([&] {
        user.then([&] {
            EXPECT_TRUE(user.sees(u"2.5"));
            user.then([&] { user.press("Escape"); });
            user.press("Enter");
        });
        user.click(u"Ask");
        EXPECT_TRUE(user.sees(u"22"));
        user.then([&] { user.click(u"Halt"); });
        user.click(u"Wait");
    });
    const told after = run_and_listen();
    EXPECT_EQ(after.code, 0);
    EXPECT_EQ(after.output + after.errors, "");
}

TEST(Endings, LeaveNoWindow) {
    tests::user user;
    const struct {
        const char16_t* button;
        int code;
    } cases[]{{u"Halt", 0}, {u"Halt close", 5}, {u"Fail", 1}, {u"Restart", 0}};
    for (const auto& each : cases) {
        const std::u16string button = each.button;
        std::u16string number;
        SCOPED_TRACE(testing::PrintToString(button));
        user.then([&] {
            number = tests::text_of(GetActiveWindow());
            user.then([&] {
                if (button == u"Halt close") user.then([&] { user.press("Y"); });
                if (button == u"Fail")
                    user.then([&] {
                        EXPECT_FALSE(IsWindowEnabled(user.find(u"Inner")));
                        user.then([&] { user.press("N"); });
                        user.press("Enter");
                    });
                if (button == u"Restart")
                    user.then([&] {
                        EXPECT_TRUE(user.sees(u"Ask")) << "opened anew";
                        EXPECT_EQ(tests::text_of(GetActiveWindow()), number);
                        EXPECT_FALSE(user.sees(u"Fail"));
                        user.then([&] { user.click(u"Halt"); });
                        user.click(u"Wait");
                    });
                user.click(each.button);
            });
            user.click(u"Wait");
        });
        const told after = run_and_listen();
        EXPECT_EQ(after.code, each.code);
        EXPECT_EQ(after.output, "");
        EXPECT_EQ(after.errors.find("Application terminated") != std::string::npos, button == u"Fail")
            << after.errors;
        for (const auto& shown : gui::memory_screen::get()->windows())
            ADD_FAILURE() << "is still open: " << testing::PrintToString(shown.title);
    }
}

TEST(Endings, OfWindowsThatWaitForEachOther) {
    constexpr int deepest = 50;
    tests::user user;
    int depth = 0;
    HWND desk = nullptr;
    std::function<void()> go_on = [&] {
        const std::u16string button = u"Go " + win::from_utf8(std::to_string(++depth));
        EXPECT_FALSE(IsWindowEnabled(desk));
        if (depth < deepest) user.then(go_on);
        user.click(std::u16string_view(button));
    };
    user.then([&] {
        desk = user.find(u"Desk");
        user.then(go_on);
        user.click(u"Begin");
        EXPECT_TRUE(IsWindowEnabled(desk));
        EXPECT_TRUE(user.sees(u"Answer 1"));
        user.close(desk);
    });
    EXPECT_EQ(tests::run("windows/nested"), 0);
    EXPECT_EQ(depth, deepest);
}

// The window has already answered when its script fails, and the error opens another window.
TEST(Endings, AnOpenerGoesOnAfterWindowsOfAnError) { EXPECT_EQ(tests::run("windows/answered"), 5); }

TEST(Endings, WindowsAnswerWithTheirOwnTexts) { EXPECT_EQ(tests::run("windows/town"), 0); }

TEST(Endings, WindowsMayCloseTheirOpener) {
    for (const char* type : {"windowchild", "windowpopup", "windowresponse"})
        EXPECT_EQ(tests::run("windows/openers", {{"@TYPE@", type}}), 2) << type;
}

// A timer fails while a script waits. The user is told at once, even over the message of another error.
TEST(Endings, WaitingScriptsSurviveTheErrorsOfOthers) {
    tests::user user;
    user.then([&] {
        const HWND form = user.find(u"Form");
        const auto answer_after = [&](const char* key) {
            user.then([&, key] {
                user.wait_for([&] { return user.sees(u"Fired"); });
                user.press(key);
            });
        };
        answer_after("Y");
        user.click(u"Save");
        EXPECT_TRUE(user.sees(u"error 2 saved"));
        SetWindowTextW(form, u"Form");
        answer_after("Enter");
        user.click(u"Fail");
        user.click(u"Show");
        EXPECT_TRUE(user.sees(u"error error 2 1 "));
        user.close(form);
    });
    EXPECT_EQ(tests::run("windows/interrupted"), 11);
}

TEST(Endings, AQuestionThatClosesItselfHasNoAnswer) {
    const std::pair<const char16_t*, int> cases[]{{u"Yes or no", 9}, {u"Or cancel", 13}};
    for (const auto& [button, code] : cases) {
        tests::user user;
        user.then([&, button = button] { user.click(button); });
        EXPECT_EQ(tests::run("windows/interrupted"), code);
    }
}

// Some errors wait in windows until the user has read them, and the others are printed.
TEST(Endings, ProgramsGoOnWhileTheirErrorsAreNotRead) {
    tests::user user;
    testing::internal::CaptureStderr();
    EXPECT_EQ(tests::run("windows/crowded"), 0);
    const std::string errors = testing::internal::GetCapturedStderr();
    int told = 0;
    for (std::size_t at = 0; (at = errors.find("Divide by zero", at)) != errors.npos; ++at) ++told;
    EXPECT_EQ(told, 4) << errors;
}
