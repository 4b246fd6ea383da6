// Month calendars. They show as many months as there is room for, at least one.
//
// The messages are those that programs know; dates in them are records of `shr/datetime.h`, whose time plays
// no part, and 32 bits for each month tell its bold days. The calendar asks for those by MCN_GETDAYSTATE
// whenever other months come into view, also for the month before and the one behind, of which some days
// show.
//
// MCM_SETSELRANGE sends no notification, and refuses what is longer than MCM_SETMAXSELCOUNT allows, or beyond
// the limits. The parent is told by MCN_SELCHANGE when the user has changed the selection, and by MCN_SELECT
// when a click or the return key has settled it.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "gui/window.h"
#include "shr/datetime.h"

#include "gui/controls/dates/calendar.def"

namespace gui {

struct NMSELCHANGE {
    NMHDR hdr;
    shr_datetime start, end;
};
struct NMDAYSTATE {
    NMHDR hdr;
    shr_datetime start;  // the first day of the first month
    std::int32_t count;
    std::uint32_t* months;  // the lowest bit is the first day
};
// Which colour MCM_SETCOLOR sets.
inline constexpr int MCSC_BACKGROUND = 0, MCSC_TEXT = 1, MCSC_TITLEBK = 2, MCSC_TITLETEXT = 3,
                     MCSC_MONTHBK = 4, MCSC_TRAILINGTEXT = 5;
inline constexpr std::uint32_t MCSC_USUAL = 0xFF000000;  // instead of a colour: the one of the control's look
// Which limits MCM_SETRANGE and DTM_SETRANGE set.
inline constexpr std::uint32_t GDTR_MIN = 1, GDTR_MAX = 2;
// Ranges of MCM_GETMONTHRANGE: whole months, or also those of which a part shows.
inline constexpr std::uint32_t GMR_VISIBLE = 0, GMR_DAYSTATE = 1;

namespace calendar {

// Opens a calendar below a field, or above when there is no room, at its left or its right end. `done` is
// called once, after it has closed: with the day that the user has chosen, or with nothing. `prepare` gets
// the calendar before it shows.
HWND drop_down(HWND field, bool at_right, const shr_datetime& day, const std::function<void(HWND)>& prepare,
               std::function<void(std::optional<shr_datetime>)> done);
void close(HWND dropped_calendar);
// Returns false when the key is for the field.
bool press_key(HWND dropped_calendar, std::uintptr_t key);
// Shows the day that the user has typed in the field so far. Enter leaves the typed text as it is, unless the
// user marks another day in the calendar afterwards.
void follow_typed(HWND dropped_calendar, const std::optional<shr_datetime>& day);

}  // namespace calendar

}  // namespace gui
