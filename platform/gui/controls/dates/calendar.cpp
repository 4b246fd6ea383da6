#include "gui/controls/dates/calendar.h"

#include "gui/accessible.h"
#include "gui/controls/common.h"
#include "gui/controls/dates/calendarcontrol.h"
#include "gui/controls/dropped.h"
#include "gui/keys.h"
#include "gui/window/parts.h"

namespace gui {

calendar_control::calendar_control(HWND window)
    : control(window), month_(month_of(today())), today_(today()), chosen_{today_, today_}, anchor_(today_) {}

bool calendar_control::choose(span what) {
    if (what.end < what.start) std::swap(what.start, what.end);
    if (!may_choose(what.start) || !may_choose(what.end) || (what.end - what.start).count() >= most_days())
        return false;
    if (chosen_ != what) invalidate();
    chosen_ = what;
    return true;
}

void calendar_control::show_month(day which) {
    const day month = std::clamp(month_of(which), month_of(least_), month_of(most_));
    if (month == month_) return;
    month_ = month;
    hot_ = {};
    invalidate();
    ask_for_bold();
}

void calendar_control::ask_for_bold() {
    bold_.assign(static_cast<std::size_t>(shown()) + 2, 0);
    if (!is(MCS_DAYSTATE)) return;
    std::vector<std::uint32_t> answer(bold_.size());
    NMDAYSTATE what{{nullptr, 0, MCN_GETDAYSTATE},
                    record_of(month_of(add_months(month_, -1))),
                    static_cast<std::int32_t>(answer.size()),
                    answer.data()};
    const day asked = month_;
    notify_parent(what.hdr);
    // Drops an answer for other months: the parent was asked again meanwhile.
    if (gone() || asked != month_ || answer.size() != bold_.size()) return;
    if (bold_ != answer) invalidate();
    bold_ = std::move(answer);
}

void calendar_control::changed() {
    if (std::exchange(asks_, true)) return;
    post_call(window(), [this] {
        asks_ = false;
        if (bold_.size() != static_cast<std::size_t>(shown()) + 2) ask_for_bold();
    });
}

bool calendar_control::set_bold(std::intptr_t count, const std::uint32_t* months) {
    if (!months || count != shown() + 2) return false;
    bold_.assign(months, months + count);
    invalidate();
    return true;
}

std::intptr_t calendar_control::get_months(std::uint32_t kind, shr_datetime* ends) const {
    const int count = shown(), around = kind == GMR_VISIBLE ? 0 : 1;
    if (ends) {
        ends[0] = record_of(month_of(add_months(month_, -around)));
        ends[1] = record_of(add_months(month_, count + around) - days{1});
    }
    return count + 2 * around;
}

bool calendar_control::set_range(std::uint32_t which, const shr_datetime* limits) {
    const day least = which & GDTR_MIN ? day_of(limits[0]) : first_day,
              most = which & GDTR_MAX ? day_of(limits[1]) : last_day;
    if (most < least) return false;
    least_ = least;
    most_ = most;
    chosen_ = {std::clamp(chosen_.start, least, most), std::clamp(chosen_.end, least, most)};
    anchor_ = chosen_.start;
    invalidate();
    show_month(month_);
    return true;
}

void calendar_control::tell(std::int32_t code) {
    NMSELCHANGE what{{nullptr, 0, code}, record_of(chosen_.start), record_of(chosen_.end)};
    notify_parent(what.hdr);
}

void calendar_control::turn_pages(int count) {
    show_month(add_months(month_, count * (step_ ? step_ : shown())));
}

void calendar_control::pick(day to, bool extend) {
    done_last_ = marked;
    to = std::clamp(to, least_, most_);
    if (!extend) anchor_ = to;
    const days most{most_days() - 1};
    to = std::clamp(to, anchor_ - most, anchor_ + most);
    const span before = chosen_;
    if (!choose({anchor_, to})) return;
    const int away = months_between(month_, to);
    if (away < 0) show_month(to);
    if (away >= shown()) show_month(add_months(month_of(to), 1 - shown()));
    if (!gone() && chosen_ != before) tell(MCN_SELCHANGE);
}

void calendar_control::press(draw::point place) {
    if (!done_) {
        if (!take_press()) return;
    } else if (!area().contains(place)) {
        return leave();
    }
    const hit found = at(place);
    switch (found.what) {
        case hit::back: return turn_pages(-1);
        case hit::forth: return turn_pages(1);
        case hit::today: pick(today_, false); break;
        case hit::date:
            if (!may_choose(found.which)) return;
            pick(found.which, GetKeyState(VK_SHIFT) < 0);
            break;
        default: return;
    }
    drags_ = true;
    if (!gone() && !done_) SetCapture(window());
}

void calendar_control::move_pointer(draw::point place) {
    const hit found = at(place);
    if (drags_ && found.what == hit::date && most_days() > 1 && found.which != chosen_.start &&
        found.which != chosen_.end)
        pick(found.which, true);
    if (!gone() && std::exchange(hot_, found) != found) invalidate();
}

void calendar_control::release(draw::point) {
    if (!std::exchange(drags_, false)) return;
    if (done_) return finish(true);
    if (GetCapture() == window()) ReleaseCapture();
    if (!gone()) tell(MCN_SELECT);
}

bool calendar_control::press_key(std::uintptr_t key) {
    const bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0;
    const day now = anchor_ == chosen_.start ? chosen_.end : chosen_.start;
    switch (seen()(key)) {
        case VK_LEFT: pick(now - days{1}, shift); return true;
        case VK_RIGHT: pick(now + days{1}, shift); return true;
        case VK_UP: pick(now - days{7}, shift); return true;
        case VK_DOWN: pick(now + days{7}, shift); return true;
        case VK_PRIOR: pick(add_months(now, control ? -12 : -1), shift); return true;
        case VK_NEXT: pick(add_months(now, control ? 12 : 1), shift); return true;
        case VK_HOME: pick(month_of(now), shift); return true;
        case VK_END: pick(add_months(month_of(now), 1) - days{1}, shift); return true;
        case VK_RETURN:
            if (done_)
                finish(done_last_ != typed);
            else
                tell(MCN_SELECT);
            return true;
        case VK_ESCAPE:
            if (!done_) return false;
            finish(false);
            return true;
        default: return false;
    }
}

std::optional<std::intptr_t> calendar_control::answer_dates(std::uint32_t number, std::uintptr_t first,
                                                            std::intptr_t second) {
    auto* const dates = reinterpret_cast<shr_datetime*>(second);
    const auto which = static_cast<std::uint32_t>(first);
    switch (number) {
        case MCM_SETDAYSTATE:
            return set_bold(static_cast<std::intptr_t>(first),
                            reinterpret_cast<const std::uint32_t*>(second));
        case MCM_GETMONTHRANGE: return get_months(which, dates);
        case MCM_GETSELRANGE:
            if (!dates) return 0;
            dates[0] = record_of(chosen_.start);
            dates[1] = record_of(chosen_.end);
            return 1;
        case MCM_SETSELRANGE:
            if (!dates || !choose({day_of(dates[0]), day_of(dates[1])})) return 0;
            anchor_ = chosen_.start;
            if (const int away = months_between(month_, chosen_.start); away < 0 || away >= shown())
                show_month(chosen_.start);
            return 1;
        case MCM_GETTODAY:
            if (!dates) return 0;
            *dates = record_of(today_);
            return 1;
        case MCM_SETTODAY:
            today_ = dates ? day_of(*dates) : today();
            invalidate();
            return 0;
        case MCM_GETRANGE: {
            const std::uint32_t set = (least_ > first_day ? GDTR_MIN : 0) | (most_ < last_day ? GDTR_MAX : 0);
            if (!dates) return set;
            dates[0] = set & GDTR_MIN ? record_of(least_) : shr_datetime{};
            dates[1] = set & GDTR_MAX ? record_of(most_) : shr_datetime{};
            return set;
        }
        case MCM_SETRANGE: return dates && set_range(which, dates);
        default: return std::nullopt;
    }
}

std::optional<std::intptr_t> calendar_control::answer_settings(std::uint32_t number, std::uintptr_t first,
                                                               std::intptr_t second) {
    const auto value = static_cast<std::int32_t>(first);
    switch (number) {
        case MCM_SETMAXSELCOUNT:
            if (value < 1) return 0;
            most_days_ = value;
            if ((chosen_.end - chosen_.start).count() >= value) chosen_.end = chosen_.start;
            invalidate();
            return 1;
        case MCM_GETMINREQRECT:
            if (!second) return 0;
            *reinterpret_cast<RECT*>(second) = {0, 0, needed().width, needed().height};
            return 1;
        case MCM_GETMAXTODAYWIDTH: return needed().width;
        case MCM_SETCOLOR:
            if (first >= colours_.size()) return -1;
            colours_[first].reset();
            if (const auto colour = static_cast<std::uint32_t>(second); colour != MCSC_USUAL)
                colours_[first] = draw::colour::of_number(colour);
            invalidate();
            return 0;
        case MCM_SETFIRSTDAYOFWEEK:
            first_weekday_ = static_cast<int>(static_cast<std::uint32_t>(second) % 7);
            invalidate();
            return 0;
        case MCM_SETMONTHDELTA: return std::exchange(step_, std::clamp(value, 0, 1200));
        default: return std::nullopt;
    }
}

std::optional<std::intptr_t> calendar_control::answer_input(std::uint32_t number, std::uintptr_t first,
                                                            std::intptr_t second) {
    switch (number) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: press(seen()(place_in(second))); return 0;
        case WM_RBUTTONDOWN:
            if (!done_ || area().contains(place_in(second))) return std::nullopt;
            leave();
            return 0;
        case WM_MOUSEMOVE: move_pointer(seen()(place_in(second))); return 0;
        case WM_LBUTTONUP: release(seen()(place_in(second))); return 0;
        case WM_CAPTURECHANGED:
            drags_ = false;
            if (done_ && !hold_.take_back(window(), second)) leave();
            return 0;
        case WM_MOUSELEAVE:
            hot_ = {};
            invalidate();
            return 0;
        case WM_MOUSEWHEEL: turn_pages(static_cast<std::int16_t>(first >> 16) > 0 ? -1 : 1); return 0;
        case WM_KEYDOWN:
            if (press_key(first)) return 0;
            return std::nullopt;
        default: return std::nullopt;
    }
}

std::intptr_t calendar_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (number == WM_DESTROY) done_ = nullptr;
    if (const auto result = answer_dates(number, first, second)) return *result;
    if (const auto result = answer_settings(number, first, second)) return *result;
    if (const auto result = answer_input(number, first, second)) return *result;
    return gone() ? 0 : control::handle(number, first, second);
}

void calendar_control::drop(HWND opener, bool at_right,
                            std::function<void(std::optional<shr_datetime>)> done) {
    opener_ = opener;
    at_right_ = at_right;
    done_ = std::move(done);
    show_there();
}

void calendar_control::show_there() {
    const draw::size inner = needed();
    const draw::rectangle place =
        dropped_place(outer_on_screen(opener_), {inner.width + 2, inner.height + 2}, at_right_);
    SetWindowPos(window(), HWND_TOP, place.left, place.top, place.width(), place.height(),
                 SWP_NOACTIVATE | SWP_SHOWWINDOW);
    if (!gone()) hold_.take(window());
}

void calendar_control::follow_typed(const std::optional<shr_datetime>& day) {
    done_last_ = typed;
    if (!day) return;
    const shr_datetime both[]{*day, *day};
    answer_dates(MCM_SETSELRANGE, 0, reinterpret_cast<std::intptr_t>(both));
}

void calendar_control::finish(bool take) {
    const auto done = std::exchange(done_, nullptr);
    if (!done) return;
    const shr_datetime picked = record_of(chosen_.start);
    DestroyWindow(window());
    done(take ? std::optional(picked) : std::nullopt);
}

std::unique_ptr<control> make_calendar(HWND window) { return std::make_unique<calendar_control>(window); }

HWND calendar::drop_down(HWND field, bool at_right, const shr_datetime& day,
                         const std::function<void(HWND)>& prepare,
                         std::function<void(std::optional<shr_datetime>)> done) {
    const HWND window =
        CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOPMOST, u"calendar", u"", WS_POPUP | WS_BORDER, 0, 0, 1, 1,
                        top_of(field), nullptr, nullptr, nullptr);
    if (!window) return nullptr;
    set_look(window, {.text = theme::colours().text, .background = theme::colours().window});
    if (prepare) prepare(window);
    const shr_datetime both[]{day, day};
    SendMessageW(window, MCM_SETSELRANGE, 0, reinterpret_cast<LPARAM>(both));
    auto* const own = control_of<calendar_control>(window);
    if (!own) return nullptr;
    keep_control(window, [&] { own->drop(field, at_right, std::move(done)); });
    return IsWindow(window) ? window : nullptr;
}

void calendar::close(HWND window) {
    if (auto* const own = control_of<calendar_control>(window)) own->leave();
}

bool calendar::press_key(HWND window, std::uintptr_t key) {
    bool is_taken = false;
    if (auto* const own = control_of<calendar_control>(window))
        keep_control(window, [&] { is_taken = own->press_key(key); });
    return is_taken;
}

void calendar::follow_typed(HWND window, const std::optional<shr_datetime>& day) {
    if (auto* const own = control_of<calendar_control>(window))
        keep_control(window, [&] { own->follow_typed(day); });
}

}  // namespace gui
