#include "draw/libraries.h"

namespace draw {

namespace {

constexpr const char* cairo_file = "libcairo.so.2";  // needs fontconfig and FreeType itself

win::late_library needed(const char* file) {
    const win::late_library found(file);
    if (!found) win::end_without(file);
    return found;
}

}  // namespace

const win::late_library& cairo_library() {
    static const win::late_library library = needed(cairo_file);
    return library;
}

const win::late_library& fontconfig_library() {
    static const win::late_library library = needed("libfontconfig.so.1");
    return library;
}

const win::late_library& freetype_library() {
    static const win::late_library library = needed("libfreetype.so.6");
    return library;
}

bool can_draw() {
    static const win::late_library library(cairo_file);
    return static_cast<bool>(library);
}

const win::late_library& cups_library() {
    static const win::late_library library("libcups.so.2");
    return library;
}

const win::late_library& emf_library() {
    static const win::late_library library("libemf2svg.so.1");
    return library;
}

const win::late_library& pango_library() {
    static const win::late_library library("libpangoft2-1.0.so.0");
    return library;
}

const win::late_library& pixbuf_library() {
    static const win::late_library library("libgdk_pixbuf-2.0.so.0");
    return library;
}

}  // namespace draw
