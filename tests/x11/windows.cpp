/*
 * Opens windows on a desktop that each test starts for itself, acts on them as a user would
 * through xdotool, and checks the result from both sides: the pixels on the screen and the inputs
 * reported back. A surface comes from desk.show or desk.open; after desk.open the test itself
 * calls show on it if it is to be seen. Inputs are matched by kind and window handle, so old ones
 * are dropped with forget_inputs before an action whose effect could be mistaken for an earlier
 * one. What must happen is awaited with next, shows or eventually, while what must not happen is
 * checked with came after a pause.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <thread>

#include "desktop.h"
#include "draw/painter.h"
#include "draw/picture.h"
#include "gui/keys.h"
#include "gui/window.h"

using gui::input_kind;
using gui::surface_kind;
using gui::surface_state;

namespace {

// The handles are plain numbers that tell the inputs of one window from those of another. An owner
// is given by its handle too, so it can be named before its surface exists.
const HWND one = window_number(0x10001), two = window_number(0x10002), three = window_number(0x10003);
constexpr std::uint32_t blue = 0xFF3060C0, green = 0xFF20A040, red = 0xFFC03020;

// The position is in pixels of the display, not in the scaled units in which windows are placed.
// Buttons are numbered as X11 does it: 1 is left, 3 is right and 5 turns the wheel down.
void click(int x, int y, int button = 1) {
    run("xdotool mousemove " + std::to_string(x) + " " + std::to_string(y) + " click " +
        std::to_string(button));
}

// An input that must not come can't be awaited, so the tests give it this long to arrive before
// they check that it is absent. A shorter pause would let such checks pass too early.
void wait_a_moment() { std::this_thread::sleep_for(std::chrono::milliseconds(600)); }

// Keeps the first line of the output, or all of it if there is no line break. The window needs its
// title before this is called: with nothing found the result is empty, and std::stoul throws on
// that.
std::string number_of(const std::string& title) {
    std::string found = run(find_window(title));
    return found.substr(0, found.find('\n'));
}

}  // namespace

// Right and bottom edges lie outside a rectangle: for {300, 200, 700, 450} the last pixel inside
// is 699, 449, and 699, 450 is already beyond it.
TEST(X11Windows, InnerAreaStandsWhereTheProgramPutsIt) {
    desktop desk;
    const auto window = desk.show(one, {300, 200, 700, 450});
    EXPECT_TRUE(desk.shows(300, 200, blue));
    EXPECT_TRUE(desk.shows(699, 449, blue));
    // Screen pixels are compared without the top byte of the colour: 0xFF3060C0 becomes 0x3060C0.
    // Without the mask the two would differ even where the window's colour is shown, and the check
    // would prove nothing.
    EXPECT_NE(desk.pixel(299, 200), blue & 0xFFFFFF);
    EXPECT_NE(desk.pixel(699, 450), blue & 0xFFFFFF);

    window->place({100, 120, 400, 300});
    desktop::paint(*window, green);
    EXPECT_TRUE(desk.shows(100, 120, green));
    EXPECT_TRUE(desk.shows(399, 299, green));
    // This pixel was inside the window at its former place, so the check also covers the part that
    // the window has left.
    EXPECT_NE(desk.pixel(400, 300), green & 0xFFFFFF);
    wait_a_moment();
    EXPECT_FALSE(desk.came(input_kind::placed, one));  // only moves by the user are reported

    // A part that was covered is shown again without the program's help.
    auto other = desk.show(two, {150, 150, 450, 350}, surface_kind::dialog, one, red);
    // Destroying the dialog uncovers 200, 200, which lies in both windows. No paint call follows,
    // so the green must come from what was painted before.
    other.reset();
    EXPECT_TRUE(desk.shows(200, 200, green));
}

TEST(X11Windows, UserMovesAndResizes) {
    desktop desk;
    const auto window = desk.show(one, {300, 200, 700, 450});
    // The title has a dash and a Cyrillic letter, so finding the window by it also checks that
    // UTF-16 text reaches the window manager intact.
    window->title(u"Bewegt – Я");
    const std::string number = number_of("Bewegt – Я");
    desk.forget_inputs();
    run("xdotool windowsize --sync " + number + " 500 333");
    // The corner stays and the size changes: 300 + 500 = 800 and 200 + 333 = 533. The program then
    // confirms the reported place with place before it paints at the new size.
    const gui::input sized = desk.next(input_kind::placed, one);
    EXPECT_EQ(sized.place, (draw::rectangle{300, 200, 800, 533}));
    window->place(sized.place);
    desktop::paint(*window, green);
    EXPECT_TRUE(desk.shows(799, 532, green));

    // The user drags the window by its title bar.
    run("xdotool mousemove 500 190 mousedown 1 mousemove 480 150 sleep 0.5 mousemove 460 120 sleep 0.1 "
        "mousemove 450 110 "
        "sleep 0.1 mouseup 1");
    // A drag can report places on the way, so the wait is for the final corner and not for the
    // first move. The pointer goes from 500, 190 to 450, 110, that is by -50 and -80, which takes
    // the corner from 300, 200 to 250, 120.
    const gui::input moved = desk.next("at 250, 120", [](const gui::input& what) {
        return what.kind == input_kind::placed && what.place.corner() == draw::point{250, 120};
    });
    EXPECT_EQ(moved.place.area(), (draw::size{500, 333}));
    window->place(moved.place);
    desk.forget_inputs();
    // The click is 10 pixels right of and below the new corner. A surface that still reckoned from
    // its old place would report another point on the screen.
    click(260, 130);
    EXPECT_EQ(desk.next(input_kind::button_down, one).on_screen, (draw::point{260, 130}));
}

TEST(X11Windows, WhereTheyStandIsSeenByThePointer) {
    // With no window manager there is nobody to tell the window where it was put, so it has to
    // find out from the pointer.
    desktop desk({.manager = false});
    const auto window = desk.open(one, {100, 100, 400, 300});
    window->title(u"Carried");
    window->show(surface_state::normal, true);
    desk.next(input_kind::activated, one);
    // The shift adds 150 and 80 to the old place: {100, 100, 400, 300} becomes {250, 180, 550,
    // 380}, whose last pixel is 549, 379.
    desk.move_without_a_word(static_cast<xcb_window_t>(std::stoul(number_of("Carried"))), {150, 80});
    EXPECT_TRUE(desk.shows(549, 379, blue));
    click(300, 250);
    // The click brings the new place as well as the press, and the press already has its true
    // point on the screen.
    EXPECT_EQ(desk.next(input_kind::placed, one).place, (draw::rectangle{250, 180, 550, 380}));
    EXPECT_EQ(desk.next(input_kind::button_down, one).on_screen, (draw::point{300, 250}));
}

TEST(X11Windows, IconMaximisedAndRestored) {
    desktop desk;
    const auto window = desk.show(one, {300, 200, 700, 450});
    window->title(u"Sizes");
    const std::string number = number_of("Sizes");

    // The program maximises the window: only its new place is reported, which the window manager chooses.
    const gui::monitor screen = desk.screen().monitors().at(0);
    EXPECT_EQ(screen.whole, (draw::rectangle{0, 0, 1000, 700}));
    // The work area ends 40 pixels above the bottom of the screen, and the maximised window must
    // respect that.
    EXPECT_EQ(screen.work, (draw::rectangle{0, 0, 1000, 660}));
    desk.forget_inputs();
    window->show(surface_state::maximised, true);
    const gui::input large = desk.next(input_kind::placed, one);
    // The limits are loose because the window manager's frame takes some of the space, and its
    // size isn't known here.
    EXPECT_GT(large.place.width(), 980);
    EXPECT_GT(large.place.height(), 600);
    EXPECT_LE(large.place.bottom, 660);
    window->place(large.place);
    desktop::paint(*window, red);
    EXPECT_TRUE(desk.shows(900, 600, red));

    window->show(surface_state::normal, true);
    window->place({300, 200, 700, 450});
    desktop::paint(*window, blue);
    EXPECT_TRUE(desk.shows(300, 200, blue));
    EXPECT_TRUE(desk.shows(699, 449, blue));
    // The point lies outside the restored window, so red there would mean that the large one is
    // still shown. The window manager acts in its own time, hence the repeated look.
    EXPECT_TRUE(eventually([&] { return desk.pixel(900, 600) != (red & 0xFFFFFF); }));
    wait_a_moment();
    // State changes that the program asked for are not reported back, while those by the user
    // below are.
    EXPECT_FALSE(desk.came(input_kind::state, one));

    // The user minimises the window.
    run("xdotool windowminimize " + number);
    EXPECT_EQ(desk.next(input_kind::state, one).new_state, surface_state::iconic);
    run("xdotool windowactivate " + number);
    EXPECT_EQ(desk.next(input_kind::state, one).new_state, surface_state::normal);
    EXPECT_TRUE(desk.shows(500, 300, blue));
    window->show(surface_state::iconic, false);
    EXPECT_TRUE(eventually([&] { return desk.pixel(500, 300) != (blue & 0xFFFFFF); }));
    wait_a_moment();
    // Drops what the minimising has caused, so that a placed input found below can only stem from
    // the way back.
    desk.forget_inputs();
    window->show(surface_state::normal, true);
    EXPECT_TRUE(desk.shows(500, 300, blue));
    wait_a_moment();
    EXPECT_FALSE(desk.came(input_kind::placed, one)) << "the window manager has shown it on its way back";
    window->show(surface_state::hidden, false);
    EXPECT_TRUE(eventually([&] { return desk.pixel(500, 300) != (blue & 0xFFFFFF); }));
    window->show(surface_state::normal, true);
    EXPECT_TRUE(desk.shows(500, 300, blue));
}

TEST(X11Windows, TheLatestIconIsShown) {
    desktop desk;
    const auto window = desk.show(one, {100, 100, 400, 300});
    window->title(u"Shop");
    // The picture is drawn on demand by a function that gets the side in pixels, unlike the
    // one-pixel picture used further down.
    const auto drawn_in = [](draw::colour colour) {
        return std::make_shared<draw::picture>(16, [=](draw::painter& on, int pixels) {
            on.fill({0, 0, pixels, pixels}, colour);
        });
    };
    const auto number = static_cast<xcb_window_t>(std::stoul(number_of("Shop")));
    // _NET_WM_ICON holds width, height and then the ARGB pixels, each as 32 bits. The lambda
    // compares only the first three numbers, such as 16, 16, 0xFFFF0000 for the red icon, so what
    // follows the first pixel doesn't matter.
    const auto shows = [&](std::uint32_t side, std::uint32_t pixel, bool wanted_there = true) {
        std::string wanted(3 * sizeof side, '\0');
        for (const int place : {0, 1}) std::memcpy(&wanted[place * sizeof side], &side, sizeof side);
        std::memcpy(&wanted[2 * sizeof side], &pixel, sizeof pixel);
        const auto is_there = [&] { return desk.property(number, "_NET_WM_ICON").starts_with(wanted); };
        // Returns whether the icon is there in the end, not whether the wish came true. With
        // wanted_there false, an icon that goes away gives true == false, so false, and one that
        // stays gives false == false, so true. That is why the last check is an EXPECT_FALSE.
        return eventually([&] { return is_there() == wanted_there; }) == wanted_there;
    };
    // Icons are sent late, after the first window is shown. The latest one must stay.
    window->icon(drawn_in(draw::black));
    window->icon(drawn_in({255, 0, 0}));
    EXPECT_TRUE(shows(16, 0xFFFF0000));
    window->icon(std::make_shared<draw::picture>(draw::size{1, 1}, draw::colour{0, 255, 0}));
    EXPECT_TRUE(shows(1, 0xFF00FF00));
    // Looks again after a pause, since an older icon that is sent late would replace the right one
    // only now.
    wait_a_moment();
    EXPECT_TRUE(shows(1, 0xFF00FF00));
    window->icon(nullptr);
    EXPECT_FALSE(shows(1, 0xFF00FF00, false));
}

TEST(X11Windows, FocusFollowsClicksAndTheProgram) {
    desktop desk;
    const auto first = desk.show(one, {100, 100, 400, 400}, surface_kind::window, nullptr, blue);
    const auto second = desk.open(two, {500, 100, 800, 400}, surface_kind::window, nullptr, green);
    second->show(surface_state::normal, true);
    desk.next(input_kind::deactivated, one);
    desk.next(input_kind::activated, two);
    click(200, 200);
    // is_chosen tells a change of focus made by the user from one made by the program: a click
    // sets it, a call of activate doesn't.
    EXPECT_TRUE(desk.next(input_kind::activated, one).is_chosen);
    second->activate();
    EXPECT_FALSE(desk.next(input_kind::activated, two).is_chosen);
    run("xdotool key x");
    EXPECT_EQ(desk.next(input_kind::key_down, two).text, u"x");

    run("xdotool key alt+F4");
    // The input is just a request. The surface lives on until the program destroys it, and the
    // test goes on using it.
    desk.next(input_kind::close, two);

    // The window that becomes active when a dialog closes is not the user's choice. One that is clicked after
    // that is.
    for (const bool moves_on : {true, false}) {
        auto question = desk.show(three, {300, 420, 600, 600}, surface_kind::dialog, two, red);
        if (moves_on) second->activate();
        question.reset();
        EXPECT_FALSE(desk.next(input_kind::activated, two).is_chosen);
        click(200, 200);
        EXPECT_TRUE(desk.next(input_kind::activated, one).is_chosen);
    }

    // A click is the user's choice, even when the program has just activated a window that isn't shown.
    const auto hidden = desk.open(three, {300, 420, 600, 600}, surface_kind::window, nullptr, red);
    hidden->activate();
    click(600, 200);
    EXPECT_TRUE(desk.next(input_kind::activated, two).is_chosen);

    // A window that is shown without being activated doesn't take the focus.
    const auto third = desk.open(three, {300, 420, 600, 600}, surface_kind::tool, one, red);
    third->show(surface_state::normal, false);
    EXPECT_TRUE(desk.shows(400, 500, red));
    wait_a_moment();
    EXPECT_FALSE(desk.came(input_kind::activated, three));
}

// The user has just begun to work in another program: a dialog of this one must not take the focus.
TEST(X11Windows, WhatOpensByItselfLeavesTheFocusToAnotherProgram) {
    desktop desk;
    const auto window = desk.show(one, {100, 100, 400, 400});
    // A connection of its own makes the test a second X11 client, so its window belongs to another
    // program as far as the server can tell.
    xcb_connection_t* const other_program = xcb_connect(nullptr, nullptr);
    const xcb_window_t other = xcb_generate_id(other_program);
    xcb_create_window(other_program, 0, other,
                      xcb_setup_roots_iterator(xcb_get_setup(other_program)).data->root, 500, 100, 300, 200,
                      0, XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
    xcb_map_window(other_program, other);
    // xcb keeps requests in a buffer. Without the flush the window might not appear, and the wait
    // for the lost focus would be in vain.
    xcb_flush(other_program);
    desk.next(input_kind::deactivated, one);
    click(200, 200);
    desk.next(input_kind::activated, one);
    // The key press and the switch are in one command, so the last action of the user in this
    // program is very recent when the dialog opens.
    run("xdotool key x windowactivate " + std::to_string(other));
    desk.next(input_kind::deactivated, one);
    const auto question = desk.open(two, {200, 450, 500, 600}, surface_kind::dialog, one, red);
    question->show(surface_state::normal, true);
    // The dialog must still be visible: it is denied the focus, not its place on the screen.
    EXPECT_TRUE(desk.shows(300, 500, red));
    window->activate();
    wait_a_moment();
    EXPECT_FALSE(desk.came(input_kind::activated, one));
    EXPECT_FALSE(desk.came(input_kind::activated, two));
    // The connection is closed after the checks, because the server then destroys its window and
    // the focus could return to this program.
    xcb_disconnect(other_program);
}

// If the window lost the focus for that moment, keys would be lost.
TEST(X11Windows, KeepTheFocusWhenTheyAreHiddenForAMoment) {
    desktop desk;
    const auto window = desk.show(one, {100, 100, 400, 400});
    desk.forget_inputs();
    // Both ways of vanishing are followed at once by the return, so neither the lost focus nor a
    // change of state may be reported.
    for (const surface_state state : {surface_state::hidden, surface_state::iconic}) {
        window->show(state, false);
        window->show(surface_state::normal, true);
        wait_a_moment();
        EXPECT_FALSE(desk.came(input_kind::deactivated, one));
        EXPECT_FALSE(desk.came(input_kind::state, one));
    }
    EXPECT_TRUE(desk.shows(200, 200, blue));
    // The counterpart: with no show after it, the hiding has to be reported as a loss of focus. A
    // surface that held the report back for good would fail here.
    window->show(surface_state::hidden, false);
    desk.next(input_kind::deactivated, one);
}

TEST(X11Windows, ModalWindowStaysAboveItsOwner) {
    desktop desk;
    const auto owner = desk.show(one, {200, 100, 800, 600}, surface_kind::window, nullptr, blue);
    const auto dialog = desk.open(two, {300, 200, 600, 400}, surface_kind::dialog, one, red);
    dialog->modal(true);
    dialog->show(surface_state::normal, true);
    desk.next(input_kind::activated, two);
    desk.forget_inputs();
    // The point is in the owner but outside the dialog, which begins at 300, 200.
    click(250, 150);
    desk.next(input_kind::button_down, one);  // platform/gui ignores it, as the window is disabled
    owner->activate();
    wait_a_moment();
    // Owner and dialog overlap here, so blue would mean that the click or the call of activate had
    // raised the owner.
    EXPECT_TRUE(desk.shows(450, 300, red));
    run("xdotool key a");
    desk.next(input_kind::key_down, two);
}

// A dialog that another thread opens has no owner.
TEST(X11Windows, ModalWindowWithoutAnOwnerBlocksNoOther) {
    desktop desk;
    const auto other = desk.show(one, {200, 100, 800, 600}, surface_kind::window, nullptr, blue);
    const auto dialog = desk.open(two, {300, 200, 600, 400}, surface_kind::dialog, nullptr, red);
    dialog->modal(true);
    dialog->show(surface_state::normal, true);
    desk.next(input_kind::activated, two);
    desk.forget_inputs();
    // The same click as in the test above, but the dialog names no owner: the other window becomes
    // active and gets the key.
    click(250, 150);
    desk.next(input_kind::activated, one);
    run("xdotool key a");
    desk.next(input_kind::key_down, one);
}

TEST(X11Windows, PanelStaysAboveAnOwnerThatComesLater) {
    desktop desk;
    // The panel names its owner by a handle that has no surface yet. The tie has to be made when
    // the owner appears, or the owner would cover the panel at 300, 200.
    const auto panel = desk.show(two, {220, 120, 400, 250}, surface_kind::tool, one, red);
    const auto owner = desk.show(one, {200, 100, 800, 600}, surface_kind::window, nullptr, blue);
    owner->activate();
    wait_a_moment();
    EXPECT_TRUE(desk.shows(300, 200, red));
}

TEST(X11Windows, StandWhereTheProgramPutsThem) {
    // Runs with and without a window manager, since the order is asked for in one case from the
    // manager and in the other from the server.
    for (const bool managed : {true, false}) {
        desktop desk({.manager = managed});
        const auto low = desk.show(one, {200, 100, 600, 400}, surface_kind::window, nullptr, blue);
        const auto high = desk.show(two, {300, 200, 700, 500}, surface_kind::window, nullptr, red);
        high->stack_behind(one);
        EXPECT_TRUE(desk.shows(450, 300, blue));
        high->stack_behind(HWND_TOP);
        EXPECT_TRUE(desk.shows(450, 300, red));
        high->stack_behind(HWND_BOTTOM);
        EXPECT_TRUE(desk.shows(450, 300, blue));
        high->topmost(true);
        high->stack_behind(HWND_TOP);
        low->stack_behind(HWND_TOP);
        // Red is already on the screen before low is raised, so a check without a pause could pass
        // on the old picture. With a manager the topmost window stays above, without one the
        // window raised last wins.
        wait_a_moment();
        EXPECT_TRUE(desk.shows(450, 300, managed ? red : blue));
    }
}

TEST(X11Windows, PopupTakesClicksOutside) {
    desktop desk;
    const auto window = desk.show(one, {100, 100, 400, 400});
    const auto menu = desk.open(two, {150, 350, 300, 600}, surface_kind::popup, one, green);
    menu->show(surface_state::normal, false);
    menu->grab_pointer(true);
    EXPECT_TRUE(desk.shows(200, 500, green));
    // The grab may take effect with a delay, so the pointer is moved again on each try. Two
    // different points are used because a pointer that stays where it is causes no input.
    EXPECT_TRUE(eventually([&] {
        run("xdotool mousemove 700 500 mousemove 701 500");
        return desk.came(input_kind::pointer_moved, two);
    }));
    desk.forget_inputs();
    click(700, 500);
    EXPECT_EQ(desk.next(input_kind::button_down, two).on_screen, (draw::point{700, 500}));
    click(110, 110);  // the program's other windows get clicks on them
    EXPECT_EQ(desk.next(input_kind::button_down, one).on_screen, (draw::point{110, 110}));
    run("xdotool key Down");  // the menu doesn't take the focus
    EXPECT_EQ(desk.next(input_kind::key_down, one).key, VK_DOWN);
    // Hiding the popup must also end its grab, or the click outside would still reach it.
    menu->show(surface_state::hidden, false);
    desk.forget_inputs();
    wait_a_moment();
    click(700, 500);
    wait_a_moment();
    EXPECT_FALSE(desk.came(input_kind::button_down, two));
}

TEST(X11Windows, PointerButtonsAndWheel) {
    desktop desk;
    const auto window = desk.show(one, {100, 100, 400, 400});
    window->pointer(0x7F01);
    desk.forget_inputs();
    click(150, 160, 3);
    const gui::input pressed = desk.next(input_kind::button_down, one);
    // The right button is 3 for X11 and 2 in the input. The modifiers include the button that is
    // just going down, and no longer include it when it comes up.
    EXPECT_EQ(pressed.button, 2);
    EXPECT_EQ(pressed.modifiers, MK_RBUTTON);
    EXPECT_EQ(desk.next(input_kind::button_up, one).modifiers, 0);
    run("xdotool keydown shift click 5 keyup shift");
    const gui::input turned = desk.next(input_kind::wheel, one);
    // One step of the wheel is 120, as in Windows, and negative when it turns down.
    EXPECT_EQ(turned.wheel, -120);
    EXPECT_EQ(turned.modifiers, MK_SHIFT);
    // While a button is down the window gets all moves, wherever the pointer is.
    run("xdotool mousemove 300 300 mousedown 1 mousemove 700 600 mouseup 1");
    EXPECT_EQ(desk.next(input_kind::button_up, one).on_screen, (draw::point{700, 600}));
    // The pointer has long been outside the window, but the window counts as left only once the
    // button is up.
    desk.next(input_kind::pointer_left, one);
    EXPECT_TRUE(eventually([&] { return desk.screen().pointer_place() == draw::point{700, 600}; }));
    desk.screen().move_pointer({123, 321});
    EXPECT_TRUE(eventually([&] { return run("xdotool getmouselocation").starts_with("x:123 y:321"); }));
}

// Displays with finer pixels, with fewer colours, and without shared memory.
TEST(X11Windows, OtherDisplays) {
    {
        desktop desk({.resources = "Xft.antialias: 1\nXft.dpi:\t144\n"});
        const auto window = desk.show(one, {101, 100, 302, 201});
        EXPECT_EQ(window->scale(), 1.5);
        // The place is in units and the area in pixels: 302 - 101 = 201 units make 301.5, rounded
        // to 302, and 201 - 100 = 101 units make 151.5, rounded to 152.
        EXPECT_EQ(window->area(), (draw::size{302, 152}));
        EXPECT_EQ(desk.screen().monitors().at(0).whole, (draw::rectangle{0, 0, 667, 467}));
        click(300, 225);
        // Dividing 300 by 1.5 would give 200. The expected 199 fits a count from the window's
        // corner: 101 units are 151.5 pixels, rounded to 152, and the remaining 148 pixels are 98
        // whole units, so 101 + 98 = 199.
        EXPECT_EQ(desk.next(input_kind::button_down, one).on_screen, (draw::point{199, 150}));
        wait_a_moment();
        EXPECT_FALSE(desk.came(input_kind::placed, one));
    }
    {
        // Three settings: a text, a colour, and a resolution of 144 dpi, which is stored as 144 * 1024.
        using namespace std::string_literals;
        // The text contains zero bytes, so it needs the s suffix: a string made from a plain
        // literal would end at the first of them.
        const std::string settings =
            "\0\0\0\0\1\0\0\0\3\0\0\0"
            "\1\0\5\0Theme\0\0\0\0\0\0\0\2\0\0\0ab\0\0"
            "\2\0\4\0Grey\0\0\0\0\1\2\3\4\5\6\7\10"
            "\0\0\7\0Xft/DPI\0\0\0\0\0\0\100\2\0"s;
        desktop desk({.manager = false, .settings = settings});
        EXPECT_EQ(desk.screen().scale(), 1.5);
        // Works because the resolution is the last setting and its value takes the last four
        // bytes. A setting added behind it would break this line.
        desk.set_settings(settings.substr(0, settings.size() - 4) + "\0\0\3\0"s);  // 192 dpi
        EXPECT_TRUE(eventually([&] { return desk.screen().scale() == 2; }));
        // The settings are cut off after 30 bytes, before the resolution. Reading them must end
        // there and leave the scale at 1.
        EXPECT_EQ(desktop({.manager = false, .settings = settings.substr(0, 30)}).screen().scale(), 1);
    }
    {
        desktop desk({.server = {"-extension", "MIT-SHM"}});
        // At four bytes a pixel the window's 1000 by 600 pixels are 2,400,000 bytes, which have to
        // go through the connection here. The last of the four paints must be the one that
        // remains.
        const auto window = desk.show(one, {0, 0, 1000, 600}, surface_kind::bare);
        for (const std::uint32_t colour : {green, red, blue, green}) desktop::paint(*window, colour);
        EXPECT_TRUE(desk.shows(3, 3, green));
        EXPECT_TRUE(desk.shows(999, 599, green));
    }
    {
        desktop desk({.depth = 16, .manager = false});
        const auto window = desk.open(one, {100, 100, 401, 401}, surface_kind::window, nullptr, 0xFFFF8000);
        window->show(surface_state::normal, true);
        desk.next(input_kind::activated, one);
        // The red 0xFF becomes 31 and the green 0x80 becomes 32, so the pixel is 31 * 2048 + 32 *
        // 32 = 0xFC00. The width of 301 pixels gives rows of 602 bytes, no multiple of four, and a
        // slip in the rows would show at the last pixel.
        EXPECT_TRUE(desk.shows(400, 400, 0xFC00));  // colours have 5, 6 and 5 bits
    }
}

TEST(X11Windows, StayWithinReachWhenTheScaleGrows) {
    desktop desk({.resources = "Xft.dpi: 96\n"});
    // At a scale of 1.5 the 660 by 500 units would be 990 by 750 pixels, more than the screen's
    // height of 700. The place told with the new scale must therefore be smaller.
    const auto window = desk.show(one, {300, 100, 960, 600});
    desk.forget_inputs();
    desk.set_resources("Xft.dpi: 144\n");
    const gui::input told = desk.next(input_kind::rescaled, one);
    window->place(told.place);
    desktop::paint(*window, green);
    EXPECT_TRUE(eventually([&] { return desk.pixel(500, 640) == (green & 0xFFFFFF); }));
    EXPECT_LE(window->area().width, 1000);
    EXPECT_TRUE(desk.screen().monitors().at(0).work.contains(told.place));
    // The window's frame is within the screen, too: its close button works.
    desk.forget_inputs();
    run("xdotool mousemove 990 10 click 1");
    desk.next(input_kind::close, one);
}

// Until the program paints the new part, it has the colour of the corner that was painted last.
TEST(X11Windows, GrowInTheColourThatTheyHaveNow) {
    desktop desk;
    const auto window = desk.show(one, {100, 100, 400, 300});
    window->title(u"Dark");
    desktop::paint(*window, green);
    EXPECT_TRUE(desk.shows(399, 299, green));
    run("xdotool windowsize --sync " + number_of("Dark") + " 600 400");
    // The window now reaches to 700, 500, and no paint call follows the change of size. The window
    // was blue before it was green, so a background kept from the first paint would be noticed.
    EXPECT_TRUE(desk.shows(690, 490, green));
}

TEST(X11Windows, LostDisplayIsTold) {
    desktop desk;
    const auto window = desk.show(one, {100, 100, 400, 400});
    desk.end_server();
    // No handle is given, as the loss concerns the whole display and not one window.
    desk.next(input_kind::display_lost);
    // Calls for a lost display do nothing.
    window->place({0, 0, 900, 600});
    desktop::paint(*window, green);
    EXPECT_EQ(desk.screen().fetch("text/plain;charset=utf-8"), std::nullopt);
    // The list keeps an entry, so code that takes the first monitor, as these tests do with at(0),
    // still works after the loss.
    EXPECT_FALSE(desk.screen().monitors().empty());
}

TEST(X11Windows, TwoSessionsHaveWindowsAtOnce) {
    desktop desk;
    const auto work = [&](int thread) {
        // The surfaces of a round are destroyed at its end, on the thread that opened them, while
        // the other thread is still opening and painting its own.
        for (int round = 0; round < 40; ++round) {
            std::vector<std::unique_ptr<gui::surface>> windows;
            for (int i = 0; i < 3; ++i) {
                const int left = 20 + thread * 480 + i * 100;
                // The numbers don't collide: i stays below 8, and round * 8 + i is at most 314,
                // below 0x1000. Thread 1, round 2 and i = 1 give 0x21011.
                windows.push_back(desk.open(window_number(0x20000 + thread * 0x1000 + round * 8 + i),
                                            {left, 100, left + 80, 200 + round}, surface_kind::tool));
                windows.back()->show(surface_state::normal, true);
                windows.back()->place({left, 100, left + 90, 300 - round});
                desktop::paint(*windows.back(), green);
            }
        }
    };
    std::thread other(work, 1);
    work(0);
    // Both threads use the same desk by reference, so the second one has to end before the desk
    // does.
    other.join();
    // One more window has to appear after all the opening and closing, which shows that the
    // connection still works.
    const auto last = desk.show(one, {100, 100, 400, 400}, surface_kind::window, nullptr, red);
}
