// What people type is what is stored, whatever happens between two letters.
#include "gui/user.h"
#include "run.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id { rows = 1000, order, log_text, others, line, lines, town, number, text };

class typist {
  public:
    explicit typist(tests::user& user) : user_(user), window_(user.find(u"Typing")) {
        user.takes_first = app::take_shortcut;
    }

    HWND window() const { return window_; }
    HWND at(int id) const { return GetDlgItem(window_, id); }
    // As a timer or another program would.
    void happens(std::u16string_view what) {
        if (what == u"menu") return user_.press("Ctrl+S");
        if (what == u"message") user_.then([this] { user_.press("Enter"); });
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
        user_.wait();
        if (what == u"window") user_.close(user_.find(u"Aside"));
    }
    // With something in between, after the first letters.
    void type(std::u16string_view typed, std::size_t first, std::u16string_view what) {
        user_.type(typed.substr(0, first));
        if (!what.empty()) happens(what);
        user_.type(typed.substr(first));
    }
    std::u16string stored() {
        happens(u"tell");
        return tests::text_of(at(log_text));
    }

  private:
    tests::user& user_;
    HWND window_;
};

std::string told(std::u16string_view typed, std::size_t first, std::u16string_view what) {
    return win::to_utf8(std::u16string(typed.substr(0, first)) + u" [" + std::u16string(what) + u"] " +
                        std::u16string(typed.substr(first)));
}

}  // namespace

TEST(Typing, GoesOnInEachColumnWhateverHappens) {
    struct column {
        int steps;
        const char16_t* typed;
        const char* ends = "Enter";
    };
    constexpr column columns[] = {{1, u"12.50"},       {2, u"1234.50"}, {3, u"14:35"}, {4, u"2027-03-05"},
                                  {5, u"a long note"}, {6, u"ope"},     {7, u"Bea"}};
    constexpr const char16_t* all[] = {
        u"accept",       u"save",        u"sort",         u"filter",       u"export",        u"other sort",
        u"other filter", u"other item",  u"insert above", u"delete above", u"other inserts", u"other deletes",
        u"move",         u"other moves", u"message",      u"window",       u"disable",       u"menu"};
    tests::user user;
    user.then([&] {
        typist at(user);
        const auto store = [&](const column& into, std::size_t first, std::u16string_view what) {
            at.happens(u"begin");
            SetFocus(at.at(rows));
            user.press("Home");
            for (int i = 0; i < into.steps; ++i) user.press("Right");
            at.type(into.typed, first, what);
            user.press("Enter");
            const std::u16string stored = at.stored();
            // Another row may be the current one by now, and some of these change how many there are.
            const std::size_t begin = stored.starts_with(u"elsewhere ") ? 10 : 0;
            return stored.substr(begin, stored.rfind(u'|') - begin);
        };
        for (const column& each : columns) {
            const std::u16string undisturbed = store(each, 0, u"");
            EXPECT_EQ(undisturbed.find(u"gone"), undisturbed.npos);
            for (const char16_t* what : all)
                for (std::size_t first = 1; first < std::u16string_view(each.typed).size(); ++first)
                    EXPECT_EQ(store(each, first, what), undisturbed) << told(each.typed, first, what);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, GoesOnToTheItemThatWasNext) {
    tests::user user;
    user.then([&] {
        typist at(user);
        at.happens(u"begin");
        at.happens(u"itemchange inserts");
        SetFocus(at.at(rows));
        user.press("Home Right");
        user.type(u"1.5");
        user.press("Tab");
        user.type(u"2.5");
        user.press("Up Down");
        user.type(u"3.5");
        user.press("Enter");
        EXPECT_EQ(at.stored(), u"elsewhere 1.50|3.50|11:00:00|2026-02-05|other|d|18|6");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, GoesOnInEachControlWhateverHappens) {
    struct control {
        int id;
        const char16_t* typed;
    };
    constexpr control controls[] = {{line, u"Ann Lee"},
                                    {lines, u"One note"},
                                    {town, u"Paris"},
                                    {number, u"1234.50"},
                                    {text, u"A letter"}};
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const auto& [id, typed] : controls) {
            const auto store = [&](std::size_t first, std::u16string_view what) {
                SetFocus(at.at(id));
                user.press("Ctrl+A Delete");
                at.type(typed, first, what);
                return tests::text_of(at.at(id));
            };
            const std::u16string undisturbed = store(0, u"");
            for (const char16_t* what : {u"message", u"window", u"disable", u"menu"})
                for (std::size_t first = 1; first < std::u16string_view(typed).size(); ++first)
                    EXPECT_EQ(store(first, what), undisturbed) << told(typed, first, what);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}
