// The object inside an OLE control, for test tools. Each call runs on the thread of the control's window.
#pragma once

#include "com/com.h"
#include "win/types.h"

namespace testing_tools {

// Returns null when the window has no object that can be called.
com::reference<IDispatch> object_in(HWND window);

}  // namespace testing_tools
