// Paints what stands in a band, on a screen as on paper: its ground and border, then the item as its kind
// shows it (items/itemkind.h).
#pragma once

#include "arrangement.h"
#include "draw/painter.h"

namespace gridlet {

class looks;
struct screen_look;

// Without a look as on paper. The text is what people read there, the ink that of all that has no other one.
void paint_element(draw::painter& on, looks& in, const band_place& band, const element_place& each,
                   std::u16string_view text, draw::colour ink, screen_look* look);
// Between the rows of a grid, and below its headings.
void paint_lines(draw::painter& on, const band_place& band, draw::size area);

}  // namespace gridlet
