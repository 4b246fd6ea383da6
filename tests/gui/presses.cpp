// What a press on a control does when the script that hears of the text before leads the user back to it.
#include <gtest/gtest.h>

#include "form.h"
#include "gui/controls/button/button.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/listbox/listbox.h"
#include "gui/controls/masks/editmask.h"
#include "win/utf8.h"

namespace {

using namespace gui;
using namespace tests;

// Fills the control with what a press could change.
void fill(HWND control, std::u16string_view kind) {
    // One row is enough: a press that went through would select it or drop the list down. The mask
    // gets steps of 1 so that a press on its arrow would change the number.
    const auto text = reinterpret_cast<LPARAM>(u"Oslo");
    if (kind == u"listbox") SendMessageW(control, LB_ADDSTRING, 0, text);
    if (kind == u"combobox") SendMessageW(control, CB_ADDSTRING, 0, text);
    if (kind == u"editmask") {
        edit_mask::set_mask(control, mask_kind::number, u"#0");
        edit_mask::set_steps(control, 1.0);
    }
}

TEST(Presses, DoNothingWhenAScriptLeadsTheUserBack) {
    // Places are relative to the control, which is 200 by 30. Those at 190 and 192 are near its
    // right edge, where a press would drop a list or step the number.
    const struct {
        const char16_t* kind;
        std::uint32_t style;
        draw::point place;
    } cases[]{{u"button", BS_AUTOCHECKBOX, {8, 8}},
              {u"listbox", LBS_NOTIFY, {20, 8}},
              {u"combobox", CBS_DROPDOWNLIST | WS_VSCROLL, {190, 10}},
              {u"combobox", CBS_DROPDOWN | WS_VSCROLL, {190, 10}},
              {u"datepicker", 0, {190, 10}},
              {u"editmask", 0, {192, 4}},
              {u"trackbar", 0, {150, 12}}};
    for (const auto& each : cases) {
        form form;
        user user;
        const HWND text = form.add(u"edit", 0, u"", {10, 10, 210, 34}),
                   pressed = form.add(each.kind, each.style, u"", {10, 50, 210, 80});
        fill(pressed, each.kind);
        SetFocus(text);
        // Takes the focus back in the middle of the press, at the moment when the text box hears
        // that it loses it. It is set after the first SetFocus, so it acts only on the click.
        form.also = [&](HWND from, int code) {
            if (from == text && code == EN_KILLFOCUS) SetFocus(text);
        };
        const draw::picture before = form.picture(1);
        user.click({pressed, each.place});
        EXPECT_EQ(GetFocus(), text);
        // The form is the one window left, as a list that dropped down would be a second.
        EXPECT_EQ(memory_screen::get()->windows().size(), 1u) << "nothing drops down";
        // Moves the pointer off the control, so that a look that depends on it cannot make the
        // pictures differ.
        user.point_at({form.window, {300, 200}});
        const draw::picture after = form.picture(1);
        EXPECT_TRUE(std::ranges::equal(before.pixels(), after.pixels())) << win::to_utf8(each.kind);
    }
}

}  // namespace
