// Pango, loaded for the first text that needs shaping: pango().layout_set_text(...). It may be missing.
#pragma once

#include <pango/pangofc-font.h>
#include <pango/pangoft2.h>

#include "draw/latetable.h"

namespace draw {

inline const win::late_library& pango_library() {
    static const win::late_library library("libpangoft2-1.0.so.0");
    return library;
}

#define DRAW_PANGO(f)                                                                                      \
    f(ft2_font_map_new) f(ft2_font_map_set_resolution) f(font_map_create_context) f(context_set_base_dir)  \
        f(layout_new) f(layout_set_text) f(layout_set_font_description) f(layout_set_attributes)           \
            f(layout_set_single_paragraph_mode) f(layout_set_auto_dir) f(layout_context_changed)           \
                f(layout_get_line_readonly) f(attr_list_new) f(attr_list_insert) f(attr_font_features_new) \
                    f(font_description_new) f(font_description_free) f(font_description_set_family)        \
                        f(font_description_set_weight) f(font_description_set_style)                       \
                            f(font_description_set_absolute_size) f(fc_font_get_pattern)
#define DRAW_MEMBER(name) LATE_MEMBER(pango_library(), pango_##name, name)
struct pango_functions {
    DRAW_PANGO(DRAW_MEMBER)
};
#undef DRAW_MEMBER

inline const pango_functions& pango() {
    static const pango_functions functions;
    return functions;
}

}  // namespace draw
