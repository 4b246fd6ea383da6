#include "itemeditor.h"

#include "childfield.h"
#include "gui/accessible.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/masks/editmask.h"
#include "gui/keys.h"
#include "gui/theme/theme.h"

namespace gridlet {

namespace {

bool is_open(HWND editor) {
    return gui::edit_mask::has_open_calendar(editor) || SendMessageW(editor, CB_GETDROPPEDSTATE, 0, 0);
}

WNDPROC usual_procedure(HWND editor) {
    return reinterpret_cast<WNDPROC>(GetWindowLongPtrW(editor, GWLP_USERDATA));
}

// As messages of the pointer have it.
LPARAM pack(POINT place) {
    return static_cast<LPARAM>(static_cast<std::uint32_t>(place.y) << 16 |
                               (static_cast<std::uint32_t>(place.x) & 0xFFFF));
}

LPARAM place_in(HWND to, HWND from, LPARAM place) {
    POINT point{static_cast<std::int16_t>(place), static_cast<std::int16_t>(place >> 16)};
    MapWindowPoints(from, to, &point, 1);
    return pack(point);
}

bool is_of_pointer(std::uint32_t message) {
    return message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK || message == WM_LBUTTONUP;
}

// The view learns of each key and click, and may end the editor then.
LRESULT procedure(HWND editor, std::uint32_t message, WPARAM first, LPARAM second) {
    const WNDPROC usual = usual_procedure(editor);
    if (is_of_pointer(message)) {
        SendMessageW(GetParent(editor), message, first, place_in(GetParent(editor), editor, second));
        if (!IsWindow(editor)) return 0;
    }
    const bool has_lines = gui::style_of(editor).style & ES_MULTILINE;
    if (message == WM_KEYDOWN && (first == VK_TAB || !is_open(editor))) {
        if (SendMessageW(GetParent(editor), message, first, second) == key_taken || !IsWindow(editor))
            return 0;
    }
    // Letters with Alt are for the window's buttons.
    const bool opens = first == VK_UP || first == VK_DOWN;
    if (message == WM_SYSCHAR || (message == WM_SYSKEYDOWN && !opens))
        return SendMessageW(GetParent(editor), message, first, second);
    if (message == WM_CHAR && (first == u'\t' || first == 0x1B || (first == u'\r' && !has_lines))) return 0;
    if (message == WM_GETOBJECT)
        if (gui::accessible* const what = gui::asked_by(first); what && second == OBJID_CLIENT)
            what->name = gui::ask_window(GetParent(editor)).description;
    return CallWindowProcW(usual, editor, message, first, second);
}

gui::mask_kind mask_kind_of(type its_type) {
    switch (its_type) {
        case type::text: return gui::mask_kind::text;
        case type::date: return gui::mask_kind::date;
        case type::time: return gui::mask_kind::time;
        case type::datetime: return gui::mask_kind::datetime;
        default: return gui::mask_kind::number;
    }
}

}  // namespace

edit_kind edit_kind_of(const element& column, type its_type) {
    const std::u16string_view wanted = column[property::edit];
    if (!column[property::child].empty() && (wanted.empty() || wanted == u"list")) return edit_kind::child;
    constexpr std::pair<std::u16string_view, edit_kind> kinds[] = {
        {u"field", edit_kind::field}, {u"mask", edit_kind::mask},   {u"date", edit_kind::date},
        {u"list", edit_kind::list},   {u"check", edit_kind::check}, {u"radio", edit_kind::radio}};
    for (const auto& [word, kind] : kinds)
        if (word == wanted) return kind;
    if (!column[property::values].empty()) return edit_kind::list;
    if (its_type == type::boolean) return edit_kind::check;
    return its_type >= type::date && its_type <= type::datetime ? edit_kind::date : edit_kind::field;
}

bool can_be_edited(const definition& whole, const element& column) {
    return column.kind == kinds::column && column[property::tab] != u"0" && !column.is(property::generated) &&
           (!whole.table.empty() || whole.select.empty());
}

HWND item_editor::make(HWND view, const element_place& over, type its_type) {
    const auto create = [&](const char16_t* name, std::uint32_t style) {
        const std::uint32_t frame = is_list() ? 0 : WS_EX_CLIENTEDGE;
        return CreateWindowExW(frame, name, u"", WS_CHILD | WS_CLIPSIBLINGS | style, 0, 0, over.area.width(),
                               over.area.height(), view, nullptr, nullptr, nullptr);
    };
    if (kind_ == edit_kind::list) return create(u"combobox", CBS_DROPDOWNLIST | WS_VSCROLL);
    if (kind_ == edit_kind::child) return create(u"ovgt190field", 0);
    const std::uint32_t across = over.align == draw::align::right    ? ES_RIGHT
                                 : over.align == draw::align::centre ? ES_CENTER
                                                                     : 0;
    if (kind_ == edit_kind::mask || kind_ == edit_kind::date) {
        const HWND made = create(u"editmask", ES_AUTOHSCROLL | across);
        if (gui::edit_mask::set_mask(made, mask_kind_of(its_type), (*over.of)[property::format]) ||
            gui::edit_mask::set_mask(made, mask_kind_of(its_type), u"")) {
            if (kind_ == edit_kind::date && its_type != type::time)
                gui::edit_mask::set_calendar(made, gui::edit_mask::calendar_colours());
            return made;
        }
        if (made) DestroyWindow(made);
        kind_ = edit_kind::field;
    }
    has_lines_ = over.area.height() >= 2 * draw::find_font(over.font)->height() + 4;
    const HWND made = create(u"edit", across | (has_lines_ ? ES_MULTILINE | ES_AUTOVSCROLL : ES_AUTOHSCROLL));
    if (its_type == type::text && over.of->type.detail > 0)
        SendMessageW(made, EM_LIMITTEXT, static_cast<WPARAM>(over.of->type.detail), 0);
    return made;
}

bool item_editor::open(HWND view, const element_place& over, type its_type, std::shared_ptr<object> child,
                       const std::u16string& text) {
    kind_ = edit_kind_of(*over.of, its_type);
    has_lines_ = false;
    offered_ = read_pairs((*over.of)[property::values]);
    is_at_work_ = true;
    const HWND made = make(view, over, its_type);
    if (made) {
        gui::set_look(made, {.font = draw::find_font(over.font),
                             .text = gui::theme::colours().text,
                             .background = gui::theme::colours().window});
        SetWindowLongPtrW(made, GWLP_USERDATA, GetWindowLongPtrW(made, GWLP_WNDPROC));
        SetWindowLongPtrW(made, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(procedure));
        if (auto* const field = gui::control_of<child_field>(made)) field->offer(std::move(child));
        if (kind_ == edit_kind::list) fill_list(made, draw::find_font(over.font)->height());
    }
    window_ = made;
    set_text(text);
    return made;
}

// Its rows are as high as those of a grid and of menus.
void item_editor::fill_list(HWND list, std::int32_t text_height) const {
    constexpr std::int32_t around_text = 9;
    SendMessageW(list, CB_SETITEMHEIGHT, 0, text_height + around_text);
    for (const value_pair& each : offered_)
        SendMessageW(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(each.shown.c_str()));
}

void item_editor::close() {
    const HWND ended = std::exchange(window_, nullptr);
    if (!IsWindow(ended)) return;
    if (GetFocus() == ended) SetFocus(GetParent(ended));
    if (IsWindow(ended)) DestroyWindow(ended);
}

std::u16string item_editor::text() const {
    if (kind_ == edit_kind::list) {
        const auto chosen = static_cast<std::size_t>(SendMessageW(window_, CB_GETCURSEL, 0, 0));
        return chosen < offered_.size() ? offered_[chosen].shown : u"";
    }
    // A part of a date is no value, and still no reason to forget what was there.
    const bool has_mask = kind_ == edit_kind::mask || kind_ == edit_kind::date;
    if (has_mask)
        if (std::u16string value = gui::edit_mask::value(window_); !value.empty()) return value;
    std::u16string text(static_cast<std::size_t>(GetWindowTextLengthW(window_)) + 1, u'\0');
    text.resize(
        static_cast<std::size_t>(GetWindowTextW(window_, text.data(), static_cast<int>(text.size()))));
    const bool is_empty = has_mask && text.find_first_of(u"0123456789") == text.npos;
    return is_empty ? u"" : text;
}

void item_editor::set_text(const std::u16string& text) {
    is_at_work_ = true;
    if (kind_ == edit_kind::list) {
        const auto found = std::ranges::find(offered_, text, &value_pair::shown);
        const std::intptr_t row = found == offered_.end() ? -1 : found - offered_.begin();
        SendMessageW(window_, CB_SETCURSEL, static_cast<WPARAM>(row), 0);
    } else {
        SetWindowTextW(window_, text.c_str());
        SendMessageW(window_, EM_SETSEL, 0, -1);
    }
    is_at_work_ = false;
}

void item_editor::place(const draw::rectangle& area) {
    constexpr int frame_of_list = 6;
    if (kind_ == edit_kind::list)
        SendMessageW(window_, CB_SETITEMHEIGHT, static_cast<WPARAM>(-1), area.height() - frame_of_list);
    SetWindowPos(window_, HWND_TOP, area.left, area.top, area.width(), area.height(),
                 SWP_NOACTIVATE | SWP_SHOWWINDOW);
}

void item_editor::press(draw::point place) {
    const LPARAM in_view = pack({place.x, place.y});
    CallWindowProcW(usual_procedure(window_), window_, WM_LBUTTONDOWN, MK_LBUTTON,
                    place_in(window_, GetParent(window_), in_view));
}

bool item_editor::take_choice() {
    if (!is_list() || !SendMessageW(window_, CB_GETDROPPEDSTATE, 0, 0)) return false;
    const std::u16string before = text();
    is_at_work_ = true;
    SendMessageW(window_, WM_KEYDOWN, VK_F4, 0);
    is_at_work_ = false;
    return window_ && text() != before;
}

void item_editor::drop_down() {
    if (is_list()) SendMessageW(window_, CB_SHOWDROPDOWN, 1, 0);
    if (kind_ == edit_kind::date) CallWindowProcW(usual_procedure(window_), window_, WM_KEYDOWN, VK_F4, 0);
}

}  // namespace gridlet
