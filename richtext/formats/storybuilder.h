// Makes a story of what a reader comes across, one thing after the other.
#pragma once

#include <optional>
#include <span>

#include "formats.h"

namespace rich_text {

inline constexpr std::int32_t longest_length = 1'000'000;  // 3.5 m

// Names of fonts without what would end them elsewhere; the other one where nothing is left.
face_name clean_face(std::u16string_view name, const face_name& usual);

// The usual paper takes the place of one that has no room for text, and bands of the first page go when that
// has none of its own.
contents finished(contents read, const reading& how);

// Where the number of a page stands, or that of all.
std::shared_ptr<const inset> inset_of_number(inset::kind which);

class story_builder {
  public:
    void add(std::u16string_view text, const text_format& format);
    void add(std::shared_ptr<const inset> shown, const text_format& format);
    // Within a field no other begins, and the end of a paragraph is that of a line.
    void begin_field(std::u16string_view name);
    void end_field(const text_format& format);  // for one without text

    bool has_text() const { return !current_.text.empty() || !current_.fields.empty() || field_; }
    // `usual` is for a paragraph without text.
    void end_paragraph(const paragraph_format& format, const text_format& usual, bool in_table = false);
    void end_cell(const paragraph_format& format, const text_format& usual);
    // The same behind the end of its last paragraph, if it has any.
    void close_cell(const paragraph_format& format, const text_format& usual);
    // Takes as many cells as have ended; without any there is no row. `joined` tells which of them are one
    // with the cell before.
    void end_row(table_row row, std::span<const table_cell> cells, const std::vector<bool>& joined = {});

    // The last paragraph has ended, or ends now.
    story take(const paragraph_format& format, const text_format& usual, extent what);

  private:
    struct open_field {
        std::size_t begin;
        std::u16string name;
        int inner = 0;
    };
    void close_field(const text_format& format);  // with those within it
    std::shared_ptr<paragraph> take_current(const paragraph_format& format, const text_format& usual);
    void share_tabs(tab_stops& tabs);
    void give_up_row();

    paragraph current_;
    std::optional<open_field> field_;
    tab_stops tabs_before_;
    story done_;
    std::vector<std::shared_ptr<paragraph>> row_;  // paragraphs of the row that has not ended yet
    std::size_t cells_ = 0;                        // of that row, which have ended
};

}  // namespace rich_text
