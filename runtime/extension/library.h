// The libraries of extensions.
//
// Each is loaded once in the process, however its path is written. It stays loaded for its classes, and for
// every session that makes objects of them. It is told when such a session begins and ends, always on the
// session's own thread.
#pragma once

#include <memory>
#include <string>

#include "objmgr/session.h"
#include "ovx.h"
#include "win/types.h"

namespace extension {

class library {
  public:
    // Returns null when the library can't be loaded.
    static std::shared_ptr<library> load(const char16_t* path);
    // Finds a loaded library by its module, or by any address in it.
    static std::shared_ptr<library> find(const void* module);

    // Takes over the module, which may lack any of the functions.
    library(HMODULE module, const char16_t* path);
    library(const library&) = delete;
    ~library();

    const std::u16string path;
    const HMODULE module;
    // Functions of the types that OVLibraryFunctions has for the library's kind; null for what it lacks.
    void *const create_object, *const create_visual_object, *const invoke_global_function,
                                                                *const draw_visual_object, *const notify;
    // Whether the library uses UTF-16 texts, and so gets an IOV_Session instead of an IOV_SessionA.
    bool is_wide = false;
};

}  // namespace extension

// A class, or the object of a global function, whose routines an extension library implements.
struct ob_native_class {
    std::shared_ptr<extension::library> library;
    ob_group* group;
    const char16_t* name;
    bool is_visual;
    std::uint16_t inherited_methods = 0;  // of ancestors from the same library; own ones are numbered behind
    ob_native_class* next = nullptr;
};
