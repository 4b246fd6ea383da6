// Toolbars that a host fills by itself, beside those that windows of programs have from their menus.
//
//     ToolBarSet* const tools = FN_ToolBarInit(nullptr, nullptr, content, 0);
//     const std::uint16_t bar = FN_ToolGroupCreate(tools, &described);
//     FN_ToolItemAddBitmapByPath(tools, bar, 100, u"Save,Saves the order", u"Save!");
//
// The toolbars stand in the parent of `content`, which gets the room between them; without a parent they
// stand in `content` itself. Call all functions on the thread of that window. It gets these messages:
// WM_COMMAND with the command of a clicked button, WM_NOTIFY with the records below, WM_MENUSELECT for its
// help line, and WM_COMMAND with a `bar_code` in the upper 16 bits and the toolbar's number in the lower ones
// for what happened to a toolbar. The window must call FN_ToolBarSize when its size has changed, and
// FN_ToolBarUninit before or in its last message; it may do so in any of these messages.
//
// A command names the first button that has it in the toolbars of one owner. Functions ignore what does not
// exist, and return 0 or `no_tool`.
#pragma once

#include <cstddef>

#include "export.h"
#include "hostwindows.h"

struct ToolBarSet;
struct COB_THIS;
struct shr_heap;

namespace draw {
class picture;
}

inline constexpr std::uint32_t no_tool = 0xFFFFFFFF;
inline constexpr std::uint16_t tool_separator = 0xFFFF;  // in place of a command

enum class bar_code : std::uint16_t {
    shown = 100,
    hidden = 101,
    moved_left = 102,  // the numbers don't follow those of the sides
    moved_right = 103,
    moved_top = 104,
    moved_bottom = 105,
    floats = 106,
    drag_begins = 107,
    drag_ends = 108,
    customize = 109,  // "Customize..." was chosen
    labels = 110,     // with 1 for shown or 0 for hidden instead of the toolbar's number
    help = 111,       // with a `bar_help`: what the pointer is at in the context menu
    double_click = 112,
    tips = 113,  // as for labels
    new_bar = 114,
};
enum class bar_help : std::uint16_t { none, toolbar, side, customize, labels, new_bar, tips };

// Puts "Customize..." and "New..." into the context menu, and reports double clicks beside the buttons.
inline constexpr std::uint16_t tools_can_be_customized = 0x0001;
// The host moves `content` itself.
inline constexpr std::uint16_t tools_leave_content = 0x0002;
// The toolbars of a sheet take the places of the frame's.
inline constexpr std::uint16_t tools_share_places = 0x0020;

#pragma pack(push, 1)

struct toolbar_description {
    std::uint16_t kind;    // 1000: of the frame, 1001: of a sheet
    std::uint16_t number;  // 0 to 16; toolbars of several sheets with the same number share a place
    HWND owner;            // the window that the toolbar belongs to
    std::uint32_t visible;
    std::uint16_t side, previous_side;  // 0 left, 1 top, 2 right, 3 bottom, 4 floating
    std::int32_t offset, row;           // row below 0: a new one behind the others
    std::int32_t x, y, width, height;   // while it floats
    const char16_t* title;              // may be null
    std::uint16_t flags;
    std::uint32_t extra;  // kept for the caller; unless 0, the user can't customize the toolbars
};
static_assert(sizeof(toolbar_description) == 58);
// Values of `flags`. Without `toolbar_pushes`, a clicked button stays down.
inline constexpr std::uint16_t toolbar_pushes = 1, toolbar_chooses_one = 2;

enum : std::uint16_t {
    tool_new_control = 1,
    tool_drops = 2,
    tool_colour = 3,
    tool_text = 4,
    tool_control = 5
};
struct toolbar_control {
    std::uint16_t kind;
    std::uint16_t command;
    std::uintptr_t control;  // the window, or for a new control its UTF-16 class name
    std::uint32_t style;
    std::int32_t width, height;  // 0: the width of six buttons, the height of one
    std::uint16_t shown;         // for an arrow button: the command that it stands for now
    std::uint32_t extra[2];
};
static_assert(sizeof(toolbar_control) == 34);

#pragma pack(pop)

// A code of WM_NOTIFY: the user has pressed the arrow of a button, and the host drops something down.
inline constexpr std::int32_t tool_arrow_pressed = 115;
struct tool_arrow_notice {
    NMHDR header;  // with the number of the toolbar
    HWND owner;
    std::uint16_t toolbar, command;
    RECT place;  // of the button, on the screen
    std::uint16_t side;
};
static_assert(sizeof(tool_arrow_notice) == 56);
// A code of WM_NOTIFY: the user has clicked a button with a colour, or chosen one in a colour well.
inline constexpr std::int32_t tool_colour_chosen = -1001;
struct tool_colour_notice {
    NMHDR header;
    std::uint64_t colour;
};
// A code of WM_NOTIFY: the user has clicked a button with a text.
inline constexpr std::int32_t tool_text_chosen = -601;
struct tool_text_notice {
    NMHDR header;
    char16_t text[41];
    std::uint32_t value;
};
static_assert(offsetof(tool_text_notice, text) == 24 && offsetof(tool_text_notice, value) == 108);

// `heap` and `session` may be null. `below` is the height that stays free at the lower edge, in pixels.
OV_EXPORT ToolBarSet* FN_ToolBarInit(shr_heap* heap, COB_THIS* session, HWND content, std::uint32_t below);
OV_EXPORT void FN_ToolBarUninit(ToolBarSet* set);
OV_EXPORT void FN_ToolBarShowText(ToolBarSet* set, std::uint32_t on);
OV_EXPORT void FN_ToolBarShowTips(ToolBarSet* set, std::uint32_t on);
OV_EXPORT std::uint32_t FN_ToolBarTextMode(ToolBarSet* set);
OV_EXPORT std::uint32_t FN_ToolBarTipsMode(ToolBarSet* set);
// Whether the user can use the toolbars of hosts, in the whole process; at first yes.
OV_EXPORT void OV_EnableIDE(std::uint32_t on);
OV_EXPORT std::uint32_t OV_IsEnableIDE();
OV_EXPORT void FN_ToolBarSetFlags(ToolBarSet* set, std::uint16_t flags);  // adds flags
// Sets the font of the labels, and a picture and a text that buttons must have room for. Null and 0 mean the
// usual. `height` is that of a font: below 0 without the room between lines.
OV_EXPORT void FN_ToolBarSetFont(ToolBarSet* set, const char16_t* face, std::int32_t height,
                                 const draw::picture* picture, const char16_t* text);
// Moves the toolbars to another window. The messages still go to the former one.
OV_EXPORT void FN_ToolBarSetFrame(ToolBarSet* set, HWND frame);
// Draws the captions of floating toolbars as active or not.
OV_EXPORT void FN_ToolBarActivate(ToolBarSet* set, std::uint32_t active);
// Hidden toolbars keep their room.
OV_EXPORT void FN_ToolBarShowAll(ToolBarSet* set, std::uint32_t visible);
// Draws on the painter with this number, `down` pixels lower.
OV_EXPORT void FN_ToolBarPaint(HWND bar, std::uint32_t device, std::int32_t down);
OV_EXPORT void FN_ToolBarSize(ToolBarSet* set);
// Puts the window of a floating toolbar back to its place.
OV_EXPORT void FN_ToolBarSizeFloat(ToolBarSet* set, std::uint16_t toolbar);
// For a host inside another program's window: the toolbars get this area from the frame's corner on. Only the
// host moves the content then; FN_ToolBarBorderSpace tells the room that the toolbars take at each side.
OV_EXPORT void FN_ToolBarSizeRect(ToolBarSet* set, const RECT* area);
OV_EXPORT void FN_ToolBarBorderSpace(ToolBarSet* set, RECT* room);
// Shows the toolbars of this sheet in place of another sheet's.
OV_EXPORT void FN_ToolSetActivate(ToolBarSet* set, HWND owner);
// Returns how many toolbars it has destroyed.
OV_EXPORT std::uint32_t FN_ToolSetDestroy(ToolBarSet* set, HWND owner);

OV_EXPORT std::uint16_t FN_ToolGroupCreate(ToolBarSet* set, const toolbar_description* described);
OV_EXPORT std::uint32_t FN_ToolGroupDestroy(ToolBarSet* set, std::uint16_t toolbar);
// These go through the toolbars of the frame and the active sheet, by number, and return 0 at the end.
OV_EXPORT std::uint16_t FN_ToolGroupFirst(ToolBarSet* set);
OV_EXPORT std::uint16_t FN_ToolGroupNext(ToolBarSet* set, std::uint16_t before);
OV_EXPORT HWND FN_ToolGroupFind(ToolBarSet* set, std::uint16_t toolbar);  // the window that shows it
// The title belongs to the set.
OV_EXPORT void FN_ToolGroupInfo(ToolBarSet* set, std::uint16_t toolbar, toolbar_description* described);
OV_EXPORT std::uint32_t FN_ToolGroupRemove(ToolBarSet* set, std::uint16_t toolbar);  // removes only its items
OV_EXPORT void FN_ToolGroupMove(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t side);
// With `insert`, the toolbars from that row on move to make room.
OV_EXPORT void FN_ToolGroupSetRow(ToolBarSet* set, std::uint16_t toolbar, std::int32_t row,
                                  std::int32_t offset, std::uint32_t insert);
OV_EXPORT void FN_ToolGroupSetClass(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t kind);
OV_EXPORT void FN_ToolGroupShow(ToolBarSet* set, std::uint16_t toolbar, std::uint32_t visible);
OV_EXPORT void FN_ToolGroupSetCaption(ToolBarSet* set, std::uint16_t toolbar, const char16_t* title);
OV_EXPORT void FN_ToolGroupEnable(ToolBarSet* set, std::uint16_t toolbar, std::uint32_t enable);
OV_EXPORT void FN_ToolGroupItemEnable(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t command,
                                      std::uint32_t enable);
OV_EXPORT void FN_ToolGroupReset(ToolBarSet* set, std::uint16_t toolbar);  // releases all buttons

// `text` is "label,tip". For a null picture, that of another button with this command is used.
OV_EXPORT std::uint32_t FN_ToolItemAddBitmap(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t command,
                                             const char16_t* text, const draw::picture* picture);
// `picture` is a file, or a built-in name such as "Save!".
OV_EXPORT std::uint32_t FN_ToolItemAddBitmapByPath(ToolBarSet* set, std::uint16_t toolbar,
                                                   std::uint16_t command, const char16_t* text,
                                                   const char16_t* picture);
OV_EXPORT std::uint32_t FN_ToolItemAddControl(ToolBarSet* set, std::uint16_t toolbar,
                                              const toolbar_control* described, const char16_t* text);
// These go through the controls with this command, in the order of the toolbars.
OV_EXPORT HWND FN_ToolItemHwndFirst(ToolBarSet* set, HWND owner, std::uint16_t command);
OV_EXPORT HWND FN_ToolItemHwndNext(ToolBarSet* set, HWND owner, std::uint16_t command, HWND before);

inline constexpr std::uint32_t tool_is_down = 1, tool_is_disabled = 2, tool_is_checked = 4, tool_is_mixed = 8;
inline constexpr std::uint32_t tool_only_drops = 32;  // only the arrow can be used
OV_EXPORT std::uint32_t FN_ToolItemGetState(ToolBarSet* set, HWND owner, std::uint16_t command);
// Returns `tool_is_disabled` or 0, also when there is no such button.
OV_EXPORT std::uint32_t FN_ToolItemDisabled(ToolBarSet* set, HWND owner, std::uint16_t command);
// Returns the former state. To disable the command that a button of the commands 720 to 799 stands for leaves
// its arrow in use, and returns 0.
OV_EXPORT std::uint32_t FN_ToolItemSetState(ToolBarSet* set, HWND owner, std::uint16_t command,
                                            std::uint32_t state);
// Replaces a button by one with the command `by`; with a null owner, in the toolbars of all owners.
OV_EXPORT void FN_ToolItemReplace(ToolBarSet* set, HWND owner, std::uint16_t command, std::uint16_t by,
                                  const char16_t* text);
// Colours are the numbers that scripts use.
OV_EXPORT std::uint32_t FN_ToolItemGetColor(ToolBarSet* set, HWND owner, std::uint16_t command);
OV_EXPORT void FN_ToolItemSetColor(ToolBarSet* set, HWND owner, std::uint16_t command, std::uint32_t colour);
// Lets a button stand for another command, with its picture, and with `text` unless that is null.
OV_EXPORT void FN_ToolItemSetItem(ToolBarSet* set, HWND owner, std::uint16_t command, std::uint16_t shown,
                                  const char16_t* text);
// Sets the text, of up to 40 letters, and the value of a button of the kind `tool_text`.
OV_EXPORT void FN_ToolItemSetText(ToolBarSet* set, HWND owner, std::uint16_t command, const char16_t* text,
                                  std::uint32_t value);

// For windows that draw buttons themselves: the width is in the lower 16 bits, the height in the upper ones.
OV_EXPORT std::uint32_t FN_ToolItemGetExtents(ToolBarSet* set);
// Draws a whole button; the caller deletes the picture. An odd command gives the button of the even one
// before it, pressed. Buttons of the commands 700 to 819 have an arrow.
OV_EXPORT draw::picture* FN_ToolItemGetBitmap(ToolBarSet* set, std::uint16_t command, const char16_t* text,
                                              const draw::picture* picture);
// Draws a button on the painter with this number. `picture` is a name such as "Save!", or a file.
OV_EXPORT void FN_ToolItemDrawStock(ToolBarSet* set, std::uint32_t device, std::int32_t x, std::int32_t y,
                                    const char16_t* picture);
// Sends `message` with each built-in picture name, such as "Save!", as lparam. Returns their number plus 1.
OV_EXPORT std::uint32_t FN_ToolItemListStock(ToolBarSet* set, HWND window, std::uint32_t message);
