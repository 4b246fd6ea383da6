// A refused text stays until the user goes on after something has made it right, or puts another value in its
// place.
#include <algorithm>
#include <random>
#include <utility>

#include "gui/user.h"
#include "run.h"
#include "win/sync.h"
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
    void go_to(const char* column) {
        happens(u"begin");
        SetFocus(at(rows));
        user_.press("Ctrl+Home Home");
        user_.press(column);
    }
    void wishes(std::u16string_view what) { SetWindowTextW(at(wish), std::u16string(what).c_str()); }
    // Types a text into an item, which is refused when the user presses Tab.
    void is_refused(const char* column, std::u16string_view text, std::u16string_view wanted) {
        go_to(column);
        wishes(wanted);
        user_.type(text);
        user_.press("Tab");
        EXPECT_EQ(happens(u"accept"), "-1") << win::to_utf8(text);
    }

    // Moves the pointer over the list on its way elsewhere, which marks rows there.
    void passes_list() {
        RECT field{};
        GetWindowRect(GetFocus(), &field);
        for (const int below : {8, 30, 50}) user_.point_at(draw::point{field.left + 8, field.bottom + below});
    }

  private:
    HWND at(int id) const { return GetDlgItem(window_, id); }

    tests::user& user_;
    HWND window_;
};

constexpr const char *price = "", *owner = "Right Right";

}  // namespace

TEST(Refused, TextsAreRightWhenTheUserGoesOnOnceTheyCanBe) {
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
                const bool gives_way = is_commanded && std::u16string_view(wish).starts_with(u"set");
                EXPECT_EQ(at.happens(u"accept"), gives_way ? "1" : "-1") << said;
                user.press("Tab");
                const std::string row = at.happens(u"tell");
                EXPECT_TRUE(stored.empty() || row.find(":" + stored) != row.npos) << said << row;
                user.press("Escape");
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/refused"), 0);
}

// The user types names with slips, pauses and second thoughts, while timers save and fill the list anew.
TEST(Refused, NamesAreFoundHoweverTheyAreTyped) {
    constexpr struct {
        const char16_t* name;
        const char* stored;
    } owners[] = {{u"ada", "17"},     {u"bea", "18"},    {u"eklund", "19"}, {u"dorn", "20"},
                  {u"adamson", "22"}, {u"beadle", "23"}, {u"adam", "24"}};
    tests::user user;
    user.then([&] {
        clerk at(user);
        std::mt19937 random(tests::seed());
        const auto happens_in = [&](unsigned times) { return random() % times == 0; };
        for (int turn = 0; turn < 100 && !testing::Test::HasFailure(); ++turn) {
            std::string log;
            at.go_to(owner);
            const auto press = [&](const char* key) { log += "<" + std::string(key) + ">", user.press(key); };
            const auto meanwhile = [&] {
                if (happens_in(4)) log += "|", win::set_tick_count(GetTickCount() + 1500);
                if (happens_in(6)) log += "<offer>", at.happens(u"offer");
                if (happens_in(6)) log += "<accept>", at.happens(u"accept");
            };
            const auto type = [&](std::u16string_view name) {
                for (const char16_t each : name) {
                    meanwhile();
                    if (happens_in(8)) {
                        log += "x", user.type(u"x");
                        if (happens_in(3)) press("Tab");
                        meanwhile();
                        press("Backspace");
                        meanwhile();
                    }
                    log += static_cast<char>(each), user.type({&each, 1});
                    if (happens_in(12)) press("End");
                }
                meanwhile();
            };
            if (happens_in(4)) {
                type(std::u16string_view(owners[random() % std::size(owners)].name)
                         .substr(0, 1 + random() % 3));
                press("Ctrl+A");
            }
            const auto& [name, stored] = owners[random() % std::size(owners)];
            type(name);
            if (happens_in(6)) press("Shift+Home");
            constexpr const char* ways[] = {"Tab", "Enter", "Shift+Tab", "F6", "Ctrl+U"};
            const char* const way = ways[random() % std::size(ways)];
            if (happens_in(3) && way != std::string_view("Enter")) log += "<pointer>", at.passes_list();
            press(way);
            const std::string row = at.happens(u"tell");
            EXPECT_NE(row.find(std::string("owner\":") + stored), row.npos) << log << row;
            user.press("Escape Escape");
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/refused"), 0);
}

// A name is typed as in a text field: pauses have no effect, and wrong letters can be mended.
TEST(Refused, NamesAreTypedAsTheyStandThere) {
    constexpr struct {
        const char16_t* typed;  // | is a pause, ? and ! a timer that accepts or sets the item; see `keys`
        const char* stored;
    } cases[] = {{u"Eklun|d", "19"},
                 {u"Ar|\b|da", "17"},
                 {u"Ar\t\b|da", "17"},
                 {u"Ar\t|\bda", "17"},
                 {u"E|dorn", "20"},
                 {u"E|bea", "18"},
                 {u"Ex|b|\b\bklund", "19"},
                 {u"Eklund>", "19"},
                 {u"Eklund|<", "19"},
                 {u"Eklund*|>", "19"},
                 {u"Eklund<>\bd", "19"},
                 {u"Be<>|adle", "23"},
                 {u"Be*dorn>", "20"},
                 {u"Dorn_>", "24"},
                 {u"Dorn_<", "17"},
                 {u"Eklund|b\b", "19"},
                 {u"Eklund>b\b", "19"},
                 {u"Ek|be\b\blund", "19"},
                 {u"Ek>b\blund", "19"},
                 {u"Eklund|d\bdorn", "20"},
                 {u"Eklund|b|\b\b|\bnd", "19"},
                 // When all letters are erased, the old name is back.
                 {u"e\b", "17"},
                 {u"Be|\b|\b", "17"},
                 {u"Dorn_e\b", "22"},
                 {u"be?\b\b", "17"},
                 {u"-e\b", "null"},
                 {u"-be\b\b", "null"},
                 {u"-be?\b\b", "null"},
                 {u"-be?\b?\b", "null"},
                 {u"x\b", "17"},
                 {u"-x?\b", "null"},
                 {u"-e\bdorn", "20"},
                 {u"Eklund*e\b", "19"},
                 {u"Eklund*\b", "null"},
                 {u"Eklund?*\b", "null"},
                 {u"Eklund*-", "null"},
                 {u"Eklund*\bdorn", "20"},
                 {u"e~", "17"},
                 {u"be?~", "17"},
                 {u"-Dorn~", "null"},
                 {u"e~dorn", "20"},
                 {u"e\b!", "18"},
                 {u"-e\b!", "18"}};
    constexpr std::pair<char16_t, const char*> keys[] = {
        {u'\t', "Tab"},   {u'\b', "Backspace"}, {u'<', "Shift+Home"}, {u'>', "End"},
        {u'*', "Ctrl+A"}, {u'_', "Down"},       {u'-', "Delete"},     {u'~', "Ctrl+Z"}};
    tests::user user;
    user.then([&] {
        clerk at(user);
        at.wishes(u"set");
        for (const auto& [typed, stored] : cases) {
            at.go_to(owner);
            for (const char16_t each : std::u16string_view(typed)) {
                const auto* const key =
                    std::ranges::find(keys, each, &std::pair<char16_t, const char*>::first);
                if (each == u'|')
                    win::set_tick_count(GetTickCount() + 2000);
                else if (each == u'?' || each == u'!')
                    at.happens(each == u'?' ? u"accept" : u"fulfil");
                else if (key != std::end(keys))
                    user.press(key->second);
                else
                    user.type({&each, 1});
            }
            user.press("Tab");
            EXPECT_NE(at.happens(u"tell").find(std::string("owner\":") + stored), std::string::npos)
                << win::to_utf8(typed) << at.happens(u"tell");
            user.press("Escape Escape");
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/refused"), 0);
}
