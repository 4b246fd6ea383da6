// Files that programs of the desktop open.
#pragma once

#include <string>
#include <string_view>

#include "com/result.h"
#include "combus/calls.h"

namespace combus {

// The interface of programs that can be asked to open files.
inline constexpr std::string_view application = "org.freedesktop.Application";

// A file that is there.
struct found_file {
    std::string path;     // whole
    std::string program;  // the name of the one that the desktop opens it with; empty when there is none
};
// MK_E_CANTOPENFILE for a file that is not there.
[[nodiscard]] HRESULT find_file(std::u16string_view file, found_file& found);

// The path is one of the program's own machine.
[[nodiscard]] HRESULT open_file(const place& program, const std::string& path);

}  // namespace combus
