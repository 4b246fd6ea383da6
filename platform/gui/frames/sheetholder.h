// What all areas with sheets have in common: one sheet is active, the frame shows its menu, and a menu lists
// them all. Where the sheets stand is left to the area.
#pragma once

#include <string>
#include <vector>

#include "gui/control.h"
#include "gui/frames.h"

namespace gui {

class sheet_holder : public control {
  public:
    using control::control;
    ~sheet_holder() override;
    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    // Returns the area in the frame; a floating sheet stands in another one, in a window of its own.
    virtual sheet_holder* home() { return this; }
    // The sheets that can be seen, or could be if their tab was chosen, except those with one of the styles
    // in `without`.
    virtual std::vector<HWND> sheets(std::uint32_t without = 0) const = 0;
    virtual void forget(HWND sheet);  // the sheet ends
    virtual void go_on(HWND from, bool back) = 0;
    virtual void leave_icon() {}  // the active sheet has become an icon
    virtual void retitled(HWND) {}
    virtual void placed(HWND, const WINDOWPOS&) {}   // moved, sized, shown or hidden
    virtual void confine(HWND, WINDOWPOS&) const {}  // keeps a docked sheet as large as its page
    virtual void frame_activates(bool active);

    HWND active() const { return active_; }
    void activate(HWND sheet);  // null: none
    void show_in_frame();       // title and buttons of a maximised sheet
    void show_menus(std::shared_ptr<menu> bar, std::shared_ptr<menu> list);
    void choose_listed(std::size_t number);
    void focus_active();

  protected:
    // The sheet becomes the active one in place of another, which was maximised or not.
    virtual void bring_up(HWND sheet, HWND old, bool was_large) = 0;
    virtual HWND successor(HWND sheet) const;  // the sheet that becomes active when this one goes; null: none
    // Whether the active top-level window shows sheets of this area: a sheet that is activated then gets the
    // focus.
    virtual bool shares_focus(HWND active_top) const;
    const std::vector<HWND>& in_order() const { return in_order_; }
    void add(HWND sheet) { in_order_.push_back(sheet); }

  private:
    bool can_activate(HWND sheet) const;
    bool leave_text_for(HWND sheet);
    void list_sheets(menu& in);

    HWND active_ = nullptr;
    std::shared_ptr<menu> list_;
    std::vector<HWND> in_order_;  // as they were made, so that each keeps its digit in the list
    std::vector<HWND> listed_;
    bool own_bar_ = false;  // the frame has no menu but shows a sheet's buttons
};

// The area that a sheet belongs to; null for other windows.
sheet_holder* holder_of(HWND sheet);
bool is_ending(HWND window);  // true also when there is no such window
std::u16string title_in_menu(HWND sheet);

// sheetmenu.cpp
void open_sheet_menu(HWND sheet, draw::point on_screen);
void open_active_sheet_menu(HWND client);
bool run_sheet_command(HWND sheet, std::uintptr_t command);  // false for other commands

}  // namespace gui
