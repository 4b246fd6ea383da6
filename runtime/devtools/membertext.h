// Members of a class as lines of a source.
#pragma once

#include <string>

#include "objmgr/fields.h"

namespace devtools {

// A class that has another name in the text.
struct renamed_class {
    std::u16string_view name, written;
};

// Return an empty text when a type has no name for other entries, or a constant has no literal.
std::u16string field_line(COB_THIS* session, ob_group* group, const ob_field_info& field,
                          const renamed_class& renamed);
std::u16string routine_line(COB_THIS* session, ob_group* group, const ob_prototype& prototype,
                            const renamed_class& renamed);

// Makes the proxy that a class names in "proxyname", beside it in the library. False when that fails.
[[nodiscard]] bool write_wanted_proxy(COB_THIS* session, const char16_t* library, ob_group* group);

}  // namespace devtools
