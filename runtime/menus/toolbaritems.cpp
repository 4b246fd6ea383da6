// Makes the toolbars of a window from the items of its menu.
#include "app/records/controldata.h"
#include "gui/window.h"
#include "objmgr/linker.h"
#include "objmgr/objects.h"
#include "objmgr/sessionwindows.h"
#include "shownmenu.h"
#include "shr/textview.h"
#include "sysfunc/units.h"
#include "systemtypes/windows.h"
#include "toolbarset.h"
#include "windows/resources/resources.h"

namespace toolbars {

// Splits the text at its first comma: "&Save,Save the file" gives the label "Save" and the tip
// "Save the file". Without a comma the whole text serves as both, and only the label loses its
// ampersands.
void read_text(const std::u16string& text, fn_toolitem& button) {
    const std::size_t comma = text.find(u',');
    button.tip = comma == text.npos ? text : text.substr(comma + 1);
    button.label = text.substr(0, comma);
    std::erase(button.label, u'&');
}

// Takes a toolbar out of the set; an id that isn't there does nothing. Callers that go on using
// the set test their `kept_set` after this.
void drop_group(ToolBarSet& set, std::uint16_t id) {
    const auto found = std::ranges::find(set.groups, id, [](const auto& each) { return each->id; });
    if (found == set.groups.end()) return;
    const HWND window = (*found)->float_window;
    // The bar outlives the group and keeps its side, row and title for other users. Once the count
    // is 0, the next `make_group` on this bar reads them anew from its window.
    --(*found)->bar->users;
    set.groups.erase(found);
    // Destroying a window sends it messages before the call returns, so the group is already out
    // of the set by then. The handle was copied above because the group no longer exists here.
    if (window) DestroyWindow(window);
}

namespace {

using buttons_of_bars = std::array<std::vector<fn_toolitem>, toolbars_of_a_window>;

bool is_cascade(COB_THIS* session, OB_OBJECT* item) {
    return ob_get_obinst_system_class(session, item) == system_type::menucascade::id;
}

// Fills a button from the fields of its item. `parent` and `child` are left alone: `link_dropped`
// sets them, and `refresh` relies on their surviving a second read.
void read(COB_THIS* session, const rtmen& item, fn_toolitem& button) {
    const visible_fields fields = menus::fields_of(session, item.object);
    button.command = item.command;
    button.drops = is_cascade(session, item.object);
    button.visible = fields.is_true(attribute::toolbaritemvisible);
    button.enabled = fields.is_true(attribute::enabled);
    button.checked = fields.is_true(attribute::checked);
    button.down = fields.is_true(attribute::toolbaritemdown);
    button.order = fields.number(attribute::toolbarorder);
    button.space = std::max(0, fields.number(attribute::toolbarspace));
    read_text(fields.text(attribute::toolbaritemtext), button);
    const auto picture = [&](attribute name) {
        const std::u16string its_name = fields.text(name);
        // An empty name or a single blank means no picture, and no search is made.
        auto found =
            its_name.empty() || its_name == u" " ? nullptr : windows::find_picture(session, its_name);
        // Only names that end in an exclamation mark are cleared; another name that finds nothing,
        // such as that of a file, stays in the field.
        if (!found && its_name.ends_with(u'!')) fields.set(name, u"");  // no stock picture has this name
        return found;
    };
    button.picture = picture(attribute::toolbarpicturename);
    button.down_picture = picture(attribute::toolbardownpicturename);
}

// Whether an item has a toolbar button. In the menu bar, a picture name that begins with a blank means none.
bool has_button(COB_THIS* session, const rtmen& item) {
    const std::u16string picture = menus::fields_of(session, item.object).text(attribute::toolbarpicturename);
    // An item without a parent stands in the menu bar itself, where even a cascade needs a picture
    // name to get a button. Further down, a cascade gets one without a picture.
    if (!item.parent) return !picture.empty() && picture.front() != u' ';
    return !picture.empty() || is_cascade(session, item.object);
}

// Climbs from the item's parent, so an item is not below itself. It ends at `other` or, past the
// top, at null, which gives false. Records are compared by address, which works because they don't
// move.
bool stands_below(const rtmen* item, const rtmen& other) {
    do item = item->parent;
    while (item && item != &other);
    return item;
}

// Connects a button that has an arrow with the buttons of the items in its menu. The button with the arrow
// shows one of these items itself.
void link_dropped(COB_THIS* session, std::vector<fn_toolitem>& buttons, fn_toolitem& button) {
    const rtmen& item = *menus::record_of(session, button.command);
    const visible_fields fields = menus::fields_of(session, item.object);
    OB_OBJECT* const chosen = fields.object(attribute::dropdownitem);
    // The cascade doesn't show its items on the toolbar: its button is hidden, a stored choice is
    // cleared, and the items' buttons remain ordinary ones.
    if (!fields.is_true(attribute::toolbarshowsitems)) {
        button.visible = false;
        if (chosen)
            ob_set_obinst_field(session, item.object, system_type::menu::field::dropdownitem, nullptr);
        return;
    }
    OB_OBJECT* first = nullptr;
    for (fn_toolitem& each : buttons) {
        const rtmen& other = *menus::record_of(session, each.command);
        // Only buttons of the same toolbar are looked at, and buttons that have an arrow
        // themselves can't be the one shown.
        if (each.drops || !stands_below(&other, item)) continue;
        // An inner cascade comes later in the list than the one around it, so when both show their
        // items, the inner one overwrites `parent` and keeps the button.
        each.parent = button.command;
        // The first item is taken provisionally and the chosen one replaces it. With items A, B, C
        // and B chosen, A is taken, then B, and C changes nothing. If the chosen item isn't among
        // them, A stays.
        if (!button.child || other.object == chosen) {
            button.child = each.command;
            first = other.object;
        }
    }
    // Writes the field only if the result differs from it, so that it names the item really shown,
    // or null if there is none.
    if (first != chosen)
        ob_set_obinst_field(session, item.object, system_type::menu::field::dropdownitem, first);
    // An arrow with no item to show is hidden, even if its own field says visible.
    button.visible &= button.child != 0;
}

// Sorts the items of the menu into toolbars by their toolbar number. All buttons are read first,
// because linking an arrow needs the complete list of its toolbar.
buttons_of_bars buttons_of(COB_THIS* session, std::deque<rtmen>& items) {
    buttons_of_bars all;
    for (const rtmen& item : items) {
        if (!item.object || !has_button(session, item)) continue;
        const std::int32_t number = menus::fields_of(session, item.object).number(attribute::toolbarindex);
        // Scripts number toolbars from 1. An item with a number outside of the range gets no
        // button.
        if (number < 1 || number > static_cast<std::int32_t>(all.size())) continue;
        read(session, item, all[static_cast<std::size_t>(number - 1)].emplace_back());
    }
    for (std::vector<fn_toolitem>& buttons : all) {
        // Linking comes before sorting, since `link_dropped` relies on the order of the menu: it
        // takes the first item, and outer cascades must come before inner ones.
        for (fn_toolitem& each : buttons)
            if (each.drops) link_dropped(session, buttons, each);
        // The sort is stable, so buttons with equal order stay as in the menu: orders 2, 1, 1 give
        // the second, the third, then the first.
        std::ranges::stable_sort(buttons, {}, &fn_toolitem::order);
    }
    return all;
}

// The menu's colours count only if its toolbar style is 1; otherwise the result is empty, as it is
// without a menu.
std::optional<tool_colours> colours_of(FN_CTLDATA& window) {
    OB_OBJECT* const menu = menus::object_of(window);
    if (!menu) return {};
    const visible_fields fields = menus::fields_of(window.session, menu);
    if (fields.number(attribute::toolbarstyle) != 1) return {};
    return tool_colours{colour_of_script(fields.number(attribute::toolbartextcolor)),
                        colour_of_script(fields.number(attribute::toolbarbackcolor)),
                        colour_of_script(fields.number(attribute::toolbarhighlightcolor))};
}

std::u16string title_of(COB_THIS* session, bool of_frame, std::uint16_t index) {
    using field = system_type::application::field;
    std::u16string title =
        app::text_of_application(session, of_frame ? field::frametoolbartitle : field::sheettoolbartitle);
    if (title.empty()) title = of_frame ? u"FrameBar" : u"SheetBar";
    // The first toolbar has the bare title and later ones get their number: index 0 gives
    // "FrameBar", index 1 "FrameBar2".
    return index ? title + shr::digits(index + 1) : title;
}

// Makes a toolbar, in the place of another window's toolbar with the same number, or in a new line.
ToolBarGroup& make_group(ToolBarSet& set, FN_CTLDATA& window, std::uint16_t index) {
    ToolBarGroup& group = set.add_group();
    group.index = index;
    group.owner = window.window;
    group.of_frame = window.as_window->type >= window_type::frame;
    group.active = true;
    // Bars belong to the set and not to a window, so windows of the same bank share the bar with
    // the same index. With a single bank, the frame's toolbars use the sheets' bars too.
    group.bar = &(group.of_frame && !set.is_single_bank ? set.frame_bars : set.sheet_bars)[index];
    ToolBarBar& bar = *group.bar;
    // Of the groups that share a bar only the newest is active. The others stay in the set and
    // still count as users.
    for (const auto& each : set.groups)
        if (each.get() != &group && each->bar == &bar) each->active = false;
    // Only the first user of a bar sets it up from its window's fields. A later one takes the bar
    // as it stands, so a toolbar that was moved stays where it is when another window's buttons
    // take its place.
    if (bar.users++) return group;
    const visible_fields fields(window);
    bar.visible = fields.is_true(attribute::toolbarvisible);
    // Clamped before the cast, so -3 becomes 0 and 9 becomes 4.
    bar.side = static_cast<tool_side>(std::clamp(fields.number(attribute::toolbaralignment), 0, 4));
    bar.title = title_of(window.session, group.of_frame, index);
    bar.floating = floating_place(fields);
    // Needs `side` from above, as the new row is sought on that side.
    bar.row = set.new_row(bar.side, group);
    bar.offset = 0;
    return group;
}

bool has_toolbars(const FN_CTLDATA& window) {
    const window_kind kind = window.as_window->kind;
    return kind == window_kind::main || window.as_window->is_frame() || window.as_window->is_sheet();
}

}  // namespace

draw::rectangle floating_place(const visible_fields& fields) {
    const auto pixels = [&](attribute name, unit_conversion kind) {
        return FN_ConvertUnits(fields.number(name), kind);
    };
    return draw::rectangle::at(
        {pixels(attribute::toolbarx, x_units_to_pixels), pixels(attribute::toolbary, y_units_to_pixels)},
        {pixels(attribute::toolbarwidth, x_units_to_pixels),
         pixels(attribute::toolbarheight, y_units_to_pixels)});
}

// Replaces the titles of all toolbars of the frame or of all those of the sheets, whatever they
// were. Only floating ones have a window of their own whose caption must follow.
void retitle(ToolBarSet& set, bool of_frame) {
    for (const auto& each : set.groups) {
        if (each->of_frame != of_frame) continue;
        each->bar->title = title_of(set.session, of_frame, each->index);
        if (each->float_window) SetWindowTextW(each->float_window, each->bar->title.c_str());
    }
}

// Makes the toolbars or brings existing ones up to date; it can be called again after any change
// to the menu. Groups that still have buttons are kept and just get new items, so their bars keep
// their places.
void make_toolbars(FN_CTLDATA& window) {
    std::deque<rtmen>* const items = menus::items_of(window);
    if (!items || !has_toolbars(window)) return remove_toolbars(window);
    buttons_of_bars buttons = buttons_of(window.session, *items);
    const bool has_any = std::ranges::any_of(buttons, [](const auto& each) { return !each.empty(); });
    // A set is made only if there is a button to show. Without any, an existing set must still be
    // visited, so that its old toolbars go.
    ToolBarSet* const set = has_any ? provide_set(window) : set_of(window);
    if (!set) return;
    const kept_set holder(*set);
    const std::optional<tool_colours> colours = colours_of(window);
    std::vector<std::uint16_t> emptied;
    for (std::uint16_t index = 0; index < buttons.size(); ++index) {
        ToolBarGroup* group = set->find(window.window, index);
        if (buttons[index].empty()) {
            // Dropped only after the loop: destroying a floating window may end the set, which the
            // loop still uses.
            if (group) emptied.push_back(group->id);
            continue;
        }
        if (!group) group = &make_group(*set, window, index);
        group->items = std::move(buttons[index]);
        group->colours = colours;
    }
    for (const std::uint16_t id : emptied)
        if (holder) drop_group(*set, id);
    // One layout after all changes, and only if the set has outlived them.
    if (holder) arrange(*set);
}

void remove_toolbars(FN_CTLDATA& window) {
    ToolBarSet* const set = set_of(window);
    if (!set) return;
    const kept_set holder(*set);
    // A list of ids and not the groups themselves, because `drop_group` erases from the set's
    // groups during the loop.
    const std::vector<std::uint16_t> ids = set->toolbars_of(window.window);
    for (const std::uint16_t id : ids) drop_group(*set, id);
    // The frame may already be destroyed, and then there is nothing left to lay out. The same
    // holds if this window had no toolbars.
    if (!ids.empty() && holder && IsWindow(set->frame)) arrange(*set);
}

namespace {

// Reads a button's item again. Whether the button is visible doesn't change here.
void refresh(COB_THIS* session, ToolBarSet& set, const rtmen& item) {
    ToolBarGroup* const group = set.group_with(item.command);
    if (!group) return;
    fn_toolitem& button = *group->find(item.command);
    // `read` takes visibility from the item's own field alone, which would show a button again
    // that `link_dropped` had hidden.
    const bool is_visible = button.visible;
    read(session, item, button);
    button.visible = is_visible;
    repaint(set, *group);
}

// Whether the button can show the item in `dropdownitem`. Otherwise the field gets the present item back.
bool shows_chosen(COB_THIS* session, ToolBarSet& set, const rtmen& item) {
    ToolBarGroup* const group = set.group_with(item.command);
    // Without a button nothing on a toolbar contradicts the field, so any value may stay.
    if (!group) return true;
    const std::uint16_t child = group->find(item.command)->child;
    OB_OBJECT* const wanted = menus::fields_of(session, item.object).object(attribute::dropdownitem);
    OB_OBJECT* shown = nullptr;
    for (const fn_toolitem& each : group->items) {
        const rtmen* const other = menus::record_of(session, each.command);
        if (!other || each.parent != item.command) continue;
        if (other->object == wanted) return true;
        if (each.command == child) shown = other->object;
    }
    // No button below this arrow has the wanted item. If B is shown and a script assigns an item
    // of another menu, the field is set back to B; with nothing shown it becomes null.
    ob_set_obinst_field(session, item.object, system_type::menu::field::dropdownitem, shown);
    return false;
}

}  // namespace

// Brings the toolbars in line with a changed field of an item. Changes to a button's look only
// read and repaint that button; those that can add, remove, move or relink buttons make the
// window's toolbars again.
void item_changed(COB_THIS* session, const rtmen& item, attribute changed) {
    ToolBarSet* const set = item.window && item.window->as_window ? set_of(*item.window) : nullptr;
    // A refused choice has already been set back, so the toolbars needn't be made again.
    if (changed == attribute::dropdownitem && set && !shows_chosen(session, *set, item)) return;
    switch (changed) {
        case attribute::enabled:
        case attribute::checked:
        case attribute::toolbaritemdown:
        case attribute::toolbaritemtext:
        case attribute::toolbardownpicturename:
            if (set) refresh(session, *set, item);
            break;
        case attribute::toolbarindex: {
            const visible_fields fields = menus::fields_of(session, item.object);
            const std::int32_t number = fields.number(changed);
            if (number < 1 || number > static_cast<std::int32_t>(toolbars_of_a_window)) {
                // A number out of range leaves the button where it is and puts its present number
                // back: 0 assigned to an item on the second toolbar becomes 2. An item without a
                // button keeps the number.
                if (const ToolBarGroup* const stays = set ? set->group_with(item.command) : nullptr)
                    fields.set(changed, stays->index + 1);
                break;
            }
            [[fallthrough]];
        }
        case attribute::toolbarpicturename:
        case attribute::toolbaritemvisible:
        case attribute::toolbarorder:
        case attribute::toolbarspace:
        case attribute::toolbarshowsitems:
        case attribute::dropdownitem:
            // Doesn't ask for `set`, because this change may give the window its first button.
            if (item.window && item.window->as_window) make_toolbars(*item.window);
            break;
        default: break;
    }
}

}  // namespace toolbars
