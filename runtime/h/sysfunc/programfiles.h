// Files that a script names without the whole path. Its program may have been started from anywhere.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "objmgr/session.h"

namespace sysfunc {

// The file that the program was started from: the host's module, or else the library of the application.
// Empty for none.
std::u16string program_file(COB_THIS* session);
// In the folder that was started, in that of the file above, or where the system looks.
std::optional<std::u16string> find_file(COB_THIS* session, std::u16string_view name);

// Whether the name stands for the built-in look.
bool is_built_in_theme(std::u16string_view name);
// The file of a theme, by the name that programs give it: that of a folder in "theme190", or a path. Programs
// that are handed out have it as an entry of that name.
std::u16string theme_file(const std::u16string& name);
// Beside the program, or beside the runtime.
std::optional<std::u16string> find_theme(COB_THIS* session, const std::u16string& name);

}  // namespace sysfunc
