// Sheets in a frame: windows inside of a main window, one of them active, whose menu the frame shows.
//
// They stand in a child of the frame of class "mdiclient", which makes them (WM_MDICREATE), and answers the
// other WM_MDI messages. Programs pass what they leave of the messages of frame and sheets to the two
// procedures below. A maximised sheet fills the area; its title stands in the frame's, its buttons in the
// frame's menu bar.
#pragma once

#include <memory>

#include "gui/menu.h"
#include "gui/window.h"

struct MDICREATESTRUCTW {  // WM_MDICREATE; the sheet's lpCreateParams points to it
    const char16_t *szClass, *szTitle;
    HINSTANCE hOwner;
    std::int32_t x, y, cx, cy;  // CW_USEDEFAULT: one below the other
    std::uint32_t style;        // 0: with all that a sheet can have
    LPARAM lParam;
};

// Flags of WM_MDITILE and WM_MDICASCADE.
inline constexpr std::uint32_t MDITILE_VERTICAL = 0, MDITILE_HORIZONTAL = 1, MDITILE_SKIPDISABLED = 2;

LRESULT DefFrameProcW(HWND frame, HWND client, std::uint32_t message, WPARAM first, LPARAM second);
LRESULT DefMDIChildProcW(HWND sheet, std::uint32_t message, WPARAM first, LPARAM second);
// Ctrl+F4 closes the active sheet, Ctrl+F6 and Ctrl+Tab go to the next one, with Shift to the previous one.
bool TranslateMDISysAccel(HWND client, const MSG* message);

namespace gui {

// What the frame shows as menu bar from now on, and the menu in it that lists the sheets when it opens; null
// keeps what there is. WM_MDISETMENU does the same with the numbers of menus.
void set_frame_menu(HWND client, std::shared_ptr<menu> bar, std::shared_ptr<menu> sheets);

// The sheets of an area that are not hidden: the highest one first, docked ones as they were opened.
std::vector<HWND> sheets_in(HWND client);

// WM_COMMAND of the listed sheets, which DefFrameProcW answers.
inline constexpr std::uint16_t first_sheet_command = 200, last_sheet_command = 10000;

}  // namespace gui
