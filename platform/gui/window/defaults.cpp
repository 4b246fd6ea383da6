// What a window does with the messages that its procedure leaves to DefWindowProcW.
#include "draw/painter.h"
#include "gui/keys.h"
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
        if (found->its_look.see_through) return std::nullopt;
        const facts its = facts_of(window);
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
    // Something must stand on a surface.
    return facts_of(window).parent ? std::nullopt : std::optional(theme::colours().face);
}

namespace {

std::intptr_t erase(HWND window) {
    const painting painter(window);
    if (const auto ground = ground_of(window)) painter->fill(painter.area(), *ground);
    return 1;
}

void command(HWND window, std::uintptr_t what) {
    switch (what & 0xFFF0) {
        case SC_CLOSE: SendMessageW(window, WM_CLOSE, 0, 0); return;
        case SC_MINIMIZE: ShowWindow(window, SW_MINIMIZE); return;
        case SC_MAXIMIZE: ShowWindow(window, SW_MAXIMIZE); return;
        case SC_RESTORE: ShowWindow(window, SW_RESTORE); return;
        default: return;
    }
}

void ask_for_help(HWND window) {
    POINT place{};
    GetCursorPos(&place);
    HELPINFO info{sizeof(HELPINFO), 1, GetDlgCtrlID(window), window, 0, place};
    SendMessageW(window, WM_HELP, 0, reinterpret_cast<LPARAM>(&info));
}

void press_key(HWND window, std::uintptr_t key) {
    if (key == VK_F1) ask_for_help(window);
    if (key == VK_F10 && GetKeyState(VK_SHIFT) < 0)
        SendMessageW(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window), -1);
    if (key == VK_F1 + 3 && GetKeyState(VK_MENU) < 0)
        PostMessageW(top_of(window), WM_SYSCOMMAND, SC_CLOSE, 0);
}

void set_redraw(HWND window, bool redraws) {
    part_of(window)->redraws = redraws;
    if (redraws) invalidate_outer(window);
}

void set_text(HWND window) {
    if (top_part* const top = top_part_of(window); top && top->shown) {
        std::u16string text(static_cast<std::size_t>(GetWindowTextLengthW(window)) + 1, 0);
        text.resize(
            static_cast<std::size_t>(GetWindowTextW(window, text.data(), static_cast<int>(text.size()))));
        if (IsWindow(window)) top->shown->title(text);
    } else if (facts_of(window).has(WS_CAPTION)) {
        invalidate_frame(window);
    }
}

void set_active_look(HWND window, bool active) {
    if (std::exchange(part_of(window)->active_caption, active) != active &&
        facts_of(window).has(WS_CAPTION) && !display_frame_of(facts_of(window)).top)
        invalidate_frame(window);
}

}  // namespace

std::intptr_t answer(HWND window, std::uint32_t message, std::uintptr_t first, std::intptr_t second) {
    if (!is_mine(window)) return 0;
    const facts found = facts_of(window);
    switch (message) {
        case WM_SETTEXT: set_text(window); return 1;
        case WM_NCCALCSIZE: {
            RECT& area = *reinterpret_cast<RECT*>(second);
            const draw::rectangle outer = as_rectangle(area);
            area = as_rect(default_inner(found, outer.area()).moved(outer.corner()));
            return 0;
        }
        case WM_WINDOWPOSCHANGED:
            answer_changed_place(window, *reinterpret_cast<const WINDOWPOS*>(second));
            return 0;
        case WM_NCHITTEST: return hit_test_frame(found, unpack(second) - outer_on_screen(window).corner());
        case WM_NCPAINT: paint_frame(window); return 0;
        case WM_ERASEBKGND: return erase(window);
        case WM_NCACTIVATE: set_active_look(window, first); return 1;
        case WM_ACTIVATE:
            if (first && !found.has(WS_MINIMIZE)) take_default_focus(window);
            return 0;
        case WM_MOUSEACTIVATE: {
            if (found.parent) return hand_to_parent(window, message, first, second);
            const bool popup =
                !display_frame_of(found).top && found.extended_style & (WS_EX_TOOLWINDOW | WS_EX_TOPMOST);
            return popup ? 3 : 1;  // take the press without, or with, becoming active
        }
        case WM_SETCURSOR: {
            if (found.parent && SendMessageW(found.parent, message, first, second)) return 1;
            if (!found.parent || reinterpret_cast<HWND>(first) == window)
                show_pointer(reinterpret_cast<HWND>(first), static_cast<std::int16_t>(second));
            return 0;
        }
        case WM_NCLBUTTONDOWN:
        case WM_NCLBUTTONDBLCLK:
            if (message == WM_NCLBUTTONDBLCLK && first == HTCAPTION && found.has(WS_MAXIMIZEBOX) &&
                !display_frame_of(found).top)
                command(window, found.has(WS_MAXIMIZE) ? SC_RESTORE : SC_MAXIMIZE);
            else
                press_frame(window, static_cast<int>(first), unpack(second));
            return 0;
        case WM_NCMOUSEMOVE:
            if (std::exchange(mine().hot_frame, static_cast<int>(first)) != static_cast<int>(first) ||
                first == HTVSCROLL || first == HTHSCROLL)
                invalidate_frame(window);
            return 0;
        case WM_NCMOUSELEAVE:
            mine().hot_frame = 0;
            invalidate_frame(window);
            return 0;
        case WM_RBUTTONUP: {
            const draw::point place = inner_on_screen(window).corner() + unpack(second);
            SendMessageW(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window), pack(place.x, place.y));
            return 0;
        }
        case WM_KEYUP:
            if (first == VK_APPS) SendMessageW(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window), -1);
            return 0;
        case WM_KEYDOWN:
        case WM_SYSKEYDOWN: press_key(window, first); return 0;
        case WM_HELP:
        case WM_CONTEXTMENU:
        case WM_MOUSEWHEEL:
        case WM_MOUSEHWHEEL: return hand_to_parent(window, message, first, second);
        case WM_SYSCOMMAND: command(window, first); return 0;
        case WM_QUERYENDSESSION: return 1;
        case WM_CANCELMODE:
            if (mine().capture && lies_in(window, mine().capture)) ReleaseCapture();
            return 0;
        case WM_SETREDRAW: set_redraw(window, first); return 0;
        default: return 0;
    }
}

}  // namespace gui
