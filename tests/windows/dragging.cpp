#include "gui/controls/combobox/combobox.h"
#include "gui/user.h"
#include "run.h"

TEST(Dragging, LetsPeopleChooseFirst) {
    tests::user user;
    user.then([&] {
        const HWND form = user.find(u"Trays"), tray = GetDlgItem(form, 1000), basket = GetDlgItem(form, 1001),
                   goods = GetDlgItem(form, 1002), state = GetDlgItem(form, 1003),
                   unit = GetDlgItem(form, 1004);
        user.click({tray, {20, 25}});
        user.drag({tray, {20, 8}}, basket);
        user.drag({goods, {20, 35}}, basket);
        EXPECT_EQ(tests::text_of(state), u"chosen2 chosen1 drop0 drag1 drop0 ");
        user.click(unit);
        EXPECT_TRUE(SendMessageW(unit, CB_GETDROPPEDSTATE, 0, 0));
        user.press("Down Down Enter");
        user.drag(unit, basket);
        EXPECT_FALSE(SendMessageW(unit, CB_GETDROPPEDSTATE, 0, 0));
        EXPECT_EQ(tests::text_of(state), u"chosen2 chosen1 drop0 drag1 drop0 unit2 drop0 ");
        user.close(form);
    });
    EXPECT_EQ(tests::run("windows/dragged"), 0);
}

TEST(Dragging, TellsWhatLiesBelow) {
    tests::user user;
    user.then([&] {
        const HWND board = user.find(u"Board"), card = user.find(u"Card"), box = user.find(u"Box");
        const auto log = [state = user.find(u"Told")] { return tests::text_of(state); };
        user.drag(card, box);
        EXPECT_EQ(log(), u"card+ card- board+ board- box+ box! ");
        RECT place{}, beside{};
        GetWindowRect(card, &place);
        GetWindowRect(box, &beside);
        EXPECT_EQ(place.left, beside.left) << "moved by the script";

        user.hold(card);
        user.point_at({board, {300, 10}});
        tests::expect_picture(user.picture(board), "dragging");
        SendMessageW(card, WM_CANCELMODE, 0, 0);
        user.let_go();
        EXPECT_EQ(GetCapture(), nullptr);
        if (IsWindow(board)) DestroyWindow(board);
    });
    EXPECT_EQ(tests::run("windows/dragging"), 0);
}
