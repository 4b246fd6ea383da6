// What holds docked sheets: the area in the frame, and the windows of floating ones, which belong to it.
//
// Each sheet fills a page, a window that shows and hides with its tab; so a sheet that another tab covers is
// still visible to its program. The area in the frame knows which sheet is active, and which ones float.
#pragma once

#include <functional>

#include "gui/docking/layout.h"
#include "gui/frames/sheetholder.h"
#include "gui/theme/theme.h"

namespace gui {

class dock_page final : public control {
  public:
    using control::control;
    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    HWND sheet() const { return GetWindow(window(), GW_CHILD); }
    bool can_close = false;
};

class dock_area final : public sheet_holder {
  public:
    using sheet_holder::sheet_holder;
    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    // dockarea.cpp
    sheet_holder* home() override { return home_area(); }
    std::vector<HWND> sheets(std::uint32_t without = 0) const override;  // in the order of opening
    void go_on(HWND from, bool back) override;
    void forget(HWND sheet) override;  // or a page
    void retitled(HWND sheet) override;
    void placed(HWND sheet, const WINDOWPOS& done) override;
    void show_or_hide(HWND sheet, bool shown);
    void confine(HWND sheet, WINDOWPOS& wish) const override;
    void frame_activates(bool active) override;
    docking::place* place_of(HWND page);
    docking::state state_of(HWND page);

    // opening.cpp
    HWND open(const MDICREATESTRUCTW& sheet, const docking::wish& where);
    std::u16string save();
    std::optional<std::vector<docking::saved_sheet>> restore(std::u16string_view layout);
    void forget_missing();

  private:
    struct drag;
    enum class part : unsigned char { none, bar, tab, close, list, splitter };
    struct spot {
        part what = part::none;
        const docking::node* group = nullptr;  // of a splitter: the branch
        std::size_t tab = 0;

        friend bool operator==(const spot&, const spot&) = default;
    };
    // Where the parts of a group stand; {} for parts that it doesn't have.
    struct layout {
        draw::rectangle bar, close, tabs, list, page;
        std::vector<draw::rectangle> each_tab;  // as many as places
    };
    // Where something that is dragged would go.
    struct target {
        dock_area* area = nullptr;        // null: nowhere in particular, so it floats
        docking::node* group = nullptr;   // the root of the area, if `to` is a side of the whole area
        std::optional<docking::side> to;  // none: as another tab of the group
        std::size_t tab = 0;
        draw::rectangle shown;  // on the screen
    };

    // dockarea.cpp
    dock_area* home_area();
    // Runs `call` with the area in the frame, which lives on until the call has returned.
    void at_home(const std::function<void(dock_area&)>& call);
    void bring_up(HWND sheet, HWND old, bool was_large) override;
    HWND successor(HWND sheet) const override;
    bool shares_focus(HWND active_top) const override;
    std::vector<dock_area*> all_areas();  // of the frame, this one first
    dock_area* area_with(HWND page);
    docking::node* group_with(HWND page);
    void show_tab(HWND page);  // of this area
    docking::node& documents();
    HWND first_sheet();
    static void append(docking::node& group, const docking::place& what);
    docking::place lift(HWND page, bool comes_back);
    static void move_page(HWND page, dock_area& to);
    dock_area* make_window(const draw::rectangle& on_screen);
    void settle();
    void arrange();
    void tell_sheets(std::uint32_t message);
    void repaint_all_titles();  // of the frame's sheets, floating ones included

    // opening.cpp
    bool put(const docking::place& what, const docking::wish& where, draw::size size);
    void dock(docking::node& at, docking::side where, const docking::place& what, draw::size size);
    void put_among_documents(const docking::place& what);
    void float_at(const docking::place& what, const draw::rectangle& on_screen);
    std::optional<bool> put_back(const docking::place& what);

    // dockview.cpp
    void paint(draw::painter&) override;
    void repaint_titles();
    void name_window();  // dockarea.cpp
    layout layout_of(const docking::node& group) const;
    layout layout_without_tabs(const docking::node& group) const;
    void place_tabs(const docking::node& group, layout& made) const;
    draw::rectangle close_of_tab(const docking::node& group, std::size_t tab,
                                 const draw::rectangle& area) const;
    void paint_group(draw::painter& on, const docking::node& group);
    void paint_tab(draw::painter& on, const docking::node& group, std::size_t tab,
                   const draw::rectangle& area);
    bool is_active(const docking::node& group) const;
    theme::state hot_state(const spot& what) const;
    void describe(accessible& what, std::intptr_t part) override;

    // dockpointer.cpp
    std::optional<std::intptr_t> answer_pointer(std::uint32_t number, std::uintptr_t first, draw::point at);
    spot spot_at(draw::point at);
    void point_at(draw::point at);
    void press(draw::point at);
    void drag_to(draw::point at);
    void release(draw::point at);
    void end_drag();
    void list_tabs(const docking::node& group);
    void open_menu(draw::point at);
    void take_command(std::size_t command);
    target target_at(draw::point on_screen);
    target target_in(draw::point on_screen, const drag& held);
    void show_target(const target& where);
    void drop(const drag& held, const target& where);
    void finish_move(HWND page);
    void toggle_floating(HWND page);

    docking::node root_{.has_documents = true};
    HWND home_ = nullptr;                             // of a floating window: the area in the frame
    std::vector<HWND> floating_;                      // windows of floating sheets
    std::vector<HWND> used_;                          // sheets, the one that was active last at the end
    std::vector<docking::floating_window> expected_;  // floating sheets that a saved layout knows
    unsigned arranged_ = 0;
    bool told_active_ = false;

    spot hot_, pressed_;
    draw::point hot_place_;
    std::shared_ptr<drag> drag_;
    std::vector<HWND> listed_;  // sheets in the open menu of a group
    HWND asked_ = nullptr;      // the page whose own menu is open
};

}  // namespace gui
