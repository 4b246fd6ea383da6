// Pens: devices with a pressure, by X Input 2. Their events come just before the plain ones of the pointer,
// which are handled as usual, and add what plain events lack: pressure, the eraser end, and places between
// pixels.
#pragma once

#include <xcb/xinput.h>

#include <map>

#include "gui/screen.h"
#include "screenx11/connection.h"

namespace x11 {

class pens {
  public:
    explicit pens(const connection&);

    // Finds the present pens, and watches for others. Call `watch` for all open windows after it.
    void prepare();
    void watch(xcb_window_t) const;
    // Returns true when pens were added or removed: then call `watch` for all windows again.
    bool take(const xcb_generic_event_t&);
    bool has_moved() const { return !way_.empty(); }
    // Adds the pen's data to input of the pointer, if a pen has caused it. `screen` is in logical pixels.
    void complete(gui::input&, xcb_timestamp_t, draw::size screen);

  private:
    struct axis {
        double least = 0, most = 0, value = 0;
        double part() const { return most > least ? (value - least) / (most - least) : 0; }
    };
    struct pen {
        std::map<unsigned, axis> axes;  // 0 and 1 are x and y
        unsigned pressure = 0;          // number of the axis; 0: none
        bool is_eraser = false;
    };
    // A place, as fractions of the screen.
    struct moved {
        double x, y, pressure;
    };

    void find();
    void add(const xcb_input_xi_device_info_t&, const char* behind, xcb_atom_t pressure);
    void read(pen&, const xcb_input_button_press_event_t&);

    const connection& connection_;
    std::uint8_t extension_ = 0;  // number of the extension; 0: there is none
    std::map<xcb_input_device_id_t, pen> pens_;
    std::vector<moved> way_;  // since the pointer's last plain event
    xcb_timestamp_t time_ = 0;
    gui::pointing last_ = gui::pointing::mouse;
};

}  // namespace x11
