// Paints what stands in a band as paper shows it.
#pragma once

#include "arrangement.h"
#include "draw/painter.h"

namespace gridlet {

class object;

void paint_element(draw::painter& on, object& of, const band_place& band, const element_place& each,
                   std::u16string_view text, draw::colour ink);
// Between the rows of a grid, and below its headings.
void paint_lines(draw::painter& on, const band_place& band, draw::size area);

}  // namespace gridlet
