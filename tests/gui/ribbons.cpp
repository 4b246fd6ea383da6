/*
 * Shows the ribbon bar of ribbon_form in a real window and uses it as a person would, by pointer,
 * keys and screen reader. The helper spots finds where an item stands on the screen, the user acts
 * there, and the test compares the events that the program recorded, the state of the items and
 * the focus. Events arrive while messages are handled, so spots waits before it looks at places or
 * takes the record. Others compare pictures, check the layout without a window, or let events
 * destroy what sent them.
 */
#include <gtest/gtest.h>

#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/ribbon/workingbar.h"
#include "gui/theme/themefile.h"
#include "menuitems.h"
#include "ribbonbar.h"

namespace {

using namespace gui::ribbon;
using namespace tests;

TEST(Ribbons, FitIntoNarrowWindows) {
    // Each width gets a bar of its own, so nothing carries over from the size before, and two
    // stored pictures, such as "ribbon-330" and "ribbon-330-fine".
    for (const int width : {1180, 1000, 860, 700, 520, 330}) {
        ribbon_form shown({width, 127});
        user user;
        user.wait();
        expect_picture(shown.form.picture(1), "ribbon-" + std::to_string(width));
        expect_picture(shown.form.picture(1.5), "ribbon-" + std::to_string(width) + "-fine");
    }
}

TEST(Ribbons, MirroredOnesBeginAtTheRight) {
    ribbon_form shown({1180, 127}, WS_EX_LAYOUTRTL);
    user user;
    user.wait();
    expect_picture(shown.form.picture(1), "ribbon-mirrored");
}

// At no width do items overlap, and a wider bar never shows less.
TEST(Ribbons, NeverShowLessWhenTheyGetWider) {
    ribbon_form shown;
    // Gives the layout functions the same pictures and units that the program gives the bar, so
    // they can be called for each width without resizing a window.
    const measures by{shown.bar->items, gui::theme::usual_font(),
                      [&](const std::u16string& name) { return shown.program->picture(name); },
                      [](draw::size units) { return units; }};
    std::vector<int> before;
    std::size_t tabs = 0;
    for (int width = 150; width <= 1300; ++width) {
        const page_layout page = lay_out_page(by, shown.bar->items.in(shown.bar->items.active()), width);
        // Home has five panels. Those that have no room are missing from page.panels and keep the
        // width 0 here, so widths can be compared by index. A sixth panel in Home would need a
        // larger number.
        std::vector<int> widths(5);
        int sum = 0;
        for (std::size_t i = 0; i < page.panels.size(); ++i) {
            widths[i] = page.panels[i].width;
            sum += widths[i];
            int right = 0;
            for (const cell& each : page.panels[i].cells) {
                EXPECT_LT(each.place.right, widths[i]);
                // Small items may stand below each other and so share a range of x. Only a large
                // one, which takes the whole height, must begin behind everything before it.
                EXPECT_TRUE(each.shape != shape::large || each.place.left >= right);
                right = std::max(right, each.place.right);
            }
        }
        EXPECT_LE(sum, width);
        // In the first round before is empty and nothing is compared.
        for (std::size_t i = 0; i < before.size(); ++i) EXPECT_GE(widths[i], before[i]) << width;
        before = widths;
        const tabs_layout row = lay_out_tabs(by, width);
        int right = 0;
        for (const cell& each : row.cells) {
            EXPECT_GE(each.place.left, right) << width;
            right = each.place.right;
        }
        EXPECT_LE(right, width);
        EXPECT_GE(row.cells.size(), tabs) << width;
        // When some tabs don't fit, one of the cells is the button that opens the rest, so it
        // doesn't count as a tab: four cells with something beyond are three tabs.
        tabs = row.beyond.empty() ? row.cells.size() : row.cells.size() - 1;
    }
}

struct spots : ribbon_form {
    using ribbon_form::ribbon_form;

    // Returns the middle of an item, or a place so many pixels from its left edge.
    spot at(kind which, const char16_t* title) { return at(find(which, title)); }
    spot at(int handle, int from_left = -1) {
        // Changes to the items may still wait to be laid out, and the places would be old.
        user.wait();
        // An item can stand in the bar with its tabs, in the page, which is the first child, or in
        // a page that is open above them. The first window that has a cell for the handle wins,
        // and windows of another class are passed over.
        for (const HWND each : {window, GetWindow(window, GW_CHILD), opened()})
            if (auto* const shown = gui::control_of<item_window>(each))
                if (const cell* const found = shown->cell_of(handle)) {
                    const draw::rectangle place = shown->on_screen(*found);
                    const int middle = (place.left + place.right) / 2;
                    // With a place from x 100 to 140, at(handle) gives 120 and at(handle, 5) gives
                    // 105. Tests pass a distance when parts of one item act differently.
                    return draw::point{from_left < 0 ? middle : place.left + from_left,
                                       (place.top + place.bottom) / 2};
                }
        ADD_FAILURE() << "it doesn't show";
        // Lets the test go on after the failure is noted, as a spot is needed in any case.
        return window;
    }
    HWND opened() {  // the window of the topmost open page
        const auto working = working_bar::current();
        return working ? working->window() : nullptr;
    }
    void save(const char* name) {
        user.wait();
        // Pictures are written only when OV_SHOW names a folder. They are for looking at and
        // nothing is compared with them, but the wait above happens in both cases.
        if (const char* const folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/" + name + ".png");
    }
    // Hides the function of the base, so that events still under way are in the record before it
    // is emptied.
    std::string take() {
        user.wait();
        return ribbon_form::take();
    }

    tests::user user;
};

TEST(Ribbons, ButtonsActAndTellOfThePointer) {
    spots shown;
    const int copy = shown.find(kind::small_button, u"Copy"), totals = shown.find(kind::check_box, u"Totals"),
              ends = shown.find(kind::check_box, u"Page ends");
    const std::string copies = std::to_string(copy);
    shown.user.point_at(shown.at(copy));
    shown.save("hot");
    EXPECT_EQ(shown.take(), "selected " + copies + "; ");
    // The press alone tells nothing. The click is told when the button is let go over the item.
    shown.user.hold(shown.at(copy));
    shown.save("held");
    shown.user.let_go();
    EXPECT_EQ(shown.take(), "clicked " + copies + "; ");
    shown.user.click(shown.at(kind::small_button, u"Delete"));
    // The pointer has also left Copy by now, yet "unselected" isn't told: it comes when the
    // pointer leaves the items altogether, as it does at the end of this test.
    EXPECT_EQ(shown.take(), "") << "it is disabled";
    shown.user.click(shown.at(totals));
    // Totals is built checked, so the first click sends the new state 0.
    EXPECT_EQ(shown.take(), "clicked " + std::to_string(totals) + " 0; ");
    // Page ends has three states and starts at 0, so three clicks go through 1 and 2 and back to
    // 0.
    for (const char* const state : {"1", "2", "0"}) {
        shown.user.click(shown.at(ends));
        EXPECT_EQ(shown.take(), "clicked " + std::to_string(ends) + " " + state + "; ");
    }
    shown.user.point_at(draw::point{900, 600});
    EXPECT_EQ(shown.take(), "unselected; ");
}

TEST(Ribbons, MenusOpenBelowTheirButtons) {
    spots shown;
    const int paste = shown.find(kind::large_button, u"Paste"), colour = shown.bar->items.find_tag(u"colour");
    const std::string pastes = std::to_string(paste);
    shown.user.click(shown.at(paste));
    shown.save("menu");
    shown.user.click(middle_of(open_item(u"Paste values").place));
    // The last number is the position in the menu, where "Paste values" is second. The pointer
    // leaves the button on its way to the menu and the row before the click is told, hence
    // "unselected" twice.
    EXPECT_EQ(shown.take(), "unselected; menu_selected " + pastes + " -128 2; unselected; menu_clicked " +
                                pastes + " -128 2; ");
    // Five pixels from the left is the face of the split button, and 32 is the part that opens the
    // menu.
    shown.user.click(shown.at(colour, 5));
    EXPECT_EQ(shown.take(), "clicked " + std::to_string(colour) + "; ") << "its face acts";
    shown.user.click(shown.at(colour, 32));
    shown.save("split");
    EXPECT_FALSE(open_item(u"Blue").name.empty());
    // The same press that closes the menu also lands on its button, which must not open it again.
    shown.user.click(shown.at(colour, 32));
    EXPECT_TRUE(open_item(u"Blue").name.empty()) << "the second press closes it";
    shown.take();
    shown.user.click(shown.at(shown.bar->items.application_button()));
    shown.save("application");
    shown.user.press("2");
    // Only the handle and the position follow here, while the menu of a button sends a further
    // number between them.
    EXPECT_TRUE(shown.take().ends_with("menu_clicked " +
                                       std::to_string(shown.bar->items.application_button()) + " 2; "));
}

TEST(Ribbons, TabsChangeThePageAndMayBeRefused) {
    spots shown;
    shown.user.click(shown.at(kind::category, u"Reports"));
    // The numbers are positions among the categories and not handles: Home is 1, Insert 2 and
    // Reports 3.
    EXPECT_EQ(shown.take(), "changing 1 3; changed 1 3; ");
    EXPECT_EQ(shown.bar->items.active(), shown.find(kind::category, u"Reports"));
    shown.program->refuses = true;
    shown.user.click(shown.at(kind::category, u"Insert"));
    // A refusal ends the change after the question, so "changed" doesn't follow and Reports stays
    // active.
    EXPECT_EQ(shown.take(), "changing 3 2; ");
    EXPECT_EQ(shown.bar->items.active(), shown.find(kind::category, u"Reports"));
}

TEST(Ribbons, AMinimisedBarOpensItsPageBelowTheTabs) {
    spots shown;
    shown.user.double_click(shown.at(kind::category, u"Home"));
    EXPECT_EQ(shown.take(), "hidden 1; ");
    RECT area{};
    GetClientRect(shown.window, &area);
    // Of the 127 pixels only the row of tabs is left, because the bar makes its own window lower.
    EXPECT_EQ(area.bottom, 31);
    shown.save("minimised");
    shown.user.click(shown.at(kind::category, u"Home"));
    EXPECT_EQ(shown.take(), "shown 1; ");
    shown.save("page");
    shown.user.click(shown.at(kind::small_button, u"Cut"));
    // The open page closes before the click is told, so a handler finds the bar already in its
    // resting state.
    EXPECT_EQ(shown.take(), "unselected; hidden 1; clicked " +
                                std::to_string(shown.find(kind::small_button, u"Cut")) + "; ");
    shown.user.click(shown.at(kind::category, u"Home"));
    shown.user.click(draw::point{30, 250});
    EXPECT_EQ(shown.take(), "shown 1; unselected; hidden 1; ") << "a press elsewhere closes it";
    // With the page closed, this part brings the bar back to its full height, which is told as
    // "shown" too.
    shown.user.click(shown.at(minimise_part));
    EXPECT_EQ(shown.take(), "shown 1; ");
    EXPECT_FALSE(shown.bar->minimized());
    // A theme changes how a double click counts: the two clicks only choose the tab that is active
    // already.
    gui::theme::apply(gui::theme::theme_file::read("{}"));
    shown.user.double_click(shown.at(kind::category, u"Home"));
    // The theme holds for the whole process, so it has to go before the next test.
    gui::theme::apply(nullptr);
    EXPECT_FALSE(shown.bar->minimized()) << "under a theme two clicks are two";
}

TEST(Ribbons, APanelThatIsAButtonOpens) {
    // At 330 pixels the View panel shrinks to one button, and its items can be reached only
    // through the page which that button opens.
    spots shown({330, 127});
    const int view = shown.find(kind::panel, u"View");
    shown.user.click(shown.at(view));
    shown.save("panel");
    shown.user.press("Escape");
    EXPECT_FALSE(shown.opened());
    shown.user.click(shown.at(view));
    // at() finds the check box in the opened page. Using an item closes that page, so both effects
    // are checked.
    shown.user.click(shown.at(kind::check_box, u"Grid lines"));
    EXPECT_FALSE(shown.opened());
    EXPECT_TRUE(shown.bar->items.find(shown.find(kind::check_box, u"Grid lines"))->checked);
}

TEST(Ribbons, WhatHasNoRoomOpensAtTheEnd) {
    spots shown({210, 127});
    shown.save("narrow");
    // At 210 pixels some panels don't fit even as buttons. Import belongs to the last panel, so it
    // is sure to be among them.
    shown.user.click(shown.at(more_panels_part));
    shown.save("beyond");
    shown.user.click(shown.at(kind::small_button, u"Import"));
    EXPECT_TRUE(shown.take().ends_with("clicked " +
                                       std::to_string(shown.find(kind::small_button, u"Import")) + "; "));
    shown.user.click(shown.at(more_tabs_part));
    // The tabs without room are offered as a menu, and choosing one makes its category active.
    shown.user.click(middle_of(open_item(u"Window").place));
    EXPECT_EQ(shown.bar->items.active(), shown.find(kind::category, u"Window"));
    shown.save("last-tab");
}

TEST(Ribbons, FieldsTellWhenTheUserHasDone) {
    spots shown;
    // Lies below the bar, whose height is 127, and has the focus first. It stands for the place
    // that a field must give the focus back to.
    const HWND before = shown.form.add(u"edit", 0, u"", {10, 150, 100, 170});
    SetFocus(before);
    const int face = shown.bar->items.find_tag(u"face"), zoom = shown.find(kind::spin, u"Zoom"),
              order = shown.find(kind::combo_box, u"Sort by");
    const std::string faces = std::to_string(face), orders = std::to_string(order),
                      zooms = std::to_string(zoom);
    shown.user.click(shown.at(face, 20));
    shown.user.press("Ctrl+A");
    shown.user.type(u"Arial");
    shown.save("field");
    // Typing alone tells nothing. The event comes once, when Enter ends the editing.
    EXPECT_EQ(shown.take(), "");
    shown.user.press("Enter");
    EXPECT_EQ(shown.take(), "modified " + faces + "; ");
    EXPECT_EQ(shown.bar->items.find(face)->text, u"Arial");
    EXPECT_EQ(GetFocus(), before);
    shown.user.click(shown.at(face, 20));
    shown.user.type(u"x");
    shown.user.press("Escape");
    // Escape drops what was typed: no event, the old text, and the focus goes back as well.
    EXPECT_EQ(shown.take(), "");
    EXPECT_EQ(GetFocus(), before);
    EXPECT_EQ(shown.bar->items.find(face)->text, u"Arial");
    shown.user.click(shown.at(face, 20));
    // Kept because the focus leaves the field later, and its text is still to be read then.
    const HWND writing = GetFocus();
    shown.user.press("Down");
    const std::u16string row = text_of(writing);
    shown.user.type(u"x");
    EXPECT_NE(text_of(writing), row);
    shown.user.press("Escape");
    // Escape returns to the row chosen with Down, not to the text from before it. A chosen row
    // counts as done, and only the typing after it is undone.
    EXPECT_EQ(text_of(writing), row);
    shown.take();
    shown.user.click(shown.at(order));
    shown.save("list");
    shown.user.press("Down Enter");
    EXPECT_EQ(shown.take(), "row " + orders + " 2; ");
    const HWND spin = shown.user.find(u"100");
    RECT area{};
    GetClientRect(spin, &area);
    // The upper arrow lies near the right edge of the field, at its top, and raises 100 to 101.
    shown.user.click({spin, {area.right - 8, 4}});
    EXPECT_EQ(shown.take(), "zoomed " + zooms + " 101; ");
    shown.user.press("Ctrl+A");
    shown.user.type(u"12.5");
    shown.user.press("Enter");
    // The event carries whole numbers only, so 12.5 is told as 0, while the field and the item
    // keep the text as it was typed.
    EXPECT_EQ(shown.take(), "zoomed " + zooms + " 0; ") << "it is no whole number";
    EXPECT_EQ(text_of(spin), u"12.5");
    EXPECT_EQ(shown.bar->items.find(zoom)->text, u"12.5");
}

TEST(Ribbons, WhatIsTypedStaysWhateverHappensToTheBar) {
    const std::function<void(spots&)> changes[] = {
        [](spots& shown) {
            // Changes another item, so the bar is laid out anew around a field that is being
            // written in.
            const int cut = shown.find(kind::small_button, u"Cut");
            item changed = *shown.bar->items.find(cut);
            changed.enabled = false;
            EXPECT_TRUE(shown.bar->items.set(cut, changed));
        },
        [](spots& shown) { MoveWindow(shown.window, 0, 0, 1100, 127, true); },
        [](spots& shown) { MoveWindow(shown.window, 0, 0, 330, 127, true); },  // too narrow for the field
        [](spots& shown) {
            const int face = shown.bar->items.find_tag(u"face");
            item changed = *shown.bar->items.find(face);
            list_text list;
            list.append({u"Courier", -1});
            // Replaces the list of the field itself and disables it while the user is typing
            // there.
            changed.list_items = list.text();
            changed.enabled = false;
            EXPECT_TRUE(shown.bar->items.set(face, changed));
        },
    };
    for (const auto& change : changes)
        for (const bool is_spin : {false, true}) {
            // Starts afresh for each pair, eight times in all, because each change leaves the bar
            // altered.
            spots shown;
            const HWND before = shown.form.add(u"edit", 0, u"", {10, 150, 100, 170});
            SetFocus(before);
            const int field = is_spin ? shown.find(kind::spin, u"Zoom") : shown.bar->items.find_tag(u"face");
            // Zoom has a title and the face field has none, so its field begins further to the
            // right.
            shown.user.click(shown.at(field, is_spin ? 45 : 20));
            shown.user.press("Ctrl+A");
            shown.user.type(u"50");
            change(shown);
            const std::string told = shown.take(), wanted = is_spin
                                                                ? "zoomed " + std::to_string(field) + " 50; "
                                                                : "modified " + std::to_string(field) + "; ";
            // The focus shows what became of the field. If the change took the field away, the
            // typed text must have been told at once. If the field is still being edited, nothing
            // may be told before Enter.
            EXPECT_EQ(told, GetFocus() == before ? wanted : "");
            // Ends the editing where it still goes on. In both cases the item must now hold 50 and
            // the focus must be back.
            shown.user.press("Enter");
            shown.user.wait();
            EXPECT_EQ(shown.bar->items.find(field)->text, u"50");
            EXPECT_EQ(GetFocus(), before);
        }
}

// Taking a row of the open list gives the focus back. In a closed list the arrow keys choose rows, and the
// focus stays, so that the user can go on.
TEST(Ribbons, ARowThatIsTakenGivesTheFocusBack) {
    spots shown;
    const HWND before = shown.form.add(u"edit", 0, u"", {10, 150, 100, 170});
    SetFocus(before);
    const int order = shown.find(kind::combo_box, u"Sort by");
    shown.user.click(shown.at(order));
    shown.user.press("Escape");
    // Escape closes only the list here, and the field keeps the focus.
    EXPECT_NE(GetFocus(), before);
    shown.user.press("Down");
    EXPECT_EQ(shown.bar->items.find(order)->selected_position, 2);
    EXPECT_NE(GetFocus(), before);
    // F4 opens the list again, and Enter takes a row of the open list, which ends the work in the
    // field.
    shown.user.press("F4 Up Enter");
    EXPECT_EQ(shown.bar->items.find(order)->selected_position, 1);
    EXPECT_EQ(GetFocus(), before);
    shown.user.type(u"n");
    // Typing proves that the keys arrive there, beyond what GetFocus() says.
    EXPECT_EQ(text_of(before), u"n");
}

TEST(Ribbons, ShowTheTextThatAProgramGivesAChosenRow) {
    spots shown;
    const int order = shown.find(kind::combo_box, u"Sort by");
    for (const auto& [text, position] : {std::pair(u"Name", 2), {u"Date", 1}, {u"Size", 0}, {u"", 0}}) {
        item next = *shown.bar->items.find(order);
        // Each turn has to start from a chosen row. The turn with "Size" leaves 0 behind, which
        // would make the turn with the empty text pass without testing anything.
        if (!next.selected_position) next.selected_position = 1;
        shown.bar->items.set(order, next);
        // Read again, because set() may have adapted the item, and only the text is to differ in
        // the next call.
        next = *shown.bar->items.find(order);
        next.text = text;
        shown.bar->items.set(order, next);
        // The given text stays in any case, and the position follows it: the row with that text,
        // or 0 when the list has none.
        EXPECT_EQ(shown.bar->items.find(order)->text, text);
        EXPECT_EQ(shown.bar->items.find(order)->selected_position, position) << testing::PrintToString(text);
    }
}

TEST(Ribbons, TabLeadsThroughTheFieldsAndBack) {
    for (const bool is_minimised : {false, true}) {
        spots shown;
        const HWND before = shown.form.add(u"edit", 0, u"", {10, 150, 100, 170});
        SetFocus(before);
        const int face = shown.bar->items.find_tag(u"face"), zoom = shown.find(kind::spin, u"Zoom");
        if (is_minimised) {
            // The fields now stand in a page that opens over the form, and Tab has to work there
            // in the same way.
            shown.bar->minimize(true);
            shown.user.click(shown.at(kind::category, u"Home"));
        }
        shown.user.click(shown.at(face, 20));
        shown.user.press("Ctrl+A");
        shown.take();
        shown.user.type(u"Arial");
        // Leaving by Tab ends the editing as Enter does, but leads to the next field, the one for
        // the size.
        shown.user.press("Tab");
        EXPECT_EQ(shown.take(), "modified " + std::to_string(face) + "; ");
        shown.user.press("Tab");
        // Coming by Tab marks the whole text, so 7 replaces 100 instead of being added to it.
        shown.user.type(u"7");
        shown.user.press("Tab Shift+Tab");
        EXPECT_EQ(shown.take(), "zoomed " + std::to_string(zoom) + " 7; ");
        shown.user.press("Tab F4 Down Tab");  // Tab takes the marked row of the open list
        EXPECT_EQ(shown.bar->items.find(shown.find(kind::combo_box, u"Sort by"))->selected_position, 2);
        // Sort by is the last field of the page, so Tab leads out of the bar and back to where the
        // user came from.
        EXPECT_EQ(GetFocus(), before);
        shown.user.type(u"n");
        EXPECT_EQ(text_of(before), u"n");
        // Leaving the last field has closed the open page, so it must be opened again.
        if (is_minimised) shown.user.click(shown.at(kind::category, u"Home"));
        shown.user.click(shown.at(face, 20));
        shown.user.press("Enter");
        shown.user.type(u"n");
        EXPECT_EQ(text_of(before), u"nn");
    }
}

TEST(Ribbons, KeyTipsComeOutOfAField) {
    for (const char* const key : {"Alt", "F10", "F6"}) {
        spots shown;
        const HWND before = shown.form.add(u"edit", 0, u"", {10, 150, 100, 170});
        SetFocus(before);
        shown.user.click(shown.at(shown.bar->items.find_tag(u"face"), 20));
        shown.user.press(key);
        shown.take();
        // H chooses the Home tab and C the Cut button. If the keys still went to the field or to
        // the edit control, they would be typed there, which the last check would show.
        shown.user.press("H C");
        EXPECT_TRUE(shown.take().ends_with("clicked " +
                                           std::to_string(shown.find(kind::small_button, u"Cut")) + "; "))
            << key;
        // The focus returns to the edit control from before the field, not to the field.
        EXPECT_EQ(GetFocus(), before);
        EXPECT_EQ(text_of(before), u"");
    }
}

TEST(Ribbons, KeyTipsLeadToEveryItem) {
    spots shown;
    const HWND before = shown.form.add(u"edit", 0, u"", {10, 150, 100, 170});
    SetFocus(before);
    shown.user.press("Alt");
    shown.save("tips-tabs");
    expect_picture(shown.user.picture(shown.form.window), "ribbon-tips");
    shown.user.press("H");
    shown.save("tips-page");
    expect_picture(shown.user.picture(shown.form.window), "ribbon-tips-page");
    shown.take();
    shown.user.press("C");
    EXPECT_TRUE(
        shown.take().ends_with("clicked " + std::to_string(shown.find(kind::small_button, u"Cut")) + "; "));
    // After an item has acted, no page and no key tips may stay open.
    EXPECT_FALSE(working_bar::current());
    EXPECT_EQ(GetFocus(), before);
    // Escape goes back one level, from the page to the tabs, where R then stands for Reports. Two
    // more presses of Escape leave the tips altogether.
    shown.user.press("F6 H Escape R");
    EXPECT_EQ(shown.bar->items.active(), shown.find(kind::category, u"Reports"));
    shown.user.press("Escape Escape");
    EXPECT_FALSE(working_bar::current());
    EXPECT_EQ(GetFocus(), before);
    // Alt held together with the letter works like Alt followed by it. P opens the menu of Paste,
    // and V is the letter marked in "Paste &values".
    shown.user.press("Alt+H P");
    EXPECT_FALSE(open_item(u"Paste values").name.empty());
    shown.user.press("V");
    EXPECT_TRUE(shown.take().ends_with("-128 2; "));
    shown.user.press("Ctrl+F1");
    EXPECT_TRUE(shown.bar->minimized());
    // With the bar minimised, H first has to open the page before its tips can show.
    shown.user.press("Alt H");
    shown.save("tips-opened");
    shown.user.press("C");
    EXPECT_TRUE(
        shown.take().ends_with("clicked " + std::to_string(shown.find(kind::small_button, u"Cut")) + "; "));
}

TEST(Ribbons, ArrowKeysMoveAndEnterActs) {
    spots shown;
    shown.user.press("Alt Right Right");
    // Moving along the tabs only marks them. No page changes until a tab is chosen.
    EXPECT_EQ(shown.take(), "");
    // Goes back to Home, down to Paste, the first item of the page, and right to Cut.
    shown.user.press("Left Left Down Right");
    shown.save("marked");
    shown.user.press("Enter");
    EXPECT_TRUE(
        shown.take().ends_with("clicked " + std::to_string(shown.find(kind::small_button, u"Cut")) + "; "));
    // Alt+Down opens the menu of the marked item, where plain Down moves the mark.
    shown.user.press("Alt Down Alt+Down Down Enter");
    EXPECT_TRUE(shown.take().ends_with("-128 2; ")) << "the menu of the first button";
    shown.user.press("Alt Down Right Alt+Down");
    // Cut has no menu, and Alt+Down must not press it instead.
    EXPECT_EQ(shown.take().find("clicked"), std::string::npos) << "this one has none";
    shown.user.press("Escape Escape");
    // Enter on a field gives it the focus, and Enter in the field gives the focus back.
    const HWND before = shown.form.add(u"edit", 0, u"", {10, 150, 100, 170});
    SetFocus(before);
    // The way leads from Paste over Cut and Copy to the face field. Delete, which is disabled, is
    // no stop, or the third press would end on it.
    shown.user.press("Alt Down Right Right Right Enter");
    EXPECT_NE(GetFocus(), before);
    shown.user.type(u"Arial");
    shown.user.press("Enter");
    EXPECT_EQ(GetFocus(), before);
    EXPECT_EQ(shown.bar->items.find(shown.bar->items.find_tag(u"face"))->text, u"Arial");
}

TEST(Ribbons, ReadersFindAndPressEverything) {
    spots shown;
    shown.user.wait();
    std::string names;
    const HWND page = GetWindow(shown.window, GW_CHILD);
    // Parts count from 1 within each window. The bar holds the application button, the tabs and
    // the minimise part, and the page holds the items, so the names come in that order.
    for (const HWND window : {shown.window, page})
        for (int part = 1; part <= gui::ask_window(window).parts; ++part) {
            const gui::accessible what = gui::ask_window(window, part);
            // A selected part gets "!" behind its name, which marks Home as the active tab.
            names.append(what.name.begin(), what.name.end()).append(what.selected ? "! " : " ");
            EXPECT_FALSE(what.action.empty());
            if (what.name == u"Grid lines") {
                EXPECT_EQ(what.description, u"View");
                // Presses the part by its number. The message is posted and handled later, so the
                // loop goes on unchanged, and the wait after it is needed before the state is
                // checked.
                PostMessageW(window, BM_CLICK, static_cast<WPARAM>(part), 0);
            }
        }
    EXPECT_TRUE(
        names.starts_with("Application Home! Insert Reports Master data Window Help Minimise Paste Cut"));
    shown.user.wait();
    EXPECT_TRUE(shown.bar->items.find(shown.find(kind::check_box, u"Grid lines"))->checked);
    // The field is a window of its own that shows "Date", but a reader has to hear its title.
    EXPECT_EQ(gui::ask_window(shown.user.find(u"Date")).name, u"Sort by");
}

// Each event may remove or replace all items, or destroy the bar's window, the form, or the bar itself.
TEST(Ribbons, SurviveWhateverTheirEventsDo) {
    const std::function<void(spots&)> ways[] = {
        [](spots& shown) {
            for (const int each : shown.bar->items.all()) shown.bar->items.remove(each);
        },
        [](spots& shown) {
            EXPECT_TRUE(shown.bar->items.describe(
                items::format::json, u"{\"ribbonbar\": {\"categories\": [{\"text\": \"New\"}]}}"));
        },
        [](spots& shown) { DestroyWindow(shown.window); },
        [](spots& shown) { DestroyWindow(shown.form.window); },
        [](spots& shown) {
            DestroyWindow(shown.window);
            // Gives up the fixture's share in the bar while the bar may still be in the middle of
            // telling the event. Nothing may use shown.bar after this.
            shown.bar = nullptr;
        },
    };
    const std::function<void(spots&)> uses[] = {
        [](spots& shown) { shown.user.point_at(shown.at(kind::small_button, u"Copy")); },
        [](spots& shown) { shown.user.click(shown.at(kind::small_button, u"Cut")); },
        [](spots& shown) { shown.user.click(shown.at(kind::check_box, u"Totals")); },
        [](spots& shown) { shown.user.click(shown.at(kind::category, u"Insert")); },
        [](spots& shown) { shown.user.click(shown.at(minimise_part)); },
        [](spots& shown) { shown.user.press("Alt H P Down Enter"); },
        [](spots& shown) { shown.user.press("Alt Down Down Right Enter"); },
        [](spots& shown) {
            shown.user.click(shown.at(shown.bar->items.find_tag(u"face"), 20));
            shown.user.type(u"x");
            shown.user.press("Enter");
        },
        [](spots& shown) {
            shown.user.click(shown.at(kind::combo_box, u"Sort by"));
            shown.user.press("Down Enter");
        },
        [](spots& shown) {
            // Found before minimising, because that already tells an event, after which the bar
            // may no longer exist to be searched.
            const spot home = shown.at(kind::category, u"Home");
            shown.bar->minimize(true);
            shown.user.click(home);
            shown.user.press("Escape");
        },
    };
    // Tries each way in the first, second and third event of each use: 3 * 5 * 10 = 150 runs.
    for (std::size_t event = 0; event < 3; ++event)
        for (const auto& way : ways)
            for (const auto& use : uses) {
                spots shown;
                shown.user.wait();
                std::size_t left = event;
                const auto program = shown.program;
                program->also = [&] {
                    // Counts the events down and acts once: with event 2, left is 2, then 1, then
                    // 0 in the third call. After that the unsigned number wraps to its largest
                    // value and doesn't come back to 0.
                    if (!left--) way(shown);
                };
                use(shown);
                shown.user.wait();
                // The function refers to left, which is gone before shown is. An event told while
                // shown is destroyed would otherwise reach a dead variable.
                program->also = nullptr;
            }
}

TEST(RibbonKeys, AreFreeLettersOrNumbers) {
    const struct {
        std::vector<std::u16string> texts;
        const char16_t* signs;
    } cases[] = {
        {{u"Save", u"Se&arch", u"Sort", u"\u00c4pfel"}, u"S A O \u00c4 "},
        {{u"a", u"a", u"", std::u16string(no_sign)}, u"A 1 2  "},
        {std::vector<std::u16string>(11, u"x"), u"X 01 02 03 04 05 06 07 08 09 10 "},
    };
    for (const auto& each : cases) {
        std::u16string signs;
        for (const std::u16string& sign : signs_for(each.texts)) signs += sign + u" ";
        EXPECT_EQ(signs, each.signs);
    }
}

}  // namespace
