// What a window does with the messages that its procedure leaves to DefWindowProcW.
#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/keys.h"
#include "gui/menus/menubar.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

std::intptr_t hand_to_parent(HWND window, std::uint32_t message, std::uintptr_t first, std::intptr_t second) {
    const HWND parent = facts_of(window).parent;
    return parent ? SendMessageW(parent, message, first, second) : 0;
}

}  // namespace

std::optional<draw::colour> ground_of(HWND window) {
    const part* const found = part_of(window);
    if (found->has_look) {
        const facts its = facts_of(window);
        if (found->its_look.see_through && its.parent) return std::nullopt;
        const bool field = its.extended_style & WS_EX_CLIENTEDGE;
        return field && its.has(WS_DISABLED) ? theme::ground_of_disabled_field(found->its_look.background)
                                             : found->its_look.background;
    }
    std::uintptr_t number;
    {
        std::scoped_lock guard(win::the_desk().lock);
        const win::window* record = win::the_desk().find(window);
        if (!record) return std::nullopt;
        number = reinterpret_cast<std::uintptr_t>(record->its_class->info.hbrBackground);
    }
    if (number && number < 0x100) return theme::system_colour(static_cast<int>(number) - 1);
    // A top-level window always has a background, since nothing lies below it.
    return facts_of(window).parent ? std::nullopt : std::optional(theme::colours().face);
}

namespace {

std::intptr_t erase(HWND window) {
    const painting painter(window);
    if (const auto ground = ground_of(window)) painter->fill(painter.area(), *ground);
    return 1;
}

constexpr std::intptr_t no_such_letter = 1;  // the answer to SC_KEYMENU when nothing has the letter

// Takes the menu key, then `letter` is 0, or a letter pressed with Alt.
std::intptr_t open_menu(HWND window, char16_t letter) {
    if (const auto bar = frame_bar_of(window)) return bar->press_key(letter) ? 0 : no_such_letter;
    if (!facts_of(window).parent) return give_key_to_ribbon(window, VK_MENU, letter) ? 0 : no_such_letter;
    return SendMessageW(top_of(window), WM_SYSCOMMAND, SC_KEYMENU, letter);
}

// When no menu or control has the letter that the keyboard gives, the one in its place on a Latin layout is
// tried.
void press_letter(HWND window, char16_t letter, std::intptr_t details) {
    if (letter <= u' ' || SendMessageW(window, WM_SYSCOMMAND, SC_KEYMENU, letter) != no_such_letter) return;
    const std::uint16_t key = mine().key;
    if (letter > 0x7F && key >= 'A' && key <= 'Z' && IsWindow(window))
        SendMessageW(window, WM_SYSCHAR, static_cast<WPARAM>(key - 'A' + 'a'), details);
}

std::intptr_t command(HWND window, std::uintptr_t what, std::intptr_t letter) {
    switch (what & 0xFFF0) {
        case SC_KEYMENU: return open_menu(window, static_cast<char16_t>(letter));
        case SC_CLOSE: SendMessageW(window, WM_CLOSE, 0, 0); return 0;
        case SC_MINIMIZE: ShowWindow(window, SW_MINIMIZE); return 0;
        case SC_MAXIMIZE: ShowWindow(window, SW_MAXIMIZE); return 0;
        case SC_RESTORE: ShowWindow(window, SW_RESTORE); return 0;
        default: return 0;
    }
}

void ask_for_help(HWND window) {
    POINT place{};
    GetCursorPos(&place);
    HELPINFO info{sizeof(HELPINFO), 1, GetDlgCtrlID(window), window, 0, place};
    SendMessageW(window, WM_HELP, 0, reinterpret_cast<LPARAM>(&info));
}

void press_key(HWND window, std::uintptr_t key) {
    thread_state& state = mine();
    const bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0,
               alt = GetKeyState(VK_MENU) < 0;
    const bool is_alone = !shift && !control;  // with Shift or Ctrl, Alt may change the keyboard's layout
    state.menu_key = is_alone && (key == VK_MENU || key == VK_F10) ? static_cast<std::uint16_t>(key) : 0;
    constexpr std::uint16_t f6 = VK_F1 + 5;
    const bool is_for_ribbon = (key == VK_F1 && control) || key == f6;
    if (is_for_ribbon && give_key_to_ribbon(window, key)) return;
    if (key == VK_F1) ask_for_help(window);
    if (key == VK_F10 && shift) {
        // The focus may be in a control that has passed the key on to this window.
        const HWND asked = IsChild(window, GetFocus()) ? GetFocus() : window;
        SendMessageW(asked, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(asked), -1);
    }
    if (key == VK_F4 && alt) PostMessageW(top_of(window), WM_SYSCOMMAND, SC_CLOSE, 0);
}

void release_key(HWND window, std::uintptr_t key) {
    if (key == VK_APPS) SendMessageW(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window), -1);
    if (key == std::exchange(mine().menu_key, 0) && key) SendMessageW(window, WM_SYSCOMMAND, SC_KEYMENU, 0);
}

void move_over_frame(HWND window, int hit, draw::point on_screen) {
    thread_state& state = mine();
    const int before = std::exchange(state.hot_frame, hit);
    if (const auto bar = before == HTMENU || hit == HTMENU ? frame_bar_of(window) : nullptr)
        hit == HTMENU ? bar->point_at(on_screen - frame_bar_area(window).corner()) : bar->leave();
    const auto shows_it = [](int part) {
        return part == HTVSCROLL || part == HTHSCROLL || part == HTCLOSE || part == HTMINBUTTON ||
               part == HTMAXBUTTON;
    };
    const bool scrolls = hit == HTVSCROLL || hit == HTHSCROLL;
    if (before != hit ? shows_it(before) || shows_it(hit) : scrolls) invalidate_frame(window);
}

// Scrolls the window. One that can't scroll passes the message to its parent.
std::intptr_t turn_wheel(HWND window, std::uint32_t message, std::uintptr_t first, std::intptr_t second) {
    constexpr int lines = 3, one_step = 120;
    const bool across = message == WM_MOUSEHWHEEL;
    const scroll_bar& bar = part_of(window)->bars[across ? SB_HORZ : SB_VERT];
    if (!facts_of(window).has(across ? WS_HSCROLL : WS_VSCROLL) || !bar.enabled || !bar.range.scrolls())
        return hand_to_parent(window, message, first, second);
    const int amount = static_cast<std::int16_t>(first >> 16) * lines / one_step;
    const std::uint32_t scroll = across ? WM_HSCROLL : WM_VSCROLL;
    for (int step = std::abs(amount); step > 0; --step)
        SendMessageW(window, scroll, (amount > 0) != across ? SB_LINEUP : SB_LINEDOWN, 0);
    if (amount) SendMessageW(window, scroll, SB_ENDSCROLL, 0);
    return 0;
}

void set_redraw(HWND window, bool redraws) {
    part_of(window)->redraws = redraws;
    if (redraws) invalidate_outer(window);
}

void set_text(HWND window) {
    if (top_part* const top = top_part_of(window); top && top->shown) {
        const std::u16string text = win::text_of(window);
        if (IsWindow(window)) top->shown->title(text);
    } else if (facts_of(window).has(WS_CAPTION)) {
        invalidate_frame(window);
    }
}

void set_active_look(HWND window, bool active) {
    const facts found = facts_of(window);
    if (std::exchange(part_of(window)->active_caption, active) != active &&
        found.style & (WS_CAPTION | WS_THICKFRAME) && !display_frame_of(found).top)
        invalidate_frame(window);
}

std::intptr_t press_in_frame(const facts& window, bool twice, int hit, draw::point on_screen) {
    const bool inner_caption = hit == HTCAPTION && !display_frame_of(window).top;
    if (twice && inner_caption && window.has(WS_MAXIMIZEBOX))
        command(window.window, window.has(WS_MAXIMIZE) ? SC_RESTORE : SC_MAXIMIZE, 0);
    else
        press_frame(window.window, hit, on_screen);
    return 0;
}

std::intptr_t open_context_menu(HWND window, draw::point inside) {
    const draw::point place = inner_on_screen(window).corner() + inside;
    return SendMessageW(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window), pack(place.x, place.y));
}

std::intptr_t answer_frame(const facts& found, std::uint32_t message, std::uintptr_t first,
                           std::intptr_t second) {
    const HWND window = found.window;
    switch (message) {
        case WM_NCCALCSIZE:
            if (auto* const area = reinterpret_cast<RECT*>(second)) {
                const draw::rectangle outer = as_rectangle(*area);
                *area = as_rect(default_inner(found, outer.area()).moved(outer.corner()));
            }
            return 0;
        case WM_NCHITTEST: return hit_test_frame(found, unpack(second) - outer_on_screen(window).corner());
        case WM_NCPAINT: paint_frame(window); return 0;
        case WM_NCACTIVATE: set_active_look(window, first); return 1;
        case WM_NCLBUTTONDOWN:
        case WM_NCLBUTTONDBLCLK:
            return press_in_frame(found, message == WM_NCLBUTTONDBLCLK, static_cast<int>(first),
                                  unpack(second));
        case WM_NCMOUSEMOVE: move_over_frame(window, static_cast<int>(first), unpack(second)); return 0;
        case WM_NCMOUSELEAVE: move_over_frame(window, HTNOWHERE, {}); return 0;
        default: return 0;
    }
}

std::intptr_t answer_input(const facts& found, std::uint32_t message, std::uintptr_t first,
                           std::intptr_t second) {
    const HWND window = found.window;
    switch (message) {
        case WM_MOUSEACTIVATE:
            if (found.parent) return hand_to_parent(window, message, first, second);
            return is_popup(found) ? 3 : 1;  // take the press without, or with, becoming active
        case WM_SETCURSOR:
            if (hand_to_parent(window, message, first, second)) return 1;
            if (reinterpret_cast<HWND>(first) == window)
                show_pointer(window, static_cast<std::int16_t>(second));
            return 0;
        case WM_RBUTTONUP: return open_context_menu(window, unpack(second));
        case WM_KEYUP:
        case WM_SYSKEYUP: release_key(window, first); return 0;
        case WM_KEYDOWN:
        case WM_SYSKEYDOWN: press_key(window, first); return 0;
        case WM_SYSCHAR:
            mine().menu_key = 0;
            press_letter(window, static_cast<char16_t>(first), second);
            return 0;
        case WM_HELP:
        case WM_CONTEXTMENU: return hand_to_parent(window, message, first, second);
        case WM_MOUSEWHEEL:
        case WM_MOUSEHWHEEL: return turn_wheel(window, message, first, second);
        case WM_CANCELMODE:
            leave_takers([window](const input_taker& each) { return lies_in(window, each.owner()); });
            if (lies_in(window, mine().capture)) ReleaseCapture();
            return 0;
        default: return 0;
    }
}

}  // namespace

std::intptr_t answer(HWND window, std::uint32_t message, std::uintptr_t first, std::intptr_t second) {
    const facts found = is_mine(window) ? facts_of(window) : facts{};
    if (!found) return 0;
    switch (message) {
        case WM_SETTEXT: set_text(window); return 1;
        case WM_WINDOWPOSCHANGED:
            if (second) answer_changed_place(window, *reinterpret_cast<const WINDOWPOS*>(second));
            return 0;
        case WM_ERASEBKGND: return erase(window);
        case WM_THEMECHANGED: invalidate_outer(window); return 0;
        case WM_ACTIVATE:
            if (first && !found.has(WS_MINIMIZE)) take_default_focus(window);
            return 0;
        case WM_SYSCOMMAND: return command(window, first, second);
        case WM_SETREDRAW: set_redraw(window, first); return 0;
        case WM_QUERYENDSESSION: return 1;
        case WM_GETOBJECT:
            if (accessible* const what = asked_by(first)) describe(window, *what, second);
            return 0;
        case BM_CLICK:  // on a part that a screen reader has found
            if (const auto bar = menu_bar_object(window)) bar->press_part(first);
            return 0;
        default:
            if ((message >= WM_NCCALCSIZE && message <= WM_NCMBUTTONDOWN) || message == WM_NCMOUSELEAVE)
                return answer_frame(found, message, first, second);
            return answer_input(found, message, first, second);
    }
}

}  // namespace gui
