// Windows: opening, showing, activating and closing; tab order, scrolling, tips; and what is there by name:
// pictures, pointers, colours, fonts.
#pragma once

#include <memory>
#include <string_view>

#include "app/controldata.h"
#include "draw/colour.h"
#include "draw/font.h"
#include "draw/geometry.h"
#include "draw/picture.h"
#include "gui/programcolours.h"

namespace draw {
class painter;
}
// Opens the window of an object: 1, or -1 without one. Without an opener the active window is it, for those
// that need one. For a response window it returns when that has closed.
std::int32_t FN_WndOpen(COB_THIS* session, OB_OBJECT* object, HWND opener);

// Where a sheet goes in a docking frame, as the script names it.
enum class docked_at : std::uint32_t {
    document,
    left,
    right,
    top,
    bottom,
    floating,
    movable_document,  // the user may also dock it at a side
    tab_group,         // of the sheet beside
    saved_place
};
struct docking_place {
    HWND beside;  // the frame, or a docked sheet in it
    std::u16string_view dock_name, class_name;
};
// The placement: 0 cascaded, 1 layered, else with its own size; with a docking place a `docked_at`. The
// window list is a menu of the sheet, from 0; -1 for the usual.
std::int32_t FN_WndOpenSheet(COB_THIS* session, OB_OBJECT* object, HWND frame, std::int32_t window_list,
                             std::uint32_t placement, const docking_place* docking);

// Answers WM_CREATE: gives the window its record, its controls and its menu, and runs `constructor` and
// `open`.
LRESULT FN_WndCreateContents(HWND window, LPARAM creation);
// As its opener wants it: command line, state, transparency, animation.
void FN_WndShow(FN_CTLDATA& window);
// Marks the window as closing, runs its event "close" and does the same for the windows that it has opened.
// It is still there then, unless a script has destroyed it.
void FN_WndCloseCascade(FN_CTLDATA& window);
// WM_CLOSE as a script or a user asks for it. False when somebody has refused.
bool FN_WndClose(HWND window);

// What the layer's default procedure for this kind of window answers.
LRESULT FN_WndProc(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
void FN_WndNoteActivation(FN_CTLDATA& window);
void FN_WndRestoreFocus(FN_CTLDATA& window);
void FN_WndSetLastFocus(HWND control);
// Keeps the user from the session's other windows while a response window is open.
void FN_WndEnableOthers(FN_CTLDATA& response, bool enable);
// A frame shows menu, shortcuts and toolbars of its active sheet, or else its own.
void FN_WndUpdateFrame(FN_CTLDATA& frame);
// The help line of the frame around the window; an empty text gives the application's own.
void FN_WndSetMicroHelp(HWND window, std::u16string_view text);
// What shows this text there no longer does; a script's text stays.
void FN_WndClearMicroHelp(HWND window, std::u16string_view shown);

// The tab order goes by the window around the controls. It is worked out when somebody asks and must be
// forgotten when a control comes, goes, shows, hides, or gets another place in it.
const std::vector<HWND>& FN_WndTabOrder(FN_CTLDATA& window);
void FN_WndForgetTabOrder(FN_CTLDATA& control);
// The one after or before a control; the first one for a control that is not in it; null when it is empty.
HWND FN_WndNextInTabOrder(FN_CTLDATA& control, bool backwards);
// Goes to a control, if there is one, as keys do: the text of an edit of one line is selected, to be
// replaced.
void FN_WndFocusByKey(HWND control);
// Numbers of radio buttons by their group boxes; after any of them has moved.
void FN_RadioGroupsBuild(FN_CTLDATA& holder);
// The radio button that gets the focus in place of its group box; null in boxes without any.
HWND FN_RadioButtonIn(const FN_CTLDATA& box);

// Windows and user objects that scroll themselves.
void FN_WndOnScroll(FN_CTLDATA& record, std::uint32_t message, WPARAM wparam);
void FN_WndUpdateScrollRanges(FN_CTLDATA& record);
namespace windows {
// Scrolls the window around the control, if it can, until the control shows.
void bring_into_view(FN_CTLDATA& control);
}  // namespace windows
// Drawing objects of a window or user object; who changes one calls the second.
void FN_DrawObjectsPaint(FN_CTLDATA& holder, draw::painter& on);
void FN_DrawObjectInvalidate(FN_CTLDATA& shape);
void FN_DrawObjectsScroll(FN_CTLDATA& holder, draw::point by);  // their fields tell it, as those of controls

// The string, number and object that windows hand each other in the global variable "message". A null value
// makes all three null.
void FN_ClearMessageParms(COB_THIS* session);
void FN_SetMessageParms(COB_THIS* session, const value_record& value);

// Things by name. Stock names end with "!", others are files. Null for what can't be found or read. Whoever
// holds a picture keeps it for all who ask for it meanwhile.
std::shared_ptr<const draw::picture> FN_ResPicture(COB_THIS* session, std::u16string_view name);
namespace windows {
std::string find_bytes(COB_THIS* session, const std::u16string& name);  // empty for no such file
}
void FN_ResSetPointer(COB_THIS* session, HWND window, std::u16string_view name);
void FN_ResSetIcon(COB_THIS* session, HWND window, std::u16string_view name);
// Colours as scripts give them, with the flags of programcolours.h; the answer has none.
OV_EXPORT std::uint32_t FN_ResGetColor(std::uint32_t colour);
inline draw::colour colour_of_script(std::int32_t colour) {
    return draw::colour::of_number(FN_ResGetColor(static_cast<std::uint32_t>(colour)));
}
// Sizes below 0 are points.
std::shared_ptr<const draw::font> FN_ResFont(draw::font_request request, std::int32_t size);
