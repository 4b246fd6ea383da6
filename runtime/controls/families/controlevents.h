// Events of controls that others have written, as events of the objects that show them.
#pragma once

#include <map>
#include <string>

#include "com/com.h"
#include "controls/controls.h"

namespace controls {

// Runs the event of that name which takes such arguments; variables get back what it leaves. A script may
// write `OCX_` before a name that the language has already. DISP_E_MEMBERNOTFOUND when there is no such
// script. DISP_E_EXCEPTION when it has failed, which `told` then says.
HRESULT run_event(const FN_CTLDATA& record, std::u16string name, std::span<const VARIANT> arguments,
                  VARIANT* result = nullptr, EXCEPINFO* told = nullptr);

// Receives the events of one control, for as long as it is there.
class event_connection {
  public:
    // Without events there is no connection. Calls the control.
    event_connection(HWND window, IUnknown& control);
    ~event_connection();
    event_connection(const event_connection&) = delete;
    event_connection& operator=(const event_connection&) = delete;

  private:
    com::reference<IConnectionPoint> point_;
    std::uint32_t number_ = 0;
};

}  // namespace controls
