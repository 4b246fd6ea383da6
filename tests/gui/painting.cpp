// Painting goes from back to front, in one pass.
#include "draw/painter.h"
#include "user.h"

namespace {

constexpr draw::colour red{255, 0, 0}, blue{0, 0, 255}, green{0, 128, 0};

// Paints the left half of a window in its text colour.
LRESULT half(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message == WM_PAINT) {
        const gui::painting painter(window);
        RECT area;
        GetClientRect(window, &area);
        // The right half keeps the background, so one window shows both colours of its look. At
        // {10, 10, 90, 50}, x from 10 to 49 has the text colour and from 50 to 89 the background.
        painter->fill({0, 0, area.right / 2, area.bottom}, gui::look_of(window).text);
    }
    return DefWindowProcW(window, message, first, second);
}

// Gives each test a white form of 200 by 100 without a border, so that points in its picture are
// also places for the children that add makes. The form stands at 100, 100 on the screen, which
// matters only where screen coordinates are needed.
struct Painting : testing::Test {
    Painting() {
        WNDCLASSW description{};
        description.lpfnWndProc = half;
        description.lpszClassName = u"Half";
        RegisterClassW(&description);
        form = CreateWindowExW(0, log.window_class(), u"form", WS_POPUP | WS_VISIBLE, 100, 100, 200, 100,
                               nullptr, nullptr, nullptr, nullptr);
        gui::set_look(form, {.background = draw::white});
    }
    ~Painting() override { DestroyWindow(form); }

    // The place is relative to the parent, which is the form if none is given. A child added
    // earlier lies above its later siblings.
    HWND add(draw::rectangle place, const gui::look& look, HWND parent = nullptr) {
        const HWND made =
            CreateWindowExW(0, u"Half", u"half", WS_CHILD | WS_VISIBLE, place.left, place.top, place.width(),
                            place.height(), parent ? parent : form, nullptr, nullptr, nullptr);
        gui::set_look(made, look);
        return made;
    }
    draw::colour at(int x, int y) { return user.picture(form).at({x, y}); }

    tests::message_log log;
    tests::user user;
    HWND form;
};

TEST_F(Painting, SeeThroughOnesShowWhatLiesBelow) {
    // Blue covers 40 to 79 and the see-through half 80 to 119. Below it, red covers 10 to 49 and
    // green 50 to 89. So 85 shows green through the upper window, and 100 shows the form.
    const HWND high = add({40, 10, 120, 50}, {.text = blue, .see_through = true});
    add({10, 10, 90, 50}, {.text = red, .background = green});
    EXPECT_EQ(at(20, 20), red);
    EXPECT_EQ(at(45, 20), blue) << "the higher one";
    EXPECT_EQ(at(85, 20), green) << "the lower one's ground";
    EXPECT_EQ(at(100, 20), draw::white) << "the form's";
    MoveWindow(high, 100, 10, 80, 40, true);
    EXPECT_EQ(at(45, 20), red);
    ShowWindow(high, SW_HIDE);
    EXPECT_EQ(at(110, 20), draw::white);
}

TEST_F(Painting, WaitsForTheOneThatIsUnderWay) {
    int taken = -1;
    user.wait();
    log.take();
    // Within the first WM_PAINT this asks for another painting and works off the queue. The queue
    // must run dry before 100 messages, which it would not if WM_PAINT came again while one is
    // under way. As taken is 0 or more from then on, the second WM_PAINT does nothing here.
    log.also = [&](HWND window, std::uint32_t message) {
        if (message != WM_PAINT || taken >= 0) return;
        InvalidateRect(window, nullptr, true);
        MSG inner;
        for (taken = 0; taken < 100 && PeekMessageW(&inner, nullptr, 0, 0, PM_REMOVE); ++taken)
            DispatchMessageW(&inner);
    };
    log.only({WM_PAINT});
    InvalidateRect(form, nullptr, true);
    user.wait();
    EXPECT_LT(taken, 100);
    // The second one is the painting asked for during the first, put off but not lost.
    EXPECT_EQ(log.take(), "form:WM_PAINT form:WM_PAINT");
}

TEST_F(Painting, FadedOnesAreBlendedAsAWhole) {
    const HWND faded = add({10, 10, 90, 50}, {.text = red, .background = blue, .transparency = 50});
    add({0, 0, 80, 40}, {.text = blue, .background = blue}, faded);
    // The child covers all of its parent, so half blue on white gives 128, 128, 255. Were the
    // child blended by itself over the faded red, which is 255, 128, 128, it would come to about
    // 128, 64, 192.
    const draw::colour seen = at(20, 20);
    EXPECT_NEAR(seen.red, 128, 2);
    EXPECT_NEAR(seen.green, 128, 2);
    EXPECT_EQ(seen.blue, 255) << "nothing of what its child covers shines through";
}

TEST_F(Painting, OnlyWhatHasChangedIsPainted) {
    const HWND one = add({10, 10, 90, 50}, {.text = red, .background = red});
    const HWND two = add({100, 10, 180, 50}, {.text = red, .background = red});
    user.wait();
    // These two are not of the log's own window class, so they have to be watched by name.
    log.watch(one, "one");
    log.watch(two, "two");
    log.take();
    const RECT part{1, 1, 5, 5};
    // The form is painted as well, since it lies behind the changed part, but the other child is
    // left alone.
    InvalidateRect(one, &part, true);
    user.wait();
    EXPECT_EQ(log.take(), "form:WM_ERASEBKGND form:WM_PAINT one:WM_ERASEBKGND one:WM_PAINT");
    // While redrawing is off, even an invalidated window causes no painting, not of the form
    // either. Switching it on again makes the painting due, and UpdateWindow does it without
    // waiting.
    SendMessageW(two, WM_SETREDRAW, false, 0);
    log.take();
    InvalidateRect(two, nullptr, true);
    user.wait();
    EXPECT_EQ(log.take(), "");
    SendMessageW(two, WM_SETREDRAW, true, 0);
    UpdateWindow(two);
    EXPECT_EQ(log.take(), "two:WM_SETREDRAW form:WM_ERASEBKGND form:WM_PAINT two:WM_ERASEBKGND two:WM_PAINT");
}

TEST_F(Painting, HappensOnlyInAPass) {
    add({10, 10, 90, 50}, {.text = red, .background = red});
    user.wait();
    {
        // Outside a pass the area to paint is empty, so the green fill reaches nothing. The real
        // pass below then shows red and white as before.
        const gui::painting nothing(form);
        nothing->fill({0, 0, 200, 100}, green);
        EXPECT_TRUE(nothing.area().empty());
    }
    InvalidateRect(form, nullptr, true);
    EXPECT_EQ(at(20, 20), red);
    EXPECT_EQ(at(5, 5), draw::white);
}

TEST_F(Painting, GoesIntoAPicture) {
    add({10, 10, 90, 50}, {.text = red, .background = blue});
    draw::picture copy({200, 100});
    {
        // The inner block ends the painter before the picture is read.
        draw::painter painter(copy);
        gui::paint_into(painter, form);
    }
    EXPECT_EQ(copy.at({20, 20}), red);
    EXPECT_EQ(copy.at({80, 20}), blue);
    EXPECT_EQ(copy.at({100, 20}), draw::white);
}

TEST_F(Painting, OutlinesAndTheCaretStandAbove) {
    const HWND one = add({10, 10, 90, 50}, {.text = red, .background = red});
    {
        gui::overlay outline(one);
        auto picture = std::make_shared<draw::picture>(draw::size{20, 20}, green);
        // Takes screen coordinates, hence the form's 100 in both. The picture of 20 by 20 covers
        // 20 to 39 in the form, then 50 to 69 after the move, and must give back what it covered.
        // It goes when the block ends.
        outline.show(picture, {100 + 20, 100 + 20});
        EXPECT_NE(at(25, 25), red);
        outline.show(picture, {100 + 50, 100 + 20});
        EXPECT_EQ(at(25, 25), red);
        EXPECT_NE(at(55, 25), red);
    }
    EXPECT_EQ(at(55, 25), red);
    SetFocus(one);
    // Relative to the child, so it stands at 15 across and from 15 to 29 down in the form. It
    // inverts what it covers, red to 0, 255, 255, and shows only while its window has the focus.
    gui::set_caret(one, {5, 5, 6, 20});
    EXPECT_EQ(at(15, 15), (draw::colour{0, 255, 255}));
    SetFocus(form);
    EXPECT_EQ(at(15, 15), red);
}

TEST_F(Painting, IsSharpOnAFineScreen) {
    // Windows keep the scale under which they were made: the picture is still 150 wide for 100
    // units after the scale is back at 1.
    gui::memory_screen::get()->set_scale(1.5);
    const HWND fine = CreateWindowExW(0, log.window_class(), u"fine", WS_POPUP | WS_VISIBLE, 0, 0, 100, 100,
                                      nullptr, nullptr, nullptr, nullptr);
    // 11 and 51 times 1.5 are 16.5 and 76.5, so the edges would fall between pixels if they were
    // not rounded. The part below, from 3 to 8, does the same inside the control.
    const HWND one = add({11, 11, 51, 51}, {.text = red, .background = blue}, fine);
    const HWND framed = CreateWindowExW(0, log.window_class(), u"framed", WS_POPUP | WS_BORDER | WS_VISIBLE,
                                        0, 0, 40, 40, nullptr, nullptr, nullptr, nullptr);
    gui::memory_screen::get()->set_scale(1);
    user.wait();
    const RECT part{3, 3, 8, 9};
    gui::set_look(one, {.text = green, .background = blue});
    user.wait();
    InvalidateRect(one, &part, true);
    user.wait();
    const draw::picture shown = gui::memory_screen::get()->picture(fine);
    EXPECT_EQ(shown.area(), (draw::size{150, 150}));
    int strange = 0;
    const draw::colour ground = draw::colour::of_number(GetSysColor(COLOR_BTNFACE));
    for (int y = 0; y < 150; ++y)
        for (int x = 0; x < 150; ++x) {
            const draw::colour seen = shown.at({x, y});
            // Adds 1 for a pixel of none of the three colours, be it a blend at an edge or red
            // left from the look before.
            strange += seen != ground && seen != green && seen != blue;
        }
    EXPECT_EQ(strange, 0) << "edges lie on whole pixels, and nothing old is left";
    EXPECT_EQ(gui::memory_screen::get()->picture(framed).at({1, 30}), ground) << "between border and content";
    DestroyWindow(framed);
    DestroyWindow(fine);
}

}  // namespace
