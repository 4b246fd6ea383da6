/*
 * Exercises Windows-style calls for libraries, module paths, numbered strings and new ids. Where a
 * call fails, GetLastError is read straight after it, before another call can replace the code.
 */
#include <gtest/gtest.h>

#include "win/win.h"

namespace {

TEST(Modules, AreFoundByTheirLibraryNames) {
    const HMODULE library = LoadLibraryW(u"sqlite3.dll");
    // Without the library the block is skipped and the test can still pass.
    if (library) {
        EXPECT_TRUE(GetProcAddress(library, "sqlite3_libversion"));
        EXPECT_FALSE(GetProcAddress(library, "no_such_procedure"));
        EXPECT_EQ(GetLastError(), ERROR_PROC_NOT_FOUND);
        EXPECT_NE(win::module_path(library).find(u"libsqlite3"), std::u16string::npos);
        EXPECT_TRUE(FreeLibrary(library));
    }
    EXPECT_FALSE(LoadLibraryW(u"no such library.dll"));
    EXPECT_EQ(GetLastError(), ERROR_MOD_NOT_FOUND);
}

TEST(Modules, KnowTheirPath) {
    char16_t path[4096];
    const std::uint32_t length = GetModuleFileNameW(nullptr, path, 4096);
    EXPECT_EQ(std::u16string(path, length), win::runtime_folder() + u"/platform_tests");
    // Five characters hold four of the path and the closing null, yet the call returns the
    // buffer's size, 5.
    EXPECT_EQ(GetModuleFileNameW(nullptr, path, 5), 5u);
    EXPECT_EQ(path[4], 0);
}

TEST(Strings, AreLookedUpByNumber) {
    static constexpr win::string_entry first[] = {{10, u"ten"}, {20, u"twenty"}},
                                       second[] = {{20, u"another"}};
    win::register_strings(first);
    win::register_strings(second);
    char16_t text[8];
    EXPECT_EQ(LoadStringW(10, text, 8), 3);
    EXPECT_EQ(std::u16string(text), u"ten");
    // Both tables have a 20, and the one registered last wins.
    EXPECT_EQ(win::find_string(20), u"another");
    EXPECT_EQ(LoadStringW(15, text, 8), 0);
    EXPECT_EQ(GetLastError(), ERROR_RESOURCE_NAME_NOT_FOUND);
    EXPECT_EQ(win::error_text(ERROR_ACCESS_DENIED), u"Access is denied.");
    EXPECT_EQ(win::error_text(0x80004005), u"Error 2147500037 (0x80004005).");
}

TEST(Ids, AreNewEachTime) {
    GUID one, other;
    EXPECT_EQ(CoCreateGuid(&one), 0);
    EXPECT_EQ(CoCreateGuid(&other), 0);
    EXPECT_FALSE(one == other);
    // The top four bits of Data3 are the UUID version; 4 means random.
    EXPECT_EQ(one.Data3 >> 12, 4);
}

}  // namespace
