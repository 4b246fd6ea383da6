// Where the parts of a text stand in its area, for whoever draws them.
#pragma once

#include <functional>
#include <string_view>

#include "draw/font.h"
#include "draw/geometry.h"
#include "draw/text.h"

namespace draw {

struct text_piece {
    std::u16string_view text;               // a line, or what stands between two tabs
    point at;                               // its upper left corner
    int marked_left = 0, marked_right = 0;  // from there on: the letter that an ampersand marks
};

void lay_out(const rectangle&, std::u16string_view, const font&, const text_options&,
             const std::function<void(const text_piece&)>&);

}  // namespace draw
