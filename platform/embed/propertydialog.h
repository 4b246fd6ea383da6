// The dialog for a control's properties: its own pages, else a line for each that can be read and set.
#pragma once

#include <string_view>

#include "com/dispatch.h"

namespace embed {

// False when there are no properties, or no screen.
[[nodiscard]] bool show_properties(std::u16string_view title, const com::reference<IDispatch>& control);

}  // namespace embed
