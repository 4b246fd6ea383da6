#include "gui/frames/sheetarea.h"

#include <algorithm>
#include <cmath>

#include "draw/painter.h"
#include "gui/keys.h"
#include "gui/menus/menubar.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr std::uint32_t unmoved = SWP_NOMOVE | SWP_NOSIZE;
constexpr std::uint32_t usual_sheet =
    WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX | WS_VISIBLE;
constexpr int cascade_step = 26;

std::u16string title_of(HWND window) {
    std::u16string text(static_cast<std::size_t>(GetWindowTextLengthW(window)) + 1, 0);
    text.resize(static_cast<std::size_t>(GetWindowTextW(window, text.data(), static_cast<int>(text.size()))));
    return text;
}

void place(HWND window, const draw::rectangle& area) {
    SetWindowPos(window, nullptr, area.left, area.top, area.width(), area.height(),
                 SWP_NOZORDER | SWP_NOACTIVATE);
}

bool is_ending(HWND window) {
    std::scoped_lock guard(win::the_desk().lock);
    const win::window* const record = win::the_desk().find(window);
    return !record || record->ending;
}

}  // namespace

std::unique_ptr<control> make_sheet_area(HWND window) { return std::make_unique<sheet_area>(window); }

void forget_sheet(HWND parent, HWND child) {
    if (auto* const area = control_of<sheet_area>(parent); area && !is_ending(parent)) area->forget(child);
}

sheet_area::~sheet_area() {
    if (list_) list_->fill_with(nullptr);
}

std::vector<HWND> sheet_area::sheets(std::uint32_t without) const {
    std::vector<HWND> found;
    std::scoped_lock guard(win::the_desk().lock);
    const win::window* const record = win::the_desk().find(window());
    for (const win::window* each = record ? record->first_child : nullptr; each; each = each->next)
        if (each->part && !each->ending && each->style & WS_VISIBLE && !(each->style & without))
            found.push_back(each->handle);
    return found;
}

// The order of messages lets each sheet find the state that it is told of.
void sheet_area::activate(HWND sheet) {
    if (sheet && (GetAncestor(sheet, GA_PARENT) != window() || facts_of(sheet).has(WS_DISABLED))) return;
    const HWND old = active_;
    if (old == sheet) return;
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
        SetWindowPos(sheet, HWND_TOP, 0, 0, 0, 0, unmoved | SWP_NOACTIVATE);
        // A large sheet is followed by a large one.
        if (large && facts_of(sheet).has(WS_MAXIMIZEBOX)) ShowWindow(sheet, SW_MAXIMIZE);
        if (large && IsWindow(old) && !is_ending(old)) ShowWindow(old, SW_RESTORE);
        if (gone() || active_ != sheet) return;
        about(sheet, true);
        if (gone() || active_ != sheet) return;
        focus_active();
    }
    if (!gone()) show_in_frame();
}

// The frame may be in the background; then the sheet has the focus when the frame comes back.
void sheet_area::focus_active() {
    const HWND top = top_of(window());
    if (!active_ || facts_of(active_).has(WS_MINIMIZE) || lies_in(active_, mine().focus)) return;
    if (mine().active == top)
        SetFocus(active_);
    else if (top_part* const its_top = top_part_of(top))
        its_top->last_focus = active_;
}

void sheet_area::forget(HWND sheet) {
    std::erase(in_order_, sheet);
    if (sheet != active_) return;
    const std::vector<HWND> others = sheets(WS_DISABLED);
    const auto next = std::ranges::find_if(others, [&](HWND each) { return each != sheet; });
    activate(next == others.end() ? nullptr : *next);
}

// A press inside of a sheet makes it the active one.
void sheet_area::press(draw::point inside) {
    const HWND pressed = ChildWindowFromPoint(window(), {inside.x, inside.y});
    if (pressed && pressed != window()) activate(pressed);
}

// The active sheet has become an icon: another one that is open takes its place.
void sheet_area::leave_icon() {
    const std::vector<HWND> others = sheets(WS_DISABLED | WS_MINIMIZE);
    if (!others.empty()) activate(others.front());
}

void sheet_area::go_on(HWND from, bool back) {
    if (!from) from = active_;
    const std::vector<HWND> others = sheets(WS_DISABLED);
    if (others.size() < 2) return;
    if (back) return activate(others.back());
    const auto found = std::ranges::find(others, from);
    const HWND next = found == others.end() || found + 1 == others.end() ? others.front() : *(found + 1);
    activate(next);
    if (IsWindow(from)) SetWindowPos(from, HWND_BOTTOM, 0, 0, 0, 0, unmoved | SWP_NOACTIVATE);
}

void sheet_area::show_in_frame() {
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
    std::u16string title = title_of(frame);
    if (large && IsWindow(active_))
        if (const std::u16string inner = title_of(active_); !inner.empty()) title += u" - [" + inner + u"]";
    if (top_part* const top = top_part_of(frame); top && top->shown) top->shown->title(title);
}

void sheet_area::show_menus(std::shared_ptr<menu> bar, std::shared_ptr<menu> list) {
    if (list && list != list_) {
        if (list_) list_->fill_with(nullptr);
        list_ = std::move(list);
        list_->fill_with([window = window()](menu& in) {
            if (auto* const area = control_of<sheet_area>(window)) area->list_sheets(in);
        });
    }
    if (!bar) return;
    own_bar_ = false;
    set_menu_bar(top_of(window()), std::move(bar));
    if (!gone()) show_in_frame();
}

// The sheets stand behind the menu's own items; the first nine have a digit.
void sheet_area::list_sheets(menu& in) {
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
        for (const char16_t unit : title_of(sheet)) text += unit == u'&' ? u"&&" : std::u16string(1, unit);
        in.insert(-1, {.text = text, .command = command++, .checked = sheet == active_});
    }
}

void sheet_area::choose_listed(std::size_t number) {
    const HWND sheet = number < listed_.size() ? listed_[number] : nullptr;
    if (!IsWindow(sheet)) return;
    if (facts_of(sheet).has(WS_MINIMIZE)) ShowWindow(sheet, SW_RESTORE);
    if (!gone()) activate(sheet);
}

draw::rectangle sheet_area::cascaded(int number) const {
    const draw::rectangle room = room_beside_icons();
    const int steps = std::max(1, room.height() / 4 / cascade_step + 1);
    const draw::size size{room.width() * 3 / 4, room.height() * 3 / 4};
    return draw::rectangle::at({number % steps * cascade_step, number % steps * cascade_step}, size);
}

HWND sheet_area::make(const MDICREATESTRUCTW& wish) {
    MDICREATESTRUCTW complete = wish;
    const draw::rectangle usual = cascaded(made_++);
    if (wish.x == CW_USEDEFAULT || wish.y == CW_USEDEFAULT) complete.x = usual.left, complete.y = usual.top;
    if (wish.cx == CW_USEDEFAULT || wish.cy == CW_USEDEFAULT)
        complete.cx = usual.width(), complete.cy = usual.height();
    const std::uint32_t style = wish.style ? wish.style : usual_sheet;
    const bool large = style & WS_MAXIMIZE || (facts_of(active_).has(WS_MAXIMIZE) && style & WS_MAXIMIZEBOX);
    const HWND made =
        CreateWindowExW(WS_EX_MDICHILD, wish.szClass, wish.szTitle,
                        (style & ~(WS_MAXIMIZE | WS_MINIMIZE | WS_POPUP)) | WS_CHILD, complete.x, complete.y,
                        complete.cx, complete.cy, window(), nullptr, wish.hOwner, &complete);
    if (!made || gone()) return made;
    if (style & WS_MINIMIZE)
        ShowWindow(made, SW_MINIMIZE);
    else if (large && style & WS_VISIBLE)
        ShowWindow(made, SW_MAXIMIZE);
    if (!gone() && IsWindow(made) && style & WS_VISIBLE) activate(made);
    return IsWindow(made) ? made : nullptr;
}

draw::rectangle sheet_area::room_beside_icons() const {
    draw::rectangle room = area();
    for (HWND each : sheets())
        if (const facts found = facts_of(each); found.has(WS_MINIMIZE))
            room.bottom = std::min(room.bottom, std::max(room.top, found.outer.top));
    return room;
}

void sheet_area::restore_all() {
    for (HWND each : sheets(WS_MINIMIZE))
        if (facts_of(each).has(WS_MAXIMIZE)) ShowWindow(each, SW_RESTORE);
}

// In rows and columns that differ by one at the most; those that are short of a sheet come first.
void sheet_area::tile(std::uint32_t how) {
    restore_all();
    if (gone()) return;
    const std::vector<HWND> tiled = sheets(WS_MINIMIZE | (how & MDITILE_SKIPDISABLED ? WS_DISABLED : 0));
    const int count = static_cast<int>(tiled.size());
    if (!count) return;
    const draw::rectangle room = room_beside_icons();
    const bool wide = how & MDITILE_HORIZONTAL;
    const int bands = std::max(1, static_cast<int>(std::sqrt(count)));
    for (int band = 0, next = 0; band < bands; ++band) {
        const int in_band = count / bands + (band >= bands - count % bands);
        const auto part = [](int length, int number, int of) { return length * number / of; };
        for (int i = 0; i < in_band; ++i, ++next) {
            const int across = wide ? room.width() : room.height(),
                      along = wide ? room.height() : room.width();
            const int from = part(along, band, bands), to = part(along, band + 1, bands);
            const int begin = part(across, i, in_band), end = part(across, i + 1, in_band);
            const HWND sheet = tiled[static_cast<std::size_t>(next)];
            if (IsWindow(sheet))
                place(sheet,
                      wide ? draw::rectangle{begin, from, end, to} : draw::rectangle{from, begin, to, end});
        }
    }
}

void sheet_area::cascade(std::uint32_t how) {
    restore_all();
    if (gone()) return;
    std::vector<HWND> all = sheets(WS_MINIMIZE | (how & MDITILE_SKIPDISABLED ? WS_DISABLED : 0));
    std::ranges::reverse(all);  // the highest one stands in front
    for (int number = 0; HWND each : all)
        if (IsWindow(each)) place(each, cascaded(number++));
}

void sheet_area::arrange_icons() {
    for (int number = 0; HWND each : sheets())
        if (facts_of(each).has(WS_MINIMIZE)) place(each, icon_place(window(), number++));
}

void sheet_area::fit_maximised() {
    for (HWND each : sheets(WS_MINIMIZE)) {
        if (!facts_of(each).has(WS_MAXIMIZE)) continue;
        const MINMAXINFO limits = limits_of(each);
        place(each, draw::rectangle::at({limits.ptMaxPosition.x, limits.ptMaxPosition.y},
                                        {limits.ptMaxSize.x, limits.ptMaxSize.y}));
    }
}

std::intptr_t sheet_area::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    const HWND sheet = reinterpret_cast<HWND>(first);
    const bool is_sheet = GetAncestor(sheet, GA_PARENT) == window();
    switch (number) {
        case WM_ERASEBKGND: {
            const part* const its = part_of(window());
            if (its && its->has_look) break;
            const painting painter(window());
            theme::paint(*painter, theme::part::workspace, theme::state::normal, area());
            return 1;
        }
        case WM_SIZE: fit_maximised(); break;
        case WM_SETFOCUS: focus_active(); return 0;
        case WM_PARENTNOTIFY:
            if ((first & 0xFFFF) == WM_CREATE)
                in_order_.push_back(reinterpret_cast<HWND>(second));
            else
                press(unpack(second));
            return 0;
        case WM_MDICREATE:
            return second
                       ? reinterpret_cast<std::intptr_t>(make(*reinterpret_cast<MDICREATESTRUCTW*>(second)))
                       : 0;
        case WM_MDIDESTROY:
            if (is_sheet) DestroyWindow(sheet);
            return 0;
        case WM_MDIACTIVATE:
            if (is_sheet) activate(sheet);
            return 0;
        case WM_MDIRESTORE:
            if (is_sheet) ShowWindow(sheet, SW_RESTORE);
            return 0;
        case WM_MDIMAXIMIZE:
            if (is_sheet) ShowWindow(sheet, SW_MAXIMIZE);
            return 0;
        case WM_MDINEXT: go_on(is_sheet ? sheet : nullptr, second); return 0;
        case WM_MDITILE: tile(static_cast<std::uint32_t>(first)); return 1;
        case WM_MDICASCADE: cascade(static_cast<std::uint32_t>(first)); return 1;
        case WM_MDIICONARRANGE: arrange_icons(); return 0;
        case WM_MDIGETACTIVE: return reinterpret_cast<std::intptr_t>(active_);
        case WM_MDISETMENU: {
            const auto before = menu_bar_of(top_of(window()));
            show_menus(menu::of_number(static_cast<std::uint32_t>(first)),
                       menu::of_number(static_cast<std::uint32_t>(second)));
            return before ? before->number() : 0;
        }
        case WM_MDIREFRESHMENU: show_in_frame(); return 0;
        default: break;
    }
    return control::handle(number, first, second);
}

void set_frame_menu(HWND client, std::shared_ptr<menu> bar, std::shared_ptr<menu> sheets) {
    if (auto* const area = control_of<sheet_area>(client))
        area->show_menus(std::move(bar), std::move(sheets));
}

}  // namespace gui

LRESULT DefFrameProcW(HWND frame, HWND client, std::uint32_t message, WPARAM first, LPARAM second) {
    auto* const area = gui::control_of<gui::sheet_area>(client);
    if (!area) return DefWindowProcW(frame, message, first, second);
    switch (message) {
        case WM_SIZE: {
            const gui::facts found = gui::facts_of(frame);
            if (first != 1) MoveWindow(client, 0, 0, found.inner.width(), found.inner.height(), true);
            return 0;
        }
        case WM_SETFOCUS: SetFocus(client); return 0;
        case WM_NCACTIVATE:
            if (area->active()) SendMessageW(area->active(), WM_NCACTIVATE, first, 0);
            break;
        case WM_SETTEXT: {
            const LRESULT result = DefWindowProcW(frame, message, first, second);
            if (auto* const still = gui::control_of<gui::sheet_area>(client)) still->show_in_frame();
            return result;
        }
        case WM_COMMAND: {
            const std::size_t command = first & 0xFFFF;
            if (!second && command >= gui::first_sheet_command && command < gui::last_sheet_command)
                area->choose_listed(command - gui::first_sheet_command);
            return 0;
        }
        default: break;
    }
    return DefWindowProcW(frame, message, first, second);
}

LRESULT DefMDIChildProcW(HWND sheet, std::uint32_t message, WPARAM first, LPARAM second) {
    const HWND client = GetAncestor(sheet, GA_PARENT);
    const auto area = [client] { return gui::control_of<gui::sheet_area>(client); };
    switch (message) {
        case WM_CLOSE:
            if (!area()) break;
            SendMessageW(client, WM_MDIDESTROY, reinterpret_cast<WPARAM>(sheet), 0);
            return 0;
        case WM_SETFOCUS:
            if (area() && area()->active() != sheet) area()->activate(sheet);
            return 0;
        case WM_SIZE:
        case WM_SETTEXT: {
            const LRESULT result = DefWindowProcW(sheet, message, first, second);
            if (!area() || area()->active() != sheet) return result;
            if (message == WM_SIZE && first == 1) area()->leave_icon();
            if (area()) area()->show_in_frame();
            return result;
        }
        default: break;
    }
    return DefWindowProcW(sheet, message, first, second);
}

bool TranslateMDISysAccel(HWND client, const MSG* message) {
    auto* const area = gui::control_of<gui::sheet_area>(client);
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
