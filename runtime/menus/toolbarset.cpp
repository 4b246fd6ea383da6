// The toolbars of a window: their windows, and the room that they take.
#include "toolbarset.h"

#include "gui/window.h"
#include "objmgr/linker.h"
#include "objmgr/objects.h"
#include "objmgr/sessionwindows.h"
#include "sysfunc/units.h"
#include "systemtypes/base.h"
#include "systemtypes/events.h"
#include "systemtypes/windows.h"
#include "windows/frames.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

using namespace toolbars;

bool ToolBarGroup::is_shown() const {
    return active && bar->visible && std::ranges::any_of(items, &fn_toolitem::stands_in_bar);
}

fn_toolitem* ToolBarGroup::find(std::uint16_t command) {
    const auto found = std::ranges::find(items, command, &fn_toolitem::command);
    return found == items.end() ? nullptr : &*found;
}

const fn_toolitem& ToolBarGroup::shown_by(const fn_toolitem& item) {
    const fn_toolitem* const child = item.child ? find(item.child) : nullptr;
    return child ? *child : item;
}

ToolBarGroup* ToolBarSet::find(std::uint16_t id) {
    const auto found = std::ranges::find(groups, id, [](const auto& each) { return each->id; });
    return found == groups.end() ? nullptr : found->get();
}

ToolBarGroup* ToolBarSet::find(HWND owner, std::uint16_t index) {
    const auto found = std::ranges::find_if(
        groups, [&](const auto& each) { return each->owner == owner && each->index == index; });
    return found == groups.end() ? nullptr : found->get();
}

ToolBarGroup* ToolBarSet::group_with(std::uint16_t command) {
    const auto found = std::ranges::find_if(groups, [&](const auto& each) { return each->find(command); });
    return found == groups.end() ? nullptr : found->get();
}

std::vector<std::uint16_t> ToolBarSet::toolbars_of(HWND owner) const {
    std::vector<std::uint16_t> ids;
    for (const auto& each : groups)
        if (each->owner == owner) ids.push_back(each->id);
    return ids;
}

ToolBarGroup& ToolBarSet::add_group() {
    std::uint16_t id = 500;
    while (find(id)) ++id;
    ToolBarGroup& added = *groups.emplace_back(std::make_unique<ToolBarGroup>());
    added.id = id;
    return added;
}

void ToolBarSet::show_labels(bool on) {
    if (on && !labels.font) labels.font = windows::find_font({.face = tool_labels::face}, tool_labels::size);
    metrics = on ? tool_metrics::with_labels(labels) : tool_metrics();
    metrics.widens = on && session;
    metrics.hides = session;
}

const rtmen* ToolBarSet::menu_item(std::uint16_t command) const {
    return session && command ? menus::record_of(session, command) : nullptr;
}

HWND ToolBarSet::window_of(const ToolBarGroup& group) const {
    return group.bar->side == tool_side::floating ? group.float_window
                                                  : docks[static_cast<std::size_t>(group.bar->side)];
}

std::vector<ToolBarGroup*> ToolBarSet::shown_on(tool_side side) {
    std::vector<ToolBarGroup*> found;
    for (const auto& each : groups)
        if (each->is_shown() && each->bar->side == side) found.push_back(each.get());
    return found;
}

int ToolBarSet::new_row(tool_side side, const ToolBarGroup& of) const {
    int row = 0;
    for (const auto& each : groups)
        if (each.get() != &of && each->active && each->bar->visible && each->bar->side == side)
            row = std::max(row, each->bar->row + 1);
    return row;
}

std::vector<ToolBarGroup*> ToolBarSet::shown_in(HWND bar) {
    for (std::size_t side = 0; side < docks.size(); ++side)
        if (docks[side] == bar) return shown_on(static_cast<tool_side>(side));
    for (const auto& each : groups)
        if (each->float_window == bar) return {each.get()};
    return {};
}

namespace toolbars {

namespace {

struct set_of_window {
    std::unique_ptr<ToolBarSet> set;
    kept_control frame;  // the frame of a sheet, which may just be closing
};

FN_CTLDATA* frame_around(const FN_CTLDATA& sheet) {
    if (const auto* const known = sheet.attached.find<set_of_window>(); known && known->frame)
        return known->frame.get();
    return app::record_of(sheet.opener);
}

draw::rectangle inside_of(const ToolBarSet& set) {
    if (set.area) return {0, 0, set.area->width, set.area->height};
    RECT inside{};
    GetClientRect(set.frame, &inside);
    const int below = set.window ? windows::help_line_height(*set.window) : set.room_below;
    return {0, 0, inside.right, std::max(0, inside.bottom - below)};
}

struct arrangement {
    std::array<draw::rectangle, 4> docks;
    toolbar_room room;
    std::vector<std::uint16_t> moved;
};

// Gives toolbars a line of their own when their buttons end beyond the window's edge without an arrow, as
// after a script or in a window that was larger before. Returns whether there are any.
bool bring_into_sight(const ToolBarSet& set, const std::vector<ToolBarGroup*>& groups, int length,
                      std::vector<std::uint16_t>& moved) {
    const std::size_t before = moved.size();
    if (!IsWindowVisible(set.frame)) return false;
    for (ToolBarGroup* each : groups) {
        if (!each->bar->offset || !each->more.empty() || each->end - tool_metrics::end <= length) continue;
        each->bar->row = set.new_row(each->bar->side, *each);
        each->bar->offset = 0;
        moved.push_back(each->id);
    }
    return moved.size() > before;
}

arrangement lay_out(ToolBarSet& set) {
    arrangement made;
    draw::rectangle left = inside_of(set);
    const bool mirrored = is_mirrored(set);
    for (const tool_side side : {tool_side::top, tool_side::bottom, tool_side::left, tool_side::right}) {
        std::vector<ToolBarGroup*> groups = set.shown_on(side);
        const int length = is_upright(side) ? left.height() : left.width();
        int lines = lay_out_side(groups, side, set.metrics, length, mirrored, made.moved);
        if (bring_into_sight(set, groups, length, made.moved))
            lines = lay_out_side(groups, side, set.metrics, length, mirrored, made.moved);
        const int thickness = lines * set.metrics.thickness(side);
        draw::rectangle& dock = made.docks[static_cast<std::size_t>(side)] = left;
        switch (side) {
            case tool_side::top: dock.bottom = left.top += made.room.top = thickness; break;
            case tool_side::bottom: dock.top = left.bottom -= made.room.bottom = thickness; break;
            case tool_side::left: dock.right = left.left += made.room.left = thickness; break;
            default: dock.left = left.right -= made.room.right = thickness; break;
        }
        if (!lines) dock = {};
    }
    return made;
}

// Shows, moves or closes the window of one side's toolbars. Each step may run a script that destroys the
// whole set.
void place_dock(const kept_set& window, ToolBarSet& set, std::size_t side, const draw::rectangle& area) {
    if (area.empty()) {
        if (const HWND gone = std::exchange(set.docks[side], nullptr)) DestroyWindow(gone);
        return;
    }
    if (!set.docks[side]) {
        const HWND made = make_bar_window(set, false, {});
        if (!window) return;
        set.docks[side] = made;
    }
    SetWindowPos(set.docks[side], HWND_TOP, area.left, area.top, area.width(), area.height(),
                 SWP_NOACTIVATE | (set.is_hidden ? SWP_HIDEWINDOW : SWP_SHOWWINDOW));
    if (window) InvalidateRect(set.docks[side], nullptr, true);
}

draw::rectangle area_for(const ToolBarSet& set, const draw::rectangle& wanted, draw::size inner) {
    RECT outer{0, 0, inner.width, inner.height};
    AdjustWindowRectEx(&outer, WS_CHILD | WS_CAPTION | WS_SYSMENU, false, WS_EX_TOOLWINDOW);
    const draw::size size{outer.right - outer.left, outer.bottom - outer.top};
    const draw::rectangle inside = inside_of(set);
    // Without a given place the toolbar floats in the middle.
    draw::point corner = wanted.corner();
    if (corner == draw::point{})
        corner = {(inside.width() - size.width) / 2, inside.height() / 3 - size.height / 2};
    return draw::rectangle::at({std::max(0, std::min(corner.x, inside.right - size.width)),
                                std::max(0, std::min(corner.y, inside.bottom - size.height))},
                               size);
}

void place_floating(const kept_set& window, ToolBarSet& set, std::uint16_t id) {
    ToolBarGroup* group = set.find(id);
    if (!group) return;
    if (!group->is_shown() || group->bar->side != tool_side::floating) {
        if (const HWND gone = std::exchange(group->float_window, nullptr)) DestroyWindow(gone);
        return;
    }
    if (!group->float_window) {
        const std::u16string title = group->bar->title;
        const HWND made = make_bar_window(set, true, title);
        group = window ? set.find(id) : nullptr;
        if (!group) return;
        group->float_window = made;
    }
    const draw::size inner =
        lay_out_floating(*group, set.metrics, group->bar->floating.width(), is_mirrored(set));
    const draw::rectangle area = area_for(set, group->bar->floating, inner);
    const HWND bar = group->float_window;
    SetWindowPos(bar, HWND_TOP, area.left, area.top, area.width(), area.height(),
                 SWP_NOACTIVATE | (set.is_hidden ? SWP_HIDEWINDOW : SWP_SHOWWINDOW));
    if (window) InvalidateRect(bar, nullptr, true);
}

bool is_bar(const ToolBarSet& set, HWND window) {
    return std::ranges::count(set.docks, window) ||
           std::ranges::any_of(set.groups, [&](const auto& each) { return each->float_window == window; });
}

void tell_size(HWND window) {
    RECT inside{};
    GetClientRect(window, &inside);
    app::fire(window, 0,
              static_cast<LPARAM>(static_cast<std::uint16_t>(inside.right) |
                                  static_cast<std::uint32_t>(inside.bottom) << 16),
              ovm_size);
}

// Moves the controls by the room that toolbars have gained or lost, and resizes the window accordingly.
void move_inside(const kept_control& window, ToolBarSet& set, const toolbar_room& before) {
    const HWND handle = window->window;
    const int across = set.room.left - before.left, down = set.room.top - before.top;
    const bool was_told = std::exchange(window->as_window->sets_menu, true);
    std::vector<HWND> children;
    for (HWND each = GetWindow(handle, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT))
        if (!is_bar(set, each)) children.push_back(each);
    if (across || down)
        for (HWND each : children) {
            if (!window) break;
            const draw::rectangle area = gui::area_of(each, handle);
            SetWindowPos(each, nullptr, area.left + across, area.top + down, 0, 0,
                         SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        }
    if (!window) return;
    RECT outer{};
    GetWindowRect(handle, &outer);
    const draw::rectangle place = controls::fit_on_screen(
        *window, {outer.left, outer.top, outer.right + across + set.room.right - before.right,
                  outer.bottom + down + set.room.bottom - before.bottom});
    const bool moves = place.corner() != draw::point{outer.left, outer.top};
    if (!IsZoomed(handle) && !IsIconic(handle))
        SetWindowPos(handle, nullptr, place.left, place.top, place.width(), place.height(),
                     (moves ? 0 : SWP_NOMOVE) | SWP_NOZORDER | SWP_NOACTIVATE);
    if (!window) return;
    window->as_window->sets_menu = was_told;
    InvalidateRect(handle, nullptr, true);
    if (IsZoomed(handle)) tell_size(handle);
}

void follow_room(const kept_set& alive, ToolBarSet& set, const toolbar_room& before) {
    if (set.window && before != set.room) {
        if (set.window->as_window->is_frame())
            windows::update_frame(*set.window);
        else
            move_inside(kept_control(set.window), set, before);
        if (alive) controls::tell_new_size(*set.window);
        if (alive && set.window->as_window->opened && toolbars::is_laid_out_by_script(*set.window))
            tell_size(set.window->window);
    }
    if (!alive || set.leaves_content || set.area || GetParent(set.content) != set.frame) return;
    const draw::rectangle inside = inside_of(set);
    MoveWindow(set.content, set.room.left, set.room.top,
               std::max(0, inside.width() - set.room.left - set.room.right),
               std::max(0, inside.height() - set.room.top - set.room.bottom), true);
}

}  // namespace

bool is_mirrored(const ToolBarSet& set) { return gui::style_of(set.notified).extended_style & WS_EX_RIGHT; }

void take_settings(ToolBarSet& set) {
    using field = system_type::application::field;
    COB_THIS* const session = set.session;
    OB_OBJECT* const application = session->appl_object;
    if (!application) return;
    set.tips = ob_get_int_field(session, application, field::toolbartips);
    set.show_labels(ob_get_int_field(session, application, field::toolbartext));
    const std::u16string title = app::text_of_application(session, field::frametoolbartitle);
    if (set.groups.empty())
        set.is_single_bank =
            !title.empty() && title == app::text_of_application(session, field::sheettoolbartitle);
}

bool uses_frame(const FN_CTLDATA& window) {
    return window.as_window->kind == window_kind::docked_sheet
               ? !visible_fields(window).is_true(attribute::sheettoolbars)
               : window.as_window->is_sheet();
}

ToolBarSet* set_of(FN_CTLDATA& window) {
    const FN_CTLDATA* const holder = uses_frame(window) ? frame_around(window) : &window;
    const auto* const found = holder ? holder->attached.find<set_of_window>() : nullptr;
    return found ? found->set.get() : nullptr;
}

ToolBarSet* provide_set(FN_CTLDATA& window) {
    FN_CTLDATA* const holder = uses_frame(window) ? frame_around(window) : &window;
    if (!holder) return nullptr;
    if (holder != &window) window.attached.get<set_of_window>().frame = kept_control(holder);
    auto& set = holder->attached.get<set_of_window>().set;
    if (set) return set.get();
    set = std::make_unique<ToolBarSet>();
    set->window = holder;
    set->frame = set->notified = holder->window;
    set->session = holder->session;
    take_settings(*set);
    return set.get();
}

void repaint(const ToolBarSet& set, const ToolBarGroup& group) {
    if (const HWND bar = set.window_of(group)) InvalidateRect(bar, nullptr, true);
}

ToolBarSet* set_of_bar(HWND bar) {
    if (const std::intptr_t host = GetWindowLongPtrW(bar, GWLP_USERDATA))
        return reinterpret_cast<ToolBarSet*>(host);
    FN_CTLDATA* const window = app::record_of(GetParent(bar));
    return window && window->as_window ? set_of(*window) : nullptr;
}

bool user_may_arrange(COB_THIS* session) {
    return !session || !session->appl_object ||
           ob_get_int_field(session, session->appl_object,
                            system_type::application::field::toolbaruserarranged);
}

void arrange(ToolBarSet& set) {
    const kept_set window(set);
    if (IsIconic(set.frame)) return;
    const arrangement made = lay_out(set);
    const toolbar_room before = std::exchange(set.room, made.room);
    park_controls(window, set);
    for (std::size_t side = 0; side < made.docks.size() && window; ++side)
        place_dock(window, set, side, made.docks[side]);
    if (!window) return;
    std::vector<std::uint16_t> ids;
    for (const auto& each : set.groups) ids.push_back(each->id);
    for (const std::uint16_t id : ids)
        if (window) place_floating(window, set, id);
    if (window) place_controls(window, set);
    if (window) follow_room(window, set, before);
    for (const std::uint16_t id : made.moved)
        if (window) tell_moved(set, id);
}

}  // namespace toolbars

bool toolbars::is_laid_out_by_script(const FN_CTLDATA& window) {
    return window.as_window && window.as_window->is_frame() &&
           std::ranges::any_of(window.parts, [](const FN_CTLDATA* each) {
               return each->class_id() != system_type::mdiclient::id;
           });
}

toolbar_room toolbars::room_in(FN_CTLDATA& window) {
    const ToolBarSet* const set = window.as_window && !uses_frame(window) ? set_of(window) : nullptr;
    return set ? set->room : toolbar_room{};
}

void toolbars::fit_to_window(FN_CTLDATA& window) {
    ToolBarSet* const set = uses_frame(window) ? nullptr : set_of(window);
    if (set) arrange(*set);
}

void toolbars::activate(FN_CTLDATA& window, bool active) { FN_ToolBarActivate(set_of(window), active); }
