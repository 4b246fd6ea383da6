// Paints an element of a band: background and border, then the item as its kind shows it (items/itemkind.h).
#pragma once

#include "arrangement.h"
#include "draw/painter.h"

namespace gridlet {

class looks;
struct screen_look;

// Paints as on paper when `look` is null. `ink` is the colour of texts that have none of their own.
void paint_element(draw::painter& on, looks& in, const band_place& band, const element_place& each,
                   std::u16string_view text, draw::colour ink, screen_look* look);
// Paints the lines between the rows of a grid, and below its headings.
void paint_lines(draw::painter& on, const band_place& band, draw::size area);

}  // namespace gridlet
