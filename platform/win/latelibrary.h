// A shared library of the system that is loaded at its first use, so that programs which don't need it start
// sooner. It is never unloaded. Don't link the program with it.
//
//     const win::late_library& xml() {
//         static const win::late_library library("libxml2.so.2");
//         return library;
//     }
//     static const auto read = LATE_FUNCTION(xml(), xmlReadMemory);
#pragma once

#include <dlfcn.h>

namespace win {

class late_library {
  public:
    explicit late_library(const char* file) : handle_(dlopen(file, RTLD_NOW | RTLD_LOCAL)) {}

    explicit operator bool() const { return handle_ != nullptr; }
    // Returns null when the library or the name is missing.
    void* find(const char* name) const { return handle_ ? dlsym(handle_, name) : nullptr; }

  private:
    void* handle_;
};

// Ends the program with a message on stderr that says why this library, which it needs, can't be loaded.
[[noreturn]] void end_without(const char* file);

}  // namespace win

// The address of a function or variable of the library, with the type that its header declares. When the
// header makes the name a macro for another, such as one with a version, that one is looked up.
#define LATE_FUNCTION(library, name) reinterpret_cast<decltype(&(name))>((library).find(LATE_NAME(name)))
#define LATE_NAME(name) #name
// The same, looked up once for each place that calls it.
#define KEPT_LATE_FUNCTION(library, name)                               \
    ([] {                                                               \
        static const auto late_function = LATE_FUNCTION(library, name); \
        return late_function;                                           \
    }())
