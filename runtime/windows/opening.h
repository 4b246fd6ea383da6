// What opens windows and sheets.
#pragma once

#include "controls/controls.h"
#include "gui/animation.h"
#include "gui/docking.h"
#include "windows/windows.h"

namespace windows {

// What a window that is being made gets as its parameter, a sheet in the record of the area that makes it.
struct window_request {
    FN_CTLDATA* record;
    bool failed = false;
};

const char16_t* class_of_window(window_type type);
void scroll_if_cut(const kept_control& window);
void center(HWND window);  // on the screen, or in what it stands in
bool has_screen();         // tells the user once why there is none

// How a window comes or goes; nothing when it does so at once.
struct animation_steps {
    gui::animation how;
    std::int32_t milliseconds;
};
std::optional<animation_steps> animation_of(const visible_fields& fields, attribute which);

gui::docking::wish docking_wish(const visible_fields& sheet, std::uint32_t placement,
                                const docking_place* named);

// What a response window has answered is told to its opener, whatever other scripts have done until then.
void keep_answer(const kept_control& window, const value_record& value);
void give_answer(const kept_control& window);

// What a frame holds beside its controls: an area for its sheets, unless its object has one, and the help
// line.
bool make_frame_parts(FN_CTLDATA& frame);

}  // namespace windows
