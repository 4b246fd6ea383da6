// The object behind an edit. What it does stands in five files: messages and changes of the text in edit.cpp,
// keys in editkeys.cpp, the pointer in editpointer.cpp, its menu in editmenu.cpp, where all stands and how it
// looks in editview.cpp.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "gui/control.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/edit/edithistory.h"
#include "gui/controls/edit/editlines.h"
#include "gui/controls/selectiondrag.h"

namespace gui {

class edit_control : public control {
  public:
    explicit edit_control(HWND window) : control(window) {}

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;
    std::optional<edit::addition> addition() const {
        if (added_from_ == no_limit) return std::nullopt;
        return edit::addition{added_from_, std::u16string_view(text_).substr(added_from_)};
    }

  protected:
    void paint(draw::painter&) override;
    void changed() override;
    void composing(std::u16string_view) override;

    // For edits with a mask (maskededit.cpp).
    enum class by { typing, pasting, program };
    virtual void replace_selection(std::u16string_view text, by how, bool can_undo = true);
    virtual int room_for_buttons() const { return 0; }  // at the right
    const std::u16string& own_text() const { return text_; }
    bool is(std::uint32_t bits) const { return (style() & bits) == bits; }
    std::size_t begin() const { return std::min(anchor_, caret_); }
    std::size_t end() const { return std::max(anchor_, caret_); }
    bool erases_forth() const { return caret_ < anchor_; }
    std::size_t limit() const { return limit_; }
    // Tells when the text has changed.
    void change(const std::u16string& text, std::size_t caret);

  private:
    static constexpr std::size_t no_limit = 0x7FFFFFFE;
    enum class unit : unsigned char { letter, word, line };
    struct span {
        std::size_t begin, end;
    };

    // edit.cpp
    std::optional<std::intptr_t> answer_edit(std::uint32_t number, std::uintptr_t first,
                                             std::intptr_t second);
    bool several_lines() const { return is(ES_MULTILINE); }
    void set_text(std::u16string_view text);
    void set_case(std::u16string& text) const;
    std::intptr_t get_line(std::size_t line, char16_t* to) const;
    std::size_t length_of_line(std::int64_t position) const;
    void put(std::size_t from, std::size_t to, std::u16string_view text);  // without any question
    std::u16string allowed(std::u16string_view text, by how) const;
    std::size_t put_what_fits(std::size_t from, std::u16string_view text, draw::size before);
    bool has_room(draw::size before) const;
    draw::size used() const;
    bool go_back(bool forth);
    void tell_change();
    void copy() const;
    void cut();
    void paste();
    void select(std::size_t anchor, std::size_t caret, bool show);

    // editkeys.cpp
    void start();
    void take_focus(bool is_here);
    bool press(std::uintptr_t key);
    bool press_arrow(std::uintptr_t key, bool control, bool shift);
    void type(char16_t unit);
    void erase(bool forth, bool word);
    void move(std::size_t to, bool selects);
    void move_lines(std::int64_t lines, bool selects);
    std::size_t word_end(std::size_t from) const;  // where the next word begins
    std::size_t word_begin(std::size_t from) const;

    // editmenu.cpp
    void open_menu(std::intptr_t place);
    void take_command(std::uintptr_t command);

    // editpointer.cpp
    bool answer_pointer(std::uint32_t number, std::uintptr_t first, std::intptr_t second);
    void drag_to(draw::point);
    void press_pointer(draw::point, unit how);
    span around(std::size_t position) const;
    void offer_chosen() const;  // to the middle button, in all programs
    void paste_chosen(draw::point);

    // editview.cpp
    draw::rectangle text_area() const;
    std::u16string_view shown() const { return drawn_.empty() ? text_ : drawn_; }
    std::u16string_view shown(std::size_t line) const;
    void update_shown();
    int left_of(std::size_t line) const;
    draw::point place_of(std::size_t position) const;
    int place_of_line(std::size_t line) const;  // its upper edge
    std::size_t position_at(draw::point) const;
    std::size_t position_in_line(std::size_t line, int x) const;
    std::size_t end_of_line(std::size_t line) const;
    void show_caret();    // scrolls to it
    void update_caret();  // where it blinks
    void update_bars();
    bool scroll_to(std::int64_t line, std::int64_t across);
    void scroll_by_bar(bool upright, std::uintptr_t what);
    void invalidate_lines(std::size_t from, std::size_t to);
    std::vector<draw::text_span> selected_in(std::size_t line, std::u16string_view text,
                                             const draw::text_options& options) const;
    void paint_line(draw::painter&, std::size_t line, const draw::rectangle& room) const;
    std::size_t lines_in_view() const;

    std::u16string text_;
    std::u16string drawn_;  // in its place, when letters are hidden or lines joined; else empty
    edit_lines lines_;
    edit_history history_;
    std::size_t anchor_ = 0, caret_ = 0;  // a selection lies between them
    std::size_t limit_ = no_limit;
    std::size_t added_from_ = no_limit;  // while the parent is told of a text that has come behind all others
    bool modified_ = false, went_back_ = false;
    char16_t first_half_ = 0;  // of a letter that is typed in two

    std::size_t first_line_ = 0;
    int across_ = 0;     // pixels that are scrolled out at the left
    int wished_x_ = -1;  // of the caret, while it goes up and down
    int left_margin_ = 3, right_margin_ = 3;
    std::vector<std::int32_t> stops_;  // of tabs, in quarters of an average letter; a single one is repeated
    std::u16string composing_, cue_;
    bool cue_with_focus_ = false;

    selection_drag drag_;
    unit drag_unit_ = unit::letter;
    span held_{0, 0};  // what the press chose
    std::uint32_t last_press_ = 0;
};

}  // namespace gui
