// Toolbars of hosts, which add the buttons themselves.
#include "toolbars.h"

#include "picker.h"
#include "toolbarset.h"
#include "windows/resources/resources.h"

using namespace toolbars;

namespace {

constexpr std::uint16_t of_frame = 1000, of_sheet = 1001;

ToolBarGroup* find(ToolBarSet* set, std::uint16_t toolbar) { return set ? set->find(toolbar) : nullptr; }

std::u16string text_or_none(const char16_t* text) { return text ? text : u""; }

tool_side side_of(std::uint16_t number) { return static_cast<tool_side>(std::min<std::uint16_t>(number, 4)); }

void place(ToolBarBar& bar, const toolbar_description& described, std::int32_t new_row) {
    bar.visible = described.visible;
    bar.side = side_of(described.side);
    bar.previous_side = side_of(described.previous_side);
    bar.row = described.row < 0 ? new_row : described.row;
    bar.offset = described.row < 0 ? 0 : std::max(0, described.offset);
    bar.floating = draw::rectangle::at({described.x, described.y}, {described.width, described.height});
    bar.title = text_or_none(described.title);
}

void end_items(ToolBarSet& set, ToolBarGroup& group) {
    std::vector<HWND> made;
    for (const fn_toolitem& each : group.items)
        if (each.control && each.makes_control) made.push_back(each.control);
    group.items.clear();
    const kept_set alive(set);
    for (HWND each : made) DestroyWindow(each);
    if (alive) arrange(set);
}

}  // namespace

ToolBarSet* FN_ToolBarInit(shr_heap*, COB_THIS*, HWND content, std::uint32_t below) {
    if (!IsWindow(content)) return nullptr;
    register_pickers();
    auto set = std::make_unique<ToolBarSet>();
    const HWND around = GetParent(content);
    set->frame = set->notified = around ? around : content;
    set->content = around ? content : nullptr;
    set->room_below = static_cast<int>(below);
    return set.release();
}

void FN_ToolBarUninit(ToolBarSet* set) {
    if (!set) return;
    std::vector<HWND> windows(set->docks.begin(), set->docks.end());
    const kept_set alive(*set);
    park_controls(alive, *set);
    if (!alive) return;
    for (const auto& each : set->groups) windows.push_back(each->float_window);
    for (HWND each : windows)
        if (each) SetWindowLongPtrW(each, GWLP_USERDATA, 0);
    for (const auto& each : set->groups)
        for (const fn_toolitem& item : each->items)
            if (item.makes_control) windows.push_back(item.control);
    delete set;
    for (HWND each : windows)
        if (each) DestroyWindow(each);
}

void FN_ToolBarShowText(ToolBarSet* set, std::uint32_t on) {
    if (!set) return;
    set->show_labels(on);
    const kept_set alive(*set);
    arrange(*set);
    if (alive) tell_window(*set, bar_code::labels, on != 0, nullptr);
}

void FN_ToolBarShowTips(ToolBarSet* set, std::uint32_t on) {
    if (!set) return;
    set->tips = on;
    tell_window(*set, bar_code::tips, on != 0, nullptr);
}

std::uint32_t FN_ToolBarTextMode(ToolBarSet* set) { return set && set->metrics.labels; }
std::uint32_t FN_ToolBarTipsMode(ToolBarSet* set) { return set && set->tips; }

void FN_ToolBarSetFlags(ToolBarSet* set, std::uint16_t flags) {
    if (!set) return;
    set->can_be_customized |= (flags & tools_can_be_customized) != 0;
    set->leaves_content |= (flags & tools_leave_content) != 0;
    set->is_single_bank |= (flags & tools_share_places) != 0;
}

void FN_ToolBarSetFont(ToolBarSet* set, const char16_t* face, std::int32_t height,
                       const draw::picture* picture, const char16_t* text) {
    if (!set) return;
    set->labels = {};
    if (face || height) {
        const draw::font_request wanted{.face = std::u16string(face ? face : tool_labels::face),
                                        .pixels = -height};
        set->labels.font = height ? draw::find_font(wanted) : windows::find_font(wanted, tool_labels::size);
    }
    if (picture) set->labels.picture = picture->area();
    if (text) {
        fn_toolitem measured;
        read_text(text, measured);
        set->labels.text = measured.label;
    }
    set->show_labels(set->metrics.labels != nullptr);
    arrange(*set);
}

void FN_ToolBarSetFrame(ToolBarSet* set, HWND frame) {
    if (!set || !IsWindow(frame)) return;
    const kept_set alive(*set);
    park_controls(alive, *set);
    if (!alive) return;
    std::vector<HWND> moved(set->docks.begin(), set->docks.end());
    for (const auto& each : set->groups) {
        moved.push_back(each->float_window);
        for (const fn_toolitem& item : each->items)
            if (GetParent(item.control) == set->frame) moved.push_back(item.control);
    }
    set->frame = frame;
    for (HWND each : moved)
        if (alive && IsWindow(each)) SetParent(each, frame);
    if (alive) arrange(*set);
}

void FN_ToolBarActivate(ToolBarSet* set, std::uint32_t active) {
    if (!set) return;
    std::vector<HWND> floating;
    for (const auto& each : set->groups)
        if (each->float_window) floating.push_back(each->float_window);
    for (HWND each : floating) SendMessageW(each, WM_NCACTIVATE, active, 0);
}

void FN_ToolBarShowAll(ToolBarSet* set, std::uint32_t visible) {
    if (!set) return;
    set->is_hidden = !visible;
    arrange(*set);
}

void FN_ToolBarSize(ToolBarSet* set) {
    if (set) arrange(*set);
}

void FN_ToolBarSizeFloat(ToolBarSet* set, std::uint16_t) { FN_ToolBarSize(set); }

void FN_ToolBarSizeRect(ToolBarSet* set, const RECT* area) {
    if (!set) return;
    set->area.reset();
    if (area) set->area = {std::max(0, area->right - area->left), std::max(0, area->bottom - area->top)};
    arrange(*set);
}

void FN_ToolBarBorderSpace(ToolBarSet* set, RECT* room) {
    *room = set ? RECT{set->room.left, set->room.top, set->room.right, set->room.bottom} : RECT{};
}

void FN_ToolSetActivate(ToolBarSet* set, HWND owner) {
    if (!set) return;
    for (const auto& each : set->groups)
        each->active = each->owner == owner || (each->of_frame && !set->is_single_bank);
    arrange(*set);
}

std::uint32_t FN_ToolSetDestroy(ToolBarSet* set, HWND owner) {
    if (!set) return 0;
    const std::vector<std::uint16_t> ids = set->toolbars_of(owner);
    const kept_set alive(*set);
    for (const std::uint16_t id : ids)
        if (alive) FN_ToolGroupDestroy(set, id);
    return static_cast<std::uint32_t>(ids.size());
}

std::uint16_t FN_ToolGroupCreate(ToolBarSet* set, const toolbar_description* described) {
    if (!set || described->number >= toolbars_of_a_window) return 0;
    ToolBarGroup& group = set->add_group();
    const std::uint16_t id = group.id;
    group.index = described->number;
    group.owner = described->owner;
    group.of_frame = described->kind == of_frame;
    group.stays_down = !(described->flags & toolbar_pushes);
    group.is_exclusive = described->flags & toolbar_chooses_one;
    group.extra = described->extra;
    group.bar = &(group.of_frame && !set->is_single_bank ? set->frame_bars : set->sheet_bars)[group.index];
    if (!group.bar->users++) place(*group.bar, *described, set->new_row(side_of(described->side), group));
    group.active = true;
    FN_ToolSetActivate(set, described->owner);
    return id;
}

std::uint32_t FN_ToolGroupDestroy(ToolBarSet* set, std::uint16_t toolbar) {
    if (!find(set, toolbar)) return 0;
    const kept_set alive(*set);
    end_items(*set, *find(set, toolbar));
    if (alive) drop_group(*set, toolbar);
    if (alive) arrange(*set);
    return 1;
}

std::uint16_t FN_ToolGroupFirst(ToolBarSet* set) { return FN_ToolGroupNext(set, 0); }

std::uint16_t FN_ToolGroupNext(ToolBarSet* set, std::uint16_t before) {
    std::uint16_t next = 0;
    if (set)
        for (const auto& each : set->groups)
            if (each->active && each->id > before && (!next || each->id < next)) next = each->id;
    return next;
}

HWND FN_ToolGroupFind(ToolBarSet* set, std::uint16_t toolbar) {
    const ToolBarGroup* const group = find(set, toolbar);
    return group && group->is_shown() ? set->window_of(*group) : nullptr;
}

void FN_ToolGroupInfo(ToolBarSet* set, std::uint16_t toolbar, toolbar_description* described) {
    *described = {};
    const ToolBarGroup* const group = find(set, toolbar);
    if (!group) return;
    const ToolBarBar& bar = *group->bar;
    *described = {.kind = group->of_frame ? of_frame : of_sheet,
                  .number = group->index,
                  .owner = group->owner,
                  .visible = bar.visible,
                  .side = static_cast<std::uint16_t>(bar.side),
                  .previous_side = static_cast<std::uint16_t>(bar.previous_side),
                  .offset = bar.offset,
                  .row = bar.row,
                  .x = bar.floating.left,
                  .y = bar.floating.top,
                  .width = bar.floating.width(),
                  .height = bar.floating.height(),
                  .title = bar.title.c_str(),
                  .flags = static_cast<std::uint16_t>((group->stays_down ? 0 : toolbar_pushes) |
                                                      (group->is_exclusive ? toolbar_chooses_one : 0)),
                  .extra = group->extra};
}

std::uint32_t FN_ToolGroupRemove(ToolBarSet* set, std::uint16_t toolbar) {
    ToolBarGroup* const group = find(set, toolbar);
    if (!group) return 0;
    end_items(*set, *group);
    return 1;
}

void FN_ToolGroupMove(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t side) {
    if (set && side <= 4) move_bar(*set, toolbar, static_cast<tool_side>(side));
}

void FN_ToolGroupSetRow(ToolBarSet* set, std::uint16_t toolbar, std::int32_t row, std::int32_t offset,
                        std::uint32_t insert) {
    if (set) set_row(*set, toolbar, row, offset, insert);
}

void FN_ToolGroupSetClass(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t kind) {
    if (ToolBarGroup* const group = find(set, toolbar)) group->of_frame = kind == of_frame;
}

void FN_ToolGroupShow(ToolBarSet* set, std::uint16_t toolbar, std::uint32_t visible) {
    if (set) show_bar(*set, toolbar, visible);
}

void FN_ToolGroupSetCaption(ToolBarSet* set, std::uint16_t toolbar, const char16_t* title) {
    if (set) set_title(*set, toolbar, text_or_none(title));
}
