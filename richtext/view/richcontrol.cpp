#include "richcontrol.h"

#include "../document/editing.h"
#include "../document/texts.h"
#include "../formats/storedtext.h"
#include "gui/accessible.h"
#include "gui/controls/writtentext.h"
#include "gui/theme/theme.h"
#include "gui/windowclass.h"
#include "letterformat.h"

namespace rich_text {

namespace {

// Registers both kinds of control as soon as the library is loaded.
const bool are_known = gui::register_kind(control_kind, gui::procedure_of<rich_control, false>) &&
                       gui::register_kind(gridlet_kind, gui::procedure_of<rich_control, true>);

}  // namespace

rich_control* control_of(HWND window) { return gui::control_of<rich_control>(window); }

rich_control::rich_control(HWND window, bool is_in_gridlet)
    : text_control(window), is_in_gridlet_(is_in_gridlet) {
    document_.changed = [this](const change& made) { document_changed(made); };
    document_.page_changed = [this] {
        papers_.reset();
        lay_out();
    };
}

rich_control::~rich_control() = default;

void rich_control::start(const creation_block* given) {
    has_begun_ = true;
    creation_block usual;
    set_usual(usual);
    const creation_block& from = given ? *given : usual;
    settings_ = settings_of(from);
    properties_.transparency = static_cast<std::uint16_t>(from.transparency);
    document_.set_undo_depth(static_cast<std::size_t>(std::max(settings_.undo_depth, 0)));

    page_setup page = document_.page();
    const auto set = [](std::int32_t& margin, std::uint32_t wanted) {
        const std::int32_t length = from_unit(0, wanted);
        if (length && length <= page_setup::largest) margin = length;
    };
    set(page.left, from.left_margin);
    set(page.top, from.top_margin);
    set(page.right, from.right_margin);
    set(page.bottom, from.bottom_margin);
    document_.set_page(page);

    take_look();
    shown_.show_names(settings_.shows_field_names);
    place_bars();
    lay_out();
    gui::set_pointer(window(), IDC_IBEAM);
    if (const std::u16string text = gui::kept_text(window()); !text.empty())
        SendMessageW(window(), WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text.c_str()));
    is_modified_ = from.modified;
}

// Takes the window's font for text that has none.
void rich_control::take_look() {
    const text_format format = with_font(document_.usual(), font());
    if (format == document_.usual()) return;
    document_.set_usual(format);
    if (!document_.all().is_empty()) return;
    contents empty(format);
    empty.page = document_.page();
    document_.assign(std::move(empty));
    is_modified_ = false;
}

void rich_control::set(const settings& wanted) {
    const settings old = std::exchange(settings_, wanted);
    if (old == wanted) return;
    if (old.undo_depth != wanted.undo_depth)
        document_.set_undo_depth(static_cast<std::size_t>(std::max(wanted.undo_depth, 0)));
    shown_.show_names(wanted.shows_field_names);
    changed();
    invalidate();
}

void rich_control::changed() {
    if (!has_begun_) return;
    take_look();
    place_bars();
    bars_.look_again();
    lay_out();
}

void rich_control::document_changed(const change& made) {
    is_modified_ = true;
    ended_paragraphs_.erase(edited_band());
    wished_x_ = -1;
    if (papers_) papers_->lay_out_again(made);
    invalidate_units(shown_.follow(made));
    update_bars();
    update_caret();
    has_untold_change_ = is_in_gridlet_;
}

// Tells the parent window of changes once they are complete, since a script may run then.
void rich_control::tell_change() {
    if (!gone() && std::exchange(has_untold_change_, false)) tell_parent(EN_CHANGE);
}

std::intptr_t rich_control::tell(told what, const void* arguments) {
    if (is_in_gridlet_ && what != told::other_format) return 0;
    const void* const outer = std::exchange(told_arguments_, arguments);
    const std::intptr_t answer = tell_parent(static_cast<std::uint16_t>(what));
    told_arguments_ = outer;
    return answer;
}

void rich_control::tell_input(std::uint32_t number) {
    switch (number) {
        case WM_LBUTTONDOWN: tell(told::left_button_down); return;
        case WM_LBUTTONUP: tell(told::left_button_up); return;
        case WM_LBUTTONDBLCLK: tell(told::double_clicked); return;
        case WM_RBUTTONDOWN: tell(told::right_button_down); return;
        case WM_RBUTTONUP: tell(told::right_button_up); return;
        case WM_MOUSEMOVE: tell(told::pointer_moved); return;
        default: return;
    }
}

void rich_control::tell_key(std::uintptr_t key) {
    const std::uint32_t shift = GetKeyState(VK_SHIFT) < 0 ? 1 : 0,
                        control = GetKeyState(VK_CONTROL) < 0 ? 2 : 0;
    const told_key pressed{static_cast<std::uint16_t>(key), 0, shift | control};
    tell(told::key, &pressed);
}

std::u16string rich_control::stored_text() const {
    if (is_in_gridlet_) return write_stored(document_.all(), document_.usual());
    const story& body = document_.of(band::body);
    return rich_text::text_of(body, all_of(body));
}

void rich_control::replace_all(contents wanted) {
    edit(band::body);  // the layout may have only one band, and the new text begins with the body
    document_.assign(std::move(wanted));
    next_letters_ = {};
    is_modified_ = false;
    was_typed_ = was_typed_ && focused();  // a user who goes on typing still causes the event `modified`
    letters_.show_row();
    scroll_to({});
    update_caret();
    invalidate();
}

void rich_control::take_focus(bool is_here) {
    if (is_here) return update_caret();
    gui::hide_caret(window());
    composing({});
    forget_half_letter();
    if (is_in_gridlet_) tell_parent(EN_KILLFOCUS);
}

std::optional<std::intptr_t> rich_control::answer_text(std::uint32_t number, std::uintptr_t first,
                                                       std::intptr_t second) {
    const auto* const text = reinterpret_cast<const char16_t*>(second);
    switch (number) {
        case WM_SETTEXT:
            replace_all(read_stored(text ? text : u"", {document_.usual(), document_.paper()}));
            return 1;
        case WM_GETTEXT: return gui::give_text(stored_text(), first, second);
        case WM_GETTEXTLENGTH: return static_cast<std::intptr_t>(stored_text().size());
        case WM_CUT: return can_write() && cut(), 0;
        case WM_COPY: return copy(), 0;
        case WM_PASTE: return can_write() && paste(), 0;
        case WM_CLEAR:
            if (can_write() && has_selection()) replace_selection({}, by::pasting);
            return 0;
        case EM_GETMODIFY: return was_typed_;
        case EM_SETMODIFY: was_typed_ = first != 0; return 0;
        case EM_GETSEL: {
            const story& in = edited_story();
            const auto begin = static_cast<std::uint32_t>(position_of(in, selected().begin)),
                       end = static_cast<std::uint32_t>(position_of(in, selected().end));
            if (first) *reinterpret_cast<std::uint32_t*>(first) = begin;
            if (second) *reinterpret_cast<std::uint32_t*>(second) = end;
            return end > 0xFFFF ? -1 : static_cast<std::intptr_t>(begin | end << 16);
        }
        case EM_SETSEL: {
            const auto place_of_number = [&](std::intptr_t position) {
                return static_cast<std::int32_t>(position) < 0
                           ? end_of_text()
                           : rich_text::place_of(edited_story(), static_cast<std::uint32_t>(position));
            };
            if (static_cast<std::int32_t>(first) < 0)
                select(end(), end(), false);
            else
                select(place_of_number(static_cast<std::intptr_t>(first)), place_of_number(second), false);
            return 0;
        }
        case EM_REPLACESEL:
            if (text) replace_selection(text, by::program, first != 0);
            return 0;
        case EM_SCROLLCARET: return show_caret(), 1;
        case EM_CANUNDO: return can_undo();
        case WM_UNDO:
        case EM_UNDO: return undo();
        default: return std::nullopt;
    }
}

// Returns whether the control has handled the message.
bool rich_control::answer_input(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_CONTEXTMENU:  // without a menu, the parent handles it
            if (settings_.has_menu) open_menu(second);
            return settings_.has_menu;
        case WM_COMMAND: return take_command(first & 0xFFFF) || do_command(first & 0xFFFF);
        case WM_KEYDOWN:
            tell_key(first);
            if (gone()) return true;
            if (!press_own(first) && !press(first)) return false;
            if (!gone() && has_selection()) offer_chosen();
            return true;
        case WM_CHAR: type(static_cast<char16_t>(first)); return true;
        case WM_HSCROLL:
        case WM_VSCROLL: answer_scroll(number == WM_VSCROLL, first); return true;
        default: break;
    }
    if (number == WM_LBUTTONDOWN) press_band(gui::place_in(second));
    const bool taken = answer_pointer(number, first, second);
    if (!gone() && number == WM_LBUTTONDOWN) press_picture(gui::place_in(second));
    if (!gone()) tell_input(number);
    return taken;
}

std::intptr_t rich_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    const std::intptr_t result = take_message(number, first, second);
    tell_change();
    return result;
}

std::intptr_t rich_control::take_message(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (number == WM_CREATE || number == WM_SETFOCUS || number == WM_KILLFOCUS) {
        const std::intptr_t result = control::handle(number, first, second);
        if (gone()) return result;
        if (number == WM_CREATE)
            start(static_cast<const creation_block*>(
                reinterpret_cast<const CREATESTRUCTW*>(second)->lpCreateParams));
        else
            take_focus(number == WM_SETFOCUS);
        return result;
    }
    if (const auto result = answer_text(number, first, second)) return *result;
    if (const auto result = answer_message(number, first, second)) return *result;
    if (gone()) return 0;
    const std::u16string field = name_of_field();
    const auto format = is_in_gridlet_ ? std::optional(format_for_next()) : std::nullopt;
    const bool taken = answer_input(number, first, second);
    if (!gone()) tell_field(field);
    if (!gone() && format && format_for_next() != *format) tell(told::other_format);
    return taken || gone() ? 0 : control::handle(number, first, second);
}

}  // namespace rich_text
