// What opens windows and sheets.
#pragma once

#include <memory>
#include <optional>

#include "controls/controls.h"
#include "gui/animation.h"
#include "gui/docking.h"
#include "objmgr/callscopes.h"
#include "windows/windows.h"

namespace windows {

// What a window that is being made gets as its parameter, a sheet in the record of the area that makes it.
struct window_request {
    FN_CTLDATA* record;
    bool failed = false;
};

const char16_t* class_of_window(window_type type);
void scroll_if_cut(const kept_control& window);
bool has_screen();  // tells the user once why there is none

// How a window comes or goes; nothing when it does so at once.
struct animation_steps {
    gui::animation how;
    std::int32_t milliseconds;
};
std::optional<animation_steps> animation_of(const visible_fields& fields, attribute which);

gui::docking::wish docking_wish(const visible_fields& sheet, std::uint32_t placement,
                                const docking_place* named);

// What a response window answers: a copy, since scripts run until its opener goes on.
class answer {
  public:
    answer(COB_THIS* session, const value_record& value);
    void tell() const;  // in the global variable "message"

  private:
    COB_THIS* session_;
    bool is_null_;
    std::u16string text_;
    double number_ = 0;
    std::optional<objmgr::object_in_use> object_;
};

// It is told to the window's opener, whatever other scripts have done until then.
void keep_answer(const kept_control& window, std::unique_ptr<answer> given);
void give_answer(const kept_control& window);

// What a frame holds beside its controls: an area for its sheets, unless its object has one, and the help
// line.
bool make_frame_parts(FN_CTLDATA& frame);

}  // namespace windows
