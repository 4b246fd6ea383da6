#include <gtest/gtest.h>

#include <chrono>
#include <random>

#include "draw/draw.h"
#include "editedlabel.h"
#include "form.h"
#include "gui/controls/common.h"
#include "gui/controls/listview/listview.h"
#include "listener.h"

namespace {

using namespace gui;
using namespace tests;

constexpr std::uint32_t report_style = LVS_REPORT | LVS_SHOWSELALWAYS;

std::intptr_t send(HWND window, std::uint32_t message, std::intptr_t first = 0, std::intptr_t second = 0) {
    return SendMessageW(window, message, static_cast<WPARAM>(first), second);
}

int count(HWND view) { return static_cast<int>(send(view, LVM_GETITEMCOUNT)); }

std::u16string labels(HWND view) {
    std::u16string all;
    for (int row = 0; row < count(view); ++row) all += list_view::text(view, row, 0) + u' ';
    return all;
}

std::string chosen(HWND view) {
    std::string rows;
    for (std::intptr_t row = -1; (row = send(view, LVM_GETNEXTITEM, row, LVIS_SELECTED)) >= 0;)
        rows += std::to_string(row) + ' ';
    return rows;
}

void fill(HWND view) {
    list_view::insert_column(view, 0, {u"Name", 90});
    list_view::insert_column(view, 1, {u"Town", 80});
    list_view::insert_column(view, 2, {u"Age", 50, draw::align::right});
    for (const char16_t* const each :
         {u"Dora\tParis\t31", u"Ann\tOslo\t25", u"Carl\tRome\t58", u"Bob\tOslo\t40"})
        list_view::insert(view, count(view), each, count(view) % 2);
}

draw::point on_label(HWND view, int row) {
    RECT place;
    send(view, LVM_GETITEMRECT, row, reinterpret_cast<std::intptr_t>(&place));
    return {place.left + 30, (place.top + place.bottom) / 2};
}

TEST(ListViews, RowsAndColumns) {
    form form;
    const HWND view = form.add(u"listview", report_style, u"", {10, 10, 300, 150});
    fill(view);
    EXPECT_EQ(list_view::text(view, 2, 1), u"Rome");
    EXPECT_TRUE(list_view::set_text(view, 2, 1, u"Milan\tand Turin"));
    EXPECT_EQ(list_view::text(view, 2, 1), u"Milan and Turin");
    EXPECT_EQ(list_view::text(view, 2, 2), u"58");
    EXPECT_FALSE(list_view::set_text(view, 2, 3, u"no such column"));
    EXPECT_EQ(list_view::insert_column(view, 1, {u"New", 40}), 1);
    EXPECT_EQ(list_view::text(view, 0, 1), u"");
    EXPECT_EQ(list_view::text(view, 0, 2), u"Paris");
    EXPECT_TRUE(send(view, LVM_DELETECOLUMN, 2));
    EXPECT_EQ(list_view::text(view, 0, 2), u"31");
    EXPECT_TRUE(send(view, LVM_DELETECOLUMN, 0));
    EXPECT_EQ(list_view::text(view, 0, 0), u"Dora") << "the label stays";
    EXPECT_FALSE(send(view, LVM_DELETECOLUMN, 2));
    EXPECT_TRUE(send(view, LVM_DELETEITEM, 0));
    EXPECT_FALSE(send(view, LVM_DELETEITEM, 3));
    EXPECT_EQ(labels(view), u"Ann Carl Bob ");
}

TEST(ListViews, Order) {
    form form;
    const HWND view = form.add(u"listview", report_style, u"", {10, 10, 300, 150});
    fill(view);
    EXPECT_TRUE(list_view::sort(view, {.column = 0}));
    EXPECT_EQ(labels(view), u"Ann Bob Carl Dora ");
    EXPECT_TRUE(list_view::sort(view, {.column = 1, .down = true}));
    EXPECT_EQ(labels(view), u"Carl Dora Bob Ann ") << "equal towns by the age behind them";
    // A comparison that contradicts itself and wants to delete rows.
    std::mt19937 random(3);
    EXPECT_TRUE(list_view::sort(view, {.compare = [&](int a, int) {
                                    EXPECT_FALSE(send(view, LVM_DELETEITEM, a));
                                    EXPECT_FALSE(send(view, LVM_DELETEALLITEMS));
                                    return static_cast<int>(random() % 3) - 1;
                                }}));
    EXPECT_EQ(count(view), 4);
    EXPECT_TRUE(list_view::sort(view, {}));
    EXPECT_EQ(list_view::place_for(view, u"bella", false), 1);
    EXPECT_EQ(list_view::place_for(view, u"Älva", false), 0);
    list_view::sort(view, {.compare = [&](int, int) { return DestroyWindow(view), 1; }});
    EXPECT_FALSE(IsWindow(view));
}

TEST(ListViews, ChoosesByPointerAndKeys) {
    form form;
    user user;
    const HWND view = form.add(u"listview", report_style | LVS_EDITLABELS, u"", {10, 10, 300, 150});
    fill(view);
    user.wait();
    user.click({view, on_label(view, 1)});
    EXPECT_EQ(chosen(view), "1 ");
    user.hold_key("Shift");
    user.click({view, on_label(view, 3)});
    user.let_go_key("Shift");
    EXPECT_EQ(chosen(view), "1 2 3 ");
    user.hold_key("Ctrl");
    user.click({view, on_label(view, 2)});
    user.let_go_key("Ctrl");
    EXPECT_EQ(chosen(view), "1 3 ");
    user.press("Home Shift+Down");
    EXPECT_EQ(chosen(view), "0 1 ");
    user.type(u"c");
    EXPECT_EQ(chosen(view), "2 ");
    user.click({view, {250, 130}});
    EXPECT_EQ(chosen(view), "");

    user.press("Home Shift+Down");
    set_style(view, {style_of(view).style | LVS_SINGLESEL, 0});
    EXPECT_EQ(chosen(view), "1 ");
    LVITEMW item{.mask = LVIF_STATE, .iItem = 0, .state = LVIS_SELECTED, .stateMask = LVIS_SELECTED};
    send(view, LVM_SETITEMW, 0, reinterpret_cast<std::intptr_t>(&item));
    item.iItem = 3;
    send(view, LVM_SETITEMW, 0, reinterpret_cast<std::intptr_t>(&item));
    EXPECT_EQ(chosen(view), "3 ");
}

TEST(ListViews, HeaderSizesMovesAndTells) {
    form form;
    user user;
    const HWND view = form.add(u"listview", report_style, u"", {10, 10, 300, 150});
    fill(view);
    send(view, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_HEADERDRAGDROP);
    listener listener(form.window);
    std::string told;
    listener.answers = [&](const NMHDR& what) {
        if (what.code == LVN_COLUMNCLICK)
            told += std::to_string(reinterpret_cast<const NMLISTVIEW&>(what).iSubItem) + ' ';
        return 0;
    };
    user.wait();
    user.click({view, on_label(view, 0)});  // a click on a row, not on the header
    user.click({view, {120, 8}});
    EXPECT_EQ(told, "1 ");
    user.drag({view, {170, 8}}, {view, {200, 8}});
    EXPECT_EQ(list_view::column_at(view, 1)->width, 110);
    user.drag({view, {40, 8}}, {view, {220, 8}});
    user.click({view, {20, 8}});
    EXPECT_EQ(told, "1 1 ") << "the second column is the first one now";
    user.double_click({view, {110, 8}});
    EXPECT_LT(list_view::column_at(view, 1)->width, 80) << "as wide as its texts";
}

TEST(ListViews, BarsGoThatOnlyNeedEachOther) {
    form form;
    user user;
    const HWND view = form.add(u"listview", report_style, u"", {10, 10, 300, 150});
    fill(view);
    RECT last{}, inner{}, outer{};
    send(view, LVM_GETITEMRECT, 3, reinterpret_cast<std::intptr_t>(&last));
    GetWindowRect(view, &outer);
    GetClientRect(view, &inner);
    const int edges = outer.bottom - outer.top - inner.bottom;
    SetWindowPos(view, nullptr, 0, 0, 300, last.bottom + edges, SWP_NOMOVE | SWP_NOZORDER);
    const auto room = [&] {
        user.wait();
        GetClientRect(view, &inner);
        return draw::size{inner.right, inner.bottom};
    };
    const draw::size whole = room();
    list_view::set_column(view, 0, {u"Name", 400});
    EXPECT_LT(room().width, whole.width);
    list_view::set_column(view, 0, {u"Name", whole.width - 130});
    EXPECT_EQ(room(), whole);
}

TEST(ListViews, LabelsAreEdited) {
    form form;
    user user;
    const HWND view = form.add(u"listview", report_style | LVS_EDITLABELS, u"", {10, 10, 300, 150});
    fill(view);
    listener listener(form.window);
    LRESULT agrees = 1;
    listener.answers = [&](const NMHDR& what) { return what.code == LVN_ENDLABELEDITW ? agrees : 0; };
    SetFocus(view);
    user.press("Home F2");
    user.type(u"Eva");
    user.press("Enter");
    EXPECT_EQ(list_view::text(view, 0, 0), u"Eva");
    EXPECT_EQ(GetFocus(), view);
    user.press("F2");
    user.type(u"Fred");
    user.press("Escape");
    EXPECT_EQ(list_view::text(view, 0, 0), u"Eva");
    agrees = 0;
    user.press("F2");
    user.type(u"Fred");
    user.click({view, on_label(view, 2)});
    EXPECT_EQ(list_view::text(view, 0, 0), u"Eva") << "the parent has not agreed";
}

TEST(ListViews, KeepAnEditOnItsRow) {
    std::mt19937 random(1);
    for (std::uint32_t turn = 0; turn < 200 && !HasFailure(); ++turn) {
        form form;
        const HWND view = form.add(u"listview", turn % 4 | LVS_EDITLABELS, u"", {10, 10, 300, 150});
        fill(view);
        list_view::insert(view, static_cast<int>(turn / 4 % 5), u"Eva\tRome\t8", 0, 1);
        const auto row = [&] {
            LVITEMW item{.mask = LVIF_PARAM};
            while (send(view, LVM_GETITEMW, 0, reinterpret_cast<std::intptr_t>(&item)) && !item.lParam)
                ++item.iItem;
            return item.iItem;
        };
        const auto another = [&](int any) { return (row() + 1 + any % (count(view) - 1)) % count(view); };
        const std::function<void(int)> changes[]{
            [&](int any) { list_view::insert(view, any % (count(view) + 1), u"Gina\tTurin"); },
            [&](int any) {
                while (any--) list_view::insert(view, 0, u"Frida\tParis");
            },
            [&](int any) { count(view) > 1 && send(view, LVM_DELETEITEM, another(any)); },
            [&](int any) { list_view::sort(view, {.column = any % 3, .down = any > 30}); },
            [&](int any) { count(view) > 1 && list_view::set_text(view, another(any), 0, u"A longer name"); },
            [&](int any) { send(view, any % 2 ? WM_HSCROLL : WM_VSCROLL, SB_PAGEDOWN); },
            [&](int any) {
                list_view::set_column(view, any % 3, {u"Name", 60 + 9 * any});
            },
            [&](int any) { SetWindowPos(view, nullptr, 10, 10, 200 + any, 120, SWP_NOZORDER); },
            [&](int any) { use_larger_font(view, any / 4); }};
        SetFocus(view);
        expect_edit_to_stay(
            random, [&] { return reinterpret_cast<HWND>(send(view, LVM_EDITLABELW, row())); }, changes);
    }
}

// Deleting a row ends the edit of its label, and in that event the program may delete this or another row.
TEST(ListViews, RemoveNoOtherRowThanWasMeant) {
    for (const int gone : {0, 2}) {
        form form;
        const HWND view = form.add(u"listview", report_style | LVS_EDITLABELS, u"", {10, 10, 300, 150});
        fill(view);
        const std::intptr_t count = send(view, LVM_GETITEMCOUNT);
        const std::u16string next = list_view::text(view, 3, 0);
        listener listener(form.window);
        listener.answers = [&](const NMHDR& what) {
            if (what.code == LVN_ENDLABELEDITW) send(view, LVM_DELETEITEM, gone);
            return 0;
        };
        SetFocus(view);
        ASSERT_TRUE(send(view, LVM_EDITLABELW, 2));
        send(view, LVM_DELETEITEM, 2);
        EXPECT_EQ(send(view, LVM_GETITEMCOUNT), count - (gone == 2 ? 1 : 2));
        EXPECT_EQ(list_view::text(view, gone == 2 ? 2 : 1, 0), next);
    }
}

TEST(ListViews, CheckBoxes) {
    form form;
    user user;
    const HWND view = form.add(u"listview", report_style, u"", {10, 10, 300, 150});
    send(view, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_CHECKBOXES);
    fill(view);
    user.wait();
    const auto state = [&](int row) {
        LVITEMW item{.mask = LVIF_STATE, .iItem = row, .stateMask = LVIS_STATEIMAGEMASK};
        send(view, LVM_GETITEMW, 0, reinterpret_cast<std::intptr_t>(&item));
        return item.state >> 12;
    };
    user.click({view, {8, on_label(view, 1).y}});
    EXPECT_EQ(state(1), 2U);
    EXPECT_EQ(state(0), 1U);
    SetFocus(view);
    user.press("End Space");
    EXPECT_EQ(state(3), 2U);
}

// The view asks its parent for the texts, and tells it of each deleted row.
TEST(ListViews, AskedTextsAndTheEnd) {
    form form;
    user user;
    const HWND view = form.add(u"listview", report_style, u"", {10, 10, 300, 150});
    list_view::insert_column(view, 0, {u"Name", 90});
    listener listener(form.window);
    std::u16string answer;
    int gone = 0, asked = 0;
    listener.answers = [&](const NMHDR& what) -> LRESULT {
        gone += what.code == LVN_DELETEITEM;
        if (what.code != LVN_GETDISPINFOW) return 0;
        auto& wish = const_cast<LVITEMW&>(reinterpret_cast<const NMLVDISPINFOW&>(what).item);
        answer.assign(300, static_cast<char16_t>(u'a' + wish.lParam));
        wish.pszText = answer.data();
        ++asked;
        return 0;
    };
    LVITEMW item{.mask = LVIF_TEXT | LVIF_PARAM, .pszText = LPSTR_TEXTCALLBACKW};
    for (item.lParam = 0; item.lParam < 20; ++item.lParam)
        send(view, LVM_INSERTITEMW, 0, reinterpret_cast<std::intptr_t>(&item));
    EXPECT_EQ(list_view::text(view, 0, 0), std::u16string(300, u't'));
    asked = 0;
    user.wait();
    EXPECT_LT(asked, 20) << "only for what shows";
    user.click({view, {40, 60}});
    EXPECT_NE(chosen(view), "");
    list_view::sort(view, {});
    EXPECT_EQ(list_view::text(view, 0, 0)[0], u'a');
    DestroyWindow(view);
    EXPECT_EQ(gone, 20);
}

TEST(ListViews, OtherViewsAndMovedIcons) {
    form form;
    user user;
    const HWND view = form.add(u"listview", 0, u"", {10, 10, 300, 150});
    fill(view);
    user.wait();
    POINT place{40, 60};
    send(view, LVM_SETITEMPOSITION32, 2, reinterpret_cast<std::intptr_t>(&place));
    place = {};
    send(view, LVM_GETITEMPOSITION, 2, reinterpret_cast<std::intptr_t>(&place));
    EXPECT_EQ(place.x, 40);
    send(view, LVM_ARRANGE);
    send(view, LVM_GETITEMPOSITION, 2, reinterpret_cast<std::intptr_t>(&place));
    EXPECT_EQ(place.y, 0);
    SetFocus(view);
    user.press("Home Right Right");
    EXPECT_EQ(chosen(view), "2 ");
    user.drag({view, {285, 135}}, {view, {100, 5}});
    EXPECT_EQ(chosen(view), "1 2 ") << "by a band";
    for (const std::uint32_t kind : {2U, 3U}) {
        set_style(view, {(style_of(view).style & ~3U) | kind, 0});
        user.wait();
        user.click({view, on_label(view, 3)});
        EXPECT_EQ(chosen(view), "3 ") << kind;
    }
}

TEST(ListViews, DestroyedInTheMiddle) {
    for (const std::uint32_t kind : {0U, 1U, 3U})
        for (int step = 1; step < 40; ++step)
            for (const bool parent : {false, true}) {
                form form;
                user user;
                message_log log;
                const HWND view = form.add(u"listview", kind | LVS_EDITLABELS, u"", {10, 10, 300, 150});
                fill(view);
                user.wait();
                int told = 0;
                const auto destroy = [&] {
                    if (++told == step) DestroyWindow(parent ? form.window : view);
                };
                listener listener(form.window);
                listener.answers = [&](const NMHDR&) { return destroy(), 0; };
                user.click(draw::point{20 + 10 + 40, 20 + 10 + 30});
                user.press("Down Shift+Down F2 A Enter Home");
                if (IsWindow(view)) send(view, LVM_DELETEALLITEMS);
            }
}

// Fills, shows, scrolls and sorts 100,000 rows. With OV_TIMES the test prints the time after each step, but
// doesn't check it.
TEST(ListViews, ManyRows) {
    form form;
    user user;
    const HWND view = form.add(u"listview", report_style, u"", {10, 10, 400, 250});
    for (int column = 0; column < 4; ++column) list_view::insert_column(view, column, {u"Column", 90});
    std::mt19937 random(1);
    using clock = std::chrono::steady_clock;
    const auto begin = clock::now();
    const auto since = [&](const char* what) {
        if (std::getenv("OV_TIMES"))
            std::printf("%s %.1f ms\n", what,
                        std::chrono::duration<double, std::milli>(clock::now() - begin).count());
    };
    for (int row = 0; row < 100000; ++row) {
        const std::string number = std::to_string(random());
        const std::u16string text(number.begin(), number.end());
        list_view::insert(view, row, text + u"\tsecond\tthird\t" + text);
    }
    since("filled");
    user.wait();
    since("shown");
    for (int page = 0; page < 100; ++page) {
        send(view, WM_VSCROLL, SB_PAGEDOWN);
        UpdateWindow(view);
    }
    since("100 pages");
    SetFocus(view);
    EXPECT_TRUE(list_view::sort(view, {}));
    since("sorted");
    EXPECT_LE(list_view::text(view, 500, 0), list_view::text(view, 501, 0));
    user.press("End");
    EXPECT_EQ(chosen(view), "99999 ");
    since("all");
}

void fill_page(form& form) {
    const auto made = [](int size, draw::colour ink) {
        const auto picture = std::make_shared<draw::picture>(draw::size{size, size});
        draw::painter(*picture).shape(draw::shape_kind::oval, {1, 1, size - 1, size - 1}, {}, ink);
        return picture;
    };
    const auto pictures = [&](int size) {
        const auto all = std::make_shared<draw::picture_list>(draw::size{size, size});
        all->add(made(size, {200, 60, 60}));
        all->add(made(size, {60, 160, 80}));
        return all;
    };
    const auto view = [&](std::uint32_t style, std::uint32_t extended, draw::rectangle place, int row) {
        const HWND window = form.add(u"listview", style, u"", place, WS_EX_CLIENTEDGE);
        send(window, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, extended);
        list_view::set_pictures(window, LVSIL_SMALL, pictures(16));
        list_view::set_pictures(window, LVSIL_NORMAL, pictures(32));
        fill(window);
        for (const char16_t* const each : {u"Emma\tLisbon\t19", u"A longer name\tA long town's name\t77"})
            list_view::insert(window, count(window), each, 0);
        LVITEMW item{.mask = LVIF_STATE, .iItem = row, .state = LVIS_SELECTED | LVIS_FOCUSED, .stateMask = 3};
        send(window, LVM_SETITEMW, 0, reinterpret_cast<std::intptr_t>(&item));
        return window;
    };
    const HWND focused = view(report_style, LVS_EX_FULLROWSELECT, {10, 10, 250, 140}, 1);
    list_view::sort(focused, {});
    view(report_style, LVS_EX_CHECKBOXES | LVS_EX_GRIDLINES, {260, 10, 500, 140}, 2);
    view(report_style | WS_DISABLED, 0, {510, 10, 750, 140}, 1);
    view(0, 0, {10, 150, 250, 300}, 1);
    view(2, 0, {260, 150, 500, 300}, 1);
    view(3, 0, {510, 150, 750, 300}, 1);
    SetFocus(focused);
}

TEST(ListViews, Page) {
    user user;
    form form({760, 310});
    fill_page(form);
    user.wait();
    expect_picture(form.picture(1), "listviews");
    expect_picture(form.picture(1.5), "listviews-fine");
}

}  // namespace
