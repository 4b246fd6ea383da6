// A process has one locale, so a test of another one starts itself again with it:
//
//     if (!other_locale()) return start_again("ja_JP.CP932");
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "folders.h"

// That which this test was started again with; null in the first process.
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
