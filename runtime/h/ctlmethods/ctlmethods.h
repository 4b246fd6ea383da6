// What events and attributes need of the methods of lists, trees, tabs and calendars. Items, rows, columns
// and pages count from 1; 0 stands for no item, -1 for a failure.
#pragma once

#include <optional>

#include "controls/pageholder.h"
#include "shr/datetime.h"

// Tabs, and how they hold their pages.
const page_holder& tab_pages();

// Month calendars. What keeps its event "datechanged" from running in itself.
struct calendar_events {
    bool of_user = false;    // a script may select another day meanwhile, without a further event
    bool of_script = false;  // further selections are dropped
};

// The day that the calendar of a date picker counts as today, when a script has set one.
struct picker_today {
    std::optional<shr_datetime> day;
};

// Gridlets: the row and the object of the engine under the pointer.
struct gridlet_place {
    std::int32_t row = 0;
    OB_OBJECT* object = nullptr;
};

namespace ctlmethods {
// List views. `sorttype`: 1 upwards, 2 downwards, 3 by the event "sort".
std::int32_t add_list_view_item(FN_CTLDATA& list, std::u16string_view label, std::int32_t picture);
void add_list_view_pictures(FN_CTLDATA& list);  // those that its object names
void sort_list_view(FN_CTLDATA& list);
void delete_selected_rows(FN_CTLDATA& list);  // the Delete key, where the object allows it
// The selected ones were dragged inside of the list and dropped so far away; those with fixed places stay.
void move_selected_rows(FN_CTLDATA& list, POINT way);
std::int32_t list_view_item_at_cursor(FN_CTLDATA& list);

// Tree views; items are the numbers that scripts know.
void add_tree_pictures(FN_CTLDATA& tree);  // those that its object names
void sort_tree(FN_CTLDATA& tree);
void delete_selected_item(FN_CTLDATA& tree);
void forget_tree_data(FN_CTLDATA& tree, std::intptr_t data);  // of an item that goes
std::int32_t tree_item_at_cursor(FN_CTLDATA& tree);
void fill_all_pages(FN_CTLDATA& tab);
void resize_pages(FN_CTLDATA& tab);
bool select_page(FN_CTLDATA& tab, std::int32_t page);  // false when a script has refused
void page_chosen(FN_CTLDATA& tab);                     // makes it, if need be, and shows it
void show_chosen_page(FN_CTLDATA& tab);                // and hides the others
std::int32_t tab_at_cursor(FN_CTLDATA& tab);

// List boxes and drop-downs.
std::int32_t list_item_at_cursor(FN_CTLDATA& list);
void add_list_pictures(FN_CTLDATA& list);  // those that its object names
// Answers MCN_GETDAYSTATE.
void show_bold_dates(FN_CTLDATA& calendar, LPARAM notification);
void set_picker_calendar(FN_CTLDATA& picker);  // after it or an attribute of the calendar has changed
gridlet_place gridlet_place_at_cursor(FN_CTLDATA& gridlet);
}  // namespace ctlmethods
