// The object behind a list box, from which the list of a combo box derives. Messages and changes stand in
// listbox.cpp, keys, pointer and look in listboxview.cpp.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "gui/control.h"
#include "gui/controls/common.h"
#include "gui/controls/listbox/listbox.h"
#include "gui/controls/rows.h"
#include "gui/controls/selectiondrag.h"
#include "gui/controls/typeahead.h"
#include "gui/theme/theme.h"

namespace gui {

class list_box_control : public control {
  public:
    explicit list_box_control(HWND window) : control(window) {}

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    int row_at(draw::point place) const;
    int first_chosen() const;
    std::u16string_view text(std::size_t row) const { return rows_[row].text; }
    std::size_t count() const { return rows_.size(); }
    void show_pictures(const row_pictures& its_pictures);
    // Takes the rows of another list, with their pictures and the choice.
    void take_rows(list_box_control& from);
    int row_height() const;
    int content_height() const;  // of a row, without the room around it
    int widest() const;          // the width of the widest row
    // Paints a row, here or in the field of a combo box. The parent may draw it.
    void paint_row(draw::painter& on, std::size_t row, const draw::rectangle& place, theme::state how,
                   std::uint32_t more_item_state = 0) const;
    void paint_text(draw::painter& on, std::u16string_view text, const draw::rectangle& place,
                    theme::state how) const;

  protected:
    static constexpr int none = -1;

    void paint(draw::painter&) override;
    void changed() override;
    virtual void tell(std::uint16_t code);
    // What the parent is told when it is asked to draw a row: the kind and the window of the control.
    virtual DRAWITEMSTRUCT drawn_for() const;

    bool several() const { return style() & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL); }
    bool has_row(std::int64_t row) const { return row >= 0 && row < static_cast<std::int64_t>(rows_.size()); }
    int current() const { return several() ? caret_ : first_chosen(); }
    void choose_only(int row);  // `none` clears the choice
    void show_row(int row);
    void scroll_to(std::int64_t top, std::int64_t across);
    int rows_in_view() const;
    // Returns the row that an arrow or page key leads to, or `none` for other keys.
    int moved_by(std::uintptr_t key, int from) const;
    int found_by(char16_t letter);                   // the next row that the typed letters lead to
    virtual HWND field() const { return window(); }  // the window that letters are typed into

  private:
    struct row {
        std::u16string text;
        std::intptr_t data = 0;
    };

    // listbox.cpp
    std::optional<std::intptr_t> answer_list(std::uint32_t number, std::uintptr_t first,
                                             std::intptr_t second);
    std::intptr_t add(std::intptr_t place, const char16_t* text);
    std::intptr_t remove(std::intptr_t place);
    void clear();
    void sort();
    std::intptr_t find(std::uintptr_t after, std::intptr_t text) const;
    std::intptr_t set_chosen(bool chosen, std::int32_t row);
    std::intptr_t copy_text(std::uintptr_t row_and_room, std::intptr_t to) const;
    void set_row(std::size_t row, bool chosen);
    void rows_changed(std::size_t from, bool moves);
    void update_bars();

    // listboxview.cpp
    bool answer_pointer(std::uint32_t number, std::uintptr_t first, std::intptr_t second);
    void press(draw::point place);
    void drag_to(draw::point place);
    bool press_key(std::uintptr_t key);
    void type(char16_t letter);
    void choose(int row, bool extend, bool keep);  // by the user
    void move_caret(int row);
    void measure();
    void invalidate_row(std::int64_t row);
    draw::rectangle place_of(std::int64_t row) const;
    void draw_by_parent(draw::painter& on, std::size_t row, const draw::rectangle& place, theme::state how,
                        std::uint32_t more_item_state) const;
    draw::text_options text_options() const;
    void describe(accessible& what, std::intptr_t part) override;

    rows<row> rows_;
    int top_ = 0, across_ = 0;
    int caret_ = none, anchor_ = none;  // the current row, and the other end of a span
    int extent_ = 0;                    // the rows' width, as the program has set it; 0: not set
    mutable int widest_ = none;         // none: must be measured
    int height_ = 0;                    // of a row, as the program has set it; 0: not set
    bool asked_height_ = false;
    bool updates_ = false;  // a call to update the scroll bars is posted
    bool sorted_ = true;    // the rows are in the order of their texts
    selection_drag drag_;
    std::vector<std::int32_t> stops_;
    std::optional<row_pictures> pictures_;
};

}  // namespace gui
