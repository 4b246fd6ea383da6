// What the desktop knows of files: their types, such as `application/pdf`, and the programs that open them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace com {

// Where it keeps that, the user's own folder first.
std::vector<std::string> data_folders();

// By the file's content, where its name doesn't tell. Empty when there is no such file.
std::string media_type(std::u16string_view file);
// The same for a file that is not on a disk. Never empty where GIO is.
std::string media_type(std::u16string_view name, std::string_view bytes);
// For people, in their language: "PDF document". Empty for an unknown one.
std::u16string type_name(const std::string& type);
// A picture for files of this type, as large or larger; empty when the desktop has none.
std::u16string icon_file(const std::string& type, int pixels);
// What names of such files end with, such as `.pdf`; empty for an unknown type.
std::u16string usual_ending(const std::string& type);
// The name of its desktop entry, such as `org.gnome.Evince`, which is also its name on the bus if it has one.
// Empty when no program opens such files.
std::string program_for(const std::string& type);
// Starts that program with the file, or has it open another window. False when that fails.
[[nodiscard]] bool open_in_program(const std::string& type, const std::string& native_file);

}  // namespace com
