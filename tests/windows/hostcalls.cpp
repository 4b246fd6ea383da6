// Functions that native programs (hosts) call for their toolbars.
#include <random>
#include <set>

#include "draw/painter.h"
#include "gui/menuitems.h"
#include "hosttoolbars.h"

namespace {

using namespace tests;

TEST_F(host_toolbars, OfferToBeCustomized) {
    const std::uint16_t bar = fill();
    // Picks an entry of the menu that a right click on the toolbar opens. The click on the entry
    // is queued first, because the open menu waits for input.
    const auto choose = [&](const char16_t* name) {
        user.then([&] { user.click(middle_of(open_item(name).place)); });
        user.right_click({frame, {5, 13}});
    };
    tells_codes = true;
    // Without the flag, a double click brings only the two notices below. Once the flag is set,
    // the same double click ends with 112:500.
    user.double_click({frame, {5, 13}});
    EXPECT_EQ(done(), " 107:500 108:500") << "not yet";
    FN_ToolBarSetFlags(tools, tools_can_be_customized);
    choose(u"Customize...");
    EXPECT_TRUE(done().ends_with(" 111:3 111:0 109:500"));
    choose(u"New...");
    EXPECT_TRUE(done().ends_with(" 111:5 111:0 114:0"));
    user.double_click({frame, {5, 13}});
    EXPECT_TRUE(done().ends_with(" 112:500"));
    FN_ToolGroupDestroy(tools, bar);
    // With this toolbar in place of the destroyed one, the entry "Customize..." is disabled,
    // although the flag is still set.
    const toolbar_description fixed{
        .kind = 1000, .owner = frame, .visible = 1, .side = 1, .title = u"Fixed", .extra = 7};
    FN_ToolItemAddBitmapByPath(tools, FN_ToolGroupCreate(tools, &fixed), save, u"Save", u"Save!");
    // Queued before the right click that opens the menu. Escape leaves the menu without choosing
    // anything.
    user.then([&] {
        EXPECT_FALSE(open_item(u"Customize...").enabled);
        show("customize");
        user.press("Escape");
    });
    user.right_click({frame, {5, 13}});
}

TEST_F(host_toolbars, AButtonStandsForAText) {
    const std::uint16_t bar = add_bar();
    const toolbar_control described{.kind = tool_text, .command = 7};
    ASSERT_TRUE(FN_ToolItemAddControl(tools, bar, &described, u"Size"));
    user.click({frame, {x_of(1), 14}});
    EXPECT_EQ(done(), " text  0");
    // Of these 50 characters, the notice below brings back 40, together with the number 12.
    FN_ToolItemSetText(tools, frame, 7, std::u16string(50, u'x').c_str(), 12);
    // Adds to `told` itself, so that the order of both notices can be checked.
    drops = [&](const tool_arrow_notice& asked) { told += " drops " + std::to_string(asked.command); };
    drop({x_of(2), 14});
    drop({x_of(1), 14});
    EXPECT_EQ(done(), " drops 7 text " + std::string(40, 'x') + " 12");
}

TEST_F(host_toolbars, GoToAnotherWindowAndTellTheSameOne) {
    const std::uint16_t bar = fill();
    // A window inside the toolbar, which has to follow it into the new frame and go when that
    // frame goes.
    const HWND list = FN_ToolItemHwndFirst(tools, frame, city);
    // A plain edit window that knows nothing of toolbars. The click in it is still recorded by the
    // test, as the 100 below shows.
    const HWND other = CreateWindowExW(0, u"edit", u"Other", WS_CAPTION | WS_VISIBLE, 480, 40, 420, 300,
                                       nullptr, nullptr, nullptr, nullptr);
    FN_ToolBarSetFrame(tools, other);
    user.wait();
    EXPECT_EQ(GetParent(FN_ToolGroupFind(tools, bar)), other);
    EXPECT_EQ(GetAncestor(list, GA_ROOT), other);
    user.click({other, {x_of(1), 14}});
    EXPECT_EQ(done(), " 100");
    FN_ToolBarShowAll(tools, 0);
    // IsWindowVisible also looks at the parents, so this holds even if only the toolbar around the
    // list is hidden.
    EXPECT_FALSE(IsWindowVisible(list));
    FN_ToolBarShowAll(tools, 1);
    EXPECT_TRUE(IsWindowVisible(list));
    // Destroying a window destroys its children, and with them the list in the toolbar.
    DestroyWindow(other);
    EXPECT_FALSE(IsWindow(list));
}

TEST_F(host_toolbars, AreListedMovedAndChanged) {
    const std::uint16_t first = add_bar(0, toolbar_chooses_one), second = add_bar(1), third = add_bar(2);
    // Each button takes its toolbar's number as its command, so `second` names both a toolbar and
    // a button below.
    for (const std::uint16_t each : {first, second, third})
        FN_ToolItemAddBitmapByPath(tools, each, each, u"Save", u"Save!");
    const auto rows = [&] {
        std::string all;
        // The number 0 marks the end of the toolbars, both for an empty list and after the last
        // one.
        for (std::uint16_t each = FN_ToolGroupFirst(tools); each; each = FN_ToolGroupNext(tools, each)) {
            toolbar_description found{};
            FN_ToolGroupInfo(tools, each, &found);
            all += " " + std::to_string(each) + ":" + std::to_string(found.row);
        }
        return all;
    };
    EXPECT_EQ(rows(), " 500:0 501:1 502:2");
    // Puts the third toolbar into row 1 and moves the second on to row 2. Destroying the first
    // afterwards leaves both rows as they are, so row 0 stays empty.
    FN_ToolGroupSetRow(tools, third, 1, 0, 1);
    EXPECT_EQ(rows(), " 500:0 501:2 502:1");
    FN_ToolGroupDestroy(tools, first);
    EXPECT_EQ(rows(), " 501:2 502:1");
    EXPECT_EQ(add_bar(3), first) << "numbers are used again";

    // Here `second` is the command of the button. Afterwards that command has no state any more,
    // and `print` has taken its place.
    FN_ToolItemReplace(tools, nullptr, second, print, u"Print");
    EXPECT_EQ(FN_ToolItemGetState(tools, frame, second), no_tool);
    FN_ToolItemSetState(tools, frame, print, tool_is_down);
    // Disabling adds its flag and leaves the button down. The reset that follows lifts the button
    // but does not enable it.
    FN_ToolGroupItemEnable(tools, second, print, 0);
    EXPECT_EQ(FN_ToolItemGetState(tools, frame, print), tool_is_down | tool_is_disabled);
    FN_ToolGroupReset(tools, second);
    EXPECT_EQ(FN_ToolItemGetState(tools, frame, print), tool_is_disabled);
}

// Toolbars and content fill the window, whatever is moved where.
TEST_F(host_toolbars, ShareTheWindowWithItsContent) {
    // GetWindowRect gives screen coordinates. Only the corner is converted to the frame's; width
    // and height stay as they are.
    const auto inside_frame = [&](HWND window) {
        RECT area{};
        GetWindowRect(window, &area);
        POINT corner{area.left, area.top};
        ScreenToClient(frame, &corner);
        return draw::rectangle::at({corner.x, corner.y}, {area.right - area.left, area.bottom - area.top});
    };
    // With a fixed seed, a failing step comes again in the next run.
    std::mt19937 random(5);
    const auto number = [&](int from, int to) { return std::uniform_int_distribution(from, to)(random); };
    for (const std::uint32_t mirrored : {0u, WS_EX_RIGHT}) {
        SetWindowLongPtrW(frame, GWL_EXSTYLE, mirrored);
        std::vector<std::uint16_t> bars;
        for (std::uint16_t bar = 0; bar < 6; ++bar) {
            bars.push_back(add_bar(bar));
            for (int count = number(1, 6); count > 0; --count)
                FN_ToolItemAddBitmapByPath(tools, bars.back(), static_cast<std::uint16_t>(count), u"",
                                           u"Save!");
        }
        // Stops at the first failure, as a wrong layout would be likely to fail in the following
        // steps too.
        for (int step = 0; step < 200 && !HasFailure(); ++step) {
            SCOPED_TRACE(step);
            const std::uint16_t bar = bars[static_cast<std::size_t>(number(0, 5))];
            // 2 and 3 both move a toolbar, so about half of the steps do that.
            switch (number(0, 3)) {
                case 0: FN_ToolGroupShow(tools, bar, number(0, 1) != 0); break;
                case 1:
                    FN_ToolGroupSetRow(tools, bar, number(0, 4), number(0, 300), number(0, 1) != 0);
                    break;
                default: FN_ToolGroupMove(tools, bar, static_cast<std::uint16_t>(number(0, 4)));
            }
            // Windows that take room from the frame: the content, and the toolbars at sides below
            // 4. Toolbars at side 4 or without a window are left out.
            std::set<HWND> docked{content};
            for (const std::uint16_t each : bars) {
                toolbar_description found{};
                FN_ToolGroupInfo(tools, each, &found);
                if (const HWND window = FN_ToolGroupFind(tools, each); window && found.side < 4)
                    docked.insert(window);
            }
            RECT client{};
            GetClientRect(frame, &client);
            int covered = 0;
            for (const HWND each : docked)
                covered += inside_frame(each).width() * inside_frame(each).height();
            // The sum alone would also be right with a gap as large as an overlap, so the windows
            // are compared in pairs as well.
            EXPECT_EQ(covered, client.right * client.bottom);
            for (const HWND one : docked)
                for (const HWND other : docked) {
                    const draw::rectangle a = inside_frame(one), b = inside_frame(other);
                    // Two rectangles overlap if they share room both across and down. Edges that
                    // touch do not count: for 0 to 50 and 50 to 100, 50 < 50 is false.
                    EXPECT_FALSE(one != other && std::max(a.left, b.left) < std::min(a.right, b.right) &&
                                 std::max(a.top, b.top) < std::min(a.bottom, b.bottom));
                }
        }
        // The pass with the other style has to start without toolbars.
        for (const std::uint16_t each : bars) FN_ToolGroupDestroy(tools, each);
    }
}

TEST_F(host_toolbars, DrawButtonsForTheirHost) {
    const std::uint16_t bar = fill();
    const draw::picture large({32, 32}, draw::black);
    draw::picture sheet({400, 200}, draw::white);
    draw::painter on(sheet);
    FN_ToolBarPaint(FN_ToolGroupFind(tools, bar), on.number(), 2);
    FN_ToolItemDrawStock(tools, on.number(), 4, 40, u"Save!");
    FN_ToolItemDrawStock(tools, on.number(), 34, 40, u"no such picture");
    // Draws the picture of a button and returns its size. The caller owns what
    // FN_ToolItemGetBitmap makes, so the unique_ptr deletes it.
    const auto put = [&](draw::point where, std::uint16_t command, const char16_t* text) {
        const std::unique_ptr<draw::picture> made(FN_ToolItemGetBitmap(tools, command, text, nullptr));
        on.put(where, *made);
        return made->area();
    };
    EXPECT_EQ(put({4, 70}, save, nullptr), (draw::size{23, 22}));
    put({34, 70}, save + 1, nullptr);
    EXPECT_EQ(put({64, 70}, 702, nullptr), (draw::size{23 + 12, 22}));
    FN_ToolBarShowText(tools, 1);
    put({4, 100}, tool_separator, u"None");
    // Measured before the font and the large picture are set. `wide` is the same button
    // afterwards, so the difference comes from them.
    const draw::size usual = put({104, 100}, save, u"&Save,Saves the order");
    FN_ToolBarSetFont(tools, nullptr, -16, &large, u"Preferences");
    const draw::size wide = put({204, 100}, save, u"&Save,Saves the order");
    EXPECT_GT(wide.width, usual.width);
    EXPECT_GE(wide.height, usual.height + 16);
    // The width is in the low 16 bits and the height in the high ones: 60 by 40 would give 40 *
    // 65536 + 60 = 2621500.
    EXPECT_EQ(FN_ToolItemGetExtents(tools), static_cast<std::uint32_t>(wide.width | wide.height << 16));
    expect_picture(sheet, "host_buttons");
    show("large_labels");

    // The window gets a message with the name of each stock picture.
    std::size_t count = 0;
    // The comparison adds 1 or 0. The callback refers to the local `count`, so it is taken away
    // again after the call.
    also = [&](std::uint32_t message) { count += message == WM_USER; };
    const std::size_t told_count = FN_ToolItemListStock(tools, frame, WM_USER);
    also = nullptr;
    EXPECT_EQ(told_count, count + 1);
    // Without this, a function that sends no message and returns 1 would pass the line above.
    EXPECT_GT(count, 100u);
}

}  // namespace
