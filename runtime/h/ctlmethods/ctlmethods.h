// What events and attributes need of the methods of lists, trees, tabs and calendars. Items, rows, columns
// and pages count from 1; 0 stands for no item, -1 for a failure.
#pragma once

#include <optional>

#include "app/controldata.h"
#include "shr/datetime.h"
#include "systemtypes.h"

// List views. `sorttype`: 1 upwards, 2 downwards, 3 by the event "sort".
std::int32_t FN_ListViewAddItem(FN_CTLDATA& list, std::u16string_view label, std::int32_t picture);
void FN_ListViewAddPictures(FN_CTLDATA& list);  // those that its object names
void FN_ListViewSortByType(FN_CTLDATA& list);
void FN_ListViewDeleteSelected(FN_CTLDATA& list);  // the Delete key, where the object allows it
// The selected ones were dragged inside of the list and dropped so far away; those with fixed places stay.
void FN_ListViewMoveSelected(FN_CTLDATA& list, POINT way);
std::int32_t FN_ListViewItemAtCursor(FN_CTLDATA& list);

// Tree views; items are the numbers that scripts know.
void FN_TreeViewAddPictures(FN_CTLDATA& tree);  // those that its object names
void FN_TreeViewSortByType(FN_CTLDATA& tree);
void FN_TreeViewDeleteSelected(FN_CTLDATA& tree);
void FN_TreeViewForgetData(FN_CTLDATA& tree, std::intptr_t data);  // of an item that goes
std::int32_t FN_TreeViewItemAtCursor(FN_CTLDATA& tree);

// Tabs. A page is a user object whose holder is a tab.
inline bool FN_TabHasPage(const FN_CTLDATA& part) {
    return part.holder && part.holder->class_id() == system_type::tab::id;
}
bool FN_TabInsertPage(FN_CTLDATA& page);
// To a tab that is open; counted from 1, all other places are behind the last one.
void FN_TabPageAdded(FN_CTLDATA& page, std::int32_t place);
void FN_TabRemovePage(FN_CTLDATA& page);
void FN_TabUpdatePage(FN_CTLDATA& page, attribute changed);
// A tab may make what its pages hold when they are first shown. False when it was there.
bool FN_TabFillsAtOnce(FN_CTLDATA& page);
bool FN_TabFillPage(FN_CTLDATA& page);
void FN_TabFillAllPages(FN_CTLDATA& tab);
bool FN_TabPageTakesEvent(FN_CTLDATA& page, std::uint16_t event);  // its constructor once, and first
void FN_TabResize(FN_CTLDATA& tab);
bool FN_TabSelect(FN_CTLDATA& tab, std::int32_t page);  // false when a script has refused
void FN_TabPageChosen(FN_CTLDATA& tab);                 // makes it, if need be, and shows it
void FN_TabShowChosen(FN_CTLDATA& tab);                 // and hides the others
void FN_TabShowAny(FN_CTLDATA& tab);                    // when the page that was shown has gone
void FN_TabsBegin(FN_CTLDATA& shown);   // all in it tell their first page, as if the user had chosen it
void FN_TabGoToPage(FN_CTLDATA& page);  // shows it, and gives it the focus
bool FN_TabCycle(FN_CTLDATA& control, bool backwards);  // Ctrl+Tab in the control; false without pages
std::int32_t FN_TabItemAtCursor(FN_CTLDATA& tab);

// List boxes and drop-downs.
std::int32_t FN_ListBoxItemAtCursor(FN_CTLDATA& list);
void FN_ListAddPictures(FN_CTLDATA& list);  // those that its object names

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
