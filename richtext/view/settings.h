// The attributes that scripts can set, with their initial values.
#pragma once

#include <string>

#include "gui/programcolours.h"
#include "richtext.h"

namespace rich_text {

struct settings {
    std::uint32_t ground = window_colour, field_ground = 0xF8F0E4;  // colours as scripts give them
    bool horizontal_bar = false, vertical_bar = true;
    bool wraps_words = true;
    bool frames_pictures = false;
    bool shows_returns = false, shows_spaces = false, shows_tabs = false;
    bool shows_fields = false, shows_field_names = false;
    bool tool_bar = false, ruler = false, status_bar = false;
    bool has_bands = false;  // shows pages with headers and footers
    bool has_menu = true;
    bool is_read_only = false;
    std::int32_t unit = 0;  // 0: 1/100 mm, 1: 1/1000 inch
    std::int32_t undo_depth = 0;
    std::u16string document_name, pointer;

    friend bool operator==(const settings&, const settings&) = default;
};

settings settings_of(const creation_block& given);
void set_usual(creation_block& to);

// Convert between the control's unit and that of documents.
std::int32_t from_unit(std::int32_t unit, std::int64_t length);
std::int32_t to_unit(std::int32_t unit, std::int64_t length);

}  // namespace rich_text
