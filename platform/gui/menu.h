// Menu bars of windows, and menus that open at a place.
//
// A menu is data and lives without a window. Changes show at once, also while it is open. Only the thread
// that made a menu uses it.
//
// The owner of an open menu is told by messages, at which scripts may run and change anything:
//
//     WM_INITMENU       first parameter: the number of the bar's menu, before any of its menus opens
//     WM_INITMENUPOPUP  the number of a menu that is about to open, and its position in the menu above;
//                       the user sees the menu with all changes that are made now
//     WM_MENUSELECT     first, low 16 bits: the item's command, or its position when it opens a menu;
//                       high 16 bits: MF_ values; second: its menu's number.
//                       0xFFFF in the high bits and no menu: all is closed
//     WM_COMMAND        posted: the command that was chosen, with 1 in the high bits for a shortcut
//     WM_HELP           F1 was pressed; its HELPINFO has the command of the marked item
//
// Positions in messages count the visible items, places in a menu count all of them.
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

// A shortcut is a VK_ number and these bits for the keys that are held with it.
inline constexpr std::uint32_t shortcut_control = 0x100, shortcut_alt = 0x200, shortcut_shift = 0x400;
std::u16string name_of_shortcut(std::uint32_t shortcut);  // "Ctrl+S"
std::uint32_t shortcut_of(const MSG& message);  // 0 when the message is no key press, or one that types text

// Returns the letter behind the first single ampersand, in lower case; 0 for none.
char16_t marked_letter(std::u16string_view text);
// Doubles the ampersands of a text, so that all are shown and none marks a letter.
std::u16string without_marks(std::u16string_view text);

struct menu_item {
    std::u16string text;          // "&Save"; text behind a tab stands at the right in place of the shortcut
    std::uint16_t command = 0;    // also identifies an item that opens a menu, though that is never chosen
    std::uint32_t shortcut = 0;   // works while the item is hidden, too
    std::shared_ptr<menu> below;  // the menu that it opens
    std::shared_ptr<const draw::picture> picture;
    bool separator = false, enabled = true, hidden = false, checked = false;
    bool usual = false;    // the default choice, shown in bold
    bool heading = false;  // a heading for the items below it; it can't be chosen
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

    // Identifies the menu in messages and scripts.
    std::uint32_t number() const { return number_; }
    // Returns null when no menu of this thread has the number.
    static std::shared_ptr<menu> of_number(std::uint32_t number);

    const std::vector<menu_item>& items() const { return items_; }
    // Returns the place of the new item. A `place` below 0 or beyond the end means the end. Returns -1 when
    // the item would open this menu inside of itself.
    int insert(int place, menu_item item);
    void remove(int place);
    bool replace(int place, menu_item item);
    void clear();

    // Find or replace an item here or in a menu below.
    const menu_item* find(std::uint16_t command) const;
    bool change(std::uint16_t command, menu_item item);

    int place_at(int position) const;  // -1 when there are fewer visible items
    int position_of(int place) const;

    const menu_look& look() const { return look_; }
    void set_look(menu_look look);

    // Sets a function that is called when the menu is about to open, after its owner has been told. It adds
    // items that change by themselves, such as a list of windows.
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

// Sets the menu bar of a window; null removes it.
void set_menu_bar(HWND window, std::shared_ptr<menu> shown);
std::shared_ptr<menu> menu_bar_of(HWND window);

// `pop_up` opens a menu beside a place and returns when it has closed; a choice is posted by then.
enum class menu_side : unsigned char { right, centre, left };
bool pop_up(const std::shared_ptr<menu>& shown, HWND owner, draw::point on_screen,
            menu_side side = menu_side::right);

// Returns true when a key message is a shortcut of the menu or one below it. The owner is first told of the
// menus above the item, as if they opened. A disabled item does nothing.
bool take_shortcut(HWND window, const std::shared_ptr<menu>& shown, const MSG& message);

}  // namespace gui
