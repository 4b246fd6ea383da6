// The message box in which a host tells the user a status of components.
#include "../gui/user.h"
#include "automation/outcomes.h"
#include "olethreads.h"

namespace {

using namespace automation;

TEST(ComponentStatuses, AreToldInABox) {
    tests::user user;
    int boxes = 0;
    // The box holds up OVROI_ErrorMessage until it is answered, so the look at its title and the
    // Enter are arranged before the call.
    const auto tell = [&](std::uint32_t status) {
        user.then([&] {
            ++boxes;
            EXPECT_TRUE(user.sees(u"OV Remote Object"));
            user.press("Enter");
        });
        return OVROI_ErrorMessage(nullptr, status);
    };
    EXPECT_EQ(tell(packed(outcome::thread_unused, -99)), 1u);
    // The result 1 alone does not prove that a box came up: the status with no_pointer below gives
    // 1 as well, with nobody there to press Enter. So the boxes are counted.
    EXPECT_EQ(boxes, 1);
    // These statuses have no text for users.
    EXPECT_EQ(OVROI_ErrorMessage(nullptr, 0), 0u);
    EXPECT_EQ(OVROI_ErrorMessage(nullptr, packed(outcome::no_pointer, -9)), 1u);
    EXPECT_EQ(OVROI_ErrorMessage(nullptr, static_cast<std::uint32_t>(outcome::no_error_script)), 0u);
}

TEST(ComponentStatuses, HaveTexts) {
    EXPECT_EQ(text_of(outcome::thread_unused), u"Task not initialized");
    EXPECT_EQ(text_of(outcome::not_for_variable),
              u"OVOLE_CoerceVTypeToOVType Cannot convert variant to OV type");
    EXPECT_EQ(text_of(outcome::no_error_script), u"OVROI_FireOVErrorEvent Script not implemented");
    EXPECT_EQ(text_of(outcome::access_denied), u"");
    // One status carries both the outcome and the result of the script, and the negative sign of
    // -13 must survive the way there and back.
    const unpacked both = take_apart(packed(outcome::access_denied, -13));
    EXPECT_EQ(both.number, outcome::access_denied);
    EXPECT_EQ(both.script_result, -13);
    // A bare outcome that was not packed must come out with its number unchanged.
    EXPECT_EQ(take_apart(static_cast<std::uint32_t>(outcome::not_connected)).number, outcome::not_connected);
}

}  // namespace
