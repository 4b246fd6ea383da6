#include "olethreads.h"

#include <gtest/gtest.h>

#include "com/threaduse.h"

TEST(OleThreads, TellHowManyUsersAreLeft) {
    constexpr std::uint32_t one_left = 1U << 16 | 99;
    EXPECT_EQ(OVROI_Term(), 0u);
    EXPECT_EQ(OVROI_GetActiveObjectCount(), 0u);
    ASSERT_EQ(OVROI_Init(), 0u);
    ASSERT_EQ(OVROI_Init(), 0u);
    com::thread_use::current()->count_active_object(true);
    EXPECT_EQ(OVROI_GetActiveObjectCount(), 1u);
    com::thread_use::current()->count_active_object(false);
    EXPECT_EQ(OVROI_Term(), one_left);
    EXPECT_EQ(OVROI_Term(), 0u);
    EXPECT_EQ(com::thread_use::current(), nullptr);
}
