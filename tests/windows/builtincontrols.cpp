// Controls for ink and XPS documents, which the runtime itself brings, in forms.
#include <gtest/gtest.h>

#include "../folders.h"
#include "gui/user.h"
#include "run.h"

namespace {

// Writes a picture only when OV_SHOW names a folder, so an ordinary run leaves no files behind.
void show(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/builtin-" + name + ".png");
}

}  // namespace

TEST(BuiltInControls, AreUsedByPeopleAndScripts) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Built in"), document = GetDlgItem(window, 1000),
                   signature = GetDlgItem(window, 1001), told = GetDlgItem(window, 1006);
        // Takes a new picture at each call, so every comparison below sees the control as the
        // latest action left it.
        const auto middle = [&](HWND of) {
            const draw::picture shown = user.picture(of);
            return shown.at({shown.area().width / 2, shown.area().height / 2});
        };
        constexpr draw::colour red{255, 0, 0}, blue{0, 0, 255};
        EXPECT_EQ(middle(document), red);
        EXPECT_EQ(tests::text_of(told), u"0 Orvant.XPSDocument");

        const draw::size area = user.picture(signature).area();
        // The stroke runs at half height from 10 pixels inside the left edge to 10 pixels inside
        // the right one, so it crosses the very pixel that middle reads.
        const auto sign = [&] {
            user.drag({signature, draw::point{10, area.height / 2}},
                      {signature, draw::point{area.width - 10, area.height / 2}});
        };
        // After the first click the stroke must be gone once it is drawn; after the second the
        // same stroke must stay. The button works as a switch, so the order of these two halves
        // matters.
        user.click(u"Stay");
        sign();
        EXPECT_NE(middle(signature), red);
        user.click(u"Stay");
        sign();
        EXPECT_EQ(middle(signature), red);
        EXPECT_EQ(tests::text_of(told), u"Ink true");
        show(user, "signed");

        // A tap draws no ink, and the script refuses the line that is drawn below.
        user.click(u"Taps");
        const draw::point below{area.width / 2, area.height * 3 / 4};
        user.drag({signature, below}, {signature, below});
        EXPECT_EQ(tests::text_of(told), u"tap 1");
        user.drag({signature, draw::point{10, below.y}}, {signature, draw::point{area.width - 10, below.y}});
        EXPECT_NE(user.picture(signature).at(below), red);
        user.click(u"Choose");
        user.drag({signature, draw::point{20, area.height / 2}},
                  {signature, draw::point{20, area.height / 2}});
        EXPECT_EQ(tests::text_of(told), u"selected");
        show(user, "selected");
        // Pulls the selected stroke from half height down to three quarters, where the refused
        // line left nothing, so red there can come only from the move.
        user.drag({signature, draw::point{area.width / 2, area.height / 2}}, {signature, below});
        EXPECT_LT(user.picture(signature).at(below).green, 50);  // red, in the frame of the selection
        user.press("Delete");
        EXPECT_EQ(tests::text_of(told), u"Ink false");
        EXPECT_NE(user.picture(signature).at(below), red);
        user.click(u"Draw");
        // Delete has taken the first stroke, so a new one is drawn to show that turning the page
        // of the document leaves the ink alone.
        sign();

        user.click(u"Turn");
        EXPECT_EQ(middle(document), blue);
        EXPECT_EQ(middle(signature), red);
        user.click(u"Missing");
        EXPECT_EQ(tests::text_of(told), u"failed");
        // The page shown before must not remain when loading fails.
        EXPECT_NE(middle(document), blue);
        show(user, "missing");
        // The second tap closes the window.
        user.click(u"Taps");
        for (int i = 0; i < 2; ++i) user.drag({signature, below}, {signature, below});
        EXPECT_FALSE(IsWindow(window));
    });
    EXPECT_EQ(tests::run("windows/builtincontrols", {{"@FILE@", test_data("/documents/twopages.xps")}}), 0);
}
