// Programs in a window of their host.
#include "../../runtime/app/plugins.h"

#include "gui/controls/button/button.h"
#include "gui/gui.h"
#include "gui/user.h"
#include "run.h"
#include "shr/heap.h"

TEST(Plugins, LiveInAWindowOfTheirHost) {
    const script_program program("windows/plugin");
    ASSERT_TRUE(program);
    const std::u16string library = program.library().u16string();
    const char16_t* const libraries[] = {library.c_str()};
    tests::user user;
    const HWND host = CreateWindowExW(0, u"button", u"Host", WS_CAPTION | WS_VISIBLE | BS_OWNERDRAW, 40, 40,
                                      500, 400, nullptr, nullptr, nullptr, nullptr);
    shr_heap* heap = nullptr;
    COB_THIS* session = nullptr;
    OB_OBJECT* window = nullptr;
    HWND handle = nullptr;
    const auto start = [&](const char16_t* window_class) {
        return FN_PluginStart(nullptr, u"plugin", libraries, 1, 1, 320, 220, 0, nullptr, host, window_class,
                              nullptr, &heap, &session, &window, &handle, nullptr);
    };
    for (int time = 0; time < 2; ++time) {
        ASSERT_EQ(start(u"gadget"), plugin_started);
        EXPECT_EQ(GetParent(handle), host);
        RECT area{};
        GetWindowRect(handle, &area);
        EXPECT_EQ(area.right - area.left, 320);
        user.click(u"Press");
        EXPECT_TRUE(user.sees(u"Pressed"));
        user.click(u"Delete");
        EXPECT_TRUE(user.sees(u"Refused")) << "it reaches no files";
        FN_PluginStop(&session, &heap, &window, &handle);
        EXPECT_FALSE(user.sees(u"Pressed"));
        EXPECT_FALSE(session || heap || window || handle);
    }
    EXPECT_EQ(start(u"nothing"), plugin_no_object);
    FN_PluginStop(&session, &heap, &window, &handle);
    FN_PluginStop(&session, &heap, &window, &handle);
    DestroyWindow(host);
}
