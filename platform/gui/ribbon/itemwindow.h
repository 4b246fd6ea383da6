// What the windows of a bar have in common: cells, each with an item or a part of the bar, that show what the
// pointer does with them and act.
//
// An action runs scripts, which may end the item, the bar and the window: nothing is done after one.
#pragma once

#include "gui/control.h"
#include "gui/ribbon/layout.h"
#include "gui/ribbon/view.h"

namespace gui::ribbon {

class item_window : public control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    const std::shared_ptr<ribbon::bar>& its_bar() const { return bar_; }
    const std::vector<cell>& cells();  // as the items are now
    const cell* cell_of(int handle);
    draw::rectangle on_screen(const cell& which) const;
    // `look_again` lays the cells out anew as soon as the thread has time, `refresh` at once.
    void look_again();
    void refresh();
    void mark(int handle);  // marks an item for the keys; 0: none
    int marked() const { return marked_; }

    // What a press or a key does with a cell: also opens menus and pages.
    void act(int handle, bool on_arrow, bool by_key = false);
    bool by_key() const { return by_key_; }  // whether a key has caused the last act
    bool can_act(int handle) const;

  protected:
    struct spot {
        int handle = 0;
        bool on_arrow = false;
        friend bool operator==(const spot&, const spot&) = default;
    };
    spot at(draw::point place);

    virtual void lay_out(const measures& by) = 0;  // fills cells_
    virtual void arranged() {}                     // after each layout, when windows may be placed
    virtual void paint_cell(draw::painter& on, const measures& by, const cell& which,
                            const item_state& state);
    virtual void act_on(const cell& which, bool on_arrow);
    void changed() override { look_again(); }

    measures measure() const;
    bool is_mirrored() const;
    draw::rectangle seen(const draw::rectangle& area) const;
    void paint_cells(draw::painter& on, const measures& by);

    std::shared_ptr<ribbon::bar> bar_;
    std::vector<cell> cells_;

  private:
    bool is_open(int handle) const;  // whether the item's menu or page is open
    // reader.cpp: what screen readers find. Fields are windows of their own.
    struct read_part {
        const cell* which;
        bool is_arrow;
    };
    std::vector<read_part> read_parts();
    void describe(accessible& what, std::intptr_t part) override;
    void describe_part(accessible& what, const read_part& part);
    bool acts_at_once(const spot& where) const;
    void point_at(draw::point place);
    void press(draw::point place);
    void release(draw::point place);
    void leave();
    void show_tip(const spot& where);

    spot hot_, pressed_;
    int marked_ = 0;
    bool by_key_ = false;
    unsigned version_ = 0;
    bool is_stale_ = true, looks_ = false;
};

// Returns the tip of an item: title, shortcut and text, or the text that its cell doesn't show.
std::u16string tip_of(const item& which, const cell& where);
std::u16string name_for_reader(const item& which);

}  // namespace gui::ribbon
