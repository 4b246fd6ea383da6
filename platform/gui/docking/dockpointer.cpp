// The pointer over titles, tabs and splitters. What is dragged by its title or tab goes where an outline
// shows it: among other tabs, beside a group, along a side of all, or into a window of its own.
#include <algorithm>

#include "gui/docking/dockarea.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "gui/tips.h"
#include "gui/window/parts.h"
#include "gui/words.h"

namespace gui {

using docking::node;
using docking::place;
using docking::side;

namespace {

constexpr std::uint16_t floats_or_docks = 0xF010;
constexpr int far_enough = 5, along_sides = 14, beside_title = 4, beside_group = 70;

// The side that the point is near to, if any.
std::optional<side> side_near(const draw::rectangle& area, draw::point at, int near) {
    const int across = std::min(near, area.width() / 3), down = std::min(near, area.height() / 3);
    if (at.x < area.left + across) return side::left;
    if (at.x >= area.right - across) return side::right;
    if (at.y < area.top + down) return side::top;
    if (at.y >= area.bottom - down) return side::bottom;
    return std::nullopt;
}

draw::rectangle part_at(const draw::rectangle& area, side where, draw::size size) {
    draw::rectangle part = area;
    const int width = std::min(size.width, area.width() / 2),
              height = std::min(size.height, area.height() / 2);
    switch (where) {
        case side::left: part.right = part.left + width; break;
        case side::right: part.left = part.right - width; break;
        case side::top: part.bottom = part.top + height; break;
        case side::bottom: part.top = part.bottom - height; break;
    }
    return part;
}

}  // namespace

struct dock_area::drag {
    std::vector<HWND> pages;  // none: a splitter is dragged
    HWND shown = nullptr;     // the page that shows
    draw::point from;         // on the screen
    draw::rectangle window;   // as it was, of a floating group that is dragged with its window
    draw::size size;
    bool moves = false, are_documents = false;
    const node* branch = nullptr;
    unsigned arranged = 0;  // the area's count at the last move; when it differs, the splitter is let go
    std::unique_ptr<overlay> outline;
    HWND shown_on = nullptr;
};

dock_area::spot dock_area::spot_at(draw::point at) {
    if (const node* const branch = docking::splitter_at(root_, at)) return {part::splitter, branch, 0};
    const node* const group =
        docking::find_group(root_, [&](const node& each) { return each.area.contains(at); });
    if (!group) return {};
    const layout parts = layout_of(*group);
    if (parts.close.contains(at)) return {part::close, group, group->shown};
    if (parts.list.contains(at)) return {part::list, group, 0};
    for (std::size_t tab = 0; tab < parts.each_tab.size(); ++tab)
        if (parts.each_tab[tab].contains(at))
            return {close_of_tab(*group, tab, parts.each_tab[tab]).contains(at) ? part::close : part::tab,
                    group, tab};
    return {parts.bar.contains(at) ? part::bar : part::none, group, group->shown};
}

void dock_area::point_at(draw::point at) {
    const spot now = spot_at(at);
    hot_place_ = at;
    if (now == hot_) return;
    const spot before = std::exchange(hot_, now);
    if (before.what == part::splitter || now.what == part::splitter) {
        set_pointer(window(), now.what != part::splitter ? 0 : now.group->across ? IDC_SIZEWE : IDC_SIZENS);
        return invalidate();
    }
    repaint_titles();
    const bool has_tip = now.what == part::tab;
    offer_tip(window(), has_tip ? layout_of(*now.group).each_tab[now.tab] : draw::rectangle{},
              has_tip ? win::text_of(now.group->places[now.tab].page) : std::u16string());
}

void dock_area::press(draw::point at) {
    pressed_ = spot_at(at);
    if (pressed_.what == part::none) return;
    if (pressed_.what == part::list) return list_tabs(*std::exchange(pressed_, {}).group);
    const auto began = std::make_shared<drag>();
    began->from = at + inner_on_screen(window()).corner();
    if (pressed_.what == part::splitter) {
        began->branch = pressed_.group;
        began->arranged = arranged_;
    } else if (pressed_.what != part::close) {
        for (std::size_t tab = 0; tab < pressed_.group->places.size(); ++tab)
            if (const place& each = pressed_.group->places[tab];
                each.page && (pressed_.what == part::bar || tab == pressed_.tab)) {
                began->pages.push_back(each.page);
                began->are_documents = each.is_document;
            }
        began->size = pressed_.group->area.area();
        if (home_ && root_.is_group() && began->pages.size() == root_.places.size())
            began->window = outer_on_screen(window());
        began->shown = pressed_.group->places[pressed_.tab].page;
        const HWND sheet = GetWindow(began->shown, GW_CHILD);
        at_home([&](dock_area& home) {
            home.activate(sheet);
            if (!home.gone()) home.focus_active();
        });
        if (gone()) return;
        // The button was released over a window that a script has shown meanwhile.
        if (GetKeyState(VK_LBUTTON) >= 0) return void(pressed_ = {});
    }
    drag_ = began;
    SetCapture(window());
}

void dock_area::drag_to(draw::point at) {
    const auto held = drag_;
    const draw::point on_screen = at + inner_on_screen(window()).corner(), way = on_screen - held->from;
    if (held->branch) {
        node* const branch = docking::find_branch(root_, held->branch);
        if (!branch || held->arranged != arranged_) return end_drag();
        docking::move_splitter(*branch, way);
        held->from = on_screen;
        arrange();
        held->arranged = arranged_;
        return;
    }
    if (held->pages.empty()) return;
    held->moves = held->moves || std::abs(way.x) > far_enough || std::abs(way.y) > far_enough;
    if (!held->moves) return;
    if (!held->window.empty())
        SetWindowPos(window(), nullptr, held->window.left + way.x, held->window.top + way.y, 0, 0,
                     SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    if (!gone() && drag_ == held) show_target(target_at(on_screen));
}

void dock_area::show_target(const target& where) {
    const HWND on = where.area ? where.area->window() : home_area() ? home_area()->window() : nullptr;
    if (!where.area && !drag_->window.empty()) return drag_->outline.reset();
    if (!drag_->outline || drag_->shown_on != on) drag_->outline = std::make_unique<overlay>(on);
    drag_->shown_on = on;
    drag_->outline->outline(where.shown);
}

void dock_area::release(draw::point at) {
    const auto held = std::exchange(drag_, nullptr);
    const spot pressed = std::exchange(pressed_, {});
    const bool same = spot_at(at) == pressed;
    const draw::point on_screen = at + inner_on_screen(window()).corner();
    if (held) held->outline.reset();
    ReleaseCapture();
    if (gone() || !held) return;
    repaint_titles();
    if (pressed.what == part::close && same) {
        const HWND sheet = GetWindow(pressed.group->places[pressed.tab].page, GW_CHILD);
        PostMessageW(sheet, WM_SYSCOMMAND, SC_CLOSE, 0);
    } else if (held->moves && home_area()) {
        drag_ = held;
        const target where = target_at(on_screen);
        drag_.reset();
        if (where.area || held->window.empty()) at_home([&](dock_area& home) { home.drop(*held, where); });
    }
}

// Gives up dragging. A floating group goes back to where it was.
void dock_area::end_drag() {
    const auto held = std::exchange(drag_, nullptr);
    pressed_ = {};
    if (held->moves && !held->window.empty())
        SetWindowPos(window(), nullptr, held->window.left, held->window.top, 0, 0,
                     SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    if (GetCapture() == window()) ReleaseCapture();
    if (!gone()) repaint_titles();
}

dock_area::target dock_area::target_at(draw::point on_screen) {
    dock_area* const home = home_area();
    if (!home) return {};
    std::vector<dock_area*> areas = home->all_areas();
    std::rotate(areas.begin(), areas.begin() + 1, areas.end());  // floating windows stand above the frame
    for (dock_area* const area : areas) {
        if (area == this && !drag_->window.empty()) continue;
        if (!IsWindowVisible(area->window()) || !inner_on_screen(area->window()).contains(on_screen))
            continue;
        target found = area->target_in(on_screen, *drag_);
        if (found.area) return found;
        break;
    }
    const draw::size size{std::min(drag_->size.width, 480), std::min(drag_->size.height, 360)};
    return {.shown = draw::rectangle::at({on_screen.x - size.width / 2, on_screen.y - 10}, size)};
}

// Returns where dragged sheets would go in this area. Documents stay together, unless they float.
dock_area::target dock_area::target_in(draw::point on_screen, const drag& held) {
    const draw::point corner = inner_on_screen(window()).corner(), at = on_screen - corner;
    const bool is_free = !held.are_documents || home_;
    node* const group = docking::find_group(root_, [&](const node& each) { return each.area.contains(at); });
    const layout parts = group ? layout_of(*group) : layout{};
    const bool over_title = parts.bar.contains(at) || parts.tabs.contains(at);
    if (const auto to =
            is_free ? side_near(area(), at, over_title ? beside_title : along_sides) : std::nullopt)
        return {this, &root_, to, 0, part_at(area(), *to, held.size).moved(corner)};
    if (!group || (!is_free && !group->has_documents)) return {};
    if (parts.page.empty())
        return {this, group, std::nullopt, group->places.size(), group->area.moved(corner)};
    if (over_title) {
        for (std::size_t tab = 0; tab < parts.each_tab.size(); ++tab)
            if (parts.each_tab[tab].contains(at))
                return {this, group, std::nullopt, tab, parts.each_tab[tab].moved(corner)};
        return {this, group, std::nullopt, group->places.size(), group->area.moved(corner)};
    }
    const auto to = side_near(group->area, at, beside_group);
    if (!to) return {};
    const draw::size half{group->area.width() / 2, group->area.height() / 2};
    return {this, group, to, 0,
            part_at(group->area, *to, held.are_documents ? half : held.size).moved(corner)};
}

// The first page goes to the target, and the others join its group.
void dock_area::drop(const drag& held, const target& where) {
    HWND first = nullptr;
    for (const HWND page : held.pages) {
        dock_area* const from = area_with(page);
        if (!from) continue;
        const place what = lift(page, !where.area);
        if (first) {
            append(*area_with(first)->group_with(first), what);
            move_page(page, *area_with(first));
            continue;
        }
        first = page;
        if (!where.area) {
            float_at(what, where.shown);
        } else if (where.to) {
            const bool among_documents =
                where.group->is_group() && where.group->has_documents && what.is_document;
            where.area->dock(*where.group, *where.to, what, where.shown.area());
            move_page(page, *where.area);
            where.area->group_with(page)->has_documents = among_documents;
        } else {
            // A page that moves within its group has left a place there, which doesn't count.
            std::erase_if(where.group->places, [](const place& each) { return !each.is_kept(); });
            const auto at = static_cast<std::ptrdiff_t>(std::min(where.tab, where.group->places.size()));
            where.group->places.insert(where.group->places.begin() + at, what);
            where.group->shown = static_cast<std::size_t>(at);
            move_page(page, *where.area);
        }
    }
    finish_move(area_with(held.shown) ? held.shown : first);
}

void dock_area::finish_move(HWND page) {
    if (dock_area* const area = area_with(page)) area->show_tab(page);
    settle();
    const HWND sheet = GetWindow(page, GW_CHILD);
    if (gone() || !sheet) return;
    activate(sheet);
    if (!gone() && IsWindow(sheet) && GetActiveWindow() != top_of(sheet)) SetFocus(sheet);
}

// A double click takes a panel out of the frame, and back to where it was.
void dock_area::toggle_floating(HWND page) {
    dock_area* const from = area_with(page);
    if (!from) return;
    const draw::rectangle area = from->group_with(page)->area.moved(inner_on_screen(from->window()).corner());
    const place what = lift(page, true);
    if (from == this)
        float_at(what, area);
    else if (!put_back(what))
        put(what, {.how = what.is_document ? docking::way::document : docking::way::panel}, area.area());
    finish_move(page);
}

void dock_area::list_tabs(const node& group) {
    const auto shown = std::make_shared<menu>();
    listed_.clear();
    for (const place& each : group.places) {
        if (!each.is_seen()) continue;
        listed_.push_back(GetWindow(each.page, GW_CHILD));
        shown->insert(-1, {.text = title_in_menu(each.page),
                           .command = static_cast<std::uint16_t>(listed_.size()),
                           .checked = each.page == group.places[group.shown].page});
    }
    const draw::rectangle button = layout_of(group).list.moved(inner_on_screen(window()).corner());
    pop_up(shown, window(), {button.right, button.bottom}, menu_side::left);
}

void dock_area::open_menu(draw::point at) {
    const spot found = spot_at(at);
    if (found.what != part::bar && found.what != part::tab) return;
    const HWND page = asked_ = found.group->places[found.tab].page, sheet = GetWindow(page, GW_CHILD);
    const auto* const its_page = control_of<dock_page>(page);
    const bool can_close = its_page && its_page->can_close;
    const auto shown = std::make_shared<menu>();
    shown->insert(-1, {.text = word(u"&Close"),
                       .command = SC_CLOSE,
                       .shortcut = shortcut_control | VK_F4,
                       .enabled = can_close});
    shown->insert(-1, {.separator = true});
    shown->insert(-1, {.text = home_ ? u"&Dock" : u"&Float", .command = floats_or_docks});
    at_home([&](dock_area& home) { home.activate(sheet); });
    if (!gone()) pop_up(shown, window(), at + inner_on_screen(window()).corner());
}

void dock_area::take_command(std::size_t command) {
    if (command == SC_CLOSE)
        PostMessageW(GetWindow(asked_, GW_CHILD), WM_SYSCOMMAND, SC_CLOSE, 0);
    else if (command == floats_or_docks)
        at_home([&](dock_area& home) { home.toggle_floating(asked_); });
    else if (command && command <= listed_.size())
        at_home([&](dock_area& home) { home.activate(listed_[command - 1]); });
}

std::optional<std::intptr_t> dock_area::answer_pointer(std::uint32_t number, std::uintptr_t first,
                                                       draw::point at) {
    switch (number) {
        case WM_MOUSEMOVE: drag_ ? drag_to(at) : point_at(at); return 0;
        case WM_MOUSELEAVE:
            if (!drag_) point_at({-1, -1});
            return 0;
        case WM_LBUTTONDOWN: press(at); return 0;
        case WM_LBUTTONDBLCLK: {
            const spot pressed = spot_at(at);
            const HWND page = pressed.what == part::bar ? pressed.group->places[pressed.tab].page : nullptr;
            if (page) at_home([&](dock_area& home) { home.toggle_floating(page); });
            return 0;
        }
        case WM_LBUTTONUP: release(at); return 0;
        case WM_CAPTURECHANGED:
            if (drag_) end_drag();
            return 0;
        case WM_RBUTTONUP: open_menu(at); return 0;
        case WM_COMMAND: take_command(first & 0xFFFF); return 0;
        default: return std::nullopt;
    }
}

}  // namespace gui
