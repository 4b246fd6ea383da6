// Shared objects that enter their own classes in the registry, and take them out again.
#pragma once

#include <string>

#include "com/result.h"
#include "win/module.h"

namespace com {

class component_library {
  public:
    explicit component_library(const std::u16string& path) : module_(LoadLibraryW(path.c_str())) {}
    ~component_library();
    component_library(const component_library&) = delete;

    bool is_loaded() const { return module_ != nullptr; }
    // Whether the library exports `OLESelfRegister`, which offers it to users who look for controls.
    bool is_marked() const { return has("OLESelfRegister"); }
    bool can_register() const { return has(adding); }
    bool can_unregister() const { return has(removing); }
    // Both return E_FAIL when the library crashes.
    [[nodiscard]] HRESULT add_classes() const { return call(adding); }
    [[nodiscard]] HRESULT remove_classes() const { return call(removing); }

  private:
    static constexpr const char *adding = "DllRegisterServer", *removing = "DllUnregisterServer";

    bool has(const char* name) const { return module_ && GetProcAddress(module_, name); }
    HRESULT call(const char* name) const;

    const HMODULE module_;
};

}  // namespace com
