// Draws metafiles and pages of XPS documents in a separate program, `metafiles/main.cpp`. A few drawing
// commands can keep a decoder busy for hours or take all memory, and the decoders trust what they read. The
// program ends when it has had nothing to do for a while.
//
// It gets a `drawing_task` and the bytes of the metafile, or the path of the XPS document. It returns a
// `drawing_answer`, then the pixels.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "draw/picture.h"

namespace draw {

struct drawing_task {
    std::uint32_t length;        // of the metafile, or of the path of an XPS document
    std::uint32_t milliseconds;  // processor time that the program may take
    std::int32_t page = 0;       // 0 for a metafile
    size pixels = {};            // of the drawn page; {}: only its size is wanted
};
struct drawing_answer {
    size area = {};  // of the picture; empty when there is none
    std::uint32_t milliseconds = 0;
    std::int32_t page = 0;  // the wanted page, or the last one; 0 when it is no document
    double width = 0, height = 0;
};

constexpr std::int64_t work_in_a_millisecond = 100'000, work_for_metafile = 2000 * work_in_a_millisecond;

// A damaged or hostile file may claim any size. This is more than any screen or printed page shows.
constexpr std::int64_t most_pixels = 100'000'000;

// Returns null when the program can't draw the file, or not in time.
std::shared_ptr<picture> ask_for_metafile(std::span<const std::byte> file);

struct xps_page {
    std::int32_t number = 0;  // 0 when it is no XPS document
    double width = 0, height = 0;
    std::shared_ptr<const picture> shown;  // null when the page can't be drawn
};
// Pages count from 1; a larger number gives the last one. The path must begin with `/`.
xps_page ask_for_xps_page(const std::string& path, std::int32_t page, size pixels = {});

// Draws a metafile. Only the separate program calls this.
std::shared_ptr<picture> draw_metafile(std::span<const std::byte> file);

}  // namespace draw
