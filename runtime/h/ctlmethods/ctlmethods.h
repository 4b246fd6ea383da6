// What events and attributes need of the methods of lists, trees, tabs and calendars. Items, rows, columns
// and pages count from 1; 0 stands for no item, -1 for a failure.
#pragma once

#include <optional>

#include "controls/pageholder.h"
#include "shr/datetime.h"

// List views. `sorttype`: 1 upwards, 2 downwards, 3 by the event "sort".
std::int32_t FN_ListViewAddItem(FN_CTLDATA& list, std::u16string_view label, std::int32_t picture);
namespace ctlmethods {
void add_list_view_pictures(FN_CTLDATA& list);  // those that its object names
}
void FN_ListViewSortByType(FN_CTLDATA& list);
void FN_ListViewDeleteSelected(FN_CTLDATA& list);  // the Delete key, where the object allows it
// The selected ones were dragged inside of the list and dropped so far away; those with fixed places stay.
void FN_ListViewMoveSelected(FN_CTLDATA& list, POINT way);
std::int32_t FN_ListViewItemAtCursor(FN_CTLDATA& list);

namespace ctlmethods {
// Tree views; items are the numbers that scripts know.
void add_tree_pictures(FN_CTLDATA& tree);  // those that its object names
void sort_tree(FN_CTLDATA& tree);
}  // namespace ctlmethods
void FN_TreeViewDeleteSelected(FN_CTLDATA& tree);
namespace ctlmethods {
void forget_tree_data(FN_CTLDATA& tree, std::intptr_t data);  // of an item that goes
}
std::int32_t FN_TreeViewItemAtCursor(FN_CTLDATA& tree);

// Tabs, and how they hold their pages.
const page_holder& tab_pages();
namespace ctlmethods {
void fill_all_pages(FN_CTLDATA& tab);
}
void FN_TabResize(FN_CTLDATA& tab);
namespace ctlmethods {
bool select_page(FN_CTLDATA& tab, std::int32_t page);  // false when a script has refused
void page_chosen(FN_CTLDATA& tab);                     // makes it, if need be, and shows it
void show_chosen_page(FN_CTLDATA& tab);                // and hides the others
}  // namespace ctlmethods
std::int32_t FN_TabItemAtCursor(FN_CTLDATA& tab);

// List boxes and drop-downs.
std::int32_t FN_ListBoxItemAtCursor(FN_CTLDATA& list);
namespace ctlmethods {
void add_list_pictures(FN_CTLDATA& list);  // those that its object names
}

// Month calendars. What keeps its event "datechanged" from running in itself.
struct calendar_events {
    bool of_user = false;    // a script may select another day meanwhile, without a further event
    bool of_script = false;  // further selections are dropped
};
namespace ctlmethods {
// Answers MCN_GETDAYSTATE.
void show_bold_dates(FN_CTLDATA& calendar, LPARAM notification);
}  // namespace ctlmethods

// The day that the calendar of a date picker counts as today, when a script has set one.
struct picker_today {
    std::optional<shr_datetime> day;
};
namespace ctlmethods {
void set_picker_calendar(FN_CTLDATA& picker);  // after it or an attribute of the calendar has changed
}

// Gridlets: the row and the object of the engine under the pointer.
struct gridlet_place {
    std::int32_t row = 0;
    OB_OBJECT* object = nullptr;
};
gridlet_place FN_GTHitTestCursor(FN_CTLDATA& gridlet);
