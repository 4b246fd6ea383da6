// What a view tells screen readers: a table with a part for each heading and cell.
#include "gui/accessible.h"
#include "items/itemkind.h"
#include "viewcontrol.h"
#include "win/cause.h"

namespace gridlet {

void view_control::describe(gui::accessible& what, std::intptr_t part) {
    if (is_lost()) return;
    const std::vector<element_place> all = items();
    if (part != OBJID_CLIENT) {
        const auto cell = gui::accessible_cell::of(static_cast<int>(part), all.size());
        if (part > 0 && cell.column && cell.row <= of_->row_count())
            describe_cell(what, cell.row, all[static_cast<std::size_t>(cell.column) - 1]);
        return;
    }
    what.role = gui::accessible_role::table;
    what.description = notice();
    for (const element_place& each : all) what.columns.push_back(label_of(*each.of));
    if (all.empty()) return;
    const int width = static_cast<int>(all.size());
    what.parts = (std::min(of_->row_count(), INT32_MAX / width - 1) + 1) * width;
    const auto now = std::ranges::find(all, of_->get_column(), &element_place::column);
    if (const std::int32_t row = of_->current_row(); row && now != all.end())
        what.current = gui::accessible_cell{row, static_cast<int>(now - all.begin()) + 1}.part(all.size());
}

// Describes a cell, or a heading in row 0.
void view_control::describe_cell(gui::accessible& what, std::int32_t row, const element_place& item) {
    if (!row) {
        what.role = gui::accessible_role::column_header;
        what.name = label_of(*item.of);
        return;
    }
    what.role = gui::accessible_role::cell;
    const placed_item here = placed(item, row);
    const std::optional<bool> ticked = kind_of(*item.of, here.its_type).ticked(here);
    if (ticked) {
        what.checkable = true;
        what.checked = *ticked;
        if (can_edit(item)) what.action = u"toggle";
    } else if (item.of->kind == kinds::document) {
        what.name = u"Document";
        what.action = u"open";
    } else {
        what.name = of_->looks().text_in_band(item, row);
    }
    if (is_lost()) return;
    const draw::rectangle place = place_of_item(row, item);
    POINT corner{place.left, place.top};
    ClientToScreen(window(), &corner);
    what.place = draw::rectangle::at({corner.x, corner.y}, {place.width(), place.height()});
    what.focusable = what.selectable = true;
    what.selected = of_->is_selected(row);
    what.focused = (has_focus() || GetCapture() == window()) && of_->current_row() == row &&
                   of_->get_column() == item.column;
    if (what.focused) what.description = notice();
}

// Opens the document of a cell or ticks its box.
void view_control::press_cell(std::int32_t part) {
    const std::vector<element_place> all = items();
    const auto cell = gui::accessible_cell::of(part, all.size());
    if (part < 1 || !cell.row || cell.row > of_->row_count()) return;
    const std::int32_t column = all[static_cast<std::size_t>(cell.column) - 1].column;
    const win::brought_about by_user(win::count_act());
    if (!go_to(cell.row, column)) return;
    const auto item = item_of(column);
    if (item && !open_document(cell.row, *item) && can_edit(*item)) press_kind(*item, {});
}

}  // namespace gridlet
