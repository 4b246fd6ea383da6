// Registers a class of a test's program as a component, in a registry of its own.
#pragma once

#include <gtest/gtest.h>

#include "../folders.h"
#include "win/registry.h"

class served_class {
  public:
    static constexpr const char16_t* id = u"{0C0DE001-1234-4321-8001-0203040506BB}";

    served_class(const char16_t* name, const std::filesystem::path& library) {
        setenv("ORVANT_REGISTRY", (folder_.path() / "registry").c_str(), 1);
        const std::u16string key = std::u16string(u"CLSID\\") + id + u'\\';
        write(key + u"InProcServer32", u"vade190.dll");
        write(key + u"Orvant\\ClassName", name);
        write(key + u"Orvant\\LibraryList", library.u16string());
    }
    ~served_class() { unsetenv("ORVANT_REGISTRY"); }
    served_class(const served_class&) = delete;
    served_class& operator=(const served_class&) = delete;

  private:
    static void write(const std::u16string& path, std::u16string_view text) {
        ASSERT_TRUE(RegSetValueExW(RegCreateKeyExW(HKEY_CLASSES_ROOT, path).value(), u"",
                                   win::registry_value::of_text(text)));
    }

    const temporary_folder folder_;
};
