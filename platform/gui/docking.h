// Docked sheets: the sheets of a frame whose area the user divides. Documents share the middle as tabs,
// panels stand at the sides, alone or as tabs of each other, and any sheet may float in a window of its own.
// The user drags them by their titles.
//
// Sheets lie in a child window of the frame, of class "dockarea". It answers the same messages as the
// "mdiclient" of `frames.h`, and frame and sheets use the two procedures declared there. A sheet has no
// border of its own and always fills its place.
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
    panel,     // at a side of the whole area, or of the sheet `beside`
    tab,       // in the group of the sheet `beside`; without one like `document`
    floating,
    restored,  // where the restored layout has it, else like `document`
};

struct wish {
    way how = way::document;
    side where = side::left;
    HWND beside = nullptr;      // another sheet
    std::u16string kind, name;  // identify the sheet in a saved layout
    bool can_be_panel = false;  // a document that the user may also dock at a side
};

// Opens a sheet, as WM_MDICREATE does for documents. Returns null when no sheet was made.
HWND open(HWND area, const MDICREATESTRUCTW& sheet, const wish& where);
void set_name(HWND sheet, std::u16string_view name);

enum class state : unsigned char { none, document, panel, floating };
state state_of(HWND sheet);

// Returns the top-level window around a window; for a floating sheet the frame that owns it.
HWND frame_around(HWND window);

// Returns the layout as a text for the program to keep. It does not hold the sheets themselves: after
// `restore` the program opens each of the listed ones again, as `restored`.
std::u16string save(HWND area);
struct saved_sheet {
    std::u16string kind, name;
};
// Takes over a saved layout and lists its sheets. Nothing for other texts, or while there are sheets.
std::optional<std::vector<saved_sheet>> restore(HWND area, std::u16string_view layout);
// Gives up the places that `restore` keeps for sheets which have not been opened again.
void forget_missing(HWND area);

}  // namespace gui::docking
