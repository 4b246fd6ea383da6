// Buttons, labels and pictures: one kind of window, "button", told apart by the low four bits of the style.
//
// A push button (0, BS_DEFPUSHBUTTON), a box to check, a radio button and a group box draw themselves.
// BS_OWNERDRAW is drawn as one of the calls below says, and without any by the parent, which gets
// WM_DRAWITEM. A click counts when the button is released inside; the space key and BM_CLICK do the same. It
// is told as BN_CLICKED.
//
// The calls here are for the thread of the window.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "draw/colour.h"
#include "draw/painter.h"
#include "draw/picture.h"
#include "draw/text.h"
#include "gui/window.h"

#include "gui/controls/button/button.def"

namespace gui::button {

// Where the text stands, beside the BS_ numbers that programs store.
inline constexpr std::uint32_t BS_LEFT = 0x0100, BS_RIGHT = 0x0200, BS_CENTER = 0x0300, BS_MULTILINE = 0x2000;
inline constexpr std::uint32_t BST_CHECKED = 1, BST_INDETERMINATE = 2, BST_PUSHED = 4, BST_FOCUS = 8;

// Whether a window is a button of any kind, and whether it is a push button.
bool is_button(HWND window);
bool is_push_button(HWND window);

// A push button without a face, until the pointer is over it.
void draw_flat(HWND window);

// A text of several lines.
struct label {
    draw::align across = draw::align::left;
    bool embossed = false;               // while it is disabled
    bool focus_frame = false;            // shows that it has the focus
    std::optional<draw::colour> border;  // of the line that WS_BORDER gives
};
void draw_as(HWND window, const label&);

struct image {
    std::shared_ptr<const draw::picture> picture;  // null: a dotted outline
    bool original_size = false;                    // else as large as the control
    bool inverted = false, greyed = false;
    bool focus_frame = false;
};
void draw_as(HWND window, const image&);

// What `paint` draws into the area. It is called for as long as the window has this face.
struct drawing {
    std::function<void(draw::painter&, const draw::rectangle&)> paint;
    bool focus_frame = false;
};
void draw_as(HWND window, const drawing&);

// A push button with a picture below its text.
struct picture_button {
    std::shared_ptr<const draw::picture> picture, disabled_picture;  // the second one may be null
    bool original_size = false, greyed = false, flat = false;
    bool standard = false;  // the Enter key presses it
    draw::align across = draw::align::left;
    enum class lines : unsigned char { several, top, middle, bottom } down = lines::several;
    std::optional<draw::colour> text, ground;  // other than usual
};
void draw_as(HWND window, const picture_button&);

// The outer size that shows the picture of an image or a picture button as it is; {} when there is none.
draw::size natural_size(HWND window);

// An edge inside boxes to check, radio buttons and labels; a group box has it in place of its line.
enum class edge : unsigned char { none, lowered, raised };
void set_edge(HWND window, edge);

}  // namespace gui::button
