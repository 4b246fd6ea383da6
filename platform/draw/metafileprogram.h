// Metafiles and pages of XPS documents hold drawing commands, of which a few can keep a decoder busy for
// hours or take all memory, and the libraries that know them trust what they read. So a program of its own
// draws them, `metafiles/main.cpp`. It serves until it has had nothing to do for a while.
//
// It is told a `drawing_task` and its bytes, and gives a `drawing_answer`, then the pixels.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "draw/picture.h"

namespace draw {

struct drawing_task {
    std::uint32_t length;        // of the metafile, or of the path of a document
    std::uint32_t milliseconds;  // of the processor, which it may take
    std::int32_t page = 0;       // 0 for a metafile
    size pixels = {};            // of the page; none when only its measures are wanted
};
struct drawing_answer {
    size area = {};  // empty for nothing
    std::uint32_t milliseconds = 0;
    std::int32_t page = 0;  // the wanted one, or the last; 0 for no document
    double width = 0, height = 0;
};

constexpr std::int64_t work_in_a_millisecond = 100'000, work_for_metafile = 2000 * work_in_a_millisecond;

// A damaged or hostile file may tell any size. This is more than any screen or printed page shows.
constexpr std::int64_t most_pixels = 100'000'000;

// Asks that program. Null when it can't draw this one, or not in time.
std::shared_ptr<picture> ask_for_metafile(std::span<const std::byte> file);

struct xps_page {
    std::int32_t number = 0;  // 0 for what is no document
    double width = 0, height = 0;
    std::shared_ptr<const picture> shown;  // null when it can't be drawn
};
// Pages count from 1; beyond the last one comes the last. The path has to begin with `/`.
xps_page ask_for_xps_page(const std::string& path, std::int32_t page, size pixels = {});

// What the program does for it.
std::shared_ptr<picture> draw_metafile(std::span<const std::byte> file);

}  // namespace draw
