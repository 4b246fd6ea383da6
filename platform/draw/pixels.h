// Premultiplied ARGB pixels, and drawing one over another.
#pragma once

#include <cstdint>

namespace draw {

// Returns all four parts multiplied by share / 255, rounded.
constexpr std::uint32_t part_of(std::uint32_t pixel, std::uint32_t share) {
    std::uint32_t outer = (pixel & 0x00FF00FF) * share + 0x00800080;
    std::uint32_t inner = (pixel >> 8 & 0x00FF00FF) * share + 0x00800080;
    outer = (outer + (outer >> 8 & 0x00FF00FF)) >> 8 & 0x00FF00FF;
    inner = (inner + (inner >> 8 & 0x00FF00FF)) & 0xFF00FF00;
    return outer | inner;
}

constexpr std::uint32_t over(std::uint32_t below, std::uint32_t above) {
    const std::uint32_t alpha = above >> 24;
    if (alpha == 255) return above;
    return above + part_of(below, 255 - alpha);
}

constexpr std::uint32_t premultiplied(std::uint32_t red, std::uint32_t green, std::uint32_t blue,
                                      std::uint32_t alpha) {
    return alpha << 24 | (red * alpha + 127) / 255 << 16 | (green * alpha + 127) / 255 << 8 |
           (blue * alpha + 127) / 255;
}

}  // namespace draw
