// The commands of tool bar, menu and keys. Their numbers are sent with WM_COMMAND, as are those of the menu
// that all text controls share.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "../document/format.h"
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
    faces,  // these open a menu
    sizes,
    first_size = 0x2000,  // plus the size in points
    first_face = 0x3000   // plus the index in the menu
};

struct tool {
    command does = command::none;  // none: a line between tools
    const char* drawing = nullptr;
    const char16_t* text = nullptr;
    char key = 0;  // pressed with Ctrl
    // The format that the command switches, or the alignment that it sets.
    bool text_format::*flag = nullptr;
    std::optional<alignment> aligns = {};
};
const std::vector<tool>& all_tools();

}  // namespace rich_text
