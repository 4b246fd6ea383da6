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

#define DRAW_CAIRO(f)                                                                                        \
    f(create) f(destroy) f(save) f(restore) f(status) f(new_path) f(close_path) f(move_to) f(line_to) f(     \
        curve_to) f(arc) f(rectangle) f(fill) f(fill_preserve) f(stroke) f(clip) f(reset_clip) f(paint)      \
        f(paint_with_alpha) f(set_matrix) f(get_matrix) f(identity_matrix) f(transform) f(translate) f(      \
            scale) f(rotate) f(set_source_rgba) f(set_source_surface) f(set_source) f(set_operator)          \
            f(set_line_width) f(set_line_cap) f(set_line_join) f(set_dash) f(set_antialias) f(push_group) f( \
                pop_group_to_source) f(mask_surface) f(set_font_face) f(set_font_matrix) f(set_font_options) \
                f(show_glyphs) f(glyph_path) f(get_source) f(clip_extents) f(show_page) f(device_to_user) f( \
                    device_to_user_distance) f(user_to_device) f(pattern_set_extend) f(pattern_set_filter)   \
                    f(pattern_set_matrix) f(image_surface_create_for_data) f(image_surface_create) f(        \
                        image_surface_get_data) f(image_surface_get_stride) f(surface_mark_dirty)            \
                        f(surface_flush) f(surface_destroy) f(surface_finish) f(surface_write_to_png_stream) \
                            f(surface_set_mime_data) f(surface_status) f(surface_set_device_offset)          \
                                f(matrix_init) f(matrix_init_identity) f(matrix_init_scale)                  \
                                    f(matrix_init_translate) f(ft_font_face_create_for_pattern)              \
                                        f(font_face_destroy) f(font_options_create) f(font_options_destroy)  \
                                            f(font_options_set_hint_style) f(font_options_set_hint_metrics)  \
                                                f(pdf_surface_create) f(pdf_surface_create_for_stream)       \
                                                    f(pdf_surface_set_size) f(pdf_surface_set_metadata)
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
