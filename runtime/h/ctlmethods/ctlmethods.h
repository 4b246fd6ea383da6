// Functions on lists, trees, tabs and calendars, for their events and attributes. Items, rows, columns and
// pages count from 1; 0 stands for no item, -1 for a failure.
#pragma once

#include <optional>

#include "controls/pageholder.h"
#include "shr/datetime.h"

const page_holder& tab_pages();

// Keeps a month calendar's event "datechanged" from running inside itself.
struct calendar_events {
    // The event runs for the user's selection; a script may select another day.
    bool of_user = false;
    bool of_script = false;  // the event runs for a script's selection; further selections are ignored
};

// The day that a script has set as today in the calendar of a date picker.
struct picker_today {
    std::optional<shr_datetime> day;
};

// The row and the object of a Gridlet that are under the pointer.
struct gridlet_place {
    std::int32_t row = 0;
    OB_OBJECT* object = nullptr;
};

namespace ctlmethods {
// List views. `sorttype`: 1 upwards, 2 downwards, 3 by the event "sort".
std::int32_t add_list_view_item(FN_CTLDATA& list, std::u16string_view label, std::int32_t picture);
void add_list_view_pictures(FN_CTLDATA& list);  // adds the pictures that its object names
void sort_list_view(FN_CTLDATA& list);
void delete_selected_rows(FN_CTLDATA& list);  // handles the Delete key, if the object allows it
// Moves the selected rows by this distance after a drag inside the list, unless `fixedlocations` is set.
void move_selected_rows(FN_CTLDATA& list, POINT way);
std::int32_t list_view_item_at_cursor(FN_CTLDATA& list);

// Tree views. Items have the numbers that scripts use.
void add_tree_pictures(FN_CTLDATA& tree);  // adds the pictures that its object names
void sort_tree(FN_CTLDATA& tree);
void delete_selected_item(FN_CTLDATA& tree);
void forget_tree_data(FN_CTLDATA& tree, std::intptr_t data);  // when an item is deleted
std::int32_t tree_item_at_cursor(FN_CTLDATA& tree);
void fill_all_pages(FN_CTLDATA& tab);
void resize_pages(FN_CTLDATA& tab);
bool select_page(FN_CTLDATA& tab, std::int32_t page);  // returns false when a script has refused
void page_chosen(FN_CTLDATA& tab);                     // makes the page's controls if necessary, and shows it
void show_chosen_page(FN_CTLDATA& tab);                // hides the other pages
// Raises the events of the page that a new tab control shows first. The control does so at `tab_begins`, too.
void select_first_page(FN_CTLDATA& tab);
inline constexpr std::uint32_t tab_begins = 0x809;
std::int32_t tab_at_cursor(FN_CTLDATA& tab);

// List boxes and drop-downs.
std::int32_t list_item_at_cursor(FN_CTLDATA& list);
void add_list_pictures(FN_CTLDATA& list);  // adds the pictures that its object names
// Answers MCN_GETDAYSTATE.
void show_bold_dates(FN_CTLDATA& calendar, LPARAM notification);
// Must be called after a change of `picker_today` or of the calendar's attributes.
void set_picker_calendar(FN_CTLDATA& picker);
gridlet_place gridlet_place_at_cursor(FN_CTLDATA& gridlet);
}  // namespace ctlmethods
