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

// A part fills its area. Marks and arrows keep their size and stand in the middle of it.
enum class part : std::uint8_t {
    // Grounds
    face,       // of forms and dialogs
    window,     // of what holds text or rows
    workspace,  // behind inner windows

    // Buttons
    button,       // `standard`: the one that the return key presses
    flat_button,  // shows its face only under the pointer
    check_mark,   // with its box: `checked`, `mixed`
    radio_mark,
    group_frame,  // whoever writes its title leaves out what lies behind it
    link,         // no ground; has a text colour

    // Frames, 2 units wide, around an area that somebody else has filled
    field_frame,  // of edits, lists, pickers
    thin_frame,   // 1 unit

    // What stands in a field
    field,        // ground and frame in one
    drop_button,  // opens a list or a calendar
    spin_up,
    spin_down,
    selected_text,  // ground behind selected letters

    // Scroll bars. Tracks and thumbs lie as their area does; see also `scrollbar.h`
    scroll_track,
    scroll_thumb,
    scroll_up,
    scroll_down,
    scroll_left,
    scroll_right,
    scroll_corner,  // where two bars meet

    // Lists, trees, calendars
    row,  // `chosen`, `hot`; `inactive`: its list has not the focus. Draws nothing when it is none of these
    grid_line,
    header,
    sorted_up,
    sorted_down,
    tree_closed,
    tree_open,
    tree_line,    // dotted, along the longer side of its area
    drop_line,    // where something dragged would be put
    rubber_band,  // around what the pointer chooses
    day,          // `chosen`, `hot`; `standard`: today

    // Tabs by the side of the page that they stand on. A `chosen` one is joined to its page
    tab_top,
    tab_bottom,
    tab_left,
    tab_right,
    tab_page,

    // Ranges. They lie as their area does
    progress_track,
    progress_bar,
    slider_groove,
    slider_range,
    slider_thumb,
    slider_tick,

    // Menus and bars of tools
    menu_bar,
    menu_bar_item,
    menu,  // ground and frame of an open one
    menu_item,
    menu_check,
    menu_radio,
    menu_arrow,
    menu_separator,
    tool_bar,
    tool_button,
    tool_drop_button,
    tool_separator,  // lies across the longer side of the bar: give it the room between two buttons
    tool_grip,
    status_bar,
    status_field,
    size_grip,

    // Inner windows and docked ones; `inactive`
    window_frame,
    caption,
    caption_close,
    caption_minimise,
    caption_maximise,
    caption_restore,
    caption_help,
    caption_pin,
    splitter,

    tip,
    focus,  // around what has it and shows it in no other way
    arrow_up,
    arrow_down,
    arrow_left,
    arrow_right,
    cross,

    last = cross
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
draw::colour text_colour(part what, state how = state::normal);

// The room that a mark, an arrow or a button of fixed size wants; for a bar its thickness. {} when the part
// takes what it gets.
draw::size size_of(part what);

// The colours behind it all, which an application's own theme would replace.
struct palette {
#define OV_COLOUR(name, rgb) draw::colour name;
#include "gui/theme/colours.def"
#undef OV_COLOUR
};
const palette& colours();
draw::colour system_colour(int number);  // a COLOR_ number; black for an unknown one

// Of whatever names no font of its own.
const std::shared_ptr<const draw::font>& usual_font();
const std::shared_ptr<const draw::font>& caption_font();

}  // namespace gui::theme
