// Docked sheets, as a program opens them and keeps their layout.
#include "gui/docking.h"
#include "gui/accessible.h"
#include "gui/menu.h"
#include "gui/user.h"
#include "run.h"
#include "windows/shortcuts.h"

namespace {

draw::point title(HWND area, std::u16string_view text) {
    for (int part = 1; part <= gui::ask_window(area).parts; ++part)
        if (const gui::accessible found = gui::ask_window(area, part); found.name == text)
            return {(found.place.left + found.place.right) / 2, (found.place.top + found.place.bottom) / 2};
    ADD_FAILURE() << "no sheet " << testing::PrintToString(std::u16string(text));
    return {};
}

}  // namespace

TEST(Docking, ALayoutComesBackWithTheProgram) {
    static const temporary_folder folder;
    setenv("ORVANT_REGISTRY", (folder.path() / "registry.db").c_str(), 1);
    tests::user user;
    user.takes_first = [](const MSG& message) { return app::take_shortcut(message); };
    std::u16string layout;
    user.then([&] {
        const HWND frame = GetActiveWindow(), area = GetDlgItem(frame, 2000);
        EXPECT_EQ(gui::sheets_in(area).size(), 5u);
        tests::expect_picture(user.picture(frame), "docking-program");
        user.press("Ctrl+F");
        EXPECT_EQ(gui::sheets_in(area).size(), 6u);
        user.click(user.find(u"Go"));
        EXPECT_TRUE(user.sees(u"Went 2")) << "a panel";
        user.drag(title(area, u"Output"), title(area, u"Document"));
        user.press("Ctrl+K");
        layout = gui::docking::save(area);
        user.hold(title(area, u"Output"));
        user.point_at(draw::point{900, 600});
        user.press("Escape");
        user.let_go();
        EXPECT_EQ(gui::docking::save(area), layout) << "it was given up";
        user.close(frame);
        EXPECT_FALSE(IsWindow(frame));
    });
    EXPECT_EQ(tests::run("windows/docking"), 0);
    user.then([&] {
        const HWND frame = GetActiveWindow();
        EXPECT_EQ(gui::docking::save(GetDlgItem(frame, 2000)), layout);
        tests::expect_picture(user.picture(frame), "docking-again");
        user.close(frame);
    });
    EXPECT_EQ(tests::run("windows/docking"), 0);
    // Sheets have the names that they were given, and each new one stands where it was wanted.
    user.then([&] {
        const HWND frame = GetActiveWindow(), area = GetDlgItem(frame, 2000);
        title(area, u"log");
        title(area, u"Letter");
        EXPECT_EQ(title(area, u"Beside").y, title(area, u"files").y);
        user.close(frame);
    });
    EXPECT_EQ(tests::run("windows/docking",
                         {{"OpenSheetFromDockingState(sheet, classes[number], this, names[number])",
                           "OpenSheetWithParmFromDockingState(sheet, names[number], classes[number], this, "
                           "names[number])\n"
                           "            if names[number] = \"files\" then OpenSheetInTabGroup(beside, sheet, "
                           "\"beside\")"},
                          {"    window sheet\n", "    window sheet\n    panel beside, letter\n"},
                          {"        CommitDocking()\n",
                           "        CommitDocking()\n        beside.title = \"Beside\"\n"
                           "        OpenSheetWithParmAsDocument(letter, \"Letter\", this, \"letter\")\n"}}),
              0);
    unsetenv("ORVANT_REGISTRY");
}

// Window managers activate a window before its click arrives, and may leave a moment in which none is active.
TEST(Docking, TextsGoWhereTheUserClicks) {
    for (const bool is_slow : {false, true}) {
        SCOPED_TRACE(is_slow);
        tests::user user;
        user.then([&] {
            gui::memory_screen& screen = *gui::memory_screen::get();
            const HWND frame = GetWindow(GetActiveWindow(), GW_OWNER), client = GetDlgItem(frame, 2000);
            std::vector<HWND> fields = gui::sheets_in(client);
            std::ranges::sort(fields, {}, tests::text_of);
            for (HWND& each : fields) each = GetDlgItem(each, 1000);
            for (const int floating : {1, 2})  // beside the field of the document
                SetWindowPos(GetAncestor(fields.at(floating), GA_ROOT), nullptr, 400, floating * 250, 0, 0,
                             SWP_NOSIZE);
            user.click(fields[2]);
            std::u16string told = tests::text_of(frame), texts[3];
            std::size_t from = 2;
            for (const std::size_t to : {1, 0, 2, 0, 1, 2}) {
                user.type(u"7");
                const HWND top = GetAncestor(fields[to], GA_ROOT);
                screen.focus(nullptr);
                if (is_slow) user.wait();
                screen.focus(top);
                if (is_slow) {
                    user.wait();
                    EXPECT_EQ(GetFocus(), fields[top == frame ? from : to])
                        << "a floating sheet keeps the keys";
                    EXPECT_EQ(SendMessageW(client, WM_MDIGETACTIVE, 0, 0),
                              reinterpret_cast<LRESULT>(GetParent(GetFocus())));
                    EXPECT_EQ(screen.focused(), top) << "the display isn't asked for another window";
                }
                user.click(fields[to]);
                EXPECT_EQ(GetFocus(), fields[to]);
                told += (texts[from] += u'7') + u":" + u"123"[from] + u" ";
                EXPECT_EQ(tests::text_of(frame), told);
                from = to;
            }
            user.close(frame);
        });
        EXPECT_EQ(
            tests::run("windows/jobs", {{"windowmdi", "windowdocking"},
                                        {"job here, one, two", "job here, one, two, three"},
                                        {"OpenSheetWithParm(one, \"1\", this, 0, arrangelayer)",
                                         "OpenSheetWithParmAsDocument(one, \"1\", this, \"one\")\n"
                                         "    OpenSheetWithParm(three, \"3\", this)"},
                                        {"    string number\n", "    string number\n    dockingside = 5\n"},
                                        {"    frame.note(\">\")\n", ""}}),
            0);
    }
}
