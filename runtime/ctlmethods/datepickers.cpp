// Methods of date pickers.
#include "gui/controls/dates/datepicker.h"

#include "controls/controls.h"
#include "ctlmethods/ctlmethods.h"
#include "method.h"

using namespace ctlmethods;

namespace {

constexpr int valid = 1, no_date = -1, no_value = -2;

std::int64_t ask(HWND picker, std::uint32_t message, shr_datetime* value) {
    return send(picker, message, 0, reinterpret_cast<std::intptr_t>(value));
}

std::optional<shr_datetime> value_of(const FN_CTLDATA* picker) {
    shr_datetime value{};
    if (!picker || !picker->window || ask(picker->window, DTM_GETSYSTEMTIME, &value) < 0) return {};
    return value;
}

// With two variables, the first one gets the date, the second one the time with a meaningless date. When the
// user has typed what is no date, they get the value from before.
int get_value(FN_CTLDATA& picker, sysfunc::variable date, std::optional<sysfunc::variable> time) {
    shr_datetime value{};
    const int result = ask(picker.window, DTM_GETSYSTEMTIME, &value) ? no_date : valid;
    date.set_datetime(type_datetime, value);
    if (!time) return result;
    value.year = 71;
    value.month = 11;
    value.day = 3;
    time->set_datetime(type_time, value);
    return result;
}

int set_today(FN_CTLDATA& picker, shr_datetime date) {
    picker.attached.get<picker_today>().day = date;
    ctlmethods::set_picker_calendar(picker);
    return 0;
}

void take_date(const shr_datetime& from, shr_datetime& value) {
    value.year = from.year;
    value.month = from.month;
    value.day = from.day;
}

// Reads a date and a time from the arguments. If one of them is null, that of the control is used.
std::optional<shr_datetime> read_pair(COB_THIS* session, const FN_CTLDATA* picker) {
    std::optional<shr_datetime> value = value_of(picker);
    sysfunc::arguments first(session, 1);
    const shr_datetime date = first.datetime();
    sysfunc::arguments second(session, 1);
    shr_datetime time = second.datetime();
    if (!value || (first.has_null() && second.has_null())) return {};
    if (second.has_null()) time = *value;
    take_date(first.has_null() ? *value : date, time);
    return time;
}

FN_CTLDATA* own_control(COB_THIS* session) { return app::record_of(session, session->current_object); }

std::uint32_t give_part(COB_THIS* session, std::uint16_t type) {
    std::optional<shr_datetime> value = value_of(own_control(session));
    if (!value) return sysfunc::give_null(session, type);
    shr_datetime part{};
    if (type == type_date) {
        take_date(*value, part);
    } else {
        part.hour = value->hour;
        part.minute = value->minute;
        part.second = value->second;
    }
    return sysfunc::give_datetime(session, type, part);
}

std::uint32_t style_of_today(const visible_fields& fields) {
    return (fields.is_true(attribute::showtoday) ? 0 : MCS_NOTODAY) |
           (fields.is_true(attribute::showtodaycircle) ? 0 : MCS_NOTODAYCIRCLE) |
           (fields.is_true(attribute::weeknumbers) ? MCS_WEEKNUMBERS : 0);
}

}  // namespace

void ctlmethods::set_picker_calendar(FN_CTLDATA& picker) {
    constexpr font_attributes font{attribute::calendarfontfacename, attribute::calendartextsize,
                                   attribute::calendarfontweight,   attribute::calendarfontcharacterset,
                                   attribute::calendarfontpitch,    attribute::calendarfontfamily,
                                   attribute::calendaritalic,       attribute::calendarunderline};
    const visible_fields fields(picker);
    const picker_today* today = picker.attached.find<picker_today>();
    gui::date_picker::set_calendar(
        picker.window, {controls::font_of(fields, font), style_of_today(fields),
                        fields.number(attribute::firstdayofweek), today ? today->day : std::nullopt});
}

OV_CODED_METHOD(fnDTPGetValue, -2, -2, get_value)
OV_CODED_METHOD(fnDTPSetToday, -1, -1, set_today)

OV_EXPORT std::uint32_t fnDTPSetValue(COB_THIS* session, std::uint32_t count) {
    const kept_control picker(own_control(session));
    std::optional<shr_datetime> value;
    if (count == 1) {
        sysfunc::arguments given(session, count);
        value = given.datetime();
        if (given.has_null()) value.reset();
    } else {
        value = read_pair(session, picker.get());
    }
    if (!picker || !picker->window) return sysfunc::give_int(session, -1);
    if (!value || ask(picker->window, DTM_SETSYSTEMTIME, &*value) <= 0)
        return sysfunc::give_int(session, no_value);
    if (picker && picker->object) visible_fields(*picker).set(attribute::value, *value);
    return sysfunc::give_int(session, valid);
}

OV_EXPORT std::uint32_t fnDTPGetDate(COB_THIS* session, std::uint32_t) {
    return give_part(session, type_date);
}
OV_EXPORT std::uint32_t fnDTPGetTime(COB_THIS* session, std::uint32_t) {
    return give_part(session, type_time);
}

OV_EXPORT std::uint32_t fnDTPGetText(COB_THIS* session, std::uint32_t) {
    const FN_CTLDATA* picker = own_control(session);
    if (!picker || !picker->window) return sysfunc::give_text(session, {});
    return sysfunc::give_text(session, win::text_of(picker->window));
}

// Returns the handle of the calendar while it is dropped down, otherwise 0.
OV_EXPORT std::uint32_t fnDTPGetCalendar(COB_THIS* session, std::uint32_t) {
    const FN_CTLDATA* picker = own_control(session);
    const std::int64_t calendar = picker && picker->window ? send(picker->window, DTM_GETMONTHCAL) : 0;
    return sysfunc::give(session, {static_cast<std::uint64_t>(calendar), value_word::inline64, type_longptr});
}

OV_EXPORT std::uint32_t fnDTPGetToday(COB_THIS* session, std::uint32_t) {
    const FN_CTLDATA* picker = own_control(session);
    if (!picker) return sysfunc::give_null(session, type_date);
    const picker_today* today = picker->attached.find<picker_today>();
    return sysfunc::give_datetime(session, type_date, today && today->day ? *today->day : shr_datetime{});
}
