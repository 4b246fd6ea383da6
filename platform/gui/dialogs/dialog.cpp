/*
 * Builds a dialog from controls, shows it and keeps the calling code waiting for the answer. The
 * constructor makes a hidden window, then the derived class adds controls; `adopt` puts
 * `part_procedure` before their own procedures, so that Tab, Enter, Escape and marked letters
 * reach the dialog first. `open` lays the controls out, makes the window modal and shows it, and
 * only from then on do messages reach the virtual methods. `run` handles messages until the window
 * is gone, which `end` brings about, and returns the stored answer.
 */
#include "gui/dialogs/dialog.h"

#include <algorithm>

#include "draw/painter.h"
#include "gui/controls/button/button.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/edit/edit.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "gui/theme/theme.h"
#include "gui/window/parts.h"
#include "gui/words.h"
#include "shr/country.h"

namespace gui {

namespace {

constexpr std::uint32_t later_message = WM_USER + 1;

bool can_take_keys(HWND control) {
    return style_of(control).style & WS_TABSTOP && IsWindowVisible(control) && IsWindowEnabled(control);
}

// Returns a place in the middle of the owner, or of the first monitor, and always within one monitor.
draw::rectangle place_over(HWND owner, draw::size outer) {
    draw::rectangle room = room_on_screen({});
    draw::point middle{(room.left + room.right) / 2, (room.top + room.bottom) / 2};
    // A hidden or minimized owner has no useful place, so the first monitor stays.
    if (RECT over; owner && IsWindowVisible(owner) && !IsIconic(owner) && GetWindowRect(owner, &over)) {
        middle = {(over.left + over.right) / 2, (over.top + over.bottom) / 2};
        room = room_on_screen(middle);
    }
    // Must come before the clamping, whose upper bound would be below the lower one for a dialog
    // larger than the monitor.
    outer = {std::min(outer.width, room.width()), std::min(outer.height, room.height())};
    return draw::rectangle::at(
        {std::clamp(middle.x - outer.width / 2, room.left, room.right - outer.width),
         std::clamp(middle.y - outer.height / 2, room.top, room.bottom - outer.height)},
        outer);
}

}  // namespace

bool dialog::know_class() {
    // Registers the class at the first call; later ones get the same result, even a failure.
    static const bool known = [] {
        WNDCLASSW description{};
        description.style = CS_GLOBALCLASS;
        description.lpfnWndProc = procedure;
        description.lpszClassName = u"dialog";
        description.hbrBackground = reinterpret_cast<void*>(std::intptr_t{COLOR_BTNFACE + 1});
        return RegisterClassW(&description) != 0;
    }();
    return known;
}

dialog::dialog(HWND owner, std::u16string_view title, draw::size inner, bool resizable)
    : owner_(owner ? GetAncestor(owner, GA_ROOT) : nullptr) {
    // No window is made then, so `open` fails and `run` returns 0.
    if (!know_class() || !has_screen()) return;
    const std::uint32_t style = WS_POPUP | WS_CAPTION | WS_SYSMENU | (resizable ? WS_THICKFRAME : 0);
    RECT outer{0, 0, inner.width, inner.height};
    // Turns the inner size into the outer one; the styles must be those of the creation below.
    AdjustWindowRectEx(&outer, style, false, WS_EX_DLGMODALFRAME);
    const draw::rectangle place = place_over(owner_, {outer.right - outer.left, outer.bottom - outer.top});
    least_ = place.area();
    window_ =
        CreateWindowExW(WS_EX_DLGMODALFRAME, u"dialog", std::u16string(title).c_str(), style, place.left,
                        place.top, place.width(), place.height(), owner_, nullptr, nullptr, nullptr);
    // Messages during the creation find no dialog yet. The window now holds this address, so the
    // object must stay where it is.
    SetWindowLongPtrW(window_, GWLP_USERDATA, reinterpret_cast<std::intptr_t>(this));
}

dialog::~dialog() {
    if (IsWindow(window_)) DestroyWindow(window_);
}

bool dialog::open() {
    if (!IsWindow(window_)) return false;
    // From here on `procedure` calls the virtual methods; earlier the derived object might not be
    // complete.
    is_open_ = true;
    // Changes of size were not answered until now, so the first layout is asked for here.
    arrange(area().area());
    set_modal(window_, true);
    // While the user is in another program, a control of the dialog gets the focus later.
    const top_part* const top = top_part_of(window_);
    // Keeps a focus that the derived constructor has set.
    const bool has_focus = GetAncestor(GetFocus(), GA_ROOT) == window_ || (top && top->last_focus);
    if (!has_focus) move_focus(nullptr, false);
    ShowWindow(window_, SW_SHOW);
    return true;
}

int dialog::run() {
    if (!open()) return 0;
    run_messages_until([](void* own) { return !IsWindow(static_cast<dialog*>(own)->window_); }, this);
    if (IsWindow(window_)) DestroyWindow(window_);
    return answer_;
}

void dialog::end(int answer) {
    // Stored first, as `run` stops waiting when the window is gone. The object itself lives on.
    answer_ = answer;
    DestroyWindow(window_);
}

draw::rectangle dialog::area() const {
    RECT inner{};
    GetClientRect(window_, &inner);
    return {0, 0, inner.right, inner.bottom};
}

HWND dialog::make_control(HWND parent, const char16_t* kind, std::uint32_t style, std::u16string_view text,
                          int id, std::uint32_t extended_style) {
    // The size only serves until `arrange`. A child window takes its id in the place of the menu.
    const HWND made = CreateWindowExW(extended_style, kind, std::u16string(text).c_str(),
                                      WS_CHILD | WS_VISIBLE | style, 0, 0, 10, row_height, parent,
                                      reinterpret_cast<void*>(std::intptr_t{id}), nullptr, nullptr);
    if (!made) return nullptr;
    const theme::palette& colours = theme::colours();
    look own{theme::usual_font(), colours.text, colours.window};
    if (std::u16string_view(kind) == u"button") {
        own.see_through = true;
        own.background = colours.face;
    }
    set_look(made, own);
    return made;
}

HWND dialog::make_label(HWND parent, std::u16string_view text) {
    // A label is a button that lacks WS_TABSTOP: Tab passes over it, but `press_letter` finds it.
    const HWND made = make_control(parent, u"button", BS_OWNERDRAW, text, 0);
    button::draw_as(made, button::label{});
    return made;
}

HWND dialog::make_panel(HWND parent, draw::size area) {
    if (!know_class()) return nullptr;
    // The panel starts hidden and without a dialog object.
    return CreateWindowExW(0, u"dialog", u"", WS_CHILD, 0, 0, area.width, area.height, parent, nullptr,
                           nullptr, nullptr);
}

void dialog::adopt(HWND control) {
    const auto usual =
        SetWindowLongPtrW(control, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(part_procedure));
    // The order of adoption is the order of Tab, and the letter of a label leads to the next part
    // that takes keys. So a label has to be adopted right before its control.
    parts_.push_back({control, reinterpret_cast<WNDPROC>(usual)});
}

void dialog::adopt_controls(HWND within) {
    // Takes only direct children, in their order as siblings.
    for (HWND each = GetWindow(within, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT)) adopt(each);
}

HWND dialog::add(const char16_t* kind, std::uint32_t style, std::u16string_view text, int id,
                 std::uint32_t extended_style) {
    const HWND made = make_control(window_, kind, style, text, id, extended_style);
    if (made) adopt(made);
    return made;
}

HWND dialog::add_label(std::u16string_view text) {
    const HWND made = make_label(window_, word(text));
    if (made) adopt(made);
    return made;
}

HWND dialog::add_note() {
    const HWND made = add_label(u"");
    look own = look_of(made);
    own.text = theme::colours().close;
    set_look(made, own);
    return made;
}

HWND dialog::add_drop_down(int id) {
    return add(u"combobox", CBS_DROPDOWNLIST | WS_VSCROLL | WS_TABSTOP, u"", id);
}

HWND dialog::add_edit(int id, std::uint32_t style) {
    return add(u"edit", ES_AUTOHSCROLL | WS_TABSTOP | style, u"", id, WS_EX_CLIENTEDGE);
}

HWND dialog::add_button(std::u16string_view text, int id, bool is_default) {
    const HWND made = add(u"button", WS_TABSTOP | (is_default ? BS_DEFPUSHBUTTON : 0), word(text), id);
    if (is_default) default_ = made;
    return made;
}

void dialog::place(HWND control, const draw::rectangle& where) {
    MoveWindow(control, where.left, where.top, where.width(), where.height(), true);
}

void dialog::place_line(HWND label, int labels, HWND field, const draw::rectangle& line) {
    place(label, {line.left, line.top + 5, line.left + labels, line.top + row_height});
    place(field, {line.left + labels, line.top, line.right, line.bottom});
}

void dialog::place_buttons(std::initializer_list<HWND> from_right) const {
    const draw::rectangle room = area().shrunk(margin);
    int right = room.right;
    for (const HWND each : from_right) {
        // Tests the style, because IsWindowVisible is false for the controls while the dialog
        // itself is still hidden, as at the first `arrange`. A hidden button leaves no gap.
        if (!(style_of(each).style & WS_VISIBLE)) continue;
        const int width = std::max(least_button, theme::usual_font()->width(text_of(each)) + 28);
        place(each, {right - width, room.bottom - button_height, right, room.bottom});
        right -= width + gap;
    }
}

void dialog::fill(HWND drop_down, std::span<const std::u16string> texts, std::size_t chosen) {
    SendMessageW(drop_down, CB_RESETCONTENT, 0, 0);
    for (const std::u16string& each : texts)
        SendMessageW(drop_down, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(each.c_str()));
    SendMessageW(drop_down, CB_SETCURSEL, chosen, 0);
}

int dialog::chosen_in(HWND drop_down) {
    return static_cast<int>(SendMessageW(drop_down, CB_GETCURSEL, 0, 0));
}

void dialog::later(HWND window, int what) {
    // Posted, not sent, so `go_on` runs after the current message is finished.
    PostMessageW(window, later_message, static_cast<WPARAM>(what), 0);
}

dialog* dialog::of(HWND window) {
    return reinterpret_cast<dialog*>(GetWindowLongPtrW(window, GWLP_USERDATA));
}

// The result points into `parts_` and is valid only until the next adoption.
const dialog::part* dialog::part_of(HWND window) const {
    const auto found = std::ranges::find(parts_, window, &part::window);
    return found == parts_.end() ? nullptr : &*found;
}

LRESULT dialog::procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    dialog* const own = of(window);
    return own && own->is_open_ ? own->answer(message, first, second)
                                : DefWindowProcW(window, message, first, second);
}

LRESULT dialog::answer(std::uint32_t message, WPARAM first, LPARAM second) {
    switch (message) {
        case WM_SIZE: arrange(area().area()); return 0;
        case WM_GETMINMAXINFO:
            reinterpret_cast<MINMAXINFO*>(second)->ptMinTrackSize = {least_.width, least_.height};
            return 0;
        case WM_COMMAND:
            // The lower half is the id of the control, the upper half its code.
            told(static_cast<int>(first & 0xFFFF), static_cast<std::int16_t>(first >> 16));
            return 0;
        case WM_HSCROLL:
        case WM_VSCROLL:
            // `second` is the control that scrolls; it is null for a scroll bar of the window
            // itself.
            if (second) told(GetDlgCtrlID(reinterpret_cast<HWND>(second)), static_cast<std::int16_t>(first));
            return 0;
        case WM_NOTIFY: return notified(*reinterpret_cast<const NMHDR*>(second));
        case WM_CLOSE: told(IDCANCEL, 0); return 0;
        case WM_PAINT: {
            const painting on(window_);
            paint(*on);
            return 0;
        }
        case WM_KEYDOWN:  // comes here only while no usable control has the focus
            if (steer(GetFocus(), first)) return 0;
            break;
        case WM_SYSCHAR:
            if (press_letter(static_cast<char16_t>(first))) return 0;
            break;
        case later_message: go_on(static_cast<int>(first)); return 0;
        default: break;
    }
    return DefWindowProcW(window_, message, first, second);
}

LRESULT dialog::part_procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    dialog* const own = of(GetAncestor(window, GA_ROOT));
    const part* const found = own ? own->part_of(window) : nullptr;
    if (!found) return DefWindowProcW(window, message, first, second);
    // Copied, because the handlers below may adopt controls and so move `parts_`.
    const WNDPROC usual = found->usual;
    if (own->is_open_) {
        // Keys of the derived dialog go first. They may destroy the control even when `press_key`
        // returns false, so that is tested before `steer` uses it.
        if (message == WM_KEYDOWN &&
            (own->press_key(window, first) || !IsWindow(window) || own->steer(window, first)))
            return 0;
        if (message == WM_SYSKEYDOWN && own->press_alt_key(first)) return 0;
        if ((message == WM_SYSCHAR || (message == WM_CHAR && !own->needs_alt())) &&
            own->press_letter(static_cast<char16_t>(first)))
            return 0;
        // The dialog handles these keys at WM_KEYDOWN; the letters that follow are kept from the
        // control.
        if (message == WM_CHAR && (first == VK_RETURN || first == VK_TAB || first == VK_ESCAPE)) return 0;
    }
    return CallWindowProcW(usual, window, message, first, second);
}

bool dialog::steer(HWND from, std::uintptr_t key) {
    if (GetKeyState(VK_CONTROL) < 0 || GetKeyState(VK_MENU) < 0) return false;
    // An open list keeps its keys, so that Escape closes the list and not the dialog.
    if (from && SendMessageW(from, CB_GETDROPPEDSTATE, 0, 0)) return false;
    switch (key) {
        case VK_TAB: move_focus(from, GetKeyState(VK_SHIFT) < 0); return true;
        case VK_ESCAPE: told(IDCANCEL, 0); return true;
        case VK_RETURN: {
            // Enter presses the push button that has the focus, else the default one. If that is
            // disabled nothing happens, but the key is used up.
            const HWND pressed = from && button::is_push_button(from) ? from : default_;
            if (pressed && IsWindowEnabled(pressed)) told(GetDlgCtrlID(pressed), 0);
            return true;
        }
        default: return false;
    }
}

void dialog::move_focus(HWND from, bool back) {
    const auto count = static_cast<std::ptrdiff_t>(parts_.size());
    const part* const found = part_of(from);
    // Starts outside the row when `from` is no part, so that the first step lands on the first
    // part, or on the last when going back: with 5 parts, -1 + 1 is 0 and (5 + 4) % 5 is 4.
    std::ptrdiff_t at = found ? found - parts_.data() : back ? count : -1;
    for (std::ptrdiff_t step = 0; step < count; ++step) {
        // Adding `count - 1` goes one back without a negative number. The last step comes round to
        // `from` itself, so the loop ends even if no part takes keys.
        at = (at + (back ? count - 1 : 1)) % count;
        const HWND next = parts_[static_cast<std::size_t>(at)].window;
        if (!can_take_keys(next)) continue;
        SetFocus(next);
        // Selects the whole text of an edit, so that typing replaces it. Setting the focus may
        // have destroyed the control.
        if (IsWindow(next)) SendMessageW(next, EM_SETSEL, 0, -1);
        return;
    }
}

bool dialog::press_letter(char16_t letter) {
    letter = shr::folded_letter(letter);
    // Control characters and spaces are left to the controls.
    if (letter <= u' ') return false;
    for (std::size_t at = 0; at < parts_.size(); ++at) {
        const HWND each = parts_[at].window;
        if (!button::is_button(each) || !IsWindowVisible(each) || !IsWindowEnabled(each)) continue;
        if (marked_letter(text_of(each)) != letter) continue;
        // A label passes the focus on to the next part that takes keys, while a button with a tab
        // stop is clicked. If two parts have the same letter, the one adopted first wins.
        if (!(style_of(each).style & WS_TABSTOP)) {
            move_focus(each, false);
        } else {
            SetFocus(each);
            if (IsWindow(each)) SendMessageW(each, BM_CLICK, 0, 0);
        }
        return true;
    }
    return false;
}

}  // namespace gui
