// Month calendars and date pickers.
#include "gui/controls/dates/calendar.h"

#include "controls/controls.h"
#include "controls/toldvalues.h"
#include "ctlmethods/ctlmethods.h"
#include "gui/controls/dates/datepicker.h"
#include "gui/controls/dates/days.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

struct own_colour {
    attribute name;
    int place;
};

// Sets the object's colours. A transparent one stands for the control's usual colour.
void set_colours(const kept_control& control, std::uint32_t message, std::span<const own_colour> colours) {
    const visible_fields fields(*control);
    std::vector<std::uint32_t> numbers;
    for (const own_colour& each : colours) {
        const auto colour = static_cast<std::uint32_t>(fields.number(each.name));
        numbers.push_back(colour & transparent_colour ? gui::MCSC_USUAL : FN_ResGetColor(colour));
    }
    for (std::size_t i = 0; i < numbers.size() && control; ++i)
        SendMessageW(control->window, message, static_cast<WPARAM>(colours[i].place), numbers[i]);
}

constexpr own_colour colours_of_calendar[]{{attribute::titletextcolor, gui::MCSC_TITLETEXT},
                                           {attribute::trailingtextcolor, gui::MCSC_TRAILINGTEXT},
                                           {attribute::monthbackgroundcolor, gui::MCSC_MONTHBK},
                                           {attribute::titlebackgroundcolor, gui::MCSC_TITLEBK}};

// Makes the calendar as large as one month needs.
void take_own_size(const kept_control& calendar) {
    RECT area{};
    if (!calendar || !calendar->object || !visible_fields(*calendar).is_true(attribute::autosize) ||
        !SendMessageW(calendar->window, MCM_GETMINREQRECT, 0, reinterpret_cast<LPARAM>(&area)) || !calendar)
        return;
    const gui::styles its = gui::style_of(calendar->window);
    AdjustWindowRectEx(&area, its.style, false, its.extended_style);
    SetWindowPos(calendar->window, nullptr, 0, 0, area.right - area.left, area.bottom - area.top,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

const struct : control_family {
    void made(FN_CTLDATA& record) const override {
        constexpr std::int32_t most_days = 360;
        const kept_control calendar(&record);
        const visible_fields fields(record);
        const HWND window = record.window;
        const std::int32_t first = fields.number(attribute::firstdayofweek),
                           most = fields.number(attribute::maximumselectioncount),
                           step = fields.number(attribute::scrollrate);
        SendMessageW(window, MCM_SETFIRSTDAYOFWEEK, 0, first);
        SendMessageW(window, MCM_SETMAXSELCOUNT, static_cast<WPARAM>(std::min(most, most_days)), 0);
        SendMessageW(window, MCM_SETMONTHDELTA, static_cast<WPARAM>(step), 0);
        if (calendar && calendar->object) set_colours(calendar, MCM_SETCOLOR, colours_of_calendar);
        take_own_size(calendar);
    }
    void assigned(FN_CTLDATA& calendar, attribute) const override { made(calendar); }

    std::uint16_t tells(FN_CTLDATA& calendar, std::int32_t code, std::uint16_t event,
                        LPARAM lparam) const override {
        if (code == MCN_GETDAYSTATE) ctlmethods::show_bold_dates(calendar, lparam);
        if (code != MCN_SELCHANGE) return event;
        const bool runs = std::exchange(calendar.attached.get<calendar_events>().of_user, true);
        return runs ? no_event : event;
    }
    void has_told(FN_CTLDATA& calendar, std::int32_t code, std::uint16_t, LPARAM,
                  event_result&) const override {
        if (code == MCN_SELCHANGE) calendar.attached.get<calendar_events>().of_user = false;
    }
} calendar_family;

// The limits of a date picker: whole days, the least before the greatest. When a new limit contradicts the
// other one, the new one is replaced by a date a century away from the other.
struct date_limits {
    std::optional<shr_datetime> least, most;

    date_limits(const visible_fields& fields, attribute changed)
        : least(limit(fields, attribute::minimumdate)), most(limit(fields, attribute::maximumdate)) {
        constexpr int century = 1200;
        constexpr gui::day first{std::chrono::year{1800} / 1 / 1}, last{std::chrono::year{2999} / 12 / 31};
        if (least) *least = gui::record_of(std::max(gui::day_of(*least), first));
        if (most) *most = gui::record_of(std::min(gui::day_of(*most), last));
        if (!least || !most || shr_date_days_after(&*most, &*least) > 0) return;
        if (changed == attribute::minimumdate)
            least = gui::record_of(std::max(gui::add_months(gui::day_of(*most), -century), first));
        else
            most = gui::record_of(gui::add_months(gui::day_of(*least), century));
    }

    shr_datetime nearest(shr_datetime value) const {
        if (least && shr_date_days_after(&value, &*least) < 0) gui::put(gui::day_of(*least), value);
        if (most && shr_date_days_after(&value, &*most) > 0) gui::put(gui::day_of(*most), value);
        return value;
    }

  private:
    // Attributes begin as 1900-01-01, which means no limit.
    static std::optional<shr_datetime> limit(const visible_fields& fields, attribute name) {
        constexpr shr_datetime beginning{0, 0, 0, 1, 0, 0, 0, 0};
        const std::optional<shr_datetime> date = fields.date(name);
        const bool is_set =
            date && shr_datetime_valid(&*date, shr_kind_date) && shr_date_days_after(&*date, &beginning) != 0;
        return is_set ? date : std::nullopt;
    }
};

// Attached to the picker when it shows its first value, which later calls keep.
struct has_value {};

void set_dates(const kept_control& picker, attribute changed) {
    const visible_fields fields(*picker);
    const date_limits limits(fields, changed);
    std::optional<shr_datetime> value = fields.date(attribute::value);
    const bool is_new = !picker->attached.find<has_value>();
    picker->attached.get<has_value>();
    if (!value || !shr_datetime_valid(&*value, shr_kind_datetime) ||
        (is_new && !fields.is_true(attribute::valueset))) {
        shr_datetime_now(&value.emplace());
        value->microsecond = 0;
    }
    *value = limits.nearest(*value);
    if (limits.least) fields.set(attribute::minimumdate, *limits.least);
    if (limits.most) fields.set(attribute::maximumdate, *limits.most);
    fields.set(attribute::value, *value);
    const shr_datetime both[]{limits.least.value_or(shr_datetime{}), limits.most.value_or(shr_datetime{})};
    const HWND window = picker->window;
    SendMessageW(window, DTM_SETRANGE, (limits.least ? gui::GDTR_MIN : 0) | (limits.most ? gui::GDTR_MAX : 0),
                 reinterpret_cast<LPARAM>(both));
    // The picker itself fits its date to new limits. DTM_SETSYSTEMTIME would also replace a text that the
    // picker has refused and still shows.
    if (changed == attribute::value)
        SendMessageW(window, DTM_SETSYSTEMTIME, 0, reinterpret_cast<LPARAM>(&*value));
}

void set_format(const kept_control& picker) {
    constexpr std::int32_t by_mask = 3;
    const visible_fields fields(*picker);
    const std::u16string mask = fields.text(attribute::customformat);
    const bool has_mask = fields.number(attribute::format) == by_mask;
    SendMessageW(picker->window, DTM_SETFORMATW, 0,
                 has_mask ? reinterpret_cast<LPARAM>(mask.c_str()) : LPARAM{0});
}

constexpr own_colour colours_of_picker[]{{attribute::calendartextcolor, gui::MCSC_TEXT},
                                         {attribute::calendartitletextcolor, gui::MCSC_TITLETEXT},
                                         {attribute::calendartrailingtextcolor, gui::MCSC_TRAILINGTEXT},
                                         {attribute::calendarmonthbackgroundcolor, gui::MCSC_MONTHBK},
                                         {attribute::calendartitlebackgroundcolor, gui::MCSC_TITLEBK}};

void set_calendar(const kept_control& picker) {
    constexpr std::int32_t usual_weight = 400;
    if (const visible_fields fields(*picker); !fields.number(attribute::calendarfontweight))
        fields.set(attribute::calendarfontweight, usual_weight);
    set_colours(picker, DTM_SETMCCOLOR, colours_of_picker);
    if (picker && picker->object) ctlmethods::set_picker_calendar(*picker);
}

const struct : control_family {
    void made(FN_CTLDATA& record) const override {
        const kept_control picker(&record);
        set_format(picker);
        if (picker && picker->object) set_dates(picker, attribute::value);
        if (picker && picker->object) set_calendar(picker);
    }
    void assigned(FN_CTLDATA& record, attribute changed) const override {
        const kept_control picker(&record);
        switch (changed) {
            case attribute::minimumdate:
            case attribute::maximumdate:
            case attribute::value: return set_dates(picker, changed);
            case attribute::format:
            case attribute::customformat: return set_format(picker);
            default: return set_calendar(picker);
        }
    }

    bool takes_text(const FN_CTLDATA&) const override { return true; }
    std::uint16_t tells(FN_CTLDATA& picker, std::int32_t code, std::uint16_t event,
                        LPARAM lparam) const override {
        if (code == DTN_DATETIMECHANGE)
            visible_fields(picker).set(attribute::value, told_by<gui::NMDATETIMECHANGE>(lparam).value);
        return event;
    }
    void tell_arguments(FN_CTLDATA& picker, std::uint16_t event, LPARAM lparam,
                        std::span<value_record> values) const override {
        const auto tell = [&picker](value_record& value, const shr_datetime& date) {
            value = {0, value_word::heap, type_datetime};
            value.set_pointer(ob_dup_time(picker.session, &date));
        };
        if (event == ovm_dtpvaluechanged) tell(values[1], told_by<gui::NMDATETIMECHANGE>(lparam).value);
        if (event != ovm_dtpuserstring) return;
        const auto typed = told_by<gui::NMDATETIMESTRING>(lparam);
        set_text(picker.session, values[1], typed.text);
        tell(values[2], typed.value);
    }
    // Passes on the date that the script has read from the user's text.
    void take_arguments(FN_CTLDATA&, std::uint16_t event, LPARAM lparam,
                        std::span<const value_record> values) const override {
        if (event != ovm_dtpuserstring) return;
        auto typed = told_by<gui::NMDATETIMESTRING>(lparam);
        typed.flags = values[0].as_ulong() ? 1 : 0;
        if (const auto* read = values[2].is_null() ? nullptr : values[2].pointer<const shr_datetime>())
            typed.value = *read;
        app::write_memory(lparam, &typed, sizeof typed);
    }
} picker_family;

}  // namespace

const control_family& calendars() { return calendar_family; }
const control_family& date_pickers() { return picker_family; }
