// Methods of month calendars.
//
// The control doesn't store which days are bold: it asks for those of the months that come into view, and
// gets them again when a script changes them.
#include "gui/controls/dates/calendar.h"

#include "controls/controls.h"
#include "ctlmethods/ctlmethods.h"
#include "gui/controls/dates/days.h"
#include "method.h"

using namespace ctlmethods;

namespace {

constexpr int refused = -1, done = 0;

enum class bold_kind : std::int16_t { once, monthly, yearly };

struct bold_days {
    std::array<std::uint32_t, 12> monthly{};  // by month, for any year; the lowest bit is the first day
    std::vector<gui::day> once;

    void set(const shr_datetime& date, bool on, bold_kind kind);
    // Returns the bold days of `count` months, from that of `start` on.
    std::vector<std::uint32_t> masks(gui::day start, std::size_t count) const;
};

std::uint32_t bit_of(unsigned day) { return 1U << (day - 1); }
std::size_t month_of(gui::day which) {
    return static_cast<std::size_t>(static_cast<unsigned>(gui::fields_of(which).month()) - 1);
}

void bold_days::set(const shr_datetime& date, bool on, bold_kind kind) {
    const gui::day which = gui::day_of(date);
    if (kind == bold_kind::once) {
        std::erase(once, which);
        if (on) once.push_back(which);
        return;
    }
    const std::uint32_t bit = bit_of(date.day);
    for (std::size_t month = 0; month < monthly.size(); ++month)
        if (kind == bold_kind::monthly || month == month_of(which))
            monthly[month] = on ? monthly[month] | bit : monthly[month] & ~bit;
}

std::vector<std::uint32_t> bold_days::masks(gui::day start, std::size_t count) const {
    std::vector<std::uint32_t> all(count);
    for (std::size_t i = 0; i < count; ++i) all[i] = monthly[(month_of(start) + i) % monthly.size()];
    for (const gui::day each : once) {
        const int month = gui::months_between(start, each);
        if (month >= 0 && static_cast<std::size_t>(month) < count)
            all[static_cast<std::size_t>(month)] |= bit_of(static_cast<unsigned>(gui::fields_of(each).day()));
    }
    return all;
}

std::int64_t ask(HWND calendar, std::uint32_t message, std::int64_t first, const shr_datetime* dates) {
    return send(calendar, message, first, reinterpret_cast<std::intptr_t>(dates));
}

int show_bold_days(FN_CTLDATA& calendar) {
    shr_datetime ends[2]{};
    const HWND window = calendar.window;
    const kept_control kept(&calendar);
    const std::int64_t count = ask(window, MCM_GETMONTHRANGE, gui::GMR_DAYSTATE, ends);
    if (count <= 0 || !kept) return refused;
    const std::vector<std::uint32_t> masks =
        calendar.attached.get<bold_days>().masks(gui::day_of(ends[0]), static_cast<std::size_t>(count));
    return send(window, MCM_SETDAYSTATE, count, reinterpret_cast<std::intptr_t>(masks.data())) > 0 ? done
                                                                                                   : refused;
}

int set_bold(FN_CTLDATA& calendar, shr_datetime date, bool on, std::optional<bold_kind> kind) {
    if (!shr_datetime_valid(&date, shr_kind_date)) return refused;
    calendar.attached.get<bold_days>().set(date, on, kind.value_or(bold_kind::once));
    return show_bold_days(calendar);
}

int clear_bold(FN_CTLDATA& calendar) {
    calendar.attached.get<bold_days>() = {};
    return show_bold_days(calendar);
}

int get_display(FN_CTLDATA& calendar, sysfunc::variable start, sysfunc::variable end,
                std::optional<std::int32_t> kind) {
    constexpr std::int32_t whole_months = 1;
    shr_datetime ends[2]{};
    const std::int64_t count = ask(calendar.window, MCM_GETMONTHRANGE,
                                   kind == whole_months ? gui::GMR_VISIBLE : gui::GMR_DAYSTATE, ends);
    start.set_datetime(type_date, ends[0]);
    end.set_datetime(type_date, ends[1]);
    return static_cast<int>(count);
}

// A limit that isn't set is returned as an empty date.
int get_limits(FN_CTLDATA& calendar, sysfunc::variable least, sysfunc::variable most) {
    shr_datetime limits[2]{};
    const std::int64_t set = ask(calendar.window, MCM_GETRANGE, 0, limits);
    least.set_datetime(type_date, limits[0]);
    most.set_datetime(type_date, limits[1]);
    return set ? done : refused;
}

int set_limits(FN_CTLDATA& calendar, shr_datetime least, shr_datetime most) {
    if (shr_date_days_after(&most, &least) < 0) std::swap(least, most);
    const shr_datetime limits[]{least, most};
    return ask(calendar.window, MCM_SETRANGE, gui::GDTR_MIN | gui::GDTR_MAX, limits) > 0 ? done : refused;
}

struct selection {
    shr_datetime start{}, end{};
    bool is_known = false;

    explicit selection(HWND calendar) {
        shr_datetime both[2]{};
        is_known = ask(calendar, MCM_GETSELRANGE, 0, both) > 0;
        start = both[0];
        end = both[1];
    }
    bool is_one_day() const { return !shr_date_days_after(&start, &end); }
    bool operator==(const selection& other) const {
        return !shr_date_days_after(&start, &other.start) && !shr_date_days_after(&end, &other.end);
    }
};

constexpr int unknown = -2;

int get_date(FN_CTLDATA& calendar, sysfunc::variable date) {
    const selection now(calendar.window);
    if (!now.is_known) return unknown;
    date.set_datetime(type_date, now.start);
    return now.is_one_day() ? done : refused;
}

int get_range(FN_CTLDATA& calendar, sysfunc::variable start, sysfunc::variable end) {
    const selection now(calendar.window);
    if (!now.is_known) return unknown;
    start.set_datetime(type_date, now.start);
    end.set_datetime(type_date, now.end);
    return now.is_one_day() ? refused : done;
}

int select_range(FN_CTLDATA& record, shr_datetime start, shr_datetime end) {
    const kept_control calendar(&record);
    auto& events = record.attached.get<calendar_events>();
    if (events.of_script) return done;
    const shr_datetime both[]{start, end};
    const selection before(record.window);
    if (!calendar || ask(record.window, MCM_SETSELRANGE, 0, both) <= 0) return refused;
    if (!calendar || events.of_user || selection(record.window) == before || !calendar) return done;
    events.of_script = true;
    app::fire(record.session, record.object, 0, 0, ovm_mcdatechanged);
    events.of_script = false;
    return done;
}

int select_date(FN_CTLDATA& calendar, shr_datetime date) { return select_range(calendar, date, date); }

int set_today(FN_CTLDATA& calendar, shr_datetime date) {
    ask(calendar.window, MCM_SETTODAY, 0, &date);
    return done;
}

}  // namespace

OV_CODED_METHOD(fnMCSetBoldDate, -1, -1, set_bold)
OV_CODED_METHOD(fnMCClearBoldDates, -1, -1, clear_bold)
OV_CODED_METHOD(fnMCGetDisplayRange, -1, -1, get_display)
OV_CODED_METHOD(fnMCGetDateLimits, -2, -2, get_limits)
OV_CODED_METHOD(fnMCSetDateLimits, -3, -2, set_limits)
OV_CODED_METHOD(fnMCGetSelectedDate, -2, -2, get_date)
OV_CODED_METHOD(fnMCGetSelectedRange, -2, -2, get_range)
OV_CODED_METHOD(fnMCSetSelectedDate, -3, -2, select_date)
OV_CODED_METHOD(fnMCSetSelectedRange, -3, -2, select_range)
OV_CODED_METHOD(fnMCSetToday, -1, -1, set_today)

OV_EXPORT std::uint32_t fnMCGetToday(COB_THIS* session, std::uint32_t) {
    const FN_CTLDATA* calendar = app::record_of(session, session->current_object);
    shr_datetime today{};
    if (!calendar || !calendar->window || !ask(calendar->window, MCM_GETTODAY, 0, &today))
        return sysfunc::give_null(session, type_date);
    return sysfunc::give_datetime(session, type_date, today);
}

void ctlmethods::show_bold_dates(FN_CTLDATA& calendar, LPARAM notification) {
    constexpr int most_months = 64;  // more than any calendar shows
    gui::NMDAYSTATE asked{};
    if (!app::read_memory(notification, &asked, sizeof asked) || asked.count < 1 || asked.count > most_months)
        return;
    const std::vector<std::uint32_t> masks = calendar.attached.get<bold_days>().masks(
        gui::day_of(asked.start), static_cast<std::size_t>(asked.count));
    app::write_memory(reinterpret_cast<LPARAM>(asked.months), masks.data(), masks.size() * sizeof masks[0]);
}
