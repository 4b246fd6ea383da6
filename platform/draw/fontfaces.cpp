#include <algorithm>

#include "draw/font.h"
#include "draw/fontconfig.h"
#include "win/utf8.h"

namespace draw {

std::vector<std::u16string> font_faces() {
    const fontconfig_functions& fc = fontconfig();
    FcPattern* const all = fc.PatternCreate();
    FcObjectSet* const wanted = fc.ObjectSetCreate();
    fc.ObjectSetAdd(wanted, FC_FAMILY);
    FcFontSet* const found = fc.FontList(nullptr, all, wanted);
    std::vector<std::u16string> faces;
    for (int number = 0; found && number < found->nfont; ++number) {
        FcChar8* name = nullptr;
        if (fc.PatternGetString(found->fonts[number], FC_FAMILY, 0, &name) == FcResultMatch)
            faces.push_back(win::from_utf8(reinterpret_cast<const char*>(name)));
    }
    if (found) fc.FontSetDestroy(found);
    fc.ObjectSetDestroy(wanted);
    fc.PatternDestroy(all);
    std::sort(faces.begin(), faces.end());
    faces.erase(std::unique(faces.begin(), faces.end()), faces.end());
    return faces;
}

}  // namespace draw
