// The state of a painter, which the files that draw share.
//
// There are two ways to draw. On pixels with upright axes, areas, straight lines, text and pictures of the
// right size are written directly, and cairo draws the rest on the same pixels. A printed page, and all that
// is drawn while the axes are turned, is drawn by cairo alone (`by_cairo`). Its context then holds the
// transformation and the clip; otherwise they are stored here, and context() tells cairo the clip.
//
// "Device" positions are pixels of the canvas, or points of a page.
#pragma once

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>
#include <vector>

#include "draw/libraries.h"
#include "draw/painter.h"

namespace draw {

// The pixels that are written: the canvas, or a separate layer, which is put on the canvas later.
struct layer {
    std::uint32_t* pixels = nullptr;
    int stride = 0;
    rectangle area;                      // in pixels of the canvas
    std::vector<std::uint32_t> own;      // the layer's own pixels; empty for the canvas
    cairo_surface_t* surface = nullptr;  // made when cairo first draws here
    cairo_t* context = nullptr;

    layer() = default;
    layer(layer&& other) noexcept { swap(other); }
    layer& operator=(layer&&) = delete;
    ~layer();
    void swap(layer&) noexcept;

    std::uint32_t* row(int y) {
        return pixels + static_cast<std::ptrdiff_t>(y - area.top) * stride - area.left;
    }
};

// What an area is filled with: one colour, or a repeated picture.
struct fill_source {
    std::uint32_t pixel = 0;
    std::vector<std::uint32_t> tile;  // empty: one colour
    int width = 0, height = 0;
    point from;  // device position where the tile begins

    std::uint32_t at(int x, int y) const {
        if (tile.empty()) return pixel;
        const int column = (x - from.x) % width, row = (y - from.y) % height;
        return tile[static_cast<std::size_t>(row < 0 ? row + height : row) * width +
                    (column < 0 ? column + width : column)];
    }
};

struct painter::state {
    static constexpr int whole = 256;
    struct level {
        double scale_x = 1, scale_y = 1, x = 0, y = 0;  // unit * scale + (x, y) is the device position
        rectangle clip;                                 // device area that may be drawn on
        std::shared_ptr<const region> parts;            // null: all of clip
        double dot = 1;                                 // on paper, the size of a picture's pixel in units
        bool by_cairo = false;
        int faded = whole;  // below `whole`: a layer begins here, and this is how much of it is seen
    };

    std::vector<layer> layers;
    std::vector<level> levels;
    bool paper = false;
    std::uint32_t number = 0;

    const level& now() const { return levels.back(); }
    layer& target() { return layers.back(); }
    bool by_cairo() const { return now().by_cairo; }

    // Limits positions far outside any canvas, so that they fit into an int.
    static int whole_place(double at) { return static_cast<int>(std::lround(std::clamp(at, -1e8, 1e8))); }
    int device_x(double x) const { return whole_place(x * now().scale_x + now().x); }
    int device_y(double y) const { return whole_place(y * now().scale_y + now().y); }
    rectangle device(const rectangle&) const;
    // Returns the width of a line in pixels, the same wherever the line lies.
    int thickness(double width) const;

    // Returns cairo's context with the present clip. Its units are device positions, or the painter's own
    // when cairo draws everything: place_x and place_y convert to them.
    cairo_t* context();
    double place_x(int x) const { return by_cairo() ? x : device_x(x); }
    double place_y(int y) const { return by_cairo() ? y : device_y(y); }
    double path_width(double width) const { return by_cairo() ? width : thickness(width); }

    // Calls `use` for each part of a device area that is inside the clip.
    template <typename Use>
    void visible(const rectangle& area, const Use& use) const {
        const rectangle seen = area & now().clip;
        if (seen.empty()) return;
        if (!now().parts) return use(seen);
        for (const rectangle& part : now().parts->parts())
            if (const rectangle both = part & seen; !both.empty()) use(both);
    }

    fill_source source_of(const brush&) const;
    void fill_device(const rectangle&, const fill_source&);
    void fill_device(const rectangle& area, const colour& ink) {
        fill_device(area, fill_source{ink.pixel()});
    }
    // Draws a box with round corners in device units; its line is `thick` wide. False when cairo must do it.
    bool rounded_box(const rectangle&, double radius, int thick, colour line, colour inside);
    void set_source(cairo_t*, const brush&);  // for cairo, whether or not it draws everything

    void enter();  // begins a new level
    void leave();
    void begin_layer();
    void end_layer(int share);
};

std::vector<std::uint32_t> scaled(std::span<const std::uint32_t> pixels, size area, size to);

// Returns a new surface with a copy of these pixels.
cairo_surface_t* surface_of(std::span<const std::uint32_t> pixels, size area);

}  // namespace draw
