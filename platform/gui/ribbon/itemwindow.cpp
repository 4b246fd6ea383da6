/*
 * Turns the items of a bar into cells, paints them and makes acts of what the mouse does. The
 * other methods reach the cells through cells(), which lays them out anew when they are out of
 * date, so painting and hit tests agree. Places in cells_ are kept unmirrored: seen() mirrors them
 * on the way out and at() mirrors the pointer on the way in. Messages enter at handle(), while
 * hot_, pressed_ and marked_ hold what the pointer, the button and the keys are on.
 */
#include "gui/ribbon/itemwindow.h"

#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/controls/common.h"
#include "gui/pointers.h"
#include "gui/ribbon/barwindow.h"
#include "gui/ribbon/workingbar.h"
#include "gui/tips.h"
#include "gui/window/parts.h"

namespace gui::ribbon {

using theme::state;

// Both functions hold a plain pointer to the bar, so the result must not outlive bar_.
measures item_window::measure() const {
    return {bar_->items, its_look().font ? its_look().font : theme::usual_font(),
            [of = bar_.get()](const std::u16string& name) { return of->picture(name); },
            [of = bar_.get()](draw::size units) { return of->owner().pixels(units); }};
}

bool item_window::is_mirrored() const { return style_of(window()).extended_style & WS_EX_LAYOUTRTL; }

draw::rectangle item_window::seen(const draw::rectangle& place) const {
    return is_mirrored() ? mirrored(place, area().width()) : place;
}

draw::rectangle item_window::on_screen(const cell& which) const {
    return seen(which.place).moved(inner_on_screen(window()).corner());
}

const std::vector<cell>& item_window::cells() {
    if (!bar_) return cells_;
    // The flag is cleared on this line whichever way the test goes. A new layout replaces the
    // contents of cells_, so a pointer or reference to a cell holds only until then.
    if (!std::exchange(is_stale_, false) && version_ == bar_->items.version()) return cells_;
    version_ = bar_->items.version();
    cells_.clear();
    lay_out(measure());
    return cells_;
}

const cell* item_window::cell_of(int handle) {
    const auto found = std::ranges::find(cells(), handle, &cell::handle);
    // Handle 0 stands for no cell and gives null without regard to the search.
    return handle && found != cells_.end() ? &*found : nullptr;
}

void item_window::look_again() {
    is_stale_ = true;
    // Several changes before the posted call runs lead to a single refresh.
    if (looks_) return;
    looks_ = post_call(window(), [window = window()] {
        // The window may have ended before the call runs, so the call carries its handle and looks
        // the control up again instead of holding `this`.
        if (auto* const alive = control_of<item_window>(window))
            keep_control(window, [alive] { alive->refresh(); });
    });
}

void item_window::refresh() {
    // Cleared first, so that a change during this refresh can post another one.
    looks_ = false;
    if (!bar_) return;
    cells();
    arranged();
    if (gone()) return;
    invalidate();
    if (const auto working = working_bar::current()) working->cells_changed(window());
}

void item_window::paint_cells(draw::painter& on, const measures& by) {
    for (const cell& each : cells()) {
        const draw::rectangle place = seen(each.place);
        if ((place & on.clipped()).empty()) continue;
        const bool can = can_act(each.handle), is_hot = hot_.handle == each.handle || marked_ == each.handle;
        // The comparison includes the arrow: a button pressed beside its arrow no longer looks
        // held once the pointer moves onto the arrow.
        const bool is_held = pressed_.handle == each.handle && hot_ == pressed_;
        paint_cell(on, by, each,
                   {.how = theme::when(!can, state::disabled) | theme::when(can && is_hot, state::hot) |
                           theme::when(can && (is_held || is_open(each.handle)), state::pressed),
                    .on_arrow = hot_.on_arrow,
                    .mirrored = is_mirrored()});
        // A field covers what lies below it, so the focus frame is larger than the field.
        if (can && marked_ == each.handle)
            theme::paint(on, theme::part::focus, theme::state::normal, place.shrunk(0, each.box.empty()));
    }
}

void item_window::paint_cell(draw::painter& on, const measures& by, const cell& which,
                             const item_state& state) {
    paint_item(on, by, which, seen(which.place), state);
}

// Pages are known to the working bar and menus to the bar's window, so both are asked.
bool item_window::is_open(int handle) const {
    const auto working = working_bar::current();
    const auto* const shown = control_of<bar_window>(bar_->window());
    return (working && working->has_open(handle)) || (shown && shown->has_open_menu(handle));
}

bool item_window::can_act(int handle) const {
    // Negative handles are parts of the bar without an item; for them only the window's own state
    // counts.
    return IsWindowEnabled(bar_->window()) && (handle < 0 || bar_->items.is_enabled(handle));
}

item_window::spot item_window::at(draw::point place) {
    if (!bar_) return {};
    // Cells are compared unmirrored: in an area 200 wide, x = 0 becomes 199.
    if (is_mirrored()) place.x = area().width() - 1 - place.x;
    for (const cell& each : cells()) {
        if (!each.place.contains(place)) continue;
        const item* const which = bar_->items.find(each.handle);
        return {each.handle, which && arrow_part(each, *which).contains(place)};
    }
    return {};
}

// Whether a press acts at once: on all that opens something. Other items act when they are released.
bool item_window::acts_at_once(const spot& where) const {
    const item* const which = bar_->items.find(where.handle);
    if (!which) return where.handle != minimise_part;
    if (which->kind == kind::panel || which->kind == kind::category ||
        which->kind == kind::application_button)
        return true;
    // cell_of() may lay the cells out and so isn't const, which is why the const is cast away
    // here.
    const cell* const its_cell = const_cast<item_window*>(this)->cell_of(where.handle);
    // Without an arrow part the whole cell opens the menu. Where there is one, a press beside it
    // waits for the release.
    return !which->menu.empty() && (where.on_arrow || arrow_part(*its_cell, *which).empty());
}

void item_window::act(int handle, bool on_arrow, bool by_key) {
    by_key_ = by_key;
    const cell* const which = bar_ ? cell_of(handle) : nullptr;
    if (!which || !can_act(handle)) return;
    // The action may let go of the bar or cause a new layout. The bar is therefore held, and the
    // cell is passed on as a copy.
    const auto alive = bar_;
    act_on(cell(*which), on_arrow);
}

void item_window::act_on(const cell& which, bool on_arrow) {
    const item& what = *bar_->items.find(which.handle);
    auto* const shown = control_of<bar_window>(bar_->window());
    if (shown && !what.menu.empty() && (on_arrow || arrow_part(which, what).empty()))
        shown->open_menu(*this, which);
    else
        bar_->act(which.handle);
}

void item_window::point_at(draw::point place) {
    const spot now = at(place);
    if (std::exchange(hot_, now) == now) return;
    invalidate();
    show_tip(now);
    // While a button is held the highlight stays with the pressed item. Parts with negative
    // handles are reported as 0.
    if (!pressed_.handle) bar_->highlight(std::max(0, now.handle));
}

void item_window::leave() {
    if (std::exchange(hot_, {}) == spot()) return;
    invalidate();
    show_tip({});
    bar_->highlight(0);
}

void item_window::show_tip(const spot& where) {
    const cell* const its_cell = cell_of(where.handle);
    const item* const which = its_cell ? bar_->items.find(where.handle) : nullptr;
    offer_tip(window(), which ? seen(its_cell->place) : draw::rectangle(),
              which ? tip_of(*which, *its_cell) : std::u16string());
}

void item_window::press(draw::point place) {
    const spot where = at(place);
    if (!where.handle || !can_act(where.handle)) return;
    // A press can arrive without a move before it, so the spot under the pointer is set here too.
    hot_ = where;
    end_tip();
    if (acts_at_once(where)) return act(where.handle, where.on_arrow);
    pressed_ = where;
    SetCapture(window());
    // SetCapture sends a message to the window that loses the capture, and what runs then may end
    // this one.
    if (!gone()) invalidate();
}

void item_window::release(draw::point place) {
    // Emptied before ReleaseCapture, whose WM_CAPTURECHANGED clears pressed_ as well; the copy and
    // the hit test are taken beforehand. The act comes last because it may end the window.
    const spot was = std::exchange(pressed_, {});
    if (!was.handle) return;
    const bool acts = at(place) == was;
    ReleaseCapture();
    if (gone()) return;
    invalidate();
    if (acts) act(was.handle, was.on_arrow);
}

void item_window::mark(int handle) {
    if (std::exchange(marked_, handle) == handle) return;
    invalidate();
    if (bar_) bar_->highlight(std::max(0, handle));
}

std::intptr_t item_window::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (!bar_) return control::handle(number, first, second);
    const auto alive = bar_;
    switch (number) {
        case WM_MOUSEMOVE: point_at(place_in(second)); return 0;
        case WM_MOUSELEAVE: leave(); return 0;
        case WM_LBUTTONDOWN:
        // The second press of a quick pair arrives as a double click and must count like the
        // first.
        case WM_LBUTTONDBLCLK: press(place_in(second)); return 0;
        case WM_LBUTTONUP: release(place_in(second)); return 0;
        case WM_CAPTURECHANGED:
            // Losing the capture drops the press, so a later release does nothing.
            pressed_ = {};
            invalidate();
            return 0;
        case BM_CLICK: {
            const std::vector<read_part> parts = read_parts();
            // Parts are counted from 1; 0 and numbers past the end are ignored.
            if (!first || first > parts.size()) return 0;
            const read_part chosen = parts[first - 1];
            act(chosen.which->handle, chosen.is_arrow);
            return 0;
        }
        default: return control::handle(number, first, second);
    }
}

// Title "Save", shortcut "Ctrl+S" and text "Writes the file" give "Save (Ctrl+S)" with the text on
// a second line. Without the title the text moves up, "Writes the file (Ctrl+S)", and isn't
// repeated.
std::u16string tip_of(const item& which, const cell& where) {
    const bool has_own = !which.tip.empty() || !which.tip_title.empty();
    std::u16string tip = which.tip_title;
    if (!has_own && where.shape == shape::bare) tip = which.text;
    // Only the item's own label loses its key marks; a tip written for the item keeps every &.
    if (!has_own) std::erase(tip, u'&');
    if (tip.empty()) tip = which.tip;
    if (tip.empty()) return tip;
    if (!which.shortcut.empty()) tip += u" (" + which.shortcut + u")";
    if (!which.tip_title.empty() && !which.tip.empty()) tip += u"\n" + which.tip;
    return tip;
}

}  // namespace gui::ribbon
