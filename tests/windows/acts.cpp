// When the user acts, by any key, button or menu, the scripts that run must know that the user is the cause.
#include "editor.h"
#include "folders.h"
#include "gui/menuitems.h"
#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "windows/shortcuts.h"

// Plays a table of user acts against the program in windows/acts and checks after each that its
// script answered, and that it ran with the user as its cause. An act makes the script write into
// the control `told`; the log sees the WM_SETTEXT of that and asks win::is_by_user() while the
// script still runs. The steps are only handed over before tests::run starts the program, so the
// locals that they refer to must outlive that call.
TEST(Acts, CountByWhateverWayTheUserActs) {
    tests::home_with_editor();
    const temporary_folder folder;
    write_file(folder.path() / "a.txt", "Eve");
    const std::string list = "file://" + (folder.path() / "a.txt").string() + "\r\n";
    tests::user user;
    user.takes_first = app::take_shortcut;
    tests::message_log log;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        const HWND form = user.find(u"Form"), desk = GetAncestor(form, GA_ROOT);
        // The numbers follow the order of the names, from told = 1000 over press = 1001 to bar =
        // 1008, so a name put in between shifts those behind it.
        enum control_id { told = 1000, press, line, town, track, tray, card, paper, bar };
        const auto at = [form](int id) { return GetDlgItem(form, id); };
        const auto click = [&](HWND window, int x, int y, int button = 1) {
            user.click({window, {x, y}}, button);
        };
        const auto choose = [&](const char16_t* item) {
            user.click(tests::middle_of(tests::open_item(item).place));
        };
        const auto drop_file = [&] {
            const auto bytes = std::as_bytes(std::span(list));
            screen.drag_in("text/uri-list", {bytes.begin(), bytes.end()}, gui::drop_effect::copy);
            user.point_at(at(paper));
            user.let_go();
        };
        // GetWindowRect gives the outer edge in screen coordinates, caption included, so the click
        // takes a bare point of the screen and not one relative to a window.
        const auto close_by_button = [&] {
            RECT place{};
            GetWindowRect(form, &place);
            user.click(draw::point{place.right - 12, place.top + 12});
        };
        log.only({WM_SETTEXT});
        log.watch(at(told), "told");
        std::string ran;
        log.also = [&](HWND, std::uint32_t) { ran += win::is_by_user() ? "by hand " : "by itself "; };
        struct {
            const char* way;
            std::u16string told;
            std::function<void()> act;
        } const ways[] = {
            {"click", u"clicked", [&] { user.click(at(press)); }},
            {"right button", u"pressed right", [&] { click(form, 300, 220, 2); }},
            {"key", u"changed", [&] { SetFocus(at(line)), user.type(u"a"); }},
            {"input method", u"changed", [&] { SetFocus(at(line)), screen.type(u"é"), user.wait(); }},
            {"accelerator", u"clicked", [&] { user.press("Alt+P"); }},
            {"shortcut", u"saved", [&] { user.press("Ctrl+S"); }},
            {"menu by keys", u"saved", [&] { user.press("Alt+F S"); }},
            {"menu by pointer", u"saved", [&] { user.press("Alt+F"), choose(u"Save"); }},
            {"toolbar", u"saved", [&] { click(desk, 21, 14); }},
            {"ribbon", u"new", [&] { click(at(bar), 30, 60); }},
            {"ribbon by keys", u"new", [&] { user.press("F6 H N"); }},
            {"menu of the ribbon", u"all", [&] { click(at(bar), 70, 80), choose(u"All"); }},
            {"list", u"chosen", [&] { SetFocus(at(town)), user.press("Down"); }},
            {"wheel", u"moved", [&] { user.wheel(at(track), -1); }},
            {"drop", u"dropped", [&] { user.drag(at(card), at(tray)); }},
            {"drop from outside", u"dropped from outside", drop_file},
            {"caption button of a sheet", u"closed", close_by_button},
            {"caption button", u"desk closed", [&] { user.close(desk); }},
            {"taskbar", u"desk activated",
             [&] { screen.focus(nullptr), user.wait(), screen.focus(desk), user.wait(); }},
        };
        // Several acts in a row expect the same text, as "saved" after the shortcut and after both
        // menus, so the text alone can't show that the later ones did anything. The emptied `ran`
        // does: it must begin with "by", which fails if no text was set, and "by hand by itself "
        // fails for its second half.
        for (const auto& [way, text, act] : ways) {
            ran.clear();
            act();
            EXPECT_EQ(tests::text_of(at(told)), text) << way;
            EXPECT_TRUE(ran.starts_with("by") && ran.find("itself") == ran.npos) << way << ": " << ran;
        }
        // The two acts on caption buttons leave form and desk in place, as later steps still read
        // and focus them. So the desk is destroyed here to let the program end.
        DestroyWindow(desk);
    });
    EXPECT_EQ(tests::run("windows/acts"), 0);
}
