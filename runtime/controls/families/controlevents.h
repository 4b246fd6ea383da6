// Events of component controls, which run the scripts of the objects that show them.
#pragma once

#include <map>
#include <string>

#include "com/com.h"
#include "controls/controls.h"

namespace controls {

// Runs the event with this name and these types of arguments, and writes back arguments by reference. A
// script puts `OCX_` before a name that Quillon uses itself. Returns DISP_E_MEMBERNOTFOUND when there is
// no such script, and DISP_E_EXCEPTION with the error in `told` when it has failed.
HRESULT run_event(const FN_CTLDATA& record, std::u16string name, std::span<const VARIANT> arguments,
                  VARIANT* result = nullptr, EXCEPINFO* told = nullptr);

// Receives the events of one control for as long as this object exists.
class event_connection {
  public:
    // Calls the control. One without events isn't connected.
    event_connection(HWND window, IUnknown& control);
    ~event_connection();
    event_connection(const event_connection&) = delete;
    event_connection& operator=(const event_connection&) = delete;

  private:
    com::reference<IConnectionPoint> point_;
    std::uint32_t number_ = 0;
};

}  // namespace controls
