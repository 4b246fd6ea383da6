// Sheets in a frame: windows inside of a main window. One of them is active, and the frame shows its menu.
//
// Sheets lie in a child window of the frame, of class "mdiclient", which makes them at WM_MDICREATE and
// answers the other WM_MDI messages. Frame and sheets pass on what they don't answer to the two procedures
// below. A maximised sheet fills the area; its title is in the frame's, its buttons in the menu bar.
#pragma once

#include <memory>

#include "gui/menu.h"
#include "gui/window.h"

struct MDICREATESTRUCTW {  // WM_MDICREATE; the sheet's lpCreateParams points to it
    const char16_t *szClass, *szTitle;
    HINSTANCE hOwner;
    std::int32_t x, y, cx, cy;  // CW_USEDEFAULT: a little below the previous sheet
    std::uint32_t style;        // 0: with all buttons and borders of a sheet
    LPARAM lParam;
};

// Flags of WM_MDITILE and WM_MDICASCADE.
inline constexpr std::uint32_t MDITILE_VERTICAL = 0, MDITILE_HORIZONTAL = 1, MDITILE_SKIPDISABLED = 2;

LRESULT DefFrameProcW(HWND frame, HWND client, std::uint32_t message, WPARAM first, LPARAM second);
LRESULT DefMDIChildProcW(HWND sheet, std::uint32_t message, WPARAM first, LPARAM second);
// Ctrl+F4 closes the active sheet, Ctrl+F6 and Ctrl+Tab go to the next one, with Shift to the previous one.
bool TranslateMDISysAccel(HWND client, const MSG* message);

namespace gui {

// Sets the menu bar that the frame shows, and the menu in it that lists the sheets when it opens; null keeps
// the present one. WM_MDISETMENU does the same with the numbers of menus.
void set_frame_menu(HWND client, std::shared_ptr<menu> bar, std::shared_ptr<menu> sheets);

// Returns the sheets of an area that are not hidden: the topmost first, docked ones as they were opened.
std::vector<HWND> sheets_in(HWND client);

// Commands of the menu items that list the sheets. DefFrameProcW answers them.
inline constexpr std::uint16_t first_sheet_command = 200, last_sheet_command = 10000;

}  // namespace gui
