// How a photograph must be turned: a camera stores the pixels as its sensor lay, and says how to turn them
// upright.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

#include "draw/geometry.h"

namespace draw {

// How far the upright position moves across and down from one stored pixel to the next: 1, 0 or -1.
struct turning {
    int across_by_x = 1, across_by_y = 0, down_by_x = 0, down_by_y = 1;

    bool operator==(const turning&) const = default;
    bool moves() const { return *this != turning(); }
    size area_of(size stored) const { return across_by_x ? stored : size{stored.height, stored.width}; }
    turning back() const { return {across_by_x, down_by_x, across_by_y, down_by_y}; }
};

// Returns the turning that the file asks for; none for files that are no photograph.
turning turning_of(std::span<const std::byte> jpeg);
void turn_pixels(std::span<const std::uint32_t> from, size area, const turning&, std::span<std::uint32_t> to);
// Returns the file without its request to be turned, for programs that ignore such requests.
std::string unturned_photograph(std::string file);

// Whether the file has one or three colours. Four are for printing houses, and programs read them
// differently.
bool has_usual_colours(std::span<const std::byte> jpeg);

}  // namespace draw
