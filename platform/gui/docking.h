// Docked sheets: the sheets of a frame whose area the user divides. Documents share the middle as tabs,
// panels stand at the sides, alone or as tabs of each other, and any sheet may float in a window of its own.
// The user drags them by their titles.
//
// They stand in a child of the frame of class "dockarea", which answers the same messages as the one of
// `frames.h`; frame and sheets use the same two procedures. A sheet has no frame of its own and always fills
// its place.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "gui/frames.h"

namespace gui::docking {

enum class side : unsigned char { left, top, right, bottom };

enum class way : unsigned char {
    document,  // a tab among the documents
    panel,     // at a side: of all, or of another sheet
    tab,       // of another sheet's group; without one as a document
    floating,
    restored,  // where a saved layout has it, else as a document
};

struct wish {
    way how = way::document;
    side where = side::left;
    HWND beside = nullptr;      // another sheet
    std::u16string kind, name;  // by these a saved layout knows it
    bool can_be_panel = false;  // a document that the user may also dock at a side
};

// As WM_MDICREATE does, which makes documents. Null without a new sheet.
HWND open(HWND area, const MDICREATESTRUCTW& sheet, const wish& where);
void set_name(HWND sheet, std::u16string_view name);

enum class state : unsigned char { none, document, panel, floating };
state state_of(HWND sheet);

// The top-level window around a window, or its frame when that only holds floating sheets.
HWND frame_around(HWND window);

// The layout as a text, for programs to keep. The sheets themselves are the program's matter: after `restore`
// it opens those that it is told, each as `restored`.
std::u16string save(HWND area);
struct saved_sheet {
    std::u16string kind, name;
};
// Nothing for what is no layout, or while there are sheets.
std::optional<std::vector<saved_sheet>> restore(HWND area, std::u16string_view layout);
// Gives up the places that `restore` keeps for sheets which have not been opened again.
void forget_missing(HWND area);

}  // namespace gui::docking
