#include <gtest/gtest.h>

#include "gui/ribbon/workingbar.h"
#include "menuitems.h"
#include "ribbonbar.h"

namespace {

using namespace gui::ribbon;
using namespace tests;

TEST(Ribbons, FitIntoNarrowWindows) {
    for (const int width : {1180, 1000, 860, 700, 520, 330}) {
        ribbon_form shown({width, 127});
        user user;
        user.wait();
        expect_picture(shown.form.picture(1), "ribbon-" + std::to_string(width));
        expect_picture(shown.form.picture(1.5), "ribbon-" + std::to_string(width) + "-fine");
    }
}

struct spots : ribbon_form {
    using ribbon_form::ribbon_form;

    // In the middle of an item, or beside its left edge.
    spot at(kind which, const char16_t* title) { return at(find(which, title)); }
    spot at(int handle, int from_left = -1) {
        user.wait();
        for (const HWND each : {window, GetWindow(window, GW_CHILD), opened()})
            if (auto* const shown = gui::control_of<item_window>(each))
                if (const cell* const found = shown->cell_of(handle)) {
                    const draw::rectangle place = shown->on_screen(*found);
                    const int middle = (place.left + place.right) / 2;
                    return draw::point{from_left < 0 ? middle : place.left + from_left,
                                       (place.top + place.bottom) / 2};
                }
        ADD_FAILURE() << "it doesn't show";
        return window;
    }
    HWND opened() {  // the highest page in a window of its own
        const auto working = working_bar::current();
        return working ? working->window() : nullptr;
    }
    void save(const char* name) {
        user.wait();
        if (const char* const folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/" + name + ".png");
    }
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
    shown.user.hold(shown.at(copy));
    shown.save("held");
    shown.user.let_go();
    EXPECT_EQ(shown.take(), "clicked " + copies + "; ");
    shown.user.click(shown.at(kind::small_button, u"Delete"));
    EXPECT_EQ(shown.take(), "") << "it is disabled";
    shown.user.click(shown.at(totals));
    EXPECT_EQ(shown.take(), "clicked " + std::to_string(totals) + " 0; ");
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
    EXPECT_EQ(shown.take(),
              "unselected; menu_selected " + pastes + " -128 2; unselected; menu_clicked " + pastes + " -128 2; ");
    shown.user.click(shown.at(colour, 5));
    EXPECT_EQ(shown.take(), "clicked " + std::to_string(colour) + "; ") << "its face acts";
    shown.user.click(shown.at(colour, 32));
    shown.save("split");
    EXPECT_FALSE(open_item(u"Blue").name.empty());
    shown.user.click(shown.at(colour, 32));
    EXPECT_TRUE(open_item(u"Blue").name.empty()) << "the second press closes it";
    shown.take();
    shown.user.click(shown.at(shown.bar->items.application_button()));
    shown.save("application");
    shown.user.press("2");
    EXPECT_TRUE(shown.take().ends_with("menu_clicked " +
                                       std::to_string(shown.bar->items.application_button()) + " 2; "));
}

TEST(Ribbons, TabsChangeThePageAndMayBeRefused) {
    spots shown;
    shown.user.click(shown.at(kind::category, u"Reports"));
    EXPECT_EQ(shown.take(), "changing 1 3; changed 1 3; ");
    EXPECT_EQ(shown.bar->items.active(), shown.find(kind::category, u"Reports"));
    shown.program->refuses = true;
    shown.user.click(shown.at(kind::category, u"Insert"));
    EXPECT_EQ(shown.take(), "changing 3 2; ");
    EXPECT_EQ(shown.bar->items.active(), shown.find(kind::category, u"Reports"));
}

TEST(Ribbons, AMinimisedBarOpensItsPageBelowTheTabs) {
    spots shown;
    shown.user.double_click(shown.at(kind::category, u"Home"));
    EXPECT_EQ(shown.take(), "hidden 1; ");
    RECT area{};
    GetClientRect(shown.window, &area);
    EXPECT_EQ(area.bottom, 31);
    shown.save("minimised");
    shown.user.click(shown.at(kind::category, u"Home"));
    EXPECT_EQ(shown.take(), "shown 1; ");
    shown.save("page");
    shown.user.click(shown.at(kind::small_button, u"Cut"));
    EXPECT_EQ(shown.take(),
              "unselected; hidden 1; clicked " + std::to_string(shown.find(kind::small_button, u"Cut")) + "; ");
    shown.user.click(shown.at(kind::category, u"Home"));
    shown.user.click(draw::point{30, 250});
    EXPECT_EQ(shown.take(), "shown 1; unselected; hidden 1; ") << "a press elsewhere closes it";
    shown.user.click(shown.at(minimise_part));
    EXPECT_EQ(shown.take(), "shown 1; ");
    EXPECT_FALSE(shown.bar->minimized());
}

TEST(Ribbons, APanelThatIsAButtonOpens) {
    spots shown({330, 127});
    const int view = shown.find(kind::panel, u"View");
    shown.user.click(shown.at(view));
    shown.save("panel");
    shown.user.press("Escape");
    EXPECT_FALSE(shown.opened());
    shown.user.click(shown.at(view));
    shown.user.click(shown.at(kind::check_box, u"Grid lines"));
    EXPECT_FALSE(shown.opened());
    EXPECT_TRUE(shown.bar->items.find(shown.find(kind::check_box, u"Grid lines"))->checked);
}

TEST(Ribbons, FieldsTellWhenTheUserHasDone) {
    spots shown;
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
    EXPECT_EQ(shown.take(), "");
    shown.user.press("Enter");
    EXPECT_EQ(shown.take(), "modified " + faces + "; ");
    EXPECT_EQ(shown.bar->items.find(face)->text, u"Arial");
    EXPECT_EQ(GetFocus(), before);
    shown.user.click(shown.at(face, 20));
    shown.user.type(u"x");
    shown.user.press("Escape");
    EXPECT_EQ(shown.take(), "");
    EXPECT_EQ(GetFocus(), before);
    EXPECT_EQ(shown.bar->items.find(face)->text, u"Arial");
    shown.user.click(shown.at(order));
    shown.save("list");
    shown.user.press("Down Enter");
    EXPECT_EQ(shown.take(), "row " + orders + " 2; ");
    const HWND spin = shown.user.find(u"100");
    RECT area{};
    GetClientRect(spin, &area);
    shown.user.click({spin, {area.right - 8, 4}});
    EXPECT_EQ(shown.take(), "zoomed " + zooms + " 101; ");
}

}  // namespace
