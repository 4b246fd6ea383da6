/*
 * Runs a loaded library's exported function by name under a guard, and unloads the library when
 * the owner ends.
 */
#include "com/componentlibrary.h"

#include "win/guard.h"

namespace com {

component_library::~component_library() {
    if (module_) FreeLibrary(module_);
}

HRESULT component_library::call(const char* name) const {
    const auto change = reinterpret_cast<HRESULT (*)()>(GetProcAddress(module_, name));
    HRESULT result = E_FAIL;
    return win::guard([&] { result = change(); }) ? E_FAIL : result;
}

}  // namespace com
