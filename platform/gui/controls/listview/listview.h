// List views: rows as icons, small icons, a list, or a report with several columns below a header. Rows and
// columns count from 0; column 0 is the label, which all views show.
//
// The messages are those that programs know, with the records below; their texts have any length. A row may
// leave its text to the parent, which is then asked by LVN_GETDISPINFOW when the row comes into view; the
// parent may fill the buffer that it gets or point to a text of its own. The calls in `list_view` are
// simpler, and send these messages.
//
// The parent is told of every row that is added, changed or removed, also while the list is destroyed. Rows
// and columns can't be added or removed while the parent is told of a removal, or while `sort` compares rows.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "draw/picturelist.h"
#include "draw/text.h"
#include "gui/window.h"

#include "gui/controls/listview/listview.def"

namespace gui {

inline constexpr std::uint32_t LVIF_TEXT = 1, LVIF_IMAGE = 2, LVIF_PARAM = 4, LVIF_STATE = 8;
// The state of a row: four bits, then the numbers of its overlay and its state picture, from 1 on.
inline constexpr std::uint32_t LVIS_FOCUSED = 1, LVIS_SELECTED = 2, LVIS_CUT = 4, LVIS_DROPHILITED = 8,
                               LVIS_OVERLAYMASK = 0xF00, LVIS_STATEIMAGEMASK = 0xF000;
struct LVITEMW {
    std::uint32_t mask;
    std::int32_t iItem, iSubItem;
    std::uint32_t state, stateMask;
    char16_t* pszText;  // the buffer, when the text is asked for
    std::int32_t cchTextMax, iImage;
    std::intptr_t lParam;
};
inline char16_t* const LPSTR_TEXTCALLBACKW = reinterpret_cast<char16_t*>(std::intptr_t{-1});

inline constexpr std::uint32_t LVCF_FMT = 1, LVCF_WIDTH = 2, LVCF_TEXT = 4;
inline constexpr std::int32_t LVCFMT_LEFT = 0, LVCFMT_RIGHT = 1, LVCFMT_CENTER = 2;
struct LVCOLUMNW {
    std::uint32_t mask;
    std::int32_t fmt, cx;
    char16_t* pszText;
    std::int32_t cchTextMax;
};

inline constexpr std::uint32_t LVFI_STRING = 2, LVFI_PARTIAL = 8, LVFI_WRAP = 0x20;
struct LVFINDINFOW {
    std::uint32_t flags;
    const char16_t* psz;
};

inline constexpr std::uint32_t LVNI_ABOVE = 0x100, LVNI_BELOW = 0x200, LVNI_TOLEFT = 0x400,
                               LVNI_TORIGHT = 0x800;

struct LVHITTESTINFO {
    POINT pt;
    std::uint32_t flags;
    std::int32_t iItem, iSubItem;
};

// Kinds of pictures, for LVM_SETIMAGELIST and others.
inline constexpr int LVSIL_NORMAL = 0, LVSIL_SMALL = 1, LVSIL_STATE = 2;

// Extended styles beside those of listview.def.
inline constexpr std::uint32_t LVS_EX_GRIDLINES = 1, LVS_EX_TRACKSELECT = 8, LVS_EX_HEADERDRAGDROP = 0x10,
                               LVS_EX_FULLROWSELECT = 0x20, LVS_EX_ONECLICKACTIVATE = 0x40,
                               LVS_EX_TWOCLICKACTIVATE = 0x80, LVS_EX_UNDERLINEHOT = 0x800,
                               LVS_EX_UNDERLINECOLD = 0x1000;

struct NMLISTVIEW {
    NMHDR hdr;
    std::int32_t iItem, iSubItem;
    std::uint32_t uNewState, uOldState, uChanged;
    POINT ptAction;
    std::intptr_t lParam;
};
struct NMLVDISPINFOW {
    NMHDR hdr;
    LVITEMW item;
};
struct NMLVKEYDOWN {
    NMHDR hdr;
    std::uint16_t wVKey;
    std::uint32_t flags;
};

namespace list_view {

struct column {
    std::u16string title;
    int width = 100;
    draw::align across = draw::align::left;
};
// Returns the place of the new column, or -1.
int insert_column(HWND window, int place, const column&);
bool set_column(HWND window, int place, const column&);
std::optional<column> column_at(HWND window, int place);
int count_columns(HWND window);
// Gives the column the width that the others and the scroll bar leave, also when the bar is still to come.
void stretch_column(HWND window, int place, int least);

// Tabs part the text into columns. Pictures count from 0.
int insert(HWND window, int row, std::u16string_view texts, int picture = -1, std::intptr_t data = 0);
std::u16string text(HWND window, int row, int column);
bool set_text(HWND window, int row, int column, std::u16string_view text);
int first_chosen(HWND window);  // a row, or -1
void mark(HWND window, int row, std::uint32_t states = LVIS_FOCUSED | LVIS_SELECTED);
// Returns the place for a new row. Sorts the rows by their labels before, if they aren't in order.
int place_for(HWND window, std::u16string_view texts, bool down);
// Whether the rows are unchanged since a comparison has sorted them.
bool are_compared(HWND window);

// Equal rows keep their order. Texts compare as people order them, without regard to case; when those of the
// column are equal, the columns behind it decide.
struct order {
    int column = 0;
    bool down = false;
    // Compares rows, instead of their texts: below 0 when a comes before b. Rows have their old numbers.
    std::function<int(int a, int b)> compare;
};
bool sort(HWND window, const order&);  // sends LVM_SORTITEMS with its address

void set_pictures(HWND window, int kind, std::shared_ptr<draw::picture_list>);
std::shared_ptr<draw::picture_list> pictures(HWND window, int kind);
// Sets the picture of an overlay, in both sizes of pictures. Overlays count from 1.
void set_overlay(HWND window, int number, int picture);

}  // namespace list_view

}  // namespace gui
