// Files that programs of the desktop open.
#pragma once

#include <string>
#include <string_view>

#include "com/result.h"
#include "combus/calls.h"

namespace combus {

// The interface of programs that can be asked to open files.
inline constexpr std::string_view application = "org.freedesktop.Application";

// MK_E_CANTOPENFILE for a file that is not there.
[[nodiscard]] HRESULT open_file(const place& program, std::u16string_view file);

}  // namespace combus
