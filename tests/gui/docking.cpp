// Docked sheets, as a user arranges them.
#include <gtest/gtest.h>

#include <random>

#include "gui/accessible.h"
#include "gui/gui.h"
#include "sheetframe.h"

namespace {

using namespace gui;
using namespace tests;
using docking::side;
using docking::way;

// A frame for docked sheets, each with a text field.
struct dock_frame : frame_with_sheets {
    dock_frame() : frame_with_sheets(u"dockarea", u"Studio", {60, 60, 820, 580}) {}
    ~dock_frame() override { DestroyWindow(window); }

    HWND add(const char16_t* title, const docking::wish& where = {}) {
        const MDICREATESTRUCTW wish{u"Sheet", title, nullptr, 0, 0, 220, 140, 0, 0};
        docking::wish named = where;
        named.kind = u"sheet";
        if (named.name.empty()) named.name = title;
        return docking::open(client, wish, named);
    }

  private:
    void fill(HWND sheet) override {
        CreateWindowExW(WS_EX_CLIENTEDGE, u"edit", (text_of(sheet) + u" text").c_str(), WS_CHILD | WS_VISIBLE,
                        8, 8, 120, 22, sheet, nullptr, nullptr, nullptr);
    }
};

std::vector<HWND> fill(dock_frame& frame) {
    std::vector<HWND> made{frame.add(u"Orders"), frame.add(u"Customers")};
    made.push_back(frame.add(u"Files", {.how = way::panel, .where = side::left}));
    made.push_back(frame.add(u"Search", {.how = way::tab, .beside = made.back()}));
    made.push_back(frame.add(u"Output", {.how = way::panel, .where = side::bottom}));
    made.push_back(frame.add(u"Properties", {.how = way::panel, .where = side::right}));
    return made;
}

std::vector<HWND> areas(const dock_frame& frame) {
    std::vector<HWND> found{frame.client};
    for (HWND each = GetWindow(frame.window, GW_HWNDFIRST); each; each = GetWindow(each, GW_HWNDNEXT))
        if (GetWindow(each, GW_OWNER) == frame.window && IsWindowVisible(each)) found.push_back(each);
    return found;
}

// Returns the place of a sheet's tab, or of its title when it has no tab.
draw::rectangle title(const dock_frame& frame, std::u16string_view text) {
    for (const HWND area : areas(frame))
        for (int part = 1; part <= ask_window(area).parts; ++part)
            if (const accessible found = ask_window(area, part); found.name == text) return found.place;
    ADD_FAILURE() << "no sheet " << testing::PrintToString(std::u16string(text));
    return {};
}

draw::point middle(const draw::rectangle& of) { return {(of.left + of.right) / 2, (of.top + of.bottom) / 2}; }

draw::rectangle on_screen(HWND window) {
    RECT area{};
    GetWindowRect(window, &area);
    return {area.left, area.top, area.right, area.bottom};
}

TEST(Docking, DividesTheFrame) {
    dock_frame frame;
    user user;
    const std::vector<HWND> sheets = fill(frame);
    EXPECT_EQ(frame.active(), u"Properties");
    expect_picture(user.picture(frame.window), "docking");
    user.click(middle(title(frame, u"Orders")));
    EXPECT_EQ(frame.active(), u"Orders");
    EXPECT_TRUE(IsChild(sheets[0], GetFocus()) || GetFocus() == sheets[0]);
    EXPECT_FALSE(IsWindowVisible(sheets[1]));
    SetFocus(GetWindow(sheets[1], GW_CHILD));
    EXPECT_EQ(frame.active(), u"Customers") << "comes with the focus";
    EXPECT_TRUE(IsWindowVisible(sheets[1]));
    user.click(user.find(u"Output text"));
    EXPECT_EQ(frame.active(), u"Output");
    // The user drags the splitter beside the panels at the left.
    const draw::rectangle before = on_screen(sheets[3]);
    user.drag(draw::point{before.right + 3, before.top + 40},
              draw::point{before.right + 63, before.top + 40});
    EXPECT_EQ(on_screen(sheets[3]).width(), before.width() + 60);
    user.resize(frame.window, {900, 600});
    EXPECT_EQ(on_screen(sheets[3]).width(), before.width() + 60) << "documents take the rest";
}

TEST(Docking, SheetsAreDragged) {
    dock_frame frame;
    user user;
    const std::vector<HWND> sheets = fill(frame);
    const HWND search = sheets[3];
    const draw::point beside = middle(title(frame, u"Output"));
    user.drag(middle(title(frame, u"Search")), beside);
    EXPECT_FALSE(IsWindowVisible(sheets[4])) << "tabs of one group";
    EXPECT_TRUE(IsWindowVisible(search));
    EXPECT_EQ(docking::state_of(search), docking::state::panel);

    user.drag(middle(title(frame, u"Search")), middle(on_screen(sheets[1])));
    EXPECT_EQ(docking::state_of(search), docking::state::floating);
    EXPECT_NE(GetAncestor(search, GA_ROOT), frame.window);
    EXPECT_EQ(gui::memory_screen::get()->windows().front().title, u"Search");
    EXPECT_EQ(docking::frame_around(search), frame.window);
    EXPECT_EQ(frame.active(), u"Search");
    expect_picture(user.screen(), "docking-floating");
    user.double_click(middle(title(frame, u"Search")));
    EXPECT_EQ(docking::state_of(search), docking::state::panel) << "back where it was";
    EXPECT_FALSE(IsWindowVisible(sheets[4]));

    // A document that is dropped at the edge of the others stands beside them.
    const draw::rectangle documents = on_screen(sheets[1]);
    user.drag(middle(title(frame, u"Orders")), draw::point{documents.right - 10, documents.top + 100});
    EXPECT_EQ(docking::state_of(sheets[0]), docking::state::document);
    EXPECT_GT(on_screen(sheets[0]).left, on_screen(sheets[1]).right);
    expect_picture(user.picture(frame.window), "docking-split");
}

TEST(Docking, AGroupShowsTheSameSheetWhereverItGoes) {
    dock_frame frame;
    user user;
    const std::vector<HWND> sheets = fill(frame);
    const draw::rectangle search = on_screen(sheets[3]), documents = on_screen(sheets[1]);
    user.drag(draw::point{search.left + 20, search.top - 8},
              draw::point{documents.right - 10, documents.top + 100});
    EXPECT_GT(on_screen(sheets[3]).left, documents.left) << "it has moved";
    EXPECT_EQ(frame.active(), u"Search");
    EXPECT_FALSE(IsWindowVisible(sheets[2]));
}

TEST(Docking, ATabTakesThePlaceOfTheOneItIsDroppedOn) {
    dock_frame frame;
    user user;
    for (const char16_t* const each : {u"A", u"B", u"C", u"D"}) frame.add(each);
    const auto order = [&] {
        std::map<int, std::u16string> found;
        for (const HWND each : sheets_in(frame.client))
            found[title(frame, text_of(each)).left] = text_of(each);
        std::u16string all;
        for (const auto& [left, text] : found) all += text;
        return all;
    };
    const auto drag = [&](const char16_t* from, const char16_t* to) {
        user.drag(middle(title(frame, from)), middle(title(frame, to)));
        return order();
    };
    EXPECT_EQ(drag(u"A", u"B"), u"BACD");
    EXPECT_EQ(drag(u"D", u"A"), u"BDAC");
    EXPECT_EQ(drag(u"D", u"C"), u"BACD");
}

// When there are too many tabs, a button beside them lists all.
TEST(Docking, ManyTabsStayWithinReach) {
    dock_frame frame;
    user user;
    for (int number = 1; number <= 14; ++number)
        frame.add((u"Invoice " + std::u16string(1, static_cast<char16_t>(u'A' + number)) + u" of the north")
                      .c_str());
    frame.add(u"Files", {.how = way::panel, .where = side::left});
    expect_picture(user.picture(frame.window), "docking-tabs");
    const draw::rectangle area = on_screen(frame.client);
    user.then([&] { user.press("Down Enter"); });
    user.click(draw::point{area.right - 12, area.top + 12});
    EXPECT_EQ(frame.active(), u"Invoice B of the north");
    user.then([&] { user.press("F"); });
    user.right_click(middle(title(frame, u"Files")));
    EXPECT_EQ(docking::state_of(sheets_in(frame.client).back()), docking::state::floating);
}

TEST(Docking, SheetsCloseAndHide) {
    dock_frame frame;
    user user;
    const std::vector<HWND> sheets = fill(frame);
    user.click(middle(title(frame, u"Customers")));
    const draw::rectangle tab = title(frame, u"Customers");
    user.click(draw::point{tab.right - 12, middle(tab).y});
    EXPECT_FALSE(IsWindow(sheets[1]));
    EXPECT_EQ(frame.active(), u"Properties") << "the one that was active before";
    ShowWindow(sheets[5], SW_HIDE);
    EXPECT_EQ(frame.active(), u"Output");
    EXPECT_EQ(on_screen(sheets[4]).right, on_screen(frame.client).right - 1)
        << "its place goes to the others";
    ShowWindow(sheets[5], SW_SHOW);
    EXPECT_LT(on_screen(sheets[4]).right, on_screen(frame.client).right - 100);
    for (const HWND each : sheets)
        if (IsWindow(each)) DestroyWindow(each);
    user.wait();
    EXPECT_TRUE(sheets_in(frame.client).empty());
    EXPECT_EQ(frame.active(), u"");
}

TEST(Docking, TakesADocumentBackFromAmongFloatingSheets) {
    dock_frame frame;
    user user;
    frame.add(u"Orders");
    const HWND sheet = frame.add(u"Customers"), search = frame.add(u"Search", {.how = way::floating});
    const draw::point floating = middle(title(frame, u"Search"));
    user.drag(middle(title(frame, u"Customers")), floating);
    EXPECT_EQ(docking::state_of(sheet), docking::state::floating);
    DestroyWindow(search);
    user.double_click(floating);
    EXPECT_TRUE(IsWindow(sheet)) << "only its floating window has ended";
    EXPECT_EQ(frame.active(), u"Customers");
    EXPECT_NE(docking::state_of(sheet), docking::state::floating);
}

// Drags, clicks or double-clicks the title of any sheet.
void shuffle(dock_frame& frame, user& user, std::mt19937& random) {
    const std::vector<HWND> sheets = sheets_in(frame.client);
    if (sheets.empty()) return;
    const auto below = [&](int most) { return static_cast<int>(random() % static_cast<unsigned>(most)); };
    const HWND sheet = sheets[static_cast<std::size_t>(below(static_cast<int>(sheets.size())))];
    const draw::rectangle from = title(frame, text_of(sheet)), room = on_screen(frame.window);
    if (from.empty()) return;
    switch (below(6)) {
        case 0: user.double_click(middle(from)); break;
        case 1: user.click(middle(from)); break;
        default:
            user.drag(middle(from), draw::point{room.left + below(room.width()),
                                                room.top + 20 + below(room.height() - 20)});
    }
}

TEST(Docking, LayoutsComeBack) {
    std::mt19937 random(7);
    for (int time = 0; time < 20; ++time) {
        std::u16string layout;
        std::size_t count = 0;  // of sheets that are left; a click may have closed some
        {
            dock_frame frame;
            user user;
            fill(frame);
            for (int step = 0; step < 8; ++step) shuffle(frame, user, random);
            layout = docking::save(frame.client);
            count = sheets_in(frame.client).size();
            EXPECT_FALSE(docking::restore(frame.client, layout)) << "there are sheets";
        }
        dock_frame frame;
        user user;
        const auto sheets = docking::restore(frame.client, layout);
        ASSERT_TRUE(sheets);
        EXPECT_EQ(sheets->size(), count);
        for (const docking::saved_sheet& each : *sheets)
            frame.add(each.name.c_str(), {.how = way::restored, .name = each.name});
        docking::forget_missing(frame.client);
        user.wait();
        EXPECT_EQ(docking::save(frame.client), layout);
    }
}

TEST(Docking, FloatingSheetsComeBackWithinReach) {
    dock_frame frame;
    user user;
    ASSERT_TRUE(
        docking::restore(frame.client,
                         u"{\"area\":{\"documents\":true},\"floating\":[{\"place\":[9000,50,9300,250],"
                         u"\"sheets\":[{\"kind\":\"sheet\",\"name\":\"A\"}]}]}"));
    const HWND sheet = frame.add(u"A", {.how = way::restored});
    EXPECT_EQ(docking::state_of(sheet), docking::state::floating);
    EXPECT_LT(on_screen(sheet).left, 100);
}

TEST(Docking, RefusesWhatIsNoLayout) {
    dock_frame frame;
    std::u16string deep = u"{}";
    for (int i = 0; i < 1000; ++i) deep = u"{\"lengths\":[1,1],\"first\":" + deep + u",\"second\":{}}";
    for (const std::u16string& text :
         {std::u16string(), std::u16string(u"{}"), std::u16string(u"{\"area\":{}}"), std::u16string(u"[1"),
          std::u16string(u"{\"area\":{\"first\":{},\"second\":{\"documents\":true}}}"),
          std::u16string(u"{\"area\":{\"documents\":true},\"floating\":[{\"place\":[1,2]}]}"),
          std::u16string(u"{\"area\":{\"lengths\":[9,-9],\"first\":{\"documents\":true},\"second\":{}}}"),
          u"{\"area\":" + deep + u"}"})
        EXPECT_FALSE(docking::restore(frame.client, text)) << testing::PrintToString(text);
    EXPECT_TRUE(frame.add(u"A"));
}

TEST(Docking, SurvivesWhatScriptsDo) {
    std::mt19937 random(3);
    for (int time = 0; time < 24; ++time) {
        int left = 4 + time / 4;
        dock_frame frame;
        user user;
        frame.also = [&](HWND sheet) {
            if (left-- != 0) return;
            switch (time % 4) {
                case 0: DestroyWindow(sheet); break;
                case 1: DestroyWindow(frame.client); break;
                case 2: frame.add(u"New", {.how = way::floating}); break;
                default: ShowWindow(sheet, SW_HIDE);
            }
        };
        fill(frame);
        for (int step = 0; step < 6 && IsWindow(frame.client); ++step) shuffle(frame, user, random);
    }
}

}  // namespace
