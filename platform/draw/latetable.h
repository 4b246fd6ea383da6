// Makes a table of typed functions for a library that is loaded at its first use:
//
//     #define DRAW_CAIRO(f) f(move_to) f(line_to) ...
//     #define DRAW_MEMBER(name) LATE_MEMBER(cairo_library(), cairo_##name, name)
//     struct cairo_functions { DRAW_CAIRO(DRAW_MEMBER) };
//
// cairo().move_to(context, x, y) then calls the function. The program must not be linked with such a library.
#pragma once

#include "win/latelibrary.h"

namespace draw {

// For libraries without which no text or shape can be drawn. Ends the program with a message on stderr when
// the library is missing; to tell the user in a better way, call missing_library() in draw.h before.
const win::late_library& needed_library(const win::late_library&, const char* file);

}  // namespace draw

#define LATE_MEMBER(library, function, name) decltype(&(function)) name = LATE_FUNCTION(library, function);
