// Whoever drags something in a control goes on, whatever a program does with that for a moment.
#include "gui/user.h"
#include "run.h"

namespace {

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

struct dragged {
    const char* what;
    control_id in;
    draw::point from, to;
};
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

using happening = void (*)(HWND control, bool ends);

// What the window shows after each, when something happens before each move and ends behind it, or before.
std::vector<draw::picture> shown_after(happening happens, bool before_move) {
    std::vector<draw::picture> shown;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Holding");
        for (const auto& [what, in, from, to] : all) {
            const HWND control = GetDlgItem(window, in);
            user.hold({control, from});
            for (int move = 1; move <= 4; ++move) {
                const draw::point way{(to.x - from.x) * move / 4, (to.y - from.y) * move / 4};
                POINT place{from.x + way.x, from.y + way.y};
                ClientToScreen(control, &place);
                happens(control, false);
                if (before_move) happens(control, true);
                user.point_at(draw::point{place.x, place.y});
                if (!before_move) happens(control, true);
                user.wait();
            }
            user.let_go();
            shown.push_back(user.picture(window));
        }
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/holding"), 0);
    return shown;
}

}  // namespace

TEST(Holding, GoesOnWhateverTheProgramDoesForAMoment) {
    const std::vector<draw::picture> undisturbed = shown_after([](HWND, bool) {}, true);
    struct {
        const char* name;
        happening happens;
    } constexpr happenings[] = {
        {"disabled", [](HWND control, bool ends) { EnableWindow(control, ends); }},
        {"hidden", [](HWND control, bool ends) { ShowWindow(control, ends ? SW_SHOW : SW_HIDE); }},
        {"in a disabled window", [](HWND control, bool ends) { EnableWindow(GetParent(control), ends); }},
        {"in a hidden window",
         [](HWND control, bool ends) { ShowWindow(GetParent(control), ends ? SW_SHOW : SW_HIDE); }},
        {"without the focus", [](HWND control, bool ends) {
             static HWND before;
             if (!ends) before = GetFocus();
             const int other = GetDlgCtrlID(control) == press ? line : press;
             SetFocus(!ends ? GetDlgItem(GetParent(control), other) : IsWindow(before) ? before : control);
         }}};
    for (const auto& [name, happens] : happenings)
        for (const bool before_move : {true, false}) {
            const std::vector<draw::picture> shown = shown_after(happens, before_move);
            ASSERT_EQ(shown.size(), undisturbed.size());
            for (std::size_t i = 0; i < shown.size(); ++i)
                EXPECT_TRUE(std::ranges::equal(shown[i].pixels(), undisturbed[i].pixels()))
                    << all[i].what << ' ' << name << (before_move ? "" : " during a move");
        }
}

TEST(Holding, EndsWhenHeLetsGoMeanwhile) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Holding"), field = GetDlgItem(window, line);
        user.hold({field, {110, 10}});
        user.point_at({field, {60, 10}});
        EnableWindow(field, false);
        user.point_at({field, {8, 10}});
        user.let_go();
        EnableWindow(field, true);
        EXPECT_FALSE(GetCapture());
        user.type(u"x");
        EXPECT_EQ(tests::text_of(field), u"Alpha betax");

        const HWND table = GetDlgItem(window, goods);
        user.hold({table, {70, 58}});
        SetFocus(field);
        user.wait();
        EXPECT_TRUE(GetWindow(table, GW_CHILD));
        user.let_go();
        EXPECT_FALSE(GetWindow(table, GW_CHILD)) << "he is in another field";
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/holding"), 0);
}
