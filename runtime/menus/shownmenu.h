// Menus that people see or can open, made of the objects of a program.
//
// `item_of` alone reads what an item is, when the menu is made and after each assignment; nothing reads it
// back from what is shown. A record leads from the number that the layer tells to the object.
#pragma once

#include <deque>
#include <unordered_map>

#include "controls/controls.h"
#include "gui/menu.h"
#include "menus/menus.h"

namespace menus {

// All items that a session shows.
struct item_table {
    std::unordered_map<std::uint16_t, rtmen*> by_command;
    std::unordered_multimap<OB_OBJECT*, rtmen*> by_object;
    std::unordered_map<std::uint32_t, rtmen*> by_menu;  // that the item opens, by its number

    std::uint16_t next_command();  // 0 when all are in use
    std::vector<rtmen*> of_object(OB_OBJECT* object) const;

  private:
    std::uint16_t last_ = 0;
};
item_table& table_of(COB_THIS* session);
bool is_menu(const OB_OBJECT* object);

class shown_menu {
  public:
    // Null when more items are shown than there are numbers.
    enum class shown_as : bool { menu, bar };
    static std::unique_ptr<shown_menu> make(COB_THIS* session, OB_OBJECT* object, FN_CTLDATA* window,
                                            shown_as how);
    // Lets the objects go, which may run scripts.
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
    rtmen top_;                // the menu itself, which is no item
    std::deque<rtmen> items_;  // each stays where it is
    const bool is_bar_;
    bool moves_marked_ = false;
};

// Items of the menu that the window has, each before those below it; null without one.
std::deque<rtmen>* items_of(const FN_CTLDATA& window);
// Called before an item is shown outside of its menu, as on a toolbar: the menus above it are told as if they
// opened, and their scripts set its state. False when the item has gone.
bool bring_up_to_date(HWND owner, std::uint16_t command);

// An item of a window's bar is another one now.
void bar_has_changed(COB_THIS* session, const gui::menu& bar);

visible_fields fields_of(COB_THIS* session, OB_OBJECT* item);
// The objects in its field `item`.
std::vector<OB_OBJECT*> parts_of(COB_THIS* session, OB_OBJECT* menu);

gui::menu_item item_of(COB_THIS* session, const rtmen& item);
// Look of the menu that an item opens. What neither it nor its items say is that of the menu above.
gui::menu_look look_of(COB_THIS* session, OB_OBJECT* menu, const gui::menu_look& above);

}  // namespace menus
