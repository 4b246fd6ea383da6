// What events and attributes need of the methods of lists, trees, tabs and calendars. Items, rows, columns
// and pages count from 1; 0 stands for no item, -1 for a failure.
#pragma once

#include <optional>

#include "controldata.h"
#include "shr/datetime.h"

// List views. `sorttype`: 1 upwards, 2 downwards, 3 by the event "sort".
std::int32_t FN_ListViewAddItem(FN_CTLDATA& list, std::u16string_view label, std::int32_t picture);
void FN_ListViewAddPictures(FN_CTLDATA& list);  // those that its object names
void FN_ListViewSortByType(FN_CTLDATA& list);
void FN_ListViewDeleteSelected(FN_CTLDATA& list);  // the Delete key, where the object allows it
void FN_ListViewMoveSelected(FN_CTLDATA& list);    // after a drop inside of it
std::int32_t FN_ListViewItemAtCursor(FN_CTLDATA& list);

// Tree views; items are the numbers that scripts know.
void FN_TreeViewSortByType(FN_CTLDATA& tree);
void FN_TreeViewDeleteSelected(FN_CTLDATA& tree);
std::int32_t FN_TreeViewItemAtCursor(FN_CTLDATA& tree);

// Tabs. A page is a user object whose holder is a tab.
bool FN_TabInsertPage(FN_CTLDATA& page);
void FN_TabUpdatePage(FN_CTLDATA& page, attribute changed);
void FN_TabResize(FN_CTLDATA& tab);
bool FN_TabSelect(FN_CTLDATA& tab, std::int32_t page);  // false when a script has refused
void FN_TabCreateAllPages(FN_CTLDATA& tab);
bool FN_TabCycle(FN_CTLDATA& control, bool backwards);  // Ctrl+Tab in the control; false without pages
std::int32_t FN_TabItemAtCursor(FN_CTLDATA& tab);

// List boxes and drop-downs.
std::int32_t FN_ListBoxItemAtCursor(FN_CTLDATA& list);
std::int32_t FN_ListAddPicture(FN_CTLDATA& list, std::u16string_view name);

// Month calendars. What keeps its event "datechanged" from running in itself.
struct calendar_events {
    bool of_user = false;    // a script may select another day meanwhile, without a further event
    bool of_script = false;  // further selections are dropped
};
// Answers MCN_GETDAYSTATE.
void FN_MonthCalShowBoldDates(FN_CTLDATA& calendar, LPARAM notification);

// The day that the calendar of a date picker counts as today, when a script has set one.
struct picker_today {
    std::optional<shr_datetime> day;
};
void FN_DatePickerSetCalendar(FN_CTLDATA& picker);  // after it or an attribute of the calendar has changed

// Gridlets: the row and the object of the engine under the pointer.
struct gridlet_place {
    std::int32_t row = 0;
    OB_OBJECT* object = nullptr;
};
gridlet_place FN_GTHitTestCursor(FN_CTLDATA& gridlet);
