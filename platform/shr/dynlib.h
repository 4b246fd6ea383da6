// Dynamic libraries. Names are read as LoadLibraryW does.
#pragma once

#include "win/module.h"

// Null when it can't be loaded. The status becomes 1 when the library was loaded, else 0.
HMODULE shr_load_library(const char16_t* file, std::int32_t* status = nullptr);
// Null when the module has no such name.
void* shr_get_proc_address(HMODULE module, const char* name);
void* shr_get_proc_address(HMODULE module, const char16_t* name);
void shr_free_library(HMODULE module);
