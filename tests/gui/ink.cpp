/*
 * Draws on ink controls with a simulated pen and checks the strokes they keep, the notifications
 * they send, the text they read and how they look. Pen moves go to the memory screen in screen
 * places, and the user object then waits until the windows have dealt with them. Two fixtures each
 * put one control on a form, with a listener that writes down the codes in order and can refuse
 * one of them. In the expected texts, -950 stands for a stroke, -951 for a gesture, and -952 with
 * -953 for a change of the selection.
 */
#include <gtest/gtest.h>

#include "form.h"
#include "gui/controls/button/button.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/ink/inkedit.h"
#include "gui/controls/ink/inkpicture.h"
#include "gui/controls/ink/penhold.h"
#include "ink/curve.h"
#include "listener.h"
#include "strokefont.h"

namespace {

using namespace gui;
using namespace tests;

// Draws with a pen, as a user does. Places are relative to the window.
struct pen_user {
    HWND window;
    user& by;
    pointing end = pointing::pen;

    // Adds the window's corner on the screen and a quarter of a pixel, so that a control which
    // rounds to whole pixels would be found out.
    void go(draw::point to, int pressure = 16384) const {
        POINT corner{};
        ClientToScreen(window, &corner);
        memory_screen::get()->move_pen({to.x + corner.x + 0.25, to.y + corner.y + 0.25, pressure}, end);
    }
    // Goes to the first place before pressing, so the stroke doesn't start where the pen was last.
    // A single place makes a tap. The list must not be empty.
    void draw(const std::vector<draw::point>& places) const {
        go(places.front());
        memory_screen::get()->press(1);
        for (const draw::point each : places) go(each);
        memory_screen::get()->release(1);
        by.wait();
    }
};

struct sheet_on_form {
    explicit sheet_on_form(const ink_picture::settings& how = {}) : told(form.window) {
        // Set in the body of the constructor, when events and refused, which are declared after
        // the listener, already exist.
        told.answers = [this](const NMHDR& header) -> LRESULT {
            // Changes of size are answered but not written down, as they would get between the
            // events that the tests compare.
            if (header.code == INN_SIZE) return 0;
            events += std::to_string(header.code);
            if (header.code == INN_GESTURE)
                events += '=' + std::to_string(reinterpret_cast<const NMINKGESTURE&>(header).kind);
            events += ' ';
            // An answer other than 0 refuses the event. As long as refused is 0, none of these
            // codes matches it.
            return header.code == refused;
        };
        ink_picture::set(sheet, how);
    }
    std::size_t count() const { return ink_picture::strokes(sheet).size(); }

    // The order of the members matters: the listener and the sheet need the form's window, and the
    // pen copies the handle of the sheet.
    tests::form form;
    tests::user user;
    listener told;
    HWND sheet = form.add(u"inkpicture", WS_BORDER, u"", {10, 10, 310, 210});
    pen_user pen{sheet, user};
    std::string events;
    int refused = 0;
};

TEST(InkPictures, PensDrawWithPressureBetweenPixels) {
    sheet_on_form on({.pen = {.width = 106}});
    on.pen.go({20, 20}, 8000);
    memory_screen::get()->press(1);
    for (int x = 20; x <= 120; x += 20) on.pen.go({x, 20}, x * 200);  // the window gets one message for all
    memory_screen::get()->release(1);
    on.user.wait();
    ASSERT_EQ(on.count(), 1u);
    const auto points = ink_picture::strokes(on.sheet)[0].points();
    // The pen stops at six places, x from 20 to 120, so the control must also fetch those that it
    // got no message of its own for.
    EXPECT_GE(points.size(), 6u);
    EXPECT_EQ(points.front(), (ink::point{536, 536, 8000}));  // 20.25 pixels in 0.01 mm
    // The last move went to 120 with a pressure of 120 * 200.
    EXPECT_EQ(points.back().pressure, 24000);
    // A mouse has no pressure, so its stroke must get the usual one.
    on.user.drag({on.sheet, {20, 60}}, {on.sheet, {80, 60}});
    EXPECT_EQ(ink_picture::strokes(on.sheet)[1].points().back().pressure, ink::usual_pressure);
    EXPECT_EQ(on.events, "-950 -950 ");
}

TEST(InkPictures, ErasesByModeAndWithTheOtherEndOfThePen) {
    const ink_picture::settings plain{}, automatic{.auto_erase = true},
        touched{.mode = ink_picture::mode::erase, .eraser = ink::eraser::touched};
    sheet_on_form on;
    const auto lines = [&] {
        // The settings and the end of the pen are put back before the lines are drawn. Otherwise
        // those of the last row could erase instead of draw.
        ink_picture::set(on.sheet, plain);
        ink_picture::show(on.sheet, {});
        on.pen.end = pointing::pen;
        for (const int y : {40, 80}) on.pen.draw({{20, y}, {200, y}});
    };
    struct row {
        const ink_picture::settings& how;
        pointing end;
        std::size_t left;
    };
    // The stroke at x 100 crosses both lines. Where it draws, it is the third stroke. Where it
    // erases whole strokes, none is left. Where it erases only what it touches, each line falls
    // into two pieces, which makes four.
    for (const row& row : {row{plain, pointing::eraser, 3}, row{automatic, pointing::eraser, 0},
                           row{automatic, pointing::pen, 3}, row{touched, pointing::pen, 4}}) {
        lines();
        ink_picture::set(on.sheet, row.how);
        on.pen.end = row.end;
        on.pen.draw({{100, 20}, {100, 100}});
        EXPECT_EQ(on.count(), row.left);
    }
}

TEST(InkPictures, InkKeepsItsColourOnAPicture) {
    sheet_on_form on({.pen = {.colour = draw::white, .width = 500},
                      .always_readable = true,
                      .fit = ink_picture::fit::corner});
    // The picture covers 100 by 100 pixels in the corner, and the line from 40 to 160 runs beyond
    // it. At 70 the white ink lies on black and can stay white. At 130 it lies on the bare sheet,
    // where it has to change to be seen.
    ink_picture::show_picture(on.sheet, std::make_shared<draw::picture>(draw::size{100, 100}, draw::black));
    on.pen.draw({{40, 50}, {160, 50}});
    EXPECT_EQ(on.user.picture(on.sheet).at({70, 51}), draw::white);
    EXPECT_NE(on.user.picture(on.sheet).at({130, 51}), draw::white) << "where it could not be seen";
}

TEST(InkPictures, SelectsMovesAndDeletes) {
    sheet_on_form on;
    for (const int y : {40, 80, 120}) on.pen.draw({{60, y}, {100, y}});
    on.events.clear();
    ink_picture::set(on.sheet, {.mode = ink_picture::mode::select});
    // The loop surrounds the lines at 40 and 80, but not the one at 120.
    on.pen.draw({{40, 20}, {140, 20}, {140, 100}, {40, 100}});
    EXPECT_EQ(std::exchange(on.events, ""), "-952 -953 ");
    const int before = ink_picture::strokes(on.sheet)[0].points()[0].x;
    on.pen.draw({{80, 60}, {90, 60}});
    // The drag starts inside the selection and goes 10 pixels to the right, which is about 265 in
    // units of 0.01 mm.
    EXPECT_NEAR(ink_picture::strokes(on.sheet)[0].points()[0].x, before + 265, 1);
    on.user.press("Delete");
    // Both selected lines are gone, and the one at 120 is left.
    EXPECT_EQ(on.count(), 1u);
    on.pen.draw({{80, 121}});
    // Since the loop there were a move, a deletion and a tap on the remaining line, but only two
    // changes of the selection.
    EXPECT_EQ(std::exchange(on.events, ""), "-952 -953 -952 -953 ");
    on.pen.draw({{200, 21}});
    on.pen.draw({{200, 21}});
    // The first tap on an empty place ends the selection. The second finds nothing selected and
    // must send nothing.
    EXPECT_EQ(on.events, "-952 -953 ");
}

TEST(InkPictures, EventsRefuseStrokesAndTaps) {
    using ink_picture::collects;
    struct row {
        ink_picture::collects what;
        int refused;
        std::vector<draw::point> places;
        const char* events;
        std::size_t left;
    };
    const std::vector<draw::point> tap{{50, 50}}, line{{50, 50}, {90, 50}};
    // Where only ink is collected, a tap is a dot. Where both are, a tap is a gesture of kind 1
    // and leaves no ink, unless the gesture is refused: then it is offered again as a stroke. A
    // line that is no known gesture stays as ink, or is told as kind 0 and dropped where only
    // gestures are collected.
    for (const row& row :
         {row{collects::ink, 0, tap, "-950 ", 1}, row{collects::ink, INN_STROKE, line, "-950 ", 0},
          row{collects::both, 0, tap, "-951=1 ", 0}, row{collects::both, 0, line, "-950 ", 1},
          row{collects::both, INN_GESTURE, tap, "-951=1 -950 ", 1},
          row{collects::gestures, 0, line, "-951=0 ", 0}}) {
        sheet_on_form on({.collects = row.what});
        on.refused = row.refused;
        on.pen.draw(row.places);
        EXPECT_EQ(on.events, row.events);
        EXPECT_EQ(on.count(), row.left) << row.events;
    }
    // Two taps at one place in quick succession: the second is told as kind 2 and not as another
    // 1.
    sheet_on_form on({.collects = collects::both});
    on.pen.draw(tap);
    on.pen.draw(tap);
    EXPECT_EQ(on.events, "-951=1 -951=2 ");
}

// The control must not use its own data after a notification in which its window was destroyed.
// The loops expect no values; they only have to get through without a crash.
TEST(InkPictures, EveryEventMayEndTheWindow) {
    for (const int code : {INN_STROKE, INN_GESTURE, INN_SELCHANGING, INN_SELCHANGED})
        for (const auto mode : {ink_picture::mode::draw, ink_picture::mode::select}) {
            sheet_on_form on({.collects = ink_picture::collects::both});
            // Gives the selecting mode a line that the tap at (60, 41) can hit, so that there is a
            // selection to tell about.
            on.pen.draw({{40, 40}, {80, 40}});
            ink_picture::set(on.sheet, {.collects = ink_picture::collects::both, .mode = mode});
            on.told.answers = [&](const NMHDR& header) -> LRESULT {
                // DestroyWindow returns a value other than 0 when it succeeds, so the event is
                // refused as well as the window destroyed.
                return header.code == code && DestroyWindow(header.hwndFrom);
            };
            on.pen.draw({{60, 41}});
            on.pen.draw({{20, 60}, {90, 70}});
        }
    sheet_on_form on;
    // The click reaches the form as a command and not through the listener, so this way of ending
    // the window needs its own case.
    on.form.also = [&](HWND from, int code) {
        if (code == BN_CLICKED) DestroyWindow(from);
    };
    on.pen.draw({{40, 40}, {80, 40}});
    EXPECT_FALSE(IsWindow(on.sheet));

    // A press that makes another window take the mouse leaves no dot.
    sheet_on_form other;
    // Takes the mouse away while the pen is still down, before the stroke could be finished.
    other.form.also = [&](HWND, int code) {
        if (code == BN_CLICKED) SetCapture(other.form.window);
    };
    other.pen.draw({{40, 40}});
    ReleaseCapture();
    EXPECT_EQ(other.count(), 0u);
}

TEST(InkPictures, QuickCurvesHaveNoCorners) {
    // A circle of 12 points becomes round, and a sharp turn stays sharp.
    std::vector<ink::point> circle;
    // Steps of 0.5236 are 30 degrees, and the last point closes the circle.
    for (int i = 0; i <= 12; ++i)
        circle.push_back(
            {static_cast<int>(3000 * std::cos(i * 0.5236)), static_cast<int>(3000 * std::sin(i * 0.5236))});
    // Straight lines between the points would come as near as 3000 * cos(15°), about 2898, to the
    // middle. A tolerance of 60 therefore fails unless the curve bends outwards.
    for (const ink::point& each : ink::curve_through(circle))
        EXPECT_NEAR(std::hypot(each.x, each.y), 3000, 60);
    const std::vector<ink::point> turn{{0, 0}, {1000, 0}, {0, 10}};
    // A smooth curve through the turn would swing out beyond 1000 before it came back.
    for (const ink::point& each : ink::curve_through(turn)) EXPECT_LE(each.x, 1000);
}

// Row by row: ink on a picture, ink without pressure, transparent ink; a selecting loop, selected ink,
// disabled ink; an ink edit with ink that waits to be read, one without the focus, one in a dark theme.
TEST(InkPictures, LookAlike) {
    form form({700, 520});
    user user;
    const stroke_font font;
    std::vector<ink::stroke> name;
    font.write(name, "Ada L.", 800, 1700);
    const auto sheet = [&](int place, const ink_picture::settings& how, std::uint32_t style = 0) {
        // Three sheets stand in a row: place 4 is the second of the second row, at x 240 and y
        // 180.
        const int x = 10 + place % 3 * 230, y = 10 + place / 3 * 170;
        const HWND made = form.add(u"inkpicture", WS_BORDER | style, u"", {x, y, x + 220, y + 160});
        ink_picture::set(made, how);
        ink_picture::show(made, name);
        return made;
    };
    // Draws a wave from left to right with growing pressure, from 0 up to 32400 at step 12, so
    // that the pictures show how the width follows it.
    const auto draws = [&](HWND window, int from, int last, bool lifts = true) {
        const pen_user pen{window, user};
        pen.go({from, 100}, 100);
        memory_screen::get()->press(1);
        for (int step = 0; step <= last; ++step)
            pen.go({from + step * 12, 110 + static_cast<int>(30 * std::sin(step * 0.7))}, step * 2700);
        // Without lifting, the stroke stays unfinished, as it must for a loop that is still being
        // drawn.
        if (lifts) memory_screen::get()->release(1);
        user.wait();
    };
    const HWND first =
        sheet(0, {.pen = {.colour = {0, 60, 160}, .width = 120}, .fit = ink_picture::fit::centred});
    const auto ground = std::make_shared<draw::picture>(draw::size{160, 110}, draw::colour{255, 236, 190});
    ink_picture::show_picture(first, ground);
    draws(first, 30, 12);
    draws(sheet(1, {.pen = {.colour = {0, 60, 160}, .width = 120, .ignores_pressure = true}}), 30, 12);
    draws(sheet(2, {.pen = {.colour = {255, 210, 0},
                            .width = 500,
                            .height = 100,
                            .tip = ink::pen_tip::rectangular,
                            .transparency = 128}}),
          30, 12);
    const HWND selecting = sheet(4, {.mode = ink_picture::mode::select});
    // The loop goes around only a part of the name, so the picture shows selected ink beside ink
    // that isn't.
    pen_user{selecting, user}.draw({{20, 20}, {110, 20}, {110, 90}, {20, 90}});
    sheet(5, {}, WS_DISABLED);
    const HWND text = form.add(u"inkedit", ES_MULTILINE | WS_BORDER, u"Written before", {10, 350, 340, 510});
    // Keeps the ink waiting, as it would otherwise turn into text before the picture is taken.
    ink_edit::set(text, {.reads_by_itself = false});
    draws(text, 30, 12);
    form.add(u"inkedit", ES_MULTILINE | WS_BORDER, u"Without the focus", {350, 350, 690, 510});
    // Drawn last, because the pen stays down until both pictures are taken and no other sheet
    // could be drawn on meanwhile.
    const HWND looping = sheet(3, {.mode = ink_picture::mode::select});
    draws(looping, 30, 12, false);
    expect_picture(form.picture(1), "ink");
    expect_picture(form.picture(1.5), "ink-fine");
    memory_screen::get()->release(1);
}

// Like the fixture for sheets, but it writes down each code that arrives and adds no kind to
// gestures. A pause of 1 has ink read almost at once. Tests that need it to wait set 60000, which
// doesn't run out while they run.
struct page_of_ink {
    explicit page_of_ink(const ink_edit::settings& how = {.pause = 1}) : told(form.window) {
        told.answers = [this](const NMHDR& header) -> LRESULT {
            events += std::to_string(header.code) + ' ';
            return header.code == refused;
        };
        ink_edit::set(edit, how);
    }

    tests::form form{{700, 300}};
    tests::user user;
    listener told;
    HWND edit = form.add(u"inkedit", ES_MULTILINE | ES_AUTOVSCROLL | WS_BORDER, u"", {10, 10, 690, 290});
    pen_user pen{edit, user};
    std::string events;
    int refused = 0;
};

TEST(InkEdits, WritingBecomesText) {
    const stroke_font font;
    ASSERT_FALSE(font.empty()) << "install hershey-fonts-data";
    page_of_ink on;
    SetWindowTextW(on.edit, u"To: x");
    SendMessageW(on.edit, EM_SETSEL, 5, 5);
    // Turns a text into strokes of the font and draws them one by one with the pen. The font works
    // in ink units, so each point is divided by per_pixel to get a place in the window.
    const auto write = [&](const char* text, int y = 1500) {
        std::vector<ink::stroke> strokes;
        font.write(strokes, text, 800, y);
        for (const ink::stroke& each : strokes) {
            std::vector<draw::point> places;
            for (const ink::point& at : each.points())
                places.push_back(
                    {static_cast<int>(at.x / ink::per_pixel), static_cast<int>(at.y / ink::per_pixel)});
            on.pen.draw(places);
        }
    };
    // With a short pause, reading could start between two strokes of the sentence.
    ink_edit::set(on.edit, {.pause = 60000});
    write("Please send the boxes");
    EXPECT_EQ(ink_edit::state(on.edit), ink_edit::status::collecting);
    ink_edit::set(on.edit, {.pause = 1});
    on.user.wait_for([&] { return ink_edit::state(on.edit) == ink_edit::status::idle; });
    // The caret stood behind the x, so a space has been put between the old text and the new.
    EXPECT_EQ(text_of(on.edit), u"To: x Please send the boxes");
    EXPECT_TRUE(on.events.ends_with("-954 ")) << on.events;
    // When the user leaves the field, its text is read at once and not after the pause.
    ink_edit::set(on.edit, {.pause = 60000});
    write("Delivered");
    SetFocus(on.form.window);
    EXPECT_EQ(text_of(on.edit), u"To: x Please send the boxes Delivered");

    SetWindowTextW(on.edit, u"");
    const char* const lines[] = {"The driver has a key", "Thanks for your help", "before Monday morning"};
    // The lines stand 1300 units apart, at 1200, 2500 and 3800, and must come out as three lines
    // of text.
    for (int i = 0; i < 3; ++i) write(lines[i], 1200 + i * 1300);
    // The pause is still 60000, so the text can only come from this call, which returns after it
    // has been put in.
    EXPECT_TRUE(ink_edit::read_now(on.edit));
    EXPECT_EQ(text_of(on.edit), u"The driver has a key\r\nThanks for your help\r\nbefore Monday morning");
}

// Ink that can't be read as text is read again with the next stroke, or when the program asks for it.
TEST(InkEdits, InkThatIsNoTextStays) {
    // An upright line looks like a 1, which is not among these letters, so reading it must fail.
    page_of_ink on({.pause = 1, .letters = "23456789"});
    on.pen.draw({{100, 50}, {100, 90}});
    // Waits for the reading first. The state is collecting before it as well as after it, so
    // waiting for that alone would end at once.
    on.user.wait_for([&] { return ink_edit::state(on.edit) == ink_edit::status::reading; });
    on.user.wait_for([&] { return ink_edit::state(on.edit) == ink_edit::status::collecting; });
    SetFocus(on.form.window);
    EXPECT_EQ(ink_edit::state(on.edit), ink_edit::status::collecting);
    EXPECT_FALSE(ink_edit::read_now(on.edit));
    // New letters alone don't start another reading, so the text is still empty here.
    ink_edit::set(on.edit, {.pause = 1, .letters = "0123456789"});
    EXPECT_EQ(text_of(on.edit), u"");
    // The second line has the first one read along with it, which gives 11 and not a single 1.
    on.pen.draw({{112, 50}, {112, 90}});
    on.user.wait_for([&] { return ink_edit::state(on.edit) == ink_edit::status::idle; });
    EXPECT_EQ(text_of(on.edit), u"11");
    // With no ink left, there is nothing that could fail to be read.
    EXPECT_TRUE(ink_edit::read_now(on.edit));
}

TEST(InkEdits, GesturesTypeAndCanBeRefused) {
    struct row {
        std::vector<draw::point> places;
        const char16_t* after;
    };
    // Going left erases a character, going right types a space, up and then right a tab, and down
    // and then left a new line. The last two rows repeat the corners with other lengths of their
    // sides.
    const std::vector<row> rows{{{{300, 100}, {200, 100}}, u"a"},
                                {{{200, 100}, {300, 100}}, u"ab "},
                                {{{200, 200}, {200, 160}, {300, 160}}, u"ab\t"},
                                {{{300, 100}, {300, 140}, {200, 140}}, u"ab\r\n"},
                                {{{200, 200}, {200, 120}, {280, 120}}, u"ab\t"},
                                {{{300, 100}, {300, 180}, {220, 180}}, u"ab\r\n"}};
    // Each gesture is tried accepted and refused. A refused one leaves the text alone and becomes
    // a stroke, so -950 follows -951 and the ink waits.
    for (const int refused : {0, INN_GESTURE})
        for (const row& row : rows) {
            page_of_ink on({.pause = 60000});
            SetWindowTextW(on.edit, u"ab");
            SendMessageW(on.edit, EM_SETSEL, 2, 2);
            on.refused = refused;
            on.pen.draw(row.places);
            EXPECT_EQ(text_of(on.edit), refused ? u"ab" : row.after);
            EXPECT_EQ(ink_edit::state(on.edit),
                      refused ? ink_edit::status::collecting : ink_edit::status::idle);
            EXPECT_EQ(on.events, refused ? "-951 -950 " : "-951 ");
            // Ink left over from a refused gesture would be read when the field loses the focus.
            ink_edit::drop_ink(on.edit);
        }
}

TEST(InkEdits, ArePlainEditsForTheMouse) {
    page_of_ink on({.pause = 60000});
    SetWindowTextW(on.edit, u"some words");
    // Selects the first word, and typing replaces it. By default the mouse must leave no ink.
    on.user.double_click({on.edit, {12, 8}});
    on.user.type(u"a few");
    EXPECT_EQ(text_of(on.edit), u"a few words");
    ink_edit::set(on.edit, {.takes_mouse = true, .pause = 60000});
    on.user.drag({on.edit, {100, 100}}, {on.edit, {130, 130}});
    EXPECT_EQ(ink_edit::state(on.edit), ink_edit::status::collecting);
    // Ink that waits belongs to the old text, so a new text must drop it and not have it added
    // later.
    SetWindowTextW(on.edit, u"another record");
    EXPECT_EQ(ink_edit::state(on.edit), ink_edit::status::idle);
    on.user.click({on.edit, {3, 8}});  // a short touch sets the caret
    on.user.type(u"> ");
    EXPECT_EQ(text_of(on.edit), u"> another record");
    // Even where the mouse draws, a double click selects a word: "another" is replaced by what is
    // typed.
    on.user.double_click({on.edit, {40, 8}});
    on.user.type(u"the last");
    EXPECT_EQ(text_of(on.edit), u"> the last record");
}

}  // namespace
