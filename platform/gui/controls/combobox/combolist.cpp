// The list of a combo box. While it is open as a window of its own it holds the pointer: a release over a row
// takes that row, a press elsewhere closes it.
#include "gui/controls/combobox/comboboxcontrol.h"

namespace gui {

void combo_list::belong_to(HWND box) {
    owner_ = box;
    changed();
}

void combo_list::look_at(int row) {
    choose_only(row);
    show_row(row);
}

void combo_list::tell(std::uint16_t code) {
    auto* const box = control_of<combo_control>(owner_);
    if (!box || is_open_list()) return;
    // The edit of the box has the focus for the list, too.
    if (code == LBN_SETFOCUS && box->edit()) SetFocus(box->edit());
    if (code == LBN_SELCHANGE) keep_control(owner_, [box] { box->row_taken(); });
    if (code == LBN_DBLCLK)
        SendMessageW(GetParent(owner_), WM_COMMAND,
                     static_cast<std::uint32_t>(CBN_DBLCLK) << 16 |
                         (static_cast<std::uint32_t>(GetDlgCtrlID(owner_)) & 0xFFFF),
                     reinterpret_cast<LPARAM>(owner_));
}

DRAWITEMSTRUCT combo_list::drawn_for() const {
    DRAWITEMSTRUCT item{};
    item.CtlType = ODT_COMBOBOX;
    item.CtlID = static_cast<std::uint32_t>(GetDlgCtrlID(owner_));
    item.hwndItem = owner_;
    return item;
}

std::optional<std::intptr_t> combo_list::answer_open(std::uint32_t number, std::intptr_t second) {
    auto* const box = control_of<combo_control>(owner_);
    if (!box || !box->is_open()) return std::nullopt;
    const draw::point place = place_in(second);
    switch (number) {
        case WM_MOUSEMOVE:
            if (hold_.marks(window(), place) && row_at(place) != none) choose_only(row_at(place));
            return 0;
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            if (!area().contains(place) && !hold_.press_beside(window(), place)) box->leave();
            return 0;
        case WM_LBUTTONUP:
            if (row_at(place) == none) return 0;
            choose_only(row_at(place));
            box->close(true);
            return 0;
        case WM_RBUTTONDOWN:
        case WM_MBUTTONDOWN:
            if (!area().contains(place)) box->leave();
            return 0;
        case WM_CAPTURECHANGED:
            if (!hold_.take_back(window(), second)) box->leave();
            return 0;
        default: return std::nullopt;
    }
}

void combo_list::place_there(std::uint32_t how) {
    const auto* const box = control_of<combo_control>(owner_);
    if (!box || !is_open_list()) return;
    const draw::rectangle place = box->place_of_open_list();
    SetWindowPos(window(), HWND_TOP, place.left, place.top, place.width(), place.height(),
                 SWP_NOACTIVATE | how);
}

void combo_list::show_there() {
    place_there(SWP_SHOWWINDOW);
    if (!gone()) hold_.take(window());
}

void combo_list::leave() {
    if (auto* const box = control_of<combo_control>(owner_)) keep_control(owner_, [box] { box->leave(); });
}

std::intptr_t combo_list::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (is_open_list()) {
        // What the box tells its parent may destroy the box and its list.
        std::optional<std::intptr_t> answer;
        keep_control(owner_, [&] { answer = answer_open(number, second); });
        if (answer) return *answer;
    }
    return gone() ? 0 : list_box_control::handle(number, first, second);
}

std::unique_ptr<control> make_combo_list(HWND window) { return std::make_unique<combo_list>(window); }

}  // namespace gui
