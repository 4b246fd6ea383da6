// The area of a frame whose sheets lie over each other.
#pragma once

#include "gui/frames/sheetholder.h"

namespace gui {

class sheet_area final : public sheet_holder {
  public:
    using sheet_holder::sheet_holder;
    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    std::vector<HWND> sheets(std::uint32_t without = 0) const override;  // highest first
    void go_on(HWND from, bool back) override;
    void leave_icon() override;
    void forget(HWND sheet) override;
    void placed(HWND sheet, const WINDOWPOS& done) override;

  private:
    void bring_up(HWND sheet, HWND old, bool was_large) override;
    HWND make(const MDICREATESTRUCTW& wish);
    void press(draw::point inside);
    void restore_all();
    void tile(std::uint32_t how);
    void cascade(std::uint32_t how);
    void arrange_icons();
    void fit_maximised();
    void fit_filling(const draw::rectangle& before);
    void place_early();
    void fit_bars_soon();
    void fit_bars();
    void scroll(int bar, std::uintptr_t what);
    draw::rectangle room_beside_icons() const;
    draw::rectangle cascaded(int number) const;

    // A sheet that was opened while the area had no size, which scripts may give it later.
    struct early_sheet {
        HWND window;
        int number;
        bool fills;
    };

    int made_ = 0;
    std::vector<early_sheet> early_;
    draw::rectangle room_;  // the area at its last WM_SIZE
    bool fits_bars_soon_ = false;
};

}  // namespace gui
