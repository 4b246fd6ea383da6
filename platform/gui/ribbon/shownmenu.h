// The menu of a button while it is open: its texts as a menu of windows, and what each of its commands means.
#pragma once

#include "gui/menu.h"
#include "gui/ribbon.h"

namespace gui::ribbon {

struct shown_menu {
    struct choice {
        std::u16string clicked, selected;
        std::vector<int> numbers;  // arguments of both events
    };

    int button = 0;  // the button whose menu is open; 0: none
    std::shared_ptr<gui::menu> shown;
    std::vector<choice> choices;  // by their commands, from 1 on

    const choice* of_command(std::uint32_t command) const {
        return command && command <= choices.size() ? &choices[command - 1] : nullptr;
    }
};
// Returns the menu of a button. That of the application button has its recent items, too.
shown_menu menu_of(const bar& its_bar, const item& button);

}  // namespace gui::ribbon
