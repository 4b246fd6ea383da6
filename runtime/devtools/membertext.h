// Members of a class as lines of a source.
#pragma once

#include <string>

#include "objmgr/fields.h"

namespace devtools {

// A class that has another name in the text.
struct renamed_class {
    std::u16string_view name, written;
};

// Empty for a constant whose value no source can tell, and where a type has no name for other entries.
std::u16string field_line(COB_THIS* session, ob_group* group, const ob_field_info& field,
                          const renamed_class& renamed);
std::u16string routine_line(COB_THIS* session, ob_group* group, const ob_prototype& prototype,
                            const renamed_class& renamed);

// A class that begins with a text in "proxyname" gets the proxy of that name, beside it in the library. False
// when that can't be made.
[[nodiscard]] bool write_wanted_proxy(COB_THIS* session, const char16_t* library, ob_group* group);

}  // namespace devtools
