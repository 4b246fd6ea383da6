// Answers messages to a combo box: those about rows go to its list, those about the text to its edit.
#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/controls/combobox/comboboxcontrol.h"
#include "gui/controls/common.h"
#include "gui/controls/edit/edit.h"
#include "gui/keys.h"
#include "gui/typing.h"
#include "gui/window/parts.h"

namespace gui {

std::intptr_t combo_control::set_height(std::int32_t which, std::intptr_t height) {
    if (height < 1 || height > 0xFFFF) return -1;
    if (which != -1) return SendMessageW(list_, LB_SETITEMHEIGHT, 0, height);
    field_height_ = static_cast<int>(height);
    changed();
    return 0;
}

// Keeps `before_` and `found_` at their rows when a row is added before them.
void combo_control::row_added(std::intptr_t row) {
    for (int* const each : {&before_, &found_})
        if (row >= 0 && *each >= row) ++*each;
}

void combo_control::row_removed(std::intptr_t row) {
    for (int* const each : {&before_, &found_})
        if (*each == row)
            *each = none;
        else if (*each > row)
            --*each;
}

std::optional<std::intptr_t> combo_control::answer_rows(std::uint32_t number, std::uintptr_t first,
                                                        std::intptr_t second) {
    const auto ask = [&](std::uint32_t message) { return SendMessageW(list_, message, first, second); };
    // Passes on a message that changes the rows or the choice, and shows the row that is chosen then.
    const auto change = [&](std::uint32_t message) {
        const int old = chosen();
        const std::intptr_t result = ask(message);
        if (gone() || !rows()) return result;
        const bool is_choice = number == CB_SETCURSEL || number == CB_SELECTSTRING;
        if (is_choice || number == CB_RESETCONTENT) before_ = rows()->chosen();
        if (number == CB_RESETCONTENT) found_ = none;
        if (is_choice && open_ && found_ != none) rows()->look_at(found_);  // the arrow keys go on from there
        if (number == CB_ADDSTRING || number == CB_INSERTSTRING) row_added(result);
        if (number == CB_DELETESTRING && result >= 0) row_removed(static_cast<std::intptr_t>(first));
        const int now = chosen();
        // The text stays when the chosen row has only moved, and that of an edit when the program fills the
        // list anew.
        if (is_choice || (number == CB_RESETCONTENT ? !edit_ : now == none && now != old)) show_chosen();
        if (!gone() && now != old) invalidate();
        return result;
    };
    switch (number) {
        case CB_ADDSTRING: return change(LB_ADDSTRING);
        case CB_INSERTSTRING: return change(LB_INSERTSTRING);
        case CB_DELETESTRING: return change(LB_DELETESTRING);
        case CB_RESETCONTENT: change(LB_RESETCONTENT); return 0;
        case CB_SETCURSEL: return change(LB_SETCURSEL);
        case CB_SELECTSTRING:
            // A text that no row begins with changes nothing.
            return ask(LB_FINDSTRING) < 0 ? -1 : change(LB_SELECTSTRING);
        case CB_GETCOUNT: return ask(LB_GETCOUNT);
        case CB_GETLBTEXT: return ask(LB_GETTEXT);
        case CB_GETLBTEXTLEN: return ask(LB_GETTEXTLEN);
        case CB_FINDSTRING: return ask(LB_FINDSTRING);
        case CB_GETITEMDATA: return ask(LB_GETITEMDATA);
        case CB_SETITEMDATA: {
            const std::intptr_t result = ask(LB_SETITEMDATA);
            if (!gone()) invalidate();
            return result;
        }
        case CB_GETCURSEL: return chosen();
        default: return std::nullopt;
    }
}

std::optional<std::intptr_t> combo_control::answer_combo(std::uint32_t number, std::uintptr_t first,
                                                         std::intptr_t second) {
    switch (number) {
        case CB_SHOWDROPDOWN: first ? open() : close(false); return 1;
        case CB_GETDROPPEDSTATE: return open_ || kind() == CBS_SIMPLE;
        case CB_SETDROPPEDWIDTH:
            dropped_width_ = static_cast<int>(std::min<std::uintptr_t>(first, 0x7FFF));
            return dropped_width_;
        case CB_SETITEMHEIGHT: return set_height(static_cast<std::int32_t>(first), second);
        case CB_GETITEMHEIGHT:
            return static_cast<std::int32_t>(first) == -1 ? field_height()
                                                          : SendMessageW(list_, LB_GETITEMHEIGHT, 0, 0);
        case CB_LIMITTEXT:
            if (edit_) SendMessageW(edit_, EM_LIMITTEXT, first, 0);
            return 1;
        case CB_GETEDITSEL: return edit_ ? SendMessageW(edit_, EM_GETSEL, first, second) : -1;
        case CB_SETEDITSEL: {
            if (!edit_) return -1;
            const auto end = static_cast<std::int16_t>(second >> 16);
            SendMessageW(edit_, EM_SETSEL,
                         static_cast<WPARAM>(std::intptr_t{static_cast<std::int16_t>(second)}), end);
            return 1;
        }
        default: return answer_rows(number, first, second);
    }
}

// Returns the row that has this text, else the first row that begins with it, else `none`.
int combo_control::row_of(const std::u16string& text) {
    const auto next = [&](std::intptr_t after) {
        return SendMessageW(list_, LB_FINDSTRING, static_cast<WPARAM>(after),
                            reinterpret_cast<LPARAM>(text.c_str()));
    };
    const std::intptr_t first = text.empty() ? none : next(none);
    for (std::intptr_t row = first; row >= 0 && rows();) {
        if (rows()->text(static_cast<std::size_t>(row)).size() == text.size()) return static_cast<int>(row);
        if (row = next(row); row == first) break;
    }
    return static_cast<int>(first);
}

// Chooses the row with this text. A text that no row has is shown without a choice: it may come from a record
// that is older than the rows.
std::intptr_t combo_control::choose_text(const std::u16string& text) {
    const int row = row_of(text);
    const bool is_there = row != none && rows()->text(static_cast<std::size_t>(row)) == text;
    SendMessageW(window(), CB_SETCURSEL, static_cast<WPARAM>(is_there ? row : none), 0);
    if (!gone() && !is_there) unlisted_ = text;
    return 1;
}

// A text that the program sets counts as not typed: the row that the user has found in the open list stays
// marked.
std::intptr_t combo_control::assign_text(std::intptr_t text) {
    const int found = found_;
    const int old = chosen();
    const std::intptr_t result = SendMessageW(edit_, WM_SETTEXT, 0, text);
    if (gone() || !rows()) return result;
    const std::u16string now = this->text();
    if (!open_) {
        // A script may have changed the rows meanwhile.
        const bool is_there = old != none && static_cast<std::size_t>(old) < rows()->count();
        if (is_there && rows()->text(static_cast<std::size_t>(old)) == now) rows()->look_at(old);
        return result;
    }
    if (const int row = row_of(now); row != none && rows()->text(static_cast<std::size_t>(row)) == now)
        before_ = row;
    found_ = found;
    if (found_ != none) rows()->look_at(found_);
    return result;
}

std::intptr_t combo_control::answer_text(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (edit_ && number == WM_SETTEXT) return assign_text(second);
    if (edit_) return SendMessageW(edit_, number, first, second);
    const std::u16string shown = text();
    if (number == WM_GETTEXTLENGTH) return static_cast<std::intptr_t>(shown.size());
    if (number == WM_SETTEXT) return choose_text(second ? reinterpret_cast<const char16_t*>(second) : u"");
    if (number != WM_GETTEXT) return 0;
    return give_text(shown, first, second);
}

void combo_control::describe(accessible& what, std::intptr_t part) {
    if (part != OBJID_CLIENT) return describe_row(what, part);
    if (what.role == accessible_role::unknown)
        what.role = edit_ ? accessible_role::combo_box : accessible_role::drop_list;
    what.text = text();
    what.read_only = !edit_;
    what.expandable = kind() != CBS_SIMPLE;
    what.expanded = open_;
    what.action = u"press";
    // Without an edit the keys choose rows, also in a closed list, so screen readers are told of them.
    if (edit_ || !rows()) return;
    what.parts = static_cast<int>(rows()->count());
    what.current = chosen() + 1;
}

void combo_control::describe_row(accessible& what, std::intptr_t part) {
    if (!rows() || part < 1 || part > static_cast<std::intptr_t>(rows()->count())) return;
    what.name = rows()->text(static_cast<std::size_t>(part) - 1);
    what.role = accessible_role::list_item;
    what.place = outer_on_screen(window());
    what.selectable = true;
    what.selected = chosen() == part - 1;
    what.focused = what.selected && focused();
}

// Handles keys and the pointer; returns false for all other messages.
bool combo_control::take_input(std::uint32_t number, std::uintptr_t first) {
    switch (number) {
        case BM_CLICK:  // from a screen reader, whose user goes on with the keys
            if (open_) return close(false), true;
            if (!enabled()) return true;
            [[fallthrough]];
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            if (lead_press(edit_ ? edit_ : window()) && !gone()) open();
            return true;
        case WM_MOUSEMOVE:
        case WM_MOUSELEAVE:
            if (std::exchange(hot_, number == WM_MOUSEMOVE) != hot_) invalidate();
            return true;
        case WM_KEYDOWN: return press_key(first);
        case WM_SYSKEYDOWN:
            if (first != VK_UP && first != VK_DOWN) return false;
            open_ ? close(true) : open();
            return true;
        case WM_CHAR: type(static_cast<char16_t>(first)); return true;
        default: return false;
    }
}

std::intptr_t combo_control::begin(std::uintptr_t first, std::intptr_t second) {
    given_height_ = area().height();
    const std::intptr_t result = control::handle(WM_CREATE, first, second);
    if (gone()) return result;
    list_ = make_list();
    if (!gone()) changed();
    if (edit_) set_edit_text(kept_text(window()));
    return result;
}

// Takes a new height as that of the control with its list open; closed, it is as high as its text wants.
void combo_control::take_size(WINDOWPOS& wish) {
    if (wish.flags & SWP_NOSIZE || fitting_ || !list_ || kind() == CBS_SIMPLE) return;
    if (wish.cy != closed_height()) given_height_ = wish.cy;
    wish.cy = closed_height();
}

std::intptr_t combo_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_NCCALCSIZE: return 0;  // the combo box draws its frame itself
        case WM_NCHITTEST: return HTCLIENT;
        case WM_ERASEBKGND: return 1;
        case WM_CREATE: return begin(first, second);
        case WM_DESTROY:
            open_ = false;
            if (kind() != CBS_SIMPLE && list_) DestroyWindow(std::exchange(list_, nullptr));
            if (gone()) return 0;
            break;
        case WM_WINDOWPOSCHANGING: take_size(*reinterpret_cast<WINDOWPOS*>(second)); break;
        case WM_SETFOCUS:
        case WM_KILLFOCUS: {
            if (number == WM_SETFOCUS && edit_) return SetFocus(edit_), 0;
            const std::intptr_t result = control::handle(number, first, second);
            if (!gone()) tell_focus();
            return result;
        }
        case WM_MOUSEWHEEL: return SendMessageW(GetParent(window()), number, first, second);
        case WM_COMMAND:
            if (edit_ && reinterpret_cast<HWND>(second) == edit_)
                answer_edit(static_cast<std::uint16_t>(first >> 16));
            return 0;
        case WM_SETTEXT:
        case WM_GETTEXT:
        case WM_GETTEXTLENGTH:
        case WM_CUT:
        case WM_COPY:
        case WM_PASTE:
        case WM_CLEAR:
        case WM_UNDO: return answer_text(number, first, second);
        default:
            if (give_to_edit(number, first, second) || take_input(number, first)) return 0;
            if (!list_) break;
            if (const auto result = answer_combo(number, first, second)) return *result;
    }
    return gone() ? 0 : control::handle(number, first, second);
}

}  // namespace gui
