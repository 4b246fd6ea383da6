// Status bars, areas whose user objects come and go, and clips.
#include "gui/controls/button/button.h"
#include "gui/user.h"
#include "run.h"

namespace {

RECT place_of(HWND window) {
    RECT area{};
    GetWindowRect(window, &area);
    return area;
}

}  // namespace

TEST(Bars, StayAtTheLowerEdgeWhileClipsRunAboveThem) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Bars"), result = GetDlgItem(window, 1001),
                   bar = GetDlgItem(window, 1004);
        EXPECT_EQ(tests::text_of(result), u"Wrong:");
        const auto save = [&](const char* name) {
            if (const char* folder = std::getenv("OV_SHOW"))
                user.save_picture(std::string(folder) + "/" + name + ".png", window);
        };
        save("bars");
        const HWND desk = GetDlgItem(window, 1003);
        SetFocus(desk);
        user.press("Tab");
        EXPECT_TRUE(IsChild(desk, GetFocus()));
        const auto expect_at_edge = [&] {
            RECT room{};
            GetClientRect(window, &room);
            POINT corner{room.right, room.bottom};
            ClientToScreen(window, &corner);
            EXPECT_EQ(place_of(bar).bottom, corner.y);
            EXPECT_EQ(place_of(bar).right, corner.x);
        };
        for (const int height : {500, 300}) {
            SetWindowPos(window, nullptr, 0, 0, 640, height, SWP_NOMOVE | SWP_NOZORDER);
            expect_at_edge();
            EXPECT_GT(place_of(GetDlgItem(window, 1000)).top, place_of(bar).top)
                << "a progress bar lies on it";
        }
        save("bars2");
        SendMessageW(result, BM_CLICK, 0, 0);  // hides the bar
        SetWindowPos(window, nullptr, 0, 0, 600, 400, SWP_NOMOVE | SWP_NOZORDER);
        SendMessageW(result, BM_CLICK, 0, 0);
        EXPECT_EQ(place_of(bar).bottom - place_of(bar).top, 40);
        expect_at_edge();
        const RECT before = place_of(window);
        const draw::point grip{place_of(bar).right - 3, place_of(bar).bottom - 3};
        user.drag(grip, draw::point{grip.x + 30, grip.y + 20});
        EXPECT_EQ(place_of(window).right, before.right + 30) << "by the grip";
        EXPECT_EQ(place_of(window).bottom, before.bottom + 20);
        expect_at_edge();
        user.wait_for([&] { return tests::text_of(result) == u"start stop "; });
        EXPECT_EQ(tests::text_of(bar), u"12 orders");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/bars"), 0);
}
