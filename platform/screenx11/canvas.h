// What the window's thread and the display's thread share of a surface: its pixels, the region that has
// changed, and its place. The lock is held for copying at the most, never during a request to the display.
//
// Where the display reads the pixels in place, a later painting may change them while it reads. It is then
// told of that change too, so the final picture is right. Elsewhere each present copies what changed, and the
// display gets it as fast as it can take it: what changes meanwhile is sent once.
#pragma once

#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "draw/geometry.h"
#include "screenx11/memory.h"

namespace x11 {

class canvas {
  public:
    canvas(std::shared_ptr<memory_pool> pool, bool in_place, double scale)
        : pool_(std::move(pool)), in_place_(in_place), scale_(scale) {}

    // Call these on the window's thread.
    std::span<std::uint32_t> pixels() { return {memory_->pixels, pixel_count()}; }
    draw::size area() const { return area_; }
    double scale() const { return scale_; }  // pixels of the surface for a logical one
    void resize(draw::size area);
    // Returns true when the display's thread must be told.
    bool present(const draw::region& changed);

    // Call these on the display's thread.
    struct changes {
        std::shared_ptr<pixel_memory> memory;  // null when the display does not read it in place
        draw::size area;
        draw::region region;
        std::uint32_t ground;
    };
    changes take_changes();
    // Copies a part of what was presented. Empty when the surface has shrunk meanwhile.
    std::vector<std::uint32_t> copy_of(const draw::rectangle& part);
    void expose(const draw::rectangle& part);  // the display has lost this part, so it counts as changed
    std::uint32_t ground();                    // the colour for areas that are not painted yet

    // Places that the display has reported and the program has not taken yet. For one of these places
    // `take_report` returns the exact size; the report's scale is used from then on.
    struct reported {
        draw::rectangle place;
        draw::size pixels;
        double scale;
    };
    void report(const reported&);
    std::optional<draw::size> take_report(const draw::rectangle& place);

  private:
    std::size_t pixel_count() const { return static_cast<std::size_t>(area_.width) * area_.height; }
    void copy_rows(const draw::rectangle& part);

    const std::shared_ptr<memory_pool> pool_;
    const bool in_place_;
    double scale_;     // used only by the window's thread
    draw::size area_;  // changed by the window's thread, with the lock held

    std::mutex lock_;
    std::shared_ptr<pixel_memory> memory_;
    std::vector<std::uint32_t> copy_;
    draw::region changed_, shown_;  // `shown_`: presented since the last change of size
    std::uint32_t ground_ = 0xF0F0F0;
    std::deque<reported> reports_;
};

}  // namespace x11
