// How everything looks: the one place that knows colours, corners, lines and marks. Code that draws a
// control, a menu or a frame names its parts and their states, and writes the texts itself in the colour from
// `text_colour`.
//
//     theme::paint(painter, theme::part::header, theme::state::hot, cell);
//     painter.write(cell.shrunk(6, 0), title, font, theme::text_colour(theme::part::header));
#pragma once

#include <cstdint>
#include <memory>

#include "draw/colour.h"
#include "draw/font.h"
#include "draw/geometry.h"
#include "draw/painter.h"

namespace gui::theme {

enum class part : std::uint8_t {
#define OV_PART(name) name,
#include "gui/theme/parts.def"
#undef OV_PART
};

// States are joined with |.
enum class state : std::uint16_t {
    normal = 0,
    hot = 1,  // under the pointer
    pressed = 2,
    disabled = 4,
    focused = 8,
    checked = 16,
    mixed = 32,
    chosen = 64,
    standard = 128,
    inactive = 256,
    read_only = 512,
    mirrored = 1024,  // in a window that is laid out from the right
};
constexpr state operator|(state a, state b) {
    return static_cast<state>(static_cast<unsigned>(a) | static_cast<unsigned>(b));
}
constexpr state& operator|=(state& a, state b) { return a = a | b; }
constexpr bool operator&(state a, state b) {
    return (static_cast<unsigned>(a) & static_cast<unsigned>(b)) != 0;
}
constexpr state when(bool holds, state then) { return holds ? then : state::normal; }

void paint(draw::painter& on, part what, state how, const draw::rectangle& area);
// Draws a field with a background colour of its own, or only the frame of a field that draws its background.
void paint_field(draw::painter& on, state how, const draw::rectangle& area, draw::colour ground);
void paint_field_frame(draw::painter& on, state how, const draw::rectangle& area, draw::colour ground);
// Returns the background of a field that is disabled: white would mean that something can be filled in. A
// colour of the field's own stays.
draw::colour ground_of_disabled_field(draw::colour usual);
draw::colour text_colour(part what, state how = state::normal);
// Whether a part of a menu is drawn on the accent colour, as the marked item is.
bool has_accent(part what, state how);

// The size of a check or radio mark, a slider's thumb, a scroll button or the size grip; the thickness of a
// field's frame or a slider's groove. Other parts have none of their own.
draw::size size_of(part what);

// The colours from which all parts are drawn. A program's theme has its own; themefile.h reads it.
struct palette {
#define OV_COLOUR(name, rgb) draw::colour name;
#include "gui/theme/colours.def"
#undef OV_COLOUR

    friend bool operator==(const palette&, const palette&) = default;
};
// Returns the colours for painting: look::colours of the window that is being painted, else the program's.
const palette& colours();
const palette& built_in_colours();
const palette& program_colours();
void set_program_colours(const palette& kept);
// Returns a copy that never changes and stays until the process ends. Equal palettes share one.
const palette& keep(const palette& given);

// Sets the colours for painting on this thread, for as long as the object lives. Null changes nothing.
class with_colours {
  public:
    explicit with_colours(const palette* chosen);
    ~with_colours();
    with_colours(const with_colours&) = delete;

  private:
    const palette* before_;
};

draw::colour system_colour(int number);  // a COLOR_ number; black for an unknown one
// Takes a colour as programs give it: 0x00BBGGRR, or a name of programcolours.h.
draw::colour colour_of_program(std::uint32_t number);

// The font of controls and texts that name none of their own.
const std::shared_ptr<const draw::font>& usual_font();
const std::shared_ptr<const draw::font>& caption_font();

}  // namespace gui::theme
