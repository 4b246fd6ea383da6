// The button at the right end of a field that drops something down, or the two that step its value.
#pragma once

#include "gui/theme/theme.h"

namespace gui {

inline constexpr int button_width = 17;
// Milliseconds until a held button steps again: the first time, and from then on.
inline constexpr std::uint32_t first_repeat = 400, repeat = 80;

// Paints two buttons that step a value. `pressed`: above 0 the upper one, below 0 the lower one.
inline void paint_steps(draw::painter& on, const draw::rectangle& area, theme::state how, int pressed) {
    const int middle = (area.top + area.bottom) / 2;
    theme::paint(on, theme::part::spin_up, how | theme::when(pressed > 0, theme::state::pressed),
                 {area.left, area.top, area.right, middle});
    theme::paint(on, theme::part::spin_down, how | theme::when(pressed < 0, theme::state::pressed),
                 {area.left, middle, area.right, area.bottom});
}

}  // namespace gui
