// The strokes of a sheet: erasing and selecting them. Functions that change something return the area that
// looks different now, or {} when nothing does.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "ink/stroke.h"

namespace ink {

// What an eraser removes: whole strokes, or only the touched parts. Scripts use the same numbers.
enum class eraser : std::uint8_t { strokes, touched };

class sheet {
  public:
    std::span<const stroke> strokes() const { return strokes_; }
    bool empty() const { return strokes_.empty(); }
    draw::rectangle bounds() const;

    draw::rectangle add(stroke);
    draw::rectangle replace(std::vector<stroke>);  // replaces all strokes
    // Removes this stroke if it is still the last one.
    draw::rectangle take_back(const stroke&);
    // Moves the eraser in a straight line between the two points.
    draw::rectangle erase(point from, point to, int width, eraser);

    // The indexes of the selected strokes, in order. Erasing and replacing end the selection.
    std::span<const std::size_t> selected() const { return selected_; }
    draw::rectangle selected_bounds() const;
    void select_inside(std::span<const point> loop);  // selects strokes that lie mostly inside the loop
    void select_at(point, int reach);                 // selects the uppermost stroke there, if any
    void select_none() { selected_.clear(); }
    draw::rectangle move_selected(int dx, int dy);
    draw::rectangle remove_selected();

  private:
    std::vector<stroke> strokes_;
    std::vector<std::size_t> selected_;
};

}  // namespace ink
