// Runtime errors: what scripts can do about them, and what happens to those that nobody catches.
#include "codeprogram.h"
#include "systemtypes.h"
#include "testvalues.h"

namespace {

TEST(Errors, AreObjects) {
    object_session session;
    for (std::uint32_t i = 0; i < 5; ++i) {
    EXPECT_EQ(rt_error(session, 20501+i), 1u);
    EXPECT_TRUE(session->pending_exception);
    EXPECT_FALSE(session->current_error);
    EXPECT_TRUE(session.session.raised(20501+i));
    EXPECT_FALSE(session->pending_exception);
    std::printf("%zu\n", session.live());
    }
}

}  // namespace
