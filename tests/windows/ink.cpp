// Ink pictures and ink edits in a program's window.
#include "folders.h"
#include "gui/user.h"
#include "run.h"

namespace {

void show(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/ink-" + name + ".png", GetActiveWindow());
}

}  // namespace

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
