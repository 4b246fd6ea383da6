// The area of a frame that holds its sheets.
#pragma once

#include <vector>

#include "gui/control.h"
#include "gui/frames.h"

namespace gui {

class sheet_area final : public control {
  public:
    using control::control;
    ~sheet_area() override;
    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    HWND active() const { return active_; }
    void activate(HWND sheet);  // null: none
    void forget(HWND sheet);    // it ends
    void go_on(HWND from, bool back);
    void show_in_frame();  // title and buttons of a maximised sheet
    void show_menus(std::shared_ptr<menu> bar, std::shared_ptr<menu> list);
    void choose_listed(std::size_t number);
    void focus_active();
    void leave_icon();

  private:
    std::vector<HWND> sheets(std::uint32_t without = 0) const;  // highest first; without these styles
    HWND make(const MDICREATESTRUCTW& wish);
    void press(draw::point inside);
    void restore_all();
    void tile(std::uint32_t how);
    void cascade(std::uint32_t how);
    void arrange_icons();
    void fit_maximised();
    void list_sheets(menu& in);
    draw::rectangle room_beside_icons() const;
    draw::rectangle cascaded(int number) const;

    HWND active_ = nullptr;
    std::shared_ptr<menu> list_;
    std::vector<HWND> in_order_;  // as they were made, so that each keeps its digit in the list
    std::vector<HWND> listed_;
    int made_ = 0;
    bool own_bar_ = false;  // the frame has no menu but shows a sheet's buttons
};

}  // namespace gui
