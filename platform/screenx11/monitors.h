// The monitors of the desktop.
#pragma once

#include <mutex>
#include <vector>

#include "gui/screen.h"
#include "screenx11/connection.h"
#include "screenx11/textscale.h"

namespace x11 {

class monitor_list {
  public:
    monitor_list(const connection&, const text_scale&);

    std::vector<gui::monitor> get();  // from any thread
    // Reads the monitors again after an event about them or their work areas; false for other events.
    bool handle(const xcb_generic_event_t&);
    void read();

  private:
    const connection& connection_;
    const text_scale& scale_;
    std::uint8_t first_event_ = 0;
    std::mutex lock_;
    std::vector<gui::monitor> monitors_;
};

}  // namespace x11
