// Keys, pointer and menu of every control in which the user writes. The control itself knows where its
// letters stand and what is selected, and changes them. A `Place` is a position in its text; the first one is
// `Place{}`.
//
// Whatever changes something may run a script that destroys the window: ask `gone()`.
#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "draw/text.h"
#include "gui/clipboard.h"
#include "gui/controls/common.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/edit/texthistory.h"
#include "gui/controls/selectiondrag.h"
#include "gui/controls/writtentext.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "gui/pointers.h"
#include "gui/words.h"
#include "win/sync.h"

namespace gui {

enum class text_unit : unsigned char { letter, word, line };

template <class Place>
class text_control : public control, public written_text {
  public:
    using control::control;

  protected:
    enum class by { typing, pasting, program };
    struct span {
        Place begin, end;
    };

    // The selection lies between the anchor and the caret.
    virtual Place anchor() const = 0;
    virtual Place caret() const = 0;
    virtual bool is_secret() const { return false; }
    virtual bool is_right_to_left() const = 0;  // where the caret stands
    virtual Place end_of_text() const = 0;
    virtual Place next(Place from, text_unit) const = 0;  // letters and words
    virtual Place previous(Place from, text_unit) const = 0;
    virtual Place edge_of_line(bool end) const = 0;  // of the line with the caret
    virtual span around(Place, text_unit) const = 0;
    virtual Place position_at(draw::point, draw::nearest) const = 0;
    virtual draw::point below_caret() const = 0;
    virtual draw::rectangle area_of_text() const { return area(); }
    virtual std::u16string chosen() const = 0;
    virtual bool can_paste() const { return clipboard_has_text(); }

    virtual void select(Place anchor, Place caret, bool show) = 0;
    virtual void replace_selection(std::u16string_view text, by how, bool can_undo = true) = 0;
    virtual void erase_from_caret(Place to, by how) = 0;
    virtual void break_line() { replace_selection(u"\r\n", by::typing); }
    virtual bool go_back(bool forth) = 0;  // in the list of changes
    virtual bool can_go_back() const = 0;
    static text_step step_of(std::u16string_view text, by how, bool replaces) {
        if (how != by::typing) return text_step::alone;
        if (text.empty()) return replaces ? text_step::alone : text_step::erased;
        return replaces || text == u"\r\n" ? text_step::begins : text_step::letter;
    }
    virtual void move_lines(std::int64_t lines, bool selects) = 0;
    virtual void move_page(bool forth, bool selects) = 0;
    virtual bool scroll_lines(std::int64_t lines) = 0;
    virtual void add_to_menu(menu&) {}

    Place begin() const { return std::min(anchor(), caret()); }
    Place end() const { return std::max(anchor(), caret()); }
    bool has_selection() const { return anchor() != caret(); }
    void move(Place to, bool selects) {
        wished_x_ = -1;
        select(selects ? anchor() : to, to, true);
    }

    // Handles a key. Returns false for keys that are not for texts.
    bool press(std::uintptr_t key);
    void type(char16_t unit);
    void erase(bool forth, text_unit);
    void forget_half_letter() { first_half_ = 0; }
    bool answer_pointer(std::uint32_t number, std::uintptr_t first, std::intptr_t second);
    void offer_chosen() const {  // the middle button pastes it, in all programs
        if (const std::u16string text = is_secret() ? u"" : chosen(); !text.empty()) choose_text(text);
    }
    void open_menu(std::intptr_t place);
    // Each command of the menu is the number of the message that does it.
    bool take_command(std::uint32_t command);

    int wished_x_ = -1;  // of the caret, while it goes up and down

  private:
    static bool is_down(int key) { return GetKeyState(key) < 0; }
    bool press_arrow(std::uintptr_t key, bool control, bool shift);
    void press_sideways(bool forth, bool control, bool shift);
    void press_pointer(draw::point, text_unit how);
    void drag_to(draw::point);
    Place pointed(draw::point place, text_unit how) const {
        return position_at(place, how == text_unit::word ? draw::nearest::letter : draw::nearest::caret);
    }
    void paste_chosen(draw::point);

    char16_t first_half_ = 0;  // of a letter that is typed in two
    selection_drag drag_;
    text_unit drag_unit_ = text_unit::letter;
    span held_{};  // what the press chose
    std::uint32_t last_press_ = 0;
};

template <class Place>
void text_control<Place>::erase(bool forth, text_unit unit) {
    if (!can_write()) return;
    const by how = unit == text_unit::word ? by::pasting : by::typing;
    if (has_selection()) return replace_selection({}, how);
    const Place to = forth ? next(caret(), unit) : previous(caret(), unit);
    if (to != caret()) erase_from_caret(to, how);
}

template <class Place>
void text_control<Place>::press_sideways(bool forth, bool control, bool shift) {
    if (has_selection() && !shift && !control) return move(forth ? end() : begin(), false);
    const text_unit unit = control ? text_unit::word : text_unit::letter;
    move(forth ? next(caret(), unit) : previous(caret(), unit), shift);
}

// Moves the caret by a key. Returns false for keys that don't move it.
template <class Place>
bool text_control<Place>::press_arrow(std::uintptr_t key, bool control, bool shift) {
    switch (key) {
        case VK_LEFT:
        case VK_RIGHT: press_sideways((key == VK_RIGHT) != is_right_to_left(), control, shift); return true;
        case VK_UP:
        case VK_DOWN:
            if (several_lines()) move_lines(key == VK_UP ? -1 : 1, shift);
            return several_lines();
        case VK_PRIOR:
        case VK_NEXT:
            if (several_lines()) move_page(key == VK_NEXT, shift);
            return several_lines();
        case VK_HOME: move(control ? Place{} : edge_of_line(false), shift); return true;
        case VK_END: move(control ? end_of_text() : edge_of_line(true), shift); return true;
        default: return false;
    }
}

template <class Place>
bool text_control<Place>::press(std::uintptr_t key) {
    const bool control = is_down(VK_CONTROL), shift = is_down(VK_SHIFT);
    if (is_down(VK_MENU)) return false;
    if (press_arrow(key, control, shift)) return true;
    const auto send = [&](std::uint32_t message) {
        SendMessageW(window(), message, 0, 0);
        return true;
    };
    if (key == VK_DELETE && shift) return send(WM_CUT);
    if (key == VK_DELETE) return erase(true, control ? text_unit::word : text_unit::letter), true;
    if (key == VK_INSERT && shift && !control) return send(WM_PASTE);
    if (!control) return false;
    switch (key) {
        case VK_INSERT:
        case 'C': return send(WM_COPY);
        case VK_BACK: erase(false, text_unit::word); return true;
        case 'A': select({}, end_of_text(), false); return true;
        case 'X': return send(WM_CUT);
        case 'V': return send(WM_PASTE);
        case 'Z':
        case 'Y':
            if (can_write()) go_back(key == 'Y' || shift);
            return true;
        default: return false;
    }
}

template <class Place>
void text_control<Place>::type(char16_t unit) {
    if (!can_write()) return;
    // Control turns I, J and M into what Tab and Enter give.
    if (unit < u' ' && is_down(VK_CONTROL) && is_down('A' - 1 + unit)) return;
    if (unit == u'\b') {
        if (!is_down(VK_CONTROL)) erase(false, text_unit::letter);
        return;
    }
    const bool breaks = unit == u'\r' || unit == u'\n';
    if ((breaks || unit == u'\t') && !several_lines()) return;
    if (breaks) return break_line();
    if ((unit < u' ' && unit != u'\t') || unit == 0x7F) return;
    if (unit >= 0xD800 && unit < 0xDC00) {
        first_half_ = unit;
        return;
    }
    std::u16string letter;
    if (const char16_t first = std::exchange(first_half_, u'\0'); unit >= 0xDC00 && unit < 0xE000) {
        if (!first) return;
        letter += first;
    }
    replace_selection(letter += unit, by::typing);
}

// The pointer: a press sets the caret, a second one takes the word, a third one the line.

template <class Place>
void text_control<Place>::press_pointer(draw::point place, text_unit how) {
    SetFocus(window());
    if (gone()) return;
    SetCapture(window());
    if (gone()) return;
    drag_.begin(place);
    drag_unit_ = how;
    wished_x_ = -1;
    const Place at = pointed(place, how);
    if (how == text_unit::letter && is_down(VK_SHIFT)) {
        held_ = {anchor(), anchor()};
        return select(anchor(), at, true);
    }
    held_ = around(at, how);
    select(held_.begin, held_.end, true);
}

template <class Place>
void text_control<Place>::drag_to(draw::point place) {
    const Place at = pointed(place, drag_unit_);
    const span chosen = around(at, drag_unit_);
    if (at < held_.begin)
        select(held_.end, chosen.begin, true);
    else
        select(held_.begin, std::max(chosen.end, held_.end), true);
}

template <class Place>
void text_control<Place>::paste_chosen(draw::point place) {
    const std::u16string text = can_write() ? chosen_text() : std::u16string();
    SetFocus(window());
    if (gone() || text.empty()) return;
    const Place at = pointed(place, text_unit::letter);
    select(at, at, true);
    replace_selection(text, by::pasting);
}

template <class Place>
bool text_control<Place>::answer_pointer(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    constexpr std::int64_t lines_of_a_step = 3;
    switch (number) {
        case WM_LBUTTONDOWN: {
            const draw::point place = place_in(second), way = place - drag_.pointer();
            const bool third = time_of_press() - last_press_ <= GetDoubleClickTime() && std::abs(way.x) < 4 &&
                               std::abs(way.y) < 4;
            last_press_ = 0;
            press_pointer(place, third ? text_unit::line : text_unit::letter);
            return true;
        }
        case WM_LBUTTONDBLCLK:
            last_press_ = time_of_press();
            press_pointer(place_in(second), text_unit::word);
            return true;
        case WM_LBUTTONUP: offer_chosen(); break;
        case WM_MBUTTONDOWN: paste_chosen(place_in(second)); return true;
        case WM_MOUSEWHEEL:
            return several_lines() &&
                   scroll_lines(-static_cast<std::int16_t>(first >> 16) * lines_of_a_step / 120);
        default: break;
    }
    return drag_.answer(window(), area_of_text(), number, first, second,
                        [this](draw::point place) { drag_to(place); });
}

template <class Place>
void text_control<Place>::open_menu(std::intptr_t place) {
    SetFocus(window());
    if (gone()) return;
    const bool writes = can_write(), takes = has_selection() && !is_secret();
    const auto shown = std::make_shared<menu>();
    const auto add = [&](const char16_t* text, std::uint32_t command, char key, bool enabled) {
        shown->insert(-1, {.text = word(text),
                           .command = static_cast<std::uint16_t>(command),
                           .shortcut = key ? shortcut_control | static_cast<std::uint32_t>(key) : 0,
                           .enabled = enabled});
    };
    const auto separate = [&] { shown->insert(-1, {.separator = true}); };
    add(u"&Undo", WM_UNDO, 'Z', writes && can_go_back());
    separate();
    add(u"Cu&t", WM_CUT, 'X', writes && takes);
    add(u"&Copy", WM_COPY, 'C', takes);
    add(u"&Paste", WM_PASTE, 'V', writes && can_paste());
    add(u"&Delete", WM_CLEAR, 0, writes && has_selection());
    separate();
    add(u"Select &All", EM_SETSEL, 'A', end_of_text() != Place{});
    add_to_menu(*shown);

    // Opened by a key it hangs below the caret.
    draw::point corner = place_in(place);
    if (place == -1) {
        const draw::point below = below_caret();
        POINT on_screen{below.x, below.y};
        ClientToScreen(window(), &on_screen);
        corner = {on_screen.x, on_screen.y};
    }
    pop_up(shown, window(), corner);
}

template <class Place>
bool text_control<Place>::take_command(std::uint32_t command) {
    switch (command) {
        case EM_SETSEL: SendMessageW(window(), command, 0, -1); return true;
        case WM_UNDO: go_back(false); return true;
        case WM_CUT:
        case WM_COPY:
        case WM_PASTE:
        case WM_CLEAR: SendMessageW(window(), command, 0, 0); return true;
        default: return false;
    }
}

}  // namespace gui
