// Controls that an extension brings.
#include "app/records/controldata.h"
#include "draw/painter.h"
#include "extension/visualextensions.h"
#include "gui/user.h"
#include "objmgr/objects.h"
#include "run.h"

namespace {

void show_picture(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/" + name + ".png");
}

// Draws a control without a window, as on a form that is being designed.
draw::picture drawn_without_window(const FN_CTLDATA& dial) {
    draw::picture drawn({120, 48}, draw::white);
    draw::painter painter(drawn);
    const OB_RUNTIME_CLASS& its_class = *dial.object->runtime_class;
    DrawHvppObject(dial.session, reinterpret_cast<void*>(std::uintptr_t{painter.number()}), 0, 0, 120, 48,
                   its_class.group->id, its_class.class_id, 0, 0, 0, 0, 0, 0);
    return drawn;
}

TEST(VisualExtensions, ShowTheirWindowsInThoseOfPrograms) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Dials");
        const HWND volume = GetDlgItem(window, 1000), fleeting = GetDlgItem(window, 1001);
        const auto told = [&] { return tests::text_of(GetDlgItem(window, 1002)); };
        show_picture(user, "dials");
        tests::expect_picture(drawn_without_window(*app::record_of(volume)), "dial");
        EXPECT_EQ(told(), u"opened 1-1") << "the second one crashes while it is made";
        int children = 0;
        for (HWND each = GetWindow(window, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT)) ++children;
        EXPECT_EQ(children, 5) << "and leaves nothing behind";

        user.click(volume);
        EXPECT_EQ(told(), u"at 4");
        EXPECT_EQ(GetFocus(), volume);
        user.type(u"+");
        EXPECT_EQ(told(), u"at 5") << "letters are for the extension";
        user.type(u"--");
        EXPECT_EQ(told(), u"at 5") << "what has no name is no event";
        user.type(u"!");
        EXPECT_EQ(told(), u"at 5") << "nor is a crash";
        user.press("Tab");
        EXPECT_EQ(GetFocus(), fleeting);
        user.press("Shift+Tab");
        EXPECT_EQ(GetFocus(), volume);

        user.click(fleeting);
        EXPECT_EQ(told(), u"gone") << "its event ends it";
        EXPECT_FALSE(IsWindow(fleeting));
        user.click(GetDlgItem(window, 1002));  // the next painting crashes
        user.click(volume);
        EXPECT_EQ(told(), u"at 4");
        show_picture(user, "dials2");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/dials"), 0);
}

TEST(VisualExtensions, MayCloseTheirWindow) {
    for (const char* const closing :
         {"Close(parent)", "Timer(0.01)\n    MessageBox(\"Dial\", \"The window goes first\")"}) {
        tests::user user;
        user.then([&] { user.click(GetDlgItem(user.find(u"Dials"), 1001)); });
        EXPECT_EQ(tests::run("windows/dials", {{"destroy this", closing}}), 0);
    }
}

}  // namespace
