// The windows of toolbars: one for each side of a main window, and one for each floating toolbar. Clicks
// there become commands of menu items.
#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/controls/common.h"
#include "gui/gui.h"
#include "gui/pointers.h"
#include "gui/tips.h"
#include "gui/windowclass.h"
#include "objmgr/sessionwindows.h"
#include "shownmenu.h"
#include "toolbarset.h"

using namespace toolbars;
using gui::place_in;

namespace {

struct spot {
    ToolBarGroup* group = nullptr;
    fn_toolitem* item = nullptr;
};

spot at(ToolBarSet& set, HWND bar, draw::point place) {
    for (ToolBarGroup* group : set.shown_in(bar)) {
        if (!group->place.contains(place)) continue;
        const auto item = std::ranges::find_if(group->items, [&](const fn_toolitem& each) {
            return each.stands_in_bar() && each.place.contains(place);
        });
        return {group, item == group->items.end() ? nullptr : &*item};
    }
    return {};
}

// Returns the command that a button stands for now.
std::uint16_t meant_by(const fn_toolitem& item) { return item.child ? item.child : item.command; }

bool is_enabled(ToolBarGroup& group, const fn_toolitem& item) {
    return item.can_be_pressed() && group.shown_by(item).enabled;
}

void show_help(const ToolBarSet& set, std::uint16_t command) {
    const HWND owner = set.notified;
    const rtmen* const item = set.menu_item(command);
    if (item)
        SendMessageW(owner, WM_MENUSELECT, (MF_HILITE | MF_MOUSESELECT) << 16 | command, item->in->number());
    else
        SendMessageW(owner, WM_MENUSELECT,
                     command && !set.session ? MF_MOUSESELECT << 16 | command : nothing_selected, 0);
}

// Called when the pointer moves. When it comes to another button, scripts may first update the item's state.
void point_at(HWND bar, draw::point place) {
    ToolBarSet* set = set_of_bar(bar);
    const spot found = at(*set, bar, place);
    const std::uint16_t command = found.item ? found.item->command : 0;
    if (std::exchange(set->hot, command) == command) return;
    InvalidateRect(bar, nullptr, true);
    const bool shows_tip = found.item && set->tips && !set->pressed;
    gui::offer_tip(bar, shows_tip ? found.item->place : draw::rectangle{},
                   shows_tip ? std::u16string_view(found.item->tip) : std::u16string_view());
    if (set->pressed) return;
    const std::uint16_t meant = found.item ? meant_by(*found.item) : 0;
    if (meant) menus::bring_up_to_date(set->notified, meant);
    set = set_of_bar(bar);
    if (set && set->hot == command) show_help(*set, meant);
}

void press(HWND bar, draw::point place) {
    point_at(bar, place);
    ToolBarSet* set = set_of_bar(bar);
    spot found = set ? at(*set, bar, place) : spot{};
    if (!found.group) return;
    if (found.group->more.contains(place)) return drop_hidden(bar, found.group->id);
    if (!found.item) return begin_drag(*set, found.group->id, bar, place);
    const std::uint16_t command = found.item->command;
    menus::bring_up_to_date(set->notified, meant_by(*found.item));
    set = set_of_bar(bar);
    found = set ? at(*set, bar, place) : spot{};
    if (!found.item || found.item->command != command) return;
    // A button at the left or right side has no room for its arrow, so the whole button drops down the menu.
    const draw::rectangle arrow = arrow_of(*found.item, set->metrics, is_mirrored(*set));
    if (found.item->drops && found.item->enabled && (arrow.empty() || arrow.contains(place)))
        return set->session ? drop_down(*set, bar, command)
                            : ask_host_to_drop(*set, bar, *found.group, *found.item);
    if (!is_enabled(*found.group, *found.item)) {
        MessageBeep(0);
        return;
    }
    set->pressed = command;
    SetCapture(bar);
    if (set_of_bar(bar) == set) InvalidateRect(bar, nullptr, true);
}

void release(HWND bar, draw::point place) {
    ToolBarSet& set = *set_of_bar(bar);
    const std::uint16_t command = std::exchange(set.pressed, 0);
    if (!command) return;
    const HWND owner = set.notified;
    ReleaseCapture();
    if (set_of_bar(bar) != &set) return;
    InvalidateRect(bar, nullptr, true);
    const spot found = at(set, bar, place);
    if (!found.item || found.item->command != command) return show_help(set, 0);
    const std::uint16_t meant = meant_by(*found.item);
    if (!set.session) return use_button(set, bar, found.group->id, command);
    const rtmen* const item = set.menu_item(meant);
    // An item that opens a menu only runs its script.
    if (item && item->below)
        SendMessageW(owner, WM_INITMENUPOPUP, item->below->number(), item->in->position_of(item->place));
    else
        PostMessageW(owner, WM_COMMAND, meant, 0);
}

void leave(HWND bar) {
    ToolBarSet& set = *set_of_bar(bar);
    if (!std::exchange(set.hot, 0)) return;
    InvalidateRect(bar, nullptr, true);
    show_help(set, 0);
}

// Returns the buttons, which screen readers see as parts of the toolbar.
std::vector<std::pair<ToolBarGroup*, const fn_toolitem*>> parts_of(ToolBarSet& set, HWND bar) {
    std::vector<std::pair<ToolBarGroup*, const fn_toolitem*>> buttons;
    for (ToolBarGroup* group : set.shown_in(bar))
        for (const fn_toolitem& each : group->items)
            if (each.stands_in_bar() && !each.place.empty()) buttons.emplace_back(group, &each);
    return buttons;
}

void press_part(ToolBarSet& set, HWND bar, WPARAM part) {
    const auto buttons = parts_of(set, bar);
    if (!part || part > buttons.size()) return;
    const draw::rectangle& area = buttons[part - 1].second->place;
    const draw::point middle{(area.left + area.right) / 2, (area.top + area.bottom) / 2};
    press(bar, middle);
    if (set_of_bar(bar)) release(bar, middle);
}

void describe(ToolBarSet& set, HWND bar, gui::accessible& what, LPARAM part) {
    const auto buttons = parts_of(set, bar);
    if (part == OBJID_CLIENT) {
        what.role = gui::accessible_role::tool_bar;
        what.parts = static_cast<int>(buttons.size());
    } else if (part > 0 && part <= static_cast<LPARAM>(buttons.size())) {
        const auto [group, item] = buttons[static_cast<std::size_t>(part - 1)];
        const fn_toolitem& shown = group->shown_by(*item);
        what.role = gui::accessible_role::button;
        what.name = name_of(set, shown);
        what.description = shown.tip;
        what.place = draw::rectangle::at(gui::to_screen(bar, item->place.corner()), item->place.area());
        what.enabled = is_enabled(*group, *item);
        what.checked = what.checkable = shown.checked;
        what.expandable = item->drops;
        what.action = u"press";
    }
}

// The windows of all toolbars of hosts, and whether the user may use them.
struct bars_of_hosts {
    std::mutex lock;
    std::vector<HWND> windows;
    std::atomic<bool> are_enabled = true;
};
bars_of_hosts& host_bars() {
    static auto& all = *new bars_of_hosts;
    return all;
}

LRESULT handle(HWND bar, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_NCDESTROY) {
        std::scoped_lock lock(host_bars().lock);
        std::erase(host_bars().windows, bar);
    }
    ToolBarSet* const set = set_of_bar(bar);
    if (!set) return DefWindowProcW(bar, message, wparam, lparam);
    if (drags(*set, bar) && take_drag(*set, bar, message, place_in(lparam))) return 0;
    switch (message) {
        case WM_ERASEBKGND: return 1;
        case WM_GETOBJECT:
            if (gui::accessible* const what = gui::asked_by(wparam)) describe(*set, bar, *what, lparam);
            break;
        case BM_CLICK: press_part(*set, bar, wparam); return 0;
        case WM_PAINT: {
            const gui::painting on(bar);
            paint_bars(*set, bar, *on);
            return 0;
        }
        case WM_MOUSEMOVE: point_at(bar, place_in(lparam)); return 0;
        case WM_MOUSELEAVE: leave(bar); return 0;
        case WM_LBUTTONDOWN: press(bar, place_in(lparam)); return 0;
        case WM_LBUTTONDBLCLK:
            if (const spot found = at(*set, bar, place_in(lparam)); found.item)
                press(bar, place_in(lparam));
            else if (found.group && set->can_be_customized && !set->area)
                tell_window(*set, bar_code::double_click, found.group->id, bar);
            return 0;
        case WM_LBUTTONUP: release(bar, place_in(lparam)); return 0;
        case WM_CAPTURECHANGED:
            if (!std::exchange(set->pressed, 0)) break;
            InvalidateRect(bar, nullptr, true);
            break;
        case WM_CONTEXTMENU: open_context_menu(*set, bar, place_in(lparam)); return 0;
        case WM_MENUSELECT:
            if (!set->session) {
                const bar_help help = help_for(static_cast<std::uint16_t>(wparam));
                tell_window(*set, bar_code::help, static_cast<std::uint16_t>(help), bar);
                return 0;
            }
            // Passes on items that a button has dropped down, but not those of the context menu.
            if (const auto command = static_cast<std::uint16_t>(wparam); !command || set->menu_item(command))
                return SendMessageW(set->notified, message, wparam, lparam);
            break;
        case WM_COMMAND:
            if (lparam) return SendMessageW(set->notified, message, wparam, lparam);  // from a control
            run_context_command(*set, bar, static_cast<std::uint16_t>(wparam));
            return 0;
        case WM_NOTIFY: return SendMessageW(set->notified, message, wparam, lparam);
        default: break;
    }
    return DefWindowProcW(bar, message, wparam, lparam);
}

// The right and the left edge can be dragged; the height follows from the width.
LRESULT hit_test(HWND bar, LPARAM on_screen) {
    constexpr int edge = 4;
    constexpr LRESULT at_left = 10, at_right = 11;
    const LRESULT found = DefWindowProcW(bar, WM_NCHITTEST, 0, on_screen);
    RECT area{};
    GetWindowRect(bar, &area);
    const int x = place_in(on_screen).x;
    if (found == HTNOWHERE || found == HTCLOSE || (x >= area.left + edge && x < area.right - edge))
        return found;
    return x < area.left + edge ? at_left : at_right;
}

void stretch(ToolBarSet& set, ToolBarGroup& group, HWND bar, WPARAM edge, RECT& wanted) {
    constexpr WPARAM left_edge = 1;
    RECT outer{}, inner{};
    GetWindowRect(bar, &outer);
    GetClientRect(bar, &inner);
    const int frame = outer.right - outer.left - inner.right;
    const draw::size size = lay_out_floating(
        group, set.metrics, std::max(1, wanted.right - wanted.left - frame), is_mirrored(set));
    const draw::point corner{edge == left_edge ? wanted.right - size.width - frame : wanted.left, wanted.top};
    group.bar->floating = draw::rectangle::at(gui::from_screen(set.frame, corner), size);
    arrange(set);
    GetWindowRect(bar, &wanted);
}

}  // namespace

OV_EXPORT LRESULT FN_ToolBarFixedWnd(HWND bar, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    return handle(bar, message, wparam, lparam);
}

OV_EXPORT LRESULT FN_ToolBarFloatWnd(HWND bar, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    ToolBarSet* const set = set_of_bar(bar);
    const std::vector<ToolBarGroup*> groups = set ? set->shown_in(bar) : std::vector<ToolBarGroup*>();
    if (!groups.empty()) {
        const std::uint16_t id = groups.front()->id;
        if (message == WM_SYSCOMMAND && (wparam & 0xFFF0) == SC_CLOSE) {
            show_bar(*set, id, false);
            return 0;
        }
        if (message == WM_NCLBUTTONDOWN && wparam == HTCAPTION) {
            begin_drag(*set, id, bar, gui::from_screen(bar, place_in(lparam)));
            return 0;
        }
        if (message == WM_NCHITTEST && user_may_arrange(set->session)) return hit_test(bar, lparam);
        if (message == WM_SIZING) {
            stretch(*set, *groups.front(), bar, wparam, *reinterpret_cast<RECT*>(lparam));
            return 1;
        }
        if (message == WM_EXITSIZEMOVE) tell_moved(*set, id);
    }
    return handle(bar, message, wparam, lparam);
}

HWND toolbars::make_bar_window(ToolBarSet& set, bool floats, std::u16string_view title) {
    static const bool are_known = gui::register_kind(u"FNFIXEDBAR190", FN_ToolBarFixedWnd) &&
                                  gui::register_kind(u"FNFLOATBAR190", FN_ToolBarFloatWnd);
    if (!are_known) return nullptr;
    const std::uint32_t style = WS_CHILD | WS_CLIPSIBLINGS | (floats ? WS_CAPTION | WS_SYSMENU : WS_VISIBLE);
    const bool is_of_host = !set.window;
    const kept_set alive(set);
    const HWND made = CreateWindowExW(
        floats ? WS_EX_TOOLWINDOW : 0, floats ? u"FNFLOATBAR190" : u"FNFIXEDBAR190",
        std::u16string(title).c_str(), style, 0, 0, 1, 1, set.frame, nullptr, nullptr, nullptr);
    if (is_of_host && alive && made) {
        SetWindowLongPtrW(made, GWLP_USERDATA, reinterpret_cast<std::intptr_t>(&set));
        std::scoped_lock lock(host_bars().lock);
        host_bars().windows.push_back(made);
    }
    return made;
}

void OV_EnableIDE(std::uint32_t on) {
    std::vector<HWND> windows;
    {
        std::scoped_lock lock(host_bars().lock);
        host_bars().are_enabled = on != 0;
        windows = host_bars().windows;
    }
    for (HWND each : windows) EnableWindow(each, on != 0);
}

std::uint32_t OV_IsEnableIDE() { return host_bars().are_enabled; }
