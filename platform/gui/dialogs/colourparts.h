// Two controls of the colour dialog: "swatches", a table of colours to choose one of, and "spectrum", a field
// of all hues with more and less of each. The user's changes are told as BN_CLICKED, a double click as
// BN_DBLCLK.
#pragma once

#include <span>

#include "draw/colour.h"
#include "gui/window.h"

namespace gui {

struct tone {
    double hue = 0;                  // 0 to 360
    double strength = 0, light = 0;  // 0 to 1

    static tone of(draw::colour ink);
    draw::colour ink() const;
    std::u16string name() const;  // for those who don't see it: "dark blue, #203070"
};

namespace swatches {

inline constexpr int side = 22, columns = 8;
void show(HWND window, std::span<const draw::colour> colours);
int chosen(HWND window);              // -1: none
void choose(HWND window, int which);  // without a notification

}  // namespace swatches

namespace spectrum {

tone chosen(HWND window);
void choose(HWND window, const tone& which);  // without a notification

}  // namespace spectrum

}  // namespace gui
