// The context menu of toolbars, and the menus that their buttons drop down.
#include <set>

#include "gui/controls/common.h"
#include "gui/gui.h"
#include "objmgr/backing.h"
#include "shownmenu.h"
#include "systemtypes/windows.h"
#include "toolbarset.h"

namespace toolbars {

namespace {

enum context_command : std::uint16_t { dock = 300, labels = 305, tips = 306, customize = 307, new_bar = 308 };

constexpr std::size_t own_texts = 7;

// Returns the texts of the context menu. The application may have its own, in another language.
std::array<std::u16string, own_texts> texts_of_menu(COB_THIS* session) {
    std::array<std::u16string, own_texts> texts{u"&Left",     u"&Top",       u"&Right",        u"&Bottom",
                                                u"&Floating", u"Show Te&xt", u"Show &Hintlets"};
    if (!session) return texts;
    const std::u16string all =
        app::text_of_application(session, system_type::application::field::toolbarmenutexts);
    std::size_t from = 0;
    for (std::size_t place = 0; place < texts.size() && from < all.size(); ++place) {
        const std::size_t end = std::min(all.find(u',', from), all.size());
        texts[place] = all.substr(from, end - from);
        from = end + 1;
    }
    return texts;
}

void add_customizing(const ToolBarSet& set, gui::menu& menu) {
    const bool enabled =
        std::ranges::none_of(set.groups, [](const auto& each) { return each->active && each->extra; });
    menu.insert(-1, {.separator = true});
    menu.insert(-1, {.text = u"&Customize...", .command = customize, .enabled = enabled});
    menu.insert(-1, {.text = u"&New...", .command = new_bar, .enabled = enabled});
}

std::shared_ptr<gui::menu> context_menu(ToolBarSet& set, const ToolBarGroup& of) {
    const auto menu = std::make_shared<gui::menu>();
    for (const auto& each : set.groups)
        if (each->active)
            menu->insert(-1, {.text = each->bar->title, .command = each->id, .checked = each->bar->visible});
    menu->insert(-1, {.separator = true});
    const auto texts = texts_of_menu(set.session);
    for (std::uint16_t place = 0; place < texts.size(); ++place) {
        const auto command = static_cast<std::uint16_t>(dock + place);
        const bool checked = command == labels ? set.metrics.labels != nullptr
                             : command == tips ? set.tips
                                               : place == static_cast<std::uint16_t>(of.bar->side);
        if (command == labels) {
            if (set.can_be_customized) add_customizing(set, *menu);
            menu->insert(-1, {.separator = true});
        }
        menu->insert(-1, {.text = texts[place], .command = command, .checked = checked});
    }
    return menu;
}

void assign_to_application(ToolBarSet& set, std::uint16_t field, bool value) {
    COB_THIS* const session = set.session;
    if (!session->appl_object) return;
    ob_set_int_field(session, session->appl_object, field, value);
    FN_FieldUpdate(session, session->appl_object, field, 0);
}

}  // namespace

void open_context_menu(ToolBarSet& set, HWND bar, draw::point on_screen) {
    const std::vector<ToolBarGroup*> groups = set.shown_in(bar);
    if (groups.empty() || set.area || !user_may_arrange(set.session)) return;
    const draw::point place = gui::from_screen(bar, on_screen);
    const auto under = std::ranges::find_if(
        groups, [place](const ToolBarGroup* each) { return each->place.contains(place); });
    const ToolBarGroup& meant = under == groups.end() ? *groups.back() : **under;
    set.context = meant.id;
    gui::pop_up(context_menu(set, meant), bar, on_screen);
}

bar_help help_for(std::uint16_t command) {
    switch (command) {
        case 0: return bar_help::none;
        case labels: return bar_help::labels;
        case tips: return bar_help::tips;
        case customize: return bar_help::customize;
        case new_bar: return bar_help::new_bar;
        default: return command >= dock && command < labels ? bar_help::side : bar_help::toolbar;
    }
}

void run_context_command(ToolBarSet& set, HWND bar, std::uint16_t command) {
    using field = system_type::application::field;
    if (command >= dock && command < labels)
        return move_bar(set, set.context, static_cast<tool_side>(command - dock));
    if (command == labels)
        return set.session ? assign_to_application(set, field::toolbartext, set.metrics.labels == nullptr)
                           : FN_ToolBarShowText(&set, set.metrics.labels == nullptr);
    if (command == tips)
        return set.session ? assign_to_application(set, field::toolbartips, !set.tips)
                           : FN_ToolBarShowTips(&set, !set.tips);
    if (command == customize) return tell_window(set, bar_code::customize, set.context, bar);
    if (command == new_bar) return tell_window(set, bar_code::new_bar, 0, bar);
    if (const ToolBarGroup* const group = set.find(command))
        return show_bar(set, command, !group->bar->visible);
    // The user has chosen an item that a button has dropped down: the button shows it from now on.
    COB_THIS* const session = set.session;
    const rtmen* const chosen = set.menu_item(command);
    ToolBarGroup* const group = chosen && chosen->object ? set.group_with(command) : nullptr;
    if (!group) return;
    const std::uint16_t parent = group->find(command)->parent;
    if (const rtmen* const dropper = set.menu_item(parent); dropper && dropper->object) {
        ob_set_obinst_field(session, dropper->object, system_type::menu::field::dropdownitem, chosen->object);
        group->find(parent)->child = command;
        InvalidateRect(bar, nullptr, true);
    }
    PostMessageW(set.notified, WM_COMMAND, command, 0);
}

// Returns a button's name: its label, or else the text of its menu item.
std::u16string name_of(const ToolBarSet& set, const fn_toolitem& button) {
    const rtmen* const item = button.label.empty() ? set.menu_item(button.command) : nullptr;
    if (!item || !item->object) return button.label;
    std::u16string name = menus::fields_of(set.session, item->object).text(attribute::text);
    std::erase(name, u'&');
    return name;
}

namespace {

gui::menu_item menu_item_of(const fn_toolitem& button, const std::u16string& text) {
    return {.text = text,
            .command = button.command,
            .picture = button.picture,
            .enabled = button.enabled,
            .checked = button.checked};
}

std::vector<fn_toolitem> without_room(ToolBarGroup& group) {
    std::vector<fn_toolitem> found;
    for (const fn_toolitem& each : group.items) {
        const fn_toolitem& standing = each.parent ? *group.find(each.parent) : each;
        if (each.visible && !each.drops && standing.visible && standing.place.empty()) found.push_back(each);
    }
    return found;
}

}  // namespace

void drop_hidden(HWND bar, std::uint16_t id) {
    ToolBarSet* set = set_of_bar(bar);
    std::set<std::uint16_t> told;  // items whose menus are up to date
    for (const fn_toolitem& each : without_room(*set->find(id))) {
        const rtmen* const item = set->menu_item(each.command);
        if (!item || !item->parent || !told.insert(item->parent->command).second) continue;
        menus::bring_up_to_date(set->notified, each.command);
        set = set_of_bar(bar);
        if (!set || !set->find(id)) return;
    }
    ToolBarGroup& group = *set->find(id);
    const auto menu = std::make_shared<gui::menu>();
    for (const fn_toolitem& each : without_room(group))
        menu->insert(-1, menu_item_of(each, name_of(*set, each)));
    if (menu->items().empty()) return;
    gui::pop_up(menu, bar, gui::to_screen(bar, {group.more.left, group.more.bottom}));
}

void drop_down(ToolBarSet& set, HWND bar, std::uint16_t command) {
    ToolBarGroup& group = *set.group_with(command);
    const auto menu = std::make_shared<gui::menu>();
    for (const fn_toolitem& each : group.items)
        if (each.parent == command && each.visible) menu->insert(-1, menu_item_of(each, each.label));
    if (menu->items().empty()) return;
    // A menu with several columns shows only the pictures.
    const rtmen* const dropper = set.menu_item(command);
    const std::int32_t columns =
        dropper && dropper->object
            ? menus::fields_of(set.session, dropper->object).number(attribute::dropdowncolumns)
            : 0;
    if (columns > 1)
        menu->set_look({.columns = std::min(columns, static_cast<std::int32_t>(menu->items().size()))});
    const draw::rectangle& button = group.find(command)->place;
    const tool_side side = group.bar->side;
    const draw::point place{side == tool_side::left ? button.right : button.left,
                            is_upright(side) ? button.top : button.bottom};
    gui::pop_up(menu, bar, gui::to_screen(bar, place),
                side == tool_side::right ? gui::menu_side::left : gui::menu_side::right);
}

}  // namespace toolbars
