// Buttons, labels and pictures are windows of one class, "button". The low four bits of the style tell which.
//
// Push buttons (0, BS_DEFPUSHBUTTON), check boxes, radio buttons and group boxes draw themselves. A
// BS_OWNERDRAW button looks as `draw_as` has told it; without such a call the parent draws it
// and gets WM_DRAWITEM. The parent gets BN_CLICKED when the pointer's button is released inside, and after
// the space key and BM_CLICK.
//
// Only the thread of the window may call these functions.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <variant>

#include "draw/colour.h"
#include "draw/painter.h"
#include "draw/picture.h"
#include "draw/text.h"
#include "gui/window.h"

#include "gui/controls/button/button.def"

namespace gui::button {

// Where the text stands, and whether it may have several lines. button.def has the other styles.
inline constexpr std::uint32_t BS_LEFT = 0x0100, BS_RIGHT = 0x0200, BS_CENTER = 0x0300, BS_MULTILINE = 0x2000;
inline constexpr std::uint32_t BST_CHECKED = 1, BST_INDETERMINATE = 2, BST_PUSHED = 4, BST_FOCUS = 8;

// Whether a window is a button of any kind, and whether it is a push button.
bool is_button(HWND window);
bool is_push_button(HWND window);

// A push button that shows no face until the pointer is over it.
struct flat_face {};

// A text of several lines.
struct label {
    draw::align across = draw::align::left;
    bool embossed = false;               // only while the label is disabled
    bool focus_frame = false;            // shows that it has the focus
    std::optional<draw::colour> border;  // of the line that WS_BORDER gives
};

struct image {
    std::shared_ptr<const draw::picture> picture;  // null: a dotted outline
    bool original_size = false;                    // false: scaled to the size of the control
    bool inverted = false, greyed = false;
    bool focus_frame = false;
};

// A face that `paint` draws into the area. The function is kept for as long as the window has this face.
struct drawing {
    std::function<void(draw::painter&, const draw::rectangle&)> paint;
    bool focus_frame = false;
};

// A push button with a picture behind its text or beside it.
struct picture_button {
    std::shared_ptr<const draw::picture> picture, disabled_picture;  // disabled_picture may be null
    bool original_size = false, greyed = false, flat = false;
    bool standard = false;  // the Enter key presses it
    draw::align across = draw::align::left;
    enum class lines : unsigned char { several, top, middle, bottom } down = lines::several;
    std::optional<draw::colour> text, ground;  // null: the theme's colours
};

using face = std::variant<std::monostate, flat_face, label, image, drawing, picture_button>;
void draw_as(HWND window, face);

// Returns the outer size at which an image or picture button shows its picture unscaled; {} without one.
draw::size natural_size(HWND window);

// An edge inside check boxes, radio buttons and labels; a group box has it in place of its line.
enum class edge : unsigned char { none, lowered, raised };
void set_edge(HWND window, edge);

}  // namespace gui::button
