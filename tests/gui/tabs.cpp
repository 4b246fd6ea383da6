/*
 * Tests the tab control: which tab is chosen as tabs come and go, how the user and the program
 * change it, how much room is left for the page, and how it looks. Tabs are added through a helper
 * and then driven by TCM messages, the functions in `tabs`, or a simulated user. A listener on the
 * form stands for the parent: it records the notifications, may refuse a change, and in one test
 * destroys windows while it is being told.
 */
#include "gui/controls/tabs/tabs.h"

#include <gtest/gtest.h>

#include "draw/draw.h"
#include "form.h"
#include "gui/theme/theme.h"
#include "listener.h"

namespace {

using namespace gui;
using namespace tests;

// Takes signed numbers and casts them, so that tests can pass indices and pointers alike.
std::intptr_t send(HWND window, std::uint32_t message, std::intptr_t first = 0, std::intptr_t second = 0) {
    return SendMessageW(window, message, static_cast<WPARAM>(first), second);
}

HWND add_tabs(form& form, std::uint32_t style, draw::rectangle place,
              std::initializer_list<const char16_t*> titles) {
    const HWND made = form.add(u"tab", style, u"", place);
    set_look(made, {.text = theme::colours().text, .background = theme::colours().face});
    // Inserting at the current count appends, so the tabs keep the order of `titles`.
    for (const char16_t* const each : titles)
        tabs::insert(made, static_cast<int>(send(made, TCM_GETITEMCOUNT)), {.title = each});
    return made;
}

// Records "0>1 " when the control asks whether it may change to tab 1, and "=1 " when it has changed.
struct selections : listener {
    // Keeps a reference to `refuses`, so a test can change the answer later; the flag must outlive
    // this object.
    selections(HWND form, bool& refuses) : listener(form) {
        answers = [this, &refuses](const NMHDR& what) -> LRESULT {
            // Other notifications arrive here too, and for them this type is wrong, so its fields
            // are read only after the code is checked.
            const auto& change = reinterpret_cast<const NMTABS&>(what);
            if (what.code == TCN_SELCHANGING)
                told += std::to_string(change.iNow) + '>' + std::to_string(change.iNew) + ' ';
            if (what.code == TCN_SELCHANGE) told += '=' + std::to_string(change.iNew) + ' ';
            // A result other than zero for TCN_SELCHANGING forbids the change.
            return what.code == TCN_SELCHANGING && refuses;
        };
    }
    std::string told;
};

TEST(Tabs, ThePlaceOfTheChosenOneFollows) {
    form form;
    const HWND window = add_tabs(form, 0, {10, 10, 300, 150}, {u"A", u"B", u"C"});
    EXPECT_EQ(send(window, TCM_GETCURSEL), 0);
    // TCM_SETCURSEL returns the tab chosen before, here the first, which was chosen without being
    // asked for.
    EXPECT_EQ(send(window, TCM_SETCURSEL, 1), 0);
    // The choice stays with the tab and not with the number: a tab put in front moves B from 1 to
    // 2, and deleting that one moves it back.
    tabs::insert(window, 0, {.title = u"New"});
    EXPECT_EQ(send(window, TCM_GETCURSEL), 2);
    send(window, TCM_DELETEITEM, 0);
    EXPECT_EQ(tabs::at(window, static_cast<int>(send(window, TCM_GETCURSEL)))->title, u"B");
    EXPECT_EQ(send(window, TCM_SETCURSEL, 7), 1);
    EXPECT_EQ(send(window, TCM_GETCURSEL), 1) << "there is no such tab";
    // Deletes the chosen tab itself. No neighbour takes its place, and with A and C left there is
    // no tab 2.
    send(window, TCM_DELETEITEM, 1);
    EXPECT_EQ(send(window, TCM_GETCURSEL), -1);
    EXPECT_FALSE(tabs::at(window, 2));
}

TEST(Tabs, TheUserChoosesAndTheParentMayRefuse) {
    form form;
    user user;
    const HWND window = add_tabs(form, 0, {10, 10, 300, 150}, {u"First", u"Second", u"Third", u"Last"});
    tabs::set(window, 2, {.title = u"Third", .enabled = false});
    bool refuses = false;
    selections heard(form.window, refuses);
    user.wait();
    // How wide a tab is depends on its title and font, so the test moves right from 0 until tab 1
    // is hit, then goes 5 further in.
    TCHITTESTINFO at{{0, 10}, 0};
    while (send(window, TCM_HITTEST, 0, reinterpret_cast<std::intptr_t>(&at)) != 1) ++at.pt.x;
    const draw::point second{at.pt.x + 5, 10};
    user.click({window, second});
    EXPECT_EQ(std::exchange(heard.told, ""), "0>1 =1 ");
    // The tab is already chosen, so the parent isn't asked again.
    user.click({window, second});
    EXPECT_EQ(heard.told, "");
    EXPECT_EQ(GetFocus(), window);
    // The first Right goes from 1 to 3, as 2 is disabled. The second finds nothing after the last
    // tab and tells nothing. Home then goes to 0.
    user.press("Right Right Home");
    EXPECT_EQ(std::exchange(heard.told, ""), "1>3 =3 3>0 =0 ") << "past the disabled one";
    refuses = true;
    user.press("Right");
    // Unlike TCM_SETCURSEL, `choose` asks the parent. Both attempts are asked about and refused,
    // so no "=" is recorded.
    EXPECT_FALSE(tabs::choose(window, 2));
    EXPECT_EQ(std::exchange(heard.told, ""), "0>1 0>2 ");
    EXPECT_EQ(send(window, TCM_GETCURSEL), 0);
    refuses = false;
    // Tab 2 is disabled, which stops the user's keys but not this call.
    EXPECT_TRUE(tabs::choose(window, 2)) << "the program may";
}

TEST(Tabs, RoomForThePageAndForManyTabs) {
    form form;
    user user;
    const HWND window =
        add_tabs(form, 0, {0, 0, 200, 150}, {u"Alpha", u"Beta", u"Gamma", u"Delta", u"Omega"});
    const auto page = [&] {
        RECT area{0, 0, 200, 150};
        // With 0 the rectangle of the whole control becomes that of the page; with 1 it goes the
        // other way, which must lead back to the start.
        send(window, TCM_ADJUSTRECT, 0, reinterpret_cast<std::intptr_t>(&area));
        return area;
    };
    const RECT one_row = page();
    EXPECT_GT(one_row.top, 20);
    RECT back = one_row;
    send(window, TCM_ADJUSTRECT, 1, reinterpret_cast<std::intptr_t>(&back));
    EXPECT_EQ(back.top, 0);
    EXPECT_EQ(back.right, 200);
    // A tab counts as shown if it is hit anywhere along the row at height 10.
    const auto shows = [&](int tab) {
        for (TCHITTESTINFO at{{0, 10}, 0}; at.pt.x < 200; ++at.pt.x)
            if (send(window, TCM_HITTEST, 0, reinterpret_cast<std::intptr_t>(&at)) == tab) return true;
        return false;
    };
    EXPECT_FALSE(shows(4));
    // The five tabs don't fit into 200, so the right end holds the arrows; this click moves the
    // row on and the first tab out of sight.
    user.click({window, {195, 10}});
    EXPECT_FALSE(shows(0));
    send(window, TCM_SETCURSEL, 4);
    EXPECT_TRUE(shows(4));
    const auto widen = [&](int width) { SetWindowPos(window, nullptr, 0, 0, width, 150, SWP_NOZORDER); };
    widen(110);
    // When the room shrinks, the row moves so that the chosen tab can still be seen, at the cost
    // of those before it.
    EXPECT_TRUE(shows(4)) << "the chosen one stays";
    EXPECT_FALSE(shows(3));
    widen(200);
    EXPECT_TRUE(shows(3)) << "room is used again";
    send(window, TCM_SETCURSEL, 0);
    EXPECT_TRUE(shows(0));
    // The tabs now take several rows, which pushes the page down.
    set_style(window, {style_of(window).style | TCS_MULTILINE, 0});
    EXPECT_GT(page().top, one_row.top);
    // With the tabs at the side, the page loses width instead of height.
    tabs::set_side(window, tabs::side::left);
    EXPECT_LT(page().top, 10);
    EXPECT_GT(page().left, 20);
}

TEST(Tabs, DestroyedInTheMiddle) {
    // Destroys the control, or the whole form, during the first notification, then during the
    // second and so on up to the eleventh. The test passes if nothing fails on the way.
    for (int step = 1; step < 12; ++step)
        for (const bool parent : {false, true}) {
            form form;
            user user;
            const HWND window = add_tabs(form, TCS_FOCUSONBUTTONDOWN, {10, 10, 300, 150}, {u"A", u"B", u"C"});
            listener listener(form.window);
            int told = 0;
            listener.answers = [&](const NMHDR&) {
                if (++told == step) DestroyWindow(parent ? form.window : window);
                return 0;
            };
            user.click(draw::point{20 + 10 + 45, 20 + 10 + 10});
            user.press("Home End Enter");
            // The control may be gone by now, and its functions need a live window.
            if (IsWindow(window)) tabs::choose(window, 1);
        }
}

TEST(Tabs, Page) {
    user user;
    form form({760, 300});
    const auto pictures = std::make_shared<draw::picture_list>(draw::size{16, 16});
    const auto dot = std::make_shared<draw::picture>(draw::size{16, 16});
    draw::painter(*dot).shape(draw::shape_kind::oval, {1, 1, 15, 15}, {}, draw::colour{200, 60, 60});
    pictures->add(dot);
    int x = 10;
    for (const tabs::side side : {tabs::side::top, tabs::side::bottom, tabs::side::left, tabs::side::right}) {
        const HWND window = add_tabs(form, 0, {x, 10, x + 180, 140}, {u"&Orders", u"Bills", u"Off"});
        tabs::set_side(window, side);
        tabs::set_pictures(window, pictures);
        tabs::set(window, 1, {.title = u"Bills", .picture = 0});
        tabs::set(window, 2, {.title = u"Off", .enabled = false});
        // The comparison serves as an index: tab 1 is chosen where the tabs are at the bottom, tab
        // 0 elsewhere.
        send(window, TCM_SETCURSEL, side == tabs::side::bottom);
        x += 185;
    }
    const HWND focused =
        add_tabs(form, 0, {10, 155, 190, 290}, {u"Customers", u"Orders", u"Invoices", u"Taxes"});
    for (const std::uint32_t style :
         {TCS_MULTILINE, TCS_MULTILINE | TCS_RAGGEDRIGHT, TCS_FIXEDWIDTH | WS_DISABLED}) {
        // Puts the three styles at 195, 380 and 565, under the upper row's columns, which are 180
        // wide and 185 apart. The focused control has the first column.
        const int left = style == TCS_MULTILINE ? 195 : style & WS_DISABLED ? 565 : 380;
        add_tabs(form, style, {left, 155, left + 180, 290},
                 {u"Customers", u"Orders", u"Bills", u"A long title", u"X"});
    }
    SetFocus(focused);
    user.wait();
    expect_picture(form.picture(1), "tabs");
    expect_picture(form.picture(1.5), "tabs-fine");
}

}  // namespace
