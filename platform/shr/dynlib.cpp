#include "shr/dynlib.h"

#include <string>

#include "shr/text.h"

HMODULE shr_load_library(const char16_t* file, std::int32_t* status) {
    HMODULE module = file && *file ? LoadLibraryW(file) : nullptr;
    if (status) *status = module != nullptr;
    return module;
}

void* shr_get_proc_address(HMODULE module, const char* name) {
    return name && *name ? GetProcAddress(module, name) : nullptr;
}

void* shr_get_proc_address(HMODULE module, const char16_t* name) {
    if (!name) return nullptr;
    std::size_t length = shr_text_length(name);
    std::string bytes(length * 3, '\0');
    bytes.resize(shr_wide_to_utf8(bytes.data(), bytes.size(), name, length));
    return shr_get_proc_address(module, bytes.c_str());
}

void shr_free_library(HMODULE module) {
    if (module) FreeLibrary(module);
}
