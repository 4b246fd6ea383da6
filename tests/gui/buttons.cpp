#include "gui/controls/button/button.h"

#include <gtest/gtest.h>

#include <thread>

#include "draw/draw.h"
#include "form.h"
#include "gui/controls/common.h"

namespace {

using namespace gui;
using namespace tests;

std::intptr_t checked(HWND window) { return SendMessageW(window, BM_GETCHECK, 0, 0); }

TEST(Buttons, ClickCountsWhenReleasedInside) {
    form form;
    user user;
    const HWND save = form.add(u"button", 0, u"&Save", {10, 10, 90, 34});
    user.click(u"Save");
    EXPECT_EQ(GetFocus(), save);
    EXPECT_EQ(form.told, "1:0 ");
    user.drag(save, {form.window, {200, 100}});
    EXPECT_EQ(form.told, "1:0 ");
    user.press("Space");
    SendMessageW(save, BM_CLICK, 0, 0);
    EXPECT_EQ(form.told, "1:0 1:0 1:0 ");
    EnableWindow(save, false);
    user.click(save);
    SendMessageW(save, BM_CLICK, 0, 0);
    EXPECT_EQ(form.told, "1:0 1:0 1:0 ");
}

TEST(Buttons, CountNothingThatIsPressedWhileTheyCannotBeUsed) {
    form form;
    user user;
    const HWND choice = form.add(u"button", BS_AUTOCHECKBOX, u"Choice", {10, 10, 90, 34});
    SetFocus(choice);
    user.hold_key("Space");
    EnableWindow(choice, false);
    user.let_go_key("Space");
    user.press("Space");
    EnableWindow(choice, true);
    user.wait();
    EXPECT_EQ(checked(choice), 0);
    user.hold_key("Space");
    user.click(form.add(u"edit", 0, u"", {10, 50, 90, 74}));
    user.let_go_key("Space");
    EXPECT_EQ(checked(choice), 1) << "a click elsewhere ends the press before the key is let go";
}

// While a script works, what the user does waits. A press on a button that was disabled then is lost, but an
// Enter or blank behind a typed text counts: a scanner may have sent the next code.
TEST(Buttons, CountNoPressFromATimeWhenAScriptHadDisabledThem) {
    const struct {
        const char* deeds;  // "2" is a click on the second button, " " a blank, others are letters
        const char* told;
    } cases[]{{"1", "1:0 "},  {"11", "1:0 "}, {" ", "1:0 "},   {"  ", "1:0 "},   {"x ", "1:0 1:0 "},
              {"x1", "1:0 "}, {"2", "1:0 "},  {"x2 ", "1:0 "}, {"3", "1:0 3:0 "}};
    for (const auto& each : cases) {
        form form;
        user user;
        HWND buttons[3];
        for (int i = 0; i < 3; ++i)
            buttons[i] = form.add(u"button", 0, u"Book", {10, 10 + i * 30, 90, 34 + i * 30});
        const auto work = [] { std::this_thread::sleep_for(std::chrono::milliseconds(5)); };
        form.also = [&, calls = 0](HWND, int) mutable {
            if (calls++) return;
            work();
            for (const int i : {0, 1}) EnableWindow(buttons[i], false);
            work();
            memory_screen& screen = *memory_screen::get();
            for (const char deed : std::string(each.deeds)) {
                if (deed < '1' || deed > '3') {
                    screen.type_letter(static_cast<char16_t>(deed));
                    continue;
                }
                RECT place{};
                GetWindowRect(buttons[deed - '1'], &place);
                screen.move({place.left + 5, place.top + 5});
                screen.press(1);
                screen.release(1);
            }
            work();
            for (const int i : {0, 1}) EnableWindow(buttons[i], true);
        };
        user.click(buttons[0]);
        EXPECT_EQ(form.told, each.told) << each.deeds;
    }
}

// Programs press a default button by sending it keys, although it doesn't have the focus.
TEST(Buttons, SpaceWithoutFocus) {
    form form;
    const HWND save = form.add(u"button", BS_DEFPUSHBUTTON, u"Save", {10, 10, 90, 34});
    SendMessageW(save, WM_KEYDOWN, VK_SPACE, 0);
    EXPECT_TRUE(SendMessageW(save, BM_GETSTATE, 0, 0) & button::BST_PUSHED);
    SendMessageW(save, WM_KEYUP, VK_SPACE, 0);
    EXPECT_EQ(form.told, "1:0 ");
}

TEST(Buttons, ChecksOfEachKind) {
    form form;
    user user;
    struct row {
        std::uint32_t kind;
        std::vector<int> after_clicks;
    };
    int y = 0;
    for (const row& row : {row{0, {0, 0}}, row{BS_CHECKBOX, {0, 0}}, row{BS_AUTOCHECKBOX, {1, 0, 1}},
                           row{BS_3STATE, {0, 0}}, row{BS_AUTO3STATE, {1, 2, 0, 1}}}) {
        const HWND box = form.add(u"button", row.kind, u"Box", {10, y, 200, y + 20});
        y += 22;
        for (const int expected : row.after_clicks) {
            user.click(box);
            EXPECT_EQ(checked(box), expected) << row.kind;
        }
        SendMessageW(box, BM_SETCHECK, 2, 0);
        EXPECT_EQ(checked(box), row.kind == 0                                        ? 0
                                : row.kind == BS_3STATE || row.kind == BS_AUTO3STATE ? 2
                                                                                     : 1);
    }
}

TEST(Buttons, RadioButtonsOfAGroup) {
    form form;
    user user;
    const HWND a = form.add(u"button", BS_AUTORADIOBUTTON | WS_GROUP, u"A", {10, 10, 90, 30});
    const HWND b = form.add(u"button", BS_AUTORADIOBUTTON, u"B", {10, 30, 90, 50});
    const HWND other = form.add(u"button", BS_AUTORADIOBUTTON | WS_GROUP, u"Other", {10, 50, 90, 70});
    user.click(other);
    user.click(a);
    user.click(b);
    EXPECT_EQ(checked(a), 0);
    EXPECT_EQ(checked(b), 1);
    EXPECT_EQ(checked(other), 1);
    EXPECT_EQ(form.told, "3:0 1:0 2:0 ");
    SetFocus(a);
    EXPECT_EQ(checked(a), 0) << "the focus alone chooses nothing";
}

TEST(Buttons, AGroupBoxLetsThePointerThrough) {
    form form;
    user user;
    const HWND choice = form.add(u"button", BS_AUTOCHECKBOX, u"Choice", {30, 40, 130, 60});
    const HWND group = form.add(u"button", BS_GROUPBOX, u"Group", {10, 10, 200, 100});
    BringWindowToTop(group);
    user.click({choice, {5, 5}});
    EXPECT_EQ(checked(choice), 1);
}

// Each step of a click may destroy the button or its window.
TEST(Buttons, DestroyedInTheMiddle) {
    for (const std::uint32_t kind : {0U, BS_AUTOCHECKBOX, BS_AUTORADIOBUTTON, BS_OWNERDRAW})
        for (int step = 0; step < 12; ++step)
            for (const bool parent : {false, true}) {
                form form;
                user user;
                message_log log;
                const HWND button = form.add(u"button", kind, u"Button", {10, 10, 90, 34});
                log.watch(button, "b");
                int count = 0;
                const auto destroy = [&](HWND, std::uint32_t) {
                    if (++count == step) DestroyWindow(parent ? form.window : button);
                };
                log.also = destroy;
                form.also = [&](HWND window, int) { destroy(window, 0); };
                user.click(draw::point{40, 40});
                user.press("Space");
            }
}

TEST(Buttons, AnotherKindKeepsItsCheck) {
    form form;
    const HWND box = form.add(u"button", BS_AUTOCHECKBOX, u"Box", {10, 10, 90, 34});
    SendMessageW(box, BM_SETCHECK, 1, 0);
    set_style(box, {style_of(box).style | BS_LEFTTEXT, WS_EX_RTLREADING});
    EXPECT_EQ(checked(box), 1);
    SendMessageW(box, BM_SETSTYLE, BS_DEFPUSHBUTTON, 1);
    EXPECT_EQ(style_of(box).style & 0xFFFF, BS_DEFPUSHBUTTON);
}

std::shared_ptr<draw::picture> sample(int width, int height) {
    auto made = std::make_shared<draw::picture>(draw::size{width, height});
    draw::painter on(*made);
    on.shape(draw::shape_kind::oval, {0, 0, width, height}, draw::colour{180, 90, 20},
             draw::colour{250, 200, 80});
    return made;
}

TEST(Buttons, NaturalSizes) {
    form form;
    const HWND image = form.add(u"button", BS_OWNERDRAW, u"", {10, 10, 90, 34}),
               button = form.add(u"button", BS_OWNERDRAW, u"", {10, 40, 90, 64});
    EXPECT_TRUE(button::natural_size(image).empty());
    button::draw_as(image, button::image{.picture = sample(20, 10)});
    button::draw_as(button, button::picture_button{.picture = sample(20, 10)});
    EXPECT_EQ(button::natural_size(image), (draw::size{20, 10}));
    EXPECT_EQ(button::natural_size(button), (draw::size{26, 16}));
}

// An owner-drawn button is painted by its parent, with the painter whose number is in the message.
TEST(Buttons, DrawnByTheParent) {
    form form;
    user user;
    const HWND own = form.add(u"button", BS_OWNERDRAW, u"", {10, 10, 90, 34});
    form.draws = [](const DRAWITEMSTRUCT& item) {
        draw::painter* const on = draw::painter::of_number(static_cast<std::uint32_t>(item.hDC));
        ASSERT_TRUE(on);
        on->fill({item.rcItem.left, item.rcItem.top, item.rcItem.right, item.rcItem.bottom},
                 item.itemState & ODS_SELECTED ? draw::colour{200, 0, 0} : draw::colour{0, 200, 0});
    };
    InvalidateRect(own, nullptr, true);
    user.wait();
    EXPECT_EQ(user.picture(own).at({40, 12}), (draw::colour{0, 200, 0}));
    user.hold(own);
    EXPECT_EQ(user.picture(own).at({40, 12}), (draw::colour{200, 0, 0}));
    user.let_go();
    user.click(own);
    EXPECT_EQ(form.told, "1:0 1:5 ") << "a second press is a double click";
}

TEST(Buttons, AnimatedPicture) {
    form form;
    user user;
    const auto picture = std::make_shared<draw::picture>(draw::size{10, 10}, draw::colour{200, 0, 0});
    picture->set_delay(0, 20);
    picture->add_frame(std::vector<std::uint32_t>(100, draw::colour{0, 200, 0}.pixel()), 20);
    const HWND image = form.add(u"button", BS_OWNERDRAW, u"", {10, 10, 20, 20});
    button::draw_as(image, button::image{.picture = picture});
    const auto shows = [&](draw::colour ink) {
        user.wait_for([&] { return user.picture(image).at({5, 5}) == ink; });
    };
    shows({200, 0, 0});
    shows({0, 200, 0});
    shows({200, 0, 0});
}

void fill_page(form& form) {
    using button::edge;
    const auto picture = sample(24, 24);
    int x = 10, y = 10;
    const auto place = [&](int width, int height) {
        const draw::rectangle at{x, y, x + width, y + height};
        y += height + 6;
        return at;
    };
    form.add(u"button", 0, u"&Save", place(90, 24));
    form.add(u"button", BS_DEFPUSHBUTTON, u"OK", place(90, 24));
    form.add(u"button", WS_DISABLED, u"Disabled", place(90, 24));
    SetFocus(form.add(u"button", 0, u"Focus", place(90, 24)));
    SendMessageW(form.add(u"button", 0, u"Pressed", place(90, 24)), BM_SETSTATE, 1, 0);
    button::draw_as(form.add(u"button", BS_OWNERDRAW, u"Flat", place(90, 24)), button::flat_face{});
    form.add(u"button", button::BS_MULTILINE, u"Text of two lines", place(90, 40));

    x = 120, y = 10;
    for (const std::uint32_t kind : {BS_AUTOCHECKBOX, BS_AUTORADIOBUTTON})
        for (const std::uint32_t more : {0U, BS_LEFTTEXT, WS_DISABLED}) {
            const HWND made = form.add(u"button", kind | more | WS_GROUP, u"&Newsletter", place(120, 18));
            if (more != BS_LEFTTEXT) SendMessageW(made, BM_SETCHECK, 1, 0);
        }
    SendMessageW(form.add(u"button", BS_3STATE, u"Some", place(120, 18)), BM_SETCHECK, 2, 0);
    button::set_edge(form.add(u"button", BS_CHECKBOX, u"Lowered", place(120, 18)), edge::lowered);
    form.add(u"button", BS_CHECKBOX, u"מימין לשמאל", place(120, 18), WS_EX_RTLREADING);

    x = 260, y = 10;
    const HWND label =
        form.add(u"button", BS_OWNERDRAW, u"A &label whose text goes on in a second line", place(130, 30));
    button::draw_as(label, button::label{});
    const HWND right = form.add(u"button", BS_OWNERDRAW | WS_BORDER, u"Right", place(130, 18));
    button::draw_as(right, button::label{.across = draw::align::right, .border = draw::colour{200, 60, 60}});
    const HWND embossed = form.add(u"button", BS_OWNERDRAW | WS_DISABLED, u"Embossed", place(130, 18));
    button::draw_as(embossed, button::label{.embossed = true});
    const HWND faded = form.add(u"button", BS_OWNERDRAW, u"Half transparent", place(130, 18));
    button::draw_as(faded, button::label{});
    set_look(faded, {.text = theme::colours().text, .see_through = true, .text_transparency = 50});
    form.add(u"button", BS_GROUPBOX, u"&Group", place(130, 50));
    button::set_edge(form.add(u"button", BS_GROUPBOX, u"Lowered", place(130, 40)), edge::lowered);

    x = 410, y = 10;
    using image = button::image;
    for (const image& each : {image{picture}, image{.picture = picture, .original_size = true},
                              image{.picture = picture, .original_size = true, .inverted = true},
                              image{.picture = picture, .original_size = true, .greyed = true}, image{}})
        button::draw_as(form.add(u"button", BS_OWNERDRAW, u"", place(60, 30)), each);

    x = 490, y = 10;
    using face = button::picture_button;
    for (face each :
         {face{.across = draw::align::right},
          face{.across = draw::align::centre, .down = face::lines::bottom},
          face{.greyed = true, .down = face::lines::middle}, face{.flat = true, .down = face::lines::top}}) {
        each.picture = picture;
        each.original_size = true;
        button::draw_as(form.add(u"button", BS_OWNERDRAW, u"Pict&ure", place(90, 34)), each);
    }
    const HWND disabled = form.add(u"button", BS_OWNERDRAW | WS_DISABLED, u"Disabled", place(90, 34));
    button::draw_as(disabled, face{.picture = picture, .original_size = true, .across = draw::align::right});
}

TEST(Buttons, Page) {
    user user;
    form form({600, 260});
    fill_page(form);
    user.wait();
    expect_picture(form.picture(1), "buttons");
    expect_picture(form.picture(1.5), "buttons-fine");
}

}  // namespace
