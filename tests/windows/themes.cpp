// A program changes its colours while its windows are open, and back.
#include <set>

#include "gui/theme/theme.h"
#include "gui/user.h"
#include "run.h"

namespace {

// How many pixels have a colour that only the built-in look uses.
int old_colours(const draw::picture& picture, const draw::rectangle& but) {
    const gui::theme::palette& light = gui::theme::built_in_colours();
    const std::set<std::uint32_t> known{light.face.pixel(), light.window.pixel(), light.button.pixel()};
    int count = 0;
    for (int y = 0; y < picture.area().height; ++y)
        for (int x = 0; x < picture.area().width; ++x)
            count += !but.contains(draw::point{x, y}) &&
                     known.contains(picture.pixels()[static_cast<std::size_t>(y) * picture.area().width + x]);
    return count;
}

}  // namespace

TEST(Themes, ChangeOpenWindowsAndLeaveNothingBehind) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Themes");
        const auto save = [&](const char* name) {
            if (const char* folder = std::getenv("OV_SHOW"))
                user.save_picture(std::string(folder) + "/" + name + ".png", window);
        };
        save("theme-usual");
        const auto look = [&] {
            SetFocus(user.find(u"Dark"));
            user.point_at({window, draw::point{590, 460}});
            user.wait();
            return user.picture(window);
        };
        const draw::picture before = look();
        user.click(u"Dark");
        user.wait_for([&] { return gui::look_of(window).background == gui::theme::colours().face; });
        save("theme-dark");
        RECT place{}, own{};
        GetWindowRect(window, &own);
        GetWindowRect(user.find(u"As before"), &place);
        EXPECT_EQ(old_colours(user.picture(window), {place.left - own.left, place.top - own.top,
                                                     place.right - own.left, place.bottom - own.top}),
                  0);
        user.click(u"Usual");
        user.wait_for([&] { return gui::look_of(window).background == gui::theme::built_in_colours().face; });
        EXPECT_TRUE(std::ranges::equal(look().pixels(), before.pixels())) << "as before";
        save("theme-again");
        EXPECT_FALSE(user.sees(u"Failed"));
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/themes", {{"@THEMES@", test_data("/themes")}}), 0);
}
