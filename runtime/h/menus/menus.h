// Menus and toolbars of windows. What an item is stands in its object's fields; a record leads from its
// command to the object and back.
#pragma once

#include <memory>
#include <optional>

#include "app/records/controldata.h"
#include "embed/inplace.h"
#include "win/message.h"

namespace gui {
class menu;
}  // namespace gui

// An item of a menu that is shown, or can be.
struct rtmen {
    std::uint16_t command = 0;     // from 10001 on
    OB_OBJECT* object = nullptr;   // held; null once a script has destroyed it
    FN_CTLDATA* window = nullptr;  // whose menu it is
    rtmen* parent = nullptr;       // the item that opens the menu in which it stands; null in a bar
    std::shared_ptr<gui::menu> in, below;
    int place = 0;
    bool stands_in_bar = false;
};
// For hosts: the help text of the item that a WM_MENUSELECT tells of; the item's object has it.
OV_EXPORT const char16_t* FN_RtWndMenuSelect(HWND window, WPARAM what, LPARAM menu);

// Room that toolbars take inside of a window. Controls move by its change, and their fields don't tell it.
struct toolbar_room {
    std::int32_t left = 0, top = 0, right = 0, bottom = 0;

    friend bool operator==(const toolbar_room&, const toolbar_room&) = default;
};

namespace menus {
// The window's menu bar, shortcuts and toolbars, made of the menu in its field `menuobject`. An old one goes
// when the new one is there. Without a menu there is nothing to do; false when it can't be made. After a
// change of a frame's or a sheet's menu the caller calls windows::update_frame.
bool create_bar(FN_CTLDATA& window);
// The menu's object stays. Once no window shows it, it isn't needed any more, and can be destroyed.
void destroy_bar(FN_CTLDATA& window);
// The menu's object, null when the field `menuname` is empty.
OB_OBJECT* object_of(FN_CTLDATA& window);
// What the window shows in its bar. A sheet's is shown by its frame. Null without a menu.
std::shared_ptr<gui::menu> menu_of(const FN_CTLDATA& window);
// While people work on an object in a window, the bar has menus of that among the window's own. This sets
// them, or with nothing takes them away. The caller shows the bar anew.
void merge(FN_CTLDATA& window, std::optional<embed::work_menus> own);
struct bar_menus {
    std::shared_ptr<gui::menu> bar, sheets;  // the second one is opened from the bar and lists the sheets
};
// What the window shows in place of these, which may be null.
bar_menus with_work(FN_CTLDATA& window, const bar_menus& own);
void show_bar(FN_CTLDATA& window);                    // of a window that is no sheet
void hide_toolbars(FN_CTLDATA& window, bool hidden);  // they keep their room

rtmen* record_of(COB_THIS* session, std::uint16_t command);
rtmen* record_of(COB_THIS* session, OB_OBJECT* item);
// The number of the menu that shows an item, or of a whole menu; 0 when it is not shown.
std::uint32_t number_of(COB_THIS* session, OB_OBJECT* item);

// WM_COMMAND without a control, WM_INITMENUPOPUP and WM_MENUSELECT: runs `clicked` or `selected` of the item
// and shows its help. False when no item of ours is meant, or when it has no script.
bool route(FN_CTLDATA& window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
// Shows the new value of an item's field wherever the item is shown.
void item_assigned(COB_THIS* session, OB_OBJECT* item, attribute changed);
}  // namespace menus

namespace toolbars {
toolbar_room room_in(FN_CTLDATA& window);
// A frame with more than its sheets' area leaves it to its scripts where that is.
bool is_laid_out_by_script(const FN_CTLDATA& window);
// A frame shows the toolbars of this sheet, or only its own ones when it is the frame itself.
void show_those_of(FN_CTLDATA& window);
void activate(FN_CTLDATA& window, bool active);
void fit_to_window(FN_CTLDATA& window);  // after the window has changed its size
// After an assignment to a field of a window that toolbars depend on.
void field_assigned(FN_CTLDATA& window, attribute changed);
// Notifications of toolbars, which have no record.
LRESULT take_notification(HWND toolbar, std::int32_t code, WPARAM wparam);
}  // namespace toolbars
