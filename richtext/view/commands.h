// What people change by tool bar, menu and keys. The numbers are those of WM_COMMAND, beside the messages
// that the menu of all texts sends.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "gui/menu.h"

namespace rich_text {

enum class command : std::uint16_t {
    none,
    bold = 0x1001,
    italic,
    underlined,
    struck,
    colour,
    left,
    centre,
    right,
    justified,
    undo,
    redo,
    faces,  // open a menu
    sizes,
    first_size = 0x2000,  // in points
    first_face = 0x3000   // by its place in the menu
};

struct tool {
    command does = command::none;  // a line between tools
    const char* drawing = nullptr;
    const char16_t* text = nullptr;
    char key = 0;  // with Ctrl
};
const std::vector<tool>& all_tools();

}  // namespace rich_text
