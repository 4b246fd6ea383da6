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
    // Says on stderr why the library can't be loaded: what its callers return rarely tells that.
    explicit late_library(const char* file);
    // For callers that tell it themselves, or do as well without the library.
    static late_library if_there(const char* file) {
        return late_library(dlopen(file, RTLD_NOW | RTLD_LOCAL));
    }

    explicit operator bool() const { return handle_ != nullptr; }
    // Returns null when the library or the name is missing.
    void* find(const char* name) const { return handle_ ? dlsym(handle_, name) : nullptr; }

  private:
    explicit late_library(void* handle) : handle_(handle) {}

    void* handle_;
};

// Ends the program, which needs this library, with a message on stderr.
[[noreturn]] void end_without(const char* file);

}  // namespace win

// The address of a function or variable of the library, with the type that its header declares. When the
// header makes the name a macro for another, such as one with a version, that one is looked up.
#define LATE_FUNCTION(library, name) reinterpret_cast<decltype(&(name))>((library).find(LATE_NAME(name)))
#define LATE_NAME(name) #name

// The same address, looked up only once: LATE_CALL(xml(), xmlFreeDoc)(document).
#define LATE_CALL(library, name)                                        \
    ([] {                                                               \
        static const auto late_function = LATE_FUNCTION(library, name); \
        return late_function;                                           \
    }())
