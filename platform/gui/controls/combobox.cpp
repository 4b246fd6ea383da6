#include "gui/controls/combobox.h"

#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/controls/comboboxcontrol.h"
#include "gui/controls/common.h"
#include "gui/keys.h"
#include "gui/screen.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr int frame = 2, button_width = 18, default_rows = 8;

// Keys that move in the list or close it, and those that lead to other controls, are the combo box's, also
// while its edit has the focus.
LRESULT edit_procedure(HWND edit, std::uint32_t message, WPARAM first, LPARAM second) {
    static const WNDPROC usual = [] {
        WNDCLASSEXW found{};
        GetClassInfoExW(nullptr, u"edit", &found);
        return found.lpfnWndProc;
    }();
    const HWND box = GetParent(edit);
    if ((message == WM_KEYDOWN || message == WM_SYSKEYDOWN || message == WM_SYSCHAR) &&
        control_of<combo_control>(box)) {
        constexpr std::uintptr_t keys[]{VK_UP, VK_DOWN, VK_PRIOR, VK_NEXT, VK_TAB, VK_RETURN, VK_ESCAPE};
        const bool is_its = message == WM_SYSCHAR || std::ranges::count(keys, first) ||
                            (first == VK_F4 && message == WM_KEYDOWN);
        if (is_its) return SendMessageW(box, message, first, second);
    }
    // These keys are no letters.
    if (message == WM_CHAR && (first == u'\t' || first == u'\r' || first == 0x1B)) return 0;
    return CallWindowProcW(usual, edit, message, first, second);
}

}  // namespace

int combo_control::chosen() const {
    const combo_list* const own = rows();
    return !own ? none : open_ ? before_ : own->chosen();
}

int combo_control::field_height() const { return field_height_ ? field_height_ : font().height() + 2; }

bool combo_control::at_left() const { return style_of(window()).extended_style & WS_EX_LEFTSCROLLBAR; }

draw::rectangle combo_control::button_place() const {
    const draw::rectangle whole = area();
    if (kind() == CBS_SIMPLE) return {};
    const int left = at_left() ? frame : whole.right - frame - button_width;
    return {left, frame, left + button_width, closed_height() - frame};
}

draw::rectangle combo_control::text_place() const {
    const int used = kind() == CBS_SIMPLE ? 0 : button_width;
    return {frame + (at_left() ? used : 0), 3, area().right - frame - (at_left() ? 0 : used),
            closed_height() - 3};
}

styles combo_control::list_styles() const {
    const styles own = style_of(window());
    const bool opens = kind() != CBS_SIMPLE;
    return {(opens ? WS_POPUP | WS_BORDER : WS_CHILD | WS_VISIBLE) | WS_VSCROLL | LBS_NOTIFY |
                (own.style & CBS_SORT ? LBS_SORT : 0) |
                (own.style & CBS_OWNERDRAWFIXED ? LBS_OWNERDRAWFIXED : 0),
            (own.extended_style & (WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR)) |
                (opens ? WS_EX_TOOLWINDOW | WS_EX_TOPMOST : WS_EX_CLIENTEDGE)};
}

HWND combo_control::make_list() {
    list_styles_ = list_styles();
    const HWND made = CreateWindowExW(list_styles_.extended_style, u"combolbox", u"", list_styles_.style, 0,
                                      0, 0, 0, window(), nullptr, nullptr, nullptr);
    if (auto* const its_list = control_of<combo_list>(made)) its_list->belong_to(window());
    return made;
}

// The edit and the list that its style asks for. Rows go from the old list to the new one.
void combo_control::make_parts() {
    const std::uint32_t own = style();
    if (kind() == CBS_DROPDOWNLIST ? edit_ != nullptr : !IsWindow(edit_)) {
        if (edit_) DestroyWindow(std::exchange(edit_, nullptr));
        if (kind() != CBS_DROPDOWNLIST) {
            edit_ = CreateWindowExW(
                0, u"edit", u"", WS_CHILD | WS_VISIBLE | (own & CBS_AUTOHSCROLL ? ES_AUTOHSCROLL : 0), 0, 0,
                0, 0, window(), reinterpret_cast<void*>(std::intptr_t{1001}), nullptr, nullptr);
            SetWindowLongPtrW(edit_, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(edit_procedure));
        }
    }
    const styles wanted = list_styles();
    if (wanted.style == list_styles_.style && wanted.extended_style == list_styles_.extended_style) return;
    if (!((wanted.style ^ list_styles_.style) & WS_CHILD)) return set_style(list_, list_styles_ = wanted);
    const HWND old = std::exchange(list_, make_list());
    const int count = static_cast<int>(SendMessageW(old, LB_GETCOUNT, 0, 0));
    for (int row = 0; row < count; ++row) {
        const std::u16string text = list_box::text(old, row);
        SendMessageW(list_, LB_INSERTSTRING, static_cast<WPARAM>(-1), reinterpret_cast<LPARAM>(text.c_str()));
        SendMessageW(list_, LB_SETITEMDATA, static_cast<WPARAM>(row),
                     SendMessageW(old, LB_GETITEMDATA, static_cast<WPARAM>(row), 0));
    }
    SendMessageW(list_, LB_SETCURSEL, static_cast<WPARAM>(SendMessageW(old, LB_GETCURSEL, 0, 0)), 0);
    DestroyWindow(old);
}

void combo_control::arrange() {
    const draw::rectangle whole = area(), text = text_place();
    if (edit_)
        SetWindowPos(edit_, nullptr, text.left, text.top, text.width(), text.height(),
                     SWP_NOZORDER | SWP_NOACTIVATE);
    if (!gone() && kind() == CBS_SIMPLE)
        SetWindowPos(list_, nullptr, 0, closed_height() + 1, whole.right,
                     std::max(0, whole.bottom - closed_height() - 1), SWP_NOZORDER | SWP_NOACTIVATE);
}

void combo_control::changed() {
    if (!list_ || fitting_) return;
    const bool was_simple = list_styles_.style & WS_CHILD;
    if (was_simple) given_height_ = area().height();
    make_parts();
    look its_parts = its_look();
    its_parts.transparency = 0;
    set_look(list_, its_parts);
    if (edit_) {
        its_parts.see_through = true;
        set_look(edit_, its_parts);
        EnableWindow(edit_, enabled());
    }
    if (gone()) return;
    if (kind() == CBS_SIMPLE) EnableWindow(list_, enabled());
    const int height = kind() != CBS_SIMPLE ? closed_height() : was_simple ? area().height() : given_height_;
    if (!gone() && area().height() != height) {
        fitting_ = true;
        SetWindowPos(window(), nullptr, 0, 0, area().width(), height,
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        fitting_ = false;
    }
    if (!gone()) arrange();
    if (!gone()) invalidate();
}

draw::rectangle combo_control::place_of_open_list() const {
    const draw::rectangle own = outer_on_screen(window());
    const combo_list& its_list = *rows();
    const int edges = 2, each = its_list.row_height(),
              count = std::max<int>(1, static_cast<int>(its_list.count()));
    const int given = given_height_ - closed_height() - edges;
    const int most = given >= each ? given : default_rows * each;
    const int height = static_cast<int>(std::min<std::int64_t>(most, std::int64_t{count} * each)) + edges;
    int width = std::max(own.width(), dropped_width_);
    if (part_of(window())->wanted_bars & WS_HSCROLL)
        width = std::max(width, its_list.widest() + edges + (height < count * each ? 16 : 0));
    return dropped_place(own, {width, height}, at_left());
}

void combo_control::open() {
    if (open_ || kind() == CBS_SIMPLE || !enabled()) return;
    tell_parent(CBN_DROPDOWN);  // which may fill it
    if (gone() || open_ || !rows() || !IsWindowVisible(window())) return;
    before_ = rows()->chosen();
    if (edit_ && before_ == none) {
        const std::u16string typed = edit_text();
        if (!typed.empty())
            rows()->look_at(static_cast<int>(SendMessageW(list_, LB_FINDSTRING, static_cast<WPARAM>(-1),
                                                          reinterpret_cast<LPARAM>(typed.c_str()))));
    }
    open_ = true;
    by_key_ = false;
    const draw::rectangle place = place_of_open_list();
    SetWindowPos(list_, HWND_TOP, place.left, place.top, place.width(), place.height(),
                 SWP_NOACTIVATE | SWP_SHOWWINDOW);
    if (gone() || !rows()) return;
    rows()->look_at(rows()->chosen());
    SetCapture(list_);
    if (!gone()) invalidate();
}

void combo_control::close(bool take) {
    if (!std::exchange(open_, false)) return;
    if (GetCapture() == list_) ReleaseCapture();
    ShowWindow(list_, SW_HIDE);
    if (gone() || !rows()) return;
    const int old = before_, now = rows()->chosen();
    const bool changes = take && now != none && now != old;
    if (!changes) rows()->look_at(old);
    invalidate();
    tell_parent(take ? CBN_SELENDOK : CBN_SELENDCANCEL);
    if (!gone()) tell_parent(CBN_CLOSEUP);
    if (gone() || !changes) return;
    show_chosen();
    if (!gone()) tell_parent(CBN_SELCHANGE);
}

void combo_control::row_taken() {
    tell_parent(CBN_SELENDOK);
    if (!gone()) show_chosen();
    if (!gone()) tell_parent(CBN_SELCHANGE);
}

std::u16string combo_control::edit_text() const {
    std::u16string text(static_cast<std::size_t>(GetWindowTextLengthW(edit_)) + 1, 0);
    text.resize(static_cast<std::size_t>(GetWindowTextW(edit_, text.data(), static_cast<int>(text.size()))));
    return text;
}

void combo_control::set_edit_text(std::u16string_view text) {
    own_text_ = true;
    SendMessageW(edit_, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(std::u16string(text).c_str()));
    if (!gone()) SendMessageW(edit_, EM_SETSEL, 0, -1);
    if (!gone()) SendMessageW(edit_, EM_SETMODIFY, 0, 0);
    own_text_ = false;
}

void combo_control::show_chosen() {
    invalidate();
    const combo_list* const own = rows();
    if (!edit_ || !own) return;
    const int row = own->chosen();
    set_edit_text(row == none ? std::u16string_view() : own->text(static_cast<std::size_t>(row)));
}

// What is typed is no row any more; an open list shows the one that begins so.
void combo_control::text_typed() {
    if (!rows()) return;
    const std::u16string typed = edit_text();
    const auto found = typed.empty()
                           ? none
                           : static_cast<int>(SendMessageW(list_, LB_FINDSTRING, static_cast<WPARAM>(-1),
                                                           reinterpret_cast<LPARAM>(typed.c_str())));
    before_ = none;
    if (rows()) rows()->look_at(open_ ? found : none);
}

void combo_control::move_to(int row) {
    combo_list* const own = rows();
    if (!own || row == none || row == own->chosen()) return;
    own->look_at(row);
    by_key_ = true;
    if (!open_) row_taken();
}

bool combo_control::press_key(std::uintptr_t key) {
    combo_list* const own = rows();
    if (!own) return false;
    switch (key) {
        case VK_F4: open_ ? close(true) : open(); return true;
        case VK_RETURN:
        case VK_ESCAPE:
            if (!open_) return false;
            close(key == VK_RETURN);
            return true;
        case VK_HOME:
        case VK_END:
            if (edit_) return false;
            [[fallthrough]];
        case VK_UP:
        case VK_DOWN:
        case VK_PRIOR:
        case VK_NEXT: move_to(own->moved_by(key, own->chosen())); return true;
        default: return false;
    }
}

void combo_control::type(char16_t letter) {
    if (letter >= u' ' && rows() && GetKeyState(VK_CONTROL) >= 0) move_to(rows()->row_of_letter(letter));
}

// The focus may go from one part to another.
void combo_control::tell_focus() {
    const bool now = lies_in(window(), GetFocus());
    if (std::exchange(told_focus_, now) == now) return;
    invalidate();
    // A row that was found by key counts, one that was only pointed at does not.
    if (!now) close(by_key_);
    if (!gone()) tell_parent(now ? CBN_SETFOCUS : CBN_KILLFOCUS);
}

void combo_control::answer_edit(std::uint16_t code) {
    if (code == EN_SETFOCUS || code == EN_KILLFOCUS) return tell_focus();
    if (own_text_) return;
    if (code == EN_UPDATE) tell_parent(CBN_EDITUPDATE);
    if (code != EN_CHANGE) return;
    text_typed();
    if (!gone()) tell_parent(CBN_EDITCHANGE);
}

std::intptr_t combo_control::set_height(std::int32_t which, std::intptr_t height) {
    if (height < 1 || height > 0xFFFF) return -1;
    if (which != -1) return SendMessageW(list_, LB_SETITEMHEIGHT, 0, height);
    field_height_ = static_cast<int>(height);
    changed();
    return 0;
}

std::optional<std::intptr_t> combo_control::answer_rows(std::uint32_t number, std::uintptr_t first,
                                                        std::intptr_t second) {
    const auto ask = [&](std::uint32_t message) { return SendMessageW(list_, message, first, second); };
    // The row that is chosen may be another one then, or none.
    const auto change = [&](std::uint32_t message) {
        const int old = chosen();
        const std::intptr_t result = ask(message);
        if (gone() || !rows()) return result;
        const int now = rows()->chosen();
        if (open_) before_ = now;
        if (now != old || number == CB_SETCURSEL || number == CB_SELECTSTRING) {
            // A row that only moved keeps its text.
            if (now == none || number == CB_SETCURSEL || number == CB_SELECTSTRING) show_chosen();
            if (!gone()) invalidate();
        }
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

// The row that has this text, else the first one that begins so. An empty text chooses none, one that is not
// there changes nothing.
std::intptr_t combo_control::choose_text(const char16_t* text) {
    const std::u16string wanted(text ? text : u"");
    std::intptr_t row = -1;
    if (!wanted.empty()) {
        const std::intptr_t first = SendMessageW(list_, LB_FINDSTRING, static_cast<WPARAM>(-1),
                                                 reinterpret_cast<LPARAM>(wanted.c_str()));
        if (first < 0) return -1;
        row = first;
        do {
            if (rows() && rows()->text(static_cast<std::size_t>(row)).size() == wanted.size()) break;
            row = SendMessageW(list_, LB_FINDSTRING, static_cast<WPARAM>(row),
                               reinterpret_cast<LPARAM>(wanted.c_str()));
        } while (row != first);
    }
    SendMessageW(window(), CB_SETCURSEL, static_cast<WPARAM>(row), 0);
    return 1;
}

std::intptr_t combo_control::answer_text(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (edit_) return SendMessageW(edit_, number, first, second);
    const int row = chosen();
    const std::u16string_view shown =
        row == none || !rows() ? std::u16string_view() : rows()->text(static_cast<std::size_t>(row));
    if (number == WM_GETTEXTLENGTH) return static_cast<std::intptr_t>(shown.size());
    if (number == WM_SETTEXT) return choose_text(reinterpret_cast<const char16_t*>(second));
    if (number != WM_GETTEXT) return 0;
    return give_text(shown, first, second);
}

void combo_control::describe(accessible& what) {
    if (what.role == accessible_role::unknown)
        what.role = edit_ ? accessible_role::combo_box : accessible_role::drop_list;
    std::u16string text(static_cast<std::size_t>(answer_text(WM_GETTEXTLENGTH, 0, 0)) + 1, 0);
    text.resize(static_cast<std::size_t>(
        answer_text(WM_GETTEXT, text.size(), reinterpret_cast<LPARAM>(text.data()))));
    what.text = text;
    what.read_only = !edit_;
    what.expandable = kind() != CBS_SIMPLE;
    what.expanded = open_;
    what.action = u"press";
}

std::intptr_t combo_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_NCCALCSIZE: return 0;  // it draws its frame itself
        case WM_NCHITTEST: return HTCLIENT;
        case WM_ERASEBKGND: return 1;
        case WM_CREATE: {
            given_height_ = area().height();
            const std::intptr_t result = control::handle(number, first, second);
            if (gone()) return result;
            list_ = make_list();
            if (!gone()) changed();
            if (edit_) set_edit_text(kept_text(window()));
            return result;
        }
        case WM_DESTROY:
            open_ = false;
            if (kind() != CBS_SIMPLE && list_) DestroyWindow(std::exchange(list_, nullptr));
            if (gone()) return 0;
            break;
        case WM_WINDOWPOSCHANGING: {
            auto& wish = *reinterpret_cast<WINDOWPOS*>(second);
            if (wish.flags & SWP_NOSIZE || fitting_ || !list_ || kind() == CBS_SIMPLE) break;
            if (wish.cy != closed_height()) given_height_ = wish.cy;
            wish.cy = closed_height();
            break;
        }
        case WM_SETFOCUS:
        case WM_KILLFOCUS: {
            if (number == WM_SETFOCUS && edit_) return SetFocus(edit_), 0;
            const std::intptr_t result = control::handle(number, first, second);
            if (!gone()) tell_focus();
            return result;
        }
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            SetFocus(edit_ ? edit_ : window());
            if (!gone()) open();
            return 0;
        case BM_CLICK: open_ ? close(false) : open(); return 0;
        case WM_MOUSEMOVE:
        case WM_MOUSELEAVE:
            if (std::exchange(hot_, number == WM_MOUSEMOVE) != hot_) invalidate();
            return 0;
        case WM_MOUSEWHEEL: return SendMessageW(GetParent(window()), number, first, second);
        case WM_KEYDOWN:
            if (press_key(first)) return 0;
            break;
        case WM_SYSKEYDOWN:
            if (first != VK_UP && first != VK_DOWN) break;
            open_ ? close(true) : open();
            return 0;
        case WM_CHAR: type(static_cast<char16_t>(first)); return 0;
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
        case WM_GETOBJECT:
            if (first && second == OBJID_CLIENT) describe(*reinterpret_cast<accessible*>(first));
            break;
        default:
            if (!list_) break;
            if (const auto result = answer_combo(number, first, second)) return *result;
    }
    return gone() ? 0 : control::handle(number, first, second);
}

void combo_control::paint(draw::painter& on) {
    using theme::state;
    const look& own = its_look();
    const draw::rectangle whole{0, 0, area().right, closed_height()};
    const bool has_focus = lies_in(window(), GetFocus());
    const state how = theme::when(!enabled(), state::disabled) | theme::when(has_focus, state::focused) |
                      theme::when(hot_, state::hot);
    const draw::colour ground = own.see_through ? draw::transparent
                                : enabled()     ? own.background
                                                : theme::ground_of_disabled_field(own.background);
    theme::paint_field(on, how, whole, ground);
    if (kind() == CBS_SIMPLE) return;
    theme::paint(on, theme::part::drop_button, how | theme::when(open_, state::pressed), button_place());
    const int row = chosen();
    if (edit_ || row == none || !rows()) return;
    const auto inside = on.clip(text_place());
    rows()->paint_row(on, static_cast<std::size_t>(row), text_place(),
                      theme::when(!enabled(), state::disabled), ODS_COMBOBOXEDIT);
}

std::unique_ptr<control> make_combo_box(HWND window) { return std::make_unique<combo_control>(window); }

namespace combo_box {

HWND edit_of(HWND window) {
    const auto* const own = control_of<combo_control>(window);
    return own ? own->edit() : nullptr;
}

HWND list_of(HWND window) {
    const auto* const own = control_of<combo_control>(window);
    return own ? own->list() : nullptr;
}

HWND owner_of(HWND list) {
    const auto* const own = control_of<combo_list>(list);
    return own ? own->owner() : nullptr;
}

std::u16string text(HWND window, int row) { return list_box::text(list_of(window), row); }

void show_pictures(HWND window, const row_pictures& its_pictures) {
    list_box::show_pictures(list_of(window), its_pictures);
    InvalidateRect(window, nullptr, true);
}

}  // namespace combo_box

}  // namespace gui
