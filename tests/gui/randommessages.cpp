// Sends random messages and clicks to each kind of control. The test fails only by the address sanitizer and
// the checks of the libraries.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "form.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/listview/listview.h"
#include "gui/controls/ranges.h"
#include "gui/controls/tabs/tabs.h"
#include "gui/controls/treeview/treeview.h"

namespace {

using namespace gui;
using namespace tests;

// Each OV_KIND line of the list becomes one name here, so a kind added there is tested without a
// change to this file.
constexpr const char16_t* kinds[]{
#define OV_KIND(name, maker) name,
#include "gui/kinds.def"
#undef OV_KIND
};

// The messages of controls, and some of all windows.
constexpr std::uint32_t numbers[]{
#undef CONTROL_NUMBER
#undef CONTROL_CODE
// Of each list only the message numbers are taken. The codes expand to nothing.
#define CONTROL_NUMBER(name, value) value,
#define CONTROL_CODE(name, value)
#include "gui/controls/numbers.def"
#undef CONTROL_NUMBER
#undef CONTROL_CODE
#define OV_NUMBER(name, value) value,
#define OV_CODE(name, value)
#include "gui/numbers.def"
#undef OV_NUMBER
#undef OV_CODE
    WM_SIZE,       WM_SETFOCUS,      WM_KILLFOCUS,  WM_ENABLE,     WM_SETREDRAW,   WM_SETTEXT,
    WM_GETTEXT,    WM_KEYDOWN,       WM_KEYUP,      WM_CHAR,       WM_LBUTTONDOWN, WM_LBUTTONUP,
    WM_MOUSEMOVE,  WM_LBUTTONDBLCLK, WM_MOUSEWHEEL, WM_MOUSELEAVE, WM_HSCROLL,     WM_VSCROLL,
    WM_TIMER,      WM_CUT,           WM_COPY,       WM_PASTE,      WM_CLEAR,       WM_UNDO,
    WM_CANCELMODE, WM_CAPTURECHANGED};

// Memory for messages that take an address: room to write, and a text with a closing 0.
struct memory {
    // Aligned so that it also serves messages that read or write whole numbers, such as EM_GETSEL
    // and LB_SETTABSTOPS.
    alignas(8) char16_t units[4096];

    void fill(std::mt19937& random) {
        // Seven of eight units lie between a and ~, the rest are any 16 bits, including halves of
        // surrogate pairs.
        for (char16_t& unit : units)
            unit = static_cast<char16_t>(random() % 8 ? u'a' + random() % 30 : random());
        // EM_GETLINE reads the size of the room from the first unit, so it stays below the 4096
        // that are there.
        units[0] = static_cast<char16_t>(random() % 4000);
        // Ends the text at a random place, which may be the first unit and so leave it empty. The
        // last unit is 0 in any case, so that a search for the end stops within the room.
        units[random() % 4000] = 0;
        units[4095] = 0;
    }
};

// Says what the parameters must be: an address in the second, with a count in the first, with an
// address in both, or with a row and the size of the room packed into the first.
enum class takes : unsigned char { address, count_and_address, two_addresses, row_and_room };
// A message without an entry gets random values in both parameters. One that uses a parameter as
// an address therefore needs an entry before meant_for lets it through.
const std::map<std::uint32_t, takes> addresses{{WM_SETTEXT, takes::address},
                                               {WM_GETTEXT, takes::count_and_address},
                                               {EM_GETSEL, takes::two_addresses},
                                               {EM_REPLACESEL, takes::address},
                                               {EM_GETLINE, takes::address},
                                               {EM_SETTABSTOPS, takes::count_and_address},
                                               {EM_SETCUEBANNER, takes::address},
                                               {LB_ADDSTRING, takes::address},
                                               {LB_INSERTSTRING, takes::address},
                                               {LB_GETTEXT, takes::row_and_room},
                                               {LB_FINDSTRING, takes::address},
                                               {LB_SELECTSTRING, takes::address},
                                               {LB_SETTABSTOPS, takes::count_and_address},
                                               {CB_ADDSTRING, takes::address},
                                               {CB_INSERTSTRING, takes::address},
                                               {CB_GETLBTEXT, takes::row_and_room},
                                               {CB_FINDSTRING, takes::address},
                                               {CB_SELECTSTRING, takes::address},
                                               {CB_GETEDITSEL, takes::two_addresses}};

// Whether controls of this kind take the message. Other kinds may take any number in it for an address.
bool meant_for(std::u16string_view kind, std::uint32_t number) {
    // The ranges of single kinds come first and return at once, so a number such as 0xB1 never
    // gets to the general rule at the end for a list box.
    if (number >= 0xF0 && number <= 0xF5) return kind == u"button";
    // Fits each kind whose name ends in edit, which leaves out editmask.
    if ((number >= 0xB0 && number <= 0xD3) || number == EM_SETCUEBANNER) return kind.ends_with(u"edit");
    // Progress bars and track bars share these numbers.
    if (number >= TBM_GETPOS && number <= TBM_SETTHUMBLENGTH)
        return kind == u"progress" || kind == u"trackbar";
    if (number >= CB_GETEDITSEL && number <= CB_SETDROPPEDWIDTH) return kind == u"combobox";
    if (number >= LB_ADDSTRING && number <= LB_GETITEMHEIGHT)
        return kind == u"listbox" || kind == u"combolbox";
    // Of list views, tabs and tree views, only the messages that take no address of a record.
    for (const std::uint32_t plain :
         {LVM_GETITEMCOUNT, LVM_DELETEITEM, LVM_GETNEXTITEM, LVM_SETITEMPOSITION, LVM_ARRANGE,
          LVM_DELETECOLUMN, LVM_GETSELECTEDCOUNT, LVM_UPDATE, LVM_EDITLABELW, LVM_SETTEXTCOLOR,
          LVM_SETBKCOLOR, LVM_SETEXTENDEDLISTVIEWSTYLE})
        if (number == plain) return kind == u"listview";
    for (const std::uint32_t plain :
         {TCM_GETITEMCOUNT, TCM_DELETEITEM, TCM_GETCURSEL, TCM_SETCURSEL, TCM_REMOVEIMAGE})
        if (number == plain) return kind == u"tab";
    for (const std::uint32_t plain :
         {TVM_DELETEITEM, TVM_EXPAND, TVM_GETINDENT, TVM_SETINDENT, TVM_GETNEXTITEM, TVM_SELECTITEM,
          TVM_EDITLABELW, TVM_SETTEXTCOLOR, TVM_SETBKCOLOR})
        if (number == plain) return kind == u"treeview";
    // What is left goes to all kinds: low numbers, the mouse, the clipboard and undo. Anything
    // else is refused, among it the messages of list views, tabs and tree views that are not
    // listed above.
    return number < 0x0140 || (number >= WM_MOUSEMOVE && number <= WM_CAPTURECHANGED) ||
           (number >= WM_CUT && number <= WM_UNDO) || number == WM_MOUSELEAVE;
}

std::uintptr_t any_value(std::mt19937& random) {
    // Two of three values come from here, around the limits of 16 and 32 bits. 0x10001 has a 1 in
    // both halves, and ~0 is -1 when read with a sign. The others are below 0x400000.
    constexpr std::uintptr_t usual[]{0,      1,       2,          7,          0x20,       0x7FFF,
                                     0xFFFF, 0x10001, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, ~0ULL};
    return random() % 3 ? usual[random() % std::size(usual)] : random() % 0x400000;
}

TEST(Controls, RandomMessagesAndClicks) {
    // Sets the number of rounds for a longer run. Text that is no number counts as 0 and runs
    // none.
    const char* const wish = std::getenv("OV_RANDOM_MESSAGES");
    const int rounds = wish ? std::atoi(wish) : 20;
    const auto room = std::make_unique<memory>();
    for (int round = 0; round < rounds; ++round) {
        // The round is the seed, so a failing round draws the same values again in the same build.
        // One more or one less call of random changes everything drawn after it in the round.
        std::mt19937 random(static_cast<std::uint32_t>(round));
        form form;
        user user;
        for (const char16_t* const kind : kinds) {
            // The low 14 bits are styles of the control itself. Bits 20 and 21 are WS_HSCROLL and
            // WS_VSCROLL, so each bar is there half of the time.
            const HWND window =
                form.add(kind, random() % 0x4000 | (random() % 4 << 20), u"Some text", {10, 10, 200, 100},
                         random() & (WS_EX_CLIENTEDGE | WS_EX_RTLREADING | WS_EX_RIGHT));
            // Puts a bound on the text that hundreds of random insertions could pile up.
            if (std::u16string_view(kind) == u"edit") SendMessageW(window, EM_LIMITTEXT, 20000, 0);
            // A message may destroy the control, and then its steps end early.
            for (int step = 0; step < 400 && IsWindow(window); ++step) {
                // The first 20 of each 100 steps add columns and rows, so that later messages find
                // something even after deletions. The positions go up to 8 and may lie beyond what
                // is there.
                if (std::u16string_view(kind) == u"listview" && step % 100 < 20) {
                    list_view::insert_column(window, static_cast<int>(random() % 3), {u"Column", 60});
                    list_view::insert(window, static_cast<int>(random() % 9), u"Row\tsecond\tthird");
                }
                if (std::u16string_view(kind) == u"treeview" && step % 100 < 20)
                    tree_view::insert(window, static_cast<int>(random() % 9), tree_view::last,
                                      {.label = u"Item"});
                if (std::u16string_view(kind) == u"tab" && step % 100 < 5)
                    tabs::insert(window, static_cast<int>(random() % 9), {.title = u"A tab"});
                const std::uint32_t number = numbers[random() % std::size(numbers)];
                // Skips the rest of the step too, so the click and the update below happen only
                // after a message that was sent.
                if (!meant_for(kind, number)) continue;
                std::uintptr_t first = any_value(random);
                auto second = static_cast<std::intptr_t>(any_value(random));
                if (const auto found = addresses.find(number); found != addresses.end()) {
                    // Filled anew each time, since the control may have written into it.
                    room->fill(random);
                    const auto address = reinterpret_cast<std::intptr_t>(room->units);
                    // One time in eight there is no address at all.
                    second = random() % 8 ? address : 0;
                    // Up to 999 units, or as many tab stops of 4 bytes, fit into the 8192 bytes.
                    if (found->second == takes::count_and_address) first %= 1000;
                    // Both results go to the same place. Only the second address can be null.
                    if (found->second == takes::two_addresses) first = static_cast<std::uintptr_t>(address);
                    // The upper 32 bits hold the size of the room, at most 4095 units, and the
                    // lower ones a row up to 29. A room of 100 for row 7 is 0x6400000007.
                    if (found->second == takes::row_and_room)
                        first = std::uintptr_t{random() % 4096} << 32 | random() % 30;
                }
                SendMessageW(window, number, first, second);
                // Stays within the control, which is 190 by 90.
                if (step % 40 == 0)
                    user.click({window, {static_cast<int>(random() % 180), static_cast<int>(random() % 80)}});
                // Paints every so often, so that drawing also meets the states that the messages
                // leave.
                if (step % 16 == 0) UpdateWindow(form.window);
            }
            if (IsWindow(window)) DestroyWindow(window);
        }
    }
}

}  // namespace
