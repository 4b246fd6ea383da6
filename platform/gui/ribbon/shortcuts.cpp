// Keys that choose an item of a bar or of its menus without opening anything. Their list is made when a key
// is pressed after a change.
#include <algorithm>
#include <utility>

#include "gui/menu.h"
#include "gui/ribbon.h"
#include "gui/ribbon/shownmenu.h"
#include "gui/typing.h"
#include "gui/window.h"

namespace gui::ribbon {

// Makes the list on demand, then searches it by the pressed keys. False means that the message is
// no shortcut of this bar.
bool bar::take_shortcut(const MSG& message) {
    const std::uint32_t pressed = shortcut_of(message);
    if (!pressed || !window_ || !IsWindowEnabled(window_)) return false;
    // Stores the new version while comparing the old one, so one change costs one rebuild, at the
    // next shortcut key.
    if (std::exchange(shortcuts_version_, items.version()) != items.version()) {
        shortcuts_.clear();
        for (const int each : items.all()) {
            const item& which = *items.find(each);
            if (!which.shortcut.empty())
                shortcuts_.push_back({program_->shortcut(which.shortcut), each, true, {}, {}});
            if (which.menu.empty() && which.master_items.empty()) continue;
            const shown_menu menu = menu_of(*this, which);
            for (std::size_t i = 0; i < menu.choices.size(); ++i) {
                // Commands count from 1 in the order of the choices, so choices[i] belongs to
                // command i + 1.
                const gui::menu_item& made = *menu.shown->find(static_cast<std::uint16_t>(i + 1));
                if (made.shortcut)
                    shortcuts_.push_back({made.shortcut, each, made.enabled, menu.choices[i].clicked,
                                          menu.choices[i].numbers});
            }
        }
    }
    // The first match wins: an item's own shortcut comes before those of its menu.
    const auto found = std::ranges::find(shortcuts_, pressed, &shortcut::keys);
    if (found == shortcuts_.end()) return false;
    // A copy, which stays whole even if the call below leads to a new list.
    const shortcut chosen = *found;
    // Only an item's own shortcut has no numbers.
    if (chosen.numbers.empty()) return act(chosen.item), true;
    const auto alive = shared_from_this();
    gui::take_typed();
    // A disabled choice does nothing, yet its key counts as taken.
    if (chosen.is_enabled && items.is_enabled(chosen.item)) call(chosen.clicked, chosen.numbers);
    return true;
}

}  // namespace gui::ribbon
