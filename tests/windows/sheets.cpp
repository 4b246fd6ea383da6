// Frames and their sheets, as a program opens them.
#include "gui/menu.h"
#include "gui/user.h"
#include "menus.h"
#include "run.h"

namespace {

std::u16string bar_of(HWND frame) {
    const auto bar = gui::menu_bar_of(frame);
    std::u16string texts;
    if (bar)
        for (const gui::menu_item& each : bar->items()) texts += each.text;
    return texts;
}

constexpr char16_t of_desk[] = u"&File&Sheets&Help", of_page[] = u"&Edit&Sheets&Last";

}  // namespace

TEST(Sheets, ShareMenuAndHelpLineOfTheirFrame) {
    tests::user user;
    user.takes_first = [](const MSG& message) {
        const HWND client = GetDlgItem(GetAncestor(message.hwnd, GA_ROOT), 2000);
        return FN_TranslateAccelerators(nullptr, &message) || TranslateMDISysAccel(client, &message);
    };
    user.then([&] {
        const HWND desk = GetActiveWindow();
        EXPECT_EQ(tests::text_of(desk), u"+Page 1 1 +Page 1 ");
        EXPECT_EQ(bar_of(desk), of_page);
        EXPECT_TRUE(user.sees(u"Ready"));
        user.press("Ctrl+K");
        EXPECT_EQ(tests::text_of(desk), u"1 sheets, active: Page 1");
        tests::expect_picture(user.picture(desk), "frame-page");

        user.press("Ctrl+F4");
        EXPECT_FALSE(user.sees(u"Page 1"));
        EXPECT_EQ(bar_of(desk), of_desk) << "without a sheet, the frame's own";
        user.press("Ctrl+N");
        EXPECT_EQ(bar_of(desk), of_desk) << "the sheet has none";
        EXPECT_EQ(GetFocus(), user.find(u"Done"));
        user.press("Ctrl+P");
        EXPECT_EQ(bar_of(desk), of_page);
        user.press("Ctrl+Tab");
        EXPECT_EQ(bar_of(desk), of_desk);
        user.press("Ctrl+P");
        tests::expect_picture(user.picture(desk), "frame-third-page");  // one toolbar for all pages
        user.press("Ctrl+F4");
        user.press("Alt+S T");
        tests::expect_picture(user.picture(desk), "frame-tiled");
        user.press("Alt+S");
        EXPECT_TRUE(user.sees(u"Memo"));
        user.press("2");
        EXPECT_EQ(bar_of(desk), of_page) << "chosen in the list";

        user.click(u"Full");
        EXPECT_TRUE(user.sees(u"Full up"));
        user.close(desk);
        EXPECT_TRUE(IsWindow(desk)) << "a sheet has refused";
        user.click(u"Full");
        user.press("Ctrl+Tab");
        user.click(u"Done");
        EXPECT_FALSE(user.sees(u"Done"));
        user.close(desk);
        EXPECT_FALSE(IsWindow(desk));
        if (IsWindow(desk)) DestroyWindow(desk);
    });
    EXPECT_EQ(tests::run("windows/sheets"), 0);
}
