// Who has a list or a calendar open goes on in it, whatever his program does for a moment.
#include <random>

#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/utf8.h"

namespace {

enum control_id { order = 1000, told, fixed, open_text, due, day, rows, next };

struct field {
    control_id id;
    int steps = 0;  // to its column
};
constexpr field fields[] = {{fixed}, {open_text}, {due}, {day}, {rows, 1}, {rows, 2}, {rows, 3}};

// What a program does before a key, and what ends it behind that.
struct happening {
    const char16_t *begins, *ends = u"";
};
constexpr happening happenings[] = {{u"disabled"},
                                    {u"hidden"},
                                    {u"window disabled"},
                                    {u"window hidden"},
                                    {u"moved"},
                                    {u"covered"},
                                    {u"question"},
                                    {u"away"},
                                    {u"filled"},
                                    {u"sorted"},
                                    {u"filtered"},
                                    {u"saved"},
                                    {u"assigned"},
                                    {u"retrieved"},
                                    {u"off", u"on"},
                                    {u"gone", u"back"},
                                    {u"beside", u"beside closes"}};

// Marked by a key or by letters, and then chosen or given up.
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
    // As a timer would.
    void happens(std::u16string_view what) {
        const win::brought_about nobody(0);
        std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
        const std::uint32_t usual = pause;
        if (what == u"question") {
            pause = 0;  // he has read it
            user_.then([this] { user_.press("Enter"); });
        }
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
        user_.wait();
        pause = usual;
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
    // What stands in all fields, what was told, and where he is.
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

TEST(OpenLists, StayWithTheirMarkWhateverHappens) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        std::mt19937 random(1);
        pause = 60'000;
        for (const field& each : fields)
            for (const auto& way : ways) {
                const auto store = [&](const auto& draw) {
                    at.go_to(each);
                    user.press(way[0]);
                    std::string steps = way[0];
                    const auto happen = [&](std::u16string_view what) {
                        if (what.empty()) return;
                        at.happens(what);
                        steps += " [" + win::to_utf8(std::u16string(what)) + "]";
                    };
                    for (std::size_t key = 1; key < std::size(way) && way[key]; ++key) {
                        const std::vector<happening> drawn = draw();
                        for (const happening& one : drawn) happen(one.begins);
                        user.press(way[key]);
                        steps.append(" ").append(way[key]);
                        for (const happening& one : drawn) happen(one.ends);
                    }
                    return std::pair(at.stored(), steps);
                };
                const std::u16string undisturbed = store([] { return std::vector<happening>(); }).first;
                const auto expect = [&](const auto& draw) {
                    const auto [stored, steps] = store(draw);
                    EXPECT_EQ(win::to_utf8(stored), win::to_utf8(undisturbed))
                        << each.id << "." << each.steps << " " << steps;
                };
                for (const happening& one : happenings) expect([&] { return std::vector{one}; });
                for (int turn = 0; turn < 4; ++turn)
                    expect([&] {
                        std::vector<happening> several(random() % 4);
                        for (happening& one : several) one = happenings[random() % std::size(happenings)];
                        // Who answers a question sees what else there is, and goes on by that.
                        std::erase_if(several, [&](const happening& one) {
                            return *one.ends && std::ranges::count(several, std::u16string_view(u"question"),
                                                                   &happening::begins);
                        });
                        return several;
                    });
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/openlists"), 0);
    pause = 0;
}

// In a calendar he may also type the date.
TEST(OpenLists, TakeTheDateThatWasTypedOrMarkedLast) {
    constexpr struct {
        field at;
        const char16_t *before, *behind;
    } dates[] = {{{due}, u"Paris Paris ", u" 00:00:00 2027-03-05"},
                 {{day}, u"2027-03-05 00:00:00 ", u" "},
                 {{rows, 3}, u"\"due\":\"", u"\""}};
    constexpr struct {
        const char* keys[4];
        const char16_t* date;
    } typed[] = {{{"F4", "2 0 2 7", "1 2 2 4", "Enter"}, u"2027-12-24"},
                 {{"F4", "Down", "2 0 2 7 1 2 2 4", "Enter"}, u"2027-12-24"},
                 {{"F4", "2 0 2 7 1 2 2 4", "Down", "Enter"}, u"2027-12-31"},
                 {{"F4", "2 0 2 7 1 2 2 4", "F9", "Enter"}, u"2027-12-24"},
                 {{"F4", "Down", "2 0 2 7 1 2 2 4", "Tab"}, u"2027-12-24"}};
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        pause = 60'000;
        for (const auto& each : dates)
            for (const auto& [keys, date] : typed)
                for (std::size_t what = 0; what <= std::size(happenings); ++what) {
                    const happening between = what ? happenings[what - 1] : happening{u""};
                    at.go_to(each.at);
                    for (const char* const key : keys) {
                        user.press(key);
                        if (key == keys[3]) break;
                        if (*between.begins) at.happens(between.begins);
                        if (*between.ends) at.happens(between.ends);
                    }
                    const std::u16string stored = at.stored();
                    EXPECT_NE(stored.find(std::u16string(each.before) + date + each.behind), stored.npos)
                        << each.at.id << " " << keys[1] << " " << keys[2] << " "
                        << win::to_utf8(between.begins) << ": " << win::to_utf8(stored);
                }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/openlists"), 0);
    pause = 0;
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
                    user.press("Escape");  // no search goes on
                    return all;
                };
                EXPECT_EQ(win::to_utf8(store("F9")), win::to_utf8(store("Enter F9")))
                    << each.id << "." << each.steps << " " << marked;
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/openlists"), 0);
}
