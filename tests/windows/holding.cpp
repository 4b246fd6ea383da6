// While the user drags something in a control, a timer may give the focus to another one for a moment, and
// the drag goes on. It ends when the control is disabled or hidden.
#include "gui/user.h"
#include "run.h"

namespace {

// The numbers count up from 1000, so `town` is 1003 and `bar` 1013. GetDlgItem finds the controls
// by them, so they have to agree with the program windows/holding.
enum control_id {
    line = 1000,
    lines,
    letter,
    town,
    code,
    names,
    orders,
    icons,
    goods,
    track,
    scroll,
    month,
    press,
    bar
};

// `from` and `to` are places within the control `in`; `what` names the drag in failures.
struct dragged {
    const char* what;
    control_id in;
    draw::point from, to;
};
// The drags follow each other in one window, so a later picture also shows what earlier ones left.
// The picture at index i belongs to the drag at i.
constexpr dragged all[] = {{"text", line, {110, 10}, {8, 10}},
                           {"text of lines", lines, {110, 10}, {8, 10}},
                           {"formatted text", letter, {110, 12}, {8, 12}},
                           {"text of a list", town, {110, 10}, {8, 10}},
                           {"text of a mask", code, {70, 10}, {8, 10}},
                           {"text in the ribbon", bar, {90, 50}, {10, 50}},
                           {"rows", names, {30, 10}, {30, 70}},
                           {"thumb of a list", names, {169, 25}, {169, 60}},
                           {"rows of icons", icons, {160, 80}, {4, 4}},
                           {"width", orders, {87, 10}, {130, 10}},
                           {"width in a gridlet", goods, {91, 10}, {130, 10}},
                           {"text in a gridlet", goods, {70, 58}, {4, 58}},
                           {"thumb of a gridlet", goods, {192, 25}, {192, 60}},
                           {"track bar", track, {10, 12}, {90, 12}},
                           {"scroll bar", scroll, {25, 8}, {90, 8}},
                           {"days", month, {60, 80}, {100, 100}},
                           {"click", press, {10, 10}, {12, 12}}};

// Returns pictures of the window after each drag. `happens` is called twice before each move, the second time
// with `ends`.
std::vector<draw::picture> shown_after(void (*happens)(HWND control, bool ends)) {
    std::vector<draw::picture> shown;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Holding");
        for (const auto& [what, in, from, to] : all) {
            const HWND control = GetDlgItem(window, in);
            user.hold({control, from});
            for (int move = 1; move <= 4; ++move) {
                // Multiplying before dividing makes the fourth move end exactly at `to`: from 110
                // to 8 the offsets are -25, -51, -76 and -102.
                const draw::point way{(to.x - from.x) * move / 4, (to.y - from.y) * move / 4};
                happens(control, false);
                happens(control, true);
                user.point_at({control, from + way});
            }
            user.let_go();
            shown.push_back(user.picture(window));
        }
        // Closing the window lets the program end, so that `run` below returns.
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/holding"), 0);
    return shown;
}

}  // namespace

TEST(Holding, GoesOnWhenATimerLeadsAwayForAMoment) {
    const std::vector<draw::picture> undisturbed = shown_after([](HWND, bool) {}),
                                     shown = shown_after([](HWND control, bool ends) {
                                         // Static, because a lambda that becomes a function
                                         // pointer cannot capture anything. It carries the focus
                                         // from the first call to the second.
                                         static HWND before;
                                         if (!ends) before = GetFocus();
                                         // The focus has to leave the dragged control, so `line`
                                         // takes the place of `press` when that is the one
                                         // dragged.
                                         const int other = GetDlgCtrlID(control) == press ? line : press;
                                         // The window that had the focus may be gone by the second
                                         // call, or there was none; then the control itself gets
                                         // it.
                                         SetFocus(!ends              ? GetDlgItem(GetParent(control), other)
                                                  : IsWindow(before) ? before
                                                                     : control);
                                     });
    // Ends the test if the counts differ, as the loop reads both lists with one index.
    ASSERT_EQ(shown.size(), undisturbed.size());
    for (std::size_t i = 0; i < shown.size(); ++i)
        EXPECT_TRUE(std::ranges::equal(shown[i].pixels(), undisturbed[i].pixels())) << all[i].what;
}

TEST(Holding, EndsWhereTheControlCannotBeUsedAnyMore) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Holding");
        for (const auto& [what, in, from, to] : all) {
            const HWND control = GetDlgItem(window, in);
            for (const bool hides : {false, true}) {
                user.hold({control, from});
                hides ? ShowWindow(control, SW_HIDE) : EnableWindow(control, false);
                // Checked while the mouse button is still held: the capture has to be gone as soon
                // as the control is disabled or hidden, not only after letting go.
                EXPECT_FALSE(GetCapture()) << what << hides;
                // Made usable again, so that the second pass and later drags in the same control
                // can begin.
                hides ? ShowWindow(control, SW_SHOW) : EnableWindow(control, true);
                user.let_go();
            }
        }
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/holding"), 0);
}
