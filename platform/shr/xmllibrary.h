// The library that reads XML. Every version of it has the functions that are used here.
#pragma once

#include "win/latelibrary.h"

namespace shr::xml {

inline const win::late_library& library() {
    static const win::late_library it("libxml2.so.2");
    return it;
}
#define XML(function) LATE_FUNCTION(shr::xml::library(), function)

}  // namespace shr::xml
