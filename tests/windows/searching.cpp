// Letters that people type lead to a row, wherever there are rows.
#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace {

enum control_id { order = 1000, told, list, fixed, labels, tree, guests, bar };

struct searched {
    control_id id;
    const char16_t* name;
    const char *opens, *takes;  // the keys that open its list and take a row
};
constexpr searched all[] = {{list, u"list", "", ""},          {fixed, u"fixed", "", ""},
                            {fixed, u"fixed", "F4", "Enter"}, {labels, u"labels", "", ""},
                            {tree, u"tree", "", ""},          {guests, u"guests", "F4", "Enter"},
                            {bar, u"bar", "", "Enter"}};

class searcher {
  public:
    explicit searcher(tests::user& user) : user_(user), window_(user.find(u"Searching")) {}

    HWND window() const { return window_; }
    HWND at(int id) const { return GetDlgItem(window_, id); }
    HWND field(control_id id) const {
        return id == bar ? GetWindow(GetWindow(at(bar), GW_CHILD), GW_CHILD) : at(id);
    }
    void happens(std::u16string_view what) {
        SetWindowTextW(at(order), std::u16string(what).c_str());
        user_.wait();
    }
    std::string chosen(const searched& in) {
        if (in.id == fixed) return win::to_utf8(tests::text_of(at(fixed)));
        happens(in.name);
        return win::to_utf8(tests::text_of(at(told)));
    }

  private:
    tests::user& user_;
    HWND window_;
};

}  // namespace

TEST(Searching, EndsWhenPeopleGoOnToAnotherField) {
    tests::user user;
    user.then([&] {
        searcher at(user);
        for (const searched& each : all) {
            const std::string said = win::to_utf8(each.name) + " " + each.opens;
            const auto begin = [&] {
                const win::brought_about click(win::count_act());
                SetFocus(at.field(each.id));
                user.press(each.opens);
            };
            begin();
            user.type(u"s");
            user.press("Tab Shift+Tab");
            begin();
            user.type(u"f");
            user.press(each.takes);
            EXPECT_EQ(at.chosen(each), "France") << said;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/searching"), 0);
}

TEST(Searching, BeginsAnewWhereTheTypedLettersAreMarked) {
    tests::user user;
    user.then([&] {
        searcher at(user);
        for (const searched& each : all)
            for (const char* const marks : {"Ctrl+A", "Shift+Home"}) {
                SetFocus(at.at(order));
                SetFocus(at.field(each.id));
                user.press(each.opens);
                user.type(u"sx");
                user.press(marks);
                user.type(u"sp");
                user.press(each.takes);
                EXPECT_EQ(at.chosen(each), "Spain") << win::to_utf8(each.name) << each.opens << marks;
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/searching"), 0);
}

TEST(Searching, GoesBackWithTheLettersThatAreErased) {
    tests::user user;
    user.then([&] {
        searcher at(user);
        for (const searched& each : all)
            for (const char16_t* const slip : {u"s\b", u"sp\b\b", u"s|\b", u"sp|\b|\b", u"x\b"}) {
                SetFocus(at.at(order));
                SetFocus(at.field(each.id));
                user.press(each.opens);
                user.type(u"f");
                user.press(each.takes);
                win::set_tick_count(GetTickCount() + 2000);
                user.press(each.opens);
                for (const char16_t letter : std::u16string_view(slip))
                    letter == u'|'    ? win::set_tick_count(GetTickCount() + 2000)
                    : letter == u'\b' ? user.press("Backspace")
                                      : user.type({&letter, 1});
                user.press(each.takes);
                EXPECT_EQ(at.chosen(each), "France")
                    << win::to_utf8(each.name) << each.opens << win::to_utf8(slip);
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/searching"), 0);
}

// The same typed letters must find the same row, whatever was chosen before: a user who fills in many forms
// doesn't look at it.
TEST(Searching, FindsTheSameByTheSameWordInEachField) {
    tests::user user;
    user.then([&] {
        searcher at(user);
        for (const searched& each : all) {
            if (each.id != fixed && each.id != guests && each.id != bar) continue;
            for (const char16_t* const before : {u"france", u"sweden", u"switzerland"})
                for (const char16_t* const word : {before, u"sw"}) {
                    SetFocus(at.field(each.id));
                    user.press(each.opens);
                    user.type(word);
                    user.press(each.takes);
                    user.press(each.id == guests ? "Tab Shift+Tab"
                                                 : "Tab");  // since a script leads back to the field
                    if (word == before) continue;
                    EXPECT_EQ(at.chosen(each), "Sweden")
                        << win::to_utf8(each.name) << each.opens << win::to_utf8(before);
                }
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/searching"), 0);
}

// The row of the typed name is deleted before Enter. Then the name is refused, as any other that the list
// doesn't have.
TEST(Searching, KeepsANameWhoseRowHasGone) {
    tests::user user;
    user.then([&] {
        searcher at(user);
        SetFocus(at.field(guests));
        user.type(u"sweden");
        at.happens(u"forget Sweden");
        user.press("Enter");
        EXPECT_EQ(tests::text_of(GetFocus()), u"sweden");
        user.press("Escape");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/searching"), 0);
}
