// Dynamic libraries, found by their names as LoadLibraryW does.
#pragma once

#include "win/module.h"

// Returns null when the library can't be loaded. `status` becomes 1 after success, else 0.
HMODULE shr_load_library(const char16_t* file, std::int32_t* status = nullptr);
// Returns null when the module has no such name.
void* shr_get_proc_address(HMODULE module, const char* name);
void* shr_get_proc_address(HMODULE module, const char16_t* name);
void shr_free_library(HMODULE module);
