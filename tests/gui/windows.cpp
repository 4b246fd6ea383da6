// The places and the order of windows, which window is active, and which gets input.
#include <malloc.h>

#include <map>

#include "draw/painter.h"
#include "gui/animation.h"
#include "gui/framebar.h"
#include "gui/window/family.h"
#include "user.h"
#include "win/win.h"

namespace {

// Builds real windows on an in-memory screen and checks what becomes of them when the program, a
// simulated user or the window manager acts. A fixture makes the windows from a class whose
// messages are logged, so a test can compare places, stacking and the exact text of the log. Steps
// of the user wait until the program is idle, while steps made directly on the memory screen, such
// as a key or a change of state, need a `user.wait()` before the windows have heard of them. The
// log grows until it is taken, so tests empty it just before the step that they examine.
constexpr std::uint32_t framed = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;

// The body of the destructor runs before the members are destroyed, so the log still exists for
// the messages that the dying windows get.
struct ShownWindows : testing::Test {
    ~ShownWindows() override {
        // Destroying an owner takes its owned windows along, and some tests destroy windows
        // themselves, so a handle in `made` may be dead by now.
        for (HWND window : made)
            if (IsWindow(window)) DestroyWindow(window);
    }
    // Top-level windows start at 100, 100 with 300 x 200 pixels, frame included; the numbers in
    // the tests build on that. With the usual frame, 292 x 174 pixels are left inside. A later one
    // covers an earlier one exactly unless a test moves it.
    HWND form(const char16_t* title, std::uint32_t style = framed | WS_VISIBLE, HWND owner = nullptr,
              std::uint32_t extended = 0) {
        made.push_back(CreateWindowExW(extended, log.window_class(), title, style, 100, 100, 300, 200, owner,
                                       nullptr, nullptr, nullptr));
        return made.back();
    }
    // Places count from the parent's inner corner. The handle isn't kept in `made`, since a child
    // is destroyed with its parent.
    HWND child(HWND parent, const char16_t* title, draw::rectangle place, std::uint32_t style = 0,
               std::uint32_t extended = 0) {
        return CreateWindowExW(extended, log.window_class(), title, WS_CHILD | WS_VISIBLE | style, place.left,
                               place.top, place.width(), place.height(), parent, nullptr, nullptr, nullptr);
    }
    static draw::rectangle outer(HWND window) {
        RECT area{};
        GetWindowRect(window, &area);
        return {area.left, area.top, area.right, area.bottom};
    }
    // GetClientRect gives a rectangle that starts at 0, 0, so the corner has to be brought to the
    // screen separately.
    static draw::rectangle inner(HWND window) {
        RECT area{};
        GetClientRect(window, &area);
        POINT corner{};
        ClientToScreen(window, &corner);
        return {corner.x, corner.y, corner.x + area.right, corner.y + area.bottom};
    }
    // Asks the screen and not the window tree: the list holds top-level windows that are shown,
    // the front one first, so neither children nor hidden windows appear in it.
    std::vector<HWND> from_top() {
        std::vector<HWND> found;
        for (const auto& shown : gui::memory_screen::get()->windows()) found.push_back(shown.window);
        return found;
    }

    tests::message_log log;
    std::vector<HWND> made;
    tests::user user;
};

using draw::rectangle;

// The expected numbers add up from parts: a sizing frame takes 4 pixels and a plain caption frame
// 3, the caption 18 or, for a tool window, 15, a sunken edge 2 and a scroll bar 16. So the right
// side of the sixth case is 300 - 4 - 2 - 16 = 278.
TEST_F(ShownWindows, FramesTakeWhatFormsWereLaidOutWith) {
    struct {
        std::uint32_t style, extended;
        rectangle left;  // what the frame leaves of 300 x 200 pixels
    } const cases[]{
        {framed, 0, {4, 22, 296, 196}},
        {WS_CAPTION, 0, {3, 21, 297, 197}},
        {WS_CAPTION, WS_EX_TOOLWINDOW, {3, 18, 297, 197}},
        {WS_POPUP | WS_BORDER, 0, {1, 1, 299, 199}},
        {WS_POPUP, WS_EX_CLIENTEDGE, {2, 2, 298, 198}},
        {framed | WS_VSCROLL | WS_HSCROLL, WS_EX_CLIENTEDGE, {6, 24, 278, 178}},
        {framed | WS_VSCROLL, WS_EX_LEFTSCROLLBAR, {20, 22, 296, 196}},
    };
    for (const auto& each : cases) {
        const HWND window = form(u"f", each.style, nullptr, each.extended);
        EXPECT_EQ(inner(window), each.left.moved(100, 100)) << std::hex << each.style;
        RECT around{0, 0, each.left.width(), each.left.height()};
        // AdjustWindowRectEx leaves scroll bars out of its sum, so the way back from the inner
        // size to 300 x 200 holds just for styles without them.
        if (!(each.style & (WS_VSCROLL | WS_HSCROLL))) {
            AdjustWindowRectEx(&around, each.style, false, each.extended);
            EXPECT_EQ(around.right - around.left, 300);
            EXPECT_EQ(around.bottom - around.top, 200);
        }
    }
}

TEST_F(ShownWindows, ChildrenCountFromTheInnerCorner) {
    const HWND top = form(u"f"), one = child(top, u"one", {10, 20, 110, 80}, WS_BORDER),
               two = child(one, u"two", {5, 5, 25, 25});
    // Each level adds its own frame: 4 and 22 for the form, then 1 for the border of `one`. That
    // gives 120, 148, and 20, 48 once the form has moved to 0, 0.
    EXPECT_EQ(outer(two).corner(), (draw::point{100 + 4 + 10 + 1 + 5, 100 + 22 + 20 + 1 + 5}));
    MoveWindow(top, 0, 0, 300, 200, true);
    EXPECT_EQ(outer(two).corner(), (draw::point{20, 48}));
    RECT area{0, 0, 20, 20};
    // The form's own frame doesn't count between two inner corners: 10 + 1 + 5 = 16 across, and 20
    // + 1 + 5 = 26 down, which takes the bottom from 20 to 46.
    MapWindowPoints(two, top, reinterpret_cast<POINT*>(&area), 2);
    EXPECT_EQ(area.left, 16);
    EXPECT_EQ(area.bottom, 46);
}

TEST_F(ShownWindows, AMirroredParentCountsFromTheRight) {
    const HWND top = form(u"f", framed | WS_VISIBLE, nullptr, WS_EX_LAYOUTRTL);
    const HWND one = child(top, u"one", {10, 20, 60, 40});
    const rectangle room = inner(top);
    // The child's 10 to 60 are distances from the right inner edge, so its left side on the screen
    // comes from the 60.
    EXPECT_EQ(outer(one), (rectangle{room.right - 60, room.top + 20, room.right - 10, room.top + 40}));
    // The left edge stays and the form grows by 100, so the right inner edge, and the child with
    // it, moves 100 to the right.
    MoveWindow(top, 100, 100, 400, 200, true);
    EXPECT_EQ(outer(one).right, room.right + 100 - 10) << "it keeps its distance";
    RECT area{outer(one).left, outer(one).top, outer(one).right, outer(one).bottom};
    // With two points the call treats them as a rectangle and swaps the sides of a mirrored one,
    // so that left remains the smaller number.
    MapWindowPoints(nullptr, top, reinterpret_cast<POINT*>(&area), 2);
    EXPECT_EQ(area.left, 10) << "as SetWindowPos takes it";
    user.click({one, {2, 2}});
    EXPECT_NE(log.take().find("one:WM_LBUTTONDOWN"), std::string::npos);
}

// Among children the one made first lies on top, unlike top-level windows. The two overlap from 30
// to 60, so 40, 40 is in both, 70, 70 in `low` alone and 100, 100 in neither.
TEST_F(ShownWindows, HigherOnesGetTheClick) {
    const HWND top = form(u"f"), high = child(top, u"high", {10, 10, 60, 60}),
               low = child(top, u"low", {30, 30, 90, 90});
    const auto at = [&](int x, int y) {
        const draw::point place = inner(top).corner();
        return WindowFromPoint({place.x + x, place.y + y});
    };
    EXPECT_EQ(at(40, 40), high);
    EXPECT_EQ(at(70, 70), low);
    EXPECT_EQ(at(100, 100), top);
    BringWindowToTop(low);
    EXPECT_EQ(at(40, 40), low);
    // WindowFromPoint passes over a disabled child and finds what lies below it.
    EnableWindow(low, false);
    EXPECT_EQ(at(40, 40), high);
    SetWindowPos(low, HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    EXPECT_EQ(GetWindow(high, GW_HWNDNEXT), low);
    // ChildWindowFromPoint, unlike WindowFromPoint, also returns disabled children; `low` is still
    // disabled here.
    EXPECT_EQ(ChildWindowFromPoint(top, {70, 70}), low);
}

TEST_F(ShownWindows, OwnedOnesStayAboveTheirOwner) {
    const HWND owner = form(u"owner"), other = form(u"other"),
               dialog = form(u"dialog", framed | WS_VISIBLE, owner),
               question = form(u"question", framed | WS_VISIBLE, dialog);
    // `other` was made after `owner` and lay above it, but making the dialog lifted its owner's
    // whole family.
    EXPECT_EQ(from_top(), (std::vector{question, dialog, owner, other}));
    SetForegroundWindow(other);
    EXPECT_EQ(from_top().front(), other);
    user.click(tests::spot(owner, {280, 160}));
    BringWindowToTop(owner);
    EXPECT_EQ(from_top(), (std::vector{question, dialog, owner, other}));
    // SWP_NOACTIVATE keeps this a matter of order alone. From here on raising the family can bring
    // it no higher than just below `other`.
    SetWindowPos(other, HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    BringWindowToTop(owner);
    EXPECT_EQ(GetWindow(owner, GW_HWNDFIRST), other);
    EXPECT_EQ(from_top().front(), other);
}

// The steps build on each other, so none can be moved or left out without working out the later
// orders again. Each row gives the order and the active window after its call.
TEST_F(ShownWindows, StandWhereTheProgramPutsThem) {
    const HWND low = form(u"low"), middle = form(u"middle"), high = form(u"high");
    const struct {
        HWND window, behind, active;
        std::vector<HWND> order;
    } steps[]{
        {high, HWND_TOPMOST, high, {high, middle, low}},
        {low, HWND_TOP, low, {high, low, middle}},
        {high, HWND_NOTOPMOST, high, {high, low, middle}},
        {low, HWND_TOP, low, {low, high, middle}},
        {low, high, low, {high, low, middle}},
        {low, HWND_TOPMOST, low, {low, high, middle}},
        {low, middle, low, {high, middle, low}},
        {middle, HWND_TOPMOST, middle, {middle, high, low}},
        {middle, HWND_BOTTOM, middle, {high, low, middle}},
        {low, HWND_TOP, low, {low, high, middle}},
        {high, HWND_BOTTOM, low, {low, middle, high}},
    };
    for (int step = 1; const auto& [window, behind, active, order] : steps) {
        // Without SWP_NOACTIVATE the call also activates the window, as when `low` goes to
        // HWND_TOP. The last row shows the exception: sent to the bottom, `high` doesn't become
        // active and `low` stays so.
        SetWindowPos(window, behind, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
        // A topmost window loses that rank when put behind an ordinary one or at the bottom. In
        // the seventh step `low` goes behind `middle` and ends last; after the ninth, `middle`
        // stays below when `low` is raised.
        EXPECT_EQ(from_top(), order) << step;
        EXPECT_EQ(GetActiveWindow(), active) << step++;
    }
}

// Works on plain numbers in place of windows, since `family_of` learns about owners through the
// function it is given.
TEST(WindowFamilies, RiseInOnePass) {
    const auto number = [](std::uintptr_t value) { return reinterpret_cast<HWND>(value); };
    std::map<HWND, HWND> owners{{number(1), nullptr},
                                {number(2), number(1)},
                                {number(3), number(2)},
                                {number(4), number(1)},
                                {number(5), nullptr}};
    std::size_t asked = 0;
    const auto family = [&](HWND window) {
        std::vector<HWND> all;
        for (const auto& [each, owner] : owners) all.push_back(each);
        // Counts the questions about owners, as a measure of the work that doesn't depend on the
        // machine's speed.
        return gui::family_of(window, all, [&](HWND each) { return ++asked, owners.at(each); });
    };
    EXPECT_EQ(family(number(1)), (std::vector{number(1), number(2), number(3), number(4)}));
    // An owner comes before what it owns, and the branch with the window asked for comes last: 4
    // moves ahead of 2 and 3. Window 5 has no tie to them and is left out.
    EXPECT_EQ(family(number(3)), (std::vector{number(1), number(4), number(2), number(3)}));
    // Windows 6 to 1000 join the family of 1, which makes 1000 windows, of which 5 alone stays
    // outside: 999.
    for (std::uintptr_t more = 6; more <= 1000; ++more) owners[number(more)] = number(1);
    asked = 0;
    EXPECT_EQ(family(number(500)).size(), 999u);
    // One question for each window and two to spare. Searching the list anew for each member would
    // take up to a million.
    EXPECT_LE(asked, owners.size() + 2);
}

TEST_F(ShownWindows, AModalOneKeepsTheOthersAway) {
    const HWND owner = form(u"owner"), other = form(u"other"),
               dialog = form(u"dialog", framed | WS_VISIBLE, owner);
    // Moves it clear of the dialog, which would otherwise cover it and get the click itself.
    MoveWindow(other, 500, 100, 300, 200, true);
    gui::set_modal(dialog, true);
    EXPECT_FALSE(IsWindowEnabled(owner));
    EXPECT_FALSE(IsWindowEnabled(other));
    log.take();
    user.click(other);
    EXPECT_EQ(log.take().find("other:WM_LBUTTONDOWN"), std::string::npos);
    EXPECT_EQ(GetActiveWindow(), dialog);
    EXPECT_EQ(from_top().front(), dialog);
    user.close(other);
    EXPECT_TRUE(IsWindow(other));
    // The dialog is destroyed while still modal; that alone has to give the others back their
    // input. The owner becomes active, not `other`.
    DestroyWindow(dialog);
    EXPECT_TRUE(IsWindowEnabled(other));
    EXPECT_EQ(GetActiveWindow(), owner);
}

TEST_F(ShownWindows, KeepTheFocusWithoutKeysWhileTheyCannotBeUsed) {
    const HWND top = form(u"f"), one = child(top, u"one", {10, 10, 60, 60}),
               two = child(top, u"two", {70, 10, 99, 60});
    EXPECT_EQ(GetFocus(), top);
    EXPECT_EQ(SetFocus(one), top);
    EXPECT_EQ(SetFocus(two), one);
    EnableWindow(one, false);
    // A refused SetFocus returns null and leaves the focus with `two`; the earlier calls return
    // the window that had it before.
    EXPECT_FALSE(SetFocus(one));
    EXPECT_EQ(GetFocus(), two);
    // Tells who gets a letter. The first `take` drops what the preceding change caused, and
    // WM_KILLFOCUS is recorded so that a focus that moves during the key press would show up in
    // the text.
    const auto told = [&] {
        log.take();
        log.only({WM_KEYDOWN, WM_CHAR, WM_KILLFOCUS});
        user.press("A");
        return log.take();
    };
    const std::string used = told();
    EXPECT_EQ(used, "two:WM_KEYDOWN two:WM_CHAR");
    EnableWindow(two, false);
    // The focus stays with `two`, but its keys go to the parent while it is disabled or hidden.
    // That is why `two` has them back without another SetFocus.
    EXPECT_EQ(told(), "f:WM_KEYDOWN f:WM_CHAR") << "which may lead on from there";
    EnableWindow(two, true);
    EXPECT_EQ(told(), used);
    ShowWindow(two, SW_HIDE);
    EXPECT_EQ(told(), "f:WM_KEYDOWN f:WM_CHAR");
    ShowWindow(two, SW_SHOW);
    EXPECT_EQ(told(), used);
    EnableWindow(top, false);
    // When the top-level window itself is disabled there is nobody left to pass the keys to, and
    // they are dropped.
    EXPECT_EQ(told(), "");
    EnableWindow(top, true);
    EXPECT_EQ(told(), used);
    const HWND other = form(u"other");
    EXPECT_EQ(GetFocus(), other);
    EXPECT_EQ(GetForegroundWindow(), other);
    user.wait();
    // Takes the keyboard away on the side of the screen, as a window manager does; the program
    // learns of it during the wait.
    gui::memory_screen::get()->focus(nullptr);
    user.wait();
    EXPECT_FALSE(GetActiveWindow()) << "another program has the keyboard";
    EXPECT_FALSE(GetForegroundWindow());
    gui::memory_screen::get()->focus(top);
    user.wait();
    EXPECT_EQ(GetFocus(), two) << "it comes back to where it was";
    ShowWindow(two, SW_HIDE);
    // Destroying the window with the focus must hand the focus on to the form, not leave it
    // nowhere.
    DestroyWindow(two);
    EXPECT_EQ(told(), "f:WM_KEYDOWN f:WM_CHAR")
        << "without a focus, letters would count as if pressed with Alt";
}

TEST_F(ShownWindows, BecomeIconsAndLarge) {
    const HWND top = form(u"f"), sheet = child(top, u"s", {10, 10, 160, 110}, framed);
    const rectangle place = outer(top), sheet_place = outer(sheet);
    ShowWindow(top, SW_MAXIMIZE);
    EXPECT_TRUE(IsZoomed(top));
    EXPECT_EQ(outer(top), (rectangle{0, 0, 1280, 960}));
    ShowWindow(top, SW_MINIMIZE);
    EXPECT_TRUE(IsIconic(top));
    EXPECT_FALSE(GetActiveWindow());
    // A window remembers that it was large before it became an icon, so it takes two restores to
    // get back to the first place.
    ShowWindow(top, SW_RESTORE);
    EXPECT_TRUE(IsZoomed(top)) << "as it was before";
    ShowWindow(top, SW_RESTORE);
    EXPECT_EQ(outer(top), place);

    ShowWindow(sheet, SW_MAXIMIZE);
    // A large sheet fills the parent with its inner area, so its frame lies outside of what the
    // parent shows.
    EXPECT_EQ(inner(sheet), inner(top));
    ShowWindow(sheet, SW_MINIMIZE);
    EXPECT_EQ(outer(sheet).bottom, inner(top).bottom);
    // SW_SHOWNORMAL goes straight from icon to normal place, without the stop at the large size
    // that SW_RESTORE made above.
    ShowWindow(sheet, SW_SHOWNORMAL);
    EXPECT_EQ(outer(sheet), sheet_place);

    gui::memory_screen& manager = *gui::memory_screen::get();
    manager.change_state(top, gui::surface_state::iconic);
    user.wait();
    EXPECT_TRUE(IsIconic(top)) << "by the window manager";

    ShowWindow(top, SW_RESTORE);
    // The screen keeps the inner area of a window as its place, so this is without the frame.
    const draw::rectangle normal = manager.windows().front().place;
    // The large size arrives first, while the window still counts as normal. If it were kept as
    // the normal place, the last check would find it instead of `place`; the rectangle given with
    // the change of state tells the right one.
    manager.place(top, {0, 30, 900, 600});
    manager.change_state(top, gui::surface_state::maximised, normal);
    user.wait();
    EXPECT_TRUE(IsZoomed(top));
    manager.change_state(top, gui::surface_state::normal);
    user.wait();
    EXPECT_EQ(outer(top), place) << "though the new size came before the word for it";
}

TEST_F(ShownWindows, VanishWithTheirOwner) {
    const HWND owner = form(u"owner"), dialog = form(u"dialog", framed | WS_VISIBLE, owner),
               hidden = form(u"hidden", framed, owner);
    ShowWindow(owner, SW_MINIMIZE);
    EXPECT_FALSE(IsWindowVisible(dialog));
    EXPECT_FALSE(GetActiveWindow());
    ShowWindow(owner, SW_RESTORE);
    EXPECT_TRUE(IsWindowVisible(dialog));
    // Restoring brings back just the windows that vanished with the owner; this one had not been
    // shown before.
    EXPECT_FALSE(IsWindowVisible(hidden));

    for (const auto state : {gui::surface_state::iconic, gui::surface_state::normal}) {
        gui::memory_screen::get()->change_state(owner, state);
        // Both become icons, but in the second round the owner alone is made normal again, and the
        // dialog has to follow it.
        if (state == gui::surface_state::iconic) gui::memory_screen::get()->change_state(dialog, state);
        user.wait();
    }
    EXPECT_TRUE(IsWindowVisible(dialog));
    EXPECT_FALSE(IsIconic(dialog)) << "the window manager had made icons of both";
}

// The messages arise in nearly the reverse of the order in which they are taken: posted ones
// first, then the end, input, painting and timers.
TEST_F(ShownWindows, TakeMessagesInTheirOrder) {
    const HWND top = form(u"f");
    user.wait();
    SetTimer(top, 1, 10, nullptr);
    InvalidateRect(top, nullptr, true);
    gui::memory_screen::get()->press_key('A');
    // Comes before the posted message but is taken after it, since the wish to quit is held back
    // until no posted messages are left.
    PostQuitMessage(0);
    PostMessageW(top, WM_USER, 0, 0);
    // Longer than the timer's 10 milliseconds, so that it is due when the loop gets to it.
    Sleep(12);
    std::vector<std::uint32_t> taken;
    // Dispatching is needed, as WM_PAINT returns until the window is painted. Nothing translates
    // the keys, so no WM_CHAR appears.
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE); DispatchMessageW(&message)) {
        taken.push_back(message.message);
        if (message.message == WM_TIMER) KillTimer(top, 1);  // or it may come again
    }
    EXPECT_EQ(taken, (std::vector{WM_USER, WM_QUIT, WM_KEYDOWN, WM_PAINT, WM_TIMER}));
}

// The first 1000 rounds fill caches and buffers and aren't measured. Over the other 9000 the limit
// allows about 11 bytes a round, so even a small block lost in each one fails the test.
TEST_F(ShownWindows, LeaveNothingBehind) {
    const auto memory = [] { return mallinfo2().uordblks; };
    std::size_t before = 0;
    for (int round = 0; round < 10'000; ++round) {
        if (round == 1'000) before = memory();
        // Made without `form`, which would add a handle to `made` in each round and so count as
        // growth.
        const HWND top = CreateWindowExW(0, log.window_class(), u"f", framed | WS_VISIBLE, 0, 0, 100, 80,
                                         nullptr, nullptr, nullptr, nullptr);
        child(top, u"one", {0, 0, 20, 20});
        if (round % 100 == 0) user.wait();
        DestroyWindow(top);
        // Empties the record, which would otherwise grow from round to round.
        log.take();
    }
    user.wait();
    EXPECT_LT(memory(), before + 100'000);
}

TEST_F(ShownWindows, AreSizedByPeople) {
    const HWND top = form(u"f");
    log.only({WM_SIZING, WM_SIZE, WM_EXITSIZEMOVE});
    log.take();
    user.resize(top, {400, 300});
    EXPECT_EQ(inner(top).area(), (draw::size{400, 300}));
    EXPECT_EQ(log.take(), "f:WM_SIZING f:WM_SIZE f:WM_EXITSIZEMOVE");
    // The new procedure has to be a plain function and can't capture anything, so it finds the old
    // one through a static variable.
    static WNDPROC before;
    before = reinterpret_cast<WNDPROC>(
        SetWindowLongPtrW(top, GWLP_WNDPROC,
                          reinterpret_cast<std::intptr_t>(+[](HWND window, std::uint32_t message,
                                                              WPARAM first, LPARAM second) -> LRESULT {
                              // The least size counts the frame: 208 x 126 less 8 and 26 leaves
                              // 200 x 100 inside. So a wish for 50 x 150 is widened to 200 and
                              // keeps its height.
                              if (message == WM_GETMINMAXINFO)
                                  reinterpret_cast<MINMAXINFO*>(second)->ptMinTrackSize = {208, 126};
                              return CallWindowProcW(before, window, message, first, second);
                          })));
    user.resize(top, {50, 150});
    EXPECT_EQ(inner(top).area(), (draw::size{200, 150}));
    user.resize(top, {50, 150});
    EXPECT_EQ(inner(top).area(), (draw::size{50, 150})) << "the window manager insists";
}

TEST_F(ShownWindows, SheetsAreDraggedByTheirFrames) {
    const HWND top = form(u"f"), sheet = child(top, u"sheet", {10, 10, 160, 110}, framed);
    const rectangle before = outer(sheet);
    // Places count from the sheet's inner corner, so -10 lies in the caption. The way is 40 across
    // and 30 down.
    user.drag({sheet, {20, -10}}, {sheet, {60, 20}});
    EXPECT_EQ(outer(sheet), before.moved(40, 30));
    // The inner area is 142 x 74, so 143, 76 is on the lower right corner of the frame. Pulling it
    // by 20 and 10 turns 150 x 100 into 170 x 110.
    user.drag({sheet, {143, 76}}, {sheet, {163, 86}});
    EXPECT_EQ(outer(sheet).area(), (draw::size{170, 110}));
    // The inner area is 162 wide by now, which puts 150 near the right end of the caption.
    user.click(tests::spot(sheet, {150, -9}));
    EXPECT_FALSE(IsWindow(sheet)) << "its close button";
}

TEST_F(ShownWindows, ScrollBarsTellWhatIsWished) {
    const HWND top = form(u"f", framed | WS_VISIBLE | WS_VSCROLL);
    // With a page of 10 in a range from 0 to 99, the last position is 99 - 10 + 1 = 90.
    const SCROLLINFO info{sizeof info, SIF_ALL, 0, 99, 10, 0, 0};
    SetScrollInfo(top, SB_VERT, &info, true);
    std::vector<std::pair<int, int>> told;
    WNDPROC static before;
    static std::vector<std::pair<int, int>>* target;
    target = &told;
    before = reinterpret_cast<WNDPROC>(
        SetWindowLongPtrW(top, GWLP_WNDPROC,
                          reinterpret_cast<std::intptr_t>(+[](HWND window, std::uint32_t message,
                                                              WPARAM first, LPARAM second) -> LRESULT {
                              if (message == WM_VSCROLL)
                                  target->emplace_back(first & 0xFFFF, static_cast<int>(first >> 16));
                              return CallWindowProcW(before, window, message, first, second);
                          })));
    // The bar is 16 pixels wide and begins where the inner area ends, so 8 is its middle.
    const int bar = inner(top).width() + 8, bottom = inner(top).height();
    user.click({top, {bar, bottom - 5}});
    user.click({top, {bar, bottom - 25}});
    // The bar just tells what is wished. Nobody here sets a new position, so the thumb stays at 0
    // for the next step.
    EXPECT_EQ(told, (std::vector<std::pair<int, int>>{
                        {SB_LINEDOWN, 0}, {SB_ENDSCROLL, 0}, {SB_PAGEDOWN, 0}, {SB_ENDSCROLL, 0}}));
    told.clear();
    // At position 0 the thumb begins right below the upper arrow, where 20 hits it. The drag ends
    // beyond the bar, and the position must stop at 90.
    user.drag({top, {bar, 20}}, {top, {bar, bottom + 50}});
    // Ends the test here if too little came, as the lines below read from the end of the list.
    ASSERT_GE(told.size(), 3u);
    EXPECT_EQ(told.front().first, SB_THUMBTRACK);
    EXPECT_EQ(told[told.size() - 2], (std::pair<int, int>{SB_THUMBPOSITION, 90})) << "the last page";
    EXPECT_EQ(told.back().first, SB_ENDSCROLL);
}

TEST_F(ShownWindows, AModalLoopEndsWithItsWindow) {
    const HWND owner = form(u"owner");
    HWND question = nullptr;
    // Given before the window exists; `question` is captured by reference and has its handle by
    // the time the loop waits.
    user.then([&] { user.close(question); });
    question = form(u"question", framed | WS_VISIBLE, owner);
    EXPECT_TRUE(gui::run_messages_until([](void* window) { return !IsWindow(*static_cast<HWND*>(window)); },
                                        &question));
    user.then([] { PostQuitMessage(5); });
    // False means that the program is to quit. The inner loop must put the message back with its
    // code, or the loop outside would run on.
    EXPECT_FALSE(gui::run_messages_until([](void*) { return false; }, nullptr));
    MSG message;
    EXPECT_EQ(GetMessageW(&message, nullptr, 0, 0), 0) << "the loop outside ends, too";
    EXPECT_EQ(message.wParam, 5u);
}

// All four key events are queued before the first is handled. GetKeyState follows the message in
// hand, while GetAsyncKeyState already knows that Shift is up again.
TEST_F(ShownWindows, KnowTheKeysOfTheMessageInHand) {
    form(u"f");
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.wait();
    log.only({WM_KEYDOWN});
    std::vector<bool> shifted;
    log.also = [&](HWND, std::uint32_t) { shifted.push_back(GetKeyState(VK_SHIFT) < 0); };
    screen.press_key('A');
    screen.press_key(VK_SHIFT);
    screen.press_key('B');
    screen.release_key(VK_SHIFT);
    EXPECT_EQ(GetAsyncKeyState(VK_SHIFT), 0);
    user.wait();
    // One entry for each WM_KEYDOWN: A before Shift, Shift itself, and B during it. Letting go
    // sends WM_KEYUP, which isn't recorded.
    EXPECT_EQ(shifted, (std::vector{false, true, true}));
    user.press("CapsLock");
    // The lowest bit tells whether the lock is on, whether or not the key is held.
    EXPECT_EQ(GetKeyState(VK_CAPITAL) & 1, 1);
    user.press("CapsLock");
    EXPECT_EQ(GetKeyState(VK_CAPITAL) & 1, 0);
}

// The first keys show a child below the pointer. The window hears later that the pointer is over the child;
// that must not bring back the keys that were held then.
TEST_F(ShownWindows, KnowTheKeysWhateverAnEarlierOneHasShown) {
    const HWND window = form(u"f");
    const HWND shown = child(window, u"c", {0, 0, 300, 200});
    ShowWindow(shown, SW_HIDE);
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.point_at(window);
    log.only({WM_KEYDOWN});
    // Starts as true, so the test also fails if C never arrives.
    bool is_shifted = true;
    log.also = [&](HWND, std::uint32_t) {
        // Waiting inside of the handler lets the late news about the pointer be handled while C is
        // still in hand. After that Shift must still count as released.
        if (GetKeyState('C') < 0) return user.wait(), (void)(is_shifted = GetKeyState(VK_SHIFT) < 0);
        ShowWindow(shown, SW_SHOW);
    };
    screen.press_key(VK_SHIFT);
    screen.press_key('B');
    screen.release_key(VK_SHIFT);
    screen.press_key('C');
    user.wait();
    EXPECT_FALSE(is_shifted);
}

TEST_F(ShownWindows, CountNoKeyAsHeldThatWasLetGoElsewhere) {
    gui::memory_screen& screen = *gui::memory_screen::get();
    const HWND first = form(u"f");
    // The order matters: the first way leaves the window alive for the second, which destroys it.
    const std::function<void()> ways_to_leave[]{[&] { screen.focus(nullptr); },
                                                [&] { DestroyWindow(first); }};
    for (const auto& leave : ways_to_leave) {
        user.hold_key("I");
        EXPECT_LT(GetKeyState('I'), 0);
        leave();
        // The key is let go while no window of the program has the keyboard, so no message tells
        // of it. The state has to be cleared by leaving or coming back.
        user.let_go_key("I");
        screen.focus(IsWindow(first) ? first : form(u"g"));
        user.wait();
        EXPECT_EQ(GetKeyState('I'), 0);
    }
}

// Writes down each call as a word, so that a test can compare the whole course as one text.
struct test_bar final : gui::frame_bar {
    int height(int) override { return 19; }
    void paint(draw::painter& on, const rectangle& area) override { on.fill(area, draw::colour{0, 128, 0}); }
    void point_at(draw::point) override { told += "point "; }
    void leave() override { told += "leave "; }
    void press(draw::point place) override { told += "press " + std::to_string(place.x) + " "; }
    bool press_key(char16_t letter) override {
        // A zero letter means that the menu itself was asked for, with Alt alone or F10.
        told += letter ? std::string("key ") + static_cast<char>(letter) + " " : "menu ";
        return true;
    }
    std::string told;
};

TEST_F(ShownWindows, AMenuBarStandsInTheFrame) {
    const HWND top = form(u"f"), one = child(top, u"one", {10, 10, 60, 60});
    const auto bar = std::make_shared<test_bar>();
    const rectangle before = inner(top);
    gui::set_frame_bar(top, bar);
    EXPECT_EQ(inner(top), (rectangle{before.left, before.top + 19, before.right, before.bottom}));
    // The picture counts from the outer corner: the bar covers 22 to 41 from the top, so 30 lies
    // in it.
    EXPECT_EQ(user.picture(top).at({10, 30}), (draw::colour{0, 128, 0}));
    // A place without a window counts on the screen. It is 7 from the bar's left edge, and the bar
    // is told that 7.
    user.click(draw::point{before.left + 7, before.top + 5});
    user.point_at(one);
    EXPECT_EQ(bar->told, "point press 7 leave ");
    bar->told.clear();
    SetFocus(one);
    user.press("Alt+F Alt F10 Alt+Tab A");
    // Alt+Tab and the plain A leave no trace: an Alt that served another key doesn't open the
    // menu, and letters without Alt go to the focus.
    EXPECT_EQ(bar->told, "key f menu menu ");
    gui::set_frame_bar(top, nullptr);
    EXPECT_EQ(inner(top), before);
}

TEST_F(ShownWindows, ThePointerFindsWhatAppearsUnderIt) {
    const HWND top = form(u"f"), one = child(top, u"one", {10, 10, 60, 60});
    gui::set_pointer(one, IDC_HAND);
    const auto pointer = [] { return gui::memory_screen::get()->windows().front().pointer; };
    user.point_at(one);
    EXPECT_EQ(pointer(), IDC_HAND);
    log.only({WM_MOUSEMOVE, WM_MOUSELEAVE});
    log.take();
    ShowWindow(one, SW_HIDE);
    user.wait();
    // The pointer hasn't moved, yet the messages come as if it had gone from the child to the
    // form.
    EXPECT_EQ(log.take(), "one:WM_MOUSELEAVE f:WM_MOUSEMOVE");
    EXPECT_EQ(pointer(), IDC_ARROW);
    MoveWindow(top, 101, 100, 300, 200, true);
    user.wait();
    EXPECT_EQ(log.take(), "") << "still the same";
    // Shown and gone again before the program waits, so the pointer finds the same window as
    // before and nothing is sent.
    ShowWindow(one, SW_SHOW);
    DestroyWindow(one);
    user.wait();
    EXPECT_EQ(log.take(), "");
}

TEST_F(ShownWindows, PopupsLeaveTheFocusWhereItIs) {
    const HWND top = form(u"f"), one = child(top, u"one", {10, 10, 60, 60});
    SetFocus(one);
    const HWND list = form(u"list", WS_POPUP | WS_BORDER | WS_VISIBLE, top, WS_EX_NOACTIVATE);
    EXPECT_EQ(GetActiveWindow(), top);
    log.take();
    user.click(list);
    EXPECT_NE(log.take().find("list:WM_LBUTTONDOWN"), std::string::npos);
    EXPECT_EQ(GetFocus(), one);
    user.press("A");
    EXPECT_EQ(log.take(), "one:WM_KEYDOWN one:WM_CHAR one:WM_KEYUP");
    // With the capture, the list also hears of clicks outside of itself, which is how an open list
    // learns that it should close.
    SetCapture(list);
    user.click(draw::point{1000, 900});
    EXPECT_EQ(log.take(), "list:WM_MOUSEMOVE list:WM_LBUTTONDOWN list:WM_LBUTTONUP") << "beside all windows";
    ReleaseCapture();
}

TEST_F(ShownWindows, ANewFrameGetsANewSurface) {
    const HWND top = form(u"f");
    const auto shown = [] { return gui::memory_screen::get()->windows().front(); };
    EXPECT_EQ(shown().kind, gui::surface_kind::window);
    // The new styles lack WS_VISIBLE, but the window stays on the screen, and its new surface has
    // to take over place and title.
    gui::set_style(top, {WS_CAPTION, WS_EX_TOOLWINDOW});
    EXPECT_EQ(shown().kind, gui::surface_kind::tool);
    EXPECT_EQ(shown().place, inner(top));
    EXPECT_EQ(shown().title, u"f");
    SetWindowTextW(top, u"g");
    EXPECT_EQ(shown().title, u"g");
    gui::set_style(top, {WS_POPUP, WS_EX_TOOLWINDOW | WS_EX_TOPMOST});
    EXPECT_EQ(shown().kind, gui::surface_kind::bare) << "the user can still type in it";
    const HWND sheet = child(top, u"sheet", {10, 10, 60, 60});
    // Without a parent the sheet needs a surface of its own, and gives it up when it becomes a
    // child again. Its 10, 10 then count from the form once more.
    SetParent(sheet, nullptr);
    EXPECT_EQ(gui::memory_screen::get()->windows().size(), 2u);
    SetParent(sheet, top);
    EXPECT_EQ(gui::memory_screen::get()->windows().size(), 1u);
    EXPECT_EQ(outer(sheet).corner(), inner(top).corner() + (draw::point{10, 10}));
}

TEST_F(ShownWindows, AreAskedWhenTheSessionEnds) {
    const HWND top = form(u"f");
    log.only({WM_QUERYENDSESSION, WM_ENDSESSION});
    log.take();
    gui::memory_screen::get()->end_session();
    user.wait();
    EXPECT_EQ(log.take(), "f:WM_QUERYENDSESSION f:WM_ENDSESSION");
    MSG message;
    // The end of the session also makes the message loop end, but destroys no window.
    EXPECT_EQ(GetMessageW(&message, nullptr, 0, 0), 0);
    EXPECT_TRUE(IsWindow(top)) << "the program closes it";
}

TEST_F(ShownWindows, FramesLookAsTheyDid) {
    const HWND top = form(u"frames", WS_POPUP | WS_VISIBLE);
    MoveWindow(top, 0, 0, 480, 330, true);
    const SCROLLINFO info{sizeof info, SIF_ALL, 0, 99, 20, 30, 0};
    const HWND sheet =
        child(top, u"Customers of the north", {10, 10, 230, 150}, framed | WS_VSCROLL | WS_HSCROLL);
    SetScrollInfo(sheet, SB_VERT, &info, true);
    SetScrollInfo(sheet, SB_HORZ, &info, true);
    // Draws the caption of this one sheet as active, so that the picture holds both kinds.
    SendMessageW(sheet, WM_NCACTIVATE, 1, 0);
    child(top, u"Orders", {250, 10, 470, 150}, framed | WS_VSCROLL, WS_EX_LAYOUTRTL);
    const HWND icon = child(top, u"An icon", {0, 0, 90, 90}, framed);
    ShowWindow(icon, SW_MINIMIZE);
    child(top, u"Tool", {10, 160, 150, 260}, WS_CAPTION | WS_SYSMENU, WS_EX_TOOLWINDOW);
    child(top, u"", {160, 160, 300, 200}, 0, WS_EX_CLIENTEDGE);
    child(top, u"", {160, 210, 300, 260}, WS_BORDER);
    EnableWindow(child(top, u"", {310, 160, 470, 260}, WS_VSCROLL, WS_EX_CLIENTEDGE), false);
    user.wait();
    tests::expect_picture(user.picture(top), "frames");
}

TEST_F(ShownWindows, ComeAndGoInSteps) {
    const HWND top = form(u"Top"), sheet = child(top, u"Sheet", {10, 10, 200, 120}, framed);
    gui::set_look(sheet, {.background = draw::white});
    const auto shown = [&] {
        const draw::picture now = user.picture(top);
        return std::vector(now.pixels().begin(), now.pixels().end());
    };
    const auto with = shown();
    ShowWindow(sheet, SW_HIDE);
    const auto without = shown();
    // Goes through the kinds by number, with `from_centre` as the last; one added behind it would
    // not be tested.
    for (int kind = 0; kind <= static_cast<int>(gui::animation::from_centre); ++kind) {
        const auto steps = static_cast<gui::animation>(kind);
        gui::show_in_steps(sheet, SW_SHOWNA, steps, 25);
        // After the last step the picture must equal that of a plain ShowWindow, pixel for pixel,
        // with no remains of the steps.
        EXPECT_EQ(shown(), with) << kind;
        gui::hide_in_steps(sheet, steps, 25);
        EXPECT_FALSE(IsWindowVisible(sheet));
        EXPECT_EQ(shown(), without) << kind;
    }
    gui::hide_in_steps(top, gui::animation::slide_left, 25);
    EXPECT_FALSE(IsWindowVisible(top));
    log.also = [&](HWND window, std::uint32_t message) {
        // Destroys the sheet while it is being shown in steps; `show_in_steps` has to cope with a
        // handle that dies under it.
        if (message == WM_PAINT && window == sheet) DestroyWindow(sheet);
    };
    ShowWindow(top, SW_SHOW);
    gui::show_in_steps(sheet, SW_SHOWNA, gui::animation::roll_down, 25);
    EXPECT_FALSE(IsWindow(sheet));
}

}  // namespace
