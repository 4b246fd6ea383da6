// Menus: bars of windows, and menus that open at a place.
//
// A menu is data and lives without a window. Whatever is changed shows at once, also while it is open. Only
// the thread that made a menu uses it.
//
// The owner of an open menu is told by messages, in which a script may do what it likes:
//
//     WM_INITMENU       first parameter: the number of the bar's menu, before anything of it opens
//     WM_INITMENUPOPUP  the number of a menu that is about to open, and its position in the one above;
//                       what is changed now is what people see
//     WM_MENUSELECT     below: the item's command, or its position when it opens a menu; above: MF_ values;
//                       second: its menu's number. 0xFFFF above and no menu: all is closed
//     WM_COMMAND        posted: the command that was chosen, with 1 above it when its shortcut was pressed
//
// Positions in messages count what can be seen, places in a menu count everything.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "draw/colour.h"
#include "draw/font.h"
#include "draw/geometry.h"
#include "draw/picture.h"
#include "win/message.h"

inline constexpr std::uint32_t MF_GRAYED = 0x0001, MF_CHECKED = 0x0008, MF_POPUP = 0x0010, MF_HILITE = 0x0080,
                               MF_MOUSESELECT = 0x8000;

namespace gui {

class menu;

// A key's number and what is held with it.
inline constexpr std::uint32_t shortcut_control = 0x100, shortcut_alt = 0x200, shortcut_shift = 0x400;
std::u16string name_of_shortcut(std::uint32_t shortcut);  // "Ctrl+S"
std::uint32_t shortcut_of(const MSG& message);            // 0 for a message that is no key pressed

// The letter behind the first single ampersand, as a small one; 0 for none.
char16_t marked_letter(std::u16string_view text);
// The same text with all its ampersands to be seen, and none that marks a letter.
std::u16string without_marks(std::u16string_view text);

struct menu_item {
    std::u16string text;          // "&Save"; what follows a tab stands at the right in place of the shortcut
    std::uint16_t command = 0;    // also names items that open a menu, which are never chosen
    std::uint32_t shortcut = 0;   // works while the item is hidden, too
    std::shared_ptr<menu> below;  // the menu that it opens
    std::shared_ptr<const draw::picture> picture;
    bool separator = false, enabled = true, hidden = false, checked = false;
    bool usual = false;    // what most people want here: bold
    bool heading = false;  // of the items below it; it can't be chosen
};

struct menu_look {
    std::shared_ptr<const draw::font> font;  // null: the usual one
    std::optional<draw::colour> text, background, chosen;
    std::u16string heading;
    int columns = 0;  // above 0: a grid of the items' pictures, whose texts are tips
};

class menu : public std::enable_shared_from_this<menu> {  // made by std::make_shared
  public:
    menu();
    ~menu();
    menu(const menu&) = delete;

    // What messages and scripts call it.
    std::uint32_t number() const { return number_; }
    // Null for others, and for those of other threads.
    static std::shared_ptr<menu> of_number(std::uint32_t number);

    const std::vector<menu_item>& items() const { return items_; }
    // Answers its place; below 0 or beyond the end: the last one. -1 for an item that would open a menu
    // inside of itself.
    int insert(int place, menu_item item);
    void remove(int place);
    bool replace(int place, menu_item item);
    void clear();

    // Here or in a menu below.
    const menu_item* find(std::uint16_t command) const;
    bool change(std::uint16_t command, menu_item item);

    int place_at(int position) const;  // -1 when so many can't be seen
    int position_of(int place) const;

    const menu_look& look() const { return look_; }
    void set_look(menu_look look);

    // Called when the menu is about to open, after its owner has been told: adds what changes by itself.
    void fill_with(std::function<void(menu&)> call) { fill_ = std::move(call); }
    void fill() {
        if (const auto call = fill_) call(*this);
    }

  private:
    friend struct menu_windows;
    bool opens(const menu& other) const;
    void changed();

    std::uint32_t number_;
    std::vector<menu_item> items_;
    menu_look look_;
    std::function<void(menu&)> fill_;
    std::vector<HWND> shown_in_;
};

// Null takes it away.
void set_menu_bar(HWND window, std::shared_ptr<menu> shown);
std::shared_ptr<menu> menu_bar_of(HWND window);

// Opens a menu beside a place and returns when it has closed; a choice is posted by then. False when it could
// not be shown.
enum class menu_side : unsigned char { right, centre, left };
bool pop_up(const std::shared_ptr<menu>& shown, HWND owner, draw::point on_screen,
            menu_side side = menu_side::right);

// True when a key message is a shortcut of the menu or one below it. The menus above the item are told first,
// as if they opened; one that is disabled then does nothing.
bool take_shortcut(HWND window, const std::shared_ptr<menu>& shown, const MSG& message);

}  // namespace gui
