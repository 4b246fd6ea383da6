// Whose row others have deleted changes no other one until he has chosen it. Who has deleted it himself goes
// on in the next one.
#include "gui/accessible.h"
#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id { lines = 1000, others, order = 1002, log_text };

class clerk {
  public:
    explicit clerk(tests::user& user) : user_(user), window_(user.find(u"Deliveries")) {
        user.takes_first = app::take_shortcut;
    }

    HWND window() const { return window_; }
    // As a timer does it.
    void happens(std::u16string_view what) {
        if (what == u"discard and tell") user_.then([this] { look(), user_.press("Enter"); });
        SetWindowTextW(GetDlgItem(window_, order), std::u16string(what).c_str());
        SetWindowTextW(GetDlgItem(window_, order), u"");
        user_.wait();
    }
    // In the remark of the second line.
    void begin(bool types = true) {
        SetFocus(GetDlgItem(window_, order));
        happens(u"begin");
        SetFocus(GetDlgItem(window_, lines));
        user_.press("Ctrl+Home Down End");
        if (types) type(u"in blue");
    }
    void type(std::u16string_view text) {
        for (const char16_t each : text) {
            user_.type({&each, 1});
            win::set_tick_count(GetTickCount() + 150);
        }
    }
    // By keys, by the button "Today", or [what a timer does]; also while that waits for him, or just before.
    void act(std::string_view what) {
        const std::string_view keys = what.substr(0, what.find(" ["));
        const std::u16string happening =
            what.ends_with("]") ? win::from_utf8(what.substr(what.find('[') + 1)) : u"";
        const auto happen = [&] { happens(happening.substr(0, happening.size() - 1)); };
        if (keys == "Ctrl+U")
            user_.then([&] {
                if (!happening.empty()) happen();
                user_.type(u"Stahl");
                user_.press("Enter");
            });
        else if (!happening.empty())
            happen();
        if (keys == "Today")
            user_.click(u"Today");
        else if (!keys.starts_with("["))
            user_.press(keys);
    }
    // What lies there is on top of the rows.
    void click_below_current() {
        gui::memory_screen& screen = *gui::memory_screen::get();
        screen.move(place_of({3, 3}));
        screen.press(1);
        screen.release(1);
        user_.wait();
    }
    // Somebody asks something by a command of his own, or by a double click on Belt, and others change the
    // rows before he answers.
    std::string command(std::u16string_view deed, std::u16string_view by_others, bool by_pointer = false) {
        happens(u"command " + std::u16string(deed));
        happens(u"meanwhile " + std::u16string(by_others));
        if (!deed.ends_with(u"yield"))
            user_.then([&] {
                {
                    const win::brought_about nobody(0);
                    happens(by_others);
                }
                look();
                user_.press("Enter");
            });
        // Each elsewhere, or it would go on with the one before.
        const draw::point aside{clicks_++ % 2 * 20, 0};
        by_pointer ? user_.double_click(place_of({2, 1}) + aside) : user_.press("Ctrl+Q");
        return win::to_utf8(tests::text_of(GetDlgItem(window_, log_text)));
    }
    static void look() { win::set_tick_count(GetTickCount() + 3000); }
    std::string stored() {
        happens(u"tell");
        return win::to_utf8(tests::text_of(GetDlgItem(window_, log_text)));
    }

  private:
    draw::point place_of(gui::accessible_cell cell) const {
        const HWND list = GetDlgItem(window_, lines);
        const int part = cell.part(gui::ask_window(list).columns.size());
        return gui::ask_window(list, part).place.corner() + draw::point{5, 5};
    }

    tests::user& user_;
    const HWND window_;
    int clicks_ = 0;
};

}  // namespace

TEST(TypingLostRows, ChangeNoOtherOneUntilItIsChosen) {
    constexpr const char* by_others[] = {
        "[discard Belt]",        "[discard and tell]",          "[delete and refresh]",
        "Ctrl+U [discard Belt]", "Ctrl+U [delete and refresh]", "Ctrl+S [delete]"};
    constexpr const char* next[] = {"",
                                    "Ctrl+S",
                                    "Ctrl+T",
                                    "Ctrl+U",
                                    "Ctrl+D",
                                    "Ctrl+L",
                                    "Ctrl+N",
                                    "Ctrl+R",
                                    "Today",
                                    "Ctrl+2 Ctrl+1",
                                    "Alt+Down",
                                    "[refresh]",
                                    "Left Ctrl+Right End"};
    tests::user user;
    user.then([&] {
        clerk at(user);
        for (const char* who : by_others)
            for (const char* then : next)
                for (const bool looks : {false, true}) {
                    at.begin();
                    at.act(who);
                    std::string valve = "Valve Holm old|";
                    for (const char* each : {then, "[discard Valve]", "Ctrl+S"}) {
                        if (looks) at.look();
                        at.act(each);
                        if (looks) at.look();
                        at.type(u"not green");
                        if (each[0] == '[' && each[1] == 'd') valve.clear();
                        EXPECT_EQ(at.stored(), "Axle Holm old|" + valve + "Wheel Holm old|")
                            << who << " " << then << " " << each << looks;
                    }
                    user.press("Up Down");
                    at.type(u"red");
                    user.press("Ctrl+T");
                    EXPECT_EQ(at.stored(), "Axle Holm old|Wheel Stahl red|") << who << " " << then << looks;
                }
        // Where nothing is left he goes on elsewhere when he has seen that.
        for (const char* who : {"[discard Belt]", "[delete and refresh]"})
            for (const char* leads : {"Tab", "Enter"}) {
                at.begin();
                for (const char* other : {"[discard Axle]", "[discard Valve]", "[discard Wheel]", who})
                    at.act(other);
                gui::memory_screen::get()->pause = 500;
                for (int i = 0; i < 3; ++i) user.press(leads), at.type(u"not");
                EXPECT_EQ(GetDlgCtrlID(GetFocus()), lines) << who << leads;
                at.look();
                user.press("Tab");
                EXPECT_NE(GetDlgCtrlID(GetFocus()), lines) << who << leads;
                gui::memory_screen::get()->pause = 0;
            }
        // He types in one Gridlet, and the command works by another one that shows the same row.
        for (const char* then : {"Ctrl+T", "Ctrl+N", "Ctrl+D", "Ctrl+L", "Today"}) {
            at.begin();
            SetFocus(GetDlgItem(at.window(), others));
            user.press("Ctrl+Home Down End");
            at.type(u"in blue");
            for (const char* each : {"[delete and refresh]", then}) at.act(each);
            EXPECT_EQ(at.stored(), "Axle Holm old|Valve Holm old|Wheel Holm old|") << then;
        }
        for (const char* who : by_others) {
            at.begin();
            at.act(who);
            at.look();
            at.click_below_current();
            at.type(u"not green");
            EXPECT_EQ(at.stored(), "Axle Holm old|Valve Holm old|Wheel Holm old|") << who << " click";
            at.begin();
            at.act(who);
            user.press("Ctrl+E");
            EXPECT_EQ(at.stored(), "") << who;
        }
        for (const char* own : {"Ctrl+D", "Ctrl+L"})
            for (const char* then : {"", "Ctrl+S", "Ctrl+T"}) {
                at.begin();
                at.act(own);
                at.look();
                at.act(then);
                at.look();
                at.type(u"red");
                const std::string supplier = then == std::string_view("Ctrl+T") ? "Stahl" : "Holm";
                EXPECT_EQ(at.stored(), "Axle Holm old|Valve " + supplier + " red|Wheel Holm old|")
                    << own << " " << then;
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/lostrow"), 0);
}

// The menu bar, buttons and shortcuts are the same to him who has only gone to his row.
TEST(TypingLostRows, AreMeantHoweverHeCommands) {
    constexpr const char* ways[] = {"Ctrl+T", "Alt+T", "Today", "Alt+Y", "Ctrl+D", "Alt+D"};
    tests::user user;
    user.then([&] {
        clerk at(user);
        for (const char* come : {"", "Ctrl+Home End Enter", "Ctrl+Home Down Home"})
            for (const char* others : {"[discard Belt]", "[delete and refresh]", "[hide Belt]"})
                for (const std::string_view way : ways)
                    for (const bool looks : {false, true}) {
                        at.begin(false);
                        user.press(come);
                        win::set_tick_count(GetTickCount() + 1000);
                        at.act(others);
                        win::set_tick_count(GetTickCount() + (looks ? 3000 : 200));
                        at.act(way);
                        at.act("[show all]");
                        // A filter shows its first row then.
                        const bool is_hidden = others[1] == 'h';
                        const std::string_view meant = !looks ? "Belt" : is_hidden ? "Axle" : "Valve";
                        std::string expected;
                        for (const std::string part : {"Axle", "Belt", "Valve", "Wheel"}) {
                            if (part == "Belt" && !is_hidden) continue;
                            if (part != meant)
                                expected += part + " Holm old|";
                            else if (!way.ends_with("D"))
                                expected += part + " Stahl old|";
                        }
                        EXPECT_EQ(at.stored(), expected) << come << " " << others << " " << way << looks;
                    }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/lostrow"), 0);
}

// What a command has asked for means the same row behind its question.
TEST(TypingLostRows, KeepTheirNumbersForACommandThatWaits) {
    const std::pair<std::u16string_view, std::vector<std::string>> by_others[] = {
        {u"", {"Axle", "Belt", "Valve", "Wheel"}},
        {u"retrieve", {"Axle", "Belt", "Valve", "Wheel"}},
        {u"add and refresh", {"Anchor", "Axle", "Belt", "Valve", "Wheel"}},
        {u"insert", {"Anchor", "Axle", "Belt", "Valve", "Wheel"}},
        {u"delete above and refresh", {"Belt", "Valve", "Wheel"}},
        {u"discard Axle", {"Belt", "Valve", "Wheel"}},
        {u"delete and refresh", {"Axle", "Valve", "Wheel"}},
        {u"discard Belt", {"Axle", "Valve", "Wheel"}},
        {u"discard and refresh", {"Axle", "Valve", "Wheel"}},
        {u"sort", {"Wheel", "Valve", "Belt", "Axle"}}};
    constexpr const char* deeds[] = {"delete",         "delete before", "delete behind", "discard before",
                                     "discard behind", "set before",    "set behind",    "read before",
                                     "read behind",    "all before",    "all behind",    "search before",
                                     "empty",          "empty behind"};
    tests::user user;
    user.then([&] {
        clerk at(user);
        for (const auto& [who, rows] : by_others)
            for (const std::string deed : deeds)
                for (const char* asks : {"", " window", " yield", " by pointer"})
                    for (const bool types : {false, true}) {
                        // There he sees the list meanwhile, and the current row is the one that he sees.
                        const bool means_current = !deed.ends_with("before") || deed.starts_with("search");
                        const bool by_pointer = asks == std::string_view(" by pointer");
                        if ((asks == std::string_view(" yield") || by_pointer) && means_current) continue;
                        at.begin(types);
                        const std::string told = at.command(win::from_utf8(deed + asks), who, by_pointer);
                        std::string expected;
                        for (const std::string& part : rows) {
                            const bool is_his = part == "Belt";
                            if (deed[0] == 'e' || (is_his && deed[0] == 'd')) continue;
                            expected += part + " " + (is_his && deed[0] == 's' ? "Stark" : "Holm");
                            expected += deed[0] == 'a' ? "! " : " ";
                            expected += is_his && types ? "in blue|" : "old|";
                            EXPECT_EQ(is_his && deed[0] == 'r' ? told : part, part)
                                << win::to_utf8(who) << deed;
                        }
                        EXPECT_EQ(at.stored(), expected)
                            << win::to_utf8(who) << ": " << deed << asks << (types ? ", types" : "");
                    }
        at.happens(u"command ");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/lostrow"), 0);
}
