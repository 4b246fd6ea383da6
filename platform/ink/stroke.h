// Ink is made of strokes of a pen on a sheet. Positions and lengths are in 0.01 mm, from the upper left
// corner; a pixel is 26.46 of them.
#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "draw/colour.h"
#include "draw/geometry.h"

namespace ink {

inline constexpr double per_pixel = 2540.0 / 96;

// The pressure of pens that don't measure it; it draws the plain width.
inline constexpr int usual_pressure = 16384, most_pressure = 32767;

struct point {
    int x = 0, y = 0;
    int pressure = usual_pressure;

    friend bool operator==(const point&, const point&) = default;
};

// Scripts use the same numbers.
enum class pen_tip : std::uint8_t { round, rectangular };

struct pen {
    draw::colour colour = draw::black;
    int width = 53, height = 1;  // a round tip uses only the width
    pen_tip tip = pen_tip::round;
    std::uint8_t transparency = 0;
    bool smooth = true;  // antialiased
    bool ignores_pressure = false;

    friend bool operator==(const pen&, const pen&) = default;
};

class stroke {
  public:
    // `points` must not be empty. `time` is that of the first point, in milliseconds since 1970; 0: unknown.
    stroke(std::vector<point> points, const pen& with, std::int64_t time = 0, int duration = 0);

    std::span<const point> points() const { return points_; }
    const pen& drawn_with() const { return pen_; }
    std::int64_t time() const { return time_; }
    int duration() const { return duration_; }  // milliseconds
    // The area that the stroke paints.
    const draw::rectangle& bounds() const { return bounds_; }

    // Adds a point while the user draws, `duration` milliseconds after the first. Returns the changed area.
    draw::rectangle add(point, int duration);
    void move(int dx, int dy);

    friend bool operator==(const stroke&, const stroke&) = default;

  private:
    draw::rectangle around(point) const;

    std::vector<point> points_;
    pen pen_;
    std::int64_t time_;
    int duration_;
    draw::rectangle bounds_;
};

}  // namespace ink
