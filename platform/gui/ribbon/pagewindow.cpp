/*
 * Shows the panels of a category inside the bar, or single panels in a window that the bar has
 * opened. show() sets the content; lay_out() then gets a layout from lay_out_page(), moves its
 * cells to their places on the page and keeps the layout for painting and for the window's width.
 * Combo boxes and spins are real child windows, which fields_ arranges over the cells. Clicks go
 * through act_on(), while messages from the fields arrive in handle(), which also starts and ends
 * the bar's working state as they gain and lose the focus.
 */
#include "gui/ribbon/pagewindow.h"

#include <algorithm>

#include "draw/painter.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/edit/edit.h"
#include "gui/ribbon/barwindow.h"

namespace gui::ribbon {

void page_window::show(std::shared_ptr<ribbon::bar> of, const page_content& what) {
    bar_ = std::move(of);
    content_ = what;
    // Made once, on the first call, since it needs a bar. Before that there are no fields, which
    // is why many methods test fields_.
    if (!fields_) fields_.emplace(window(), bar_);
    look_again();
}

// A list of panels may hold handles that no longer belong to one. They are dropped here, because
// lay_out_page() uses what it finds unchecked.
std::vector<int> page_window::panels() const {
    if (content_.category) return bar_->items.in(content_.category);
    std::vector<int> left = content_.panels;
    std::erase_if(left, [this](int each) { return !bar_->items.find(each, kind::panel); });
    return left;
}

// Panels that were opened by themselves have their usual form.
void page_window::lay_out(const measures& by) {
    // INT_MAX as width means that no panel is ever narrowed or left out.
    layout_ = lay_out_page(by, panels(), content_.category ? area().width() : INT_MAX);
    int x = 0;
    for (const placed_panel& panel : layout_.panels) {
        for (cell each : panel.cells) {
            // Cells count from their panel's corner: after panels of 109 and 53, the third one's
            // move by 162. An empty box is left alone, because being empty is what marks a cell as
            // no field.
            each.place = each.place.moved(x, 0);
            if (!each.box.empty()) each.box = each.box.moved(x, 0);
            cells_.push_back(each);
        }
        x += panel.width;
    }
    if (!layout_.beyond.empty())
        cells_.push_back({more_panels_part, shape::usual, {x, 0, area().width(), by.page()}, {}});
}

int page_window::wanted_width() {
    // Called for its effect only: layout_ has to be up to date before its widths are added.
    cells();
    int width = 0;
    for (const placed_panel& each : layout_.panels) width += each.width;
    return width - !layout_.panels.empty();  // the window's frame stands for the last panel's line
}

void page_window::arranged() {
    // An opened window whose panels have all gone or been hidden has nothing to show and is
    // closed. When only the room is missing, `beyond` is not empty and the window stays.
    if (is_opened() && layout_.panels.empty() && layout_.beyond.empty()) {
        if (const auto working = working_bar::current()) working->close_page(window());
        return;
    }
    fields_->arrange(cells_);
}

void page_window::paint(draw::painter& on) {
    if (!bar_) return;
    const measures by = measure();
    const draw::rectangle whole = area();
    theme::paint(on, theme::part::window, theme::state::normal, whole);
    if (!is_opened()) on.fill({0, by.page(), whole.right, by.page() + 1}, theme::colours().line);
    paint_cells(on, by);
    int x = 0;
    for (const placed_panel& each : layout_.panels) {
        paint_panel(on, by, each, x);
        x += each.width;
    }
}

// The heights repeat those of layout.cpp, 4 above three rows, and must change with them. With rows
// of 24 the title starts at 76.
void page_window::paint_panel(draw::painter& on, const measures& by, const placed_panel& which, int left) {
    constexpr int beside_lines = 6, above_rows = 4, below_title = 4;
    const int rows_end = above_rows + 3 * by.row(), right = left + which.width - 1;
    const draw::colour line = theme::colours().light_line;
    const auto stroke = [&](int x, int top, int bottom) { on.fill(seen({x, top, x + 1, bottom}), line); };
    // The last panel is known by its address, so `which` must be the element of layout_ itself and
    // no copy.
    if (!is_opened() || &which != &layout_.panels.back())
        stroke(right, beside_lines, by.page() - beside_lines);
    for (const int each : which.lines) stroke(left + each, above_rows + 4, rows_end - 4);
    // A panel that has become a button already shows its title as the button's text.
    if (which.is_button) return;
    on.write(seen({left, rows_end, right, by.page() - below_title + 2}), bar_->items.find(which.handle)->text,
             *by.font, theme::colours().quiet_text,
             {.across = draw::align::centre,
              .down = draw::level::middle,
              .single = true,
              .marks = draw::ampersands::hidden,
              .right_to_left = is_mirrored()});
}

// A category of 0 makes the new window take the list of panels. A panel's own handle turns up as a
// cell only when the panel has become a button.
void page_window::act_on(const cell& which, bool on_arrow) {
    if (which.handle == more_panels_part)
        return working_bar::begin(bar_)->open_page(*this, which, {0, layout_.beyond});
    if (bar_->items.find(which.handle, kind::panel))
        return working_bar::begin(bar_)->open_page(*this, which, {0, {which.handle}});
    if (field_of(which.handle)) return enter_field(which.handle);
    item_window::act_on(which, on_arrow);
}

void page_window::enter_field(int handle) {
    const HWND field = field_of(handle);
    if (auto* const shown = control_of<bar_window>(bar_->window())) shown->note_focus();
    SetFocus(field);
    // The focus may have gone on to a window inside the field, such as the edit of a combo box, so
    // the text is selected where the focus is now.
    if (lies_in(field, GetFocus())) SendMessageW(GetFocus(), EM_SETSEL, 0, -1);
}

// Goes by the order of the cells, over fields that can act. With 5, 8 and 9, the one after 8 is 9
// and the one before is 5. A handle that is not among them gives 0, too.
int page_window::field_beside(int handle, bool backwards) {
    std::vector<int> all;
    for (const cell& each : cells())
        if (field_of(each.handle) && can_act(each.handle)) all.push_back(each.handle);
    if (backwards) std::ranges::reverse(all);
    const auto found = std::ranges::find(all, handle);
    return found == all.end() || found + 1 == all.end() ? 0 : *(found + 1);
}

void page_window::finish_field(int handle, bool takes_it) {
    if (fields_) fields_->finish(handle, takes_it);
}

void page_window::take_typed() {
    // Keeps the bar alive until the call is over, even if bar_ is let go meanwhile.
    const auto alive = bar_;
    if (fields_) fields_->take(fields_->typed_one());
}

void page_window::paint_cell(draw::painter& on, const measures& by, const cell& which,
                             const item_state& state) {
    if (which.handle != more_panels_part) return item_window::paint_cell(on, by, which, state);
    theme::paint(on, theme::part::tool_button, state.how, seen(which.place).shrunk(1, 3));
    theme::paint(on, theme::part::arrow_down, state.how, seen(which.place));
}

std::intptr_t page_window::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    // paint() fills the whole area, so erasing first would only flicker.
    if (number == WM_ERASEBKGND) return 1;
    if (number == WM_PARENTNOTIFY && bar_)
        if (auto* const shown = control_of<bar_window>(bar_->window())) shown->note_focus();
    // Only controls send their window along; commands from menus and accelerators have 0 there.
    if (number != WM_COMMAND || !bar_ || !second) return item_window::handle(number, first, second);
    const auto alive = bar_;
    const auto code = static_cast<std::uint16_t>(first >> 16);
    const HWND field = reinterpret_cast<HWND>(second);
    // A spin sends the codes of an edit and a combo box its own, with other numbers for the same
    // event, so the kind has to be known before the code is compared.
    const bool is_spin = bar_->items.find(fields_->item_of(field), kind::spin);
    if (code == (is_spin ? EN_SETFOCUS : CBN_SETFOCUS)) working_bar::begin(bar_);
    fields_->answer(field, code);
    if (code != (is_spin ? EN_KILLFOCUS : CBN_KILLFOCUS)) return 0;
    if (const auto working = working_bar::current()) working->end_when_idle();
    // Uses `alive`, as answering the field may have changed bar_.
    if (auto* const shown = control_of<bar_window>(alive->window())) shown->look_again();
    return 0;
}

}  // namespace gui::ribbon

namespace gui {
std::unique_ptr<control> make_ribbon_page(HWND window) {
    return std::make_unique<ribbon::page_window>(window);
}
}  // namespace gui
