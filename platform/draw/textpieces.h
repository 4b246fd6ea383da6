// Splits a text into pieces and tells where each lies in the area, for code that draws them.
#pragma once

#include <functional>
#include <string_view>

#include "draw/font.h"
#include "draw/geometry.h"
#include "draw/text.h"

namespace draw {

struct text_piece {
    std::u16string_view text;               // a line, or a part of it between two tabs
    point at;                               // its upper left corner
    int marked_left = 0, marked_right = 0;  // edges of the letter to underline, from `at`
};

void lay_out(const rectangle&, std::u16string_view, const font&, const text_options&,
             const std::function<void(const text_piece&)>&);

}  // namespace draw
