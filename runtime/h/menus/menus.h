// Menus and toolbars of windows. The fields of an item's object say how it looks; a record connects the
// item's command with the object.
#pragma once

#include <memory>
#include <optional>

#include "app/records/controldata.h"
#include "embed/inplace.h"
#include "win/message.h"

namespace gui {
class menu;
}  // namespace gui

// An item of a menu that a window shows or can open.
struct rtmen {
    std::uint16_t command = 0;     // unique in the session, from 10001 on
    OB_OBJECT* object = nullptr;   // held; null once a script has destroyed it
    FN_CTLDATA* window = nullptr;  // the window that has the menu
    rtmen* parent = nullptr;       // the item that opens this item's menu; null for items of a menu bar
    std::shared_ptr<gui::menu> in, below;
    int place = 0;
    bool stands_in_bar = false;
};
// Returns the help text of the item that a WM_MENUSELECT names, for hosts. It belongs to the item's object.
OV_EXPORT const char16_t* FN_RtWndMenuSelect(HWND window, WPARAM what, LPARAM menu);

// The room that toolbars take inside a window. It shifts the controls, but not the places in their fields.
struct toolbar_room {
    std::int32_t left = 0, top = 0, right = 0, bottom = 0;

    friend bool operator==(const toolbar_room&, const toolbar_room&) = default;
};

namespace menus {
// Makes the window's menu bar, shortcuts and toolbars from the menu in its field `menuobject`, and then
// destroys the old ones. Returns false when that fails, but true when the window has no menu. After a change
// of a frame's or a sheet's menu the caller calls windows::update_frame.
bool create_bar(FN_CTLDATA& window);
// Removes the menu bar. The menu's object stays; the caller may destroy it when no window shows it.
void destroy_bar(FN_CTLDATA& window);
// Returns the menu's object; null when the field `menuname` is empty.
OB_OBJECT* object_of(FN_CTLDATA& window);
// Returns the menu of the window's bar, which for a sheet is shown by its frame. Returns null without a menu.
std::shared_ptr<gui::menu> menu_of(const FN_CTLDATA& window);
// Merges the menus of an embedded document into the window's bar while the user works on it; without `own`
// removes them. The caller must then show the bar again.
void merge(FN_CTLDATA& window, std::optional<embed::work_menus> own);
struct bar_menus {
    std::shared_ptr<gui::menu> bar, sheets;  // the menu in the bar that lists the sheets
};
// Returns the window's own menus merged with those of the document; the menus in `own` may be null.
bar_menus with_work(FN_CTLDATA& window, const bar_menus& own);
void show_bar(FN_CTLDATA& window);                    // not for sheets
void hide_toolbars(FN_CTLDATA& window, bool hidden);  // hidden toolbars keep their room

rtmen* record_of(COB_THIS* session, std::uint16_t command);
rtmen* record_of(COB_THIS* session, OB_OBJECT* item);
// Returns the number of the menu that contains an item, or of a whole menu; 0 when it isn't shown.
std::uint32_t number_of(COB_THIS* session, OB_OBJECT* item);

// Handles WM_COMMAND without a control, WM_INITMENUPOPUP and WM_MENUSELECT: shows the item's help and runs
// its event `clicked` or `selected`. Returns false when the item is none of ours or has no script.
bool route(FN_CTLDATA& window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
// Shows the new value of an item's field wherever the item is shown.
void item_assigned(COB_THIS* session, OB_OBJECT* item, attribute changed);
}  // namespace menus

namespace toolbars {
toolbar_room room_in(FN_CTLDATA& window);
// Whether scripts place the sheets' area of a frame, which they do when the frame has other controls.
bool is_laid_out_by_script(const FN_CTLDATA& window);
// Shows the toolbars of this sheet in its frame, or only the frame's own ones when `window` is the frame.
void show_those_of(FN_CTLDATA& window);
void activate(FN_CTLDATA& window, bool active);
void fit_to_window(FN_CTLDATA& window);  // after the window's size has changed
// Applies a field of a window on which toolbars depend.
void field_assigned(FN_CTLDATA& window, attribute changed);
// Handles a notification of a toolbar.
LRESULT take_notification(HWND toolbar, std::int32_t code, WPARAM wparam);
}  // namespace toolbars
