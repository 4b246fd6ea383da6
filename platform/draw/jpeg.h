// What a photograph says beside its pixels. A camera stores these as its sensor lay, and tells how they stand
// upright.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "draw/geometry.h"

namespace draw {

// By how much a place moves across and down with each stored pixel: 1, 0 or -1.
struct turning {
    int across_by_x = 1, across_by_y = 0, down_by_x = 0, down_by_y = 1;

    bool operator==(const turning&) const = default;
    bool moves() const { return *this != turning(); }
    size area_of(size stored) const { return across_by_x ? stored : size{stored.height, stored.width}; }
    turning back() const { return {across_by_x, down_by_x, across_by_y, down_by_y}; }
};

// None for other files.
turning turning_of(std::span<const std::byte> jpeg);
void turn_pixels(std::span<const std::uint32_t> from, size area, const turning&, std::span<std::uint32_t> to);
// The file without its turning, as programs show it that know of none.
std::string unturned_photograph(std::string file);

// Files of four colours are for printing houses, and read in several ways.
bool has_usual_colours(std::span<const std::byte> jpeg);

}  // namespace draw
