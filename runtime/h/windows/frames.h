// Frames and their sheets, beside what windows.h has.
#pragma once

#include "app/records/controldata.h"
#include "objmgr/dispatch.h"
#include "win/message.h"

namespace windows {
// The frame of a sheet, or the window itself when it is one; null for others.
FN_CTLDATA* frame_of(FN_CTLDATA& window);
// The window in a frame that holds its sheets.
HWND sheet_area_of(HWND frame);
const char16_t* sheet_area_class(const FN_CTLDATA& frame);
FN_CTLDATA* active_sheet(const FN_CTLDATA& frame);  // null without one
// Whether the frame around the window has a help line.
bool has_help_line(HWND window);
// What toolbars leave free for it at the frame's lower edge.
int help_line_height(const FN_CTLDATA& frame);
}  // namespace windows
// The procedure of that line.
OV_EXPORT LRESULT FN_HelpWnd(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);

// Which menu of its bar lists the sheets while a window's menu is shown, from 0; -1: the usual one.
struct place_of_sheet_list {
    std::int32_t place = -1;
};
