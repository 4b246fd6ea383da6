// What people choose in a list stays their choice, whatever a timer does with that list meanwhile.
#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id { order = 1000, told, fixed, open_to_all, rows, marks, table, tree, due, day, price, month };

class chooser {
  public:
    explicit chooser(tests::user& user) : user_(user), window_(user.find(u"Choosing")) {
        user.takes_first = app::take_shortcut;
    }

    HWND window() const { return window_; }
    HWND at(int id) const { return GetDlgItem(window_, id); }
    void happens(std::u16string_view what) {
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
        user_.wait();
    }
    // Comes by Tab and presses these keys; before that one something happens, and before the next one its
    // end. What has been chosen then.
    std::u16string choose(control_id in, std::string_view keys, std::size_t moment = SIZE_MAX,
                          const char16_t* begins = u"", const char16_t* ends = u"") {
        std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
        const auto let_pass = [](std::uint32_t time) { win::set_tick_count(GetTickCount() + time); };
        pause = 0;
        SetFocus(at(order));
        happens(u"begin");
        user_.press("Home");
        let_pass(5000);
        pause = 500;
        {
            const win::brought_about click(win::count_act());
            SetFocus(at(in == fixed ? order : in - 1));
        }
        user_.press("Tab");
        for (std::size_t step = 0; !keys.empty(); ++step) {
            if (step == moment) happens(begins);
            if (step == moment + 1) happens(ends);
            const std::size_t end = std::min(keys.find(' '), keys.size());
            user_.press(keys.substr(0, end));
            keys.remove_prefix(std::min(end + 1, keys.size()));
            if (keys.empty() && step == moment) happens(ends);
            let_pass(100);
        }
        let_pass(5000);
        user_.click(at(order));
        pause = 0;
        return chosen_in(in);
    }
    std::u16string chosen_in(control_id which) {
        happens(u"tell");
        std::u16string all = tests::text_of(at(told));
        for (int before = fixed; before < which; ++before) all.erase(0, all.find(u'|') + 1);
        return all.substr(0, all.find(u'|'));
    }

  private:
    tests::user& user_;
    const HWND window_;
};

struct happening {
    const char16_t *begins, *ends = u"";
};
constexpr happening happenings[] = {{u"filled anew"},
                                    {u"one more", u"one less"},
                                    {u"one comes and goes"},
                                    {u"assigned"},
                                    {u"disabled"},
                                    {u"off", u"on"},
                                    {u"hidden"}};

}  // namespace

TEST(Choosing, IsTheRowThatHeSees) {
    tests::user user;
    user.then([&] {
        chooser at(user);
        at.happens(u"many");
        for (const control_id each : {rows, table}) {
            std::u16string undisturbed;
            for (const bool is_disturbed : {false, true}) {
                at.happens(u"filled anew");
                user.press("Home");
                user.wheel(at.at(each), -7);
                if (is_disturbed) at.happens(u"filled anew");
                user.click({at.at(each), {30, 40}});
                const std::u16string chosen = at.chosen_in(each);
                EXPECT_EQ(chosen, is_disturbed ? undisturbed : chosen) << each;
                undisturbed = chosen;
                user.press("Home");
            }
            EXPECT_GT(undisturbed.size(), std::size("Town 3") - 1) << each;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/choosing"), 0);
}

TEST(Choosing, GoesOnWhateverATimerDoesWithTheList) {
    constexpr std::string_view list[] = {"P R A", "Down Down", "End Down", "R Down", "T Up Up", "P Down"},
                               open[] = {"Alt+Down P R A Enter", "F4 Down Down Enter", "Alt+Down End Up Tab",
                                         "F4 Down Escape Down", "F4 Down Down Escape"},
                               boxes[] = {"Space Down Space", "Down Down Space Up Space", "End Space"},
                               dates[] = {"1 2", "Right 7 Right 2 5", "Up Up Right Up",
                                          "Alt+Down PageDown Right Enter"},
                               spin[] = {"Up Up Up", "1 2 Up", "1 2 Down 3"},
                               mask[] = {"1 2 0 4 2 0 2 6", "F4 PageDown Right Enter"};
    const std::pair<control_id, std::span<const std::string_view>> works[] = {
        {fixed, list}, {fixed, open}, {open_to_all, list}, {open_to_all, open},
        {rows, list},  {table, list}, {tree, list},        {marks, boxes},
        {due, dates},  {day, dates},  {price, spin},       {month, mask}};
    tests::user user;
    user.then([&] {
        chooser at(user);
        for (const auto& [in, ways] : works)
            for (const std::string_view keys : ways) {
                const std::u16string undisturbed = at.choose(in, keys);
                const auto steps = static_cast<std::size_t>(std::ranges::count(keys, ' ')) + 1;
                for (const auto& [begins, ends] : happenings)
                    for (std::size_t moment = 1; moment < steps; ++moment)
                        EXPECT_EQ(at.choose(in, keys, moment, begins, ends), undisturbed)
                            << in << " " << keys << " [" << win::to_utf8(begins) << "] before " << moment;
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/choosing"), 0);
    gui::memory_screen::get()->pause = 0;
}
