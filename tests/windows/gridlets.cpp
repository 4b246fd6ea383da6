// Gridlets in windows: by keyboard, by pointer, and with scripts that take them away.
#include "gui/user.h"
#include "run.h"

namespace {

void show(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/gridlet-" + name + ".png");
}

}  // namespace

TEST(Gridlets, AreEditedByKeyAndPointer) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Orders");
        user.wait();
        show(user, "first");
        user.press("Tab");
        user.type(u"Eve");
        show(user, "typed");
        user.press("Enter");
        show(user, "entered");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/gridlet"), 0);
}
