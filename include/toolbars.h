// Toolbars that a host fills by itself, beside those that windows of programs have from their menus.
//
//     ToolBarSet* const tools = FN_ToolBarInit(nullptr, nullptr, content, 0);
//     const std::uint16_t bar = FN_ToolGroupCreate(tools, &described);
//     FN_ToolItemAddBitmapByPath(tools, bar, 100, u"Save,Saves the order", u"Save!");
//
// They stand in the window around `content`, which takes the room between them, or in that window itself when
// it has none around it. All calls come from its thread. The window is told by messages: WM_COMMAND with the
// command of a button that was clicked, WM_NOTIFY with the records below, WM_MENUSELECT for its help line,
// and WM_COMMAND with a `bar_code` above the toolbar's number for what happened to one. It calls
// FN_ToolBarSize when its own size has changed, and ends the set before or in its last message. A set may be
// ended in any of these messages.
//
// A command names the first button that has it in the toolbars of one owner. What does not exist is passed
// over, and answers 0 or `no_tool`.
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
    moved_left = 102,  // and so on in another order than that of the sides
    moved_right = 103,
    moved_top = 104,
    moved_bottom = 105,
    floats = 106,
    drag_begins = 107,
    drag_ends = 108,
    customize = 109,  // "Customize..." was chosen
    labels = 110,     // with 1 or 0 in place of the number
    help = 111,       // with the kind of what the pointer is at in the context menu, a `bar_help`
    double_click = 112,
    tips = 113,  // as labels
    new_bar = 114,
};
enum class bar_help : std::uint16_t { none, toolbar, side, customize, labels, new_bar, tips };

// "Customize..." and "New..." stand in the context menu, and a double click beside the buttons is told.
inline constexpr std::uint16_t tools_can_be_customized = 0x0001;
// The window moves its content by itself.
inline constexpr std::uint16_t tools_leave_content = 0x0002;
// The toolbars of a sheet take the places of the frame's.
inline constexpr std::uint16_t tools_share_places = 0x0020;

#pragma pack(push, 1)

struct toolbar_description {
    std::uint16_t kind;    // 1000: of the frame, 1001: of a sheet
    std::uint16_t number;  // 0 to 16. Sheets share the places of theirs
    HWND owner;            // whose toolbar it is
    std::uint32_t visible;
    std::uint16_t side, previous_side;  // 0 left, 1 top, 2 right, 3 bottom, 4 afloat
    std::int32_t offset, row;           // a row below 0: a new one behind the others
    std::int32_t x, y, width, height;   // afloat
    const char16_t* title;              // may be null
    std::uint16_t flags;
    std::uint32_t extra;  // kept for the caller. Not 0: nothing can be customized while it is there
};
static_assert(sizeof(toolbar_description) == 58);
// Bits of the flags. Without the first one a button that was clicked stays down.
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
    std::uintptr_t control;  // the name of its class, UTF-16, or the window that there is
    std::uint32_t style;
    std::int32_t width, height;  // 0: as wide as six buttons, as high as one
    std::uint16_t shown;         // the command that a button with an arrow stands for now
    std::uint32_t extra[2];
};
static_assert(sizeof(toolbar_control) == 34);

#pragma pack(pop)

// A code of WM_NOTIFY. The arrow of a button is pressed: whoever is told drops something down.
inline constexpr std::int32_t tool_arrow_pressed = 115;
struct tool_arrow_notice {
    NMHDR header;  // the number of the toolbar
    HWND owner;
    std::uint16_t toolbar, command;
    RECT place;  // on the screen
    std::uint16_t side;
};
static_assert(sizeof(tool_arrow_notice) == 56);
// A button with a colour is clicked, or a colour well has got a new one.
inline constexpr std::int32_t tool_colour_chosen = -1001;
struct tool_colour_notice {
    NMHDR header;
    std::uint64_t colour;
};
// A button with a text is clicked.
inline constexpr std::int32_t tool_text_chosen = -601;
struct tool_text_notice {
    NMHDR header;
    char16_t text[41];
    std::uint32_t value;
};
static_assert(offsetof(tool_text_notice, text) == 24 && offsetof(tool_text_notice, value) == 108);

// Heap and session may be null. `below` is what stays free at the lower edge, in pixels.
OV_EXPORT ToolBarSet* FN_ToolBarInit(shr_heap* heap, COB_THIS* session, HWND content, std::uint32_t below);
OV_EXPORT void FN_ToolBarUninit(ToolBarSet* set);
OV_EXPORT void FN_ToolBarShowText(ToolBarSet* set, std::uint32_t on);
OV_EXPORT void FN_ToolBarShowTips(ToolBarSet* set, std::uint32_t on);
OV_EXPORT std::uint32_t FN_ToolBarTextMode(ToolBarSet* set);
OV_EXPORT std::uint32_t FN_ToolBarTipsMode(ToolBarSet* set);
// Whether people may use the toolbars of hosts, in the whole process. At first they may.
OV_EXPORT void OV_EnableIDE(std::uint32_t on);
OV_EXPORT std::uint32_t OV_IsEnableIDE();
OV_EXPORT void FN_ToolBarSetFlags(ToolBarSet* set, std::uint16_t flags);  // takes none back
// What labels are written with, and for which text and picture there is room. Null and 0: the usual. Heights
// are those of fonts: below 0 without the room between lines.
OV_EXPORT void FN_ToolBarSetFont(ToolBarSet* set, const char16_t* face, std::int32_t height,
                                 const draw::picture* picture, const char16_t* text);
// The toolbars stand in another window from now on; the same one is told what happens.
OV_EXPORT void FN_ToolBarSetFrame(ToolBarSet* set, HWND frame);
OV_EXPORT void FN_ToolBarActivate(ToolBarSet* set, std::uint32_t active);  // captions of those that float
// Hidden toolbars keep their room.
OV_EXPORT void FN_ToolBarShowAll(ToolBarSet* set, std::uint32_t visible);
// On a painter that has this number, and so much further down.
OV_EXPORT void FN_ToolBarPaint(HWND bar, std::uint32_t device, std::int32_t down);
OV_EXPORT void FN_ToolBarSize(ToolBarSet* set);
// For a host inside of another program's window: an area in place of the frame's inside, from its corner on.
// The content is then moved by nobody but the host, which asks for the room that the toolbars take at each
// side.
OV_EXPORT void FN_ToolBarSizeRect(ToolBarSet* set, const RECT* area);
OV_EXPORT void FN_ToolBarBorderSpace(ToolBarSet* set, RECT* room);
// The toolbars of another sheet take the places of those that show now.
OV_EXPORT void FN_ToolSetActivate(ToolBarSet* set, HWND owner);
OV_EXPORT std::uint32_t FN_ToolSetDestroy(ToolBarSet* set, HWND owner);  // answers how many there were

OV_EXPORT std::uint16_t FN_ToolGroupCreate(ToolBarSet* set, const toolbar_description* described);
OV_EXPORT std::uint32_t FN_ToolGroupDestroy(ToolBarSet* set, std::uint16_t toolbar);
// Those that are not another sheet's, by their numbers. 0 behind the last one.
OV_EXPORT std::uint16_t FN_ToolGroupFirst(ToolBarSet* set);
OV_EXPORT std::uint16_t FN_ToolGroupNext(ToolBarSet* set, std::uint16_t before);
OV_EXPORT HWND FN_ToolGroupFind(ToolBarSet* set, std::uint16_t toolbar);  // the window that shows it
// The title stays the set's.
OV_EXPORT void FN_ToolGroupInfo(ToolBarSet* set, std::uint16_t toolbar, toolbar_description* described);
OV_EXPORT std::uint32_t FN_ToolGroupRemove(ToolBarSet* set, std::uint16_t toolbar);  // its items
OV_EXPORT void FN_ToolGroupMove(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t side);
// With `insert`, the toolbars from that row on make room for it.
OV_EXPORT void FN_ToolGroupSetRow(ToolBarSet* set, std::uint16_t toolbar, std::int32_t row,
                                  std::int32_t offset, std::uint32_t insert);
OV_EXPORT void FN_ToolGroupSetClass(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t kind);
OV_EXPORT void FN_ToolGroupShow(ToolBarSet* set, std::uint16_t toolbar, std::uint32_t visible);
OV_EXPORT void FN_ToolGroupSetCaption(ToolBarSet* set, std::uint16_t toolbar, const char16_t* title);
OV_EXPORT void FN_ToolGroupEnable(ToolBarSet* set, std::uint16_t toolbar, std::uint32_t enable);
OV_EXPORT void FN_ToolGroupItemEnable(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t command,
                                      std::uint32_t enable);
OV_EXPORT void FN_ToolGroupReset(ToolBarSet* set, std::uint16_t toolbar);  // lets go all buttons

// The text is "label,tip". A null picture: that of the command, as far as another button has one.
OV_EXPORT std::uint32_t FN_ToolItemAddBitmap(ToolBarSet* set, std::uint16_t toolbar, std::uint16_t command,
                                             const char16_t* text, const draw::picture* picture);
// A file, or a name such as "Save!".
OV_EXPORT std::uint32_t FN_ToolItemAddBitmapByPath(ToolBarSet* set, std::uint16_t toolbar,
                                                   std::uint16_t command, const char16_t* text,
                                                   const char16_t* picture);
OV_EXPORT std::uint32_t FN_ToolItemAddControl(ToolBarSet* set, std::uint16_t toolbar,
                                              const toolbar_control* described, const char16_t* text);
// In the order of the toolbars; the next one after a window that was answered before.
OV_EXPORT HWND FN_ToolItemHwndFirst(ToolBarSet* set, HWND owner, std::uint16_t command);
OV_EXPORT HWND FN_ToolItemHwndNext(ToolBarSet* set, HWND owner, std::uint16_t command, HWND before);

inline constexpr std::uint32_t tool_is_down = 1, tool_is_disabled = 2, tool_is_checked = 4;
OV_EXPORT std::uint32_t FN_ToolItemGetState(ToolBarSet* set, HWND owner, std::uint16_t command);
// Answers the state before.
OV_EXPORT std::uint32_t FN_ToolItemSetState(ToolBarSet* set, HWND owner, std::uint16_t command,
                                            std::uint32_t state);
// The button, in the toolbars of all owners if that is null, is another one from now on.
OV_EXPORT void FN_ToolItemReplace(ToolBarSet* set, HWND owner, std::uint16_t command, std::uint16_t by,
                                  const char16_t* text);
// As scripts write colours.
OV_EXPORT std::uint32_t FN_ToolItemGetColor(ToolBarSet* set, HWND owner, std::uint16_t command);
OV_EXPORT void FN_ToolItemSetColor(ToolBarSet* set, HWND owner, std::uint16_t command, std::uint32_t colour);
// The button stands for another command from now on, with its picture, and with its text unless that is null.
OV_EXPORT void FN_ToolItemSetItem(ToolBarSet* set, HWND owner, std::uint16_t command, std::uint16_t shown,
                                  const char16_t* text);
// What a button of the kind `tool_text` stands for, up to 40 letters.
OV_EXPORT void FN_ToolItemSetText(ToolBarSet* set, HWND owner, std::uint16_t command, const char16_t* text,
                                  std::uint32_t value);

// For windows that draw buttons themselves. Width in the lower half, height in the upper one.
OV_EXPORT std::uint32_t FN_ToolItemGetExtents(ToolBarSet* set);
// A picture of a whole button, which the caller deletes: that of an even command, pressed with the odd one
// behind it, and from 700 to 819 with an arrow.
OV_EXPORT draw::picture* FN_ToolItemGetBitmap(ToolBarSet* set, std::uint16_t command, const char16_t* text,
                                              const draw::picture* picture);
// On a painter that has this number: a button with a picture such as "Save!", or of a file.
OV_EXPORT void FN_ToolItemDrawStock(ToolBarSet* set, std::uint32_t device, std::int32_t x, std::int32_t y,
                                    const char16_t* picture);
// Sends the message with each name that there is, such as "Save!", as second parameter. Answers one more than
// there are.
OV_EXPORT std::uint32_t FN_ToolItemListStock(ToolBarSet* set, HWND window, std::uint32_t message);
