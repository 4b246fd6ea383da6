/*
 * Tests sheets, the MDI children of a frame: which one is active, how they are maximised, placed,
 * tiled and scrolled, and what happens when they vanish in the middle of a change. A test builds a
 * frame with a menu bar, adds sheets by WM_MDICREATE, and acts through window messages or a
 * simulated user. It then reads back window rectangles, titles, pictures or the base class's
 * record of activations, which is cleared first where only later changes count.
 */
#include <gtest/gtest.h>

#include "gui/framebar.h"
#include "gui/gui.h"
#include "sheetframe.h"

namespace {

using namespace gui;
using namespace tests;

struct sheet_frame : frame_with_sheets {
    sheet_frame() : frame_with_sheets(u"mdiclient", u"Orders", {30, 30, 670, 510}) {
        // The base constructor has already made the client, and the member initialisers have made
        // both menus, so all three can be joined here.
        bar->insert(-1, {.text = u"&Window", .command = 20001, .below = list});
        list->insert(-1, {.text = u"&Tile", .command = 20002});
        set_frame_menu(client, bar, list);
    }
    ~sheet_frame() override { DestroyWindow(window); }

    HWND add(const char16_t* title, std::uint32_t style = 0) {
        // CW_USEDEFAULT leaves place and size to the client. Zeros mean something else, so the
        // test about them sends its own WM_MDICREATE.
        const MDICREATESTRUCTW wish{
            u"Sheet", title, nullptr, CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, style, 0};
        return reinterpret_cast<HWND>(SendMessageW(client, WM_MDICREATE, 0, reinterpret_cast<LPARAM>(&wish)));
    }
    std::u16string title() {
        // Reads the title from the screen's list of windows, so it includes what a maximised sheet
        // adds; empty if the frame isn't listed.
        for (const auto& each : memory_screen::get()->windows())
            if (each.window == window) return each.title;
        return {};
    }
    // Presses Ctrl with a key, and offers the key to the sheets as the program's loop does.
    bool press(user& user, std::uint16_t key, bool shift = false) {
        user.hold_key("Ctrl");
        if (shift) user.hold_key("Shift");
        // The message carries just the key itself. Ctrl and Shift are looked up in the keyboard
        // state, so they must stay held until the call returns.
        const MSG message{client, WM_KEYDOWN, key, 1, 0, {}};
        const bool taken = TranslateMDISysAccel(client, &message);
        user.let_go_key("Shift");
        user.let_go_key("Ctrl");
        return taken;
    }

    std::shared_ptr<menu> bar = std::make_shared<menu>(), list = std::make_shared<menu>();
};

TEST(Sheets, OneIsActive) {
    sheet_frame frame;
    user user;
    const HWND a = frame.add(u"A"), b = frame.add(u"B"), c = frame.add(u"C");
    EXPECT_EQ(frame.told, "+A-A+B-B+C");
    EXPECT_EQ(GetFocus(), c);
    user.click({a, {5, 5}});
    EXPECT_EQ(frame.active(), u"A");
    EXPECT_EQ(GetWindow(frame.client, GW_CHILD), a) << "stands above the others";
    EXPECT_EQ(GetFocus(), a);
    // From the top the sheets now lie A, C, B. Ctrl+Tab puts the active one at the bottom, which
    // gives C, B, A and then B, A, C. With Shift the bottom one comes up instead: C, B, A.
    // Swapping just the top two would never reach B.
    EXPECT_TRUE(frame.press(user, VK_TAB));
    EXPECT_EQ(frame.active(), u"C");
    EXPECT_TRUE(frame.press(user, VK_TAB));
    EXPECT_EQ(frame.active(), u"B") << "each has its turn";
    EXPECT_TRUE(frame.press(user, VK_TAB, true));
    EXPECT_EQ(frame.active(), u"C");
    EXPECT_TRUE(frame.press(user, VK_F4));
    user.wait();
    EXPECT_FALSE(IsWindow(c));
    // Closing C made B active, so choosing the first entry has to bring about a change.
    user.press("Alt+W 1");
    EXPECT_EQ(frame.active(), u"A") << "chosen in the list";
    frame.told.clear();
    DestroyWindow(a);
    DestroyWindow(b);
    // Destroying the active sheet hands over to the one left; destroying the last has nobody to
    // hand over to, so no "+" follows.
    EXPECT_EQ(frame.told, "-A+B-B");
    EXPECT_EQ(frame.active(), u"");
}

TEST(Sheets, TheOneWithTheFocusIsActive) {
    sheet_frame frame;
    user user;
    const HWND a = frame.add(u"A");
    const HWND field =
        CreateWindowExW(0, u"edit", u"", WS_CHILD | WS_VISIBLE, 0, 0, 80, 20, a, nullptr, nullptr, nullptr);
    frame.add(u"B");
    frame.told.clear();
    // The field belongs to A while B is active. Its sheet must become active without taking the
    // focus away from the field.
    SetFocus(field);
    EXPECT_EQ(frame.told, "-B+A");
    EXPECT_EQ(GetFocus(), field);
}

TEST(Sheets, MaximisedOneFillsTheFrame) {
    sheet_frame frame;
    user user;
    const HWND a = frame.add(u"A"), b = frame.add(u"B");
    ShowWindow(b, SW_MAXIMIZE);
    EXPECT_EQ(frame.title(), u"Orders - [B]");
    RECT inner, area;
    GetClientRect(b, &inner);
    GetClientRect(frame.client, &area);
    // Client rectangles start at 0, 0, so equal right and bottom edges mean equal sizes: the
    // sheet's own border takes no room from the client.
    EXPECT_EQ(inner.right, area.right);
    EXPECT_EQ(inner.bottom, area.bottom);
    user.resize(frame.window, {700, 500});
    GetClientRect(b, &inner);
    EXPECT_EQ(inner.right, 700);
    // Being maximised passes on with activation: A takes it over and B goes back to its normal
    // size.
    SendMessageW(frame.client, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(a), 0);
    EXPECT_TRUE(IsZoomed(a));
    EXPECT_FALSE(IsZoomed(b));
    EXPECT_EQ(frame.title(), u"Orders - [A]");
    const HWND c = frame.add(u"C");
    EXPECT_TRUE(IsZoomed(c)) << "a new one, too";
    EXPECT_EQ(frame.title(), u"Orders - [C]");
    tests::expect_picture(user.picture(frame.window), "sheet-maximised");
    // The buttons of a maximised sheet are in the menu bar: from the right close, restore, minimise.
    const draw::rectangle bar = frame_bar_area(frame.window);
    // 30 from the right edge is past the close button and on the restore button.
    user.click(draw::point{bar.right - 30, bar.top + 9});
    EXPECT_FALSE(IsZoomed(c));
    EXPECT_EQ(frame.title(), u"Orders");
    EXPECT_EQ(frame.bar->items().size(), 1u);
}

TEST(Sheets, MadeBeforeThereIsRoomGetTheirPlaceWithIt) {
    sheet_frame frame;
    MoveWindow(frame.client, 0, 0, 0, 0, true);
    const HWND usual = frame.add(u"A");
    const MDICREATESTRUCTW filling{u"Sheet", u"B", nullptr, 0, 0, 0, 0, 0, 0};
    const auto filler = reinterpret_cast<HWND>(
        SendMessageW(frame.client, WM_MDICREATE, 0, reinterpret_cast<LPARAM>(&filling)));
    MoveWindow(frame.client, 0, 0, 400, 300, true);
    RECT area{};
    GetWindowRect(usual, &area);
    // Default sizes are three quarters of the room, worked out once there is some: 400 by 300
    // gives 300 by 225. A sheet made with zeros takes all of it.
    EXPECT_EQ((draw::size{area.right - area.left, area.bottom - area.top}), (draw::size{300, 225}));
    GetWindowRect(filler, &area);
    EXPECT_EQ((draw::size{area.right - area.left, area.bottom - area.top}), (draw::size{400, 300}));
}

TEST(Sheets, AreArranged) {
    sheet_frame frame;
    user user;
    std::vector<HWND> sheets;
    for (const char16_t* name : {u"A", u"B", u"C", u"D", u"E", u"F"}) sheets.push_back(frame.add(name));
    ShowWindow(sheets[5], SW_MINIMIZE);
    EXPECT_EQ(frame.active(), u"E");
    RECT room;
    GetClientRect(frame.client, &room);
    for (const std::uint32_t how : {MDITILE_VERTICAL, MDITILE_HORIZONTAL}) {
        SendMessageW(frame.client, WM_MDITILE, how, 0);
        // The room without the bottom 26, where the icon of the minimised F lies. Taking each
        // sheet out of the region must leave nothing, which rules out gaps. The sheets' areas must
        // also add up to exactly this room, which rules out overlaps, as those would be counted
        // twice.
        draw::region left(draw::rectangle{0, 0, room.right, room.bottom - 26});
        int covered = 0;
        for (int i = 0; i < 5; ++i) {
            RECT area;
            GetWindowRect(sheets[static_cast<std::size_t>(i)], &area);
            // GetWindowRect answers in screen coordinates, while the region is in those of the
            // client; the 2 converts both corners.
            MapWindowPoints(nullptr, frame.client, reinterpret_cast<POINT*>(&area), 2);
            left.subtract(draw::rectangle{area.left, area.top, area.right, area.bottom});
            covered += (area.right - area.left) * (area.bottom - area.top);
        }
        EXPECT_TRUE(left.empty()) << "no gap above the icon";
        EXPECT_EQ(covered, room.right * (room.bottom - 26)) << "and none lies on another";
    }
    tests::expect_picture(user.picture(frame.window), "sheets-tiled");
    SendMessageW(frame.client, WM_MDICASCADE, 0, 0);
    user.press("Alt+W");
    tests::expect_picture(user.picture(frame.window), "sheets-cascaded");
    // One Escape closes the open menu, the other leaves the menu bar.
    user.press("Escape Escape");
}

TEST(Sheets, BarsLeadToThoseOutside) {
    sheet_frame frame;
    user user;
    const HWND a = frame.add(u"A"), b = frame.add(u"B");
    const auto bars = [&] {
        user.wait();
        return GetWindowLongPtrW(frame.client, GWL_STYLE) & (WS_HSCROLL | WS_VSCROLL);
    };
    const auto left = [&](HWND sheet) {
        RECT area;
        GetWindowRect(sheet, &area);
        MapWindowPoints(nullptr, frame.client, reinterpret_cast<POINT*>(&area), 2);
        return area.left;
    };
    EXPECT_EQ(bars(), 0);
    // B now reaches from 400 to 900, beyond a frame 640 wide, but only from 10 to 210 downwards,
    // so one bar is enough.
    MoveWindow(b, 400, 10, 500, 200, true);
    EXPECT_EQ(bars(), WS_HSCROLL);
    tests::expect_picture(user.picture(frame.window), "sheets-outside");
    const int before = left(a);
    SendMessageW(frame.client, WM_HSCROLL, SB_BOTTOM, 0);
    SendMessageW(frame.client, WM_HSCROLL, SB_ENDSCROLL, 0);
    RECT room;
    GetClientRect(frame.client, &room);
    // Scrolled to the far end, B's right edge meets that of the room, and B is 500 wide.
    EXPECT_EQ(left(b), room.right - 500);
    // If the room were 600 wide, B would go from 400 to 100, and A would have to move by the same
    // -300.
    EXPECT_EQ(left(a) - before, left(b) - 400) << "all go together";
    // B is wholly inside by now, but A has gone out at the left, so the bar is still needed.
    EXPECT_EQ(bars(), WS_HSCROLL);
    ShowWindow(b, SW_MAXIMIZE);
    EXPECT_EQ(bars(), 0);
    ShowWindow(b, SW_RESTORE);
    SendMessageW(frame.client, WM_MDITILE, 0, 0);
    EXPECT_EQ(bars(), 0);
}

TEST(Sheets, HaveAMenuOfTheirOwn) {
    sheet_frame frame;
    user user;
    const HWND a = frame.add(u"A"), b = frame.add(u"B");
    // An open menu runs its own message loop, so the press that opens it doesn't return until it
    // closes. The letter is therefore lined up beforehand, to be pressed while the menu is open.
    const auto choose = [&](const char* letter) { user.then([&user, letter] { user.press(letter); }); };
    choose("X");
    user.press("Alt+Minus");
    EXPECT_TRUE(IsZoomed(b));
    choose("R");
    user.press("Alt+Minus");
    EXPECT_FALSE(IsZoomed(b));
    RECT area;
    GetWindowRect(a, &area);
    choose("C");
    // Opens the menu from A's caption while B is the active sheet: the command must go to the
    // sheet under the pointer.
    user.right_click(draw::point{area.left + 40, area.top + 10});
    EXPECT_FALSE(IsWindow(a));
    EXPECT_TRUE(IsWindow(b));
}

TEST(Sheets, SurviveWhatScriptsDo) {
    // Nothing is expected here but to get through: each of four disturbances is tried at each of
    // the first eight activation changes.
    for (int variant = 0; variant < 4; ++variant)
        for (int time = 0; time < 8; ++time) {
            sheet_frame frame;
            user user;
            int left = time;
            frame.also = [&](HWND sheet) {
                // With `time` 2, two changes pass and the third one acts. The count then goes
                // below zero, so changes caused by the action itself don't set off another.
                if (left-- != 0) return;
                switch (variant) {
                    case 0: DestroyWindow(sheet); break;
                    case 1: DestroyWindow(frame.client); break;
                    case 2: SendMessageW(frame.client, WM_MDINEXT, 0, 0); break;
                    default: ShowWindow(sheet, SW_MAXIMIZE);
                }
            };
            for (const char16_t* name : {u"A", u"B", u"C"}) frame.add(name, 0);
            SendMessageW(frame.client, WM_MDINEXT, 0, 1);
            SendMessageW(frame.client, WM_MDITILE, 0, 0);
            // There may be no sheet left, or no client, depending on what the hook did.
            if (const HWND last = GetWindow(frame.client, GW_CHILD)) ShowWindow(last, SW_MAXIMIZE);
            SendMessageW(frame.client, WM_MDINEXT, 0, 0);
            if (const HWND last = GetWindow(frame.client, GW_CHILD)) DestroyWindow(last);
            SendMessageW(frame.client, WM_MDICASCADE, 0, 0);
        }
}

}  // namespace
