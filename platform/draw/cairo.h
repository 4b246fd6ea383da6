// cairo, loaded at first use: cairo().move_to(context, x, y).
#pragma once

#include <cairo-ft.h>
#include <cairo-pdf.h>
#include <cairo.h>

#include "draw/latetable.h"

namespace draw {

inline const win::late_library& cairo_library() {
    static const win::late_library library("libcairo.so.2");
    return library;
}

struct cairo_functions {
#define DRAW_CAIRO(name) LATE_MEMBER(cairo_library(), cairo_##name, name)
#include "draw/cairofunctions.def"
#undef DRAW_CAIRO
};

inline const cairo_functions& cairo() {
    // The comma expression checks the library first: `needed_library` calls `win::end_without` if
    // it is missing, so the table is built only once the library is known to be there.
    static const cairo_functions functions =
        (needed_library(cairo_library(), "libcairo.so.2"), cairo_functions());
    return functions;
}

}  // namespace draw
