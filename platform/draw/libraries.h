// The libraries that do the work. Each is loaded at its first use:
//
//     CAIRO(move_to)(context, x, y);
//
// This needs the library's own header, too.
#pragma once

#include "win/latelibrary.h"

namespace draw {

// Nothing can be drawn without these, so the program ends with a message on stderr when one is missing.
const win::late_library& cairo_library();
const win::late_library& fontconfig_library();
const win::late_library& freetype_library();
bool can_draw();  // false instead of ending the program

// These may be missing.
const win::late_library& cups_library();    // the print service
const win::late_library& emf_library();     // converts enhanced metafiles to SVG
const win::late_library& pango_library();   // places letters that depend on each other
const win::late_library& pixbuf_library();  // reads and writes picture files

}  // namespace draw

#define CAIRO(name) LATE_CALL(draw::cairo_library(), cairo_##name)
#define CUPS(name) LATE_CALL(draw::cups_library(), name)
#define FONTCONFIG(name) LATE_CALL(draw::fontconfig_library(), Fc##name)
#define FREETYPE(name) LATE_CALL(draw::freetype_library(), FT_##name)
#define PANGO(name) LATE_CALL(draw::pango_library(), pango_##name)
#define PIXBUF(name) LATE_CALL(draw::pixbuf_library(), gdk_pixbuf_##name)
