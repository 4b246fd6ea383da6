// The controls of the tests and examples, registered for one test.
#pragma once

#include <gtest/gtest.h>

#include "../folders.h"
#include "com/result.h"
#include "win/module.h"

namespace tests {

class control_registry {
  public:
    control_registry() {
        setenv("ORVANT_REGISTRY", (folder_.path() / "registry").c_str(), 1);
        for (const char16_t* each : {u"gauge.dll", u"fragiletest.dll"}) change(each, "DllRegisterServer");
    }
    ~control_registry() { unsetenv("ORVANT_REGISTRY"); }
    control_registry(const control_registry&) = delete;

    static void change(const char16_t* library, const char* entry) {
        const auto call = reinterpret_cast<HRESULT (*)()>(GetProcAddress(LoadLibraryW(library), entry));
        EXPECT_TRUE(call && SUCCEEDED(call()));
    }

    const std::filesystem::path& folder() const { return folder_.path(); }

  private:
    const temporary_folder folder_;
};

class registered_controls : public testing::Test, protected control_registry {};

}  // namespace tests
