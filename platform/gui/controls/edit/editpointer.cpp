// What the pointer does in an edit: a press sets the caret, a second one takes the word, a third one the
// line.
#include "gui/clipboard.h"
#include "gui/controls/common.h"
#include "gui/controls/edit/editcontrol.h"
#include "gui/keys.h"
#include "win/sync.h"

namespace gui {

namespace {

constexpr int lines_of_a_step = 3;

}  // namespace

// Both SetFocus and SetCapture send messages whose handlers may destroy the window, hence gone()
// after each of them.
void edit_control::press_pointer(draw::point place, unit how) {
    SetFocus(window());
    if (gone()) return;
    SetCapture(window());
    if (gone()) return;
    drag_.begin(place);
    drag_unit_ = how;
    wished_x_ = -1;
    const std::size_t at = position_at(place);
    if (how == unit::letter && GetKeyState(VK_SHIFT) < 0) {
        // With Shift the old anchor stays, and an empty span there lets a later drag extend the
        // selection from it.
        held_ = {anchor_, anchor_};
        return select(anchor_, at, true);
    }
    held_ = around(at);
    select(held_.begin, held_.end, true);
}

// What the press took stays selected, and the anchor moves to its far side. If the word 10 to 15
// is held, dragging into a word 3 to 7 selects from 15 back to 3, and dragging into 20 to 25
// selects from 10 to 25.
void edit_control::drag_to(draw::point place) {
    const std::size_t at = position_at(place);
    const span chosen = around(at);
    if (at < held_.begin)
        select(held_.end, chosen.begin, true);
    else
        select(held_.begin, std::max(chosen.end, held_.end), true);
}

void edit_control::offer_chosen() const {
    if (begin() != end() && !is(ES_PASSWORD))
        choose_text(std::u16string_view(text_).substr(begin(), end() - begin()));
}

void edit_control::paste_chosen(draw::point place) {
    // Read before the focus and the selection change, so that neither can alter what is put in.
    const std::u16string text = is(ES_READONLY) ? std::u16string() : chosen_text();
    SetFocus(window());
    if (gone() || text.empty()) return;
    const std::size_t at = position_at(place);
    select(at, at, true);
    replace_selection(text, by::pasting);
}

bool edit_control::answer_pointer(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_LBUTTONDOWN: {
            // A third press is one that follows a double click in time and less than 4 pixels away
            // in either direction. Any single press clears last_press_, so a fourth one begins
            // anew with a letter.
            const draw::point place = place_in(second), way = place - drag_.pointer();
            const bool third = GetTickCount() - last_press_ <= GetDoubleClickTime() && std::abs(way.x) < 4 &&
                               std::abs(way.y) < 4;
            last_press_ = 0;
            press_pointer(place, third ? unit::line : unit::letter);
            return true;
        }
        case WM_LBUTTONDBLCLK:
            last_press_ = GetTickCount();
            press_pointer(place_in(second), unit::word);
            return true;
        // Goes on to drag_ below, which has to see the release as well.
        case WM_LBUTTONUP: offer_chosen(); break;
        case WM_MBUTTONDOWN: paste_chosen(place_in(second)); return true;
        case WM_MOUSEWHEEL: {
            if (!several_lines()) return false;
            // The high word is signed, and 120 is one notch: 120 goes 3 lines up, -120 goes 3
            // lines down. The answer is false when the view can't move any further.
            const int steps = static_cast<std::int16_t>(first >> 16);
            return scroll_to(static_cast<std::int64_t>(first_line_) - steps * lines_of_a_step / 120, across_);
        }
        default: break;
    }
    return drag_.answer(window(), area(), number, first, second,
                        [this](draw::point place) { drag_to(place); });
}

}  // namespace gui
