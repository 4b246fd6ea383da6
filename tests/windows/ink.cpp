// Ink pictures and ink edits in a program's window.
#include "folders.h"
#include "gui/user.h"
#include "postgres.h"
#include "run.h"

namespace {

void show(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/ink-" + name + ".png", GetActiveWindow());
}

// The press that opens an item draws already.
void sign_notes(const shr::db::settings& login) {
    const temporary_folder folder;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Signatures"), told = GetDlgItem(window, 1001);
        user.drag({window, {250, 35}}, {window, {330, 60}});
        user.drag({window, {260, 90}}, {window, {330, 40}});
        show(user, "in-gridlet");
        user.click(u"Save");
        EXPECT_EQ(tests::text_of(told), u"1 1 1 1 1 1 -1 -1 ");
        show(user, "in-item");
        user.click(u"Clear");
        EXPECT_EQ(tests::text_of(told), u"1 true");
        user.drag({window, {250, 35}}, {window, {330, 60}});
        user.click(u"Draw again");
        EXPECT_EQ(tests::text_of(told), u"1 ");
        user.click(u"Save");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/signatures",
                         {{"@CONNECTION@", connection_lines(login)}, {"@FOLDER@", folder.path().string()}}),
              0);
    EXPECT_TRUE(draw::read_picture(tests::read_bytes(folder.path() / "shown.png")));
}

}  // namespace

TEST(Ink, OfGridletsIsKeptBySQLite) {
    const temporary_folder folder;
    sign_notes({(folder.path() / "notes.db").u16string()});
}

TEST(Ink, OfGridletsIsKeptByPostgreSQL) { sign_notes(postgres_server::shared().new_database()); }

TEST(Ink, IsDrawnToldSavedAndLoaded) {
    const temporary_folder folder;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Ink"), told = GetDlgItem(window, 1000);
        const HWND pad = GetDlgItem(window, 1003), note = GetDlgItem(window, 1004);
        user.drag({pad, {20, 20}}, {pad, {200, 100}});
        EXPECT_EQ(tests::text_of(told), u"clicked stroke");
        user.click({pad, {50, 100}});
        EXPECT_EQ(tests::text_of(told), u"clicked gesture1");
        show(user, "drawn");
        user.click(u"Check");
        EXPECT_EQ(tests::text_of(told), u"Wrong:");
        show(user, "checked");
        user.click(u"Refuse");
        user.drag({pad, {20, 100}}, {pad, {200, 100}});
        EXPECT_EQ(tests::text_of(told), u"clicked stroke");
        show(user, "refused");
        user.drag({note, {20, 100}}, {note, {200, 100}});
        EXPECT_EQ(tests::text_of(told), u"gesture1");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/ink", {{"@FOLDER@", folder.path().string()}}), 0);
}
