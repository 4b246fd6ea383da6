#include "gui/frames/sheetholder.h"

#include <algorithm>
#include <functional>

#include "gui/keys.h"
#include "gui/menus/menubar.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

bool is_ending(HWND window) {
    std::scoped_lock guard(win::the_desk().lock);
    const win::window* const record = win::the_desk().find(window);
    return !record || record->ending;
}

std::u16string title_in_menu(HWND sheet) { return without_marks(win::text_of(sheet)); }

// A docked sheet stands in a page of its own.
sheet_holder* holder_of(HWND sheet) {
    const HWND parent = GetAncestor(sheet, GA_PARENT);
    for (const HWND around : {parent, GetAncestor(parent, GA_PARENT)})
        if (auto* const area = control_of<sheet_holder>(around)) return area->home();
    return nullptr;
}

void forget_sheet(HWND parent, HWND child) {
    if (auto* const area = holder_of(child); area && !is_ending(parent) && !is_ending(area->window()))
        keep_control(area->window(), [&] { area->forget(child); });
}

sheet_holder::~sheet_holder() {
    if (list_) list_->fill_with(nullptr);
}

bool sheet_holder::can_activate(HWND sheet) const {
    return sheet != active_ && (!sheet || (holder_of(sheet) == this && !facts_of(sheet).has(WS_DISABLED)));
}

// When the user goes on to another sheet, the text in the old one, or in the frame, is done. Its script runs
// while the old sheet is still the active one. False when that script leads elsewhere.
bool sheet_holder::leave_text_for(HWND sheet) {
    const HWND old = active_, focus = mine().focus;
    if (!sheet || !old || !win::is_by_user() || !shares_focus(mine().active)) return true;
    end_left_texts(old);  // a floating sheet loses the focus with its window, maybe before
    if (mine().focus != focus && lies_in(old, mine().focus)) return false;
    if (!focus || lies_in(sheet, focus) || facts_of(sheet).has(WS_MINIMIZE)) return true;
    return leave_focus_for(sheet) || is_ending(old);
}

// The order of messages lets each sheet find the state that it is told of.
void sheet_holder::activate(HWND sheet) {
    if (!can_activate(sheet)) return;
    const bool can_wait = sheet && shares_focus(mine().active) && !lies_in(sheet, mine().focus) &&
                          !is_ending(active_) && IsWindowVisible(active_);
    if (can_wait && leaves_keys(sheet)) return;  // the sheet waits: the user is typing, or in another program
    if (!leave_text_for(sheet) || gone()) return;
    if (!can_activate(sheet)) return focus_active();
    const HWND old = active_;
    const bool large = facts_of(old).has(WS_MAXIMIZE);
    active_ = sheet;
    const auto about = [&](HWND to, bool now_active) {
        if (!IsWindow(to)) return;
        SendMessageW(to, WM_NCACTIVATE, now_active, 0);
        SendMessageW(to, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(old), reinterpret_cast<LPARAM>(sheet));
    };
    about(old, false);
    if (gone() || active_ != sheet) return;
    if (sheet) {
        bring_up(sheet, old, large);
        if (gone() || active_ != sheet) return;
        about(sheet, true);
        if (gone() || active_ != sheet) return;
        // When the user comes back to the frame, the active sheet of this area gets the keys, also when it
        // floats.
        if (top_part* const frame = top_part_of(top_of(window()))) frame->last_focus = window();
        focus_active();
    }
    if (!gone()) show_in_frame();
}

void sheet_holder::focus_active() {
    if (!active_ || facts_of(active_).has(WS_MINIMIZE) || lies_in(active_, mine().focus)) return;
    if (shares_focus(mine().active)) SetFocus(active_);
}

bool sheet_holder::shares_focus(HWND active_top) const { return active_top == top_of(window()); }

void sheet_holder::frame_activates(bool active) {
    if (active_) SendMessageW(active_, WM_NCACTIVATE, active, 0);
}

void sheet_holder::forget(HWND sheet) {
    std::erase(in_order_, sheet);
    if (sheet == active_) activate(successor(sheet));
}

HWND sheet_holder::successor(HWND sheet) const {
    const std::vector<HWND> others = sheets(WS_DISABLED);
    const auto next = std::ranges::find_if(others, [&](HWND each) { return each != sheet; });
    return next == others.end() ? nullptr : *next;
}

void sheet_holder::show_in_frame() {
    const HWND frame = top_of(window());
    const bool large = active_ && facts_of(active_).has(WS_MAXIMIZE | WS_VISIBLE);
    if (large && !menu_bar_of(frame)) {
        own_bar_ = true;
        set_menu_bar(frame, std::make_shared<menu>());
    }
    if (gone()) return;
    if (const auto bar = menu_bar_object(frame)) bar->show_buttons_of(large ? active_ : nullptr);
    if (!large && std::exchange(own_bar_, false)) set_menu_bar(frame, nullptr);
    if (gone()) return;
    std::u16string title = win::text_of(frame);
    if (large && IsWindow(active_))
        if (const std::u16string inner = win::text_of(active_); !inner.empty())
            title += u" - [" + inner + u"]";
    if (top_part* const top = top_part_of(frame); top && top->shown) top->shown->title(title);
}

void sheet_holder::show_menus(std::shared_ptr<menu> bar, std::shared_ptr<menu> list) {
    if (list && list != list_) {
        if (list_) list_->fill_with(nullptr);
        list_ = std::move(list);
        list_->fill_with([window = window()](menu& in) {
            if (auto* const area = control_of<sheet_holder>(window)) area->list_sheets(in);
        });
    }
    if (!bar) return;
    own_bar_ = false;
    set_menu_bar(top_of(window()), std::move(bar));
    if (!gone()) show_in_frame();
}

// The sheets stand behind the menu's own items; the first nine have a digit.
void sheet_holder::list_sheets(menu& in) {
    const auto is_listed = [](const menu_item& item) {
        return item.command >= first_sheet_command && item.command <= last_sheet_command;
    };
    for (int place = static_cast<int>(in.items().size()) - 1; place >= 0; --place)
        if (is_listed(in.items()[static_cast<std::size_t>(place)])) in.remove(place);
    const std::vector<HWND> seen = sheets(WS_DISABLED);
    listed_.clear();
    for (HWND sheet : in_order_)
        if (std::ranges::count(seen, sheet)) listed_.push_back(sheet);
    if (listed_.empty()) return;
    std::uint16_t command = first_sheet_command;
    const bool has_others =
        std::ranges::any_of(in.items(), [](const menu_item& item) { return !item.hidden; });
    if (has_others) in.insert(-1, {.command = last_sheet_command, .separator = true});
    for (HWND sheet : listed_) {
        if (command == last_sheet_command) break;
        std::u16string text;
        if (const int number = command - first_sheet_command + 1; number < 10)
            text = {u'&', static_cast<char16_t>(u'0' + number), u' '};
        in.insert(-1,
                  {.text = text + title_in_menu(sheet), .command = command++, .checked = sheet == active_});
    }
}

void sheet_holder::choose_listed(std::size_t number) {
    const HWND sheet = number < listed_.size() ? listed_[number] : nullptr;
    if (!IsWindow(sheet)) return;
    if (facts_of(sheet).has(WS_MINIMIZE)) ShowWindow(sheet, SW_RESTORE);
    if (!gone()) activate(sheet);
}

std::intptr_t sheet_holder::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    const HWND sheet = reinterpret_cast<HWND>(first);
    const auto is_sheet = [&] { return holder_of(sheet) == home(); };
    switch (number) {
        case WM_SETFOCUS: focus_active(); return 0;
        case WM_MDIDESTROY:
            if (is_sheet()) DestroyWindow(sheet);
            return 0;
        case WM_MDIACTIVATE:
            if (is_sheet()) activate(sheet);
            return 0;
        case WM_MDINEXT: go_on(is_sheet() ? sheet : nullptr, second); return 0;
        case WM_MDIGETACTIVE: return reinterpret_cast<std::intptr_t>(active_);
        case WM_MDISETMENU: {
            const auto before = menu_bar_of(top_of(window()));
            show_menus(menu::of_number(static_cast<std::uint32_t>(first)),
                       menu::of_number(static_cast<std::uint32_t>(second)));
            return before ? before->number() : 0;
        }
        case WM_MDIREFRESHMENU: show_in_frame(); return 0;
        default: return control::handle(number, first, second);
    }
}

void set_frame_menu(HWND client, std::shared_ptr<menu> bar, std::shared_ptr<menu> sheets) {
    if (auto* const area = control_of<sheet_holder>(client))
        keep_control(client, [&] { area->show_menus(std::move(bar), std::move(sheets)); });
}

std::vector<HWND> sheets_in(HWND client) {
    const auto* const area = control_of<sheet_holder>(client);
    return area ? area->sheets() : std::vector<HWND>();
}

}  // namespace gui

namespace {

// Calls with an area, which lives on until the call has returned, even if a script destroys its window.
template <class Call>
void with(gui::sheet_holder* area, const Call& call) {
    if (area) gui::keep_control(area->window(), [&] { call(*area); });
}

}  // namespace

LRESULT DefFrameProcW(HWND frame, HWND client, std::uint32_t message, WPARAM first, LPARAM second) {
    using gui::sheet_holder;
    auto* const area = gui::control_of<sheet_holder>(client);
    if (!area) return DefWindowProcW(frame, message, first, second);
    switch (message) {
        case WM_SIZE: {
            const gui::facts found = gui::facts_of(frame);
            if (first != 1) MoveWindow(client, 0, 0, found.inner.width(), found.inner.height(), true);
            return 0;
        }
        case WM_SETFOCUS: SetFocus(client); return 0;
        case WM_NCACTIVATE: with(area, [&](sheet_holder& its) { its.frame_activates(first); }); break;
        case WM_SETTEXT: {
            const LRESULT result = DefWindowProcW(frame, message, first, second);
            with(gui::control_of<sheet_holder>(client), std::mem_fn(&sheet_holder::show_in_frame));
            return result;
        }
        case WM_SYSCOMMAND:
            if ((first & 0xFFF0) != SC_KEYMENU || second != u'-') break;
            gui::open_active_sheet_menu(client);
            return 0;
        case WM_COMMAND: {
            const std::size_t command = first & 0xFFFF;
            if (!second && command >= gui::first_sheet_command && command < gui::last_sheet_command)
                with(area, [&](sheet_holder& its) { its.choose_listed(command - gui::first_sheet_command); });
            return 0;
        }
        default: break;
    }
    return DefWindowProcW(frame, message, first, second);
}

LRESULT DefMDIChildProcW(HWND sheet, std::uint32_t message, WPARAM first, LPARAM second) {
    using gui::sheet_holder;
    constexpr std::uint32_t right_button_up_in_frame = WM_NCRBUTTONDOWN + 1;
    sheet_holder* const area = gui::holder_of(sheet);
    if (!area) return DefWindowProcW(sheet, message, first, second);
    switch (message) {
        case right_button_up_in_frame:
            if (first == HTCAPTION) gui::open_sheet_menu(sheet, gui::unpack(second));
            return 0;
        case WM_COMMAND:
            if (!second && gui::run_sheet_command(sheet, first & 0xFFFF)) return 0;
            break;
        case WM_CLOSE:
            SendMessageW(area->window(), WM_MDIDESTROY, reinterpret_cast<WPARAM>(sheet), 0);
            return 0;
        case WM_SETFOCUS:
            if (area->active() != sheet) with(area, [&](sheet_holder& its) { its.activate(sheet); });
            return 0;
        case WM_SIZE:
        case WM_SETTEXT: {
            const LRESULT result = DefWindowProcW(sheet, message, first, second);
            with(gui::holder_of(sheet), [&](sheet_holder& its) {
                if (message == WM_SETTEXT) its.retitled(sheet);
                if (its.active() != sheet) return;
                if (message == WM_SIZE && first == 1) its.leave_icon();
                if (!its.gone()) its.show_in_frame();
            });
            return result;
        }
        case WM_WINDOWPOSCHANGING: area->confine(sheet, *reinterpret_cast<WINDOWPOS*>(second)); break;
        case WM_WINDOWPOSCHANGED:
            with(area,
                 [&](sheet_holder& its) { its.placed(sheet, *reinterpret_cast<const WINDOWPOS*>(second)); });
            break;
        default: break;
    }
    return DefWindowProcW(sheet, message, first, second);
}

bool TranslateMDISysAccel(HWND client, const MSG* message) {
    auto* const area = gui::control_of<gui::sheet_holder>(client);
    const bool pressed = message->message == WM_KEYDOWN || message->message == WM_SYSKEYDOWN;
    if (!area || !area->active() || !pressed || GetKeyState(VK_CONTROL) >= 0 || GetKeyState(VK_MENU) < 0)
        return false;
    constexpr WPARAM f6 = VK_F1 + 5;
    if (message->wParam == VK_F4)
        PostMessageW(area->active(), WM_SYSCOMMAND, SC_CLOSE, 0);
    else if (message->wParam == f6 || message->wParam == VK_TAB)
        SendMessageW(client, WM_MDINEXT, 0, GetKeyState(VK_SHIFT) < 0);
    else
        return false;
    return true;
}
