// Finds the items of open menus, so that the user can click on them.
#pragma once

#include "gui/accessible.h"
#include "gui/screen/memory.h"
#include "gui/window.h"

namespace tests {

inline std::vector<HWND> open_menus() {
    std::vector<HWND> found;
    for (const auto& each : gui::memory_screen::get()->windows())
        if (each.kind == gui::surface_kind::popup) found.push_back(each.window);
    return found;
}

// Returns the row that shows this item in an open menu; a row without a name when there is none.
inline gui::accessible open_item(std::u16string_view name) {
    for (HWND each : open_menus()) {
        const int parts = gui::ask_window(each).parts;
        for (int part = 1; part <= parts; ++part) {
            const gui::accessible row = gui::ask_window(each, part);
            if (row.name == name) return row;
        }
    }
    return {};
}

inline draw::point middle_of(const draw::rectangle& area) {
    return {(area.left + area.right) / 2, (area.top + area.bottom) / 2};
}

}  // namespace tests
