// What screen readers are told of a bar.
#include "gui/accessible.h"
#include "gui/ribbon/itemwindow.h"

namespace gui::ribbon {

namespace {

// Works on a copy, so the item keeps its marks: "&Save" is read as "Save".
std::u16string without_marks(std::u16string text) {
    std::erase(text, u'&');
    return text;
}

std::u16string name_of_part(int part) {
    switch (part) {
        case minimise_part: return u"Minimise";
        case more_tabs_part: return u"More tabs";
        default: return u"More";
    }
}

}  // namespace

// The text of a field is what its user has written, so its label names it. An item that shows no
// text, such as one with only a picture, goes by the title of its tip.
std::u16string name_for_reader(const item& which) {
    const std::u16string& text = is_field(which.kind) ? which.label : which.text;
    return without_marks(text.empty() ? which.tip_title : text);
}

// Fields are left out, as each has a window of its own. An item whose arrow acts by itself gives
// two parts, the arrow second: such a button, a field and a plain button make parts 1, 2 and 3,
// with 3 for the plain one. The parts point into the cells and are of no use once those are made
// anew.
std::vector<item_window::read_part> item_window::read_parts() {
    std::vector<read_part> parts;
    for (const cell& each : cells()) {
        if (!each.box.empty()) continue;
        parts.push_back({&each, false});
        const item* const which = bar_->items.find(each.handle);
        if (which && !arrow_part(each, *which).empty()) parts.push_back({&each, true});
    }
    return parts;
}

void item_window::describe(accessible& what, std::intptr_t part) {
    if (!bar_) return;
    const std::vector<read_part> parts = read_parts();
    // Parts count from 1; OBJID_CLIENT, which stands for the whole window, is negative and cannot
    // be mixed up with them.
    if (part > 0 && part <= std::ssize(parts)) describe_part(what, parts[static_cast<std::size_t>(part - 1)]);
    if (part != OBJID_CLIENT) return;
    what.role = accessible_role::tool_bar;
    what.parts = static_cast<int>(parts.size());
    // The first match wins, so the item itself is current and not its arrow.
    for (std::size_t i = 0; i < parts.size(); ++i)
        if (marked_ && parts[i].which->handle == marked_ && !what.current)
            what.current = static_cast<int>(i) + 1;
}

void item_window::describe_part(accessible& what, const read_part& part) {
    const cell& its_cell = *part.which;
    what.place = on_screen(its_cell);
    what.enabled = can_act(its_cell.handle);
    what.focused = marked_ == its_cell.handle && !part.is_arrow;
    what.role = accessible_role::button;
    what.action = u"press";
    const item* const found = bar_->items.find(its_cell.handle);
    // Parts of the bar that are no items have only a name and can be pressed.
    if (!found) {
        what.name = name_of_part(its_cell.handle);
        return;
    }
    const item& which = *found;
    what.name = name_for_reader(which);
    what.shortcut = which.shortcut;
    // The panel's title comes first.
    for (int around = bar_->items.parent_of(which.handle); around; around = bar_->items.parent_of(around))
        if (const item* const panel = bar_->items.find(around, kind::panel))
            what.description = without_marks(panel->text);
    // Joined behind the panel's title, as in "Clipboard: Pastes the text"; without a panel the tip
    // stands alone.
    if (!which.tip.empty()) what.description += (what.description.empty() ? u"" : u": ") + which.tip;

    // When the arrow is a part of its own, only that part opens the menu and the button's main
    // part is a plain one. Otherwise the whole button opens it.
    const bool opens = part.is_arrow || which.kind == kind::panel || which.kind == kind::application_button ||
                       (!which.menu.empty() && arrow_part(its_cell, which).empty());
    what.expandable = opens;
    what.expanded = opens && is_open(which.handle);
    if (which.kind == kind::application_button && what.name.empty()) what.name = u"Application";
    if (which.kind == kind::category) {
        what.role = accessible_role::tab;
        what.selectable = true;
        what.selected = bar_->items.active() == which.handle;
    } else if (which.kind == kind::check_box) {
        what.role = accessible_role::check_box;
        what.action = u"toggle";
        what.checkable = true;
        // The third state counts only where the item allows three, and then it wins: a box that is
        // also checked is reported as mixed and not as checked.
        what.mixed = which.three_state && which.third_state;
        what.checked = which.checked && !what.mixed;
    } else {
        what.pressed = which.checked;
    }
}

}  // namespace gui::ribbon
