// A library of the machine that is loaded by the first who needs it, so that programs which don't need it
// start sooner. It is never unloaded, and nothing of it may be linked.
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
    // Null when the library or the name is missing.
    void* find(const char* name) const { return handle_ ? dlsym(handle_, name) : nullptr; }

  private:
    void* handle_;
};

// Says on the terminal why a library that nothing works without can't be loaded, and ends the program.
[[noreturn]] void end_without(const char* file);

}  // namespace win

// The address of a function or a variable, with the type that its header declares. A name that the header
// turns into another, such as one with a version, is looked for as that.
#define LATE_FUNCTION(library, name) reinterpret_cast<decltype(&(name))>((library).find(LATE_NAME(name)))
#define LATE_NAME(name) #name
