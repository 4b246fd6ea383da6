#include "gui/user.h"
#include "run.h"

TEST(Crosstabs, AreTurnedByTheirDialog) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Sales");
        user.then([&] {
            user.press("Alt+R Down Alt+C Up");
            if (const char* const folder = std::getenv("OV_SHOW"))
                user.save_picture(std::string(folder) + "/crosstab.png");
            user.press("Enter");
        });
        user.click(u"Ask");
        EXPECT_EQ(tests::text_of(window), u"1 open7");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/crosstab"), 0);
}
