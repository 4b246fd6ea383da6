#include "gui/user.h"
#include "run.h"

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
