// Applies format changes of .doc files to letters, paragraphs, rows and pages.
#pragma once

#include "../letters.h"
#include "file.h"

namespace rich_text::binary {

struct letter_look {
    text_format format;
    script_format complex, asian;
    std::uint32_t style = 0;    // a character style
    std::uint32_t picture = 0;  // offset in the data
    char16_t symbol = 0;        // shown in place of the letter
    face_name symbol_face;
    bool is_special = false, is_hidden = false, is_form = false;
};

struct paragraph_look {
    std::uint32_t style = 0;
    paragraph_format format;
    bool aligns_logically = false;      // "left" means where lines begin
    std::uint32_t list = 0, level = 0;  // the list counts from 1; 0 for none
    bool in_table = false, ends_row = false;
    std::int32_t depth = 1;  // how many tables are nested here
    bool ends_inner_row = false;
    std::uint32_t more_changes = 0;  // their offset in the data
    table_row row;
    std::vector<table_cell> cells;
    std::vector<bool> joined;
    std::array<border, 6> borders;  // for cells without their own
};

using faces = std::vector<face_name>;

// A switch such as bold may be relative to `style`: "the same" or "the opposite".
void apply(letter_look& to, std::string_view changes, const letter_look& style, const faces& all);
void apply(paragraph_look& to, std::string_view changes);

void put_row_borders(paragraph_look& to);  // copies them into the cells
void apply(page_setup& to, std::string_view changes);
bool section_begins_page(std::string_view changes);

std::int32_t length_of(std::int32_t twips);

}  // namespace rich_text::binary
