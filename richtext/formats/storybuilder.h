// Builds a story from the parts that a reader finds, one after the other.
#pragma once

#include <optional>
#include <span>

#include "formats.h"

namespace rich_text {

inline constexpr std::int32_t longest_length = 1'000'000;  // 3.5 m

// Removes control characters, and all from a semicolon on. Returns `usual` when nothing is left.
face_name clean_face(std::u16string_view name, const face_name& usual);

// Replaces a page setup that leaves no room for text, and empties the bands of the first page unless it has
// its own.
contents finished(contents read, const reading& how);

// Makes an inset that shows the page number or the number of pages.
std::shared_ptr<const inset> inset_of_number(inset::kind which);

class story_builder {
  public:
    void add(std::u16string_view text, const text_format& format);
    void add(std::shared_ptr<const inset> shown, const text_format& format);
    // A field can't contain another one, and a paragraph's end in it becomes a line end.
    void begin_field(std::u16string_view name);
    void end_field(const text_format& format);  // `format` is for an empty field

    bool has_text() const { return !current_.text.empty() || !current_.fields.empty() || field_; }
    // `usual` is for an empty paragraph.
    void end_paragraph(const paragraph_format& format, const text_format& usual, bool in_table = false);
    void end_cell(const paragraph_format& format, const text_format& usual);
    // Ends a cell whose last paragraph may have ended already.
    void close_cell(const paragraph_format& format, const text_format& usual);
    // Makes a row of the cells that have ended; without any there is no row. `joined` marks cells that are
    // merged with the one before.
    void end_row(table_row row, std::span<const table_cell> cells, const std::vector<bool>& joined = {});

    // Returns the story. Ends the last paragraph, if necessary.
    story take(const paragraph_format& format, const text_format& usual, extent what);

  private:
    struct open_field {
        std::size_t begin;
        std::u16string name;
        int inner = 0;
    };
    void close_field(const text_format& format);  // also ends fields within it
    std::shared_ptr<paragraph> take_current(const paragraph_format& format, const text_format& usual);
    void share_tabs(tab_stops& tabs);
    void give_up_row();

    paragraph current_;
    std::optional<open_field> field_;
    tab_stops tabs_before_;
    story done_;
    std::vector<std::shared_ptr<paragraph>> row_;  // the paragraphs of the unfinished row
    std::size_t cells_ = 0;                        // how many cells of the unfinished row have ended
};

}  // namespace rich_text
