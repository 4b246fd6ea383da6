// The user works on objects inside of their forms.
#include <gtest/gtest.h>

#include "controls/controls.h"
#include "gui/frames.h"
#include "gui/theme/theme.h"
#include "gui/user.h"
#include "objmgr/objects.h"
#include "olecontrols.h"
#include "olecontrolsite.h"
#include "registeredcontrols.h"
#include "run.h"
#include "systemtypes/ole.h"
#include "windows/frames.h"
#include "windows/shortcuts.h"

namespace {

std::u16string bar_of(HWND window) {
    const auto bar = gui::menu_bar_of(window);
    std::u16string texts;
    if (bar)
        for (const gui::menu_item& each : bar->items())
            if (!each.hidden) texts += each.text;
    return texts;
}
constexpr char16_t of_program[] = u"&File&Edit&Tools&Window", alone[] = u"&FileTe&xt&Tools&Window&Note&Help",
                   in_frame[] = u"&FileTe&xt&Tools&Note&Window&Help";

bool shows_toolbars(HWND window) {
    for (HWND each = GetWindow(window, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT)) {
        char16_t name[32];
        GetClassNameW(each, name, std::size(name));
        if (name == std::u16string_view(u"FNFIXEDBAR190") && IsWindowVisible(each)) return true;
    }
    return false;
}

// The controls of a form, by their number in its source.
struct form {
    explicit form(HWND its) : window(its) {}
    HWND control(int number) const { return GetDlgItem(window, 1000 + number); }
    HWND other() const { return control(0); }
    HWND paper() const { return control(1); }
    HWND history() const { return control(3); }
    HWND busy() const { return control(4); }
    HWND told() const { return control(6); }
    std::u16string text() const { return tests::text_of(told()); }

    HWND window;
};

HWND sheet_of(HWND frame, std::u16string_view title) {
    for (HWND each : gui::sheets_in(GetDlgItem(frame, 2000)))
        if (tests::text_of(each) == title) return each;
    return nullptr;
}

class InPlace : public tests::registered_controls {
  protected:
    InPlace() { change(u"notetest.dll", "DllRegisterServer"); }

    void run(tests::user& user, const std::string& window, std::function<void()> steps,
             const std::string& when = "never", const std::string& then = "Close(parent)") {
        user.takes_first = [](const MSG& message) {
            const HWND client = GetDlgItem(GetAncestor(message.hwnd, GA_ROOT), 2000);
            return app::take_shortcut(message) || TranslateMDISysAccel(client, &message);
        };
        user.then(std::move(steps));
        EXPECT_EQ(tests::run("windows/inplace",
                             {{"@WINDOW@", window}, {"@TYPE@", frame}, {"@WHEN@", when}, {"@THEN@", then}}),
                  0);
    }
    std::string frame = "windowmdihelp";
    static void show(tests::user& user, const char* name) {
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/inplace-" + name + ".png");
    }
};

}  // namespace

TEST_F(InPlace, AnObjectHasMenusAndToolsInAWindow) {
    tests::user user;
    run(user, "form", [&] {
        const form own(user.find(u"Form"));
        EXPECT_EQ(bar_of(own.window), of_program);
        EXPECT_TRUE(shows_toolbars(own.window));
        show(user, "before");
        user.double_click(own.paper());
        EXPECT_EQ(bar_of(own.window), alone);
        EXPECT_FALSE(shows_toolbars(own.window));
        user.type(u"milk");
        show(user, "window");
        user.click(u"Larger");
        EXPECT_EQ(GetFocus(), own.paper());
        user.type(u" and");
        user.press("Ctrl+S");
        EXPECT_EQ(own.text(), u"saved ");
        user.click(own.other());
        EXPECT_EQ(own.text(), u"saved changed MILK and ");
        EXPECT_EQ(bar_of(own.window), of_program);
        EXPECT_TRUE(shows_toolbars(own.window));
        EXPECT_FALSE(user.sees(u"Larger"));

        user.double_click(own.paper());
        user.press("Ctrl+L");
        user.press("Escape");
        EXPECT_EQ(GetFocus(), own.paper());
        EXPECT_EQ(bar_of(own.window), of_program);
        user.press("Ctrl+L");
        EXPECT_EQ(own.text(), u"saved changed MILK and changed undone ");

        user.double_click(own.paper());
        user.press("Alt+T H");
        EXPECT_EQ(bar_of(own.window), u"&FileTe&xt&Window&Note&Help") << "the program has hidden its tools";
        user.press("Tab");
        EXPECT_EQ(bar_of(own.window), u"&File&Edit&Window");
        user.close(own.window);
    });
}

TEST_F(InPlace, EachSheetHasItsOwn) {
    for (const char* type : {"windowmdihelp", "windowdocking"}) {
        SCOPED_TRACE(frame = type);
        tests::user user;
        run(user, "desk", [&] {
            const HWND desk = user.find(u"Desk");
            const form first(sheet_of(desk, u"Form")), second(sheet_of(desk, u"Second"));
            user.double_click(second.paper());
            EXPECT_EQ(bar_of(desk), in_frame);
            EXPECT_FALSE(shows_toolbars(desk));
            show(user, type);
            user.press("Alt+N L");
            user.press("Alt+W 1");  // the first one in the list of sheets
            EXPECT_EQ(bar_of(desk), of_program);
            EXPECT_TRUE(shows_toolbars(desk));
            EXPECT_FALSE(user.sees(u"Larger"));
            show(user, "other-sheet");
            user.double_click(first.paper());
            EXPECT_EQ(bar_of(desk), in_frame);
            user.press("Escape");
            EXPECT_EQ(bar_of(desk), of_program);
            user.press("Ctrl+Tab");
            EXPECT_EQ(bar_of(desk), in_frame);
            EXPECT_TRUE(user.sees(u"Larger"));
            user.click(second.history());
            EXPECT_EQ(second.text(), u"begins command goes comes asked ends ");
            EXPECT_EQ(bar_of(desk), of_program);
            user.double_click(second.paper());
            user.press("Ctrl+F4");
            EXPECT_EQ(bar_of(desk), of_program);
            EXPECT_TRUE(shows_toolbars(desk));
            user.close(desk);
        });
    }
}

// A busy object keeps its window open. When it has finished, the window closes without asking again.
TEST_F(InPlace, AWindowWaitsForABusyObject) {
    for (const bool is_sheet : {false, true}) {
        tests::user user;
        run(user, is_sheet ? "desk" : "form", [&] {
            const form own(user.find(is_sheet ? u"Second" : u"Form"));
            const HWND closing = is_sheet ? user.find(u"Desk") : own.window;
            user.click(own.busy());
            user.double_click(own.paper());
            user.click(own.other());
            EXPECT_EQ(bar_of(closing), is_sheet ? in_frame : alone);
            user.close(closing);
            EXPECT_TRUE(IsWindow(closing));
            user.click(own.history());
            EXPECT_EQ(own.text(), u"begins asked asked asked ");
            user.click(u"Finish");
            EXPECT_FALSE(IsWindow(closing));
        });
    }
}

// What native code can ask of the window around a control.
TEST_F(InPlace, HostsAskTheWindow) {
    tests::user user;
    run(user, "desk", [&] {
        const HWND desk = user.find(u"Desk"), paper = form(sheet_of(desk, u"Second")).paper();
        const FN_CTLDATA& record = *app::record_of(paper);
        const auto field = system_type::olecontrol::field::site;
        IROIControlSite* site = nullptr;
        OVROI_ControlGetIROIControlSite(
            reinterpret_cast<ole::control*>(ob_get_longptr_field(record.session, record.object, field)),
            &site);
        ASSERT_TRUE(site);
        std::uint32_t status = 7, alignment = 7;
        RECT inside{}, free{};
        GetClientRect(desk, &inside);
        EXPECT_EQ(site->GetFrameBorder(&free, &status), 0);
        EXPECT_EQ(inside.bottom - free.bottom, windows::help_line_height(*app::record_of(desk)));
        EXPECT_LT(free.bottom, inside.bottom);

        const void* told = nullptr;
        EXPECT_EQ(site->GetAmbientFont(&told, &status), 0);
        const auto* const font = static_cast<const LOGFONTW*>(told);
        const draw::font_request& shown = gui::theme::usual_font()->request();
        EXPECT_EQ(font->lfFaceName, shown.face);
        EXPECT_EQ(font->lfHeight, -shown.pixels);
        EXPECT_EQ(site->GetAmbientTextAlign(&alignment, &status), 0);
        EXPECT_EQ(alignment, 0U);

        const auto place = [&] {
            RECT now{};
            site->GetPosRect(&now, &status);
            return std::array{now.left, now.top, now.right, now.bottom};
        };
        const auto [left, top, right, bottom] = place();
        const RECT size{0, 0, 200, 100}, moved{30, 40, 150, 90};
        EXPECT_EQ(site->OnPosRectChange(&size, &status), 0);
        EXPECT_EQ(place(), (std::array{left, top, left + 200, top + 100}));
        EXPECT_EQ(site->OnPosRectChange(&moved, &status), 0);
        EXPECT_EQ(place(), (std::array{30, 40, 150, 90}));

        for (const char16_t* const icon : {u"", u"Cross!"}) {
            visible_fields(record).set(attribute::dragicon, icon);
            EXPECT_EQ(site->GiveCopyFeedback(&status), 0);
            EXPECT_EQ(status, *icon ? 1U : 0U);
        }
        EXPECT_EQ(site->EndDragFeedback(&status), 0);
        user.double_click(paper);
        EXPECT_EQ(bar_of(desk), in_frame);
        EXPECT_EQ(site->RequestInPlaceDeactivate(&status), 0);
        user.wait();
        EXPECT_EQ(bar_of(desk), of_program);
        site->Release();
        user.close(desk);
    });
}

TEST_F(InPlace, ScriptsBeginAndEndIt) {
    tests::user user;
    run(user, "form", [&] {
        const form own(user.find(u"Form"));
        user.click(u"Verbs");
        // In the order of the calls in form.srw: the object can't be opened, and the last two have no object.
        EXPECT_EQ(own.text(), u"0 0 0 0 -3 0 0 -1 -1 ");
        user.close(own.window);
    });
}

// An object that is asked whether it may end keeps its window until it has answered.
TEST_F(InPlace, ItsWindowMayCloseAtAnyMoment) {
    for (const std::string then : {"Close(parent)", "destroy paper", "paper.Clear()"})
        for (const std::string when : {"begins", "goes", "comes", "command", "asked", "ends"}) {
            SCOPED_TRACE(then + " when it " + when);
            tests::user user;
            const auto steps = [&] {
                const HWND desk = user.find(u"Desk"), sheet = sheet_of(desk, u"Second");
                user.double_click(form(sheet).paper());
                for (const char* keys : {"Ctrl+Tab", "Ctrl+Tab", "Alt+N L", "Escape"})
                    if (IsWindow(sheet)) user.press(keys);
                EXPECT_EQ(IsWindow(sheet), then != "Close(parent)" || when == "asked");
                EXPECT_EQ(bar_of(desk), of_program);
                EXPECT_TRUE(shows_toolbars(desk));
                user.close(desk);
            };
            run(user, "desk", steps, when, then);
        }
}
