// The control that shows and edits a rich text. Keys, pointer and menu work as in all text controls, by the
// base class; the rest is in these files:
//
//     richcontrol.cpp   creation, messages, and what the parent is told
//     writing.cpp       changes by the user
//     formatting.cpp    formats that the user chooses
//     moving.cpp        moving the caret
//     looking.cpp       scrolling, layout and painting
//     copying.cpp       the clipboard
//     messages.cpp      the control's own messages
//     finding.cpp       searching, and input fields
//     counting.cpp      lines, characters and positions, as scripts count them
//     fieldplaces.cpp   areas of input fields
//     reading.cpp       descriptions for screen readers
//
// Scripts can change the document at any time; the control then follows.
#pragma once

#include <set>

#include "../document/fields.h"
#include "../document/search.h"
#include "../letters/controlletters.h"
#include "bars.h"
#include "commands.h"
#include "gui/controls/textcontrol.h"
#include "letterformat.h"
#include "richtext.h"
#include "settings.h"
#include "shown.h"

namespace rich_text {

// The left and right edge of the text, in pixels from the control's left edge.
struct text_column {
    int left = 0, right = 0;
};

class rich_control : public gui::text_control<place> {
  public:
    rich_control(HWND window, bool is_in_gridlet);
    ~rich_control() override;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    // Used by the operations for scripts.
    document& edited() { return document_; }
    const document& edited() const { return document_; }
    bool is_modified() const { return is_modified_; }  // whether the document differs from the file
    void set_modified(bool modified) { is_modified_ = modified; }
    properties& own_properties() { return properties_; }
    const settings& its_settings() const { return settings_; }
    void set(const settings& wanted);

    band edited_band() const { return document_.selected().in; }
    const story& edited_story() const { return document_.of(edited_band()); }
    range selected() const { return document_.selected().range(); }
    void edit(band wanted);
    // Calls a function with another band edited, and then restores the edited band.
    void work_in(band wanted, const std::function<void()>& call);
    place end_of_text() const override { return end_of(edited_story()); }
    void choose(range wanted);  // selects a range and scrolls to it
    text_format format_for_next() const;
    void change_letters(const text_change& change);
    void change_paragraphs(const std::function<void(paragraph_format&)>& change);
    // Replaces the selected text, and puts the caret behind the new one.
    void put(const story& what);
    void put(std::u16string_view text);

    // Most of these select what they find, and return whether there is such a thing (finding.cpp).
    bool find(const search& what, bool from_beginning);
    bool find_next();
    bool choose_word();
    bool choose_field(location where, std::u16string_view name);  // an empty name finds any field
    bool put_field(std::u16string_view name);
    std::optional<found_field> current_field() const;
    std::u16string name_of_field() const;  // the current field's name, or empty

    bool undo() { return go_back(false); }
    bool can_undo() const { return document_.can_undo(); }
    bool copy();
    bool cut();
    bool paste();
    bool put_picture(std::string bytes, std::int32_t percent);  // 0: the picture's own size
    std::string document_as_rtf() const;                        // empty for an empty document
    std::string selected_as_rtf() const;                        // empty without a selection
    // Runs `call` with each format of the selected text, or with the format of the letter typed next.
    void each_selected_format(const std::function<void(const text_format&)>& call) const;

    void replace_all(contents wanted);
    void tell_change();  // tells the parent of a finished change

    // Whether the text that a script inserted last has ended a paragraph, and no other follows yet.
    bool has_ended_paragraph() const { return ended_paragraphs_.contains(edited_band()); }
    void paragraph_has_ended() { ended_paragraphs_.insert(edited_band()); }

    control_letters& letters() { return letters_; }

    // Tells the parent window, and returns its answer.
    std::intptr_t tell(told what, const void* arguments = nullptr);

    // For a Gridlet that is shown as this letter (fieldplaces.cpp).
    std::vector<field_place> fields() const;
    void scroll_to_field(std::u16string_view name);
    void paint_above(engine::painting above) { paints_above_ = std::move(above); }

    const layout& on_papers();  // the layout on pages, for page numbers
    void choose_size();         // gives a document without a paper size that of the usual printer
    std::size_t page();         // the page of the caret
    bool scroll_lines(std::int64_t lines) override;
    bool scroll_pages(int pages);
    bool is_preview() const { return is_preview_; }
    void preview(bool shows);

    // Used by the bars.
    bool has_format(command which) const;  // of the whole selection
    bool can_do(command which) const;
    std::u16string value_of(command which) const;  // the text in a field of the tool bar
    std::shared_ptr<gui::menu> menu_of(command which) const;
    const paragraph_format& format_of_paragraph() const {
        return edited_story()[selected().begin.paragraph]->format;
    }
    text_column column() const;

    // Lines and characters from 1, as scripts count them (counting.cpp).
    std::int32_t line_count() const;
    std::size_t caret_line() const { return shown_.line_of(edited_band(), caret()); }  // from 0
    range letters_of_line(std::size_t line) const;                                     // without a line end
    std::u16string text_of_line(std::size_t line) const;
    struct counted_place {
        std::int32_t line = 0, character = 0;
    };
    counted_place counted(place where) const;
    struct counted_range {
        counted_place from, to;  // the first and last character; 0 and 0 for a caret
    };
    counted_range counted_selection() const;
    bool place_caret(counted_place at);
    bool select_further(std::int32_t characters, std::int32_t lines);
    bool select_counted(counted_range wanted);
    std::int32_t fill(const position_record& record) const;

  protected:
    void paint(draw::painter& on) override;
    void changed() override;
    void composing(std::u16string_view text) override;

  private:
    // Choices for the next letter, until it is typed or the caret moves.
    struct letter_to_come {
        std::optional<text_format> format;
        // Whether the letter goes into the field beside it, like the letter before.
        std::optional<at_field> beside;
    };
    letter_to_come& next_letter() { return next_letters_[static_cast<std::size_t>(edited_band())]; }
    const letter_to_come& next_letter() const {
        return next_letters_[static_cast<std::size_t>(edited_band())];
    }

    // richcontrol.cpp
    std::intptr_t take_message(std::uint32_t number, std::uintptr_t first, std::intptr_t second);
    void start(const creation_block* given);
    void take_look();
    void take_focus(bool is_here);
    void document_changed(const change& made);
    std::optional<std::intptr_t> answer_text(std::uint32_t number, std::uintptr_t first,
                                             std::intptr_t second);
    bool answer_input(std::uint32_t number, std::uintptr_t first, std::intptr_t second);
    void tell_input(std::uint32_t number);
    void tell_key(std::uintptr_t key);
    std::u16string stored_text() const;  // the window's text

    // messages.cpp
    std::optional<std::intptr_t> answer_message(std::uint32_t number, std::uintptr_t first,
                                                std::intptr_t second);
    std::optional<std::intptr_t> answer_places(std::uint32_t number, std::uintptr_t first,
                                               std::intptr_t second);
    std::int32_t give_letter_format(letter_format& to) const;
    std::int32_t take_letter_format(const letter_format& from);

    // counting.cpp
    std::optional<place> place_of(counted_place at) const;
    place place_behind(counted_place at) const;

    // finding.cpp
    bool choose_found(const std::optional<range>& found);

    // copying.cpp
    bool can_paste() const override;
    contents copy_of_selected() const;

    // writing.cpp
    bool can_write() const override { return !settings_.is_read_only && !is_preview_; }
    std::u16string chosen() const override;
    void replace_selection(std::u16string_view text, by how, bool can_undo = true) override;
    void erase_from_caret(place to, by how) override;
    void break_line() override;
    bool go_back(bool forth) override;
    bool can_go_back() const override { return document_.can_undo(); }
    at_field edges_for_typing(range where) const;
    void was_changed();

    // formatting.cpp
    bool do_command(std::uint16_t number);
    bool press_own(std::uintptr_t key);
    bool choose_colour();
    void add_to_menu(gui::menu& shown) override;

    // moving.cpp
    place anchor() const override { return document_.selected().anchor; }
    place caret() const override { return document_.selected().caret; }
    bool is_right_to_left() const override;
    place next(place from, gui::text_unit unit) const override;
    place previous(place from, gui::text_unit unit) const override;
    place edge_of_line(bool end) const override;
    span around(place at, gui::text_unit unit) const override;
    place position_at(draw::point at, draw::nearest wanted) const override;
    void select(place anchor, place caret, bool shows) override;
    void move_lines(std::int64_t lines, bool selects) override;
    void move_page(bool forth, bool selects) override;
    void press_band(draw::point at);
    void press_picture(draw::point at);
    void tell_field(const std::u16string& before);

    // looking.cpp
    draw::rectangle text_area() const { return text_area_; }
    draw::rectangle area_of_text() const override { return text_area_; }
    void place_bars();
    layout_options wanted_options() const;
    void lay_out();
    std::size_t page_with(band which) const;
    bool shows_papers() const { return settings_.has_bands || is_preview_; }
    std::int32_t units_of(int pixels) const;
    int pixels_below(std::int64_t units) const;
    int pixels_around(std::int64_t units) const;
    draw::point origin() const;  // the document's corner in the window
    draw::point in_units(draw::point in_window) const;
    draw::rectangle in_window(const draw::rectangle& units) const;
    draw::rectangle caret_area() const;
    draw::point below_caret() const override;
    draw::size scrolled_size() const;  // in pixels
    bool scroll_to(draw::point wanted);
    std::intptr_t answer_scroll(bool upright, std::uintptr_t what);
    void update_bars();  // the scroll bars
    void update_caret();
    void show_caret();
    void invalidate_units(const draw::rectangle& units);
    void invalidate_between(place one, place other);
    bool shows_selection() const { return focused() && !is_preview_; }
    void paint_papers(draw::painter& on, const draw::rectangle& seen) const;
    void paint_document(draw::painter& on, const draw::rectangle& seen) const;

    draw::rectangle area_of_field(const found_field& which) const;  // fieldplaces.cpp

    // reading.cpp
    void describe(gui::accessible& what, std::intptr_t part) override;

    bool is_in_gridlet_;
    document document_;
    settings settings_;
    properties properties_;
    shown_document shown_{document_};
    control_letters letters_{*this};
    bars bars_;
    draw::rectangle text_area_;
    std::unique_ptr<layout> papers_;        // null until needed
    std::int32_t pixel_ = units_per_pixel;  // the size of a pixel in the document's units
    draw::point scrolled_;                  // the scrolled distance in pixels
    std::size_t page_ = 0;                  // the page whose header or footer is edited
    std::array<letter_to_come, all_bands.size()> next_letters_;
    std::optional<search> searched_;
    bool has_begun_ = false, is_composing_ = false, is_preview_ = false;
    // is_modified_: since the file was read or saved; was_typed_: since the last event `modified`.
    bool is_modified_ = false, was_typed_ = false;
    bool has_untold_change_ = false;
    std::set<band> ended_paragraphs_;
    const void* told_arguments_ = nullptr;
    engine::painting paints_above_;
};

// The numbers that scripts have for bands; those of the first page count as header and footer.
std::int32_t number_of(band which);
std::optional<band> band_of(std::int32_t number);

rich_control* control_of(HWND window);  // null for other windows

}  // namespace rich_text
