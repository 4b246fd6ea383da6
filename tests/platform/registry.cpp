#include "win/registry.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

using win::registry_value;

namespace {

class Registry : public testing::Test {
  protected:
    Registry() { setenv("ORVANT_REGISTRY", path.c_str(), 1); }
    ~Registry() override {
        unsetenv("ORVANT_REGISTRY");
        std::filesystem::remove(path);
    }
    const std::string path = testing::TempDir() + "registry " + std::to_string(getpid());
};
using RegistryThreads = Registry;

}  // namespace

TEST_F(Registry, BytesNeedNotFitTheirType) {
    const auto stored = [](registry_type type, std::string_view bytes) {
        const auto all = std::as_bytes(std::span(bytes));
        EXPECT_TRUE(RegSetValueExW(HKEY_USERS, u"v", {type, {all.begin(), all.end()}}));
        return RegQueryValueExW(HKEY_USERS, u"v").value();
    };
    using namespace std::string_view_literals;
    EXPECT_EQ(stored(REG_DWORD, "abc").number(), std::nullopt);
    EXPECT_EQ(stored(REG_QWORD, "abcd").number(), std::nullopt);
    EXPECT_EQ(stored(REG_DWORD_BIG_ENDIAN, "\4\3\2\1more").number(), 0x01020304u);
    EXPECT_EQ(stored(REG_SZ, "").text(), u"");
    EXPECT_EQ(stored(REG_SZ, "a\0b"sv).text(), u"a");
    EXPECT_EQ(stored(REG_MULTI_SZ, "a\0\0\0b\0"sv).texts(), (std::vector<std::u16string>{u"a", u"b"}));
}

TEST_F(Registry, ADeletedKeyStaysGone) {
    const HKEY old = RegCreateKeyExW(HKEY_USERS, u"a\\b").value();
    ASSERT_TRUE(RegDeleteKeyW(old, u""));
    ASSERT_TRUE(RegCreateKeyExW(HKEY_USERS, u"a\\b"));
    EXPECT_FALSE(RegSetValueExW(old, u"v", registry_value::of_number(1)));
    EXPECT_FALSE(RegCreateKeyExW(old, u"c"));
    EXPECT_FALSE(RegEnumValueW(old));
}

TEST_F(Registry, AnotherKindOfFileIsLeftAlone) {
    std::ofstream(path) << std::string(2000, 'x');
    EXPECT_FALSE(RegCreateKeyExW(HKEY_USERS, u"a"));
    EXPECT_FALSE(RegEnumKeyExW(HKEY_USERS));
    EXPECT_EQ(std::filesystem::file_size(path), 2000u);
}

TEST_F(RegistryThreads, AllMakeTheSameKey) {
    std::vector<std::jthread> threads;
    for (char16_t name : std::u16string_view(u"abcd"))
        threads.emplace_back([name] {
            const std::optional<HKEY> key = RegCreateKeyExW(HKEY_USERS, u"one\\two");
            EXPECT_TRUE(key && RegSetValueExW(*key, {&name, 1}, registry_value::of_number(name)));
        });
    threads.clear();
    EXPECT_EQ(RegEnumValueW(RegOpenKeyExW(HKEY_USERS, u"one\\two").value()).value().size(), 4u);
}
