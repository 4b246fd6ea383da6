/*
 * Drops a grid of cells beside a button and turns pointer and key input into one choice. While the
 * picker is created, its derived class fills the cells through begin, and open then makes the
 * sheet, which hands pointer messages and painting back to the picker. Both kinds of input meet in
 * point_at, which moves the current cell, and in finish, which chooses and closes. Many of these
 * calls can destroy the picker, so gone() is asked before its state is used again.
 */
#include "picker.h"

#include "draw/painter.h"
#include "gui/controls/common.h"
#include "gui/gui.h"
#include "gui/tips.h"
#include "gui/windowclass.h"

namespace toolbars {

namespace {

namespace theme = gui::theme;

// Keeps the picker's window handle instead of a pointer and looks the picker up at each use, so a
// picker that no longer exists is simply not found.
class picker_sheet : public gui::control, public gui::dropped_window {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override {
        // The creation parameter is the picker's window. Messages that arrive before this one find
        // `owner_` still null.
        if (number == WM_CREATE)
            owner_ = static_cast<HWND>(reinterpret_cast<const CREATESTRUCTW*>(second)->lpCreateParams);
        auto* const owner = gui::control_of<picker>(owner_);
        if (owner && owner->take_pointer(number, second)) return 0;
        // The pointer message may have closed the picker and with it this sheet, so the default
        // handling runs only if the sheet still exists.
        return gone() ? 0 : control::handle(number, first, second);
    }

    HWND opener() const override { return owner_; }
    void show_there() override {
        if (auto* const owner = gui::control_of<picker>(owner_)) owner->show_sheet();
    }
    void leave() override {
        if (auto* const owner = gui::control_of<picker>(owner_)) owner->close();
    }

  private:
    void paint(draw::painter& on) override {
        if (auto* const owner = gui::control_of<picker>(owner_)) owner->paint_sheet(on);
    }

    HWND owner_ = nullptr;
};

std::unique_ptr<gui::control> make_sheet(HWND window) { return std::make_unique<picker_sheet>(window); }

// A window procedure has a fixed signature, so the maker is a template argument and each kind of
// control gets a procedure of its own.
template <gui::control_maker Make>
LRESULT procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    return gui::control_procedure(window, message, first, second, Make);
}

template <gui::control_maker Make>
bool register_picker(const char16_t* name) {
    return gui::register_kind(name, procedure<Make>, false);
}

// Returns the place beside a button. Where the monitor ends, it is aligned with the button's other edge.
draw::point place_beside(const draw::rectangle& button, std::uint16_t side, draw::size size) {
    const draw::rectangle room = gui::room_on_screen(button.corner());
    // With a button from 1800 to 1900, a width of 200 and a monitor that ends at 1920, 2000 is too
    // far right, so the picker starts at 1900 - 200 = 1700.
    const int x = button.left + size.width > room.right ? button.right - size.width : button.left;
    const int y = button.top + size.height > room.bottom ? button.bottom - size.height : button.top;
    switch (side) {
        case picker_left: return {button.left - size.width, y};
        case picker_above: return {x, button.top - size.height};
        case picker_right: return {button.right, y};
        default: return {x, button.bottom};
    }
}

}  // namespace

void register_pickers() {
    // The static variable makes the registrations run once, however often this is called. The
    // first name is the class of the sheet, which open needs.
    static const bool are_known =
        register_picker<make_sheet>(u"ovpicker") && register_picker<make_button_picker>(u"ButtonDD32_100") &&
        register_picker<make_palette>(u"CPalette32_100") && register_picker<make_colour_well>(u"Well32_100");
    static_cast<void>(are_known);
}

void picker::lay_out(int columns, draw::size cell, int between, int around) {
    // At least one column is kept, because the count is divided by it below.
    columns_ = std::max(1, columns);
    int count = 0;
    // Cells fill the rows from left to right. With 3 columns, cells of 20 by 20, 2 between and 4
    // around, the cell at place 4 falls in column 1 of row 1, at 4 + 22 = 26 in both directions.
    for (auto& each : cells_) {
        each.place = draw::rectangle::at({around + count % columns_ * (cell.width + between),
                                          around + count / columns_ * (cell.height + between)},
                                         cell);
        ++count;
    }
    // Rounds up, so a last row that isn't full still counts: 7 cells in 3 columns take (7 + 2) / 3
    // = 3 rows.
    const int rows = (count + columns_ - 1) / columns_;
    // The last cell has no gap after it, so one `between` is taken off: 8 + 3 * 22 - 2 = 72.
    // Without cells the height would fall below the two edges, which the maximum prevents.
    size_ = {2 * around + columns_ * (cell.width + between) - between,
             2 * around + std::max(0, rows * (cell.height + between) - between)};
}

// Needs the button, the side and the size, so begin must have taken the record and laid out the
// cells before.
bool picker::open() {
    const draw::point corner = place_beside(button_, side_, size_);
    const HWND sheet = CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOPMOST, u"ovpicker", u"", WS_POPUP, corner.x,
                                       corner.y, size_.width, size_.height, GetAncestor(window(), GA_ROOT),
                                       nullptr, nullptr, window());
    if (gone() || !sheet) return false;
    // Stored before the focus moves, since the messages sent by that can close the picker, and
    // WM_DESTROY destroys only a sheet it finds here.
    sheet_ = sheet;
    SetFocus(window());
    if (!gone()) show_sheet();
    return !gone();
}

void picker::show_sheet() {
    ShowWindow(sheet_, SW_SHOWNOACTIVATE);
    if (!gone()) hold_.take(sheet_);
}

// The button is kept in screen coordinates. Where the screen's origin lies in this window is the
// distance to move it by.
draw::rectangle picker::drop_button() const { return button_.moved(gui::from_screen(window(), {})); }

// Destroys the picker's window, which takes the sheet along. Callers must not use the picker's
// state afterwards without asking gone().
void picker::close() {
    if (!gone()) DestroyWindow(window());
}

// Returns -1 for a gap, for the edges and for a disabled cell.
int picker::at(draw::point place) const {
    const auto found = std::ranges::find_if(
        cells_, [place](const cell& each) { return each.enabled && each.place.contains(place); });
    return found == cells_.end() ? -1 : static_cast<int>(found - cells_.begin());
}

void picker::point_at(int place) {
    // Moving within the same cell ends here, without painting or a new tip.
    if (std::exchange(current_, place) == place) return;
    InvalidateRect(sheet_, nullptr, true);
    const cell* const pointed = place < 0 ? nullptr : &cells_[static_cast<std::size_t>(place)];
    gui::offer_tip(sheet_, pointed ? pointed->place : draw::rectangle{},
                   pointed ? std::u16string_view(pointed->tip) : std::u16string_view());
    // Dragging with the button down presses each cell it reaches. This comes last because press
    // runs code of the derived class.
    if (is_pressed_ && place >= 0) press(place);
}

// The choice must come first, since close destroys the window. With -1 the picker closes without
// choosing.
void picker::finish(int place) {
    if (place >= 0) choose(place);
    close();
}

bool picker::take_pointer(std::uint32_t number, std::intptr_t second) {
    const draw::point place = gui::place_in(second);
    switch (number) {
        case WM_CAPTURECHANGED:
            // Another window has taken the pointer. Unless the hold can take it back, the picker
            // closes.
            if (!hold_.take_back(sheet_, second)) close();
            return true;
        case WM_MOUSEMOVE:
            if (hold_.marks(sheet_, place)) point_at(at(place));
            return true;
        case WM_LBUTTONDOWN:
        case WM_RBUTTONDOWN:
            // A press outside the sheet dismisses the picker. Inside, either button moves the
            // current cell, but only the left one presses it.
            if (!draw::rectangle::at({}, size_).contains(place)) {
                close();
                return true;
            }
            point_at(at(place));
            if (gone() || number != WM_LBUTTONDOWN || current_ < 0) return true;
            is_pressed_ = true;
            press(current_);
            if (!gone()) InvalidateRect(sheet_, nullptr, true);
            return true;
        case WM_LBUTTONUP: {
            // Found before press(-1) is called, as that may end the picker.
            const int found = at(place);
            // Releasing the pointer over the button that has opened the picker doesn't close it.
            const bool was_pressed = std::exchange(is_pressed_, false);
            if (was_pressed) press(-1);
            // After a press in the sheet, the release ends the picker even where there is no cell.
            // Without one, only a release over a cell does, so the user can press the button, drag
            // to a cell and let go.
            if (!gone() && (was_pressed || found >= 0)) finish(found);
            return true;
        }
        default: return false;
    }
}

void picker::take_key(std::uintptr_t key) {
    const int count = static_cast<int>(cells_.size());
    const int step = key == VK_LEFT    ? -1
                     : key == VK_RIGHT ? 1
                     : key == VK_UP    ? -columns_
                     : key == VK_DOWN  ? columns_
                                       : 0;
    if (key == VK_ESCAPE) return close();
    if (key == VK_RETURN || key == VK_SPACE) return current_ >= 0 ? finish(current_) : void();
    if (!step) return;
    // The first arrow key starts from the cell of the present value, or goes to the first cell if
    // there is none.
    const int from = current_ >= 0 ? current_ : chosen_;
    // Disabled cells are skipped by further steps of the same size. With 4 columns and 10 cells,
    // Down from 2 goes to 6; if 6 is disabled, the next step reaches 10, which is outside, and
    // nothing moves.
    int place = from >= 0 ? from + step : 0;
    while (place >= 0 && place < count && !cells_[static_cast<std::size_t>(place)].enabled) place += step;
    if (place >= 0 && place < count) point_at(place);
}

std::intptr_t picker::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    constexpr std::uint32_t asks_for_keys = 0x0087;
    constexpr std::intptr_t all_keys = 4;
    switch (number) {
        case WM_CREATE:
            // Returning -1 makes the creation of the window fail, so a picker with nothing to show
            // never appears.
            return begin(reinterpret_cast<const CREATESTRUCTW*>(second)->lpCreateParams) && open() ? 0 : -1;
        case WM_DESTROY:
            // The member is cleared first, so messages sent during the destruction don't find the
            // old sheet.
            if (const HWND sheet = std::exchange(sheet_, nullptr)) DestroyWindow(sheet);
            return 0;
        case WM_CLOSE: close(); return 0;
        case WM_KEYDOWN: take_key(first); return 0;
        case asks_for_keys: return all_keys;
        default: return control::handle(number, first, second);
    }
}

void picker::paint_sheet(draw::painter& on) {
    theme::paint(on, theme::part::menu, theme::state::normal, draw::rectangle::at({}, size_));
    // The states are combined: the cell of the present value can be checked, hot and pressed at
    // once.
    for (int place = 0; place < static_cast<int>(cells_.size()); ++place)
        paint_cell(on, place,
                   theme::when(!cells_[static_cast<std::size_t>(place)].enabled, theme::state::disabled) |
                       theme::when(place == chosen_, theme::state::checked) |
                       theme::when(place == current_, theme::state::hot) |
                       theme::when(place == current_ && is_pressed_, theme::state::pressed));
}

}  // namespace toolbars
