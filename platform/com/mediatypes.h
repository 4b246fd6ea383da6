// What the desktop knows of files: their types, such as `application/pdf`, and the programs that open them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace com {

// The folders where the desktop keeps its tables and icons, the user's own first.
std::vector<std::string> data_folders();

// Returns a file's type, by its content where the name doesn't tell; empty without such a file or GIO.
std::string media_type(std::u16string_view file);
// Returns the type of data that are in no file. Never empty where GIO is installed.
std::string media_type(std::u16string_view name, std::string_view bytes);
// The type's name in the user's language: "PDF document". Empty only for an empty type, or without GIO.
std::u16string type_name(const std::string& type);
// Returns the file of an icon for the type, of this size or larger; empty when the desktop has none.
std::u16string icon_file(const std::string& type, int pixels);
// The extension of such files' names, such as `.pdf`; empty for an unknown type.
std::u16string usual_ending(const std::string& type);
// Returns the program that opens files of this type, as the name of its desktop entry: `org.gnome.Evince`,
// which is also its name on D-Bus if it has one. Empty when there is none.
std::string program_for(const std::string& type);
// Opens the file in the type's program, which may be running already. False when that fails.
[[nodiscard]] bool open_in_program(const std::string& type, const std::string& native_file);

}  // namespace com
