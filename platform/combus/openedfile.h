// Opens files in programs of the desktop.
#pragma once

#include <string>
#include <string_view>

#include "com/result.h"
#include "combus/calls.h"

namespace combus {

// The interface of programs that can be asked to open files.
inline constexpr std::string_view application = "org.freedesktop.Application";

// A file that exists, and the program for it.
struct found_file {
    std::string path;  // absolute
    // the name of the program that the desktop opens the file with; empty when there is none
    std::string program;
};
// Returns MK_E_CANTOPENFILE when there is no such file.
[[nodiscard]] HRESULT find_file(std::u16string_view file, found_file& found);

// Has the program open a file. The path is one on the program's machine.
[[nodiscard]] HRESULT open_file(const place& program, const std::string& path);

}  // namespace combus
