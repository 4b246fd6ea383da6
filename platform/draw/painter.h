// Draws on pixels, a picture or a printed page. Coordinates are whole logical units, of which one may be
// several pixels on a fine screen. Edges and thin lines are put on whole pixels, so that they stay sharp.
//
// A painter belongs to one thread. A change of its state lasts as long as the scope that is returned; scopes
// must end in reverse order:
//
//     {
//         const auto inside = painter.clip(area);
//         painter.fill(area, white);
//     }
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <utility>

#include "draw/colour.h"
#include "draw/font.h"
#include "draw/geometry.h"
#include "draw/picture.h"
#include "draw/text.h"

namespace draw {

// Scripts use the same numbers.
enum class line_style : unsigned char { solid, dash, dot, dash_dot, dash_dot_dot, none, inside };

struct pen {
    colour ink = transparent;  // transparent: draws nothing
    float width = 1;
    line_style style = line_style::solid;
    bool round = false;  // round ends and corners

    pen() = default;
    pen(colour c, float w = 1, line_style s = line_style::solid, bool r = false)
        : ink(c), width(w), style(s), round(r) {}

    bool draws() const { return !ink.clear() && style != line_style::none; }
};

// Scripts use the same numbers.
enum class hatch : signed char { none = -1, horizontal, vertical, falling, rising, cross, diagonal_cross };

struct brush {
    colour ink = transparent;
    hatch lines = hatch::none;
    colour ground = transparent;          // between the lines
    std::shared_ptr<const picture> tile;  // repeated from the origin on

    brush() = default;  // fills nothing
    brush(colour c) : ink(c) {}
    brush(hatch h, colour c, colour behind = transparent) : ink(c), lines(h), ground(behind) {}
    brush(std::shared_ptr<const picture> t) : tile(std::move(t)) {}

    bool fills() const { return tile || !ink.clear() || !ground.clear(); }
};

enum class shape_kind : unsigned char { rectangle, rounded, oval };

enum class edge_kind : unsigned char { raised, sunken, raised_thin, sunken_thin, etched, bump };
enum class sides : unsigned char { left = 1, top = 2, right = 4, bottom = 8, all = 15 };
constexpr sides operator|(sides a, sides b) {
    return static_cast<sides>(static_cast<int>(a) | static_cast<int>(b));
}
constexpr bool operator&(sides a, sides b) { return (static_cast<int>(a) & static_cast<int>(b)) != 0; }
struct edge_colours {
    colour light = white, face{227, 227, 227}, shadow{160, 160, 160}, dark{105, 105, 105};
};

// A point that need not be on a whole pixel.
struct fine_point {
    double x = 0, y = 0;
};

struct picture_options {
    size area;       // the size to draw it in; {}: its own
    rectangle part;  // of the picture; {}: all
    int frame = 0;
    bool grey = false;          // as on a disabled control
    std::optional<colour> key;  // this colour is not drawn
    int transparency = 0;       // percent
    bool mirrored = false;
};

// Pixels that belong to the caller: premultiplied ARGB.
struct canvas {
    std::uint32_t* pixels = nullptr;
    int width = 0, height = 0;  // in pixels
    int stride = 0;             // pixels from row to row
    double scale = 1;           // pixels for each unit
    point origin;               // the first pixel, in units
};

class painter {
  public:
    explicit painter(const canvas&);
    explicit painter(picture&);  // draws on its first frame
    ~painter();
    painter(const painter&) = delete;
    painter& operator=(const painter&) = delete;

    void fill(const rectangle&, const brush&);
    // Draws a shape that lies inside the rectangle, line included. `corner` is the size of a rounded corner.
    void shape(shape_kind, const rectangle&, const pen&, const brush&, size corner = {});
    // Draws through the pixels at these points, both ends included.
    void lines(std::span<const point>, const pen&);
    void line(point from, point to, const pen& with) {
        const point both[]{from, to};
        lines(both, with);
    }
    // Draws a polygon. Its line goes through the pixels at the points; without one they are pixel corners.
    void area(std::span<const point>, const pen&, const brush&);
    // Draws without rounding to pixels, for curves in short pieces. Without a brush the line stays open.
    void path(std::span<const fine_point>, const pen&, const brush& = {});
    void edge(const rectangle&, edge_kind, sides = sides::all, const edge_colours& = {});
    void write(const rectangle&, std::u16string_view, const font&, colour, const text_options& = {});
    void put(point, const picture&, const picture_options& = {});
    void invert(const rectangle&);
    // Fills the places where the mask is black or, if `black` is false, white.
    void fill_where(const picture& mask, bool black, point, const brush&);

    class scope;
    [[nodiscard]] scope clip(const rectangle&);
    [[nodiscard]] scope clip(const region&);
    [[nodiscard]] scope move_origin(point by);
    [[nodiscard]] scope scale(double x, double y);
    [[nodiscard]] scope turn(double degrees);  // clockwise around the origin
    // Draws the following on a layer of its own, which is put on the rest with this transparency in percent.
    [[nodiscard]] scope fade(int transparency);

    rectangle clipped() const;  // only what is drawn inside it can be seen
    double pixels_per_unit() const;
    // Whether it draws on paper, which is finer than pixels_per_unit() says.
    bool is_paper() const;

    // The number by which scripts get a painter in events. of_number finds it on the painter's own thread and
    // while it exists, otherwise it returns null.
    std::uint32_t number() const;
    static painter* of_number(std::uint32_t);

    struct state;

  private:
    friend class print_job;
    explicit painter(std::unique_ptr<state>);

    std::unique_ptr<state> state_;
};

class painter::scope {
  public:
    scope(scope&& other) noexcept : painter_(std::exchange(other.painter_, nullptr)) {}
    scope& operator=(scope&&) = delete;
    ~scope();

  private:
    friend class painter;
    explicit scope(painter* of) : painter_(of) {}

    painter* painter_;
};

}  // namespace draw
