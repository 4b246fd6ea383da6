// Draws buttons without needing their windows: `view` has all that the picture of a button depends on.
#pragma once

#include <string>

#include "draw/painter.h"
#include "gui/controls/button/button.h"
#include "gui/theme/theme.h"

namespace gui::button {

inline constexpr int picture_margin = 3;  // around the picture of a button

struct view {
    std::uint32_t style = 0;
    draw::rectangle area;
    std::u16string text;
    const draw::font* font = nullptr;
    draw::colour ink, ground = draw::transparent;  // of the text and the background
    int text_transparency = 0;
    bool right_to_left = false;
    theme::state how = theme::state::normal;
    edge inner_edge = edge::none;
    int frame = 0;  // of an animated picture
};

std::uint32_t kind_of(std::uint32_t style);  // its low four bits
bool is_check_box(std::uint32_t kind);
bool is_radio_button(std::uint32_t kind);
bool is_push_button(std::uint32_t kind);

void paint(draw::painter&, const view&, const face&);
// The picture that a face shows; null for a face without one.
const draw::picture* shown_picture(const face&, bool enabled);

}  // namespace gui::button
