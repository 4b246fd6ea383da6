/*
 * Deals with absent libraries: `missing_library` returns the file name of the first of three that
 * isn't there, while `needed_library` calls `win::end_without` with the name.
 */
#include "draw/draw.h"

#include "draw/cairo.h"
#include "draw/fontconfig.h"
#include "draw/freetype.h"

namespace draw {

const win::late_library& needed_library(const win::late_library& library, const char* file) {
    if (!library) win::end_without(file);
    return library;
}

const char* missing_library() {
    if (!fontconfig_library()) return "libfontconfig.so.1";
    if (!freetype_library()) return "libfreetype.so.6";
    if (!cairo_library()) return "libcairo.so.2";
    return nullptr;
}

}  // namespace draw
