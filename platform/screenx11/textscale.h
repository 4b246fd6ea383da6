// How many pixels a logical pixel has. The desktop sets this for texts: by a resource, else by its settings
// manager. Users change it while programs run.
#pragma once

#include <atomic>
#include <cmath>

#include "draw/geometry.h"
#include "screenx11/connection.h"

namespace x11 {

inline int scaled(int length, double scale) { return static_cast<int>(std::lround(length * scale)); }
inline draw::point scaled(draw::point place, double scale) {
    return {scaled(place.x, scale), scaled(place.y, scale)};
}
inline draw::size scaled(draw::size area, double scale) {
    return {scaled(area.width, scale), scaled(area.height, scale)};
}

class text_scale {
  public:
    explicit text_scale(const connection&);

    double now() const { return scale_; }  // on any thread
    // Returns true when the event has changed the scale.
    bool changes_by(const xcb_generic_event_t&);

  private:
    void find_manager();
    double read() const;

    const connection& connection_;
    xcb_atom_t selection_;
    xcb_window_t manager_ = XCB_WINDOW_NONE;  // the settings manager's window
    std::atomic<double> scale_;
};

}  // namespace x11
