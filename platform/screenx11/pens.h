// Pens are devices that tell a pressure, by X Input 2. Their events come just before the plain ones of the
// pointer, which go on as they are, and add what those have no room for: pressure, the other end of the pen,
// and places between the pixels.
#pragma once

#include <xcb/xinput.h>

#include <map>

#include "gui/screen.h"
#include "screenx11/connection.h"

namespace x11 {

class pens {
  public:
    explicit pens(const connection&);

    // Finds those that there are, and looks out for others. Windows that are there must be watched then.
    void prepare();
    void watch(xcb_window_t) const;
    // True when the pens are others now: all windows must be watched again.
    bool take(const xcb_generic_event_t&);
    bool has_moved() const { return !way_.empty(); }
    // What the pen adds to input of the pointer, if it has brought it. The screen has this size, in logical
    // pixels.
    void complete(gui::input&, xcb_timestamp_t, draw::size screen);

  private:
    struct axis {
        double least = 0, most = 0, value = 0;
        double part() const { return most > least ? (value - least) / (most - least) : 0; }
    };
    struct pen {
        std::map<unsigned, axis> axes;  // 0 and 1 are its place
        unsigned pressure = 0;          // the number of that axis
        bool is_eraser = false;
    };
    // A place as parts of the screen.
    struct moved {
        double x, y, pressure;
    };

    void find();
    void add(const xcb_input_xi_device_info_t&, const char* behind, xcb_atom_t pressure);
    void read(pen&, const xcb_input_button_press_event_t&);

    const connection& connection_;
    std::uint8_t extension_ = 0;  // 0: there is none
    std::map<xcb_input_device_id_t, pen> pens_;
    std::vector<moved> way_;  // since the pointer's last event
    xcb_timestamp_t time_ = 0;
    gui::pointing last_ = gui::pointing::mouse;
};

}  // namespace x11
