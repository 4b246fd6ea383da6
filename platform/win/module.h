// Shared objects, and the program's tables of texts.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

#include "win/types.h"

// Copies the module's full path, cut at the capacity. Returns the number of characters without the closing 0,
// or the capacity when cut.
std::uint32_t GetModuleFileNameW(HMODULE module, char16_t* buffer, std::uint32_t capacity);
// "X.dll", or X without any ending, means the part that register_module was given under this name, or X.so in
// the folder of the runtime, then X.so and libX.so where the system looks. Other names go to the system as
// they are.
HMODULE LoadLibraryW(const char16_t* name);
bool FreeLibrary(HMODULE module);
void* GetProcAddress(HMODULE module, const char* name);

// Copies a text of the registered tables, cut at the capacity; returns its length, 0 when there is none.
int LoadStringW(std::uint32_t number, char16_t* buffer, int capacity);

namespace win {

std::u16string module_path(HMODULE module);
// Returns the module that contains this function or variable.
HMODULE module_of(const void* address);
// Loads a module once more, so that it stays until a further FreeLibrary.
HMODULE hold_module(HMODULE module);
// Returns the system's reason why LoadLibraryW could not load a library.
std::u16string load_failure(const char16_t* name);
// Returns the folder of the runtime, without closing slash.
std::u16string runtime_folder();
// Makes LoadLibraryW load this image of a shared object, which is built into the program, for a name such as
// "x.dll". The bytes must stay for the life of the process.
void register_module(const char* name, std::span<const std::byte> image);
// Returns the path of a program of ours, named without ending: it is built in, or lies beside the runtime.
std::string program_file(const std::string& name);
// Returns the bytes that were registered under this name; empty when there are none.
std::span<const std::byte> registered_module(std::string name);

struct string_entry {
    std::uint32_t number;
    const char16_t* text;
};
// Adds a table, which must be sorted by number and stay where it is for the life of the process. A table that
// is registered later is searched first.
void register_strings(std::span<const string_entry> table);
std::u16string_view find_string(std::uint32_t number);  // empty when there is none

}  // namespace win
