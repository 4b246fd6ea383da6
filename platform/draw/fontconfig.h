// fontconfig, loaded at first use: fontconfig().FontMatch(...).
#pragma once

#include <fontconfig/fontconfig.h>

#include "draw/latetable.h"

namespace draw {

// The library object is made on the first call and shared by all files that include this header,
// since an inline function has just one static.
inline const win::late_library& fontconfig_library() {
    static const win::late_library library("libfontconfig.so.1");
    return library;
}

// A function must be listed here, without its Fc prefix, before fontconfig() offers it.
#define DRAW_FONTCONFIG(f)                                                                                  \
    f(PatternCreate) f(PatternDestroy) f(PatternReference) f(PatternAddString) f(PatternAddInteger)         \
        f(PatternAddDouble) f(PatternAddBool) f(PatternGetString) f(PatternGetInteger) f(PatternGetBool)    \
            f(PatternGetMatrix) f(ConfigSubstitute) f(DefaultSubstitute) f(FontMatch) f(WeightFromOpenType) \
                f(ConfigGetConfigFiles) f(ConfigGetFontDirs) f(StrListNext) f(StrListDone)                  \
                    f(ObjectSetCreate) f(ObjectSetAdd) f(ObjectSetDestroy) f(PatternFilter) f(NameUnparse)  \
                        f(NameParse) f(GetVersion) f(FontList) f(FontSetDestroy)
// Gives the member `FontMatch` the type of `FcFontMatch`, so calls are still checked against the
// real header.
#define DRAW_MEMBER(name) LATE_MEMBER(fontconfig_library(), Fc##name, name)
struct fontconfig_functions {
    DRAW_FONTCONFIG(DRAW_MEMBER)
};
#undef DRAW_MEMBER

// The comma makes needed_library() run before the table is built, so a missing library ends the
// program with its message before a function is looked up.
inline const fontconfig_functions& fontconfig() {
    static const fontconfig_functions functions =
        (needed_library(fontconfig_library(), "libfontconfig.so.1"), fontconfig_functions());
    return functions;
}

}  // namespace draw
