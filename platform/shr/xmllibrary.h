// The library that reads XML. Every version of it has the functions that are used here.
#pragma once

#include <string_view>

#include "win/latelibrary.h"

namespace shr::xml {

inline const win::late_library& library() {
    static const win::late_library it("libxml2.so.2");
    return it;
}
#define XML(function) LATE_FUNCTION(shr::xml::library(), function)

// The parsers for XML and HTML compare each attribute with all others of its element. So whoever calls one
// asks this before.
bool has_too_many_attributes(std::string_view bytes);

}  // namespace shr::xml
