// Tree views. Each item has a number, from 1 on; the one that was freed last is given out first. 0 stands for
// what all items of the first level belong to.
//
// The messages are those that programs know. They name items by their numbers and have the records below. The
// parent is told of every selection, and of every item that goes, also while the tree is destroyed. While it
// is told of one that goes, and while a comparison runs, nothing can be added, removed or sorted.
//
// TVM_EXPAND sends no notification. The user, and `expand`, ask by TVN_ITEMEXPANDINGW and tell by
// TVN_ITEMEXPANDEDW.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "draw/picturelist.h"
#include "gui/window.h"

#include "gui/controls/treeview/treeview.def"

namespace gui {

// The states of an item, and then the number of an overlay and of a state picture, from 1 on.
inline constexpr std::uint32_t TVIS_SELECTED = 0x02, TVIS_CUT = 0x04, TVIS_DROPHILITED = 0x08,
                               TVIS_BOLD = 0x10, TVIS_EXPANDED = 0x20, TVIS_EXPANDEDONCE = 0x40,
                               TVIS_OVERLAYMASK = 0xF00, TVIS_STATEIMAGEMASK = 0xF000;
inline constexpr std::uint32_t TVE_COLLAPSE = 1, TVE_EXPAND = 2, TVE_TOGGLE = 3;
// What TVM_GETNEXTITEM looks for and TVM_SELECTITEM sets.
inline constexpr std::uint32_t TVGN_ROOT = 0, TVGN_NEXT = 1, TVGN_PREVIOUS = 2, TVGN_PARENT = 3,
                               TVGN_CHILD = 4, TVGN_FIRSTVISIBLE = 5, TVGN_NEXTVISIBLE = 6,
                               TVGN_PREVIOUSVISIBLE = 7, TVGN_DROPHILITE = 8, TVGN_CARET = 9;
inline constexpr int TVSIL_NORMAL = 0, TVSIL_STATE = 2;

struct TVHITTESTINFO {
    POINT pt;
    // 1: nowhere, 2: picture, 4: label, 8: before the label, 0x10: button, 0x20: behind the label, 0x40: mark
    std::uint32_t flags;
    std::int32_t item;
};

struct NMTREEVIEW {
    NMHDR hdr;
    std::uint32_t action;  // TVE_ when it opens or closes; for selections 1: by pointer, 2: by key
    std::int32_t old_item, new_item;
    std::uint32_t state;  // of new_item, or of old_item when there is no new one
    std::intptr_t data;   // of the same item
    POINT at;
};
struct NMTVLABEL {
    NMHDR hdr;
    std::int32_t item;
    const char16_t* text;  // null: the user has given up
};
struct NMTVKEYDOWN {
    NMHDR hdr;
    std::uint16_t wVKey;
    std::uint32_t flags;
};

namespace tree_view {

struct item {
    std::u16string label;
    int picture = -1, selected_picture = -1;
    std::uint32_t state = 0;  // TVIS_ bits
    bool children = false;    // shows a button even before the item has children
    std::intptr_t data = 0;
};

struct order {
    bool down = false;
    bool all = false;  // also the items below
    // Compares items, instead of their labels: below 0 when a comes before b.
    std::function<int(int a, int b)> compare;
};

enum : int { first = -1, last = -2 };
struct insertion {  // of TVM_INSERTITEMW
    int parent, after;
    const item* what;
    const order* sorted;  // null: it stands where `after` tells
};

// Returns the number of the new item, or 0.
int insert(HWND window, int parent, int after, const item&);
int insert(HWND window, int parent, const order&, const item&);  // among sorted items
std::optional<item> get(HWND window, int number);
bool set(HWND window, int number, const item&);
int next(HWND window, std::uint32_t relation, int number = 0);
int level(HWND window, int number);  // from 1 on; 0: no such item
bool sort(HWND window, int parent, const order&);
bool expand(HWND window, int number, bool open);
void expand_all(HWND window, int number);  // and what lies in it

void set_pictures(HWND window, int kind, std::shared_ptr<draw::picture_list>);
std::shared_ptr<draw::picture_list> pictures(HWND window, int kind);
void set_overlay(HWND window, int number, int picture);

}  // namespace tree_view

}  // namespace gui
