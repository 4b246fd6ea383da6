// The functions of an extension library, by their plain names.
#pragma once

#include "ovx.h"
#include "win/module.h"

namespace extension {

// Ignores functions of libraries that this one is linked with, such as the runtime's own OVX_GetVersion.
template <typename Function>
Function entry_point(HMODULE library, const char* name) {
    void* found = GetProcAddress(library, name);
    return found && win::module_of(found) == library ? reinterpret_cast<Function>(found) : nullptr;
}

inline constexpr std::uint32_t first_wide_version = 0x10000;

}  // namespace extension
