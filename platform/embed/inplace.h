// Working on an object inside of its form: with menus of its own in the window's bar, and tools at its
// border.
//
// Users begin it with a double click, and end it when they go on to something else in the window, press
// Escape or close the window. Meanwhile the object has all messages of its window.
#pragma once

#include <vector>

#include "com/unknown.h"
#include "gui/menu.h"
#include "gui/window.h"

namespace embed {

// Menus of the object, with commands from 1 to 199. They stand among those menus of the program that stay in
// the bar: `edit` behind the first one, `object` before the list of sheets, `help` at the end. What the menus
// hold can be changed at any time.
struct work_menus {
    std::vector<gui::menu_item> edit, object, help;
};
inline constexpr std::uint16_t last_work_command = 199;

inline gui::menu_item item(std::u16string text, std::uint16_t command, std::uint32_t shortcut = 0) {
    gui::menu_item made;
    made.text = std::move(text);
    made.command = command;
    made.shortcut = shortcut;
    return made;
}
inline gui::menu_item menu(std::u16string text, const std::vector<gui::menu_item>& items) {
    gui::menu_item made = item(std::move(text), 0);
    made.below = std::make_shared<gui::menu>();
    for (const gui::menu_item& each : items) made.below->insert(-1, each);
    return made;
}

enum class tool_border : std::uint8_t {
    frame,    // of the main window
    document  // of the sheet with the form; in a main window without sheets the same
};
enum class tool_side : std::uint8_t { top, bottom, left, right };

// What the window does for the object while users work on it.
class work_place {
  public:
    // Replaces the object's menus.
    virtual void show_menus(work_menus menus) = 0;
    // Returns an empty window along that side, in which the object makes its tools. It is destroyed when the
    // work ends. Null when the tools would leave no room for the object.
    virtual HWND add_tools(tool_border at, tool_side side, int thickness) = 0;
    // For an object whose `may_end_work` has refused: it could end now. Its work then ends, and a window that
    // was about to close closes.
    virtual void can_end() = 0;

  protected:
    ~work_place() = default;
};

class in_place_object : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x7E41D0A6, 0x2C95, 0x4B38, {0x8F, 0x60, 0xD3, 0x19, 0xA7, 0x5C, 0x42, 0xEB}};

    // False when users can only set its properties.
    virtual bool works_in_place() = 0;
    virtual void work_begins(work_place& place) = 0;
    // False refuses. Then everything stays as it is, also a window that was about to close.
    virtual bool may_end_work() = 0;
    // The work has ended, and its `work_place` is gone. When the window has gone, may_end_work was not asked
    // before.
    virtual void work_ends() = 0;
    // The user has chosen the item with this number in the object's menus, or clicked the button with this
    // number among its tools.
    virtual void command(std::uint16_t number) = 0;
    // The window comes to the front, or another one does. Menus and tools of a sheet come and go with it.
    virtual void window_activated(bool is_active) = 0;

  protected:
    ~in_place_object() = default;
};

}  // namespace embed
