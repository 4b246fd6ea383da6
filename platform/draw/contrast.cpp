/*
 * Measures contrast as a ratio of two lightnesses and mixes inks by it. `readable` tries mixtures
 * in steps of 10 percent, and `readable_ink` builds on its result.
 */
#include "draw/contrast.h"

#include <algorithm>
#include <cmath>

namespace draw {

namespace {

// Returns how light the user sees a colour, from 0 to 1.
double lightness(colour of) {
    const auto part = [](std::uint8_t value) { return std::pow(value / 255.0, 2.2); };
    return 0.2126 * part(of.red) + 0.7152 * part(of.green) + 0.0722 * part(of.blue);
}
double contrast(colour a, colour b) {
    const auto [darker, lighter] = std::minmax({lightness(a), lightness(b)});
    // Runs from 1 for equal colours to 21 for black on white, which is 1.05 / 0.05; the added 0.05
    // also prevents a division by 0.
    return (lighter + 0.05) / (darker + 0.05);
}

}  // namespace

colour readable(colour ink, colour ground, colour usual) {
    constexpr double enough = 3;
    colour made = ink;
    // Each step mixes anew from `ink`; at 100 the result is `usual`, whatever its contrast.
    for (int share = 10; share <= 100 && contrast(made, ground) < enough; share += 10)
        made = mix(ink, usual, share);
    return made;
}

colour readable_ink(colour ink, colour ground, colour usual) {
    constexpr int nearly_grey = 32;
    const colour found = readable(ink, ground, usual);
    const auto [least, most] = std::minmax({ink.red, ink.green, ink.blue});
    return found != ink && most - least < nearly_grey ? usual : found;
}

}  // namespace draw
