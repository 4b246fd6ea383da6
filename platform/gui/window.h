// Visible windows: place, order, focus, input, painting, scroll bars. `win/window.h` has their numbers,
// classes, relations and text.
//
// Pixels are logical, 96 to the inch. Places of windows that are not children count from the corner of the
// screen, those of children from the inner area of their parent. When a call here returns, all messages that
// follow from it have been sent, and all functions return the new state; a script may have run in the
// meantime and may have destroyed any window.
//
// The places of children in a mirrored window (WS_EX_LAYOUTRTL) count from its right edge, and so does an
// area that MapWindowPoints brings into it. All else counts from the left: what is painted, the pointer,
// single points.
//
// Painting goes from back to front, in one pass for a top-level window: WM_NCPAINT, WM_ERASEBKGND and
// WM_PAINT go to each window in the area, parents before their children. Nothing is painted outside of such a
// pass: a change calls InvalidateRect.
#pragma once

#include <memory>
#include <string>

#include "draw/colour.h"
#include "draw/font.h"
#include "draw/geometry.h"
#include "gui/numbers.h"
#include "win/message.h"
#include "win/window.h"

namespace draw {
class painter;
class picture;
}  // namespace draw

// Place and order, also for the WINDOWPOS that WM_WINDOWPOSCHANGING and WM_WINDOWPOSCHANGED point to.
inline constexpr std::uint32_t SWP_NOSIZE = 0x0001, SWP_NOMOVE = 0x0002, SWP_NOZORDER = 0x0004,
                               SWP_NOREDRAW = 0x0008, SWP_NOACTIVATE = 0x0010, SWP_FRAMECHANGED = 0x0020,
                               SWP_SHOWWINDOW = 0x0040, SWP_HIDEWINDOW = 0x0080, SWP_NOOWNERZORDER = 0x0200;
inline const HWND HWND_TOP = nullptr;
inline const HWND HWND_BOTTOM = reinterpret_cast<HWND>(std::intptr_t{1});
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(std::intptr_t{-1});
inline const HWND HWND_NOTOPMOST = reinterpret_cast<HWND>(std::intptr_t{-2});

struct WINDOWPOS {
    HWND hwnd, hwndInsertAfter;
    std::int32_t x, y, cx, cy;
    std::uint32_t flags;
};

struct MINMAXINFO {  // of WM_GETMINMAXINFO
    POINT ptReserved, ptMaxSize, ptMaxPosition, ptMinTrackSize, ptMaxTrackSize;
};

bool ShowWindow(HWND window, int how);  // returns whether it was visible
bool SetWindowPos(HWND window, HWND behind, int x, int y, int width, int height, std::uint32_t how);
bool MoveWindow(HWND window, int x, int y, int width, int height, bool repaint);
bool BringWindowToTop(HWND window);
bool GetWindowRect(HWND window, RECT* area);  // the outer area, on the screen
bool GetClientRect(HWND window, RECT* area);  // the inner area, from 0, 0
bool ClientToScreen(HWND window, POINT* point);
bool ScreenToClient(HWND window, POINT* point);
int MapWindowPoints(HWND from, HWND to, POINT* points, std::uint32_t count);
// Enlarges an inner area to the outer area that it needs.
bool AdjustWindowRectEx(RECT* area, std::uint32_t style, bool menu, std::uint32_t extended_style);
HWND WindowFromPoint(POINT on_screen);
HWND ChildWindowFromPoint(HWND parent, POINT point);
bool IsWindowVisible(HWND window);  // the window and all its parents
bool IsIconic(HWND window);
bool IsZoomed(HWND window);

// Focus and input. Each thread has its own.
bool EnableWindow(HWND window, bool enable);  // returns whether it was disabled
bool IsWindowEnabled(HWND window);
HWND SetFocus(HWND window);  // returns the window that had it
HWND GetFocus();
HWND SetActiveWindow(HWND window);
HWND GetActiveWindow();
bool SetForegroundWindow(HWND window);
HWND GetForegroundWindow();  // the active window of the whole program, whatever thread it belongs to
HWND SetCapture(HWND window);
HWND GetCapture();
bool ReleaseCapture();
// Returns below 0 when the key was down at the message being handled; lowest bit: a lock key was on.
std::int16_t GetKeyState(int key);
// Tells Shift, Ctrl, Alt and the pointer's buttons as they are now, other keys as GetKeyState does.
std::int16_t GetAsyncKeyState(int key);
bool GetCursorPos(POINT* on_screen);
std::uint32_t GetDoubleClickTime();

// Painting.
bool InvalidateRect(HWND window, const RECT* area, bool erase);
bool UpdateWindow(HWND window);  // paints now what is invalid

// Scroll bars that belong to a window. A scroll bar that is a control takes SB_CTL.
inline constexpr int SB_HORZ = 0, SB_VERT = 1, SB_CTL = 2, SB_BOTH = 3;
inline constexpr std::uint32_t SIF_RANGE = 0x01, SIF_PAGE = 0x02, SIF_POS = 0x04, SIF_DISABLENOSCROLL = 0x08,
                               SIF_TRACKPOS = 0x10, SIF_ALL = 0x17;
struct SCROLLINFO {
    std::uint32_t cbSize, fMask;
    std::int32_t nMin, nMax;
    std::uint32_t nPage;
    std::int32_t nPos, nTrackPos;
};
int SetScrollInfo(HWND window, int bar, const SCROLLINFO* info, bool redraw);  // returns the position
bool GetScrollInfo(HWND window, int bar, SCROLLINFO* info);
bool ShowScrollBar(HWND window, int bar, bool show);
bool EnableScrollBar(HWND window, int bar, bool enable);

struct HELPINFO {  // of WM_HELP
    std::uint32_t cbSize;
    std::int32_t iContextType;  // 1: for a window, 2: for a menu item
    std::int32_t iCtrlId;
    HWND hItemHandle;
    std::uintptr_t dwContextId;
    POINT MousePos;
};

// Children by their number.
int GetDlgCtrlID(HWND window);
HWND GetDlgItem(HWND parent, int id);

// Records to which WM_NOTIFY, WM_DRAWITEM and WM_MEASUREITEM point.
struct NMHDR {
    HWND hwndFrom;
    std::uintptr_t idFrom;
    std::int32_t code;
};

struct DRAWITEMSTRUCT {
    std::uint32_t CtlType, CtlID, itemID, itemAction, itemState;
    HWND hwndItem;
    std::uintptr_t hDC;  // the number of a painter
    RECT rcItem;
    std::uintptr_t itemData;
};

struct MEASUREITEMSTRUCT {
    std::uint32_t CtlType, CtlID, itemID, itemWidth, itemHeight;
    std::uintptr_t itemData;
};

// Measures and colours of windows, for programs that ask.
inline constexpr int SM_CXSCREEN = 0, SM_CYSCREEN = 1, SM_CXVSCROLL = 2, SM_CYHSCROLL = 3, SM_CYCAPTION = 4,
                     SM_CXBORDER = 5, SM_CYBORDER = 6, SM_CXICON = 11, SM_CYICON = 12, SM_CYMENU = 15,
                     SM_CXFRAME = 32, SM_CYFRAME = 33, SM_CXEDGE = 45, SM_CYEDGE = 46, SM_CXSMICON = 49,
                     SM_CYSMICON = 50, SM_CYSMCAPTION = 51;
int GetSystemMetrics(int measure);
std::uint32_t GetSysColor(int colour);  // 0x00BBGGRR
bool MessageBeep(std::uint32_t kind);

namespace gui {

namespace theme {
struct palette;
}

// Whether a window gets keys when it has the focus: it and all its parents are visible and enabled.
bool can_have_focus(HWND window);

// How a window draws its text and background. Painting asks no window for colours.
struct look {
    std::shared_ptr<const draw::font> font;  // null: the usual one
    draw::colour text, background;
    bool see_through = false;                     // what lies below shows in place of the background
    int transparency = 0, text_transparency = 0;  // 0 to 100
    const theme::palette* colours = nullptr;      // for everything else; null: the parent's
};
void set_look(HWND window, const look& its_look);
look look_of(HWND window);

// Returns the outer area of a window, on the screen or counted from the inner corner of another window.
draw::rectangle area_of(HWND window, HWND around = nullptr);

// The styles of a window and its control. A control that gets new ones keeps its number and content.
struct styles {
    std::uint32_t style, extended_style;
};
void set_style(HWND window, const styles& its_styles);
styles style_of(HWND window);

// A painter for a window that handles WM_PAINT, WM_ERASEBKGND or WM_NCPAINT. Its origin is the corner of the
// inner area, in WM_NCPAINT of the outer one. Outside of these messages it paints nothing.
class painting {
  public:
    explicit painting(HWND window);
    painting(const painting&) = delete;
    draw::painter& operator*() const { return *painter_; }
    draw::painter* operator->() const { return painter_; }
    draw::rectangle area() const { return area_; }  // what must be painted, at the most

  private:
    draw::painter* painter_;
    draw::rectangle area_;
};

// Paints the window and all that it contains, for printing and dragging.
void paint_into(draw::painter& target, HWND window);
// Paints the present look of `window` once onto `on`, above its content and below its children. It stays
// until that place is painted again.
void paint_once(HWND on, draw::point place, HWND window);

// An outline or a picture that follows the pointer above all else, and takes no input.
class overlay {
  public:
    explicit overlay(HWND window);  // its top-level window shows the overlay
    ~overlay();
    overlay(const overlay&) = delete;
    void outline(draw::rectangle on_screen);
    void show(std::shared_ptr<const draw::picture> picture, draw::point on_screen);
    void hide();

  private:
    struct state;
    std::unique_ptr<state> state_;
};

// Sets the pointer's shape over a window and over its children that have none of their own: one of the IDC_
// numbers, or a picture with its hot spot. 0 and null: the parent's shape.
void set_pointer(HWND window, int stock);
void set_pointer(HWND window, std::shared_ptr<const draw::picture> picture, draw::point hot_spot);
// Sets the icon, which the desktop gets in several sizes. Null: none.
void set_icon(HWND window, std::shared_ptr<const draw::picture>);

// Makes a window modal: the other top-level windows of its thread are disabled, except those that it owns,
// and a click on them raises it.
void set_modal(HWND window, bool modal);

// Shows the caret of the window with the focus. It blinks, and tells the input method where text is typed.
void set_caret(HWND window, draw::rectangle area);
void hide_caret(HWND window);

// Runs this thread's messages until `done` answers true, as a modal window does. False when the thread was
// told to quit; the quit message then waits for the loop outside.
bool run_messages_until(bool (*done)(void*), void* argument);

// Returns the work area of the monitor that shows this place, else of the primary one.
draw::rectangle room_on_screen(draw::point place);

// Whether windows can be shown, and, when not, why.
bool has_screen();
std::u16string why_no_screen();
bool has_lost_screen();  // the display was lost while the program ran, which ended the program
// Whether a user is there to answer. With the screen in memory that is a test that plays the user.
bool has_user();

}  // namespace gui
