// The object behind a list view. Messages and changes of rows stand in listview.cpp, columns and order in
// listviewcolumns.cpp, places and look in listviewlook.cpp, keys and pointer in listviewinput.cpp.
//
// A row holds the texts of its columns one behind the other, parted by 0. Nothing is kept for rows that don't
// show: where one stands follows from its number, except for icons that were moved by hand.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "gui/controls/labelcontrol.h"
#include "gui/controls/listview/headerstrip.h"
#include "gui/controls/listview/listview.h"
#include "gui/controls/reading.h"
#include "gui/controls/rows.h"
#include "gui/theme/theme.h"

namespace gui {

class list_view_control final : public label_control {
  public:
    explicit list_view_control(HWND window) : label_control(window) {}

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    // For the functions of `list_view`.
    std::u16string text(int row, int column) const;
    const header_strip& header() const { return header_; }
    enum class order : unsigned char { none, up, down, compared };
    // Whether the rows are sorted so: by their labels, or by a comparison. New texts may end that.
    bool are_in(order wanted) const { return rows_.size() < 2 || order_ == wanted; }
    int place_for(std::u16string_view texts, bool down) const;
    void set_pictures(int kind, std::shared_ptr<draw::picture_list> its_pictures);
    const std::shared_ptr<draw::picture_list>& pictures(int kind) const {
        return pictures_[static_cast<std::size_t>(kind)];
    }

  protected:
    void paint(draw::painter&) override;
    void changed() override;

  private:
    static constexpr int none = -1;
    enum view_kind : std::uint32_t { icons, report, small_icons, list };

    struct row {
        std::u16string texts;
        std::intptr_t data = 0;
        int picture = none;
        std::uint16_t state = 0;  // what its LVIS_ bits tell, without focus and selection
        bool asked = false;       // the parent has the texts
        bool moved = false;       // in views with icons, the row stands where `place` says
        draw::point place;
    };
    using row_list = rows<row>;

    // Runs `call` for each number that must follow its row. `pressed_` may be a column.
    template <class Call>
    void for_each_followed(const Call& call) {
        for (int* const each : {&right_row_, &edited_}) call(*each);
        if (holds_ != holds::header) call(pressed_);
        for (int* const each : followed_) call(*each);
    }

    // listview.cpp
    std::optional<std::intptr_t> answer_rows(std::uint32_t number, std::uintptr_t first,
                                             std::intptr_t second);
    int insert(const LVITEMW& wish);
    bool remove(std::int64_t at);
    bool remove_all();
    void forget_rows();  // tells the parent that each row goes
    std::intptr_t get(LVITEMW& wish) const;
    bool set(const LVITEMW& wish);
    bool set_text(std::int64_t at, int column, const char16_t* text);
    bool set_state(int at, std::uint32_t state, std::uint32_t mask);  // false: the list has gone
    std::uint32_t state_of(int at) const;
    std::intptr_t next(int from, std::uint32_t flags) const;
    std::intptr_t find(int from, const LVFINDINFOW& wish) const;
    std::intptr_t tell(std::int32_t code, int at, int column = 0, draw::point place = {});
    bool tell_change(std::int32_t code, int at, std::uint32_t old_state, std::uint32_t new_state);
    void set_colour(std::uint32_t number, std::uint32_t colour);
    void rows_changed(std::int64_t from, bool moves);
    bool has_row(std::int64_t at) const { return at >= 0 && at < static_cast<std::int64_t>(rows_.size()); }
    bool has_extended(std::uint32_t bits) const { return extended_ & bits; }
    bool has_marks() const { return has_extended(LVS_EX_CHECKBOXES) || pictures_[LVSIL_STATE]; }
    draw::size icon() const;  // listviewlook.cpp: of pictures, at least as high as a check box
    row& at(std::int64_t place) { return rows_[static_cast<std::size_t>(place)]; }
    const row& at(std::int64_t place) const { return rows_[static_cast<std::size_t>(place)]; }

    // listviewcolumns.cpp
    std::optional<std::intptr_t> answer_columns(std::uint32_t number, std::uintptr_t first,
                                                std::intptr_t second);
    int insert_column(int place, const LVCOLUMNW& wish);
    bool remove_column(int column);
    bool set_column(int column, const LVCOLUMNW& wish);
    bool get_column(int column, LVCOLUMNW& wish) const;
    void fit_column(int column);
    bool sort(const list_view::order& how);
    void look_at_order(int added);

    // listviewlook.cpp
    view_kind view() const { return static_cast<view_kind>(style_ & 3); }
    bool has_header() const { return view() == report && !is(LVS_NOCOLUMNHEADER) && header_.count(); }
    int header_height() const { return has_header() ? font().height() + 8 : 0; }
    // Places are computed as in a window that isn't mirrored.
    reading seen() const { return reading(window()); }
    draw::rectangle body() const;                                          // without the header
    draw::point origin() const { return {-across_, body().top - down_}; }  // where the places of rows begin
    draw::size cell() const;
    int cells_in_line() const;  // 1 in a report
    draw::size extent() const;  // of all rows
    draw::rectangle place_of(std::int64_t at) const;
    struct parts {
        draw::rectangle whole, mark, picture, label;
    };
    parts parts_of(std::int64_t at) const;
    struct span {
        std::int64_t begin, end;
    };
    span rows_in(const draw::rectangle& area) const;
    int row_at(draw::point place) const;
    int hit(LVHITTESTINFO& wish) const;
    void scroll_to(std::int64_t across, std::int64_t down);
    void show_row(int at);
    draw::rectangle edited_label() override;
    void show_edited_label();
    void update_bars();
    void invalidate_row(std::int64_t at);
    void paint_row(draw::painter& on, int at);
    void paint_cells(draw::painter& on, int at, const parts& where, theme::state how);
    void paint_label(draw::painter& on, int at, const parts& where, theme::state how);
    void paint_picture(draw::painter& on, int at, const draw::rectangle& place, theme::state how) const;
    void paint_mark(draw::painter& on, int at, const draw::rectangle& place, theme::state how) const;
    draw::colour ink(theme::state how) const;
    void describe(accessible& what, std::intptr_t part) override;

    // listviewinput.cpp
    std::optional<std::intptr_t> answer_input(std::uint32_t number, std::uintptr_t first,
                                              std::intptr_t second);
    void press(draw::point place, bool twice);
    void press_right(draw::point place);
    void release(draw::point place);
    void move_pointer(draw::point place);
    bool press_header(draw::point place, bool twice);
    void drag_header(draw::point place);
    void release_header(draw::point place);
    void stretch_band(draw::point place);
    bool choose(int at, bool extend, bool keep);  // false: the list has gone
    bool choose_none();
    bool choose_no_other(const followed& row);
    void toggle_mark(int at);
    std::intptr_t press_key(std::uintptr_t key);
    int moved_by(std::uintptr_t key) const;
    void type(char16_t letter);
    std::u16string label_at(std::size_t row) const;  // empty once the list has gone
    void activate(int at);
    void set_hot(int at);
    HWND edit(int at);
    void take_label(std::optional<std::u16string> typed);

    row_list rows_;
    header_strip header_;
    std::array<std::shared_ptr<draw::picture_list>, 3> pictures_;
    std::uint32_t extended_ = 0;
    int across_ = 0, down_ = 0;
    int focus_ = none, anchor_ = none, hot_ = none;
    mutable int widest_ = none;  // width of the widest label; none: not measured
    int moved_rows_ = 0;         // how many rows have `moved`
    int sorts_ = 0;              // above 0 while rows are sorted: texts can't change
    order order_ = order::none;
    std::vector<int*> followed_;  // `none` once their rows have gone
    bool updates_ = false;        // a call to update the scroll bars is posted

    // What the pointer holds.
    enum class holds : unsigned char { nothing, row, band, header } holds_ = holds::nothing;
    int pressed_ = none, right_row_ = none;
    bool keep_others_ = false;  // other chosen rows stay chosen until the pressed one is released
    draw::point pointer_;
    draw::rectangle band_;  // relative to the corner of all rows
};

// Returns the text of a column from the texts of a row; empty when the row has fewer.
inline std::u16string_view column_text(std::u16string_view texts, int column) {
    for (; column > 0; --column) {
        const std::size_t end = texts.find(u'\0');
        if (end == std::u16string_view::npos) return {};
        texts.remove_prefix(end + 1);
    }
    return texts.substr(0, texts.find(u'\0'));
}

}  // namespace gui
