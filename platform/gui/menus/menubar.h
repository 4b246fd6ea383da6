// The menu bar of a window. Its menus are opened and worked by `open_menus`.
#pragma once

#include "gui/framebar.h"
#include "gui/menu.h"

namespace gui {

struct accessible;

class menu_bar final : public frame_bar, public std::enable_shared_from_this<menu_bar> {
  public:
    menu_bar(HWND window, std::shared_ptr<menu> shown);
    ~menu_bar() override;

    int height(int width) override;
    void paint(draw::painter& on, const draw::rectangle& area) override;
    void point_at(draw::point place) override;
    void leave() override;
    void press(draw::point place) override;
    bool press_key(char16_t letter) override;

    const std::shared_ptr<menu>& shown() const { return shown_; }
    void menu_changed();

    // For screen readers its items are parts of the window.
    void describe(accessible& its_window);
    void describe_item(accessible& what, std::intptr_t part);
    void press_part(std::uintptr_t part);

    // Places count from the bar's corner; -1 where no item stands.
    int item_at(draw::point place);
    draw::rectangle area_of(int item);
    void mark(int item);  // marks the item whose menu is open, or would open; -1: none

    // The buttons of a maximised inner window stand at the far end; null: of none.
    void show_buttons_of(HWND sheet);
    HWND sheet() const { return sheet_; }

  private:
    struct cell {
        int item;
        draw::rectangle area;
    };
    void lay_out(int width);
    void refresh();
    int button_at(draw::point place) const;
    draw::rectangle button_area(int button) const;
    const draw::font& font() const;

    HWND window_;
    std::shared_ptr<menu> shown_;
    std::vector<cell> cells_;
    int width_ = -1, rows_ = 0, row_height_ = 0;
    int marked_ = -1, hot_ = -1, hot_button_ = -1;
    bool changed_ = true, refreshes_ = false, mirrored_ = false;
    HWND sheet_ = nullptr;
};

// Whether menus are read from right to left: in mirrored windows, and in those with WS_EX_RIGHT.
bool has_mirrored_menus(HWND window);
std::shared_ptr<menu_bar> menu_bar_object(HWND window);

}  // namespace gui
