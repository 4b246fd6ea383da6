// Menus that a window shows or can open, made from a program's objects.
//
// Only `item_of` reads the fields of an item, when the menu is made and after each assignment. Nothing is
// read back from the shown menu. A record leads from a command to the item's object.
#pragma once

#include <deque>
#include <unordered_map>

#include "controls/controls.h"
#include "gui/menu.h"
#include "menus/menus.h"

namespace menus {

// All menu items that a session shows.
struct item_table {
    std::unordered_map<std::uint16_t, rtmen*> by_command;
    std::unordered_multimap<OB_OBJECT*, rtmen*> by_object;
    std::unordered_map<std::uint32_t, rtmen*> by_menu;  // the item that opens a menu, by the menu's number

    std::uint16_t next_command();  // returns 0 when all are in use
    std::vector<rtmen*> of_object(OB_OBJECT* object) const;

  private:
    std::uint16_t last_ = 0;
};
item_table& table_of(COB_THIS* session);
bool is_menu(const OB_OBJECT* object);

class shown_menu {
  public:
    enum class shown_as : bool { menu, bar };
    // Returns null when there are no free commands for the items.
    static std::unique_ptr<shown_menu> make(COB_THIS* session, OB_OBJECT* object, FN_CTLDATA* window,
                                            shown_as how);
    // Releases the objects, which may run scripts.
    ~shown_menu();
    shown_menu(const shown_menu&) = delete;

    const std::shared_ptr<gui::menu>& menu() const { return top_.below; }
    std::deque<rtmen>& items() { return items_; }

  private:
    shown_menu(COB_THIS* session, shown_as how) : session_(session), is_bar_(how == shown_as::bar) {}
    void hold(rtmen& item, OB_OBJECT* object);
    void unlist(rtmen& item);
    bool open_from(rtmen& item, const gui::menu_look& above);

    COB_THIS* session_;
    rtmen top_;                // the whole menu, which is no item
    std::deque<rtmen> items_;  // a deque, so that records don't move
    const bool is_bar_;
    bool moves_marked_ = false;
};

// Returns the items of the window's menu, each before those of the menu that it opens; null without a menu.
std::deque<rtmen>* items_of(const FN_CTLDATA& window);
// Updates an item before it is shown outside of its menu, as on a toolbar. Sends the messages that opening
// the menus above it would send: scripts set the item's state then. Returns false when the item or the window
// is destroyed.
bool bring_up_to_date(HWND owner, std::uint16_t command);

// Called when an item of a menu bar has changed.
void bar_has_changed(COB_THIS* session, const gui::menu& bar);

visible_fields fields_of(COB_THIS* session, OB_OBJECT* item);
// Returns the objects in the menu's field `item`.
std::vector<OB_OBJECT*> parts_of(COB_THIS* session, OB_OBJECT* menu);

gui::menu_item item_of(COB_THIS* session, const rtmen& item);
// Returns the look of the menu that an item opens. Without colours of its own it has those of the menu above.
gui::menu_look look_of(COB_THIS* session, OB_OBJECT* menu, const gui::menu_look& above);

}  // namespace menus
