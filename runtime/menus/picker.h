// A picker drops down from a button and lets the user choose from cells in rows.
//
// The picker's own window has the focus, but no area. It opens a second one, the sheet, which shows the
// cells. Both are closed together. Arrow keys, Enter and Escape work as in menus.
#pragma once

#include <vector>

#include "gui/control.h"
#include "gui/controls/dropped.h"
#include "gui/theme/theme.h"
#include "pickers.h"
#include "toolbarset.h"

namespace toolbars {

void register_pickers();

class picker : public gui::control, public gui::dropping_field, public gui::field_with_button {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;
    void paint_sheet(draw::painter& on);
    // Handles the sheet's pointer messages. Returns false when the default handling must follow.
    bool take_pointer(std::uint32_t number, std::intptr_t second);
    void close();
    HWND dropped() const override { return sheet_; }
    draw::rectangle drop_button() const override;
    void show_sheet();

  protected:
    struct cell {
        draw::rectangle place;  // in the sheet
        std::u16string tip;
        bool enabled = true;
    };

    // Reads the record and lays out the cells. Returns false when there is nothing to show.
    virtual bool begin(void* record) = 0;
    virtual void paint_cell(draw::painter& on, int place, gui::theme::state how) = 0;
    virtual void press(int) {}  // -1: the button was released
    virtual void choose(int place) = 0;

    template <class Record>
    void take(const Record& record) {
        set_ = record.set;
        lives_ = record.set ? record.set->lives : nullptr;
        notified_ = record.notified;
        command_ = static_cast<std::uint16_t>(record.command);
        button_ = {record.button.left, record.button.top, record.button.right, record.button.bottom};
        side_ = record.side;
    }
    // Returns null when the set has been destroyed.
    ToolBarSet* set() const { return lives_.expired() ? nullptr : set_; }
    // Places the cells in rows, with `between` pixels from cell to cell and `around` at the edges.
    void lay_out(int columns, draw::size cell, int between, int around);

    std::vector<cell> cells_;
    int chosen_ = -1;  // the cell of the present value
    HWND notified_ = nullptr;
    std::uint16_t command_ = 0;

  private:
    bool open();
    void point_at(int place);
    void take_key(std::uintptr_t key);
    void finish(int place);
    int at(draw::point place) const;

    ToolBarSet* set_ = nullptr;
    std::weak_ptr<const int> lives_;
    draw::rectangle button_;
    std::uint16_t side_ = 0;
    int columns_ = 1;
    draw::size size_;
    HWND sheet_ = nullptr;
    gui::pointer_hold hold_;
    int current_ = -1;
    bool is_pressed_ = false;
};

std::unique_ptr<gui::control> make_button_picker(HWND window);
std::unique_ptr<gui::control> make_palette(HWND window);
std::unique_ptr<gui::control> make_colour_well(HWND window);

}  // namespace toolbars
