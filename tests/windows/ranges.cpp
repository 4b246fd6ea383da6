// Scroll bars, track bars, calendars, shapes and places, as programs and people use them.
#include "gui/user.h"
#include "run.h"

namespace {

constexpr int first_number = 1000;  // of a control of a window

void show(tests::user& user, const char* name, HWND window) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/" + name + ".png", window);
}

}  // namespace

TEST(Ranges, TellWhereTheUserHasMovedThem) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Places"), result = GetDlgItem(window, first_number);
        show(user, "places", window);
        EXPECT_EQ(tests::text_of(result), u"Wrong:");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/places"), 0);
}

TEST(Ranges, KeepDatesInTheirAttributes) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Dates"), result = GetDlgItem(window, first_number);
        show(user, "dates", window);
        EXPECT_EQ(tests::text_of(result), u"Wrong:");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/dates"), 0);
}
