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

// The user signs items of a Gridlet. The press that opens an item already draws.
void sign_notes(const shr::db::settings& login) {
    const temporary_folder folder;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Signatures"), told = GetDlgItem(window, 1001);
        user.drag({window, {250, 35}}, {window, {330, 60}});
        user.drag({window, {260, 90}}, {window, {330, 40}});
        show(user, "in-gridlet");
        user.click(u"Save");
        // done[1] to done[8] in form.srw: the last two ask for a column without ink and a row that isn't
        // there.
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
    for (const char* const name : {"ink.png", "shown.png"})
        EXPECT_TRUE(draw::read_picture(tests::read_bytes(folder.path() / name))) << name;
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
        EXPECT_EQ(tests::text_of(told), u"clicked stroke ");
        user.click({pad, {50, 100}});
        EXPECT_EQ(tests::text_of(told), u"clicked gesture1 ");
        show(user, "drawn");
        user.click(u"Check");
        EXPECT_EQ(tests::text_of(told), u"Wrong:");
        show(user, "checked");
        user.click(u"Refuse");
        user.drag({pad, {20, 100}}, {pad, {200, 100}});
        EXPECT_EQ(tests::text_of(told), u"clicked stroke ");
        show(user, "refused");
        user.drag({note, {20, 100}}, {note, {200, 100}});
        EXPECT_EQ(tests::text_of(told), u"clicked stroke typed1 written ");
        user.click(u"Larger");
        EXPECT_EQ(tests::text_of(told), u"sized ");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/ink", {{"@FOLDER@", folder.path().string()}, {"@LAST@", ""}}), 0);
}

TEST(Ink, EscapeFirstEndsTheSelection) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Ink"), pad = GetDlgItem(window, 1003);
        user.drag({pad, {20, 20}}, {pad, {200, 100}});
        user.click(u"Select");
        user.click({pad, {110, 60}});
        user.press("Escape");
        EXPECT_TRUE(IsWindow(window));
        user.press("Escape");
        EXPECT_FALSE(IsWindow(window));
    });
    EXPECT_EQ(tests::run("windows/ink", {{"@LAST@", ""}}), 0);
}

TEST(Ink, EveryEventMayCloseTheWindow) {
    for (const char* last :
         {"clicked", "stroke", "gesture1", "selected", "sized", "typed1", "written", "modified", "read"}) {
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Ink"), pad = GetDlgItem(window, 1003),
                       note = GetDlgItem(window, 1004);
            const auto drag = [&](HWND on, draw::point from, draw::point to) {
                if (IsWindow(on)) user.drag({on, from}, {on, to});
            };
            drag(pad, {20, 20}, {200, 100});
            if (IsWindow(pad)) user.click({pad, {50, 100}});
            drag(note, {20, 50}, {200, 50});
            drag(note, {60, 60}, {60, 100});
            if (IsWindow(window)) user.click(u"Larger");
            if (IsWindow(window)) user.click(u"Select");
            if (IsWindow(pad)) user.click({pad, {110, 60}});
            if (last == std::string_view("read")) user.wait_for([&] { return !IsWindow(window); });
            EXPECT_FALSE(IsWindow(window))
                << last << ": " << win::to_utf8(tests::text_of(GetDlgItem(window, 1000)));
            DestroyWindow(window);
        });
        EXPECT_EQ(tests::run("windows/ink", {{"@LAST@", last}}), 0) << last;
    }
}

// The driver hands over the goods, and the customer signs the delivery note.
TEST(Ink, SignsTheNotesOfTheExample) {
    const temporary_folder folder;
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Deliveries");
        user.then([&] {
            const HWND note = user.find(u"Delivery note");
            user.then([&] { user.click(u"OK"); });
            user.click(u"Received");
            EXPECT_TRUE(IsWindow(note)) << "the note is not signed yet";
            user.click(GetDlgItem(note, 1002));
            user.type(u"One lamp is broken");
            user.drag({GetDlgItem(note, 1004), {40, 40}}, {GetDlgItem(note, 1004), {300, 90}});
            show(user, "note");
            user.click(u"Received");
        });
        user.click(u"Hand over");
        show(user, "deliveries");
        user.close(window);
    });
    EXPECT_EQ(tests::run(source_folder("/examples/delivery")), 0);
    EXPECT_TRUE(draw::read_picture(tests::read_bytes(folder.path() / "note1.png")));
    std::filesystem::current_path(before);
}
