// The user adds a row by a command and types into it while timers save, sort and filter the rows. The text
// must go into that row. A retrieval removes a row that isn't saved yet, and then the text must go into no
// other row.
#include "gui/user.h"
#include "run.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

constexpr int order = 1000, log_text = 1001;

constexpr int before_command = -1;

struct happening {
    std::u16string_view what = u"";
    int moment = before_command;  // or the number of the letter before which it comes
};

class clerk {
  public:
    explicit clerk(tests::user& user) : user_(user), clock_(user.find(u"Clock")) {
        user.takes_first = app::take_shortcut;
    }

    HWND clock() const { return clock_; }
    // Adds a line by the command `door` and types it. Returns what all lines hold then.
    std::u16string store(std::u16string_view way, std::string_view door, const happening& between) {
        user_.click(u"Begin");
        happens(u"way " + std::u16string(way));
        int moment = before_command;
        const auto pass = [&] {
            if (moment++ == between.moment) happens(between.what);
        };
        pass();
        ask_for_row(door);
        for (const char16_t letter : std::u16string_view(u"hotel\t12.5\t")) {
            pass();
            letter == u'\t' ? user_.press("Tab") : user_.type({&letter, 1});
        }
        happens(u"tell");
        return tests::text_of(GetDlgItem(clock_, log_text));
    }

  private:
    // Makes the program do something by itself, as a timer would.
    void happens(std::u16string_view what) {
        SetWindowTextW(GetDlgItem(clock_, order), std::u16string(what).c_str());
        SetWindowTextW(GetDlgItem(clock_, order), u"");
        user_.wait();
    }
    void ask_for_row(std::string_view door) {
        if (door.ends_with("F7")) return user_.press(door);
        if (door == "toolbar") return user_.click({user_.find(u"Lines"), {11, 14}});
        if (door == "Ask") user_.then([this] { user_.press("Enter"); });
        user_.click(win::from_utf8(door).c_str());
        if (door == "Beside") user_.press("Enter");
        if (door == "Later") happens(u"yield");
    }

    tests::user& user_;
    HWND clock_;
};

constexpr std::u16string_view ways[] = {u"end",  u"top",  u"before",       u"begun",  u"import",
                                        u"copy", u"card", u"card of list", u"instead"};
constexpr const char* doors[] = {"Ctrl+D F7", "F7 X Ctrl+D F7", "toolbar", "Add", "Ask", "Later", "Beside"};
constexpr std::u16string_view events[] = {u"save",         u"load", u"refresh",   u"refresh and return",
                                          u"refresh anew", u"sort", u"sort card", u"refresh card",
                                          u"filter",       u"share"};

// Whether the new row is lost: an empty row is not saved.
bool takes_row(std::u16string_view way, const happening& what) {
    const bool holds_something = way.ends_with(u"begun") || way == u"import" || way == u"copy";
    if (what.moment == before_command) return false;
    if (what.what == u"share") return way.starts_with(u"card");
    return what.what == u"load" || (what.what.starts_with(u"refresh") && !what.moment && !holds_something);
}

}  // namespace

TEST(TypingNewRows, KeepTheUserWhateverTimersDo) {
    tests::user user;
    user.then([&] {
        clerk at(user);
        const auto try_all = [&](std::u16string_view way, const char* door) {
            constexpr std::u16string_view typed = u"hotel 12.50, ";
            const std::u16string undisturbed = at.store(way, door, {});
            EXPECT_TRUE(undisturbed.starts_with(typed)) << door;
            const std::u16string others = undisturbed.substr(typed.size());
            for (const std::u16string_view what : events)
                for (const int moment : {before_command, 0, 1, 6}) {
                    const happening between{what, moment};
                    const std::u16string stored = at.store(way, door, between);
                    EXPECT_TRUE(takes_row(way, between) ? stored.ends_with(others) : stored == undisturbed)
                        << win::to_utf8(way) << " by " << door << ", [" << win::to_utf8(what)
                        << "] before letter " << moment << ": " << win::to_utf8(stored);
                }
        };
        for (const std::u16string_view way : ways) try_all(way, "F7");
        for (const char* door : doors) try_all(u"end", door);
        try_all(u"instead, begun", "F7 X F7");  // `X` is typed into the row that is replaced
        for (const int moment : {0, 1, 6})      // in an empty list
            EXPECT_EQ(at.store(u"alone", "F7", {u"others come", moment}), u"other 9.00, ") << moment;
        user.close(user.find(u"Lines"));
        user.close(at.clock());
    });
    EXPECT_EQ(tests::run("windows/newrows"), 0);
}
