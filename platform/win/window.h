// Window classes and windows. A window lives on the thread that made it: only that thread destroys it, and
// its procedure runs there only. Any thread may ask for its data and post or send messages to it.
//
// Messages of a window's life: WM_NCCREATE, WM_CREATE when it is made (either may refuse), WM_DESTROY for it
// and then the windows inside it, WM_NCDESTROY for those and then for it. When a thread ends, its windows go
// without messages.
#pragma once

#include <string>

#include "win/types.h"

using WNDPROC = LRESULT (*)(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);

inline constexpr std::uint32_t CS_GLOBALCLASS = 0x4000;  // every module finds a class with this style
#define OV_NUMBER(name, value) inline constexpr std::uint32_t name = value;
#include "win/styles.def"
#undef OV_NUMBER
inline constexpr std::int32_t CW_USEDEFAULT = INT32_MIN;
// As the parent of a window: it only gets messages, is never shown, and is inside no other window.
inline const HWND HWND_MESSAGE = reinterpret_cast<HWND>(std::intptr_t{-3});

struct WNDCLASSEXW {
    std::uint32_t cbSize;
    std::uint32_t style;
    WNDPROC lpfnWndProc;
    std::int32_t cbClsExtra;
    std::int32_t cbWndExtra;
    HINSTANCE hInstance;
    void* hIcon;
    void* hCursor;
    void* hbrBackground;
    const char16_t* lpszMenuName;
    const char16_t* lpszClassName;
    void* hIconSm;
};

struct WNDCLASSW {
    std::uint32_t style;
    WNDPROC lpfnWndProc;
    std::int32_t cbClsExtra;
    std::int32_t cbWndExtra;
    HINSTANCE hInstance;
    void* hIcon;
    void* hCursor;
    void* hbrBackground;
    const char16_t* lpszMenuName;
    const char16_t* lpszClassName;
};

// What WM_NCCREATE and WM_CREATE get as lParam.
struct CREATESTRUCTW {
    void* lpCreateParams;
    HINSTANCE hInstance;
    void* hMenu;
    HWND hwndParent;
    std::int32_t cy, cx, y, x;
    std::int32_t style;
    const char16_t* lpszName;
    const char16_t* lpszClass;
    std::uint32_t dwExStyle;
};

// A class is found by its name, without regard to case, or by its number from RegisterClassW as a pointer.
ATOM RegisterClassW(const WNDCLASSW* window_class);
ATOM RegisterClassExW(const WNDCLASSEXW* window_class);
bool UnregisterClassW(const char16_t* class_name, HINSTANCE instance);
bool GetClassInfoExW(HINSTANCE instance, const char16_t* class_name, WNDCLASSEXW* window_class);
int GetClassNameW(HWND window, char16_t* buffer, int capacity);

HWND CreateWindowExW(std::uint32_t extended_style, const char16_t* class_name, const char16_t* title,
                     std::uint32_t style, std::int32_t x, std::int32_t y, std::int32_t width,
                     std::int32_t height, HWND parent, void* menu, HINSTANCE instance, void* parameter);
bool DestroyWindow(HWND window);
bool IsWindow(HWND window);
std::uint32_t GetWindowThreadProcessId(HWND window, std::uint32_t* process_id);

LRESULT DefWindowProcW(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
LRESULT CallWindowProcW(WNDPROC procedure, HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);

// Fields of a window. GetWindowLongPtrW takes one of these, or an offset into the window's extra bytes.
inline constexpr int GWLP_WNDPROC = -4;
inline constexpr int GWLP_HINSTANCE = -6;
inline constexpr int GWLP_HWNDPARENT = -8;  // the owner of a window that is not a child
inline constexpr int GWLP_ID = -12;
inline constexpr int GWL_STYLE = -16;
inline constexpr int GWL_EXSTYLE = -20;
inline constexpr int GWLP_USERDATA = -21;
std::intptr_t GetWindowLongPtrW(HWND window, int field);
std::intptr_t SetWindowLongPtrW(HWND window, int field, std::intptr_t value);  // returns the previous value

// Values that any code may attach to a window under a name, or under a registered number cast to a pointer.
bool SetPropW(HWND window, const char16_t* name, HANDLE value);
HANDLE GetPropW(HWND window, const char16_t* name);
HANDLE RemovePropW(HWND window, const char16_t* name);

inline constexpr std::uint32_t GW_HWNDFIRST = 0;
inline constexpr std::uint32_t GW_HWNDLAST = 1;
inline constexpr std::uint32_t GW_HWNDNEXT = 2;
inline constexpr std::uint32_t GW_HWNDPREV = 3;
inline constexpr std::uint32_t GW_OWNER = 4;
inline constexpr std::uint32_t GW_CHILD = 5;
inline constexpr std::uint32_t GA_PARENT = 1;
inline constexpr std::uint32_t GA_ROOT = 2;
inline constexpr std::uint32_t GA_ROOTOWNER = 3;
HWND GetParent(HWND window);  // returns a child's parent, for other windows the owner
HWND SetParent(HWND window, HWND parent);
HWND GetWindow(HWND window, std::uint32_t relation);
HWND GetAncestor(HWND window, std::uint32_t relation);
bool IsChild(HWND parent, HWND window);

// These send messages to read and set the text, so a window procedure may answer differently.
bool SetWindowTextW(HWND window, const char16_t* text);
int GetWindowTextW(HWND window, char16_t* buffer, int capacity);
int GetWindowTextLengthW(HWND window);

namespace win {

std::u16string text_of(HWND window);  // by the two calls above
std::u16string beginning_of_text(HWND window, int longest);

// Marks a window as needing an update, or as updated. While it is marked, its thread gets WM_PAINT for it.
bool set_update_pending(HWND window, bool pending);

}  // namespace win
