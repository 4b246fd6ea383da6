// The object inside of an OLE control, for test tools: each call runs on the thread of the control's window.
#pragma once

#include "com/com.h"
#include "win/types.h"

namespace testing_tools {

// Null where there is none that can be called.
com::reference<IDispatch> object_in(HWND window);

}  // namespace testing_tools
