#include "viewcontrol.h"

#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/scrolling.h"
#include "gui/dialogs.h"
#include "gui/keys.h"
#include "gui/pointers.h"
#include "gui/typing.h"
#include "gui/windowclass.h"
#include "items/childfield.h"
#include "sharedrows.h"
#include "win/cause.h"
#include "win/sync.h"

namespace gridlet {

namespace {

constexpr std::uint32_t look_message = WM_USER;  // sent to the view's own procedure, not to the window

constexpr WNDPROC view_procedure = gui::procedure_of<view_control>;

struct views_of_thread {
    std::vector<HWND> all;
    HWND wakes = nullptr;  // a hidden window for the message, so that no script gets it
    bool waits = false;    // the message has been posted
};
views_of_thread& mine() {
    static thread_local views_of_thread views;
    return views;
}

LRESULT wake_procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message != WM_USER) return DefWindowProcW(window, message, first, second);
    mine().waits = false;
    const std::vector<HWND> all = mine().all;
    for (HWND each : all)
        if (std::ranges::count(mine().all, each)) view_procedure(each, look_message, 0, 0);
    documents_look_again();
    return 0;
}

}  // namespace

void register_view() {
    static const bool is_known = (gui::register_kind(u"ovgt190", view_procedure), register_child_fields(),
                                  gui::register_kind(u"ovgt190wakes", wake_procedure), true);
    static_cast<void>(is_known);
}

void views_look_again() {
    views_of_thread& views = mine();
    if ((views.all.empty() && !has_documents()) || views.waits) return;
    if (!IsWindow(views.wakes))
        views.wakes =
            CreateWindowExW(0, u"ovgt190wakes", u"", 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
    views.waits = PostMessageW(views.wakes, WM_USER, 0, 0);
}

view_control::view_control(HWND window) : control(window) { mine().all.push_back(window); }
view_control::~view_control() = default;

void view_control::show(std::shared_ptr<object> shown) {
    editor_.close();
    letter_.close();
    of_ = std::move(shown);
    down_ = across_ = 0;
    seen_ = 0;
    row_ = column_ = 0;
    had_focus_ = false;
    changed();
}

void view_control::changed() {
    if (is_lost()) return;
    letter().place(area());
    of_->layout().read_as({reads_from_right() && !letter_, area().width()});
    of_->layout().set_room(rows_area().height());
    update_bars();
    if (!is_lost()) place_editor();
}

const letter_window& view_control::letter() {
    const bool was_open = static_cast<bool>(letter_);
    if (!is_lost()) letter_.follow(window(), *of_, [this](draw::painter& on) { paint_on_letter(on); });
    if (!was_open) letter_.place(area());
    return letter_;
}

void view_control::invalidate() {
    control::invalidate();
    letter_.invalidate();
}

draw::rectangle view_control::rows_area() {
    draw::rectangle room = area();
    if (letter_) return room;
    room.top = std::min(room.bottom, of_->layout().fixed_band(band_kind::header).height);
    room.bottom = std::max(room.top, room.bottom - of_->layout().fixed_band(band_kind::footer).height);
    return room;
}

bool view_control::reads_from_right() const {
    return gui::style_of(window()).extended_style & WS_EX_LAYOUTRTL;
}

// Scrolling counts from the side where people begin to read.
std::int32_t view_control::left_of_bands() {
    const auto across = static_cast<std::int32_t>(across_);
    return reads_from_right() && !letter_ ? area().width() - of_->layout().width() + across : -across;
}

std::int32_t view_control::line_height() { return std::max(of_->layout().band_of(1).height, 16); }

std::int32_t view_control::rows_in_page() {
    return letter_ ? 1 : std::max(rows_area().height() / line_height() - 1, 1);
}

// Showing or hiding a bar changes the size, which calls this again. When both bars are only needed because of
// each other, none is shown.
void view_control::update_bars() {
    if (std::exchange(updates_, true)) return;
    for (int turn = 0; turn < 2 && !is_lost(); ++turn) {
        draw::rectangle room = rows_area();
        // A letter has bars of its own.
        const std::int32_t width = letter_ ? 0 : of_->layout().width();
        const std::int64_t height = letter_ ? 0 : of_->layout().height();
        const draw::size bars = gui::room_of_bars(window());
        if (width <= room.width() + bars.width && height <= room.height() + bars.height)
            room.right += bars.width, room.bottom += bars.height;
        down_ = std::clamp<std::int64_t>(down_, 0, std::max<std::int64_t>(height - room.height(), 0));
        across_ = std::clamp<std::int64_t>(across_, 0, std::max(width - room.width(), 0));
        gui::tell_bar(window(), SB_VERT, height, room.height(), down_);
        if (!gone()) gui::tell_bar(window(), SB_HORZ, width, room.width(), across_);
    }
    updates_ = false;
}

void view_control::scroll_to(std::int64_t across, std::int64_t down) {
    const std::int64_t old_across = std::exchange(across_, across), old_down = std::exchange(down_, down);
    update_bars();
    if (is_lost() || (across_ == old_across && down_ == old_down)) return;
    invalidate();
    place_editor();
    if (!is_lost() && down_ != old_down) notify(event::vscroll, {number_value(down_)});
    if (!is_lost() && across_ != old_across) notify(event::hscroll, {number_value(across_), number_value(1)});
}

std::intptr_t view_control::answer_scroll(bool upright, std::uintptr_t what) {
    const std::int32_t line = upright ? line_height() : 40;
    const std::int32_t page = upright ? rows_area().height() - line : area().width() - line;
    if (const auto to = gui::scrolled(what, upright ? down_ : across_, line, std::max(page, line)))
        upright ? scroll_to(across_, *to) : scroll_to(*to, down_);
    return 0;
}

void view_control::reveal(std::int32_t row) {
    if (letter_) {
        letter_.scroll_to(of_->get_column_name());
        return place_editor();
    }
    const band_place band = of_->layout().band_of(row);
    const auto item = item_of(of_->get_column());
    if (is_lost() || !band.height) return;
    const draw::rectangle room = rows_area();
    std::int64_t top = band.top, bottom = band.top + band.height;
    const bool fits = band.height <= room.height();
    if (!fits && item) bottom = top + item->area.bottom, top += item->area.top;
    std::int64_t down = std::min(std::max(down_, bottom - room.height()), top), across = across_;
    // Headers above the first row, and footers below the last one, are scrolled into view with it.
    if (fits && row == 1)
        down = std::max<std::int64_t>(bottom - room.height(), 0);
    else if (fits && row == of_->row_count())
        down = std::min(std::max(down, of_->layout().height() - room.height()), top);
    if (item) {
        const draw::rectangle place = of_->layout().turned(item->area);
        across = std::max<std::int64_t>(across, place.right - room.width());
        across = std::min<std::int64_t>(across, place.left);
    }
    scroll_to(across, down);
}

std::vector<element_place> view_control::items() {
    std::vector<element_place> found = of_->layout().elements({band_kind::detail, 0, 1});
    std::erase_if(found, [](const element_place& each) { return !each.column || each.is_heading; });
    if (letter_) return letter_.items(found);
    std::ranges::stable_sort(found, {}, [this](const element_place& each) {
        return std::pair(each.area.top, of_->layout().turned(each.area).left);
    });
    return found;
}

std::optional<element_place> view_control::item_of(std::int32_t column) {
    const std::vector<element_place> all = items();
    const auto found = std::ranges::find(all, column, &element_place::column);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

// Chooses an item that rows show. The current column may be one that they don't, such as that of a group. The
// first time this is an item that people can change.
void view_control::choose_item() {
    const std::vector<element_place> all = is_lost() ? std::vector<element_place>() : items();
    const auto can_be = [this](const element_place& each) { return can_edit(each); };
    const auto now = std::ranges::find(all, of_->get_column(), &element_place::column);
    const bool is_first = !std::exchange(had_focus_, true);
    if (all.empty() || (now != all.end() && (!is_first || can_edit(*now)))) return;
    const auto first = std::ranges::find_if(all, can_be);
    if (first != all.end() || now == all.end())
        of_->set_column({(first == all.end() ? all.front() : *first).column});
}

// Tab leads to the first item of the current row and Shift+Tab to the last one, wherever the user was before.
// An item that a script has chosen stays.
void view_control::begin_by_tab() {
    const std::vector<element_place> stops = tab_stops();
    if (editor_ || is_item_chosen_ || stops.empty()) return;
    of_->set_column({(GetKeyState(VK_SHIFT) < 0 ? stops.back() : stops.front()).column});
}

draw::rectangle view_control::place_of_item(std::int32_t row, const element_place& item) {
    if (letter_) return item.area.shrunk(-2);
    const band_place band = of_->layout().band_of(row);
    return item.framed(band.height)
        .moved(left_of_bands(), static_cast<int>(rows_area().top + band.top - down_));
}

bool view_control::can_edit(const element_place& item) {
    return enabled() && can_be_edited(of_->shown_definition(), *item.of);
}

placed_item view_control::placed(const element_place& item, std::int32_t row) {
    return {of_->looks(), item, row, of_->type_of({item.column}).value_or(type::text)};
}

bool view_control::accept() {
    if (of_->edited().accept() >= 0) return !is_lost();
    if (!is_lost()) lead_to_refused();
    return false;
}

void view_control::lead_to_refused() {
    if (!of_->edited().refusal().empty()) {
        told_.emplace(false);  // nobody has asked for this notice
        MessageBeep(0);        // for those who type from paper
    }
    SetFocus(editor_ ? editor_.window() : window());
    if (editor_) SendMessageW(editor_.window(), EM_SETSEL, 0, -1);  // typing replaces the text
    if (!gone()) invalidate();
}

bool view_control::go_to(std::int32_t row, std::int32_t column) {
    const std::int32_t id = of_->get_row_id(row, 0);
    if (!accept()) return false;
    row = of_->get_row_from_id(id, 0);
    if (!row && id) return false;
    const bool is_other_row = row != of_->current_row();
    if (is_other_row && (of_->set_row(row) < 0 || is_lost())) return false;
    if (column && column != of_->get_column()) {
        if (of_->set_column({column}) < 0) return false;
    } else if (is_other_row) {
        const std::u16string name = of_->get_column_name();
        notify(event::itemfocuschanged, {number_value(row), text_value(name)});
    }
    if (!is_lost()) choose_row(), look_again();
    return !is_lost();
}

void view_control::look_again() {
    if (of_ && of_->has_ended()) {
        editor_.close();
        letter_.close();
        if (std::exchange(seen_, 0) && !gone()) invalidate();
    }
    if (is_lost()) return;
    is_here_ &= !gui::has_gone_on(window());
    if (!is_here_ && editor_ && !of_->edited().is_pending()) end_edit();
    std::shared_ptr(of_)->children().retrieve_all();
    stay_in_item();
    if (is_lost()) return;
    const std::uint64_t version = of_->layout().version();
    const std::int32_t row = of_->current_row(), column = of_->get_column();
    const bool is_other_item = std::pair(row, column) != std::pair(row_, column_);
    if (std::exchange(seen_, version) != version || is_other_item) {
        row_ = row, column_ = column;
        letter();
        invalidate();
        update_bars();
        views_look_again();  // other views may show the same rows
        if (!is_lost() && is_other_item) reveal(row);
    }
    if (is_lost()) return;
    if (const std::u16string now = notice(); std::exchange(notice_, now) != now) invalidate();
    if (!editor_ || has_lost_row() || of_->edited().is_accepting()) return;
    if (!is_in_user_item()) return end_edit();
    if (const std::u16string text = of_->get_text(); std::exchange(text_, text) != text) {
        if (!of_->edited().means(editor_.text())) editor_.replace_text(text);
        invalidate();
    }
    if (!is_lost()) place_editor();
}

void view_control::note_chosen_item() { is_item_chosen_ |= !is_here_ || gui::has_gone_on(window()); }

// In a closed group the user sees only its heading, and no items.
bool view_control::is_in_closed_group() {
    return of_->groups().has_closed() && shown_band_of(of_->current_row()).kind == band_kind::header;
}

std::optional<element_place> view_control::item_to_change() {
    auto item = item_of(of_->get_column());
    const bool is_shown = of_->current_row() && (editor_ || !is_in_closed_group());
    return item && is_shown && can_edit(*item) ? std::move(item) : std::nullopt;
}

bool view_control::can_type() { return item_to_change().has_value(); }

bool view_control::has_lost_row() {
    return user_row_ && !is_lost() && !of_->get_row_from_id(static_cast<std::int32_t>(user_row_), 0);
}

void view_control::choose_row() {
    // A text goes on in the same item. The next digit replaces a number that is no longer the typed one.
    const auto goes_on = [&] {
        return of_->type_of({user_column_}) == type::text || of_->edited().means(editor_.text());
    };
    if (editor_ && is_in_user_item() && goes_on()) return;
    end_edit();
    std::tie(user_row_, user_column_) = current_item();
    misses_row_ = false;
}

void view_control::forget_rows() {
    shown_.clear();
    end_edit();
    if (user_row_) user_row_ = UINT32_MAX;  // no row has this id, so the user's row counts as gone
}

// When the script of `rowchange` always leads elsewhere, that row becomes the user's. Commands of the user
// have changed `user_row_` already.
void view_control::stay_in_item() {
    if (!user_row_ || !is_here_ || is_lost() || has_lost_row() || is_in_user_item()) return;
    const std::shared_ptr<object> held = of_;
    const win::brought_about by_itself(0);
    const std::int32_t row = held->get_row_from_id(static_cast<std::int32_t>(user_row_), 0);
    if (held->set_row(row) >= 0 && !is_lost()) (void)held->set_column({user_column_});
    if (!is_lost() && !editor_ && !is_in_user_item()) choose_row();
}

std::u16string view_control::notice() {
    return has_lost_row() && (editor_ || misses_row_)
               ? u"The row that you mean has gone. Choose another one to go on."
               : of_->edited().refusal();
}

void view_control::close_list() {
    if (editor_ && editor_.is_list()) gui::leave_dropped(editor_.window());
}

void view_control::take_typed() {
    if (is_lost()) return;
    const std::shared_ptr<object> held = of_;
    (void)of_->edited().accept();  // a refused text stays in the editor, with the reason
    if (!is_lost()) look_again();
}

std::optional<element_place> view_control::item_to_edit() {
    auto item = item_to_change();
    if (!item) return {};
    const item_kind& kind = kind_of(*item->of, placed(*item).its_type);
    return kind.changes == item_kind::change::by_press ? std::nullopt : std::move(item);
}

bool view_control::begin_edit() {
    const auto [record, column] = current_item();
    auto item = item_to_edit();
    if (editor_ || !item) return false;
    const item_kind& kind = kind_of(*item->of, placed(*item).its_type);
    const std::u16string name = item->of->name;
    reveal(of_->current_row());
    if (!is_lost() && kind.changes == item_kind::change::by_list) notify(event::dropdown, {});
    if (!is_lost()) kind.prepare(of_->looks(), name);
    if (is_lost() || !has_focus() || current_item() != std::pair(record, column)) return false;
    // The scripts may have changed the definition.
    item = item_to_edit();
    if (!item) return false;
    const element its_column = *item->of;
    item->of = &its_column;
    std::tie(user_row_, user_column_) = std::pair(record, column);
    if (!of_->edited().is_pending()) of_->edited().forget();
    text_ = of_->get_text();
    if (!editor_.open(window(), placed(*item), text_)) return false;
    place_editor();
    if (!is_lost() && editor_) SetFocus(editor_.window());
    return !is_lost() && editor_;
}

void view_control::end_edit() {
    editor_.close();
    if (!gone()) invalidate();
}

// When its row or column is out of sight, the editor lies outside of the window and still takes letters.
void view_control::place_editor() {
    if (!editor_ || is_lost()) return;
    const auto item = item_of(user_column_);
    const std::int32_t row = of_->get_row_from_id(static_cast<std::int32_t>(user_row_), 0);
    const bool is_hidden = !item && of_->find_column({user_column_}) && !gui::has_gone_on(window());
    if (!item && !is_hidden) return end_edit();
    if (!row) return;  // the row has gone, but the text stays in sight
    draw::rectangle place = item ? place_of_item(row, *item) : draw::rectangle{};
    const draw::rectangle room = rows_area();
    constexpr int least_in_letter = 160;  // since a field in a letter is only as wide as its text
    if (letter_) place.right = std::max(place.right, place.left + least_in_letter);
    if (is_hidden || place.top < room.top || place.bottom > room.bottom) place = place.moved(0, -30000);
    editor_.place(place, room);
}

void view_control::typed() {
    if (is_lost() || has_lost_row()) return;
    if (!is_in_user_item()) return look_again();
    const std::u16string text = editor_.text(), name = of_->get_column_name();
    const std::int32_t row = of_->current_row();
    // An editor that loses the focus writes its text in full, which is no new text.
    const HWND now = GetFocus();
    if (now != editor_.window() && !IsChild(editor_.window(), now) && of_->edited().means(text)) return;
    of_->edited().set(text, editor_.is_offered());
    invalidate();
    reveal(row);
    if (!is_lost()) notify(event::changing, {number_value(row), text_value(name), text_value(text)});
}

// Sets the current item at once, as if the user had typed the text.
void view_control::set_item_text(const std::u16string& text, bool is_offered) {
    of_->edited().forget();
    of_->edited().set(text, is_offered);
    if (accept()) look_again();
}

void view_control::come(HWND from) {
    const bool was_away = !std::exchange(is_here_, true);
    if (was_away) {
        choose_row();
        if (!editor_ && !win::is_by_user()) user_row_ = 0;  // the user has not chosen a row yet
    }
    if (editor_) SetFocus(editor_.window());
    const bool is_tab = GetKeyState(VK_TAB) < 0 && GetKeyState(VK_CONTROL) >= 0;
    if (was_away && is_tab && !is_lost() && win::is_by_user() && from && gui::has_gone_on(from))
        begin_by_tab();
    is_item_chosen_ = false;
    choose_item();
}

void view_control::focus_left() {
    const HWND now = GetFocus();
    if (now == window() || (now && IsChild(window(), now))) return;
    (void)of_->edited().accept();  // a refused text stays in the editor, with the reason
    gui::when_left(window(), views_look_again);
    if (!is_lost()) notify(event::losefocus, {});
    if (!gone()) invalidate();
}

void view_control::tell_formatted(event happened) {
    const element* const column = of_->find_column({user_column_});
    if (column && (*column)[property::edit] == u"rich")
        notify(happened, {number_value(of_->current_row()), text_value(std::u16string(column->name))});
}

void view_control::answer_editor(std::uint16_t code) {
    const editor_event event = editor_.event_of(code);
    switch (event) {
        case editor_event::nothing: return;
        case editor_event::typed:
        case editor_event::chosen:
            typed();
            if (is_lost() || !editor_) return;
            // When a script hides the view, an open list closes only after the user has gone to another
            // control.
            if (editor_.is_list() && !has_focus()) return (void)of_->edited().accept();
            if (event == editor_event::chosen && accept()) end_edit();
            return;
        case editor_event::closed: notify(event::closedropdown, {}); return;
        case editor_event::left:
            tell_formatted(event::richtextlosefocus);
            if (!is_lost()) focus_left();
            return;
        case editor_event::other_format: return tell_formatted(event::richtextcurrentstylechanged);
    }
}

std::intptr_t view_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    const std::shared_ptr<object> held = of_;
    if (number == WM_DESTROY) std::erase(mine().all, window());
    if (number == WM_NCDESTROY && of_) of_->show_in(nullptr);
    if (number == look_message) return look_again(), 0;
    if (is_lost()) return control::handle(number, first, second);
    switch (number) {
        case WM_VSCROLL:
        case WM_HSCROLL: return answer_scroll(number == WM_VSCROLL, first);
        case WM_KEYDOWN: return press_key(first);
        case WM_SYSKEYDOWN:
            if (first != VK_DOWN) break;
            if (begin_edit()) editor_.drop_down();
            return 0;
        case WM_CHAR: type_letter(static_cast<char16_t>(first)); return 0;
        // The script of `itemchange` may close the window. A hidden view can't show why it should stay.
        case WM_QUERYENDSESSION:
            return of_->edited().is_accepting() || accept() || !(gui::style_of(window()).style & WS_VISIBLE);
        case WM_SETFOCUS:
            come(reinterpret_cast<HWND>(first));
            if (gone()) return 0;
            break;
        case WM_KILLFOCUS:
            gui::when_left(window(), views_look_again);  // the script of `losefocus` may give the focus back
            break;
        case WM_SIZE: {
            const std::intptr_t result = control::handle(number, first, second);
            const draw::rectangle room = area();
            if (!is_lost())
                notify(event::resize, {number_value(static_cast<std::int64_t>(first)),
                                       number_value(room.width()), number_value(room.height())});
            return result;
        }
        case WM_COMMAND:
            if (editor_ && reinterpret_cast<HWND>(second) == editor_.window())
                return answer_editor(static_cast<std::uint16_t>(first >> 16)), 0;
            if (letter_ && reinterpret_cast<HWND>(second) == letter_.window()) return place_editor(), 0;
            if (first == IDOK && !second) return go_on_by_enter(), 0;
            break;
        case BM_CLICK: press_cell(static_cast<std::int32_t>(first)); return 0;
        default:
            if (const auto answer = answer_pointer(number, second)) return *answer;
    }
    return gone() ? 0 : control::handle(number, first, second);
}

}  // namespace gridlet
