// The window of a bar: its row of tabs, and below it the page of the active one, a window of its own.
#pragma once

#include "gui/ribbon/itemwindow.h"
#include "gui/ribbon/shownmenu.h"

namespace gui::ribbon {

class bar_window final : public item_window {
  public:
    using item_window::item_window;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;
    bool knows_double_clicks() const override;  // false while the program has a theme

    void show(std::shared_ptr<ribbon::bar> of);
    HWND page() const { return page_; }
    // Opens the menu of a button below its cell, which may lie on a page. This window gets the choice.
    void open_menu(item_window& from, const cell& below);
    bool has_open_menu(int button) const { return menu_.button && menu_.button == button; }

    // Remembers where the focus was before a field of the bar got it.
    void note_focus();
    void give_back_focus();

  protected:
    void paint(draw::painter& on) override;
    void lay_out(const measures& by) override;
    void arranged() override;
    void paint_cell(draw::painter& on, const measures& by, const cell& which,
                    const item_state& state) override;
    void act_on(const cell& which, bool on_arrow) override;

  private:
    void paint_application_button(draw::painter& on, const measures& by, const item& which,
                                  const draw::rectangle& place, const item_state& state) const;
    void paint_tab(draw::painter& on, const measures& by, const item& which, const draw::rectangle& place,
                   const item_state& state) const;
    void choose_tab(const cell& which);
    shown_menu menu_of_tabs() const;
    void take_choice(std::uint16_t command);
    void tell_highlighted(std::uintptr_t first, std::intptr_t second);

    HWND page_ = nullptr, before_field_ = nullptr;
    std::vector<int> beyond_;  // categories without room
    shown_menu menu_;
    HWND menu_from_ = nullptr;  // the window with the button of the open menu
};

}  // namespace gui::ribbon
