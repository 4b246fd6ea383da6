// The monitors of the desktop, and how fine its pixels are.
#pragma once

#include <mutex>
#include <vector>

#include "gui/screen.h"
#include "screenx11/connection.h"

namespace x11 {

// Pixels for a logical one, as the desktop sets it for texts: by a resource, else by its settings manager.
double text_scale(const connection&);

class monitor_list {
  public:
    monitor_list(const connection&, double scale);

    std::vector<gui::monitor> get();  // from any thread
    // True when the event was its own, or about a property that it reads.
    bool handle(const xcb_generic_event_t&);

  private:
    void read();

    const connection& connection_;
    const double scale_;
    std::uint8_t first_event_ = 0;
    std::mutex lock_;
    std::vector<gui::monitor> monitors_;
};

}  // namespace x11
