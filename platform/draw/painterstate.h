// What a painter keeps, shared by the files that draw.
//
// There are two ways to draw. Pixels with upright axes are written directly: areas, straight lines, text,
// pictures of the right size; cairo draws the rest on the same pixels. A printed page, and all that is drawn
// while the axes are turned, is cairo's alone (`by_cairo`); its context then holds transformation and clip,
// otherwise they stand here, and context() tells cairo of the clip.
//
// "Device" places are pixels of the canvas, or points of a page.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>
#include <vector>

#include "draw/cairo.h"
#include "draw/painter.h"

namespace draw {

// Where pixels are written: the canvas, or what is drawn meanwhile to be laid on it as a whole.
struct layer {
    std::uint32_t* pixels = nullptr;
    int stride = 0;
    rectangle area;                      // in pixels of the canvas
    std::vector<std::uint32_t> own;      // empty for the canvas itself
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

// What an area is filled with: one colour, or a picture that is repeated.
struct fill_source {
    std::uint32_t pixel = 0;
    std::vector<std::uint32_t> tile;  // empty for one colour
    int width = 0, height = 0;
    point from;  // a device place where the tile begins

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
        double scale_x = 1, scale_y = 1, x = 0, y = 0;  // device place of a unit
        rectangle clip;                                 // device, what may be drawn on at most
        std::shared_ptr<const region> parts;            // null: all of clip
        double dot = 1;                                 // the units of a pixel that a picture brings to paper
        bool by_cairo = false;
        int faded = whole;  // else a layer begins here, of which so much is seen
    };

    std::vector<layer> layers;
    std::vector<level> levels;
    bool paper = false;
    std::uint32_t number = 0;

    const level& now() const { return levels.back(); }
    layer& target() { return layers.back(); }
    bool by_cairo() const { return now().by_cairo; }

    // Far outside of any canvas all places are the same.
    static int whole_place(double at) { return static_cast<int>(std::lround(std::clamp(at, -1e8, 1e8))); }
    int device_x(double x) const { return whole_place(x * now().scale_x + now().x); }
    int device_y(double y) const { return whole_place(y * now().scale_y + now().y); }
    rectangle device(const rectangle&) const;
    // Lines keep one thickness wherever they stand.
    int thickness(double width) const;

    // For cairo, with the clip of this moment. Its units are device places, or those of programs when all is
    // drawn by cairo; so paths start from place_x and place_y.
    cairo_t* context();
    double place_x(int x) const { return by_cairo() ? x : device_x(x); }
    double place_y(int y) const { return by_cairo() ? y : device_y(y); }
    double path_width(double width) const { return by_cairo() ? width : thickness(width); }

    // Calls `use` for each part of a device area that may be drawn on.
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
    // In device units, `thick` is that of the line. False when cairo must draw it.
    bool rounded_box(const rectangle&, double radius, int thick, colour line, colour inside);
    void set_source(cairo_t*, const brush&);  // for cairo, whichever way it draws

    void enter();  // a new level
    void leave();
    void begin_layer();
    void end_layer(int share);
};

std::vector<std::uint32_t> scaled(std::span<const std::uint32_t> pixels, size area, size to);

// A surface with a copy of these pixels.
cairo_surface_t* surface_of(std::span<const std::uint32_t> pixels, size area);

}  // namespace draw
