/*
 * Lists the installed font families by asking fontconfig for the family names of all fonts, then
 * sorts them and removes repeats.
 */
#include <fontconfig/fontconfig.h>

#include <algorithm>

#include "draw/font.h"
#include "draw/libraries.h"
#include "win/utf8.h"

namespace draw {

std::vector<std::u16string> font_faces() {
    FcPattern* const all = FONTCONFIG(PatternCreate)();
    FcObjectSet* const wanted = FONTCONFIG(ObjectSetCreate)();
    FONTCONFIG(ObjectSetAdd)(wanted, FC_FAMILY);
    FcFontSet* const found = FONTCONFIG(FontList)(nullptr, all, wanted);
    std::vector<std::u16string> faces;
    for (int number = 0; found && number < found->nfont; ++number) {
        FcChar8* name = nullptr;
        // Takes just the first family name of a font. The name belongs to the pattern, so it is
        // converted before the set is destroyed.
        if (FONTCONFIG(PatternGetString)(found->fonts[number], FC_FAMILY, 0, &name) == FcResultMatch)
            faces.push_back(win::from_utf8(reinterpret_cast<const char*>(name)));
    }
    if (found) FONTCONFIG(FontSetDestroy)(found);
    FONTCONFIG(ObjectSetDestroy)(wanted);
    FONTCONFIG(PatternDestroy)(all);
    std::sort(faces.begin(), faces.end());
    // Fonts of one family, such as regular and bold, give the same name; unique() drops only
    // neighbours, so sorting comes first.
    faces.erase(std::unique(faces.begin(), faces.end()), faces.end());
    return faces;
}

}  // namespace draw
