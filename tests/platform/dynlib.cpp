#include "shr/dynlib.h"

#include <gtest/gtest.h>

TEST(Dynlib, FindsFunctionsByNamesOfBothKinds) {
    std::int32_t status = 7;
    HMODULE module = shr_load_library(u"libm.so.6", &status);
    ASSERT_TRUE(module);
    EXPECT_EQ(status, 1);
    auto* root = reinterpret_cast<double (*)(double)>(shr_get_proc_address(module, "sqrt"));
    ASSERT_TRUE(root);
    EXPECT_EQ(root(9), 3);
    EXPECT_EQ(shr_get_proc_address(module, u"sqrt"), reinterpret_cast<void*>(root));
    EXPECT_FALSE(shr_get_proc_address(module, u"sqrté"));
    EXPECT_FALSE(shr_get_proc_address(module, ""));
    shr_free_library(module);
}

TEST(Dynlib, TellsWhatIsMissing) {
    std::int32_t status = 7;
    EXPECT_FALSE(shr_load_library(u"no such library.dll", &status));
    EXPECT_EQ(status, 0);
    EXPECT_FALSE(shr_load_library(u""));
    EXPECT_FALSE(shr_load_library(nullptr));
}
