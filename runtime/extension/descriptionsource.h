// Library entries for what an extension library describes: Quillon sources, which the compiler makes native
// types and functions of.
//
// All methods of a class stand in one block in the order of the description, since that gives them their
// numbers.
#pragma once

#include "description.h"

namespace extension {

struct entry_source {
    std::u16string entry;  // the name of the compiled entry
    std::u16string text;
};

// Returns the sources for the library with that path. When a name is described twice, the last source counts;
// a forward declaration counts only without the class itself.
std::vector<entry_source> sources_of(const description& described, std::u16string_view path);

}  // namespace extension
