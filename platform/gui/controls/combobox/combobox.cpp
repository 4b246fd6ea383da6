#include "gui/controls/combobox/combobox.h"

#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/controls/combobox/comboboxcontrol.h"
#include "gui/controls/common.h"
#include "gui/controls/edit/edit.h"
#include "gui/keys.h"
#include "gui/screen.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr int frame = 2, button_width = 18, default_rows = 8;

bool is_of_pointer(std::uint32_t message) { return message >= WM_MOUSEMOVE && message <= WM_MBUTTONDBLCLK; }

// Returns the pointer's place in a message, as it is in another window.
LPARAM place_for(HWND other, HWND window, LPARAM place) {
    const draw::point there = from_screen(other, to_screen(window, place_in(place)));
    return pack(there.x, there.y);
}

// Passes keys to the combo box that move in its list, close it, or lead to other controls. WM_CANCELMODE and
// messages of the pointer go there first, since the program has no procedure in the edit.
LRESULT edit_procedure(HWND edit, std::uint32_t message, WPARAM first, LPARAM second) {
    static const WNDPROC usual = [] {
        WNDCLASSEXW found{};
        GetClassInfoExW(nullptr, u"edit", &found);
        return found.lpfnWndProc;
    }();
    const HWND box = GetParent(edit);
    if (message == WM_CANCELMODE) return SendMessageW(box, message, first, second);
    if (is_of_pointer(message) && control_of<combo_control>(box))
        return SendMessageW(box, message, first, place_for(box, edit, second));
    if ((message == WM_KEYDOWN || message == WM_SYSKEYDOWN || message == WM_SYSCHAR) &&
        control_of<combo_control>(box)) {
        constexpr std::uintptr_t keys[]{VK_UP, VK_DOWN, VK_PRIOR, VK_NEXT, VK_TAB, VK_RETURN, VK_ESCAPE};
        const bool is_its = message == WM_SYSCHAR || std::ranges::count(keys, first) ||
                            (first == VK_F4 && message == WM_KEYDOWN);
        if (is_its) return SendMessageW(box, message, first, second);
        // The parents hear of all other keys first, as from any control.
        if (message == WM_KEYDOWN && (SendMessageW(box, message, first, second) || !IsWindow(edit))) return 1;
    }
    // Tab, Return and Escape type no letters.
    if (message == WM_CHAR && (first == u'\t' || first == u'\r' || first == 0x1B)) return 0;
    return CallWindowProcW(usual, edit, message, first, second);
}

}  // namespace

bool combo_control::give_to_edit(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    control* const its_edit = control_of(edit_);
    if (!its_edit || !is_of_pointer(number)) return false;
    if (GetCapture() != edit_ && !text_place().contains(place_in(second))) return false;
    keep_control(edit_, [&] { its_edit->handle(number, first, place_for(edit_, window(), second)); });
    return true;
}

int combo_control::chosen() const {
    const combo_list* const own = rows();
    return !own ? none : open_ ? before_ : own->chosen();
}

int combo_control::field_height() const { return field_height_ ? field_height_ : font().height() + 4; }

bool combo_control::at_left() const { return style_of(window()).extended_style & WS_EX_LEFTSCROLLBAR; }

draw::rectangle combo_control::button_place() const {
    const draw::rectangle whole = area();
    if (kind() == CBS_SIMPLE) return {};
    const int left = at_left() ? frame : whole.right - frame - button_width;
    return {left, frame, left + button_width, closed_height() - frame};
}

draw::rectangle combo_control::text_place() const {
    const int used = kind() == CBS_SIMPLE ? 0 : button_width;
    return {frame + (at_left() ? used : 0), 3, area().right - frame - (at_left() ? 0 : used),
            closed_height() - 3};
}

styles combo_control::list_styles() const {
    const styles own = style_of(window());
    const bool opens = kind() != CBS_SIMPLE;
    const std::uint32_t frame = own.style & (WS_BORDER | CBS_NOFRAME) ? 0 : WS_EX_CLIENTEDGE;
    return {(opens ? WS_POPUP | WS_BORDER : WS_CHILD | WS_VISIBLE | (own.style & WS_BORDER)) |
                (part_of(window())->wanted_bars & WS_VSCROLL) | LBS_NOTIFY |
                (own.style & CBS_SORT ? LBS_SORT : 0) |
                (own.style & CBS_OWNERDRAWFIXED ? LBS_OWNERDRAWFIXED : 0),
            (own.extended_style & (WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR)) |
                (opens ? WS_EX_NOACTIVATE | WS_EX_TOPMOST : frame)};
}

HWND combo_control::make_list() {
    list_styles_ = list_styles();
    const HWND made = CreateWindowExW(list_styles_.extended_style, u"combolbox", u"", list_styles_.style, 0,
                                      0, 0, 0, window(), nullptr, nullptr, nullptr);
    if (auto* const its_list = control_of<combo_list>(made)) its_list->belong_to(window());
    return made;
}

// Makes the parts that the style asks for. The text stays.
void combo_control::make_parts() {
    const std::uint32_t own = style();
    const std::u16string shown = text();
    if (kind() == CBS_DROPDOWNLIST ? edit_ != nullptr : !IsWindow(edit_)) {
        if (edit_) DestroyWindow(std::exchange(edit_, nullptr));
        if (kind() != CBS_DROPDOWNLIST) {
            edit_ = CreateWindowExW(
                0, u"edit", u"", WS_CHILD | WS_VISIBLE | (own & CBS_AUTOHSCROLL ? ES_AUTOHSCROLL : 0), 0, 0,
                0, 0, window(), reinterpret_cast<void*>(std::intptr_t{1001}), nullptr, nullptr);
            SetWindowLongPtrW(edit_, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(edit_procedure));
        }
        if (edit_)
            set_edit_text(shown);
        else if (rows())
            choose_text(shown);
        if (gone()) return;
    }
    const styles wanted = list_styles();
    if (wanted.style == list_styles_.style && wanted.extended_style == list_styles_.extended_style) return;
    if (!((wanted.style ^ list_styles_.style) & WS_CHILD)) return set_style(list_, list_styles_ = wanted);
    const HWND old = std::exchange(list_, make_list());
    if (rows() && control_of<combo_list>(old)) rows()->take_rows(*control_of<combo_list>(old));
    DestroyWindow(old);
}

void combo_control::arrange() {
    const draw::rectangle whole = area(), text = text_place();
    if (edit_)
        SetWindowPos(edit_, nullptr, text.left, text.top, text.width(), text.height(),
                     SWP_NOZORDER | SWP_NOACTIVATE);
    if (!gone() && kind() == CBS_SIMPLE)
        SetWindowPos(list_, nullptr, 0, closed_height() + 1, whole.right,
                     std::max(0, whole.bottom - closed_height() - 1), SWP_NOZORDER | SWP_NOACTIVATE);
}

void combo_control::changed() {
    if (!list_ || fitting_) return;
    const bool was_simple = list_styles_.style & WS_CHILD;
    if (was_simple) given_height_ = area().height();
    make_parts();
    if (gone()) return;
    look its_parts = its_look();
    its_parts.transparency = 0;
    set_look(list_, its_parts);
    if (edit_) {
        its_parts.see_through = true;
        set_look(edit_, its_parts);
        EnableWindow(edit_, enabled());
    }
    if (gone()) return;
    if (kind() == CBS_SIMPLE) EnableWindow(list_, enabled());
    const int height = kind() != CBS_SIMPLE ? closed_height() : was_simple ? area().height() : given_height_;
    if (!gone() && area().height() != height) {
        fitting_ = true;
        SetWindowPos(window(), nullptr, 0, 0, area().width(), height,
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        fitting_ = false;
    }
    if (!gone()) arrange();
    if (!gone()) invalidate();
}

draw::rectangle combo_control::place_of_open_list() const {
    const draw::rectangle own = outer_on_screen(window());
    const combo_list& its_list = *rows();
    const int edges = 2, each = its_list.row_height(),
              count = std::max<int>(1, static_cast<int>(its_list.count()));
    const int given = given_height_ - closed_height() - edges;
    // The height that programs give counts rows without room between them.
    const int designed = its_list.content_height();
    const int most = (given >= designed ? given / designed : default_rows) * each;
    const int height = static_cast<int>(std::min<std::int64_t>(most, std::int64_t{count} * each)) + edges;
    int width = std::max(own.width(), dropped_width_);
    if (part_of(window())->wanted_bars & WS_HSCROLL)
        width = std::max(width, its_list.widest() + edges + (height < count * each ? 16 : 0));
    return dropped_place(own, {width, height}, at_left());
}

void combo_control::open() {
    if (open_ || kind() == CBS_SIMPLE || !enabled()) return;
    tell_parent(CBN_DROPDOWN);  // the parent may fill the list now
    if (gone() || open_ || !rows() || !IsWindowVisible(window())) return;
    before_ = rows()->chosen();
    if (before_ == none) rows()->look_at(typed_row());
    open_ = true;
    found_ = none;
    keep_control(list_, [this] { rows()->show_there(); });
    if (gone() || !rows()) return;
    rows()->look_at(rows()->chosen());
    invalidate();
}

void combo_control::close(bool take) {
    end_search(window());
    end_list(take, take ? CBN_SELENDOK : CBN_SELENDCANCEL);
}

void combo_control::end_list(bool take, std::uint16_t told) {
    if (!std::exchange(open_, false)) return;
    if (GetCapture() == list_) ReleaseCapture();
    ShowWindow(list_, SW_HIDE);
    if (gone() || !rows()) return;
    const int old = before_, now = rows()->chosen();
    const bool changes = take && now != none && now != old;
    if (!changes) rows()->look_at(old);
    invalidate();
    tell_parent(told);
    if (!gone()) tell_parent(CBN_CLOSEUP);
    if (gone() || !changes) return;
    show_chosen();
    if (!gone()) tell_parent(CBN_SELCHANGE);
}

// Closes the open list. A row that was found by key becomes the chosen one, a row that the pointer has only
// passed doesn't. The search by letters stays, so that it can go on when the user comes back from another
// window.
void combo_control::leave() {
    if (open_ && found_ != none && rows()) rows()->look_at(found_);
    const bool is_here = lies_in(window(), GetFocus());
    end_list(found_ != none, found_ == none || is_here ? CBN_SELENDCANCEL : CBN_SELENDOK);
}

void combo_control::row_taken() {
    tell_parent(CBN_SELENDOK);
    if (!gone()) show_chosen();
    if (!gone()) tell_parent(CBN_SELCHANGE);
}

std::u16string combo_control::text() const {
    if (edit_) return win::text_of(edit_);
    const int row = chosen();
    return row == none || !rows() ? unlisted_ : std::u16string(rows()->text(static_cast<std::size_t>(row)));
}

void combo_control::set_edit_text(std::u16string_view text) {
    own_text_ = true;
    SendMessageW(edit_, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(std::u16string(text).c_str()));
    if (!gone() && GetFocus() == edit_) SendMessageW(edit_, EM_SETSEL, 0, -1);
    if (!gone()) SendMessageW(edit_, EM_SETMODIFY, 0, 0);
    own_text_ = false;
}

void combo_control::show_chosen() {
    invalidate();
    unlisted_.clear();
    const combo_list* const own = rows();
    if (!edit_ || !own) return;
    const int row = chosen();
    set_edit_text(row == none ? std::u16string_view() : own->text(static_cast<std::size_t>(row)));
}

int combo_control::typed_row() { return rows() ? row_of(text()) : none; }

// A typed text is no choice. An open list marks the row that begins so, which Enter takes; a closed one goes
// there by arrow key.
void combo_control::text_typed() {
    before_ = found_ = none;
    if (rows()) rows()->look_at(open_ ? typed_row() : none);
}

void combo_control::move_to(int row) {
    combo_list* const own = rows();
    if (!own || row == none) return;
    const bool is_other = row != own->chosen();
    own->look_at(row);
    found_ = row;
    if (open_) return;
    if (is_other) row_taken();
}

bool combo_control::press_key(std::uintptr_t key) {
    combo_list* const own = rows();
    if (!own) return false;
    switch (key) {
        case VK_F4: open_ ? close(true) : open(); return true;
        case VK_RETURN:
        case VK_ESCAPE:
            end_search(window());
            if (!open_) return false;
            close(key == VK_RETURN);
            return true;
        case VK_HOME:
        case VK_END:
            if (edit_) return false;
            [[fallthrough]];
        case VK_UP:
        case VK_DOWN:
        case VK_PRIOR:
        case VK_NEXT: {
            if (!open_) own->place_there();  // the page keys need the height of the open list
            if (gone()) return true;
            const int row = own->chosen(), typed = row == none ? typed_row() : none;
            move_to(typed == none ? own->moved_by(key, row) : typed);
            return true;
        }
        default: return false;
    }
}

void combo_control::type(char16_t letter) {
    if (!rows() || !searches(window(), letter) || GetKeyState(VK_CONTROL) < 0) return;
    const int row = rows()->found_by(letter);
    if (!open_ || is_searching(window())) return move_to(row);
    rows()->look_at(row);  // all letters have been erased: back to the row from before them
    found_ = row == before_ ? none : row;
}

// Tells the parent of the focus, unless it only moves between the edit and the list.
void combo_control::tell_focus() {
    const bool now = lies_in(window(), GetFocus());
    if (std::exchange(told_focus_, now) == now) return;
    invalidate();
    tell_parent(now ? CBN_SETFOCUS : CBN_KILLFOCUS);
}

void combo_control::answer_edit(std::uint16_t code) {
    if (code == EN_SETFOCUS || code == EN_KILLFOCUS) return tell_focus();
    if (own_text_) return;
    if (code == EN_UPDATE) tell_parent(CBN_EDITUPDATE);
    if (code != EN_CHANGE) return;
    text_typed();
    if (!gone()) tell_parent(CBN_EDITCHANGE);
}

void combo_control::paint(draw::painter& on) {
    using theme::state;
    const look& own = its_look();
    const draw::rectangle whole{0, 0, area().right, closed_height()};
    const bool has_focus = lies_in(window(), GetFocus());
    const state how = theme::when(!enabled(), state::disabled) | theme::when(has_focus, state::focused) |
                      theme::when(hot_, state::hot);
    const draw::colour ground = own.see_through ? draw::transparent
                                : enabled()     ? own.background
                                                : theme::ground_of_disabled_field(own.background);
    if (style() & (WS_BORDER | CBS_NOFRAME))
        on.fill(whole, ground);
    else
        theme::paint_field(on, how, whole, ground);
    if (is(WS_BORDER)) theme::paint(on, theme::part::thin_frame, how, whole);
    if (kind() == CBS_SIMPLE) return;
    theme::paint(on, theme::part::drop_button, how | theme::when(open_, state::pressed), button_place());
    const int row = chosen();
    if (edit_ || !rows()) return;
    const auto inside = on.clip(text_place());
    const state text_state = theme::when(!enabled(), state::disabled);
    if (row == none) return rows()->paint_text(on, unlisted_, text_place(), text_state);
    rows()->paint_row(on, static_cast<std::size_t>(row), text_place(), text_state, ODS_COMBOBOXEDIT);
}

std::unique_ptr<control> make_combo_box(HWND window) { return std::make_unique<combo_control>(window); }

namespace combo_box {

HWND edit_of(HWND window) {
    const auto* const own = control_of<combo_control>(window);
    return own ? own->edit() : nullptr;
}

HWND list_of(HWND window) {
    const auto* const own = control_of<combo_control>(window);
    return own ? own->list() : nullptr;
}

HWND owner_of(HWND list) {
    const auto* const own = control_of<combo_list>(list);
    return own ? own->owner() : nullptr;
}

std::u16string text(HWND window, int row) { return list_box::text(list_of(window), row); }

void show_pictures(HWND window, const row_pictures& its_pictures) {
    list_box::show_pictures(list_of(window), its_pictures);
    InvalidateRect(window, nullptr, true);
}

}  // namespace combo_box

}  // namespace gui
