// gdk-pixbuf, which decodes pictures, loaded for the first picture. It may be missing.
#pragma once

#include <gdk-pixbuf/gdk-pixbuf.h>

#include "draw/latetable.h"

namespace draw {

inline const win::late_library& pixbuf_library() {
    static const win::late_library library("libgdk_pixbuf-2.0.so.0");
    return library;
}

#define DRAW_PIXBUF(f)                                                                                   \
    f(get_width) f(get_height) f(get_rowstride) f(get_n_channels) f(read_pixels) f(loader_new_with_type) \
        f(loader_write) f(loader_close) f(loader_get_pixbuf) f(loader_get_animation) f(loader_set_size)  \
            f(animation_is_static_image) f(animation_get_iter) f(animation_iter_get_pixbuf)              \
                f(animation_iter_get_delay_time) f(animation_iter_advance)
#define DRAW_MEMBER(name) LATE_MEMBER(pixbuf_library(), gdk_pixbuf_##name, name)
struct pixbuf_functions {
    DRAW_PIXBUF(DRAW_MEMBER)
    LATE_MEMBER(pixbuf_library(), g_object_unref, unref)
    LATE_MEMBER(pixbuf_library(), g_signal_connect_data, connect)
};
#undef DRAW_MEMBER

inline const pixbuf_functions& pixbuf() {
    static const pixbuf_functions functions;
    return functions;
}

}  // namespace draw
