// FreeType, loaded at first use: freetype().New_Face(...).
#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include "draw/latetable.h"

namespace draw {

inline const win::late_library& freetype_library() {
    static const win::late_library library("libfreetype.so.6");
    return library;
}

// A function missing from this list can't be called through freetype(); its name stands here
// without the FT_ prefix.
#define DRAW_FREETYPE(f)                                                                          \
    f(Init_FreeType) f(New_Face) f(Get_Char_Index) f(Set_Charmap) f(Get_Advance) f(Set_Char_Size) \
        f(Select_Size) f(Load_Glyph) f(Render_Glyph) f(Outline_Translate) f(Outline_Transform)    \
            f(Outline_Embolden) f(Get_Sfnt_Table)
#define DRAW_MEMBER(name) LATE_MEMBER(freetype_library(), FT_##name, name)
// Each member gets its function from its own initializer, so constructing the struct fills the
// whole table.
struct freetype_functions {
    DRAW_FREETYPE(DRAW_MEMBER)
};
#undef DRAW_MEMBER

inline const freetype_functions& freetype() {
    // Built once, at the first call; the check for the library must stay left of the comma, before
    // the lookups.
    static const freetype_functions functions =
        (needed_library(freetype_library(), "libfreetype.so.6"), freetype_functions());
    return functions;
}

}  // namespace draw
