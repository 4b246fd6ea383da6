// What people copy from a Gridlet comes back, whatever its formats hide, and what these show can be written.
#include "gui/clipboard.h"
#include "gui/controls/dates/datefields.h"
#include "gui/user.h"
#include "otherlocale.h"
#include "run.h"
#include "shr/textview.h"

TEST(Copying, KeepsWhatFormatsHide) {
    if (!other_locale()) return start_again("de_DE.UTF-8");
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Bills"), rows = GetDlgItem(window, 1000),
                   log = GetDlgItem(window, 1001);
        const auto press = [&](const char16_t* button) {
            user.click(button);
            return tests::text_of(log);
        };
        const std::u16string row =
            u"\"born\":\"1949-03-05\",\"share\":0.1234,\"paid\":\"2026-03-05\",\"sent\":\"2026-02-01\","
            u"\"amount\":1234.50}";
        user.click(u"Mark");
        SetFocus(rows);
        user.press("Ctrl+C");
        const std::u16string shown = gui::text_on_clipboard();
        EXPECT_EQ(shown, u"1\t05.03.49\t12,3%\t5. März 2026\tSo 01/02/2026\t1234,50 €\r\n");
        EXPECT_EQ(press(u"Import"), u"1");
        EXPECT_TRUE(press(u"Show").ends_with(u",{\"id\":1," + row + u"]"))
            << testing::PrintToString(tests::text_of(log));

        // Other programs have the text alone; it is read as it is shown.
        gui::put_text_on_clipboard(u"7\t05.03.26\t12,5%\t5. März 2026\tSo 01/02/2026\t1 234,50 €\r\n");
        EXPECT_EQ(press(u"Import"), u"1");
        EXPECT_TRUE(
            press(u"Show").ends_with(u",{\"id\":7,\"born\":\"2026-03-05\",\"share\":0.1250,\"paid\":\"2026-"
                                     u"03-05\",\"sent\":\"2026-02-01\","
                                     u"\"amount\":1234.50}]"))
            << testing::PrintToString(tests::text_of(log));

        // Items go by key, too: cut in the first row, put into the second.
        user.click(u"Mark");
        SetFocus(rows);
        user.press("Ctrl+Home Home");
        for (int column = 0; column < 5; ++column) user.press("Right Ctrl+X Down Ctrl+V Enter Up Up");
        user.wait();
        EXPECT_TRUE(
            press(u"Show").starts_with(u"[{\"id\":1,\"born\":null,\"share\":null,\"paid\":null,\"sent\":null,"
                                       u"\"amount\":null},{\"id\":2," +
                                       row))
            << testing::PrintToString(tests::text_of(log));

        // A date comes with its day of the week from other programs. Without a year it is this one's.
        gui::put_text_on_clipboard(u"Di 29/12/2026");
        SetFocus(rows);
        user.press("Ctrl+Home End Left Ctrl+V Enter");
        EXPECT_NE(press(u"Show").find(u"\"sent\":\"2026-12-29\""), std::u16string::npos);
        SetFocus(rows);
        user.press("Ctrl+Home End Left");
        user.type(u"30/12");
        user.press("Enter");
        const std::u16string today = u"\"sent\":\"" + shr::digits(gui::this_year()) + u"-12-30\"";
        EXPECT_NE(press(u"Show").find(today), std::u16string::npos);
        SetFocus(rows);
        user.press("Ctrl+Home End Left Ctrl+X");

        // Nobody need leave out what the format adds.
        SetFocus(rows);
        user.press("Ctrl+Home End");
        user.type(u"1 234,50 €");
        user.press("Enter");
        EXPECT_TRUE(
            press(u"Show").starts_with(u"[{\"id\":1,\"born\":null,\"share\":null,\"paid\":null,\"sent\":null,"
                                       u"\"amount\":1234.50}"))
            << testing::PrintToString(tests::text_of(log));
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/copying"), 0);
}
