// How many pixels a logical pixel has. The desktop sets this for texts: by a resource, else by its settings
// manager. Users change it while programs run.
#pragma once

#include <atomic>

#include "screenx11/connection.h"

namespace x11 {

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
