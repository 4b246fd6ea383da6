#include <gtest/gtest.h>

#include <random>

#include "draw/draw.h"
#include "form.h"
#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/common.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/listbox/listbox.h"
#include "gui/controls/listview/listview.h"
#include "gui/controls/rows.h"
#include "gui/controls/treeview/treeview.h"
#include "gui/typing.h"
#include "otherlocale.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace {

using namespace gui;
using namespace tests;

constexpr std::uint32_t list_style = LBS_NOTIFY | LBS_NOINTEGRALHEIGHT | WS_VSCROLL;

std::intptr_t send(HWND window, std::uint32_t message, std::intptr_t first = 0, std::intptr_t second = 0) {
    return SendMessageW(window, message, static_cast<WPARAM>(first), second);
}
std::intptr_t send(HWND window, std::uint32_t message, std::intptr_t first, const char16_t* text) {
    return send(window, message, first, reinterpret_cast<std::intptr_t>(text));
}

void fill(HWND list, std::uint32_t message = LB_ADDSTRING) {
    for (const char16_t* const each : {u"Apple", u"Pear", u"Plum", u"Banana", u"apricot", u"Cherry"})
        send(list, message, 0, each);
}

std::u16string all(HWND list) {
    std::u16string texts;
    for (int row = 0; row < send(list, LB_GETCOUNT); ++row) texts += list_box::text(list, row) + u' ';
    return texts;
}

std::string chosen(HWND list) {
    std::string rows;
    for (int row = 0; row < send(list, LB_GETCOUNT); ++row)
        if (send(list, LB_GETSEL, row)) rows += std::to_string(row) + ' ';
    return rows;
}

draw::point row_place(HWND list, int row) {
    const auto height = static_cast<int>(send(list, LB_GETITEMHEIGHT));
    return {20, (row - static_cast<int>(send(list, LB_GETTOPINDEX))) * height + height / 2};
}

// Compares rows with a plain vector after random changes.
TEST(Rows, AgreeWithAPlainVector) {
    std::mt19937 random(7);
    gui::rows<int> rows;
    std::vector<std::pair<int, bool>> plain;
    for (int step = 0; step < 60000; ++step) {
        const std::size_t at = plain.empty() ? 0 : random() % plain.size();
        const auto place = static_cast<std::ptrdiff_t>(at);
        const auto what = random() % 16;
        if (what < 3 || plain.empty()) {
            rows.insert(plain.size(), step);
            plain.emplace_back(step, false);
        } else if (what < 7) {
            rows.insert(at, step);
            plain.insert(plain.begin() + place, {step, false});
        } else if (what < (step < 30000 ? 11U : 13U)) {
            EXPECT_EQ(rows.take(at), plain[at].first);
            plain.erase(plain.begin() + place);
        } else if (what < 15) {
            EXPECT_EQ(rows.choose(at, step & 1), plain[at].second != bool(step & 1));
            plain[at].second = step & 1;
        } else if (step % 50 == 0) {
            rows.put_in_order(
                rows.sorted([](const auto& a, const auto& b) { return *a.row % 1000 > *b.row % 1000; }));
            std::ranges::stable_sort(plain, {}, [](const auto& each) { return each.first % 1000; });
        }
        ASSERT_EQ(rows.size(), plain.size());
        if (step % 500) continue;
        std::size_t next = rows.next_chosen(), count = 0;
        for (std::size_t i = 0; i < plain.size(); ++i) {
            ASSERT_EQ(rows[i], plain[i].first) << i;
            if (!plain[i].second) continue;
            ASSERT_EQ(next, i);
            next = rows.next_chosen(next + 1);
            ++count;
        }
        ASSERT_EQ(next, rows.none);
        ASSERT_EQ(rows.chosen(), count);
    }
}

TEST(ListBoxes, RowsByMessage) {
    form form;
    form.add(u"button", BS_OWNERDRAW, u"&Fruit", {10, 0, 150, 10});
    const HWND list = form.add(u"listbox", list_style, u"", {10, 10, 150, 110});
    fill(list);
    EXPECT_EQ(ask_window(list).name, u"Fruit") << "for screen readers";
    EXPECT_EQ(send(list, LB_INSERTSTRING, 1, u"Fig"), 1);
    EXPECT_EQ(send(list, LB_INSERTSTRING, -1, u"Date"), 7);
    EXPECT_EQ(send(list, LB_INSERTSTRING, 9, u"Never"), -1);
    EXPECT_EQ(all(list), u"Apple Fig Pear Plum Banana apricot Cherry Date ");
    EXPECT_EQ(send(list, LB_DELETESTRING, 0), 7);
    EXPECT_EQ(send(list, LB_DELETESTRING, 7), -1);
    EXPECT_EQ(send(list, LB_FINDSTRING, -1, u"p"), 1);
    EXPECT_EQ(send(list, LB_FINDSTRING, 1, u"P"), 2);
    EXPECT_EQ(send(list, LB_FINDSTRING, 2, u"p"), 1) << "around the end";
    EXPECT_EQ(send(list, LB_FINDSTRING, -1, u"pears"), -1);
    EXPECT_EQ(send(list, LB_SELECTSTRING, -1, u"ba"), 3);
    EXPECT_EQ(send(list, LB_GETCURSEL), 3);
    send(list, LB_DELETESTRING, 0);
    EXPECT_EQ(send(list, LB_GETCURSEL), 2) << "it moves with its row";
    EXPECT_EQ(send(list, LB_SETCURSEL, -1), -1);
    EXPECT_EQ(send(list, LB_GETCURSEL), -1);
    EXPECT_EQ(send(list, LB_GETSELCOUNT), -1);
    char16_t text[4] = u"...";
    EXPECT_EQ(send(list, LB_GETTEXT, 2, text), -1) << "the size of the buffer is not given";
    EXPECT_EQ(send(list, LB_GETTEXT, std::intptr_t{4} << 32 | 2, text), 3);
    EXPECT_EQ(std::u16string_view(text), u"Ban");
    EXPECT_EQ(form.told, "") << "only the user's changes are told";
}

TEST(ListBoxes, SortedAsPeopleDo) {
    form form;
    const HWND list = form.add(u"listbox", list_style | LBS_SORT, u"", {10, 10, 150, 110});
    fill(list);
    send(list, LB_ADDSTRING, 0, u"Äpfel");
    EXPECT_EQ(all(list), u"Äpfel Apple apricot Banana Cherry Pear Plum ");

    const HWND later = form.add(u"listbox", list_style, u"", {160, 10, 300, 110});
    fill(later);
    send(later, LB_SETCURSEL, 2);
    set_style(later, {style_of(later).style | LBS_SORT, 0});
    EXPECT_EQ(all(later), u"Apple apricot Banana Cherry Pear Plum ");
    EXPECT_EQ(send(later, LB_GETCURSEL), 5);
}

TEST(ListBoxes, OneRowByPointerAndKeys) {
    form form;
    user user;
    const HWND list = form.add(u"listbox", list_style, u"", {10, 10, 150, 110});
    fill(list);
    user.click({list, row_place(list, 2)});
    EXPECT_EQ(send(list, LB_GETCURSEL), 2);
    EXPECT_EQ(form.told, "1:4 1:1 ");
    form.told.clear();
    user.click({list, row_place(list, 2)});
    EXPECT_EQ(form.told, "1:2 ") << "a double click that changes nothing";
    form.told.clear();
    user.press("Down End Up Home");
    EXPECT_EQ(send(list, LB_GETCURSEL), 0);
    EXPECT_EQ(form.told, "1:1 1:1 1:1 1:1 ");
    user.type(u"ap");
    EXPECT_EQ(send(list, LB_GETCURSEL), 4) << "the next one after Apple, then still the same";
    user.drag({list, row_place(list, 0)}, {list, row_place(list, 3)});
    EXPECT_EQ(chosen(list), "3 ");
}

TEST(ListBoxes, SeveralRows) {
    form form;
    user user;
    const HWND each = form.add(u"listbox", list_style | LBS_MULTIPLESEL, u"", {10, 10, 150, 150});
    const HWND spans = form.add(u"listbox", list_style | LBS_EXTENDEDSEL, u"", {160, 10, 300, 150});
    fill(each);
    fill(spans);
    for (const int row : {1, 3, 1, 4}) user.click({each, row_place(each, row)});
    EXPECT_EQ(chosen(each), "3 4 ");
    user.press("Home Space");
    EXPECT_EQ(chosen(each), "0 3 4 ");
    EXPECT_EQ(send(each, LB_GETSELCOUNT), 3);
    EXPECT_EQ(send(each, LB_SETSEL, 0, -1), 0);
    EXPECT_EQ(chosen(each), "");

    user.click({spans, row_place(spans, 1)});
    user.hold_key("Shift");
    user.click({spans, row_place(spans, 3)});
    user.let_go_key("Shift");
    EXPECT_EQ(chosen(spans), "1 2 3 ");
    user.hold_key("Ctrl");
    user.click({spans, row_place(spans, 2)});
    user.click({spans, row_place(spans, 5)});
    user.let_go_key("Ctrl");
    EXPECT_EQ(chosen(spans), "1 3 5 ");
    user.press("Home Shift+Down Shift+Down");
    EXPECT_EQ(chosen(spans), "0 1 2 ");
}

TEST(ListBoxes, ScrollsAndShowsItsBarWhenNeeded) {
    form form;
    user user;
    const HWND list = form.add(u"listbox", list_style | WS_HSCROLL, u"", {10, 10, 150, 150});
    fill(list);
    user.wait();
    EXPECT_FALSE(style_of(list).style & (WS_VSCROLL | WS_HSCROLL));
    for (int i = 0; i < 50; ++i) fill(list);
    send(list, LB_ADDSTRING, 0, u"A row that is much wider than the list in which it stands");
    user.wait();
    EXPECT_EQ(style_of(list).style & (WS_VSCROLL | WS_HSCROLL), WS_VSCROLL | WS_HSCROLL);
    user.wheel(list, -2);
    EXPECT_EQ(send(list, LB_GETTOPINDEX), 6);
    send(list, LB_SETTOPINDEX, 300);
    EXPECT_LT(send(list, LB_GETTOPINDEX), 305) << "the last rows fill the list";
    send(list, LB_RESETCONTENT);
    user.wait();
    EXPECT_FALSE(style_of(list).style & (WS_VSCROLL | WS_HSCROLL));
}

TEST(ComboBoxes, TakesARowFromTheOpenList) {
    form form;
    user user;
    const HWND box = form.add(u"combobox", CBS_DROPDOWNLIST | WS_VSCROLL, u"", {10, 10, 150, 200});
    fill(box, CB_ADDSTRING);
    RECT area;
    GetClientRect(box, &area);
    EXPECT_EQ(area.bottom, look_of(box).font ? 0 : theme::usual_font()->height() + 10);
    user.click(box);
    EXPECT_TRUE(send(box, CB_GETDROPPEDSTATE));
    const HWND list = combo_box::list_of(box);
    EXPECT_TRUE(IsWindowVisible(list));
    EXPECT_EQ(GetFocus(), box);
    user.point_at({list, row_place(list, 3)});
    EXPECT_EQ(send(box, CB_GETCURSEL), -1) << "it is only looked at";
    user.click({list, row_place(list, 2)});
    EXPECT_FALSE(IsWindowVisible(list));
    EXPECT_EQ(send(box, CB_GETCURSEL), 2);
    EXPECT_EQ(text_of(box), u"Plum");
    EXPECT_EQ(form.told, "1:3 1:7 1:9 1:8 1:1 ");
    form.told.clear();
    user.click(box);
    user.click({form.window, {300, 200}});
    EXPECT_FALSE(send(box, CB_GETDROPPEDSTATE));
    EXPECT_EQ(send(box, CB_GETCURSEL), 2);
    EXPECT_EQ(form.told, "1:7 1:10 1:8 ");
}

TEST(ComboBoxes, Keys) {
    form form;
    user user;
    const HWND box = form.add(u"combobox", CBS_DROPDOWNLIST, u"", {10, 10, 150, 200});
    fill(box, CB_ADDSTRING);
    SetFocus(box);
    user.press("Down Down");
    EXPECT_EQ(text_of(box), u"Pear");
    user.press("F4 Down Down Escape");
    EXPECT_EQ(text_of(box), u"Pear");
    user.press("Alt+Down Down Enter");
    EXPECT_EQ(text_of(box), u"Plum");
    user.type(u"c");
    EXPECT_EQ(text_of(box), u"Cherry");
    EXPECT_EQ(send(box, CB_DELETESTRING, 5), 5);
    EXPECT_EQ(text_of(box), u"");
    SetFocus(form.add(u"button", 0, u"", {200, 10, 250, 40}));
    send(box, BM_CLICK);
    user.press("Down Enter");
    EXPECT_EQ(text_of(box), u"Apple") << "a screen reader's user goes on with the keys";
    EnableWindow(box, false);
    send(box, BM_CLICK);
    EXPECT_FALSE(send(box, CB_GETDROPPEDSTATE));
}

TEST(ComboBoxes, MarkNothingBelowAPointerThatRests) {
    form form;
    user user;
    const HWND box = form.add(u"combobox", CBS_DROPDOWNLIST, u"", {10, 10, 150, 200}),
               list = combo_box::list_of(box);
    fill(box, CB_ADDSTRING);
    user.click(box);
    RECT rows;
    GetWindowRect(list, &rows);
    const draw::point third = draw::point{rows.left, rows.top} + row_place(list, 3);
    user.press("Escape");
    send(box, CB_SETCURSEL, 1);
    user.point_at(third);
    user.press("F4 Enter");
    EXPECT_EQ(send(box, CB_GETCURSEL), 1);
    user.press("F4");
    user.point_at(third + draw::point{0, 4});
    user.press("Enter");
    EXPECT_EQ(send(box, CB_GETCURSEL), 3);
}

TEST(ListBoxes, FindTownsThatOnlyTurkishLettersWrite) {
    if (!other_locale()) start_again("tr_TR.UTF-8");
    const bool is_turkish = other_locale();
    const struct {
        const char16_t* typed;
        int found, found_there;
    } cases[] = {{u"iz", 3, 3}, {u"is", 1, 2},      {u"ist", 2, 2},
                 {u"Is", 1, 1}, {u"\u0131s", 1, 1}, {u"ban", 4, 4}};
    form form;
    user user;
    const HWND list = form.add(u"listbox", list_style, u"", {10, 10, 150, 200}),
               edit = form.add(u"edit", ES_UPPERCASE, u"", {200, 10, 250, 40});
    for (const char16_t* const each : {u"Adana", u"Isparta", u"\u0130stanbul", u"\u0130zmir", u"BANDIRMA"})
        send(list, LB_ADDSTRING, 0, each);
    SetFocus(list);
    for (const auto& [typed, found, found_there] : cases) {
        user.press("Home");
        user.type(typed);
        EXPECT_EQ(send(list, LB_GETCURSEL), is_turkish ? found_there : found) << win::to_utf8(typed);
    }
    SetFocus(edit);
    user.type(u"izmir");
    EXPECT_EQ(text_of(edit), is_turkish ? u"\u0130ZM\u0130R" : u"IZMIR");
}

TEST(ComboBoxes, KeepWhatWasFoundByKeyHoweverTheyClose) {
    form form;
    user user;
    const HWND box = form.add(u"combobox", CBS_DROPDOWNLIST, u"", {10, 10, 150, 200}),
               list = combo_box::list_of(box), edit = form.add(u"edit", 0, u"", {200, 10, 250, 40});
    fill(box, CB_ADDSTRING);
    const std::function<void()> ways[] = {
        [&] {
            user.click({form.window, {300, 200}});
        },
        [&] { SetFocus(edit); },
        [&] { gui::memory_screen::get()->focus(nullptr); },
        [&] { user.press("F9"); },
        [&] { gui::take_typed(); },
    };
    for (std::size_t turn = 0; turn < 2 * std::size(ways); ++turn) {
        const std::size_t way = turn / 2;
        const auto& leave = ways[way];
        const std::u16string_view kept = turn % 2 ? u"Plum" : u"pl";  // what is typed in an edit stays
        set_style(box, {(style_of(box).style & ~3U) | (turn % 2 ? CBS_DROPDOWNLIST : CBS_DROPDOWN), 0});
        gui::memory_screen::get()->focus(form.window);
        user.wait();
        SetFocus(edit);  // the box may have had the focus before its own edit was there
        SetFocus(box);
        send(box, CB_SETCURSEL, 0);
        user.press("Escape F4");  // Escape ends the search by letters
        user.type(u"pl");
        leave();
        user.wait();
        EXPECT_FALSE(IsWindowVisible(list)) << way;
        EXPECT_EQ(text_of(box), kept) << way;
        gui::memory_screen::get()->focus(form.window);
        user.wait();
        SetFocus(box);
        user.press("Escape F4");
        user.point_at({list, row_place(list, 3)});
        leave();
        user.wait();
        EXPECT_EQ(text_of(box), kept) << "the pointer has only passed another row " << way;
    }
    SetFocus(box);
    user.press("F4");
    user.type(u"b");
    user.press("Enter F4");
    user.type(u"c");
    user.press("Enter");
    EXPECT_EQ(text_of(box), u"Cherry") << "Enter ends the search";
    user.type(u"px");
    user.press("Backspace");
    user.type(u"l");
    EXPECT_EQ(text_of(box), u"Plum") << "a slip is mended";
    send(box, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(u"Plot"));
    win::set_tick_count(GetTickCount() + 3000);
    user.type(u"ot");
    EXPECT_EQ(text_of(box), u"Plot") << "a name goes on after a pause when none begins there";
    user.press("Enter");
    user.type(u"c");
    // While the user still holds the button that drops the list, a new window may disable all others.
    user.press("Escape");
    user.hold(box);
    for (const HWND each : {form.window, list}) EnableWindow(each, false);
    user.let_go();
    EXPECT_NE(GetCapture(), list);
    for (const HWND each : {list, form.window}) EnableWindow(each, true);
    user.press("Escape");
    // A new row above the marked one and the chosen one changes only their numbers.
    user.press("F4 Home Down");
    send(box, CB_INSERTSTRING, 0, reinterpret_cast<LPARAM>(u"First"));
    EXPECT_EQ(text_of(box), u"Cherry");
    user.press("Enter");
    EXPECT_EQ(text_of(box), u"Pear");
}

TEST(ComboBoxes, WithAnEdit) {
    form form;
    user user;
    const HWND box = form.add(u"combobox", CBS_DROPDOWN | CBS_AUTOHSCROLL, u"", {10, 10, 150, 200});
    fill(box, CB_ADDSTRING);
    SetFocus(box);
    EXPECT_EQ(GetFocus(), combo_box::edit_of(box));
    user.type(u"Pl");
    EXPECT_EQ(text_of(box), u"Pl");
    EXPECT_EQ(form.told, "1:3 1:6 1:5 1:6 1:5 ");
    EXPECT_EQ(send(box, CB_GETCURSEL), -1);
    user.press("F4 Enter");
    EXPECT_EQ(text_of(box), u"Plum");
    EXPECT_EQ(send(box, CB_GETCURSEL), 2);
    user.press("Up");
    EXPECT_EQ(text_of(box), u"Pear");
    for (const auto& [typed, found, next] :
         {std::array{u"Ba", u"Banana", u"apricot"}, {u"No", u"Apple", u"Pear"}}) {
        user.press("Ctrl+A");
        user.type(typed);
        user.press("Down");
        EXPECT_EQ(text_of(box), found);
        user.press("Down");
        EXPECT_EQ(text_of(box), next);
    }
    send(box, CB_RESETCONTENT);
    EXPECT_EQ(text_of(box), u"Pear") << "its program reads the rows anew";
    fill(box, CB_ADDSTRING);
    EXPECT_EQ(text_of(box), u"Pear");
    send(box, CB_SETCURSEL, -1);
    EXPECT_EQ(text_of(box), u"");
    // A combo box of another kind keeps its rows and its text.
    send(box, CB_SETCURSEL, 3);
    for (const std::uint32_t kind :
         {CBS_DROPDOWNLIST, CBS_DROPDOWN, CBS_SIMPLE, CBS_DROPDOWNLIST, CBS_SIMPLE, CBS_DROPDOWN}) {
        set_style(box, {(style_of(box).style & ~3U) | kind, 0});
        EXPECT_EQ(combo_box::edit_of(box) == nullptr, kind == CBS_DROPDOWNLIST);
        EXPECT_EQ(text_of(box), u"Banana") << kind;
        EXPECT_EQ(send(box, CB_GETCURSEL), 3);
        EXPECT_EQ(send(box, CB_GETCOUNT), 6);
    }
}

TEST(Lists, AreFilledAnewBetweenTwoLetters) {
    for (const std::uint32_t kind : {0U, CBS_SIMPLE, CBS_DROPDOWN, CBS_DROPDOWNLIST})
        for (const bool open : {false, true}) {
            form form;
            user user;
            const HWND box = form.add(kind ? u"combobox" : u"listbox", kind, u"", {10, 10, 150, 200});
            const bool has_edit = kind && combo_box::edit_of(box);
            fill(box, kind ? CB_ADDSTRING : LB_ADDSTRING);
            SetFocus(box);
            if (open && kind) user.press("F4");
            user.type(has_edit ? u"Pm" : u"p");
            if (has_edit) user.press("Left");
            send(box, kind ? CB_RESETCONTENT : LB_RESETCONTENT);
            fill(box, kind ? CB_ADDSTRING : LB_ADDSTRING);
            user.type(has_edit ? u"lu" : u"l");
            if (open) user.press("Enter");
            EXPECT_EQ(kind ? text_of(box) : list_box::text(box, static_cast<int>(send(box, LB_GETCURSEL))),
                      u"Plum")
                << kind << open;
        }
}

// The Space key ticks a row, unless the typed letters go on with a blank in the name of a row.
TEST(Lists, AreTickedJustAfterALetter) {
    constexpr const char16_t* names[]{u"Apples", u"Fish", u"New York", u"Norway", u"Nuts"};
    constexpr struct {
        const char* keys;
        std::u16string_view ticked;
    } cases[]{{"F Space N Space", u"Fish New York "},
              {"F Down Space", u"New York "},
              {"N E W Space Y Space", u"New York "},
              {"N E W Down Space", u"Norway "}};
    for (const std::u16string_view kind : {u"listbox", u"listview", u"treeview"})
        for (const auto& [keys, ticked] : cases) {
            form form;
            user user;
            const std::uint32_t style = kind == u"listbox"    ? LBS_MULTIPLESEL
                                        : kind == u"treeview" ? TVS_CHECKBOXES
                                                              : LVS_REPORT;
            const HWND list = form.add(kind.data(), style, u"", {10, 10, 150, 200});
            if (kind == u"listview") send(list, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_CHECKBOXES);
            for (int row = 0; const char16_t* const name : names) {
                if (kind == u"listbox")
                    send(list, LB_ADDSTRING, 0, name);
                else if (kind == u"treeview")
                    tree_view::insert(list, 0, tree_view::last, {.label = name});
                else
                    list_view::insert(list, row++, name);
            }
            SetFocus(list);
            user.press("Home");
            user.press(keys);
            std::u16string found;
            for (int row = 0; const char16_t* const name : names) {
                LVITEMW item{.mask = LVIF_STATE, .iItem = row, .stateMask = LVIS_STATEIMAGEMASK};
                if (kind == u"listview") send(list, LVM_GETITEMW, 0, reinterpret_cast<std::intptr_t>(&item));
                const bool is_ticked = kind == u"listbox" ? send(list, LB_GETSEL, row) > 0
                                       : kind == u"listview"
                                           ? item.state >> 12 == 2
                                           : tree_view::get(list, row + 1)->state >> 12 == 2;
                if (is_ticked) found.append(name).append(u" ");
                ++row;
            }
            EXPECT_EQ(found, ticked) << keys << " in a " << win::to_utf8(kind);
        }
}

TEST(ComboBoxes, AlwaysOpen) {
    form form;
    user user;
    const HWND box = form.add(u"combobox", CBS_SIMPLE, u"", {10, 10, 150, 140});
    fill(box, CB_ADDSTRING);
    const HWND list = combo_box::list_of(box);
    user.click({list, row_place(list, 1)});
    EXPECT_EQ(text_of(box), u"Pear");
    EXPECT_EQ(GetFocus(), combo_box::edit_of(box));
    EXPECT_EQ(form.told, "1:3 1:9 1:1 ");
}

// Each message and notification of a list may destroy it or its form.
TEST(Lists, DestroyedInTheMiddle) {
    for (const bool combo : {false, true})
        for (const std::uint32_t kind : {0U, CBS_SIMPLE, CBS_DROPDOWN, CBS_DROPDOWNLIST})
            for (int step = 1; step < 30; ++step)
                for (const bool parent : {false, true}) {
                    if (!combo && kind > 1) continue;
                    form form;
                    user user;
                    message_log log;
                    const HWND list =
                        form.add(combo ? u"combobox" : u"listbox",
                                 combo ? std::max(kind, 1U) : list_style | (kind ? LBS_EXTENDEDSEL : 0), u"",
                                 {10, 10, 150, 110});
                    fill(list, combo ? CB_ADDSTRING : LB_ADDSTRING);
                    log.watch(list, "l");
                    int count = 0;
                    const auto destroy = [&](HWND, std::uint32_t) {
                        if (++count == step) DestroyWindow(parent ? form.window : list);
                    };
                    log.also = destroy;
                    form.also = [&](HWND window, int) { destroy(window, 0); };
                    user.click(draw::point{20 + 10 + 130, 20 + 10 + 8});
                    user.press("Down F4 Down Enter");
                }
}

// A sorted list takes 100,000 rows and scrolls to a chosen one. The test doesn't check how long that takes.
TEST(Lists, ManyRows) {
    form form;
    user user;
    const HWND list = form.add(u"listbox", list_style | LBS_SORT, u"", {10, 10, 150, 110});
    std::mt19937 random(1);
    for (int row = 0; row < 100000; ++row) {
        const std::string number = std::to_string(random());
        send(list, LB_ADDSTRING, 0, std::u16string(number.begin(), number.end()).c_str());
    }
    EXPECT_EQ(send(list, LB_GETCOUNT), 100000);
    send(list, LB_SETCURSEL, 70000);
    user.wait();
    EXPECT_GT(send(list, LB_GETTOPINDEX), 69000);
}

TEST(Lists, RowsHaveRoomForTheirPicturesAndLetters) {
    form form;
    user user;
    const HWND list =
        form.add(u"listbox", list_style | LBS_OWNERDRAWFIXED | LBS_HASSTRINGS, u"", {10, 10, 150, 110});
    fill(list);
    list_box::show_pictures(list, {nullptr, {16, 16}});
    EXPECT_EQ(send(list, LB_GETITEMHEIGHT), 20);
    list_box::show_pictures(list, {nullptr, {32, 32}});
    EXPECT_EQ(send(list, LB_GETITEMHEIGHT), 32);
    draw::font_request large;
    large.pixels = 30;
    set_look(list, {.font = draw::find_font(large)});
    user.wait();
    EXPECT_EQ(send(list, LB_GETITEMHEIGHT), draw::find_font(large)->height() + 6);

    // Forms give the height of an open list for rows without space between them.
    const HWND box = form.add(u"combobox", CBS_DROPDOWNLIST | WS_VSCROLL, u"", {200, 10, 300, 100});
    fill(box, CB_ADDSTRING);
    user.click(box);
    RECT open;
    GetClientRect(combo_box::list_of(box), &open);
    EXPECT_EQ(open.bottom, 4 * 20);
}

void fill_page(form& form) {
    const auto pictures = std::make_shared<draw::picture_list>(draw::size{16, 16});
    for (const draw::colour ink : {draw::colour{200, 60, 60}, draw::colour{60, 160, 80}}) {
        const auto made = std::make_shared<draw::picture>(draw::size{16, 16});
        draw::painter(*made).shape(draw::shape_kind::oval, {1, 1, 15, 15}, {}, ink);
        pictures->add(made);
    }
    const auto list = [&](std::uint32_t style, draw::rectangle place, std::uint32_t extended = 0) {
        const HWND made = form.add(u"listbox", list_style | style, u"", place, extended | WS_EX_CLIENTEDGE);
        for (int i = 0; i < (style & LBS_MULTIPLESEL ? 1 : 2); ++i) fill(made);
        return made;
    };
    const HWND focused = list(0, {10, 10, 130, 110});
    send(focused, LB_SETCURSEL, 1);
    send(list(0, {140, 10, 260, 110}), LB_SETCURSEL, 2);
    send(list(WS_DISABLED, {270, 10, 390, 110}), LB_SETCURSEL, 1);
    const HWND several = list(LBS_MULTIPLESEL, {400, 10, 520, 110});
    send(several, LB_SETSEL, 1, 1);
    send(several, LB_SETSEL, 1, 3);
    const HWND with_pictures = list(LBS_OWNERDRAWFIXED | LBS_HASSTRINGS, {10, 120, 130, 220});
    list_box::show_pictures(with_pictures, {pictures, {16, 16}});
    send(with_pictures, LB_SETITEMHEIGHT, 0, 18);
    for (int row = 0; row < 5; ++row) send(with_pictures, LB_SETITEMDATA, row, row % 3);
    send(with_pictures, LB_SETCURSEL, 1);
    list(0, {140, 120, 260, 220}, WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR);
    const HWND tabs = form.add(u"listbox", list_style | LBS_USETABSTOPS | WS_HSCROLL, u"",
                               {270, 120, 390, 220}, WS_EX_CLIENTEDGE);
    send(tabs, LB_ADDSTRING, 0, u"Name\tTown\tCountry of birth");
    send(tabs, LB_ADDSTRING, 0, u"Ann\tParis");
    form.add(u"listbox", list_style, u"", {400, 120, 520, 220}, WS_EX_CLIENTEDGE);

    int y = 235;
    const auto box = [&](std::uint32_t style, int x, int width, int row, std::uint32_t extended = 0) {
        const HWND made = form.add(u"combobox", style, u"", {x, y, x + width, y + 120}, extended);
        fill(made, CB_ADDSTRING);
        send(made, CB_SETCURSEL, row);
        return made;
    };
    box(CBS_DROPDOWNLIST, 10, 120, 1);
    box(CBS_DROPDOWN, 140, 120, 2);
    box(CBS_DROPDOWNLIST | WS_DISABLED, 270, 120, 1);
    box(CBS_DROPDOWN | WS_DISABLED, 400, 120, 1);
    y = 265;
    const HWND pictured = box(CBS_DROPDOWNLIST | CBS_OWNERDRAWFIXED | CBS_HASSTRINGS, 10, 120, 1);
    combo_box::show_pictures(pictured, {pictures, {16, 16}});
    send(pictured, CB_SETITEMDATA, 1, 1);
    box(CBS_DROPDOWNLIST, 140, 120, 3, WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR);
    box(CBS_SIMPLE | WS_VSCROLL, 270, 120, 1);
    const HWND open = box(CBS_DROPDOWNLIST, 400, 120, 2);
    SetFocus(focused);
    (void)open;
}

TEST(Lists, Page) {
    user user;
    form form({530, 395});
    fill_page(form);
    user.wait();
    expect_picture(form.picture(1), "lists");
    expect_picture(form.picture(1.5), "lists-fine");
}

}  // namespace
