// The format of an element: inherited from the one around it, and changed by its name, attributes and CSS.
#pragma once

#include "css.h"
#include "richtext/document/paragraph.h"

namespace rich_text::html {

// Size, margins and borders of a box.
struct box {
    std::optional<std::int32_t> width, height;
    std::int32_t left_margin = 0, right_margin = 0, padding = 0, space = 0;  // `space` is above and below
    table_cell cell;  // borders, background and vertical alignment
};

struct look {
    text_format format;
    paragraph_format paragraph;
    html::box box;  // not inherited
    bool keeps_blanks = false;
    bool is_hidden = false;
    bool in_table = false;
};

bool is_block(std::string_view element);

// Applies the format that elements with this name have. `usual_size` is the usual size of letters.
void apply_element(look& to, std::string_view element, std::int32_t usual_size);
void apply_attribute(look& to, std::string_view element, std::string_view name, std::string_view value);
void apply(look& to, bool is_block, const declarations& told);

}  // namespace rich_text::html
