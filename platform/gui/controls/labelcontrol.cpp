#include "gui/controls/labelcontrol.h"

#include "gui/controls/labeledit.h"
#include "gui/keys.h"

namespace gui {

namespace {
constexpr std::uintptr_t edit_timer = 0xBF10;
}

void label_control::set_overlay(int number, int picture) {
    if (number < 0 || number > 15) return;
    overlays_[static_cast<std::size_t>(number)] = picture + 1;
    invalidate();
}

bool label_control::is_search(char16_t letter) const {
    return letter >= u' ' && GetKeyState(VK_CONTROL) >= 0 && (letter != u' ' || is_searching(window()));
}

void label_control::forget_click() {
    edits_next_ = false;
    KillTimer(window(), edit_timer);
}

void label_control::edit_after_click() {
    if (std::exchange(edits_next_, false)) SetTimer(window(), edit_timer, GetDoubleClickTime(), nullptr);
}

bool label_control::has_waited(std::uintptr_t timer) {
    if (timer != edit_timer) return false;
    KillTimer(window(), edit_timer);
    return true;
}

HWND label_control::open_edit() const { return label_edit_in(window()); }

void label_control::move_edit(const draw::rectangle& to) const {
    if (!gone())
        SetWindowPos(open_edit(), nullptr, to.left, to.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

}  // namespace gui
