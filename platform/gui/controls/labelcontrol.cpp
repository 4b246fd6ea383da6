#include "gui/controls/labelcontrol.h"

#include <algorithm>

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
    return searches(window(), letter) && GetKeyState(VK_CONTROL) >= 0 &&
           (letter != u' ' || is_searching(window()));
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

draw::rectangle label_control::room_to_edit(draw::rectangle label, std::u16string_view text) const {
    constexpr int to_write = 30;
    const int least = label.left + to_write;
    label.right =
        std::clamp(std::max(label.right, least + font().width(text)), least, std::max(area().right, least));
    return label;
}

void label_control::place_edit() {
    const HWND edit = open_edit();
    const draw::rectangle label = edit ? edited_label() : draw::rectangle();
    if (gone() || !IsWindow(edit)) return;
    if (look own = look_of(edit); own.font != its_look().font) {
        own.font = its_look().font;
        set_look(edit, own);
    }
    const draw::rectangle place = room_to_edit(label, text_of(edit));
    SetWindowPos(edit, nullptr, place.left, place.top, place.width(), place.height(),
                 SWP_NOZORDER | SWP_NOACTIVATE);
}

}  // namespace gui
