// Metafiles hold drawing commands, of which a few can keep a decoder busy for hours, and the libraries that
// know them trust what they read. So a program of its own draws them, `metafiles/main.cpp`. It serves until
// it has had nothing to do for a while, and has some seconds for each picture.
//
// It is told a length and as many bytes, and answers width and height, then the pixels; 0 and 0 for none.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "draw/picture.h"

namespace draw {

using metafile_length = std::uint32_t;

// A damaged or hostile file may tell any size. This is more than any screen or printed page shows.
constexpr std::int64_t most_pixels = 100'000'000;

// Asks that program. Null when it can't draw this one, or not in time.
std::shared_ptr<picture> ask_for_metafile(std::span<const std::byte> file);

// What the program does for it.
std::shared_ptr<picture> draw_metafile(std::span<const std::byte> file);

}  // namespace draw
