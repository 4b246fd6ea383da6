// How the headers beside this one make a typed table of a late library from one list of function names:
//
//     #define DRAW_CAIRO(f) f(move_to) f(line_to) ...
//     #define DRAW_MEMBER(name) LATE_MEMBER(cairo_library(), cairo_##name, name)
//     struct cairo_functions { DRAW_CAIRO(DRAW_MEMBER) };
//
// and cairo().move_to(context, x, y) calls the function. Nothing of these libraries may be linked.
#pragma once

#include "win/latelibrary.h"

namespace draw {

// What text and shapes can't do without. Says on the terminal what is missing and ends the program; whoever
// can tell the user better asks missing_library() in draw.h before.
const win::late_library& needed_library(const win::late_library&, const char* file);

}  // namespace draw

#define LATE_MEMBER(library, function, name) decltype(&(function)) name = LATE_FUNCTION(library, function);
