// cairo, loaded at first use: cairo().move_to(context, x, y).
#pragma once

#include <cairo-ft.h>
#include <cairo-pdf.h>
#include <cairo.h>

#include "draw/latetable.h"

namespace draw {

inline const shr::late_library& cairo_library() {
    static const shr::late_library library("libcairo.so.2");
    return library;
}

#define DRAW_CAIRO(f)                                                                                     \
    f(create) f(destroy) f(save) f(restore) f(status) f(new_path) f(close_path) f(move_to) f(line_to)     \
        f(curve_to) f(arc) f(rectangle) f(fill) f(fill_preserve) f(stroke) f(clip) f(reset_clip) f(paint) \
            f(paint_with_alpha) f(set_matrix) f(get_matrix) f(identity_matrix) f(transform) f(translate)  \
                f(scale) f(rotate) f(set_source_rgba) f(set_source_surface) f(set_source) f(set_operator) \
                    f(set_line_width) f(set_line_cap) f(set_line_join) f(set_dash) f(set_antialias)       \
                        f(push_group) f(pop_group_to_source) f(mask_surface) f(set_font_face)             \
                            f(set_font_matrix) f(set_font_options) f(show_glyphs) f(get_source)           \
                                f(clip_extents) f(set_fill_rule) f(show_page)
#define DRAW_MEMBER(name) LATE_MEMBER(cairo_library(), cairo_##name, name)
struct cairo_functions {
    DRAW_CAIRO(DRAW_MEMBER)
};
#undef DRAW_MEMBER

inline const cairo_functions& cairo() {
    static const cairo_functions functions =
        (needed_library(cairo_library(), "libcairo.so.2"), cairo_functions());
    return functions;
}

}  // namespace draw
