// Windows: opening, showing, activating, scrolling and closing.
#pragma once

#include <string_view>

#include "app/records/controldata.h"
#include "draw/geometry.h"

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

namespace windows {
// Opens the window of an object: 1, or -1 without one. Without an opener the active window is it, for those
// that need one. For a response window it returns when that has closed.
std::int32_t open(COB_THIS* session, OB_OBJECT* object, HWND opener);
// The placement: 0 cascaded, 1 layered, else with its own size; with a docking place a `docked_at`. The
// window list is a menu of the sheet, from 0; -1 for the usual.
std::int32_t open_sheet(COB_THIS* session, OB_OBJECT* object, HWND frame, std::int32_t window_list,
                        std::uint32_t placement, const docking_place* docking);

// Answers WM_CREATE: gives the window its record, its controls and its menu, and runs `constructor` and
// `open`.
LRESULT create_contents(HWND window, LPARAM creation);
// As its opener wants it: command line, state, transparency, animation.
void show(FN_CTLDATA& window);
void center(HWND window);  // on the screen, or in what it stands in
// Marks the window as closing, runs its event "close" and does the same for the windows that it has opened.
// It is still there then, unless a script has destroyed it.
void close_with_opened(FN_CTLDATA& window);
// WM_CLOSE as a script or a user asks for it. False when a script or the user has refused.
bool ask_to_close(HWND window);

// What the layer's default procedure for this kind of window answers.
LRESULT default_procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
void note_activation(FN_CTLDATA& window);
void restore_focus(FN_CTLDATA& window);
void note_focus(HWND control);
// Keeps the user from the session's other windows while a response window is open.
void enable_others(FN_CTLDATA& response, bool enable);
// A frame shows menu, shortcuts and toolbars of its active sheet, or else its own.
void update_frame(FN_CTLDATA& frame);
// The help line of the frame around the window; an empty text gives the application's own.
void set_help_line(HWND window, std::u16string_view text);
// What shows this text there no longer does; a script's text stays.
void clear_help_line(HWND window, std::u16string_view shown);

// Windows and user objects that scroll themselves.
void take_scroll(FN_CTLDATA& record, std::uint32_t message, WPARAM wparam);
void update_scroll_ranges(FN_CTLDATA& record);
// Scrolls the window around the control, if it can, until the control shows.
void bring_into_view(FN_CTLDATA& control);
// Drawing objects move with the controls, and their fields tell it.
void scroll_shapes(FN_CTLDATA& holder, draw::point by);

// The string, number and object that windows hand each other in the global variable "message". A null value
// makes all three null.
void clear_message_parameters(COB_THIS* session);
void set_message_parameters(COB_THIS* session, const value_record& value);
}  // namespace windows
