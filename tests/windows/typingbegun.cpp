// The user has chosen a field and not yet typed much when the program disables, hides or changes it for a
// moment. Typing must then go on as if nothing had happened.
#include "gui/controls/combobox/combobox.h"
#include "gui/user.h"
#include "run.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace {

// Checks that a text just begun outlasts what the program does to its field. Within one callback a
// typist clicks or presses keys, happens() makes the program act and waits for it, the typing goes
// on, and text or focus is compared. The rows are measured against the same typing left alone, the
// other fields against the finished text. tests::run() starts windows/beginning, and the callback
// closes its window at the end.
enum control_id { line = 1000, order, told, rows, town, names, fixed };

class typist {
  public:
    explicit typist(tests::user& user) : user_(user), window_(user.find(u"Beginning")) {}

    HWND window() const { return window_; }
    HWND at(int id) const { return GetDlgItem(window_, id); }
    void happens(std::u16string_view what) {
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
        user_.wait();
    }
    // Presses keys in a column of the second row. Returns what the row holds then, and restores it.
    std::u16string store(int column, std::string_view before, std::u16string_view what,
                         std::string_view after) {
        // By way of line the focus leaves the rows first, so each call enters them anew. Columns
        // count from 0: after Home, a column of 2 takes two steps to the right.
        SetFocus(at(line));
        SetFocus(at(rows));
        user_.press("Ctrl+End Home");
        for (int i = 0; i < column; ++i) user_.press("Right");
        user_.press(before);
        if (!what.empty()) happens(what);
        user_.press(after);
        user_.press("Tab");
        happens(u"tell");
        return tests::text_of(at(told));
    }

  private:
    tests::user& user_;
    HWND window_;
};

}  // namespace

TEST(TypingBegun, GoesOnInItsItem) {
    constexpr struct {
        int column;
        const char *before, *after;
    } items[] = {{1, "F2", "5"},      {1, "F2 Delete", "5"}, {1, "", "5"},
                 {2, "F2 Home", "A"}, {2, "A Ctrl+Z", "B"},  {2, "F2", "A"}};
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const auto& [column, before, after] : items) {
            // An empty word skips happens(), which gives the model for disable, hide and offer.
            const std::u16string undisturbed = at.store(column, before, u"", after);
            for (const char16_t* what : {u"disable", u"hide", u"offer"})
                EXPECT_EQ(at.store(column, before, what, after), undisturbed)
                    << column << " " << before << " [" << win::to_utf8(what) << "] " << after;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/beginning"), 0);
}

TEST(TypingBegun, GoesOnWhereAClickHasLed) {
    tests::user user;
    user.then([&] {
        typist at(user);
        user.click(gui::combo_box::edit_of(at.at(town)));
        user.type(u"Ro");
        // Queued before the question opens, as happens() waits and somebody must close it
        // meanwhile. Ro is typed before it and me after it; Rome in town and nothing in line show
        // that the focus came back.
        user.then([&] { user.close(u"Asks"); });
        at.happens(u"ask");
        user.type(u"me");
        EXPECT_EQ(tests::text_of(at.at(town)), u"Rome");
        EXPECT_EQ(tests::text_of(at.at(line)), u"");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/beginning"), 0);
}

TEST(TypingBegun, GoesOnInAnOpenListWhoseTextIsAssignedAgain) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const char16_t* town : {u"Rome", u"Paris"}) {
            win::set_tick_count(GetTickCount() + 2000);  // another search begins
            user.click(at.at(fixed));
            user.type(std::u16string_view(town).substr(0, 2));
            at.happens(u"assign");
            user.press("Tab");
            EXPECT_EQ(tests::text_of(at.at(fixed)), town);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/beginning"), 0);
}

TEST(TypingBegun, GoesOnInALabel) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const char16_t* what : {u"disable", u"hide"}) {
            SetFocus(at.at(names));
            user.press("Home F2");
            user.type(u"new");
            at.happens(what);
            // The label is edited in a child of names, which must keep both the focus and its text
            // until Escape ends it.
            EXPECT_EQ(GetParent(GetFocus()), at.at(names)) << win::to_utf8(what);
            EXPECT_EQ(tests::text_of(GetFocus()), u"new") << win::to_utf8(what);
            user.press("Escape");
            EXPECT_EQ(GetFocus(), at.at(names)) << win::to_utf8(what);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/beginning"), 0);
}
