// Status bars, areas whose user objects come and go, and clips.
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
        for (const int height : {500, 300}) {
            SetWindowPos(window, nullptr, 0, 0, 640, height, SWP_NOMOVE | SWP_NOZORDER);
            RECT room{};
            GetClientRect(window, &room);
            POINT corner{room.right, room.bottom};
            ClientToScreen(window, &corner);
            EXPECT_EQ(place_of(bar).bottom, corner.y);
            EXPECT_EQ(place_of(bar).right, corner.x);
            EXPECT_GT(place_of(GetDlgItem(window, 1000)).top, place_of(bar).top)
                << "a progress bar lies on it";
        }
        save("bars2");
        user.wait_for([&] { return tests::text_of(result) == u"start stop "; });
        EXPECT_EQ(tests::text_of(bar), u"12 orders");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/bars"), 0);
}
