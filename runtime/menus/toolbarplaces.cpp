// Shows, hides and moves toolbars, for scripts and for the user.
#include "app/records/controldata.h"
#include "gui/gui.h"
#include "objmgr/backing.h"
#include "objmgr/sessionwindows.h"
#include "systemtypes/base.h"
#include "systemtypes/events.h"
#include "toolbarset.h"

namespace toolbars {

void tell_window(const ToolBarSet& set, bar_code code, std::uint16_t below, HWND bar) {
    SendMessageW(set.notified, WM_COMMAND, below | static_cast<WPARAM>(code) << 16,
                 reinterpret_cast<LPARAM>(bar ? bar : set.notified));
}

void tell_moved(const ToolBarSet& set, std::uint16_t id) {
    constexpr bar_code codes[] = {bar_code::moved_left, bar_code::moved_top, bar_code::moved_right,
                                  bar_code::moved_bottom, bar_code::floats};
    for (const auto& each : set.groups) {
        if (each->id != id) continue;
        const auto side = static_cast<std::size_t>(each->bar->side);
        return tell_window(set, codes[side], id,
                           side < set.docks.size() ? set.docks[side] : each->float_window);
    }
}

void show_bar(ToolBarSet& set, std::uint16_t id, bool visible) {
    ToolBarGroup* const group = set.find(id);
    if (!group || std::exchange(group->bar->visible, visible) == visible) return;
    const kept_set window(set);
    arrange(set);
    if (window) tell_window(set, visible ? bar_code::shown : bar_code::hidden, id, nullptr);
}

void dock_bar(ToolBarSet& set, std::uint16_t id, tool_side side, std::int32_t row, std::int32_t offset) {
    ToolBarGroup* const group = set.find(id);
    if (!group) return;
    ToolBarBar& bar = *group->bar;
    if (bar.side != side) bar.previous_side = bar.side;
    bar.side = side;
    bar.row = row;
    bar.offset = offset;
    const kept_set window(set);
    arrange(set);
    if (window) tell_moved(set, id);
}

void move_bar(ToolBarSet& set, std::uint16_t id, tool_side side) {
    const ToolBarGroup* const group = set.find(id);
    if (!group || group->bar->side == side) return;
    dock_bar(set, id, side, set.new_row(side, *group), 0);
}

void set_row(ToolBarSet& set, std::uint16_t id, std::int32_t row, std::int32_t offset, bool insert) {
    ToolBarGroup* const group = set.find(id);
    if (!group) return;
    if (insert && group->bar->side != tool_side::floating)
        for (const ToolBarGroup* each : set.shown_on(group->bar->side))
            if (each->bar->row >= row) ++each->bar->row;
    group->bar->row = std::max(0, row);
    group->bar->offset = std::max(0, offset);
    arrange(set);
}

void set_title(ToolBarSet& set, std::uint16_t id, std::u16string_view title) {
    ToolBarGroup* const group = set.find(id);
    if (!group) return;
    group->bar->title = title;
    if (!group->float_window) return;
    SetWindowTextW(group->float_window, group->bar->title.c_str());
    arrange(set);
}

void float_bar(ToolBarSet& set, std::uint16_t id, const draw::rectangle& place) {
    ToolBarGroup* const group = set.find(id);
    if (!group) return;
    group->bar->floating = place;
    dock_bar(set, id, tool_side::floating, group->bar->row, group->bar->offset);
}

namespace {

// Stores the state of a window's first toolbar in the window's fields.
void store_place(const FN_CTLDATA& window, const ToolBarBar& bar) {
    const visible_fields fields(window);
    fields.set(attribute::toolbarvisible, bar.visible);
    fields.set(attribute::toolbaralignment, static_cast<std::int32_t>(bar.side));
    controls::set_pixels(fields, attribute::toolbarx, bar.floating.left, true);
    controls::set_pixels(fields, attribute::toolbary, bar.floating.top, false);
    controls::set_pixels(fields, attribute::toolbarwidth, bar.floating.width(), true);
    controls::set_pixels(fields, attribute::toolbarheight, bar.floating.height(), false);
}

void note_moved(const ToolBarSet& set, const ToolBarGroup& moved) {
    if (!moved.index)
        for (const auto& each : set.groups)
            if (const FN_CTLDATA* const owner = app::record_of(each->owner);
                owner && owner->object && each->bar == moved.bar)
                store_place(*owner, *moved.bar);
    if (set.window && set.window->as_window->constructed)
        app::fire(set.frame, !moved.of_frame, static_cast<LPARAM>(moved.bar->side), ovm_tbnmoved);
}

}  // namespace

}  // namespace toolbars

using namespace toolbars;

LRESULT toolbars::take_notification(HWND toolbar, std::int32_t code, WPARAM wparam) {
    ToolBarSet* set = toolbar ? set_of_bar(toolbar) : nullptr;
    if (!set)
        if (FN_CTLDATA* const window = app::record_of(toolbar); window && window->as_window)
            set = set_of(*window);
    if (!set || code < static_cast<int>(bar_code::shown) || code > static_cast<int>(bar_code::floats))
        return 0;
    if (const ToolBarGroup* const group = set->find(static_cast<std::uint16_t>(wparam)))
        note_moved(*set, *group);
    return 0;
}

void toolbars::show_those_of(FN_CTLDATA& window) {
    FN_CTLDATA* const frame =
        window.as_window->is_sheet() && !uses_frame(window) ? app::record_of(window.opener) : nullptr;
    if (frame) return toolbars::show_those_of(*frame);
    ToolBarSet* const set = set_of(window);
    if (!set) return;
    const bool has_own =
        std::ranges::any_of(set->groups, [&](const auto& each) { return each->owner == window.window; });
    bool has_changed = false;
    for (const auto& each : set->groups) {
        const bool active =
            each->owner == window.window || (each->of_frame && !(set->is_single_bank && has_own));
        has_changed |= std::exchange(each->active, active) != active;
    }
    if (has_changed) arrange(*set);
}

void toolbars::field_assigned(FN_CTLDATA& window, attribute changed) {
    ToolBarSet* const set = set_of(window);
    const ToolBarGroup* const first = set ? set->find(window.window, 0) : nullptr;
    if (!first) return;
    const std::uint16_t id = first->id;
    const visible_fields fields(window);
    switch (changed) {
        case attribute::toolbarvisible: {
            const bool visible = fields.is_true(changed);
            const kept_set holder(*set);
            for (const std::uint16_t each : set->toolbars_of(window.window))
                if (holder) show_bar(*set, each, visible);
            break;
        }
        case attribute::toolbaralignment:
            return move_bar(*set, id, static_cast<tool_side>(std::clamp(fields.number(changed), 0, 4)));
        case attribute::toolbarx:
        case attribute::toolbary:
        case attribute::toolbarwidth:
        case attribute::toolbarheight: first->bar->floating = floating_place(fields); return arrange(*set);
        default: break;
    }
}

namespace {

void take_application_settings(COB_THIS* session, std::uint32_t field) {
    using its_field = system_type::application::field;
    if (field > its_field::toolbaruserarranged || !windows_of(session)) return;
    windows_of(session)->controls.for_each([&](FN_CTLDATA& each) {
        ToolBarSet* const set = each.as_window && !uses_frame(each) ? set_of(each) : nullptr;
        if (!set) return;
        if (field == its_field::frametoolbartitle || field == its_field::sheettoolbartitle)
            retitle(*set, field == its_field::frametoolbartitle);
        take_settings(*set);
        arrange(*set);
    });
}

}  // namespace

namespace backing {

const object_backing& application_toolbars() {
    static constexpr struct : object_backing {
        void assigned(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) const override {
            if (object == session->appl_object) take_application_settings(session, field);
        }
    } of_application;
    return of_application;
}

}  // namespace backing
