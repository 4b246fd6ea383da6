// What people choose in a list stays their choice, whatever a timer does with that list meanwhile.
#include <cstdlib>
#include <functional>
#include <random>
#include <span>

#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

// The order of these ids carries meaning. Those before place are items of the dialog, those from
// place on are fields in the bar; those before rows, from fixed on, open a list; the answer of the
// script has one part for each id from fixed on; and Tab comes to a control from the id before it.
// A new control has to fit all of this.
enum control_id {
    order = 1000,
    told,
    fixed,
    open_to_all,
    rows,
    marks,
    table,
    tree,
    due,
    day,
    price,
    month,
    pictured,
    level,
    days,
    paid,
    by_mail,
    by_hand,
    place,
    kind,
    number
};

// Plays the person at the window and also sets off what the script does: an event is asked for by
// writing its name into order, and answers are read from told. It looks for the window when it is
// made, so it is made inside the steps given to the user, when the window is there.
class chooser {
  public:
    explicit chooser(tests::user& user) : user_(user), window_(user.find(u"Choosing")) {
        user.takes_first = app::take_shortcut;
    }

    HWND window() const { return window_; }
    // Fields in the bar are not found by their ids. The walk starts at the first window two levels
    // below place and takes one sibling for each id: number is two after place, so it takes two
    // steps. The siblings must therefore stand in the order of the enum.
    HWND at(int id) const {
        if (id < place) return GetDlgItem(window_, id);
        HWND field = GetWindow(GetWindow(GetDlgItem(window_, place), GW_CHILD), GW_CHILD);  // in the bar
        for (int each = place; each < id; ++each) field = GetWindow(field, GW_HWNDNEXT);
        return field;
    }
    void go_to(control_id which) const {
        // Lives until the function returns, so the change of focus counts as an act of the person
        // and not as something the script did by itself.
        const win::brought_about click(win::count_act());
        SetFocus(at(which));
    }
    void happens(std::u16string_view what) {
        const std::u16string_view question = u"asked", menu = u"menu";
        // A question or a menu holds up the call that opens it, so the key that answers it is
        // arranged before the event is set off. Enter answers the question, Escape leaves the
        // menu.
        if (what == question || what == menu)
            user_.then([this, is_menu = what == menu] {
                // Makes the interruption look five seconds long, far more than the 100
                // milliseconds that choose leaves between two keys.
                win::set_tick_count(GetTickCount() + 5000);
                user_.press(is_menu ? "Escape" : "Enter");
            });
        SetWindowTextW(at(order), std::u16string(what).c_str());
        // The name stands in the box just for a moment, so the next call begins with an empty box
        // even when the same event comes twice.
        SetWindowTextW(at(order), u"");
        user_.wait();
    }
    // Comes by Tab and presses these keys. What has been chosen then.
    std::u16string choose(
        control_id in, std::string_view keys, const std::function<void(bool has_done)>& between = [](bool) {},
        const std::function<void()>& elsewhere = [] {}) {
        std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
        const auto let_pass = [](std::uint32_t time) { win::set_tick_count(GetTickCount() + time); };
        pause = 0;
        SetFocus(at(order));
        happens(u"begin");
        user_.press("Home");
        // Sets the clock on without waiting, so that Home and the steps to come are not taken for
        // one quick row of keys.
        let_pass(5000);
        pause = 500;
        // Focus goes to the control before the wanted one, and Tab then enters it: for rows it
        // starts from open_to_all. The control before fixed is told, which holds the answers, so
        // there it starts from order. Fields in the bar get the focus directly, and in those after
        // place Ctrl+A selects the old text so that typing replaces it.
        go_to(in == fixed ? order : in < place ? static_cast<control_id>(in - 1) : in);
        user_.press(in < place ? "Tab" : in > place ? "Ctrl+A" : "");
        while (!keys.empty()) {
            // For "Alt+Down P" this cuts "Alt+Down" at 8 and then "P". At the last step find
            // returns npos, which min turns into the length, and the second min below keeps
            // remove_prefix from going past the end.
            const std::size_t end = std::min(keys.find(' '), keys.size());
            act(in, keys.substr(0, end));
            keys.remove_prefix(std::min(end + 1, keys.size()));
            // Short enough for letters to belong together: "R O" has to find Rome and not start
            // again at O.
            let_pass(100);
            between(keys.empty());
        }
        let_pass(5000);
        // Clicking another control takes the focus away, so the choice has to hold without it
        // before elsewhere and the final question follow.
        user_.click(at(order));
        pause = 0;
        elsewhere();
        return chosen_in(in);
    }
    // On "tell" the script lists what is chosen in all controls, parted by bars and beginning with
    // fixed. For rows, two ids after fixed, two parts are cut off: "Oslo|Rome|Paris|Bonn" leaves
    // "Paris". The last part needs no bar after it, since substr then takes the rest.
    std::u16string chosen_in(control_id which) {
        happens(u"tell");
        std::u16string all = tests::text_of(at(told));
        for (int before = fixed; before < which; ++before) all.erase(0, all.find(u'|') + 1);
        return all.substr(0, all.find(u'|'));
    }

  private:
    // A key, or what the pointer does at a place in the control or below it: Click@30,40.
    void act(control_id in, std::string_view step) {
        // In "Click@30,40" the sign is at 5 and the comma at 8. The first atoi reads "30,40" and
        // stops at the comma, giving 30; the second reads 40. A step without the sign is a key and
        // returns before the comma matters.
        const std::size_t comma = step.find(','), at_sign = step.find('@');
        if (at_sign == step.npos) return user_.press(step);
        POINT place{std::atoi(std::string(step.substr(at_sign + 1)).c_str()),
                    std::atoi(std::string(step.substr(comma + 1)).c_str())};
        // Places count from the corner of the control's client area and may lie below it, as 60,80
        // does for a row in an opened list.
        ClientToScreen(at(in), &place);
        const tests::spot there(draw::point{place.x, place.y});
        const std::string_view how = step.substr(0, at_sign);
        // Hold leaves the button down for a later step, and Drop, which is not named here, falls
        // through to move and let go. So "Hold@60,30 Drop@60,60" is one drag over two steps,
        // between which events may come.
        if (how == "Wheel") return user_.wheel(there, -1);
        if (how == "Hold") return user_.hold(there);
        if (how == "Click") user_.hold(there);
        user_.point_at(there);
        user_.let_go();
    }

    tests::user& user_;
    const HWND window_;
};

// Each string is one whole way to choose, in the form that chooser::choose takes. The names ending
// in by_hand use the pointer, and their places fit the size of the controls in the window, so a
// change of layout there has to be followed here.
constexpr std::string_view list[] = {"P R A", "Down Down", "End Down", "R Down", "T Up Up", "P Down"},
                           open_list[] = {"Alt+Down P R A Enter", "F4 Down Down Enter", "Alt+Down End Up Tab",
                                          "F4 Down Escape Down", "F4 Down Down Escape"},
                           boxes[] = {"Space Down Space", "Down Down Space Up Space", "End Space"},
                           dates[] = {"1 2", "Right 7 Right 2 5", "Up Up Right Up",
                                      "Alt+Down PageDown Right Enter"},
                           spin[] = {"Up Up Up", "1 2 Up", "1 2 Down 3"},
                           slider[] = {"Right Right Right", "PageDown Left", "End Left"},
                           month_days[] = {"Right Down", "PageDown Left Down"},
                           marks_of_one[] = {"Space Space Space"}, choices[] = {"Down Up", "Down Space"},
                           date_mask[] = {"1 2 0 4 2 0 2 6", "F4 PageDown Right Enter"},
                           list_by_hand[] = {"Click@60,40", "Hold@60,30 Drop@60,60",
                                             "Click@60,60 R Click@60,40"},
                           open_by_hand[] = {"Click@146,10 Click@60,80", "Hold@146,10 Drop@60,60",
                                             "Click@146,10 Down Click@60,80"},
                           ticks_by_hand[] = {"Click@8,40 Click@27,60 Down Space"},
                           boxes_by_hand[] = {"Click@60,10 Click@60,40", "Click@60,40 Down Space"},
                           slider_by_hand[] = {"Hold@76,12 Drop@110,12", "Wheel@40,10 Right"},
                           spin_by_hand[] = {"Click@147,4 Up", "7 Click@147,4", "Click@147,16 Wheel@40,10"},
                           days_by_hand[] = {"Click@100,100", "Hold@60,80 Drop@100,100"},
                           box_by_hand[] = {"Click@5,10", "Hold@5,10 Drop@9,10"},
                           // Of these several follow each other.
    steps_in_lists[] = {"Down", "Up", "Home", "End", "P", "R", "O", "PageDown", "F4", "Enter", "Escape"},
                           steps_in_boxes[] = {"Down",        "Up",          "End",         "Space",
                                               "P",           "Click@60,40", "Click@60,60", "Shift+Down",
                                               "Click@27,40", "Ctrl+Space",  "Wheel@60,40"};
// Pairs controls with the ways that make sense in them. The spans must point at the arrays
// themselves, because the random test below compares their addresses to recognise the two lists of
// single steps.
const struct {
    std::vector<control_id> in;
    std::span<const std::string_view> ways;
} works[] = {{{fixed, open_to_all, rows, table, tree, pictured, place, kind}, list},
             {{fixed, open_to_all, pictured, place, kind}, open_list},
             {{marks, table, tree}, boxes},
             {{due, day}, dates},
             {{price, number}, spin},
             {{month}, date_mask},
             {{level}, slider},
             {{days}, month_days},
             {{paid}, marks_of_one},
             {{by_mail}, choices},
             {{fixed, open_to_all, pictured}, open_by_hand},
             {{rows, table, tree}, list_by_hand},
             {{table, tree}, ticks_by_hand},
             {{marks}, boxes_by_hand},
             {{level}, slider_by_hand},
             {{price}, spin_by_hand},
             {{days}, days_by_hand},
             {{paid, by_mail, by_hand}, box_by_hand},
             {{fixed, open_to_all, pictured}, steps_in_lists},
             {{rows, marks, table, tree}, steps_in_boxes}};

}  // namespace

TEST(Choosing, IsTheRowThatHeSees) {
    tests::user user;
    user.then([&] {
        chooser at(user);
        at.happens(u"many");
        for (const control_id each : {fixed, open_to_all, rows, table, tree}) {
            // The first two controls open with F4, and the row clicked is then at 80, below the
            // control. The others show their rows at once, so 40 lies inside them.
            const bool opens = each < rows;
            POINT seen{60, opens ? 80 : 40};
            ClientToScreen(at.at(each), &seen);
            const tests::spot there(draw::point{seen.x, seen.y});
            std::u16string undisturbed;
            // The empty name comes first and sets the measure: its result is compared with itself
            // and kept, and the two ways of filling must then give the same row under the same
            // scrolled place.
            for (const char16_t* const what : {u"", u"filled anew", u"filled one by one"}) {
                at.happens(u"begin");
                at.go_to(each);
                user.press(opens ? "F4" : "Home");
                user.wheel(there, -7);
                at.happens(what);
                user.click(there);
                const std::u16string chosen = at.chosen_in(each);
                EXPECT_EQ(chosen, *what ? undisturbed : chosen) << each << win::to_utf8(what);
                undisturbed = chosen;
                user.click(at.at(order));
            }
            // Size counts the closing zero, so the bound is 6. A name such as "Town 12" has 7
            // characters, which proves that the wheel really moved the list and a row further down
            // was hit.
            EXPECT_GT(undisturbed.size(), std::size("Town 3") - 1) << each;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/choosing"), 0);
}

// He clicks while the script of a timer is at work.
TEST(Choosing, IsTheRowThatHeStillSees) {
    tests::user user;
    user.then([&] {
        chooser at(user);
        gui::memory_screen& screen = *gui::memory_screen::get();
        for (const control_id each : {rows, marks, table, tree})
            for (const int place : {40, 60, 8}) {
                std::u16string his;
                for (const char16_t* const what : {u"", u"filled anew", u"one more", u"one less",
                                                   u"one comes and goes", u"other towns", u"renamed"}) {
                    // The place 8 stands for a click on the tick, tried only in table and tree; in
                    // tree the tick lies further in, at 27.
                    const bool ticks = place == 8;
                    if (ticks && each < table) continue;
                    at.happens(u"begin");
                    at.go_to(order);
                    // Without this the press could join the one of the round before into a double
                    // click.
                    win::set_tick_count(GetTickCount() + GetDoubleClickTime() + 1);
                    POINT seen{place, ticks ? 40 : place};
                    if (ticks && each == tree) seen.x = 27;
                    ClientToScreen(at.at(each), &seen);
                    screen.move({seen.x, seen.y});
                    screen.press(1);
                    // The event falls between press and release, so the rows change under a button
                    // that is held down.
                    at.happens(what);
                    screen.move({seen.x + 1, seen.y});
                    screen.release(1);
                    std::u16string chosen = at.chosen_in(each);
                    // For ticks only what follows the first comma is compared. If there is no
                    // comma, npos + 1 is 0 and nothing is cut.
                    if (ticks) chosen.erase(0, chosen.find(u',') + 1);
                    if (!*what) his = chosen;
                    // Lets a renamed row count as the same one: "Rome!" is compared as "Rome". The
                    // measure was taken before, from the undisturbed round.
                    std::erase(chosen, u'!');
                    // Here the row he pressed no longer exists, so nothing may be chosen in its
                    // stead.
                    const bool has_gone = std::u16string_view(what) == u"other towns";
                    EXPECT_EQ(chosen, has_gone ? u"" : his) << each << " " << place << win::to_utf8(what);
                }
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/choosing"), 0);
}

TEST(Choosing, StaysUntilHisCommandOrAScriptEndsIt) {
    tests::user user;
    user.then([&] {
        chooser at(user);
        for (const control_id each : {fixed, rows, marks, table, tree, pictured}) {
            const std::u16string his = at.choose(each, "End Space");
            EXPECT_NE(his, u"") << each;
            at.happens(u"filled anew");
            EXPECT_EQ(at.chosen_in(each), his) << each;
            {
                // The same event as above, but now as the result of a command of his, and so it
                // ends the choice. The block ends the guard before the question that follows.
                const win::brought_about command(win::count_act());
                at.happens(u"filled anew");
            }
            EXPECT_EQ(at.chosen_in(each), u"") << each;
            at.choose(each, "End Space");
            // A new beginning by the script ends his choice too, so the filling after it must not
            // bring the old row back.
            at.happens(u"begin");
            at.happens(u"filled anew");
            EXPECT_EQ(at.chosen_in(each), u"") << each;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/choosing"), 0);
}

// A program that fills a list anew hears of his choice only when that has gone.
TEST(Choosing, IsToldOnlyWhenItHasGone) {
    const struct {
        control_id in;
        // What the script hears once the chosen row is gone. The controls without an entry must
        // stay silent even then; only tree reports.
        std::u16string_view name, told_without;
    } cases[] = {{fixed, u"fixed"},
                 {rows, u"rows"},
                 {marks, u"marks"},
                 {table, u"table"},
                 {tree, u"tree", u"tree 0 0 "},
                 {pictured, u"pictured"}};
    tests::user user;
    user.then([&] {
        chooser at(user);
        for (const auto& each : cases)
            for (const bool is_there : {false, true}) {
                // Returns what was told from the name of this control on. If the name is missing,
                // min turns npos into the length, so substr gives an empty text instead of
                // throwing.
                const auto heard = [&] {
                    at.happens(u"heard");
                    const std::u16string all = tests::text_of(at.at(told));
                    return all.substr(std::min(all.find(each.name), all.size()));
                };
                const std::u16string his = at.choose(each.in, "End Space");
                // After choose the focus is on order, so both cases are tried: with him away and
                // with him back in the control.
                if (is_there) at.go_to(each.in);
                // Asks and drops the answer, so that what his own choosing told is not taken for
                // an effect of the filling.
                heard();
                for (const char16_t* const how : {u"filled anew", u"filled one by one"}) {
                    at.happens(how);
                    EXPECT_EQ(heard(), u"") << each.in << is_there << win::to_utf8(how);
                    EXPECT_EQ(at.chosen_in(each.in), his) << each.in << is_there << win::to_utf8(how);
                }
                at.happens(u"other towns");
                EXPECT_EQ(heard(), each.told_without) << each.in << is_there;
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/choosing"), 0);
}

TEST(Choosing, GoesOnInTheRibbonBehindAQuestion) {
    tests::user user;
    user.then([&] {
        chooser at(user);
        for (const char16_t* const what : {u"", u"asked", u"menu", u"disabled"}) {
            at.happens(u"begin");
            at.go_to(fixed);
            // Alt, H and P lead through the ribbon to the field place, and the event comes after
            // each key, the last included. The choice there must end at Paris while fixed keeps
            // Oslo, so no key may have strayed into the control that had the focus before.
            for (const char* const key : {"Alt", "H", "P", "Down", "Enter"}) {
                user.press(key);
                at.happens(what);
            }
            EXPECT_EQ(at.chosen_in(place), u"Paris") << win::to_utf8(what);
            EXPECT_EQ(at.chosen_in(fixed), u"Oslo") << win::to_utf8(what);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/choosing"), 0);
}

TEST(Choosing, GoesOnWithANameBehindWhatHasKeptHim) {
    tests::user user;
    user.then([&] {
        chooser at(user);
        // After R a menu sets the clock on by five seconds and the controls go off; O is typed in
        // that state, and they come on again only after it. Both letters must still make one name,
        // Rome.
        const auto between = [&](bool has_done) {
            if (has_done) return at.happens(u"on");
            at.happens(u"menu");
            at.happens(u"off");
        };
        for (const control_id each : {fixed, rows, tree, pictured})
            EXPECT_EQ(at.choose(each, "R O", between), u"Rome") << each;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/choosing"), 0);
    gui::memory_screen::get()->pause = 0;
}

// OV_SEED=7 draws something else.
TEST(Choosing, GoesOnWhateverTimersDo) {
    tests::user user;
    user.then([&] {
        chooser at(user);
        std::mt19937 random(tests::seed());
        constexpr const char16_t* all[] = {u"filled anew",
                                           u"filled one by one",
                                           u"one comes and goes",
                                           u"assigned",
                                           u"disabled",
                                           u"hidden",
                                           u"asked",
                                           u"menu",
                                           u"off"};
        // The first six events can come while the button is held. The three after them, two that
        // need an answer and "off", cannot, so new events belong before or after this border by
        // that rule.
        constexpr std::size_t holding = 6;
        for (int turn = 0; turn < 500; ++turn) {
            const auto& [all_in, ways] = works[random() % std::size(works)];
            const control_id in = all_in[random() % all_in.size()];
            std::string keys(ways[random() % ways.size()]);
            // These two arrays hold single steps, so one to five more are added, giving sequences
            // of two to six.
            if (ways.data() == steps_in_lists || ways.data() == steps_in_boxes)
                for (auto count = 1 + random() % 5; count; --count)
                    keys.append(" ").append(ways[random() % ways.size()]);
            // The same keys are played twice, first in peace for the measure and then with events
            // between them; both must end with the same choice.
            const std::u16string undisturbed = at.choose(in, keys);
            std::string steps;
            bool is_off = false;
            const auto between = [&](bool has_done) {
                steps += " -";
                // Whatever went off after one step comes on after the next, so it is off for one
                // step at most. After the last step no new event is drawn, and nothing stays off
                // when the choice is read.
                if (std::exchange(is_off, false)) at.happens(u"on");
                // Nobody answers a question while he holds the pointer, and what is off gets no click.
                const std::size_t possible = keys.starts_with("Hold")              ? holding
                                             : keys.find('@') != std::string::npos ? std::size(all) - 1
                                                                                   : std::size(all);
                // Draws none, one or two events, and stops after "off" because the next step has
                // to come first.
                for (auto count = has_done ? 0 : random() % 3; count && !is_off; --count) {
                    const std::u16string_view what = all[random() % possible];
                    steps += " [" + win::to_utf8(what) + "]";
                    at.happens(what);
                    is_off = what == std::u16string_view(u"off");
                }
            };
            // Without a choice of his the program's is chosen.
            const bool is_his = !keys.ends_with("Escape") && undisturbed != u"Oslo";
            const auto elsewhere = [&] {
                for (auto count = is_his ? random() % 3 : 0; count; --count) {
                    // Leaves out the last event, "off", since no later step would turn the
                    // controls on again.
                    const std::u16string_view what = all[random() % (std::size(all) - 1)];
                    steps += " elsewhere [" + win::to_utf8(what) + "]";
                    at.happens(what);
                }
            };
            const std::u16string chosen = at.choose(in, keys, between, elsewhere);
            // The message names the control, the keys and each event in its order: a dash for each
            // step done, then what came after it in brackets.
            EXPECT_EQ(chosen, undisturbed) << in << " " << keys << steps;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/choosing"), 0);
    gui::memory_screen::get()->pause = 0;
}
