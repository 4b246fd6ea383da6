// How everything looks: the one place that knows colours, corners, lines and marks. Whatever draws a control,
// a menu or a frame names its parts and their states, and writes the texts itself in the colour that
// `text_colour` answers.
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
    mirrored = 1024,  // in a window that counts from the right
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
// A field whose ground has a colour of its own, and the frame alone of one that draws its ground itself.
void paint_field(draw::painter& on, state how, const draw::rectangle& area, draw::colour ground);
void paint_field_frame(draw::painter& on, state how, const draw::rectangle& area, draw::colour ground);
// White means that something can be filled in, so a disabled field has another ground; colours of its own
// stay.
draw::colour ground_of_disabled_field(draw::colour usual);
draw::colour text_colour(part what, state how = state::normal);
// Whether a part of a menu stands on the accent colour, as the marked item does.
bool has_accent(part what, state how);

// The room that a mark, an arrow or a button of fixed size wants; for a bar its thickness. {} when the part
// takes what it gets.
draw::size size_of(part what);

// The colours behind it all. A theme of a program has others; themefile.h reads it.
struct palette {
#define OV_COLOUR(name, rgb) draw::colour name;
#include "gui/theme/colours.def"
#undef OV_COLOUR

    friend bool operator==(const palette&, const palette&) = default;
};
// The colours in force: those of the window that is being painted (look::colours), else the program's.
const palette& colours();
const palette& built_in_colours();
const palette& program_colours();
void set_program_colours(const palette& kept);
// Palettes never change, and stay until the process ends. Equal ones are the same.
const palette& keep(const palette& given);

// Until its end these colours are in force on the thread. Null changes nothing.
class with_colours {
  public:
    explicit with_colours(const palette* chosen);
    ~with_colours();
    with_colours(const with_colours&) = delete;

  private:
    const palette* before_;
};

draw::colour system_colour(int number);  // a COLOR_ number; black for an unknown one
// As programs give them: 0x00BBGGRR, or a name of programcolours.h.
draw::colour colour_of_program(std::uint32_t number);

// The font of whatever names none of its own.
const std::shared_ptr<const draw::font>& usual_font();
const std::shared_ptr<const draw::font>& caption_font();

}  // namespace gui::theme
