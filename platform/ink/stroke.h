// Ink is strokes of a pen on a sheet. Places and lengths are in 0.01 mm, from the sheet's upper left corner
// on; a pixel is 26.46 of them.
#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "draw/colour.h"
#include "draw/geometry.h"

namespace ink {

inline constexpr double per_pixel = 2540.0 / 96;

// A pen without pressure has the usual one, which draws its plain width.
inline constexpr int usual_pressure = 16384, most_pressure = 32767;

struct point {
    int x = 0, y = 0;
    int pressure = usual_pressure;

    friend bool operator==(const point&, const point&) = default;
};

// The numbers are those of programs.
enum class pen_tip : std::uint8_t { round, rectangular };

struct pen {
    draw::colour colour = draw::black;
    int width = 53, height = 1;  // a round one has the width alone
    pen_tip tip = pen_tip::round;
    std::uint8_t transparency = 0;
    bool smooth = true;  // edges between pixels
    bool ignores_pressure = false;

    friend bool operator==(const pen&, const pen&) = default;
};

class stroke {
  public:
    // There is at least one point. The time is that of the first one, in milliseconds since 1970, 0 when
    // unknown.
    stroke(std::vector<point> points, const pen& with, std::int64_t time = 0, int duration = 0);

    std::span<const point> points() const { return points_; }
    const pen& drawn_with() const { return pen_; }
    std::int64_t time() const { return time_; }
    int duration() const { return duration_; }  // milliseconds
    // Around all that it paints.
    const draw::rectangle& bounds() const { return bounds_; }

    // While it is being drawn, so many milliseconds after the first point. Answers the area that looks
    // different now.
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
