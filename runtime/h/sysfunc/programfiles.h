// Finds files that a script names without the whole path, wherever its program was started from.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "objmgr/session.h"

namespace sysfunc {

// The file that the program was started from: the host's module, or else the library of the application.
// Empty for none.
std::u16string program_file(COB_THIS* session);
// Searches the folder of sources that was started, the folder of program_file(), and where the system looks.
std::optional<std::u16string> find_file(COB_THIS* session, std::u16string_view name);

bool is_built_in_theme(std::u16string_view name);
// Returns the file of a theme, which programs name by its folder in "theme190" or by a path. A program that
// is handed out has the file as an entry of that name.
std::u16string theme_file(const std::u16string& name);
// Searches for a theme's file beside the program, and beside the runtime.
std::optional<std::u16string> find_theme(COB_THIS* session, const std::u16string& name);

}  // namespace sysfunc
