// The strokes of a sheet, what an eraser leaves of them, and which are selected. What changes something
// answers the area that looks different now, {} when nothing does.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "ink/stroke.h"

namespace ink {

// The numbers are those of programs.
enum class eraser : std::uint8_t { strokes, touched };

class sheet {
  public:
    std::span<const stroke> strokes() const { return strokes_; }
    bool empty() const { return strokes_.empty(); }
    draw::rectangle bounds() const;

    draw::rectangle add(stroke);
    draw::rectangle replace(std::vector<stroke>);  // all
    // The last one, unless something else has happened to the sheet.
    draw::rectangle take_back(const stroke&);
    // The eraser goes straight from one place to the other.
    draw::rectangle erase(point from, point to, int width, eraser);

    // Places in strokes(), in order. Erasing and replacing end the selection.
    std::span<const std::size_t> selected() const { return selected_; }
    draw::rectangle selected_bounds() const;
    void select_inside(std::span<const point> loop);  // what lies mostly in it
    void select_at(point, int reach);                 // the uppermost one there, or none
    void select_none() { selected_.clear(); }
    draw::rectangle move_selected(int dx, int dy);
    draw::rectangle remove_selected();

  private:
    std::vector<stroke> strokes_;
    std::vector<std::size_t> selected_;
};

}  // namespace ink
