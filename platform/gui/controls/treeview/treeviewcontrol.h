// The object behind a tree view. Messages and changes of items stand in treeview.cpp, places and look in
// treeviewlook.cpp, keys and pointer in treeviewinput.cpp.
//
// The items that show are listed in `shown_`, which is made anew when it is next needed after a change.
#pragma once

#include "gui/controls/labelcontrol.h"
#include "gui/controls/reading.h"
#include "gui/controls/treeview/treeitems.h"
#include "gui/theme/theme.h"

namespace gui {

class tree_view_control final : public label_control {
  public:
    explicit tree_view_control(HWND window) : label_control(window) {}

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    // For the functions of `tree_view`.
    const tree_items& items() const { return items_; }
    bool expand(int item, bool open);
    void expand_all(int top);
    void set_pictures(int kind, std::shared_ptr<draw::picture_list> its_pictures);
    const std::shared_ptr<draw::picture_list>& pictures(int kind) const {
        return kind == TVSIL_STATE ? state_pictures_ : pictures_;
    }

  protected:
    void paint(draw::painter&) override;
    void changed() override;

  private:
    enum class by : unsigned char { program, pointer, key };

    // treeview.cpp
    std::optional<std::intptr_t> answer_items(std::uint32_t number, std::uintptr_t first,
                                              std::intptr_t second);
    std::optional<std::intptr_t> answer_records(std::uint32_t number, std::uintptr_t first,
                                                std::intptr_t second);
    int insert(const tree_view::insertion& wish);
    void put_in_order(int item, const tree_view::order& how);
    bool set(int item, const tree_view::item& what);
    bool remove(std::int64_t item);  // 0: all
    int heir_of(int item) const;     // the item that is chosen when this one goes
    bool sort(std::int64_t parent, const tree_view::order& how);
    bool belongs_behind(int a, int b, const tree_view::order& how);
    bool set_open(int item, std::uint32_t action);
    bool open_around(int item);
    std::intptr_t next(std::uint32_t relation, std::int64_t item);
    bool select(std::uint32_t what, std::int64_t item);
    bool choose(int item, by chooser);  // false: refused, or the tree has gone
    std::intptr_t tell(std::int32_t code, std::uint32_t action, int old_item, int new_item,
                       draw::point at = {});
    void items_changed();
    void set_colour(std::uint32_t number, std::uint32_t colour);

    // treeviewlook.cpp. Places are computed as in a window that isn't mirrored.
    reading seen() const { return reading(window()); }
    void list_shown();
    int count_shown() { return list_shown(), static_cast<int>(shown_.size()); }
    std::u16string_view label_at(std::size_t row) const { return items_[shown_[row]].label; }
    int row_height() const;
    int rows_in_view() const { return std::max(1, area().height() / row_height()); }
    bool has_buttons_at(int level) const { return level > 1 || is(TVS_LINESATROOT); }
    bool has_button(int item) const {
        return is(TVS_HASBUTTONS) &&
               (!items_[item].children.empty() || items_[item].tree_view::item::children);
    }
    int label_width(const tree_items::node& of) const;
    std::shared_ptr<const draw::font> font_of(const tree_items::node& of) const;
    struct parts {
        draw::rectangle whole, button, mark, picture, label;
    };
    parts parts_of(int item);
    int hit(draw::point place, std::uint32_t* where = nullptr);
    void update_bars();
    void scroll_to(std::int64_t across, std::int64_t row);
    bool show_item(int item);  // opens the items around it; false: it has gone
    draw::rectangle edited_label() override { return parts_of(edited_).label; }
    void invalidate_item(int item);
    bool has_marks() const { return state_pictures_ || is(TVS_CHECKBOXES); }
    void paint_item(draw::painter& on, int item);
    void paint_lines(draw::painter& on, int item, const parts& where);
    void paint_mark(draw::painter& on, const tree_items::node& of, const draw::rectangle& place);
    void describe(accessible& what, std::intptr_t part) override;

    // treeviewinput.cpp
    std::optional<std::intptr_t> answer_input(std::uint32_t number, std::uintptr_t first,
                                              std::intptr_t second);
    void press(draw::point place, bool twice);
    void press_right(draw::point place, bool twice);
    void release(draw::point place);
    void move_pointer(draw::point place);
    bool press_key(std::uintptr_t key);
    int moved_by(std::uintptr_t key);
    bool open_by_key(std::uintptr_t key);
    void toggle_mark(int item);
    void choose_alone(int item, by chooser);
    void type(char16_t letter);
    HWND edit(int item);

    tree_items items_;
    std::vector<int> shown_;
    bool listed_ = false;
    int widest_ = 0;
    std::shared_ptr<draw::picture_list> pictures_, state_pictures_;
    int indent_ = 19;
    int across_ = 0, first_row_ = 0;
    int chosen_ = 0, drop_ = 0, hot_ = 0;
    bool updates_ = false;  // a call to update the scroll bars is posted

    int pressed_ = 0;
    bool holds_ = false, by_right_ = false;
};

}  // namespace gui
