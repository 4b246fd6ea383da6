#include <gtest/gtest.h>

#include "ribbonbar.h"

namespace {

using namespace gui::ribbon;
using namespace tests;

TEST(Ribbons, FitIntoNarrowWindows) {
    for (const int width : {1180, 1000, 860, 700, 520, 330}) {
        ribbon_form shown({width, 127});
        user user;
        user.wait();
        expect_picture(shown.form.picture(1), "ribbon-" + std::to_string(width));
        expect_picture(shown.form.picture(1.5), "ribbon-" + std::to_string(width) + "-fine");
    }
}

}  // namespace
