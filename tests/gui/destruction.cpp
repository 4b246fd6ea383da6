// Scripts run in the middle of any message, and may destroy any window there.
#include "draw/painter.h"
#include "gui/framebar.h"
#include "user.h"

namespace {

constexpr std::uint32_t all_scroll = WS_VSCROLL | WS_HSCROLL;

struct family {
    HWND owner = nullptr, form = nullptr, child = nullptr, sheet = nullptr;
};

struct plain_bar final : gui::frame_bar {
    int height(int) override { return 19; }
    void paint(draw::painter& on, const draw::rectangle& area) override { on.fill(area, draw::white); }
    void point_at(draw::point) override {}
    void leave() override {}
    void press(draw::point) override {}
    bool press_key(char16_t) override { return false; }
};

// Does all that users and programs do with windows. Any of the windows may be destroyed meanwhile.
void live(tests::user& user, const char16_t* window_class, family& all) {
    const auto make = [&](const char16_t* title, std::uint32_t style, int x, int y, HWND parent) {
        return CreateWindowExW(0, window_class, title, style, x, y, 300, 200, parent, nullptr, nullptr,
                               nullptr);
    };
    const std::uint32_t framed = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;
    all.owner = make(u"owner", framed | WS_VISIBLE, 20, 20, nullptr);
    all.form = make(u"form", framed, 100, 100, all.owner);
    all.child = make(u"child", WS_CHILD | WS_VISIBLE | all_scroll, 10, 10, all.form);
    all.sheet = make(u"sheet", WS_CHILD | WS_VISIBLE | framed, 20, 20, all.child);
    ShowWindow(all.form, SW_SHOW);
    user.wait();
    user.click({all.sheet, {5, 5}});
    SetFocus(all.sheet);
    user.press("A F1");
    user.right_click({all.child, {5, 5}});
    user.drag({all.sheet, {50, -10}}, {all.sheet, {70, 5}});    // by its title bar
    user.drag({all.sheet, {294, 50}}, {all.sheet, {270, 50}});  // by its border
    user.drag({all.child, {288, 20}}, {all.child, {288, 60}});  // the thumb of the scroll bar, or its track
    user.wheel({all.child, {5, 5}}, 1);
    gui::set_frame_bar(all.form, std::make_shared<plain_bar>());
    user.click({all.form, {20, -5}});
    user.press("Alt Alt+X");
    gui::set_caret(all.sheet, {5, 5, 6, 20});
    gui::overlay outline(all.child);
    outline.outline({120, 120, 220, 220});
    user.double_click(all.child);
    ShowScrollBar(all.child, SB_BOTH, false);
    SetForegroundWindow(all.owner);
    ShowWindow(all.owner, SW_MINIMIZE);
    ShowWindow(all.owner, SW_RESTORE);
    gui::set_style(all.form, {WS_CAPTION | WS_SYSMENU, WS_EX_TOOLWINDOW});
    SetWindowPos(all.form, HWND_TOPMOST, 50, 50, 250, 180, 0);
    SetCapture(all.child);
    user.point_at(draw::point{5, 5});
    ShowWindow(all.sheet, SW_MAXIMIZE);
    ShowWindow(all.sheet, SW_MINIMIZE);
    ShowWindow(all.sheet, SW_RESTORE);
    ShowWindow(all.form, SW_MAXIMIZE);
    ShowWindow(all.form, SW_MINIMIZE);
    ShowWindow(all.form, SW_RESTORE);
    EnableWindow(all.child, false);
    EnableWindow(all.child, true);
    gui::set_modal(all.form, true);
    user.click({all.owner, {5, 5}});
    gui::set_modal(all.form, false);
    gui::set_look(all.child, {.transparency = 50});
    gui::set_style(all.child, {WS_BORDER, WS_EX_CLIENTEDGE});
    SetWindowTextW(all.form, u"new");
    SetParent(all.sheet, all.form);
    user.resize(all.form, {250, 150});
    draw::picture picture({300, 200});
    draw::painter painter(picture);
    gui::paint_into(painter, all.form);
    ShowWindow(all.child, SW_HIDE);
    user.close(all.form);
    if (IsWindow(all.owner)) DestroyWindow(all.owner);
    user.wait();
}

TEST(Destruction, InTheMiddleOfEachMessage) {
    tests::message_log log;
    log.only({});
    for (int which = 0; which < 4; ++which) {
        int count = 0, at = 0;
        bool done = false;
        for (at = 1; !done; ++at) {
            family all;
            count = 0;
            log.also = [&](HWND, std::uint32_t) {
                if (++count != at) return;
                const HWND targets[]{all.owner, all.form, all.child, all.sheet};
                // Null while that window is still being made.
                DestroyWindow(targets[which]);
            };
            tests::user user;
            live(user, log.window_class(), all);
            for (HWND window : {all.owner, all.form, all.child, all.sheet}) EXPECT_FALSE(IsWindow(window));
            EXPECT_FALSE(GetFocus());
            EXPECT_FALSE(GetCapture());
            done = count < at;
            log.take();
        }
        EXPECT_GT(at, 200);
    }
}

}  // namespace
