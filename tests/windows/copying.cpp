// Items of a Gridlet can be copied whatever their formats hide, and typed as the formats show them.
#include "gui/clipboard.h"
#include "gui/controls/dates/datefields.h"
#include "gui/user.h"
#include "ink/files.h"
#include "otherlocale.h"
#include "run.h"
#include "shr/textview.h"
#include "win/utf8.h"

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

        // Other programs copy only a text, which is read as the formats show it.
        gui::put_text_on_clipboard(u"7\t05.03.26\t12,5%\t5. März 2026\tSo 01/02/2026\t1 234,50 €\r\n");
        EXPECT_EQ(press(u"Import"), u"1");
        EXPECT_TRUE(
            press(u"Show").ends_with(u",{\"id\":7,\"born\":\"2026-03-05\",\"share\":0.1250,\"paid\":\"2026-"
                                     u"03-05\",\"sent\":\"2026-02-01\","
                                     u"\"amount\":1234.50}]"))
            << testing::PrintToString(tests::text_of(log));

        // The user cuts each item of the first row, and pastes it into the second one.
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

        // Dates from other programs may have their day of the week. A date without a year gets this year.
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

        // Users may also type what the format adds, such as the spaces and the currency.
        SetFocus(rows);
        user.press("Ctrl+Home End");
        user.type(u"1 234,50 €");
        user.press("Enter");
        EXPECT_TRUE(
            press(u"Show").starts_with(u"[{\"id\":1,\"born\":null,\"share\":null,\"paid\":null,\"sent\":null,"
                                       u"\"amount\":1234.50}"))
            << testing::PrintToString(tests::text_of(log));
        // Users may also erase the percent sign: the number still counts as hundredths.
        SetFocus(rows);
        user.press("Ctrl+Home Home Right Right");
        user.type(u"12,55");
        user.press("Enter Up F2 End Backspace Enter");
        EXPECT_NE(press(u"Show").find(u"\"share\":0.1255"), std::u16string::npos)
            << testing::PrintToString(tests::text_of(log));
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/copying"), 0);
}

// Items of every kind are cut, copied and pasted, both as a whole and in their editor.
TEST(Copying, GivesBackEachKindOfItem) {
    const std::vector<ink::stroke> drawn{{{{100, 100}, {900, 700}}, {}}};
    constexpr const char* columns[] = {"name",  "lines", "code", "price",  "amount", "sum",   "born",
                                       "due",   "began", "seen", "remark", "signed", "state", "level",
                                       "owner", "paid",  "sent", "closed", "place",  "phone"};
    constexpr const char* same[] = {"Ctrl+X Ctrl+V",
                                    "Ctrl+X Shift+Insert",
                                    "Ctrl+X Ctrl+Z",
                                    "Ctrl+C Ctrl+V",
                                    "Ctrl+C Ctrl+V Ctrl+Z",
                                    "Delete Ctrl+Z",
                                    "Ctrl+X Ctrl+V Ctrl+Z Ctrl+V"};
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Kinds"), items = GetDlgItem(window, 1000);
        const auto after = [&](std::size_t column, std::string_view keys) {
            user.click(u"Begin");
            SetFocus(items);
            user.press("Ctrl+Home Home");
            for (std::size_t i = 0; i <= column; ++i) user.press("Right");
            user.press(keys);
            user.wait();
            user.click(u"Show");
            return win::to_utf8(tests::text_of(GetDlgItem(window, 1001)));
        };
        const auto item = [&](const std::string& shown, std::size_t column, std::size_t row) {
            const std::string name = std::string("\"") + columns[column] + "\":";
            std::size_t at = shown.find(name);
            if (row == 2) at = shown.find(name, at + 1);
            const std::size_t next = column + 1 < std::size(columns)
                                         ? shown.find(std::string(",\"") + columns[column + 1], at)
                                         : shown.find('}', at);
            return shown.substr(at, next - at);
        };
        for (std::size_t column = 0; column < std::size(columns); ++column) {
            const std::string untouched = after(column, "");
            const std::string first = item(untouched, column, 1), second = item(untouched, column, 2);
            EXPECT_NE(first, second);
            EXPECT_NE(item(after(column, "Ctrl+X"), column, 1), first);
            for (const char* keys : same) EXPECT_EQ(item(after(column, keys), column, 1), first) << keys;
            for (const char* keys : {"Ctrl+C Down Ctrl+V", "Ctrl+X Down F2 Ctrl+V"})
                EXPECT_EQ(item(after(column, keys), column, 2), first) << keys;
            EXPECT_EQ(item(after(column, "Ctrl+X Down Ctrl+V Ctrl+Z"), column, 2), second);
        }
        constexpr const char16_t* too_long = u"This text has one letter more than it may";
        // The text comes from another program, or from a column of another kind.
        struct {
            std::size_t column;
            const char16_t* copied;
            const char *keys, *stored;
        } constexpr pasted[] = {{12, u"done\r\n", "Ctrl+V", "d"},
                                {12, u"Do", "F4 Shift+Insert", "d"},
                                {12, u"paid", "Ctrl+V", "State has nothing that begins with paid{"},
                                {12, u"paid", "Ctrl+V Escape", "o"},
                                {12, u"paid", "Ctrl+V F4 Down Down Enter", "d"},
                                {14, u"Ada", "Ctrl+V Enter", "17"},
                                {14, u"Eve", "Ctrl+V Enter", "Owner has nothing that begins with Eve{"},
                                {14, u"", "Home Ctrl+C End Left Left Left Left Left Ctrl+V Enter",
                                 "Owner has nothing that begins with 1{"},
                                {15, u"no", "Ctrl+V", "n"},
                                {15, u"never", "Ctrl+V", "Paid has nothing that begins with never{"},
                                {16, u"0", "Ctrl+V", "0"},
                                {18, u"out", "Ctrl+V", "o"},
                                {19, u"", "F2 Ctrl+C End Ctrl+V", "1234567812345678"},
                                {19, u"", "F2 End Backspace", "1234567"},
                                {0, too_long, "Ctrl+V", "Name takes up to 40 characters{"},
                                {0, too_long, "F2 End Ctrl+V", "Name takes up to 40 characters{"},
                                {0, u"Dear", "Ctrl+V A D A", "Dearada"},
                                {0, u"Dear", "Ctrl+V Enter Ctrl+Z Up", "Dear"}};
        for (const auto& each : pasted) {
            gui::put_text_on_clipboard(each.copied);
            const std::string shown = after(each.column, each.keys);
            const std::string its_item = item(shown, each.column, 1);
            const std::string now = shown.starts_with('{') ? its_item.substr(its_item.find(':') + 1)
                                                           : shown.substr(0, shown.find('{') + 1);
            EXPECT_EQ(now, now.starts_with('"') ? '"' + std::string(each.stored) + '"' : each.stored)
                << each.keys;
        }
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/pasting", {{"@INK@", ink::save(drawn, ink::format::xml_base64)}}), 0);
}
