// The object behind an edit. Messages and changes of the text stand in edit.cpp, where the caret can go in
// editplaces.cpp, how all looks in editview.cpp. Keys, pointer and menu are in textcontrol.h.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "gui/controls/edit/edit.h"
#include "gui/controls/edit/edithistory.h"
#include "gui/controls/edit/editlines.h"
#include "gui/controls/textcontrol.h"
#include "gui/controls/writtenplace.h"

namespace gui {

class edit_control : public text_control<std::size_t> {
  public:
    using text_control::text_control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;
    const std::optional<edit::replacement>& told() const { return told_; }

  protected:
    void paint(draw::painter&) override;
    void changed() override;
    void composing(std::u16string_view) override;

    // Overridden by edits with a mask (editmask.cpp).
    void replace_selection(std::u16string_view text, by how, bool can_undo = true) override;
    virtual int room_for_buttons() const { return 0; }  // their width beside the text
    bool has_buttons_at_left() const { return style_of(window()).extended_style & WS_EX_LEFTSCROLLBAR; }
    draw::rectangle without_buttons(draw::rectangle room) const {
        if (has_buttons_at_left())
            room.left += room_for_buttons();
        else
            room.right -= room_for_buttons();
        return room;
    }
    span around(std::size_t position, text_unit) const override;
    const std::u16string& own_text() const { return text_; }
    std::size_t limit() const { return limit_; }
    // The text without what a mask shows behind it.
    virtual std::u16string_view written(const std::u16string& text) const { return text; }
    // Replaces the whole text, and tells the parent if it is another one.
    void change(const std::u16string& text, std::size_t caret, text_step kind = text_step::alone,
                bool can_undo = true);
    virtual bool change_back(bool forth);  // undoes or repeats a step; false when there is none

    // Overridden by edits with ink.
    virtual void tell_change();
    draw::point scrolled() const { return {across_, static_cast<int>(first_line_) * font().height()}; }

  private:
    static constexpr std::size_t no_limit = 0x7FFFFFFE;

    // edit.cpp
    std::optional<std::intptr_t> answer_edit(std::uint32_t number, std::uintptr_t first,
                                             std::intptr_t second);
    std::size_t anchor() const override { return anchor_; }
    std::size_t caret() const override { return caret_; }
    bool can_write() const override { return !is(ES_READONLY); }
    bool several_lines() const override { return is(ES_MULTILINE); }
    bool is_secret() const override { return is(ES_PASSWORD); }
    void take_text(std::u16string_view given);  // set by the program
    void set_text(std::u16string text);
    void set_case(std::u16string& text) const;
    std::intptr_t get_line(std::size_t line, char16_t* to) const;
    std::size_t length_of_line(std::int64_t position) const;
    void put(std::size_t from, std::size_t to, std::u16string_view text);  // without checks
    std::u16string allowed(std::u16string_view text, by how) const;
    std::size_t put_what_fits(std::size_t from, std::u16string_view text, draw::size before);
    bool has_room(draw::size before) const;
    draw::size used() const;
    void erase_from_caret(std::size_t to, by how) override {
        const marked_text before = marked();
        anchor_ = to;
        replace({}, how, true, before);
    }
    marked_text marked() const { return {anchor_, caret_}; }
    void replace(std::u16string_view text, by how, bool can_undo, const marked_text& before);
    void note(edit_history::step made, bool can_undo);  // a change that can't be undone clears the history
    bool go_back(bool forth) override {
        went_back_ = false;
        return change_back(forth);
    }
    bool can_go_back() const override { return history_.can_go_back(); }
    std::u16string chosen() const override { return text_.substr(begin(), end() - begin()); }
    void copy() const;
    void cut();
    void paste();
    void select(std::size_t anchor, std::size_t caret, bool show) override;
    void start();
    void take_focus(bool is_here);

    // editplaces.cpp
    bool is_right_to_left() const override { return lines_.options().right_to_left; }
    std::size_t end_of_text() const override { return text_.size(); }
    std::size_t next(std::size_t from, text_unit) const override;
    std::size_t previous(std::size_t from, text_unit) const override;
    std::size_t edge_of_line(bool end) const override;
    void move_lines(std::int64_t lines, bool selects) override;
    void move_page(bool forth, bool selects) override;
    bool scroll_lines(std::int64_t lines) override {
        return scroll_to(static_cast<std::int64_t>(first_line_) + lines, across_);
    }
    draw::point below_caret() const override;

    // editview.cpp
    draw::rectangle text_area() const;
    std::u16string_view shown() const { return drawn_.empty() ? text_ : drawn_; }
    std::u16string_view shown(std::size_t line) const;
    void update_shown();
    int left_of(std::size_t line) const;
    draw::point place_of(std::size_t position) const;
    int place_of_line(std::size_t line) const;  // its upper edge
    std::size_t position_at(draw::point, draw::nearest) const override;
    std::size_t position_in_line(std::size_t line, int x, draw::nearest) const;
    std::size_t end_of_line(std::size_t line) const;
    void show_caret();    // scrolls to it
    void update_caret();  // puts the blinking line at its place
    void update_bars();
    bool can_scroll(std::uint32_t bar) const;  // also while there is nothing to scroll
    bool scroll_to(std::int64_t line, std::int64_t across);
    void scroll_by_bar(bool upright, std::uintptr_t what);
    void invalidate_lines(std::size_t from, std::size_t to);
    std::vector<draw::text_span> selected_in(std::size_t line, std::u16string_view text,
                                             const draw::text_options& options) const;
    void paint_line(draw::painter&, std::size_t line, const draw::rectangle& room) const;
    std::size_t lines_in_view() const;

    std::u16string text_;
    std::u16string drawn_;  // shown instead of `text_` when letters are hidden or lines joined; else empty
    edit_lines lines_;
    edit_history history_{4'000'000};
    std::size_t anchor_ = 0, caret_ = 0;
    std::size_t limit_ = no_limit;
    std::optional<edit::replacement> told_;  // the change that the parent is being told of
    bool modified_ = false, went_back_ = false;
    bool is_telling_ = false;

    std::size_t first_line_ = 0;
    int across_ = 0;  // pixels that are scrolled out at the left
    int left_margin_ = 3, right_margin_ = 3;
    std::vector<std::int32_t> stops_;  // of tabs, in quarters of an average letter; a single one is repeated
    std::u16string composing_, cue_;
    bool cue_with_focus_ = false;
};

}  // namespace gui
