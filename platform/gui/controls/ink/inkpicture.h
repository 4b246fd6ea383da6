// Ink pictures: a sheet that people draw on with a pen or the mouse, over a picture.
//
// What they do is told by WM_NOTIFY, and by BN_CLICKED when they press. INN_GESTURE (NMINKGESTURE) and
// INN_STROKE come when the pen is lifted. Another answer than 0 refuses: then the gesture is ink like any
// other, and the stroke, which is on the sheet already, is taken away again. INN_SELCHANGING and
// INN_SELCHANGED tell what is selected, INN_SIZE that the control has another size. Changes of the ink and
// the end of the focus are also told as edits do it, by EN_CHANGE and EN_KILLFOCUS.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "gui/window.h"
#include "ink/files.h"
#include "ink/sheet.h"

namespace gui::ink_picture {

// Programs know the numbers of these three types.
enum class collects : std::uint8_t { ink, gestures, both };
enum class mode : std::uint8_t { draw, erase, select };
enum class fit : std::uint8_t {
    control,  // the control takes the picture's size
    centred,
    corner,
    stretched
};

struct settings {
    ink::pen pen;
    bool takes_pen = true;
    bool shows_while_drawn = true;
    bool always_readable = false;  // ink without contrast to the ground is shown in another colour
    bool auto_erase = false;       // the other end of the pen erases
    bool shows_tool = true;        // the pointer looks like the tool
    ink_picture::collects collects = collects::ink;
    ink_picture::mode mode = mode::draw;
    ink::eraser eraser = ink::eraser::strokes;
    int eraser_width = 212;  // 0.01 mm
    draw::size margin;       // at the edges, without ink
    ink_picture::fit fit = fit::control;
};
void set(HWND window, const settings&);

std::span<const ink::stroke> strokes(HWND window);
void show(HWND window, std::vector<ink::stroke>);
void show_picture(HWND window, std::shared_ptr<const draw::picture>);  // null: none
bool is_drawing(HWND window);
bool has_selection(HWND window);  // whether ink is selected; the Escape key then ends the selection
// Returns what the control shows, for files. It lasts until the next message.
ink::view view(HWND window);

}  // namespace gui::ink_picture
