// Items in the toolbars of hosts: buttons, also with an arrow or a colour, and controls.
#include "draw/painter.h"
#include "gui/controls/common.h"
#include "gui/drawings.h"
#include "gui/theme/theme.h"
#include "toolbars.h"
#include "toolbarset.h"
#include "windows/resources/resources.h"

using namespace toolbars;

namespace {

struct found_item {
    ToolBarGroup* group = nullptr;
    fn_toolitem* item = nullptr;
    explicit operator bool() const { return item; }
};

found_item find(ToolBarSet* set, HWND owner, std::uint16_t command) {
    if (set)
        for (const auto& group : set->groups)
            if (group->owner == owner)
                for (fn_toolitem& each : group->items)
                    if (each.command == command || each.child == command) return {group.get(), &each};
    return {};
}

// Adds an item. A separator becomes space before the next button.
std::uint32_t add(ToolBarSet* set, std::uint16_t toolbar, const char16_t* text, fn_toolitem item) {
    ToolBarGroup* const group = set ? set->find(toolbar) : nullptr;
    if (!group) return 0;
    if (item.command == tool_separator) {
        ++group->space_behind;
        return 1;
    }
    item.space = std::exchange(group->space_behind, 0);
    read_text(text ? text : u"", item);
    group->items.push_back(std::move(item));
    arrange(*set);
    return 1;
}

// Makes a control outside of the visible area. It is shown when its toolbar has a place for it.
HWND make_control(const ToolBarSet& set, const toolbar_control& described) {
    constexpr int usual_buttons = 6;
    const int width = described.width > 0 ? described.width : usual_buttons * set.metrics.face.width;
    const int height = described.height > 0 ? described.height : set.metrics.face.height;
    const HWND made = CreateWindowExW(0, reinterpret_cast<const char16_t*>(described.control), u"",
                                      (described.style & ~WS_VISIBLE) | WS_CHILD | WS_CLIPSIBLINGS, -width, 0,
                                      width, height, set.frame, nullptr, nullptr, nullptr);
    if (!made) return nullptr;
    SetWindowLongPtrW(made, GWLP_ID, described.command);
    gui::set_look(made, {.text = gui::theme::colours().text, .background = gui::theme::colours().window});
    return made;
}

std::uint32_t state_of(const fn_toolitem& item) {
    return (item.down ? tool_is_down : 0) | (item.enabled ? 0 : tool_is_disabled) |
           (item.checked ? tool_is_checked : 0) | (item.mixed ? tool_is_mixed : 0) |
           (item.only_drops ? tool_only_drops : 0);
}

bool shows_controls(const ToolBarGroup& group) { return group.is_shown() && !is_upright(group.bar->side); }

}  // namespace

namespace toolbars {

std::shared_ptr<const draw::picture> picture_of(const ToolBarSet& set, std::uint16_t command) {
    for (const auto& group : set.groups)
        for (const fn_toolitem& each : group->items)
            if (each.command == command && each.picture) return each.picture;
    return gui::drawing_of(command);
}

void park_controls(const kept_set& alive, ToolBarSet& set) {
    std::vector<HWND> leaving;
    for (const auto& group : set.groups)
        for (const fn_toolitem& each : group->items)
            if (each.control && GetParent(each.control) != set.frame &&
                (!shows_controls(*group) || GetParent(each.control) != set.window_of(*group)))
                leaving.push_back(each.control);
    for (HWND each : leaving) {
        if (alive) ShowWindow(each, SW_HIDE);
        if (alive) SetParent(each, set.frame);
    }
}

void place_controls(const kept_set& alive, ToolBarSet& set) {
    struct control_place {
        HWND control, bar;
        draw::point corner;
    };
    std::vector<control_place> all;
    for (const auto& group : set.groups)
        if (shows_controls(*group))
            for (const fn_toolitem& each : group->items)
                if (each.control && each.visible)
                    all.push_back({each.control, set.window_of(*group),
                                   each.place.corner() +
                                       draw::point{around_control,
                                                   (each.place.height() - each.control_size.height) / 2}});
    for (const control_place& each : all) {
        if (!alive) return;
        if (GetParent(each.control) != each.bar) SetParent(each.control, each.bar);
        SetWindowPos(each.control, HWND_TOP, each.corner.x, each.corner.y, 0, 0,
                     SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    }
}

void use_button(ToolBarSet& set, HWND bar, std::uint16_t toolbar, std::uint16_t command) {
    ToolBarGroup& group = *set.find(toolbar);
    const fn_toolitem& item = *group.find(command);
    const HWND frame = set.notified;
    if (item.colour) {
        tool_colour_notice told{{bar, command, tool_colour_chosen}, *item.colour};
        SendMessageW(frame, WM_NOTIFY, command, reinterpret_cast<LPARAM>(&told));
        return;
    }
    if (item.chosen) {
        tool_text_notice told{{bar, command, tool_text_chosen}, {}, item.chosen->value};
        item.chosen->text.copy(told.text, std::size(told.text) - 1);
        SendMessageW(frame, WM_NOTIFY, command, reinterpret_cast<LPARAM>(&told));
        return;
    }
    const std::uint16_t meant = item.child ? item.child : command;
    if (group.stays_down)
        FN_ToolItemSetState(
            &set, group.owner, command,
            group.is_exclusive ? state_of(item) | tool_is_down : state_of(item) ^ tool_is_down);
    PostMessageW(frame, WM_COMMAND, meant, 0);
}

void ask_host_to_drop(ToolBarSet& set, HWND bar, ToolBarGroup& group, const fn_toolitem& item) {
    const draw::point corner = gui::to_screen(bar, item.place.corner());
    tool_arrow_notice told{
        {bar, group.id, tool_arrow_pressed},
        group.owner,
        group.id,
        item.command,
        {corner.x, corner.y, corner.x + item.place.width(), corner.y + item.place.height()},
        static_cast<std::uint16_t>(group.bar->side)};
    SendMessageW(set.notified, WM_NOTIFY, group.id, reinterpret_cast<LPARAM>(&told));
}

char16_t letter_of(std::uint32_t colour) {
    constexpr struct {
        std::uint32_t flag;
        char16_t letter;
    } flags[] = {{mixed_colour, u'C'},     {window_colour, u'W'},      {window_text_colour, u'T'},
                 {workspace_colour, u'A'}, {button_face_colour, u'B'}, {transparent_colour, u'N'}};
    constexpr std::uint32_t links = 128;
    for (const auto& each : flags)
        if (colour & each.flag) return each.letter;
    if (!(colour & numbered_colour)) return 0;
    constexpr std::u16string_view letters = u"SDTTM FT TBB HT BTTTBBBTT";
    const std::uint32_t which = colour & colour_below_flags;
    if (which >= links && which < links + 4) return u'L';
    return which < letters.size() && letters[which] != u' ' ? letters[which] : u'\0';
}

void paint_colour(draw::painter& on, const draw::rectangle& area, std::uint32_t colour) {
    constexpr int light = 128;
    const draw::colour shown = colour_of_script(static_cast<std::int32_t>(colour));
    on.fill(area, gui::theme::colours().line);
    on.fill(area.shrunk(1, 1), shown);
    const char16_t letter = letter_of(colour);
    if (!letter) return;
    static const std::shared_ptr<const draw::font> tiny = windows::find_font({.face = u"Small Fonts"}, -6);
    on.write(area, {&letter, 1}, *tiny,
             std::max({shown.red, shown.green, shown.blue}) > light ? draw::black : draw::white,
             {.across = draw::align::centre, .down = draw::level::middle, .single = true, .beyond = true});
}

}  // namespace toolbars

std::uint32_t FN_ToolItemAddBitmap(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t command,
                                   const char16_t* text, const draw::picture* picture) {
    fn_toolitem item{.command = command};
    if (set && command != tool_separator)
        item.picture = picture ? std::make_shared<draw::picture>(*picture) : picture_of(*set, command);
    return add(set, toolbar, text, std::move(item));
}

std::uint32_t FN_ToolItemAddBitmapByPath(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t command,
                                         const char16_t* text, const char16_t* picture) {
    const std::shared_ptr<const draw::picture> found =
        picture ? windows::find_picture(nullptr, picture) : nullptr;
    return FN_ToolItemAddBitmap(set, toolbar, command, text, found.get());
}

std::uint32_t FN_ToolItemAddControl(ToolBarSet* set, std::uint16_t toolbar, const toolbar_control* described,
                                    const char16_t* text) {
    if (!set || !set->find(toolbar)) return 0;
    fn_toolitem item{.command = described->command};
    const kept_set alive(*set);
    switch (described->kind) {
        case tool_new_control:
            item.control = make_control(*set, *described);
            item.makes_control = true;
            if (!item.control) return 0;
            break;
        case tool_control:
            item.control = reinterpret_cast<HWND>(described->control);
            if (!IsWindow(item.control)) return 0;
            break;
        case tool_drops:
            item.drops = true;
            item.child = described->shown;
            break;
        case tool_colour:
            item.drops = true;
            item.colour = 0;
            break;
        case tool_text:
            item.drops = true;
            item.chosen.emplace();
            break;
        default: return 0;
    }
    if (!alive) return 0;
    if (item.control) item.control_size = gui::area_of(item.control).area();
    if (!item.colour) item.picture = picture_of(*set, item.child ? item.child : item.command);
    return add(set, toolbar, text, std::move(item));
}

HWND FN_ToolItemHwndFirst(ToolBarSet* set, HWND owner, std::uint16_t command) {
    return FN_ToolItemHwndNext(set, owner, command, nullptr);
}

HWND FN_ToolItemHwndNext(ToolBarSet* set, HWND owner, std::uint16_t command, HWND before) {
    bool is_behind = !before;
    if (set)
        for (const auto& group : set->groups)
            for (const fn_toolitem& each : group->items) {
                if (group->owner != owner || each.command != command || !each.control) continue;
                if (is_behind) return each.control;
                is_behind = each.control == before;
            }
    return nullptr;
}

std::uint32_t FN_ToolItemGetState(ToolBarSet* set, HWND owner, std::uint16_t command) {
    const found_item found = find(set, owner, command);
    return found ? state_of(*found.item) : no_tool;
}

std::uint32_t FN_ToolItemDisabled(ToolBarSet* set, HWND owner, std::uint16_t command) {
    const found_item found = find(set, owner, command);
    return found ? state_of(*found.item) & tool_is_disabled : 0;
}

std::uint32_t FN_ToolItemSetState(ToolBarSet* set, HWND owner, std::uint16_t command, std::uint32_t state) {
    const found_item found = find(set, owner, command);
    if (!found) return no_tool;
    fn_toolitem& item = *found.item;
    std::uint32_t before = state_of(item);
    constexpr std::uint16_t first_to_drop = 720, last_to_drop = 799;
    if (item.command != command && item.command >= first_to_drop && item.command <= last_to_drop &&
        state & (tool_is_disabled | tool_only_drops)) {
        state = tool_only_drops;
        before = 0;
    }
    const HWND notified = set->notified, control = item.control;
    bool lets_go = false;
    if (found.group->is_exclusive && state & tool_is_down)
        for (fn_toolitem& each : found.group->items)
            lets_go |= std::exchange(each.down, false) && &each != &item;
    item.down = state & tool_is_down;
    item.enabled = !(state & tool_is_disabled);
    item.checked = state & tool_is_checked;
    item.mixed = state & tool_is_mixed;
    item.only_drops = state & tool_only_drops;
    repaint(*set, *found.group);
    if (control) EnableWindow(control, !(state & tool_is_disabled));
    if (lets_go) SendMessageW(notified, WM_MENUSELECT, nothing_selected, 0);
    return before;
}

std::uint32_t FN_ToolItemGetColor(ToolBarSet* set, HWND owner, std::uint16_t command) {
    const found_item found = find(set, owner, command);
    return found ? found.item->colour.value_or(0) : no_tool;
}

void FN_ToolItemSetColor(ToolBarSet* set, HWND owner, std::uint16_t command, std::uint32_t colour) {
    const found_item found = find(set, owner, command);
    if (!found) return;
    found.item->colour = colour;
    repaint(*set, *found.group);
}

void FN_ToolItemSetItem(ToolBarSet* set, HWND owner, std::uint16_t command, std::uint16_t shown,
                        const char16_t* text) {
    const found_item found = find(set, owner, command);
    if (!found) return;
    found.item->child = shown;
    found.item->picture = picture_of(*set, shown);
    if (text) read_text(text, *found.item);
    repaint(*set, *found.group);
}

void FN_ToolItemSetText(ToolBarSet* set, HWND owner, std::uint16_t command, const char16_t* text,
                        std::uint32_t value) {
    if (const found_item found = find(set, owner, command); found && found.item->chosen)
        found.item->chosen = tool_choice{text ? text : u"", value};
}

void FN_ToolItemReplace(ToolBarSet* set, HWND owner, std::uint16_t command, std::uint16_t by,
                        const char16_t* text) {
    if (!set) return;
    const std::shared_ptr<const draw::picture> picture = picture_of(*set, by);
    for (const auto& group : set->groups) {
        fn_toolitem* const item = !owner || group->owner == owner ? group->find(command) : nullptr;
        if (!item) continue;
        item->command = by;
        item->picture = picture;
        read_text(text ? text : u"", *item);
        repaint(*set, *group);
    }
}

namespace {

void enable(ToolBarSet* set, std::uint16_t toolbar, std::optional<std::uint16_t> command, bool enabled) {
    ToolBarGroup* const group = set ? set->find(toolbar) : nullptr;
    if (!group) return;
    std::vector<HWND> controls;
    for (fn_toolitem& each : group->items) {
        if (command && each.command != *command) continue;
        each.enabled = enabled;
        if (each.control) controls.push_back(each.control);
    }
    repaint(*set, *group);
    for (HWND each : controls) EnableWindow(each, enabled);
}

}  // namespace

void FN_ToolGroupEnable(ToolBarSet* set, std::uint16_t toolbar, std::uint32_t enabled) {
    enable(set, toolbar, {}, enabled);
}

void FN_ToolGroupItemEnable(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t command,
                            std::uint32_t enabled) {
    enable(set, toolbar, command, enabled);
}

void FN_ToolGroupReset(ToolBarSet* set, std::uint16_t toolbar) {
    ToolBarGroup* const group = set ? set->find(toolbar) : nullptr;
    if (!group) return;
    bool lets_go = false;
    for (fn_toolitem& each : group->items) lets_go |= std::exchange(each.down, false);
    if (!lets_go) return;
    repaint(*set, *group);
    SendMessageW(set->notified, WM_MENUSELECT, nothing_selected, 0);
}
