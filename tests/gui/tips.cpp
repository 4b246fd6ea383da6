#include "gui/tips.h"

#include <gtest/gtest.h>

#include "form.h"
#include "gui/controls/tabs/tabs.h"

namespace {

using namespace gui;
using namespace tests;

TEST(Tips, ShowWhereThePointerRests) {
    form form;
    user user;
    const HWND save = form.add(u"button", 0, u"Save", {10, 10, 90, 34}),
               other = form.add(u"button", 0, u"Other", {10, 40, 90, 64});
    const HWND pages = form.add(u"tab", 0, u"", {10, 70, 200, 140});
    tabs::insert(pages, 0, {.title = u"First", .tip = u"The first page"});
    set_tip(save, u"Writes all to the disk");
    user.point_at(save);
    user.wait_for([&] { return user.sees(u"Writes all to the disk"); });
    EXPECT_EQ(GetActiveWindow(), form.window);
    user.point_at(other);
    EXPECT_FALSE(user.sees(u"Writes all to the disk"));
    user.point_at({pages, {15, 10}});
    user.wait_for([&] { return user.sees(u"The first page"); });
    user.click({pages, {16, 10}});
    EXPECT_FALSE(user.sees(u"The first page"));
    set_tip(save, u"");
    user.point_at(save);
    DestroyWindow(pages);
}

}  // namespace
