// libemf2svg, which converts enhanced metafiles to SVG, loaded for the first of them. It may be missing.
#pragma once

#include <emf2svg.h>

#include "draw/latetable.h"

namespace draw {

inline const win::late_library& emf_library() {
    static const win::late_library library("libemf2svg.so.1");
    return library;
}

}  // namespace draw
