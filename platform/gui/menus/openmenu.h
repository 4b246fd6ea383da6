// One open menu: the window that shows it. Which item is current, and what opens and closes, is the business
// of `open_menus`.
#pragma once

#include <algorithm>

#include "gui/control.h"
#include "gui/menu.h"

namespace gui {

class open_menus;

// Where a menu opens: below its name in a bar, beside its item, or at a point.
struct menu_anchor {
    enum class kind : unsigned char { below, beside, at } how;
    draw::rectangle area;  // on the screen
    menu_side side = menu_side::right;
    bool mirrored = false;
};

class open_menu final : public control {
  public:
    using control::control;
    ~open_menu() override;
    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    void show(std::shared_ptr<menu> shown, const menu_anchor& anchor, std::weak_ptr<open_menus> all);
    const std::shared_ptr<menu>& shown() const { return shown_; }
    bool mirrored() const { return mirrored_; }
    void menu_changed();

    int current() const { return current_; }
    void set_current(int item);  // -1: none; scrolls it into view
    // Places on the screen.
    int item_at(draw::point on_screen);
    draw::rectangle area_of(int item);
    int arrow_at(draw::point on_screen);  // -1 or 1 where a menu that is too long goes on
    int columns() const { return std::max(0, shown_->look().columns); }
    int item_beside(int steps);  // so many cells on in a grid; the current item at its ends
    void scroll(int amount);

  private:
    struct row {
        int item;
        int top, bottom;                  // from the first one
        int left = 0, right = INT32_MAX;  // of a cell in a grid
    };
    void paint(draw::painter& on) override;
    void describe(accessible& what, std::intptr_t part) override;
    void paint_row(draw::painter& on, const row& which, const draw::rectangle& place) const;
    void paint_cell(draw::painter& on, const row& which, const draw::rectangle& place) const;
    draw::rectangle area_in_window(const row& which) const;
    void lay_out();
    void lay_out_rows();
    void lay_out_grid();
    void refresh();
    draw::size wanted_size();
    draw::rectangle rows_area() const;  // between heading, frame and arrows
    const draw::font& font() const;

    std::weak_ptr<open_menus> all_;  // this menu and those beside it
    std::shared_ptr<menu> shown_;
    std::vector<row> rows_;
    int width_ = 0, right_width_ = 0, heading_ = 0, length_ = 0;
    int room_ = 0;  // the height that the monitor has
    int current_ = -1, scrolled_ = 0;
    bool mirrored_ = false, changed_ = true, refreshes_ = false;
};

}  // namespace gui
