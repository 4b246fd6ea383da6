// A list or a calendar that the user has open stays open while the program works with other things.
#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/utf8.h"

namespace {

enum control_id { order = 1000, told, fixed, open_text, due, day, rows, next };

struct field {
    control_id id;
    int steps = 0;  // how often Right is pressed to its column
};
constexpr field fields[] = {{fixed}, {open_text}, {due}, {day}, {rows, 1}, {rows, 2}, {rows, 3}};

constexpr std::u16string_view happenings[] = {u"moved", u"sorted", u"filtered", u"saved", u"retrieved"};

// A row is marked by a key or by letters, and then taken or given up.
constexpr const char* ways[][5] = {{"F4", "Enter"},
                                   {"F4", "Down", "Enter"},
                                   {"F4", "Down", "Down", "Enter"},
                                   {"F4", "Down", "Escape"},
                                   {"F4", "Down", "Tab"},
                                   {"F4", "Down", "F4"},
                                   {"F4", "Down", "R", "Enter"},
                                   {"F4", "R", "O", "Enter"},
                                   {"F4", "R", "Tab"}};

class typist {
  public:
    explicit typist(tests::user& user) : user_(user), window_(user.find(u"Open lists")) {}

    HWND window() const { return window_; }
    // Makes the program do something by itself, as a timer would.
    void happens(std::u16string_view what) {
        const win::brought_about by_itself(0);
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
        user_.wait();
    }
    void go_to(const field& to) {
        const auto lead = [this](control_id where) {
            const win::brought_about key(win::count_act());
            SetFocus(at(where));
        };
        lead(order);
        user_.wait();
        happens(u"begin");
        lead(to.id);
        if (to.id == rows) user_.press("Ctrl+Home Down Home");
        for (int i = 0; i < to.steps; ++i) user_.press("Right");
    }
    std::u16string told_so_far() const { return tests::text_of(at(told)); }
    // The texts of all fields, what the scripts have told, and the field that has the focus.
    std::u16string stored() {
        const HWND focus = GetFocus();
        const bool is_open = GetCapture();
        happens(u"tell");
        std::u16string all = tests::text_of(at(told));
        for (int id = order; id <= next; ++id)
            if (focus == at(id) || IsChild(at(id), focus))
                all += u" at " + std::u16string(1, u'0' + id - order);
        return all + (is_open ? u" open" : u"");
    }

  private:
    HWND at(int id) const { return GetDlgItem(window_, id); }

    tests::user& user_;
    HWND window_;
};

}  // namespace

TEST(OpenLists, StayWithTheirMark) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const field& each : fields)
            for (const auto& way : ways) {
                const auto store = [&](std::u16string_view what) {
                    at.go_to(each);
                    std::string keys;
                    for (const char* const key : way) {
                        if (!key) break;
                        if (!keys.empty() && !what.empty()) at.happens(what);
                        user.press(key);
                        keys.append(" ").append(key);
                    }
                    return win::to_utf8(at.stored()) + keys;
                };
                const std::string undisturbed = store(u"");
                for (const std::u16string_view what : happenings)
                    EXPECT_EQ(store(what), undisturbed)
                        << each.id << "." << each.steps << " " << win::to_utf8(std::u16string(what));
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/openlists"), 0);
}

// In an open calendar the user may also type the date.
TEST(OpenLists, TakeTheDateThatWasTypedOrMarkedLast) {
    constexpr struct {
        field at;
        const char16_t *before, *behind;
    } dates[] = {{{due}, u"Paris Paris ", u" 00:00:00 2027-03-05"},
                 {{day}, u"2027-03-05 00:00:00 ", u" "},
                 {{rows, 3}, u"\"due\":\"", u"\""}};
    constexpr std::pair<const char*, const char16_t*> typed[] = {
        {"F4 2 0 2 7 1 2 2 4 Enter", u"2027-12-24"},      {"F4 Down 2 0 2 7 1 2 2 4 Enter", u"2027-12-24"},
        {"F4 2 0 2 7 1 2 2 4 Down Enter", u"2027-12-31"}, {"F4 2 0 2 7 1 2 2 4 Down Tab", u"2027-12-31"},
        {"F4 2 0 2 7 1 2 2 4 F9 Enter", u"2027-12-24"},   {"F4 Down 2 0 2 7 1 2 2 4 Tab", u"2027-12-24"}};
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const auto& each : dates)
            for (const auto& [keys, date] : typed) {
                at.go_to(each.at);
                user.press(keys);
                const std::u16string stored = at.stored();
                EXPECT_NE(stored.find(std::u16string(each.before) + date + each.behind), stored.npos)
                    << each.at.id << " " << keys << ": " << win::to_utf8(stored);
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/openlists"), 0);
}

TEST(OpenLists, CountForACommandAsWhenTheyWereTaken) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const field& each : fields)
            for (const char* const marked : {"F4", "F4 Down", "F4 R", "F4 R O"}) {
                const auto store = [&](const char* taken) {
                    at.go_to(each);
                    user.press(marked);
                    user.press(taken);
                    const std::u16string all = at.told_so_far();
                    user.press("Escape");  // ends the search by letters
                    return all;
                };
                EXPECT_EQ(win::to_utf8(store("F9")), win::to_utf8(store("Enter F9")))
                    << each.id << "." << each.steps << " " << marked;
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/openlists"), 0);
}

TEST(OpenLists, TakeEnterAndEscapeFromTheButtonsOfTheWindow) {
    constexpr struct {
        const char *keys, *pressed;
    } cases[] = {{"F4 Escape", ""},        {"Alt+Down Escape", ""}, {"F4 Down Escape", ""},
                 {"F4 Enter", ""},         {"F4 Down Enter", ""},   {"F4 Escape Escape", "Cancel "},
                 {"F4 Enter Enter", "OK "}};
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const field& each : fields)
            for (const auto& [keys, pressed] : cases) {
                if (each.id == rows && *pressed) continue;  // the second key ends the editor of the item
                at.go_to(each);
                user.press(keys);
                std::string told = win::to_utf8(at.told_so_far());
                for (const char* const button : {"OK ", "Cancel "})
                    EXPECT_EQ(told.find(button) != told.npos, std::string_view(button) == pressed)
                        << each.id << " " << keys << ": " << told;
            }
        // In an empty field today is marked.
        for (const auto& [keys, takes] :
             {std::pair("F4 Enter", true), {"F4 Escape", false}, {"F4 Tab", false}}) {
            at.go_to({day});
            SetWindowTextW(GetFocus(), u"");
            user.press(keys);
            const HWND field = GetDlgItem(at.window(), day);
            EXPECT_EQ(!tests::text_of(field).empty(), takes) << keys;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/openlists"), 0);
}
