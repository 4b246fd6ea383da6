/*
 * Opens modal message boxes through ask and checks which answer comes back for what a scripted
 * user does. Because ask returns only when its box is gone, each test queues the user's steps with
 * user.then before the call, and they run while the box is open. What the box leaves behind, such
 * as the owner's state and the clipboard, is checked after ask has returned.
 */
#include <clocale>

#include "form.h"
#include "gui/clipboard.h"
#include "otherlocale.h"

namespace {

using namespace gui;
using namespace tests;

TEST(MessageBoxes, AnswerWhatWasPressed) {
    // Keys are pressed one after another. MB_YESNO has no Cancel, so in "Escape N" the Escape is
    // passed over and N answers. MB_DEFBUTTON3 on two buttons falls back to the first, hence
    // IDYES. On Yes, No, Cancel it starts at Cancel, and Right Right wraps over Yes to No.
    const struct {
        std::uint32_t style;
        const char* keys;
        int answer;
    } cases[]{
        {MB_OK, "Enter", IDOK},
        {MB_OK, "Escape", IDOK},
        {MB_OKCANCEL, "Enter", IDOK},
        {MB_OKCANCEL, "Escape", IDCANCEL},
        {MB_OKCANCEL | MB_DEFBUTTON2, "Space", IDCANCEL},
        {MB_ABORTRETRYIGNORE, "Escape Tab Enter", IDRETRY},
        {MB_ABORTRETRYIGNORE, "Alt+I", IDIGNORE},
        {MB_YESNO, "Escape N", IDNO},
        {MB_YESNO | MB_DEFBUTTON2, "Left Enter", IDYES},
        {MB_YESNO | MB_DEFBUTTON3, "Enter", IDYES},
        {MB_YESNOCANCEL | MB_DEFBUTTON3, "Enter", IDCANCEL},
        {MB_YESNOCANCEL | MB_DEFBUTTON3, "Right Right Enter", IDNO},
        {MB_RETRYCANCEL, "R", IDRETRY},
    };
    user user;
    for (const auto& each : cases) {
        user.then([&] { user.press(each.keys); });
        EXPECT_EQ(ask(nullptr, u"Save?", u"Orders", each.style), each.answer) << each.style << each.keys;
    }
    user.then([&] { user.click(u"No"); });
    EXPECT_EQ(ask(nullptr, u"Save?", u"Orders", MB_YESNO), IDNO);
}

TEST(MessageBoxes, AreAnsweredByTheLettersThatTheyShow) {
    if (!std::filesystem::exists("/usr/share/locale/ru/LC_MESSAGES/gtk30.mo")) GTEST_SKIP();
    // Only a run in which other_locale() holds goes past this line.
    if (!other_locale()) return start_again_with_made("ru_RU");
    std::setlocale(LC_ALL, "");
    user user;
    // Y comes first to show that it no longer answers: if it did, the result would be IDYES.
    user.then([&] {
        user.press("Y");
        user.type(u"н");
    });
    EXPECT_EQ(ask(nullptr, u"Save?", u"Orders", MB_YESNO), IDNO) << "the buttons are Да and Нет";
}

TEST(MessageBoxes, KeepTheUserFromTheOwner) {
    user user;
    const form around;
    const HWND owner = around.window;
    user.then([&] {
        EXPECT_FALSE(IsWindowEnabled(owner));
        EXPECT_TRUE(user.sees(u"Smith & Sons"));
        // The copied text is checked only after the box has gone.
        user.press("Ctrl+C");
        user.close(u"Smith & Sons");
        EXPECT_TRUE(user.sees(u"Smith & Sons")) << "there is no answer to that";
        user.press("Y");
    });
    EXPECT_EQ(ask(owner, u"Smith & Sons", u"Customer", MB_YESNO), IDYES);
    EXPECT_TRUE(IsWindowEnabled(owner));
    EXPECT_EQ(GetActiveWindow(), owner);
    EXPECT_EQ(text_on_clipboard(), u"Customer\r\n\r\nSmith & Sons");
    // The box goes down with its owner. The answer is then IDCANCEL, although MB_OK shows no such
    // button.
    user.then([&] { DestroyWindow(owner); });
    EXPECT_EQ(ask(owner, u"Lost", u"Customer", MB_OK), IDCANCEL);
}

TEST(MessageBoxes, Pictures) {
    user user;
    std::u16string words, pages;
    // 40 times 14 characters make 560 without a line break, while pages has 200 short lines.
    for (int i = 0; i < 40; ++i) words += u"several words ";
    for (int i = 0; i < 200; ++i) pages += u"A line of many.\r\n";
    const struct {
        const char* name;
        const std::u16string text;
        std::uint32_t style;
    } cases[]{
        {"ask-question", u"The order has changed.\r\nDo you want to save it?",
         MB_YESNOCANCEL | MB_ICONQUESTION},
        {"ask-warning", words, MB_OKCANCEL | MB_ICONEXCLAMATION | MB_DEFBUTTON2},
        {"ask-error", pages, MB_ABORTRETRYIGNORE | MB_ICONHAND},
        {"ask-information", u"Done.", MB_ICONASTERISK},
    };
    for (const auto& each : cases) {
        user.then([&] {
            const HWND box = GetActiveWindow();
            expect_picture(user.picture(box), each.name);
            // Ends the box without an answer, so that ask returns and the next case can start.
            DestroyWindow(box);
        });
        ask(nullptr, each.text, u"Orders", each.style);
    }
}

}  // namespace
