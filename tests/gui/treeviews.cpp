#include "gui/controls/treeview/treeview.h"

#include <gtest/gtest.h>

#include <random>

#include "draw/draw.h"
#include "editedlabel.h"
#include "form.h"
#include "gui/accessible.h"
#include "listener.h"

namespace {

using namespace gui;
using namespace tests;

constexpr std::uint32_t usual = TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS;

std::intptr_t send(HWND window, std::uint32_t message, std::intptr_t first = 0, std::intptr_t second = 0) {
    return SendMessageW(window, message, static_cast<WPARAM>(first), second);
}
int chosen(HWND tree) { return tree_view::next(tree, TVGN_CARET); }
int add(HWND tree, int parent, const char16_t* label) {
    return tree_view::insert(tree, parent, tree_view::last, {.label = label});
}

// Returns the labels below an item, such as "Fruit(Apple Pear) Milk ".
std::u16string labels(HWND tree, int parent = 0) {
    std::u16string all;
    for (int item = tree_view::next(tree, TVGN_CHILD, parent); item;
         item = tree_view::next(tree, TVGN_NEXT, item)) {
        all += tree_view::get(tree, item)->label;
        if (const std::u16string below = labels(tree, item); !below.empty())
            all += u'(' + below.substr(0, below.size() - 1) + u')';
        all += u' ';
    }
    return all;
}

// Adds items with these numbers: 1 Fruit (2 Apple, 3 Pear (4 Conference)), 5 Milk.
void fill(HWND tree) {
    add(tree, 0, u"Fruit");
    add(tree, 1, u"Apple");
    add(tree, 1, u"Pear");
    add(tree, 3, u"Conference");
    add(tree, 0, u"Milk");
}

draw::point on_label(HWND tree, int item) {
    RECT place{};
    EXPECT_TRUE(send(tree, TVM_GETITEMRECT, item, reinterpret_cast<std::intptr_t>(&place)));
    return {place.left + 8, (place.top + place.bottom) / 2};
}

TEST(TreeViews, NumbersAndRelations) {
    form form;
    const HWND tree = form.add(u"treeview", usual, u"", {10, 10, 300, 150});
    fill(tree);
    EXPECT_EQ(labels(tree), u"Fruit(Apple Pear(Conference)) Milk ");
    EXPECT_EQ(tree_view::level(tree, 4), 3);
    send(tree, TVM_EXPAND, TVE_EXPAND, 1);
    EXPECT_EQ(ask_window(tree, 3).name, u"Pear");
    EXPECT_EQ(ask_window(tree, 3).level, 2);
    EXPECT_EQ(tree_view::insert(tree, 1, 2, {.label = u"Plum"}), 6);
    EXPECT_EQ(tree_view::insert(tree, 1, 5, {.label = u"elsewhere"}), 0) << "it belongs to another one";
    EXPECT_EQ(tree_view::insert(tree, 77, tree_view::last, {}), 0);
    EXPECT_EQ(labels(tree), u"Fruit(Apple Plum Pear(Conference)) Milk ");
    EXPECT_TRUE(send(tree, TVM_DELETEITEM, 0, 3));
    EXPECT_FALSE(send(tree, TVM_DELETEITEM, 0, 4));
    EXPECT_EQ(add(tree, 0, u"New"), 3) << "freed last";
    EXPECT_EQ(add(tree, 0, u"Newer"), 4);
    EXPECT_TRUE(send(tree, TVM_DELETEITEM, 0, 0));
    EXPECT_EQ(labels(tree), u"");
}

// A script that deletes each item when it is selected empties the tree, and ends.
TEST(TreeViews, AreEmptiedWhileTheirChoiceChanges) {
    form form;
    listener listener(form.window);
    const HWND tree = form.add(u"treeview", usual, u"", {10, 10, 300, 150});
    for (int i = 0; i < 20; ++i) add(tree, 0, u"a");
    add(tree, 2, u"b");
    int told = 0;
    listener.answers = [&](const NMHDR& what) {
        if (what.code != TVN_SELCHANGEDW || ++told > 1000) return 0;
        const int neighbour = tree_view::next(tree, TVGN_PREVIOUS, chosen(tree));
        if (chosen(tree)) send(tree, TVM_DELETEITEM, 0, chosen(tree));
        if (neighbour) send(tree, TVM_DELETEITEM, 0, neighbour);
        return 0;
    };
    send(tree, TVM_SELECTITEM, TVGN_CARET, 5);
    EXPECT_LT(told, 1000);
    EXPECT_EQ(labels(tree), u"");
}

// In the event that ends a label's edit, the program may delete the item, and add one with its number.
TEST(TreeViews, RemoveNoOtherItemThanWasMeant) {
    form form;
    listener listener(form.window);
    const HWND tree = form.add(u"treeview", usual | TVS_EDITLABELS, u"", {10, 10, 300, 150});
    fill(tree);
    listener.answers = [&](const NMHDR& what) {
        if (what.code != TVN_ENDLABELEDITW) return 0;
        send(tree, TVM_DELETEITEM, 0, 5);
        add(tree, 0, u"New");
        return 0;
    };
    SetFocus(tree);
    ASSERT_TRUE(send(tree, TVM_EDITLABELW, 0, 5));
    send(tree, TVM_DELETEITEM, 0, 5);
    EXPECT_EQ(labels(tree), u"Fruit(Apple Pear(Conference)) New ");
}

TEST(TreeViews, Order) {
    form form;
    const HWND tree = form.add(u"treeview", usual, u"", {10, 10, 300, 150});
    for (const char16_t* const each : {u"pear", u"Äpfel", u"Banana", u"apple", u"Zoo"})
        tree_view::insert(tree, 0, tree_view::order{}, {.label = each});
    EXPECT_EQ(labels(tree), u"Äpfel apple Banana pear Zoo ");
    for (const char16_t* const each : {u"b", u"c", u"a"}) add(tree, 1, each);
    EXPECT_TRUE(tree_view::sort(tree, 0, {.down = true}));
    EXPECT_EQ(labels(tree), u"Zoo pear(b c a) Banana apple Äpfel ");
    EXPECT_TRUE(tree_view::sort(tree, 0, {.all = true}));
    EXPECT_EQ(labels(tree), u"Äpfel apple Banana pear(a b c) Zoo ");
    std::mt19937 random(3);
    EXPECT_TRUE(tree_view::sort(tree, 0, {.compare = [&](int a, int) {
                                    EXPECT_FALSE(send(tree, TVM_DELETEITEM, 0, a));
                                    EXPECT_EQ(add(tree, 0, u"no"), 0);
                                    return static_cast<int>(random() % 3) - 1;
                                }}));
    EXPECT_EQ(labels(tree).size(), std::u16string(u"Äpfel apple Banana pear(a b c) Zoo ").size());
    tree_view::sort(tree, 0, {.compare = [&](int, int) { return DestroyWindow(tree), 1; }});
    EXPECT_FALSE(IsWindow(tree));
}

TEST(TreeViews, PointerAndKeys) {
    form form;
    user user;
    const HWND tree = form.add(u"treeview", usual, u"", {10, 10, 300, 150});
    fill(tree);
    std::string told;
    listener listener(form.window);
    bool refuses = false;
    listener.answers = [&](const NMHDR& what) -> LRESULT {
        const auto& change = reinterpret_cast<const NMTREEVIEW&>(what);
        const auto item = [&] { return std::to_string(change.new_item) + ' '; };
        if (what.code == TVN_ITEMEXPANDINGW) told += change.state & TVIS_EXPANDEDONCE ? "again " : "opening ";
        if (what.code == TVN_ITEMEXPANDEDW) told += (change.action == TVE_EXPAND ? '+' : '-') + item();
        if (what.code == TVN_SELCHANGEDW) told += std::to_string(change.old_item) + '>' + item();
        return refuses && (what.code == TVN_ITEMEXPANDINGW || what.code == TVN_SELCHANGINGW);
    };
    user.wait();
    user.click({tree, on_label(tree, 5)});
    EXPECT_EQ(std::exchange(told, ""), "0>5 ");
    user.click({tree, {9, on_label(tree, 1).y}});
    EXPECT_EQ(std::exchange(told, ""), "opening +1 ");
    user.press("Home Right Right Right");
    EXPECT_EQ(std::exchange(told, ""), "5>1 1>2 ") << "an apple has nothing in it";
    user.type(u"p");
    user.press("Right Right Left Left Left Left");
    EXPECT_EQ(std::exchange(told, ""), "2>3 opening +3 3>4 4>3 again -3 3>1 again -1 ");
    refuses = true;
    user.press("Right End");
    EXPECT_EQ(std::exchange(told, ""), "again ");
    EXPECT_EQ(chosen(tree), 1);
    refuses = false;
    EXPECT_TRUE(send(tree, TVM_SELECTITEM, TVGN_CARET, 4)) << "opens what it lies in";
    EXPECT_TRUE(tree_view::get(tree, 3)->state & TVIS_EXPANDED);
    told.clear();
    EXPECT_TRUE(send(tree, TVM_EXPAND, TVE_COLLAPSE, 1));
    EXPECT_EQ(std::exchange(told, ""), "4>1 ") << "what can't be seen is not chosen";
    EXPECT_TRUE(send(tree, TVM_DELETEITEM, 0, 1));
    EXPECT_EQ(chosen(tree), 5);
}

TEST(TreeViews, LabelsAndMarks) {
    form form;
    user user;
    const HWND tree = form.add(u"treeview", usual | TVS_EDITLABELS | TVS_CHECKBOXES, u"", {10, 10, 300, 150});
    fill(tree);
    listener listener(form.window);
    LRESULT agrees = 1;
    listener.answers = [&](const NMHDR& what) { return what.code == TVN_ENDLABELEDITW ? agrees : 0; };
    SetFocus(tree);
    user.press("Home Space F2");
    user.type(u"Vegetables");
    user.press("Enter");
    EXPECT_EQ(tree_view::get(tree, 1)->label, u"Vegetables");
    EXPECT_EQ(tree_view::get(tree, 1)->state >> 12, 2U);
    EXPECT_EQ(tree_view::get(tree, 5)->state >> 12, 1U);
    agrees = 0;
    user.press("F2");
    user.type(u"No");
    user.click({tree, on_label(tree, 5)});
    EXPECT_EQ(tree_view::get(tree, 1)->label, u"Vegetables");
    agrees = 1;
    const HWND other = form.add(u"edit", 0, u"", {10, 170, 300, 24});
    user.press("Home F2");
    user.type(u"Her");
    SetFocus(other);
    EXPECT_EQ(tree_view::get(tree, 1)->label, u"Her");
}

TEST(TreeViews, KeepAnEditOnItsItem) {
    std::mt19937 random(1);
    for (int turn = 0; turn < 200 && !HasFailure(); ++turn) {
        form form;
        const HWND tree = form.add(u"treeview", usual | TVS_EDITLABELS, u"", {10, 10, 300, 150});
        fill(tree);
        const int edited = 2 + turn % 3;
        const std::function<void(int)> changes[]{
            [&](int any) { tree_view::insert(tree, any % 6, tree_view::first, {.label = u"New"}); },
            [&](int any) {
                while (any--) tree_view::insert(tree, 0, tree_view::first, {.label = u"First"});
            },
            [&](int any) { send(tree, TVM_DELETEITEM, 0, 5 + any); },
            [&](int any) { tree_view::sort(tree, 0, {.down = any > 30, .all = true}); },
            [&](int any) { send(tree, TVM_EXPAND, TVE_TOGGLE, any % 6); },
            [&](int any) { send(tree, any % 2 ? WM_HSCROLL : WM_VSCROLL, SB_PAGEDOWN); },
            [&](int any) { send(tree, TVM_SETINDENT, any); },
            [&](int any) { use_larger_font(tree, any / 4); }};
        SetFocus(tree);
        expect_edit_to_stay(
            random, [&] { return reinterpret_cast<HWND>(send(tree, TVM_EDITLABELW, 0, edited)); }, changes);
    }
}

TEST(TreeViews, DestroyedInTheMiddle) {
    for (int step = 1; step < 40; ++step)
        for (const int what : {0, 1, 2}) {
            form form;
            user user;
            const HWND tree =
                form.add(u"treeview", usual | TVS_EDITLABELS | TVS_SINGLEEXPAND, u"", {10, 10, 300, 150});
            fill(tree);
            user.wait();
            int told = 0;
            listener listener(form.window);
            listener.answers = [&](const NMHDR&) {
                if (++told != step) return 0;
                if (what == 2)
                    send(tree, TVM_DELETEITEM);
                else
                    DestroyWindow(what ? form.window : tree);
                return 0;
            };
            user.click(draw::point{20 + 10 + 30, 20 + 10 + 8});
            user.press("Right Right Down F2 A Enter Left Left Home End");
            if (IsWindow(tree)) send(tree, TVM_DELETEITEM);
        }
}

// Compares the visible rows with a plain walk through the items after random changes.
TEST(TreeViews, RandomChangesAgreeWithAWalk) {
    form form;
    const HWND tree = form.add(u"treeview", usual, u"", {10, 10, 300, 150});
    std::mt19937 random(5);
    const auto walk = [&](auto& self, int parent, std::vector<int>& found) -> void {
        for (int item = tree_view::next(tree, TVGN_CHILD, parent); item;
             item = tree_view::next(tree, TVGN_NEXT, item)) {
            found.push_back(item);
            if (tree_view::get(tree, item)->state & TVIS_EXPANDED) self(self, item, found);
        }
    };
    for (int round = 0; round < 3000; ++round) {
        const int any = static_cast<int>(random() % 60);
        switch (random() % 6) {
            case 0:
            case 1:
                tree_view::insert(tree, any, static_cast<int>(random() % 60) - 2, {.label = u"Item"});
                break;
            case 2: tree_view::insert(tree, any, tree_view::last, {.label = u"Item"}); break;
            case 3:
                if (any) send(tree, TVM_DELETEITEM, 0, any);
                break;
            case 4: send(tree, TVM_EXPAND, TVE_TOGGLE, any); break;
            default: send(tree, TVM_SELECTITEM, TVGN_CARET, any); break;
        }
        if (round % 20) continue;
        std::vector<int> rows, walked;
        walk(walk, 0, walked);
        send(tree, TVM_SELECTITEM, TVGN_FIRSTVISIBLE, tree_view::next(tree, TVGN_ROOT));
        for (int item = tree_view::next(tree, TVGN_ROOT); item;
             item = tree_view::next(tree, TVGN_NEXTVISIBLE, item))
            rows.push_back(item);
        ASSERT_EQ(rows, walked) << round;
        const int now = chosen(tree);
        ASSERT_TRUE(!now || std::ranges::count(rows, now)) << round;
    }
}

TEST(TreeViews, Page) {
    user user;
    form form({760, 180});
    const auto pictures = std::make_shared<draw::picture_list>(draw::size{16, 16});
    for (const draw::colour ink : {draw::colour{200, 60, 60}, draw::colour{60, 160, 80}}) {
        const auto made = std::make_shared<draw::picture>(draw::size{16, 16});
        draw::painter(*made).shape(draw::shape_kind::oval, {1, 1, 15, 15}, {}, ink);
        pictures->add(made);
    }
    int x = 10;
    HWND first = nullptr;
    for (const std::uint32_t style :
         {usual, usual | TVS_CHECKBOXES,
          TVS_HASBUTTONS | TVS_LINESATROOT | TVS_FULLROWSELECT | TVS_SHOWSELALWAYS, usual | WS_DISABLED}) {
        const HWND tree = form.add(u"treeview", style, u"", {x, 10, x + 180, 170}, WS_EX_CLIENTEDGE);
        if (!first) first = tree;
        if (x > 200) tree_view::set_pictures(tree, TVSIL_NORMAL, pictures);
        fill(tree);
        for (const int item : {1, 3, 5}) {
            tree_view::item what = *tree_view::get(tree, item);
            what.picture = item == 3;
            what.state |= item == 5 ? TVIS_BOLD : 0;
            tree_view::set(tree, item, what);
        }
        add(tree, 0, u"A label that is longer than there is room for");
        send(tree, TVM_EXPAND, TVE_EXPAND, 1);
        send(tree, TVM_EXPAND, TVE_EXPAND, 3);
        send(tree, TVM_SELECTITEM, TVGN_CARET, 3);
        x += 187;
    }
    SetFocus(first);
    user.wait();
    expect_picture(form.picture(1), "treeviews");
    expect_picture(form.picture(1.5), "treeviews-fine");
}

}  // namespace
