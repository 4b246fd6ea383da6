// Date pickers: a date and a time in fields that the user types, steps or picks from a calendar.
//
// The messages are those that programs know; dates are records of `shr/datetime.h`, and DTM_SETFORMATW gets a
// display mask of `shr/mask.h`, or null for that of the style. A value beyond the limits, or of a day that
// does not exist, is refused; what the user enters becomes the nearest one that is allowed. The parent is
// told of the user's changes by DTN_DATETIMECHANGE. While a typed text that is no date stands there,
// DTM_GETSYSTEMTIME answers 1, with the date from before.
//
// With DTS_APPCANPARSE the user can also type the whole text, after F2 or a double click. The parent gets it
// by DTN_USERSTRINGW and may put another value into the record, which has what the text says by itself.
#pragma once

#include <memory>

#include "gui/controls/dates/calendar.h"

#include "gui/controls/dates/datepicker.def"

namespace gui {

struct NMDATETIMECHANGE {
    NMHDR hdr;
    shr_datetime value;
};
struct NMDATETIMESTRING {
    NMHDR hdr;
    const char16_t* text;
    shr_datetime value;
    std::uint32_t flags;  // 0: the value counts, 1: nothing changes
};

namespace date_picker {

// Look and settings of the calendar that a date picker opens. DTM_SETMCCOLOR sets its colours.
struct calendar_settings {
    std::shared_ptr<const draw::font> font;
    std::uint32_t style = 0;  // MCS_ bits
    int first_weekday = 0;    // 0 Monday
    std::optional<shr_datetime> today;
};
void set_calendar(HWND window, const calendar_settings&);

}  // namespace date_picker

}  // namespace gui
