// The library that reads XML. Every version of it has the functions that are used here.
#pragma once

#include "shr/latelibrary.h"

namespace shr::xml {

inline const late_library& library() {
    static const late_library it("libxml2.so.2");
    return it;
}
#define XML(function) LATE_FUNCTION(shr::xml::library(), function)

}  // namespace shr::xml
