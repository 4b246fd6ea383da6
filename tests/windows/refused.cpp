// A refused text stays until something makes it right, or puts another value in its place.
#include "gui/user.h"
#include "run.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id { wish = 1000, order, told, rows };

class clerk {
  public:
    explicit clerk(tests::user& user) : user_(user), window_(user.find(u"Refused")) {}

    HWND window() const { return window_; }
    std::string happens(std::u16string_view what) {
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
        user_.wait();
        return win::to_utf8(tests::text_of(at(told)));
    }
    // Types into an item of a new row, and finds it refused as he wants to go on.
    void is_refused(const char* column, std::u16string_view text, std::u16string_view wanted) {
        happens(u"begin");
        SetWindowTextW(at(wish), std::u16string(wanted).c_str());
        SetFocus(at(rows));
        user_.press("Home");
        user_.press(column);
        user_.type(text);
        user_.press("Tab");
        EXPECT_EQ(happens(u"accept"), "-1") << win::to_utf8(text);
    }

  private:
    HWND at(int id) const { return GetDlgItem(window_, id); }

    tests::user& user_;
    HWND window_;
};

}  // namespace

TEST(Refused, TextsAreRightAsSoonAsTheyCanBe) {
    constexpr const char *price = "", *owner = "Right Right";
    constexpr struct {
        const char* column;
        const char16_t *typed, *wish;
        const char *by_itself, *by_command;  // what is stored then; "": the text stays refused
    } cases[] = {{price, u"-5", u"allow", "-5.00", "-5.00"},   {owner, u"Ol", u"offer", "21", "21"},
                 {owner, u"ola olsen", u"offer", "21", "21"},  {price, u"-5", u"set", "", "7.00"},
                 {price, u"-5", u"set elsewhere", "", "7.00"}, {owner, u"Ol", u"set", "", "18"},
                 {owner, u"Ol", u"set elsewhere", "", "18"}};
    tests::user user;
    user.then([&] {
        user.takes_first = app::take_shortcut;
        clerk at(user);
        for (const auto& [column, typed, wish, by_itself, by_command] : cases)
            for (const bool is_commanded : {false, true}) {
                const std::string said = win::to_utf8(typed) + " " + win::to_utf8(wish);
                const std::string stored = is_commanded ? by_command : by_itself;
                at.is_refused(column, typed, wish);
                is_commanded ? user.press("Ctrl+U") : (void)at.happens(u"fulfil");
                EXPECT_EQ(at.happens(u"accept"), stored.empty() ? "-1" : "1") << said;
                user.press("Tab");
                const std::string row = at.happens(u"tell");
                EXPECT_TRUE(stored.empty() || row.find(":" + stored) != row.npos) << said << row;
                user.press("Escape");
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/refused"), 0);
}
