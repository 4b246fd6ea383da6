// Shared objects, and the program's table of texts.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

#include "win/types.h"

// The full path, cut at the capacity; answers the number of characters without the closing 0, or the capacity
// when cut.
std::uint32_t GetModuleFileNameW(HMODULE module, char16_t* buffer, std::uint32_t capacity);
// "X.dll" means what is registered as that, or X.so in the folder of the runtime, then X.so and libX.so where
// the system looks. Other names go to the system as they are.
HMODULE LoadLibraryW(const char16_t* name);
bool FreeLibrary(HMODULE module);
void* GetProcAddress(HMODULE module, const char* name);

// Copies a text of the registered tables, cut at the capacity; answers its length, 0 when there is none.
int LoadStringW(std::uint32_t number, char16_t* buffer, int capacity);

namespace win {

std::u16string module_path(HMODULE module);
// The module that holds this code or datum.
HMODULE module_of(const void* address);
// Counts as loading it once more: FreeLibrary takes that back.
HMODULE hold_module(HMODULE module);
// What the system says of a library that LoadLibraryW did not load.
std::u16string load_failure(const char16_t* name);
// The folder of the runtime, without closing slash.
std::u16string runtime_folder();
// From now on the name, such as "x.dll", loads this shared object, which is a part of the program. The bytes
// stay for the life of the process.
void register_module(const char* name, std::span<const std::byte> image);
// The path of a program of ours, named without ending: a part of this one, or a file beside the runtime.
std::string program_file(const std::string& name);
// The bytes of the part that has this name; none when it is no part.
std::span<const std::byte> registered_module(std::string name);

struct string_entry {
    std::uint32_t number;
    const char16_t* text;
};
// The entries are sorted by number and stay where they are for the life of the process. A later table goes
// first.
void register_strings(std::span<const string_entry> table);
std::u16string_view find_string(std::uint32_t number);  // empty when there is none

}  // namespace win
