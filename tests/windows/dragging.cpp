#include "gui/controls/combobox/combobox.h"
#include "gui/user.h"
#include "run.h"
#include "windows/shortcuts.h"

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

        const HWND edit = gui::combo_box::edit_of(GetDlgItem(form, 1005));
        user.click(edit);
        user.type(u"Ada");
        user.drag(edit, basket);
        user.then([&] { user.press("Escape"); });
        user.right_click(edit);
        EXPECT_EQ(tests::text_of(state),
                  u"chosen2 chosen1 drop0 drag1 drop0 unit2 drop0 drop0 pressed on Ada ");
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

TEST(Dragging, TakesTheRowOfAGridletThatIsPressed) {
    tests::user user;
    user.takes_first = app::take_shortcut;
    user.then([&] {
        const HWND form = user.find(u"Picking"), basket = GetDlgItem(form, 1002);
        const auto row = [](int number) { return draw::point{100, 10 + 22 * number}; };
        auto told = [told = GetDlgItem(form, 1004), seen = std::size_t{0}]() mutable {
            const std::u16string all = tests::text_of(told);
            return all.substr(std::exchange(seen, all.size()));
        };
        for (const int id : {1000, 1001}) {
            const HWND rows = GetDlgItem(form, id);
            const std::u16string clicked = id == 1000 ? u"clicked " : u"";
            user.drag({rows, row(4)}, basket);
            EXPECT_EQ(told(), clicked + u"dropped4,4 ");
            user.drag({rows, row(2)}, basket);
            EXPECT_EQ(told(), clicked + u"dropped2,2 ");

            user.hold({rows, row(3)});
            user.point_at(basket);
            user.press("Escape");
            EXPECT_EQ(GetCapture(), nullptr);
            user.let_go();
            EXPECT_EQ(told(), clicked);
        }
        user.press("Escape");
        EXPECT_EQ(told(), u"cancelled ");
        user.close(form);
    });
    EXPECT_EQ(tests::run("windows/picking"), 0);
}
