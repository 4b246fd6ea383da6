// A process has one locale, so a test that needs another one starts its program again with it:
//
//     if (!other_locale()) return start_again("ja_JP.CP932");
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "folders.h"

// Returns the locale that the test was started again with; null in the first process.
inline const char* other_locale() { return std::getenv("TEST_LOCALE"); }

inline void start_again(const std::string& locale) {
    const temporary_folder folder;
    const std::string log = (folder.path() / "log").string();
    const auto* const test = testing::UnitTest::GetInstance()->current_test_info();
    const std::string command = "env -u GTEST_TOTAL_SHARDS -u GTEST_SHARD_INDEX LC_ALL=" + locale +
                                " TEST_LOCALE=" + locale + " '" +
                                std::filesystem::read_symlink("/proc/self/exe").string() +
                                "' --gtest_brief=1 --gtest_filter=" + test->test_suite_name() + "." +
                                test->name() + " >" + log + " 2>&1";
    EXPECT_EQ(std::system(command.c_str()), 0) << read_file(log);
}

// Makes a locale that the machine may lack, such as "tr_TR", in UTF-8, and starts the test again with it.
inline void start_again_with_made(const std::string& locale) {
    const temporary_folder folder;
    const std::string name = locale + ".UTF-8", made = folder.path() / name;
    ASSERT_EQ(std::system(("localedef -i " + locale + " -f UTF-8 " + made).c_str()), 0);
    setenv("LOCPATH", (folder.path().string() + ":/usr/lib/locale").c_str(), 1);
    start_again(name);
    unsetenv("LOCPATH");
}
