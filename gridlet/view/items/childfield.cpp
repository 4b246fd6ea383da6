#include "childfield.h"

#include "gui/accessible.h"
#include "gui/controls/common.h"
#include "gui/controls/typeahead.h"
#include "gui/keys.h"
#include "gui/windowclass.h"
#include "itemkind.h"

namespace gridlet {

namespace {

constexpr std::int32_t rows_in_list = 10, edges = 2;

// The stored value that an item gets from this row.
std::u16string item_in(object& child, std::int32_t row) {
    std::u16string text;
    (void)child.get_text_of(row, {1}, buffer::main, false, false, text);  // empty on failure
    return text;
}

std::int32_t row_with(object& child, const std::u16string& text) {
    const auto its_type = child.type_of({1});
    value item;
    return its_type && read_item(text, *its_type, item) ? child.offers().find(item) : 0;
}

class offered_kind final : public list_kind {
  public:
    std::optional<std::u16string> text(looks& in, const element& column, const value& item) const override {
        return in.offered().text(column, item);
    }

    std::int32_t width(const element&, type, const draw::font& font) const override {
        return longest_text * font.average_width();
    }

    void prepare(looks& in, std::u16string_view column) const override {
        (void)in.offered().retrieved(column);  // without rows the child offers nothing
    }

    HWND make_window(HWND view, const placed_item& item) const override {
        const HWND made = make_editor(view, item, u"ovgt190field", 0, 0);
        // The view keeps its Gridlet longer than this window, so the reference stays valid.
        const auto find = [&in = item.in, column = item.at.of->name]() -> std::shared_ptr<object> {
            const element* const its_column = in.of().shown_definition().find(column);
            return its_column ? find_gridlet(in.offered().find(*its_column)) : nullptr;
        };
        if (auto* const field = gui::control_of<child_field>(made)) field->offer(find);
        return made;
    }

    std::vector<value_pair> offers(looks& in, const element& column) const override {
        std::vector<value_pair> all;
        const std::shared_ptr<object> child = find_gridlet(in.offered().find(column));
        for (std::int32_t row = 1; child && row <= child->row_count(); ++row)
            all.push_back({item_in(*child, row), child->offers().text(row)});
        return all;
    }

    // A copied item brings its stored value, and so finds its own row when several rows show the same text.
    std::optional<offered_text> pasted(const placed_item& item, const pasted_text& given) const override {
        const std::shared_ptr<object> child = find_gridlet(item.in.offered().find(*item.at.of));
        const std::int32_t row = child && given.stored ? row_with(*child, *given.stored) : 0;
        if (!row || child->offers().text(row) != given.shown) return {};
        return offered_text{*given.stored};
    }

    bool is_offered(HWND editor) const override {
        const auto* const field = gui::control_of<child_field>(editor);
        return !field || !field->has_missed();
    }
};

}  // namespace

const item_kind& offered_items() {
    static constexpr offered_kind kind;
    return kind;
}

void register_child_fields() {
    gui::register_kind(u"ovgt190field", gui::procedure_of<child_field>);
    gui::register_kind(u"ovgt190list", gui::procedure_of<child_list>);
}

gui::theme::state child_list::state_of_row(const band_place& band) {
    const bool is_chosen = band.kind == band_kind::detail && band.row == chosen();
    return gui::theme::when(is_chosen, gui::theme::state::chosen);
}

// The size that fits the bands, with a scroll bar when there are more rows than the list shows.
draw::size child_list::wanted_size(std::int32_t least_width) {
    layout& bands = shown()->layout();
    const std::int64_t line = line_height(), most = rows_in_list * line;
    const std::int32_t bar = bands.height() > most ? GetSystemMetrics(SM_CXVSCROLL) : 0;
    const std::int32_t fixed =
        bands.fixed_band(band_kind::header).height + bands.fixed_band(band_kind::footer).height;
    return {std::max(least_width, bands.width() + bar + edges),
            static_cast<std::int32_t>(std::clamp(bands.height(), line, most)) + fixed + edges};
}

void child_list::drop_below(HWND field, std::int32_t row) {
    field_ = field;
    show_there();
    if (row && !is_lost()) look_at(row);
}

void child_list::show_there() {
    if (is_lost()) return;
    const draw::rectangle below = gui::area_of(field_);
    const draw::rectangle place = gui::dropped_place(below, wanted_size(below.width()), false);
    SetWindowPos(window(), HWND_TOP, place.left, place.top, place.width(), place.height(),
                 SWP_NOACTIVATE | SWP_SHOWWINDOW);
    if (!is_lost()) hold_.take(window());
}

std::int32_t child_list::chosen() {
    if (!chosen_ || is_lost()) return 0;
    const std::shared_ptr<object> held = shown();
    const std::int32_t row = held->current_row();
    return row && item_in(*held, row) == *chosen_ ? row : row_with(*held, *chosen_);
}

void child_list::look_at(std::int32_t row) {
    without_row_.reset();
    go_to(row, 0);
    if (!is_lost()) chosen_ = item_in(*shown(), shown()->current_row());
    if (!is_lost()) invalidate();
    InvalidateRect(field_, nullptr, false);  // the field shows the marked row
}

void child_list::move(std::uintptr_t key) {
    const std::int32_t count = shown()->row_count(), row = chosen();
    if (!count) return;
    switch (key) {
        case VK_HOME: return look_at(1);
        case VK_END: return look_at(count);
        case VK_LEFT:
        case VK_RIGHT: open_or_close(key == VK_RIGHT); return;
        default:;
    }
    const bool is_page = key == VK_PRIOR || key == VK_NEXT, is_down = key == VK_DOWN || key == VK_NEXT;
    const std::int32_t by = is_page ? rows_in_page() : 1;
    look_at(row ? next_row(row, is_down ? by : -by) : 1);
}

void child_list::note_found() {
    found_.reset();
    if (chosen()) found_ = {*chosen_, gui::search_in(field_).letters};
}

// When the found row has gone meanwhile, the letters count as not found.
bool child_list::settle() {
    const std::int32_t found = found_ && !is_lost() ? row_with(*shown(), found_->item) : 0;
    if (found && !without_row_)
        look_at(found);
    else if (found_ && !without_row_ && !found_->letters.empty())
        choose_none({found_->letters, true});
    return found || without_row_;
}

std::optional<child_list::wanted_item> child_list::wanted() {
    if (!chosen()) settle();
    const std::int32_t row = chosen();
    return row ? wanted_item{item_in(*shown(), row), false} : without_row_;
}

void child_list::find(char16_t letter) {
    const std::shared_ptr<object> held = shown();
    if (letter < u' ' && letter != u'\b') return;
    if (letter <= u' ' && !gui::has_begun_search(field_)) return;
    const std::int64_t found = gui::row_of_text(
        field_, letter, static_cast<std::size_t>(held->row_count()), chosen() - 1,
        [&](std::size_t row) { return held->offers().text(static_cast<std::int32_t>(row) + 1); });
    if (is_lost()) return;
    if (found >= 0) return look_at(static_cast<std::int32_t>(found) + 1);
    choose_none({gui::search_in(field_).letters, true});
}

void child_list::give_back(const std::u16string& item) {
    const std::int32_t row = is_lost() ? 0 : row_with(*shown(), item);
    row ? look_at(row) : choose_none({item, false});
}

void child_list::choose_none(wanted_item instead) {
    chosen_.reset();
    without_row_ = std::move(instead);
    invalidate();
    InvalidateRect(field_, nullptr, false);
}

std::int32_t child_list::row_at(draw::point place) {
    const spot where = spot_at(place);
    return where.is_inside && where.band.kind == band_kind::detail ? where.band.row : 0;
}

void child_list::point_at(draw::point place) {
    if (!hold_.marks(window(), place)) return;
    if (const std::int32_t row = row_at(place)) look_at(row);
}

bool child_list::press(draw::point place) {
    if (!area().contains(place)) return hold_.press_beside(window(), place);
    const spot where = spot_at(place);
    if (where.band.kind == band_kind::header && where.band.level) press_part(where, place, true);
    return true;
}

void child_list::close(bool take) {
    if (auto* const field = gui::control_of<child_field>(field_))
        gui::keep_control(field_, [&] { field->close(take); });
}

void child_list::leave() {
    if (auto* const field = gui::control_of<child_field>(field_))
        gui::keep_control(field_, [&] { field->leave(); });
}

std::intptr_t child_list::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    const draw::point place = gui::place_in(second);
    if (is_lost()) return view_control::handle(number, first, second);
    switch (number) {
        case WM_MOUSEMOVE: point_at(place); return 0;
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
        case WM_RBUTTONDOWN:
            if (!press(place)) leave();
            return 0;
        case WM_LBUTTONUP:
            if (const std::int32_t row = row_at(place); row && row == chosen()) close(true);
            return 0;
        case WM_CAPTURECHANGED:
            if (!hold_.take_back(window(), second)) leave();
            return 0;
        default: return view_control::handle(number, first, second);
    }
}

void child_field::offer(std::function<std::shared_ptr<object>()> find) {
    find_child_ = std::move(find);
    child_ = find_child_();
}

std::int32_t child_field::row_of_text() {
    return child_ && !has_missed_ ? row_with(*child_, gui::kept_text(window())) : 0;
}

// A text that no row has is shown itself.
std::u16string child_field::shown_text() {
    if (list() && list()->without_row()) return list()->without_row()->text;
    const std::int32_t marked = list() ? list()->chosen() : 0, row = marked ? marked : row_of_text();
    return row ? child_->offers().text(row) : gui::kept_text(window());
}

void child_field::open() {
    // After a change of the definition, the column has another child.
    if (child_ && child_->has_ended()) child_ = find_child_();
    if (list_ || !child_ || child_->has_ended()) return;
    const std::int32_t row = row_of_text();
    const std::uint32_t reading = is_read_from_right() ? WS_EX_LAYOUTRTL : 0;
    list_ = CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOPMOST | reading, u"ovgt190list", u"",
                            WS_POPUP | WS_BORDER | WS_VSCROLL | WS_HSCROLL, 0, 0, 1, 1, window(), nullptr,
                            nullptr, nullptr);
    if (!list()) return;
    child_->show_in(list_);
    gui::keep_control(list_, [&] { list()->drop_below(window(), row); });
    if (!gone()) invalidate();
}

void child_field::end_list(bool take, std::uint16_t told) {
    const std::optional<child_list::wanted_item> wanted = take && list() ? list()->wanted() : std::nullopt;
    const HWND closed = std::exchange(list_, nullptr);
    if (!closed) return;
    DestroyWindow(closed);
    if (gone()) return;
    invalidate();
    tell_parent(told);
    if (!gone()) tell_parent(CBN_CLOSEUP);
    if (gone() || !wanted) return;
    const auto& [text, is_missed] = *wanted;
    const bool is_known = text == gui::kept_text(window()) && has_missed_ == is_missed;
    has_missed_ = false;
    if (!is_known) SetWindowTextW(window(), text.c_str());
    has_missed_ = is_missed;
    // The next letter goes on with this search.
    if (has_missed_) gui::search_in(window()) = {.field = window(), .before = text};
    if (!is_known) tell_parent(CBN_SELCHANGE);
}

void child_field::leave() {
    bool takes = false;
    if (list()) gui::keep_control(list_, [&] { takes = list()->settle(); });
    end_list(takes, CBN_SELENDCANCEL);
}

// When the user has erased all letters of the search, the text that stood there before is shown again.
void child_field::type(char16_t letter) {
    if (!list()) return;
    const bool goes_on = gui::has_begun_search(window());
    if (!goes_on) {
        const std::optional<child_list::wanted_item> shown = list()->wanted();
        before_ = shown ? shown->text : gui::kept_text(window());
    }
    gui::keep_control(list_, [&] { list()->find(letter); });
    if (goes_on && list() && !gui::has_begun_search(window())) {
        gui::keep_control(list_, [&] { list()->give_back(before_); });
        if (list() && before_ == gui::kept_text(window())) return list()->forget_found();
    }
    if (list()) list()->note_found();
}

bool child_field::press_key(std::uintptr_t key) {
    constexpr std::uintptr_t moves[] = {VK_UP,   VK_DOWN, VK_PRIOR, VK_NEXT,
                                        VK_HOME, VK_END,  VK_LEFT,  VK_RIGHT};
    const bool erases = key == VK_BACK || key == VK_DELETE;
    if (std::exchange(is_marked_, key == 'A' && GetKeyState(VK_CONTROL) < 0) && erases) {
        open();
        if (list()) gui::keep_control(list_, [&] { list()->give_back(u""); });
        if (list()) list()->note_found();
        return true;
    }
    if (key == VK_F4 && !list_) return open(), true;
    if (gui::moves_in_letters(window(), key)) return true;
    if (!list()) return false;
    if (key == VK_F4 || key == VK_RETURN || key == VK_ESCAPE) {
        gui::end_search(window());
        return close(key != VK_ESCAPE), true;
    }
    if (!std::ranges::count(moves, key)) return false;
    if (key != VK_LEFT && key != VK_RIGHT) gui::end_search(window());
    gui::keep_control(list_, [&] { list()->move(key); });
    if (list()) list()->note_found();
    return true;
}

std::intptr_t child_field::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_DESTROY: close(false); break;
        case WM_SETTEXT:
            if (std::exchange(has_missed_, false) && !list_) gui::end_search(window());
            break;
        case WM_KILLFOCUS: {
            const std::intptr_t result = control::handle(number, first, second);
            if (!gone()) tell_parent(CBN_KILLFOCUS);
            return result;
        }
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            SetFocus(window());
            if (!gone()) open();
            return 0;
        case WM_KEYDOWN:
            if (press_key(first)) return 0;
            break;
        case WM_SYSKEYDOWN:
            if (first != VK_UP && first != VK_DOWN) break;
            list_ ? close(true) : open();
            return 0;
        case WM_CHAR: type(static_cast<char16_t>(first)); return 0;
        case CB_SHOWDROPDOWN: first ? open() : close(false); return 1;
        case CB_GETDROPPEDSTATE: return list_ != nullptr;
        case WM_GETOBJECT:
            if (gui::accessible* const what = gui::asked_by(first); what && second == OBJID_CLIENT) {
                what->role = gui::accessible_role::drop_list;
                what->text = shown_text();
                what->read_only = what->expandable = true;
                what->expanded = list_;
            }
            break;
        default:;
    }
    return gone() ? 0 : control::handle(number, first, second);
}

void child_field::paint(draw::painter& on) {
    using gui::theme::state;
    const draw::rectangle whole = area();
    const bool from_right = is_read_from_right();
    const std::int32_t left = from_right ? 2 : whole.right - 20;
    const draw::rectangle button{left, 2, left + 18, whole.bottom - 2};
    const state how = gui::theme::when(focused(), state::focused);
    gui::theme::paint_field(on, how, whole, its_look().background);
    gui::theme::paint(on, gui::theme::part::drop_button, how | gui::theme::when(list_, state::pressed),
                      button);
    const draw::rectangle room{from_right ? button.right : 6, 0, from_right ? whole.right - 6 : button.left,
                               whole.bottom};
    on.write(room, shown_text(), font(), its_look().text,
             in_middle(from_right ? draw::align::right : draw::align::left, from_right));
}

}  // namespace gridlet
