// Which windows show a menu, so that its changes reach them.
#pragma once

#include "gui/menu.h"

namespace gui {

struct menu_windows {
    static void add(menu& shown, HWND window);
    static void remove(menu& shown, HWND window);
};

// Tells the menu bar of a window, or an open menu, that its items have changed.
void tell_menu_changed(HWND window);

// What stands in the two columns of an item.
struct item_text {
    std::u16string_view name;
    std::u16string right;
};
item_text text_of(const menu_item& item);

// The next item that can be chosen, from a place on, around the end; -1 when there is none.
int next_item(const menu& in, int from, int step);
// The item that a letter chooses: by its marked letter, else, where `first_letters` count, by its first one.
// The next item when there are several. `only` tells whether there is no other.
struct lettered_item {
    int place = -1;
    bool only = true;
};
lettered_item item_with_letter(const menu& in, char16_t letter, int after, bool first_letters);

}  // namespace gui
