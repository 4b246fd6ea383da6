// Rich-text controls: with a library that records what it is asked, and as users and scripts use them.
#include <filesystem>

#include "compiler/commands.h"
#include "gui/menuitems.h"
#include "gui/user.h"
#include "postgres.h"
#include "run.h"
#include "win/utf8.h"

namespace {

void show(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/richtext-" + name + ".png");
}

// `connection` is a script that connects to the database.
void use_items(const std::string& connection) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Notes"), result = GetDlgItem(window, 1002);
        show(user, "items");
        user.click(GetDlgItem(window, 1001));
        user.press("Ctrl+Home F2 Ctrl+End");
        user.type(u" and ");
        user.press("F8");
        user.type(u"more");
        show(user, "item");
        user.press("Ctrl+Home Ctrl+End");
        EXPECT_EQ(tests::text_of(result), u"true 20 Tahoma true");
        user.click(u"Save");
        const std::u16string stored = tests::text_of(result);
        EXPECT_EQ(stored.substr(0, 21), u"plain and more|{\\rtf1");

        // The text with its formats is longer than the column takes.
        user.click(GetDlgItem(window, 1001));
        user.press("Ctrl+Home Home Right Right F2 Ctrl+End Ctrl+B");
        user.type(u"!");
        user.press("Tab");
        show(user, "too-long");
        EXPECT_EQ(tests::text_of(result), u"too long in tag");
        user.press("Escape Escape");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/notes", {{"sqlca.connecttext = \":memory:\"", connection}}), 0);
}

}  // namespace

TEST(RichTexts, AskTheirLibrary) {
    tests::user user;
    script_program("windows/richtext").run();
}

TEST(RichTexts, TouchNoFilesInSecuredSessions) {
    tests::user user;
    const script_program program("windows/richtext");
    script_run run(program);
    run.session()->service_flags = 1;
    for (const char* each : {"insert_document", "save_document", "insert_picture"})
        EXPECT_EQ(run.call(each).substr(0, 8), "error 69") << each;
    run.session()->service_flags = 0;
}

TEST(RichTexts, AreWrittenByPeopleAndScripts) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Notes"), result = GetDlgItem(window, 1002);
        for (const int field : {1000, 1002}) {
            user.point_at(GetDlgItem(window, field));
            EXPECT_EQ(gui::memory_screen::get()->windows().front().pointer, IDC_IBEAM) << field;
        }
        user.click(GetDlgItem(window, 1000));
        user.type(u"Hello ");
        user.press("Ctrl+B");
        user.type(u"Ada");
        show(user, "typed");
        user.press("Tab");
        EXPECT_EQ(tests::text_of(result), u"modified");
        user.click(u"Words");
        EXPECT_EQ(tests::text_of(result), u"Hello Ada|1|true|1,1,8|Ada|255|Hello Ada|true|false");
        user.click(u"Fill");
        show(user, "filled");
        EXPECT_EQ(tests::text_of(result).substr(0, 24), u"Ada|who|town|town|{\\rtf1");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/notes"), 0);
}

TEST(RichTexts, StandInItemsOfGridlets) { use_items("sqlca.connecttext = \":memory:\""); }
TEST(RichTexts, StandInItemsOfGridletsOnPostgresql) {
    use_items(connection_lines(postgres_server::shared().new_database()));
}

TEST(RichTexts, AreWholeGridlets) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Letters"), result = GetDlgItem(window, 1002);
        show(user, "gridlet");
        user.click(u"Each");
        EXPECT_EQ(tests::text_of(result), u"Ada the 1th|Ada the 2th|Bob|false");
        // The first field is the name above the letter, the next one the amount.
        user.click(GetDlgItem(window, 1000));
        user.press("F2 Ctrl+A");
        user.type(u"Bob");
        show(user, "gridlet-edited");
        user.press("Tab");
        user.click(u"Words");
        EXPECT_EQ(tests::text_of(result).substr(0, 10), u"1|5|{\\rtf1");
        EXPECT_NE(tests::text_of(result).find(u"please\n}|Bob"), std::u16string::npos)
            << win::to_utf8(tests::text_of(result));
        user.click(GetDlgItem(window, 1000));
        user.press("PageDown");
        user.click(u"Change");
        show(user, "gridlet-next");
        user.click(u"Words");
        EXPECT_EQ(tests::text_of(result).substr(0, 2), u"0|");
        EXPECT_NE(tests::text_of(result).find(u"|Ada the 2th"), std::u16string::npos);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/letters"), 0);
}

TEST(RichTexts, AreLettersToTheCustomersOfTheExample) {
    const temporary_folder folder;
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    tests::user user;
    user.then([&] { user.close(u"Invoices"); });
    EXPECT_EQ(tests::run(source_folder("/examples/billing")), 0);
    user.then([&] {
        const HWND window = user.find(u"Reminders");
        show(user, "letter");
        EXPECT_TRUE(user.sees(u"1 of 2"));
        std::size_t menus = 0;
        user.then([&] {
            menus = tests::open_menus().size();
            user.press("Escape");
        });
        user.press("Shift+F10");
        EXPECT_EQ(menus, 1U);
        user.click(u"Next");
        show(user, "next-letter");
        EXPECT_TRUE(user.sees(u"2 of 2"));
        user.then([&] { user.press("Enter"); });
        user.click(u"Save as PDF");
        user.close(window);
    });
    EXPECT_EQ(tests::run(source_folder("/examples/reminders")), 0);
    const std::string letters = output_of("pdftotext -layout reminders.pdf -");
    std::filesystem::current_path(before);
    const std::size_t second = letters.find('\f');
    EXPECT_LT(letters.find("Dear Ada Lovelace"), second) << letters;
    EXPECT_NE(letters.find("Dear Conor O'Brien", second), letters.npos) << letters;
    EXPECT_EQ(std::ranges::count(letters, '\f'), 2);
}
