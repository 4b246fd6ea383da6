// What opening.cpp and the sources for sheets, frames and docking share.
#pragma once

#include <memory>
#include <optional>

#include "controls/controls.h"
#include "gui/animation.h"
#include "gui/docking.h"
#include "objmgr/callscopes.h"
#include "windows/windows.h"

namespace windows {

// The parameter of a window that is being created. A sheet gets it in its MDICREATESTRUCTW.
struct window_request {
    FN_CTLDATA* record;
    bool failed = false;
};

const char16_t* class_of_window(window_type type);
void scroll_if_cut(const kept_control& window);
bool has_screen();  // tells the user once why there is no screen

// The animation with which a window opens or closes; empty when it has none.
struct animation_steps {
    gui::animation how;
    std::int32_t milliseconds;
};
std::optional<animation_steps> animation_of(const visible_fields& fields, attribute which);

gui::docking::wish docking_wish(const visible_fields& sheet, std::uint32_t placement,
                                const docking_place* named);

// The result of a response window: a copy, since other scripts run before the opener continues.
class answer {
  public:
    answer(COB_THIS* session, const value_record& value);
    void tell() const;  // stores it in the global variable "message"

  private:
    COB_THIS* session_;
    bool is_null_;
    std::u16string text_;
    double number_ = 0;
    std::optional<objmgr::object_in_use> object_;
};

// Keep the result until the window's opener continues, and store it in "message" then.
void keep_answer(const kept_control& window, std::unique_ptr<answer> given);
void give_answer(const kept_control& window);

// Makes the area for a frame's sheets, unless its object declares one, and the help line of a frame that has
// one. Returns false when a script has closed the frame.
bool make_frame_parts(FN_CTLDATA& frame);

}  // namespace windows
