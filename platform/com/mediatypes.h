// What the desktop knows of files: their types, such as `application/pdf`, and the programs that open them.
#pragma once

#include <string>
#include <string_view>

namespace com {

// By the file's content, where its name doesn't tell. Empty when there is no such file.
std::string media_type(std::u16string_view file);
// The name of its desktop entry, such as `org.gnome.Evince`, which is also its name on the bus if it has one.
// Empty when no program opens such files.
std::string program_for(const std::string& type);
// Starts that program with the file, or has it open another window. False when that fails.
[[nodiscard]] bool open_in_program(const std::string& type, const std::string& native_file);

}  // namespace com
