#include "itemeditor.h"

#include "gridlet/view/looks.h"
#include "gridlet/view/viewcontrol.h"
#include "gui/accessible.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/dates/datefields.h"
#include "gui/controls/dropped.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/masks/editmask.h"
#include "gui/controls/reading.h"
#include "gui/controls/typeahead.h"
#include "gui/keys.h"
#include "gui/theme/theme.h"

namespace gridlet {

void use_procedure(HWND window, WNDPROC procedure) {
    SetWindowLongPtrW(window, GWLP_USERDATA, GetWindowLongPtrW(window, GWLP_WNDPROC));
    SetWindowLongPtrW(window, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(procedure));
}

WNDPROC usual_procedure(HWND editor) {
    return reinterpret_cast<WNDPROC>(GetWindowLongPtrW(editor, GWLP_USERDATA));
}

// Packs a place into the second parameter of a pointer's message.
static LPARAM pack(POINT place) {
    return static_cast<LPARAM>(static_cast<std::uint32_t>(place.y) << 16 |
                               (static_cast<std::uint32_t>(place.x) & 0xFFFF));
}

LPARAM place_in(HWND to, HWND from, LPARAM place) {
    POINT point{static_cast<std::int16_t>(place), static_cast<std::int16_t>(place >> 16)};
    MapWindowPoints(from, to, &point, 1);
    return pack(point);
}

namespace {

// A property of editors for numbers: the country whose decimal sign people type.
constexpr char16_t number_country[] = u"number country";

// Marks an editor that a press of the mouse has opened, until the button is released.
constexpr char16_t opening_press[] = u"opening press";

// Marks an editor whose list was opened by a typed letter: the next Enter leads on, as in a text field.
constexpr char16_t typed_list[] = u"typed list";

// After a click on an item, letters replace its text, as after a step there by a key. A second click sets the
// caret.
void end_opening_press(HWND editor) {
    if (!GetPropW(editor, opening_press)) return;
    SetPropW(editor, opening_press, nullptr);
    std::uint32_t begin = 0, end = 0;
    SendMessageW(editor, EM_GETSEL, reinterpret_cast<WPARAM>(&begin), reinterpret_cast<LPARAM>(&end));
    if (begin == end) SendMessageW(editor, EM_SETSEL, 0, -1);
}

bool is_of_pointer(std::uint32_t message) {
    return message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK || message == WM_LBUTTONUP;
}

// Screen readers read the name of the column and the notice about a refused text.
void describe(HWND view, gui::accessible& what) {
    const gui::accessible table = gui::ask_window(view);
    const auto column =
        static_cast<std::size_t>(gui::accessible_cell::of(table.current, table.columns.size()).column);
    if (table.current && column) what.name = table.columns[column - 1];
    what.description = table.description;
}

// The view gets each key and click first, and may close the editor then.
LRESULT procedure(HWND editor, std::uint32_t message, WPARAM first, LPARAM second) {
    const WNDPROC usual = usual_procedure(editor);
    const bool is_drawn = message == WM_MOUSEMOVE && first & MK_LBUTTON;  // needed by scripts that drag a row
    if (is_of_pointer(message) || is_drawn) {
        const LRESULT twice =
            SendMessageW(GetParent(editor), message, first, place_in(GetParent(editor), editor, second));
        // A script may have led the user elsewhere: then the editor ignores the press. It still gets moves
        // and the release, to finish a selection.
        const bool is_press = !is_drawn && message != WM_LBUTTONUP;
        if (!IsWindow(editor) || (is_press && !IsChild(GetParent(editor), GetFocus()))) return 0;
        if (is_press) SetPropW(editor, opening_press, nullptr), SetPropW(editor, typed_list, nullptr);
        // The first click of a double click may have opened the editor.
        if (is_press && twice) message = WM_LBUTTONDBLCLK;
    }
    if (message == WM_SETFOCUS) {
        // The view runs the script of `getfocus`, so it is told when the focus comes back to the editor.
        const HWND view = GetParent(editor), before = reinterpret_cast<HWND>(first);
        if (before != view && !IsChild(view, before)) SendMessageW(view, WM_SETFOCUS, first, second);
        if (!IsWindow(editor) || GetFocus() != editor) return 0;
    }
    const bool has_lines = gui::style_of(editor).style & ES_MULTILINE;
    const bool is_key = message == WM_KEYDOWN || message == WM_SYSKEYDOWN;
    if (is_key && !gui::has_dropped(editor) && !gui::has_begun_search(editor))
        SetPropW(editor, typed_list, nullptr);
    const bool ends_list = first == VK_ESCAPE || (first == VK_RETURN && !GetPropW(editor, typed_list));
    if (message == WM_KEYDOWN && !(ends_list && gui::has_dropped(editor))) {
        const LRESULT answer = SendMessageW(GetParent(editor), message, first, second);
        if (answer == key_taken || answer == key_of_script || !IsWindow(editor)) return 0;
    }
    // Letters with Alt press buttons of the window.
    const bool opens = first == VK_UP || first == VK_DOWN;
    if (message == WM_SYSCHAR || (message == WM_SYSKEYDOWN && !opens))
        return SendMessageW(GetParent(editor), message, first, second);
    if (message == WM_CHAR && (first == u'\t' || first == 0x1B || (first == u'\r' && !has_lines))) return 0;
    if (message == WM_GETOBJECT)
        if (gui::accessible* const what = gui::asked_by(first); what && second == OBJID_CLIENT)
            describe(GetParent(editor), *what);
    // Letters search in an open list, so it is opened again when something else has closed it.
    const bool goes_on = (first == u' ' || first == u'\b') && gui::has_begun_search(editor);
    if (message == WM_CHAR && (first > u' ' || goes_on) && !gui::has_dropped(editor)) {
        if (!gui::has_begun_search(editor)) SetPropW(editor, typed_list, editor);
        SendMessageW(editor, CB_SHOWDROPDOWN, 1, 0);
    }
    if (!IsWindow(editor)) return 0;
    // Typing stops at the length of the column. A longer text that is pasted stays whole, and is refused.
    if (message == WM_PASTE || message == WM_MBUTTONDOWN) SendMessageW(editor, EM_LIMITTEXT, 0, 0);
    if (const auto* const by = static_cast<const shr::country*>(GetPropW(editor, number_country));
        by && message == WM_CHAR)
        first = gui::edit_mask::letter_of_number(static_cast<char16_t>(first), *by);
    const LRESULT answer = CallWindowProcW(usual, editor, message, first, second);
    if (message == WM_LBUTTONUP && IsWindow(editor)) end_opening_press(editor);
    return answer;
}

}  // namespace

bool item_editor::open(HWND view, const placed_item& over, const std::u16string& text) {
    kind_ = &kind_of(*over.at.of, over.its_type);
    form_ = {over.its_type, &over.in.of().country(), std::u16string((*over.at.of)[property::format]),
             gui::this_year()};
    is_at_work_ = true;
    HWND made = kind_->make_window(view, over);
    if (!made) made = (kind_ = &typed_items())->make_window(view, over);
    if (made) {
        gui::set_look(made, {.font = draw::find_font(over.at.font),
                             .text = gui::theme::colours().text,
                             .background = gui::theme::colours().window});
        use_procedure(made, procedure);
        if (is_number(over.its_type)) SetPropW(made, number_country, const_cast<shr::country*>(form_.there));
    }
    window_ = made;
    if (window_) set_text(text);
    is_at_work_ = false;
    return window_;
}

void item_editor::close() {
    const HWND ended = std::exchange(window_, nullptr);
    if (!IsWindow(ended)) return;
    gui::lead_letter(ended, GetParent(ended));
    if (GetFocus() == ended) SetFocus(GetParent(ended));
    if (IsWindow(ended)) DestroyWindow(ended);
}

bool item_editor::is_open() const { return gui::has_dropped(window_); }

bool item_editor::has_lines() const { return gui::style_of(window_).style & ES_MULTILINE; }

void item_editor::set_text(const std::u16string& text) {
    is_at_work_ = true;
    kind_->set_text(window_, text, form_);
    is_at_work_ = false;
}

bool item_editor::is_untouched() const {
    std::uint32_t begin = 0, end = 0;
    SendMessageW(window_, EM_GETSEL, reinterpret_cast<WPARAM>(&begin), reinterpret_cast<LPARAM>(&end));
    return !is_list() && !begin && static_cast<int>(end) >= GetWindowTextLengthW(window_) &&
           !SendMessageW(window_, EM_GETMODIFY, 0, 0);
}

void item_editor::replace_text(const std::u16string& text) {
    std::uint32_t begin = 0, end = 0;
    const int length = GetWindowTextLengthW(window_);
    SendMessageW(window_, EM_GETSEL, reinterpret_cast<WPARAM>(&begin), reinterpret_cast<LPARAM>(&end));
    set_text(text);
    const bool is_all = !begin && end && static_cast<int>(end) >= length;
    if (is_all || !IsWindow(window_)) return;
    const int now = GetWindowTextLengthW(window_);
    const int place = static_cast<int>(end) >= length ? now : std::min(static_cast<int>(end), now);
    SendMessageW(window_, EM_SETSEL, static_cast<WPARAM>(place), place);
}

editor_event item_editor::event_of(std::uint16_t code) {
    editor_event event = kind_->event_of(code);
    if (is_list() && (code == CBN_SELENDOK || code == CBN_SELENDCANCEL)) is_left_ = code == CBN_SELENDCANCEL;
    // A text that was found when the user left the list is not accepted yet, so that the search can go on.
    if (event == editor_event::chosen && is_left_) event = editor_event::typed;
    const bool is_own = is_at_work_ && (event == editor_event::typed || event == editor_event::chosen);
    return is_own ? editor_event::nothing : event;
}

void item_editor::place(draw::rectangle area, const draw::rectangle& room) {
    const draw::size least = kind_->least_room();
    const bool shows = room.contains(area.corner());
    if (shows && area.height() < least.height) {
        area.bottom = area.top + least.height;
        area = area.moved(0, std::max(std::min(room.bottom - area.bottom, 0), room.top - area.top));
    }
    if (area.width() < least.width) {
        area.right = area.left + least.width;
        if (shows)
            area = area.moved(std::max(std::min(room.right - area.right, 0), room.left - area.left), 0);
    }
    area = gui::reading(GetParent(window_))(area);  // counted from the right in windows that are read so
    SetWindowPos(window_, HWND_TOP, area.left, area.top, area.width(), area.height(),
                 SWP_NOACTIVATE | SWP_SHOWWINDOW);
}

draw::rectangle item_editor::area() const { return gui::area_of(window_, GetParent(window_)); }

void item_editor::press(draw::point place) {
    const LPARAM in_view = pack({place.x, place.y});
    // In a field with several lines, the first click sets the caret.
    if (!has_lines()) SetPropW(window_, opening_press, window_);
    CallWindowProcW(usual_procedure(window_), window_, WM_LBUTTONDOWN, MK_LBUTTON,
                    place_in(window_, GetParent(window_), in_view));
}

void item_editor::give_up_list() {
    gui::end_search(window_);
    SendMessageW(window_, CB_SHOWDROPDOWN, 0, 0);
}

bool item_editor::take_choice() {
    if (!window_ || !is_open()) return false;
    const std::u16string before = text();
    is_at_work_ = true;
    gui::leave_dropped(window_);
    is_at_work_ = false;
    return window_ && text() != before;
}

}  // namespace gridlet
