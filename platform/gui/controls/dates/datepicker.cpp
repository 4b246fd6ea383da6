// How a date picker looks, steps and drops its calendar down.
#include "gui/accessible.h"
#include "gui/controls/common.h"
#include "gui/controls/dates/days.h"
#include "gui/controls/dates/pickercontrol.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/labeledit.h"
#include "gui/keys.h"
#include "gui/theme/theme.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

using theme::state;

constexpr std::uintptr_t repeat_timer = 0xBF15;
constexpr int margin = 3;

mask_kind kind_of(const std::vector<date_field>& fields) {
    const auto has_time = [](const date_field& each) { return each.what > date_field::day; };
    if (std::ranges::none_of(fields, is_part_of_day)) return mask_kind::time;
    return std::ranges::any_of(fields, has_time) ? mask_kind::datetime : mask_kind::date;
}

}  // namespace

// Makes the fields from the mask, but not while the user types.
void picker_control::read_mask() {
    if (!row_.letters.empty()) return;
    const std::uint32_t kind = style() & 0xF;
    const std::u16string_view usual = (kind & DTS_TIMEFORMAT) == DTS_TIMEFORMAT ? u"[time]"
                                      : kind & DTS_LONGDATEFORMAT               ? u"[longdate]"
                                                                                : u"[shortdate]";
    std::vector<date_field> fields = fields_of_mask(mask_.empty() ? usual : std::u16string_view(mask_), by_);
    if (typing_ && fields == fields_) return;
    fields_ = std::move(fields);
    halves_ =
        std::ranges::any_of(fields_, [](const date_field& each) { return each.what == date_field::half; });
    typing_ = date_mask::of_picker(fields_, by_);
    if (!can_enter(current_)) current_ = next(-1, 1);
}

// Whether the value is a date within the limits, which are whole days.
bool picker_control::allowed(const shr_datetime& value) const {
    return shr_datetime_valid(&value, shr_kind_datetime) &&
           (!least_ || shr_date_days_after(&value, &*least_) >= 0) &&
           (!most_ || shr_date_days_after(&value, &*most_) <= 0);
}

bool picker_control::set(const shr_datetime& value) {
    if (!allowed(value)) return false;
    const mask_kind kind = kind_of(fields_);
    const auto has_other_time = [&](const date_field& each) {
        return each.what > date_field::day &&
               text_of(each, value, halves_, by_) != text_of(each, value_, halves_, by_);
    };
    if ((kind != mask_kind::time && shr_date_days_after(&value, &value_)) ||
        std::ranges::any_of(fields_, has_other_time)) {
        drop_row();
        refused_.clear();
    } else if (!row_.letters.empty() && kind != mask_kind::datetime) {
        // Only the part that the fields don't show has changed: the user types on, and that part is kept for
        // the typed value.
        const bool is_date = kind == mask_kind::date;
        shr_datetime date = is_date ? row_.before : value, time = is_date ? value : row_.before;
        put(day_of(date), time);
        row_.before = time;
    }
    value_ = value;
    invalidate();
    return true;
}

void picker_control::keep_in_limits(shr_datetime& value) const {
    if (least_ && shr_date_days_after(&value, &*least_) < 0) put(day_of(*least_), value);
    if (most_ && shr_date_days_after(&value, &*most_) > 0) put(day_of(*most_), value);
}

void picker_control::enter(shr_datetime value) {
    keep_in_limits(value);
    const shr_datetime before = value_;
    if (set(value)) tell(before);
}

void picker_control::tell(const shr_datetime& before) {
    if (!shr_datetime_compare(&before, &value_)) return;
    NMDATETIMECHANGE what{{nullptr, 0, DTN_DATETIMECHANGE}, value_};
    notify_parent(what.hdr);
}

std::u16string picker_control::text_at(int field) const {
    const std::u16string typed =
        row_.letters.empty() ? std::u16string() : typing_->typed_in(row_.read.made.text, field);
    if (typed.empty()) return text_of(at(field), value_, halves_, by_);
    const std::optional<int> number = typing_->number_in(row_.read.made.text, field);
    if (field == open_field() || !number) return typed;
    shr_datetime shown{.year = 100, .month = 0, .day = 1};
    put(at(field), *number, halves_, shown);
    return text_of(at(field), shown, halves_, by_);
}

std::u16string picker_control::text() const {
    if (!refused_.empty()) return refused_;
    if (!row_.is_date) return row_.letters;
    std::u16string all;
    for (const date_field& each : fields_) all += text_of(each, value_, halves_, by_);
    return all;
}

int picker_control::next(int from, int step) const {
    for (int field = from + step; has(field); field += step)
        if (can_enter(field)) return field;
    return none;
}

void picker_control::go_to(int field) {
    end_typed();
    if (gone() || field == none) return;
    current_ = field;
    invalidate();
}

// Steps the current field. Behind the last value of its range comes the first.
void picker_control::step(int by) {
    end_typed();
    if (gone() || !can_enter(current_)) return;
    const date_field& field = at(current_);
    const field_range range = range_of(field, halves_);
    const year_month_day date = fields_of(day_of(value_));
    const int most =
        field.what == date_field::day
            ? static_cast<int>(static_cast<unsigned>((date.year() / date.month() / std::chrono::last).day()))
            : range.most;
    const int length = most - range.least + 1, now = value_of(field, value_, halves_) - range.least;
    shr_datetime value = value_;
    put(field, range.least + ((now + by) % length + length) % length, halves_, value);
    enter(value);
}

draw::rectangle picker_control::text_place() const {
    draw::rectangle place = seen()({margin, 0, area().right - button_width, area().bottom});
    if (!seen().from_right()) return place;
    int width = 0;
    for (int field = 0; has(field); ++field) width += font().width(text_at(field));
    place.left = std::max(place.left, place.right - width);
    return place;
}

int picker_control::field_at(int x) const {
    int right = text_place().left;
    for (int field = 0; has(field); ++field) {
        right += font().width(text_at(field));
        if (x < right) return can_enter(field) ? field : std::max(next(field, -1), next(-1, 1));
    }
    return next(static_cast<int>(fields_.size()), -1);
}

void picker_control::press(draw::point place, bool twice) {
    if (!take_press()) return;
    if (button().contains(place)) {
        if (!is(DTS_UPDOWN)) return open();
        pressed_ = place.y < area().bottom / 2 ? 1 : -1;
        SetCapture(window());
        if (gone()) return;
        SetTimer(window(), repeat_timer, first_repeat, nullptr);
        invalidate();
        return step(pressed_);
    }
    if (twice && is(DTS_APPCANPARSE)) return edit_text();
    go_to(field_at(place.x));
}

void picker_control::stop() {
    if (!std::exchange(pressed_, 0)) return;
    KillTimer(window(), repeat_timer);
    if (GetCapture() == window()) ReleaseCapture();
    if (!gone()) invalidate();
}

void picker_control::open() {
    end_typed();
    if (gone() || calendar_) return;
    notify_parent(DTN_DROPDOWN);
    if (gone()) return;
    const auto prepare = [this](HWND made) {
        const std::uint32_t mirrored = style_of(window()).extended_style & WS_EX_LAYOUTRTL;
        set_style(made, {style_of(made).style | settings_.style, style_of(made).extended_style | mirrored});
        look its = look_of(made);
        its.font = settings_.font;
        set_look(made, its);
        for (std::size_t which = 0; which < colours_.size(); ++which)
            if (colours_[which]) SendMessageW(made, MCM_SETCOLOR, which, *colours_[which]);
        SendMessageW(made, MCM_SETFIRSTDAYOFWEEK, 0, settings_.first_weekday);
        if (settings_.today) SendMessageW(made, MCM_SETTODAY, 0, reinterpret_cast<LPARAM>(&*settings_.today));
        const shr_datetime limits[]{least_.value_or(shr_datetime{}), most_.value_or(shr_datetime{})};
        SendMessageW(made, MCM_SETRANGE, (least_ ? GDTR_MIN : 0) | (most_ ? GDTR_MAX : 0),
                     reinterpret_cast<LPARAM>(limits));
    };
    calendar_ = calendar::drop_down(window(), is(DTS_RIGHTALIGN) || seen().from_right(), value_, prepare,
                                    [this, self = window()](std::optional<shr_datetime> picked) {
                                        if (control_of(self) == this)
                                            keep_control(self, [&] { closed(picked); });
                                    });
    if (!gone()) invalidate();
}

void picker_control::closed(std::optional<shr_datetime> picked) {
    calendar_ = nullptr;
    invalidate();
    if (picked) {
        drop_row();
        refused_.clear();
        shr_datetime value = value_;
        put(day_of(*picked), value);
        enter(value);
    }
    if (!gone()) notify_parent(DTN_CLOSEUP);
}

void picker_control::edit_text() {
    end_typed();
    if (gone() || edit_) return;
    edited_ = {value_, value_};
    const HWND made = edit_label(window(), seen()(text_place()), text(), its_look().font,
                                 [this](const std::optional<std::u16string>& typed) {
                                     edit_ = nullptr;
                                     if (typed)
                                         take_text(*typed);
                                     else if (!shr_datetime_compare(&value_, &edited_.made))
                                         enter(edited_.before);
                                 });
    if (!gone()) edit_ = made;
}

void picker_control::take_text(const std::u16string& typed) {
    refused_.clear();
    NMDATETIMESTRING what{{nullptr, 0, DTN_USERSTRINGW}, typed.c_str(), value_, 0};
    std::u16string plain = moment_behind(typed, kind_of(fields_), mask_, by_, this_year());
    if (plain.empty()) plain = shr::date_as_plain(shr::date_in_numbers(typed, by_, this_year()), by_);
    shr_datetime read{};
    if (typed == text()) {
        // The value stays whole, with the parts that the text doesn't show.
    } else if (!shr_datetime_parse(&read, plain.c_str(), shr_kind_date)) {
        put(day_of(read), what.value);
    } else if (!shr_datetime_parse(&read, plain.c_str(), shr_kind_time)) {
        put(day_of(value_), read);
        what.value = read;
    } else if (!shr_datetime_parse(&read, plain.c_str(), shr_kind_datetime)) {
        what.value = read;
    } else {
        what.flags = 1;
    }
    notify_parent(what.hdr);
    if (gone()) return;
    if (what.flags)
        refused_ = typed;
    else
        enter(what.value);
}

bool picker_control::press_key(std::uintptr_t key) {
    const bool is_for_text = key == VK_BACK || key == VK_INSERT || key == 'C' || key == 'V';
    if (calendar_ && !is_for_text) {
        if (calendar::press_key(calendar_, key) && !gone()) end_typed();
        return true;
    }
    switch (key) {
        case VK_LEFT: go_to(next(current_, -1)); return true;
        case VK_RIGHT: go_to(next(current_, 1)); return true;
        case VK_UP:
        case VK_ADD: step(1); return true;
        case VK_DOWN:
        case VK_SUBTRACT:
            if (key == VK_SUBTRACT && !row_.letters.empty()) return false;  // a typed separator
            step(-1);
            return true;
        case VK_HOME: go_to(next(-1, 1)); return true;
        case VK_END: go_to(next(static_cast<int>(fields_.size()), -1)); return true;
        case VK_BACK: erase(); return true;
        case 'C':
        case 'V':
        case VK_INSERT: {
            const bool control = GetKeyState(VK_CONTROL) < 0;
            if (key == VK_INSERT ? GetKeyState(VK_SHIFT) < 0 : control && key == 'V')
                paste();
            else if (control)
                copy();
            else
                return false;
            return true;
        }
        case VK_F4:
            if (!is(DTS_UPDOWN)) open();
            return true;
        case VK_F1 + 1:
            if (!is(DTS_APPCANPARSE)) return false;
            edit_text();
            return true;
        case VK_RETURN: end_typed(); return false;
        default: return false;
    }
}

void picker_control::paint(draw::painter& on) {
    const bool active = enabled();
    const draw::text_options options{.down = draw::level::middle, .single = true};
    draw::rectangle place = text_place();
    if (!refused_.empty()) {
        if (focused()) theme::paint(on, theme::part::focus, state::normal, place);
        on.write(place, refused_, font(), theme::colours().close, options);
    } else {
        const auto inside = on.clip(place);
        for (int field = 0; has(field); ++field) {
            const std::u16string shown = text_at(field);
            place.right = place.left + font().width(shown);
            const bool chosen = (is_all_marked_ || field == current_) && focused() && !calendar_;
            const int high = font().height() + 2, top = (place.height() - high) / 2;
            if (chosen)
                theme::paint(on, theme::part::selected_text, state::normal,
                             {place.left, place.top + top, place.right, place.top + top + high});
            on.write(place, shown, font(),
                     chosen   ? theme::text_colour(theme::part::selected_text)
                     : active ? its_look().text
                              : theme::colours().disabled_text,
                     options);
            place.left = place.right;
        }
    }
    const state how = theme::when(!active, state::disabled);
    if (is(DTS_UPDOWN)) return paint_steps(on, button(), how, pressed_);
    theme::paint(on, theme::part::drop_button,
                 how | theme::when(hot_, state::hot) | theme::when(calendar_, state::pressed), button());
}

std::intptr_t picker_control::answer_text(std::uint32_t number, std::uintptr_t first,
                                          std::intptr_t second) const {
    const std::u16string shown = text();
    if (number == WM_GETTEXTLENGTH) return static_cast<std::intptr_t>(shown.size());
    return give_text(shown, first, second);
}

std::optional<std::intptr_t> picker_control::answer_values(std::uint32_t number, std::uintptr_t first,
                                                           std::intptr_t second) {
    auto* const dates = reinterpret_cast<shr_datetime*>(second);
    switch (number) {
        case DTM_GETSYSTEMTIME:
            if (dates) *dates = value_;
            return dates ? !refused_.empty() || !row_.is_date : -1;
        case DTM_SETSYSTEMTIME:
            if (!dates || !set(*dates)) return 0;
            // A text that is no date gives way, also to the value from before it.
            if (!std::exchange(refused_, {}).empty()) drop_row();
            return 1;
        case DTM_SETRANGE:
            if (!dates) return 0;
            least_ = first & GDTR_MIN ? std::optional(dates[0]) : std::nullopt;
            most_ = first & GDTR_MAX ? std::optional(dates[1]) : std::nullopt;
            if (least_ && most_ && shr_date_days_after(&*most_, &*least_) < 0) std::swap(least_, most_);
            {
                shr_datetime now = value_;
                keep_in_limits(now);
                set(now);
            }
            return 1;
        case DTM_SETFORMATW:
            mask_ = second ? reinterpret_cast<const char16_t*>(second) : u"";
            read_mask();
            invalidate();
            return 1;
        case DTM_SETMCCOLOR:
            if (first >= colours_.size()) return -1;
            colours_[first] = static_cast<std::uint32_t>(second);
            return 0;
        case DTM_GETMONTHCAL: return reinterpret_cast<std::intptr_t>(calendar_);
        default: return std::nullopt;
    }
}

std::optional<std::intptr_t> picker_control::answer_input(std::uint32_t number, std::uintptr_t first,
                                                          std::intptr_t second) {
    switch (number) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: press(place_in(second), number == WM_LBUTTONDBLCLK); return 0;
        case WM_LBUTTONUP:
        case WM_CAPTURECHANGED: stop(); return 0;
        case WM_MOUSEMOVE:
            if (const bool over = button().contains(place_in(second)); std::exchange(hot_, over) != over)
                invalidate();
            return 0;
        case WM_MOUSELEAVE:
            hot_ = false;
            invalidate();
            return 0;
        case WM_TIMER:
            if (first != repeat_timer) return std::nullopt;
            SetTimer(window(), repeat_timer, repeat, nullptr);
            step(pressed_);
            return 0;
        case WM_MOUSEWHEEL:
            if (!focused()) return std::nullopt;
            step(static_cast<std::int16_t>(first >> 16) > 0 ? 1 : -1);
            return 0;
        case WM_SYSKEYDOWN:
            if ((first != VK_DOWN && first != VK_UP) || is(DTS_UPDOWN)) return std::nullopt;
            calendar_ ? calendar::close(calendar_) : open();
            return 0;
        case WM_KEYDOWN:
        case WM_CHAR: {
            if (number == WM_KEYDOWN) return edit_ || press_key(first) ? std::optional(0) : std::nullopt;
            type(static_cast<char16_t>(first));
            return 0;
        }
        case WM_COPY: copy(); return 0;
        case WM_PASTE: paste(); return 0;
        case WM_SETFOCUS:
            if (const HWND open = label_edit_in(window())) return SetFocus(open), 0;
            return std::nullopt;
        case EM_SETSEL:
            // The Tab key selects all when it leads here, so a new date is typed from the first field on.
            if (!row_.letters.empty()) end_typed();
            is_all_marked_ = false;
            current_ = next(-1, 1);
            if (!gone()) invalidate();
            return 0;
        case WM_KILLFOCUS:
            stop();
            if (!gone()) take_typed();
            if (!gone() && !row_.letters.empty())
                when_left(window(), [self = window()] {
                    if (auto* const own = control_of<picker_control>(self)) own->end_left();
                });
            return std::nullopt;
        default: return std::nullopt;
    }
}

std::intptr_t picker_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_GETTEXT:
        case WM_GETTEXTLENGTH: return answer_text(number, first, second);
        case WM_SETTEXT: return 0;
        case WM_DESTROY:
            if (const HWND open = std::exchange(calendar_, nullptr)) DestroyWindow(open);
            break;
        default: break;
    }
    if (gone()) return 0;
    if (const auto result = answer_values(number, first, second)) return *result;
    if (const auto result = answer_input(number, first, second)) return *result;
    return gone() ? 0 : control::handle(number, first, second);
}

void picker_control::describe(accessible& what, std::intptr_t part) {
    if (part != OBJID_CLIENT) return;
    if (what.role == accessible_role::unknown) what.role = accessible_role::drop_list;
    what.text = text();
    what.expandable = !is(DTS_UPDOWN);
    what.expanded = calendar_;
}

std::unique_ptr<control> make_date_picker(HWND window) { return std::make_unique<picker_control>(window); }

void date_picker::set_calendar(HWND window, const calendar_settings& its_calendar) {
    if (auto* const own = control_of<picker_control>(window)) own->set_calendar(its_calendar);
}

}  // namespace gui
