// What screen readers are told of a program's controls.
#include "gui/accessible.h"
#include "gui/user.h"
#include "run.h"

TEST(Readers, HearWhatEachControlIs) {
    tests::user user;
    user.then([&] {
        using gui::accessible_role;
        const HWND window = user.find(u"Heard");
        constexpr struct {
            std::u16string_view text;
            accessible_role role;
            std::u16string_view action;
        } cases[]{
            {u"Save", accessible_role::button, u"press"},
            {u"More", accessible_role::button, u"press"},
            {u"Help", accessible_role::link, u"press"},
            {u"Fruit", accessible_role::label, u""},
            {u"By post", accessible_role::radio_button, u"toggle"},
        };
        for (const auto& each : cases) {
            const gui::accessible told = gui::ask_window(user.find(each.text));
            EXPECT_EQ(told.name, each.text);
            EXPECT_EQ(told.role, each.role) << static_cast<int>(each.role);
            EXPECT_EQ(told.action, each.action);
        }
        EXPECT_EQ(gui::ask_window(user.find(u"By post")).description, u"Delivery");
        // Only a label gives its name to the field behind it.
        const HWND notes = GetWindow(user.find(u"Save"), GW_HWNDNEXT);
        EXPECT_EQ(gui::ask_window(notes).role, accessible_role::text);
        EXPECT_EQ(gui::ask_window(notes).name, u"");
        const HWND fruit = GetWindow(user.find(u"Fruit"), GW_HWNDNEXT);
        EXPECT_EQ(gui::ask_window(fruit).name, u"Fruit");

        for (int i = 0; i < 9 && GetFocus() != fruit && GetParent(GetFocus()) != fruit; ++i)
            user.press("Tab");
        user.type(u"X");
        EXPECT_EQ(tests::text_of(fruit), u"X") << "Tab chooses all, as in fields";
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/readers"), 0);
}
