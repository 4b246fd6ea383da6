// Frames and their sheets; opening sheets is in windows.h.
#pragma once

#include "app/records/controldata.h"
#include "objmgr/dispatch.h"
#include "win/message.h"

namespace windows {
// Returns the frame of a sheet, or the window itself when it is a frame; null for others.
FN_CTLDATA* frame_of(FN_CTLDATA& window);
// Returns the window that holds a frame's sheets.
HWND sheet_area_of(HWND frame);
const char16_t* sheet_area_class(const FN_CTLDATA& frame);
FN_CTLDATA* active_sheet(const FN_CTLDATA& frame);  // null when no sheet is active
// Whether the frame around the window has a help line.
bool has_help_line(HWND window);
// Returns the height of the help line at the frame's lower edge, which toolbars leave free.
int help_line_height(const FN_CTLDATA& frame);
}  // namespace windows
// The window procedure of the help line.
OV_EXPORT LRESULT FN_HelpWnd(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);

// The place, from 0, of the menu in a window's bar that lists the sheets; -1 for the usual one.
struct place_of_sheet_list {
    std::int32_t place = -1;
};
