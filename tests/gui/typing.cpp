// Where letters go while a program opens, closes, hides, disables and minimises windows.
#include <random>
#include <regex>

#include "gui/controls/edit/edit.h"
#include "gui/keys.h"
#include "user.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace {

constexpr std::uint32_t rhythm = 5'000;  // a longer time between two letters is a pause

struct TypingInWindows : testing::Test {
    TypingInWindows() {
        WNDCLASSW description{};
        description.lpfnWndProc = DefWindowProcW;
        description.lpszClassName = u"Typing";
        RegisterClassW(&description);
        manager.pause = rhythm;
    }
    ~TypingInWindows() override {
        for (HWND window : made)
            if (IsWindow(window)) DestroyWindow(window);
        user.wait();
        manager.pause = 0;
    }

    // Beside each other.
    HWND open(const char16_t* title) {
        const int place = static_cast<int>(made.size());
        made.push_back(CreateWindowExW(
            0, u"Typing", title, WS_CAPTION | WS_SYSMENU | WS_MINIMIZEBOX | WS_VISIBLE, 20 + place % 2 * 600,
            20 + place / 2 % 5 * 180, 560, 150, nullptr, nullptr, nullptr, nullptr));
        return made.back();
    }
    static HWND add(HWND to, const char16_t* kind, int top) {
        return CreateWindowExW(0, kind, u"", WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL, 10, top, 520, 24, to,
                               nullptr, nullptr, nullptr);
    }
    // Opens by itself, and has the focus.
    HWND appear(const char16_t* title, const char16_t* kind) {
        const HWND window = open(title), inner = add(window, kind, 10);
        SetFocus(inner);
        user.wait();
        return window;
    }
    void click(HWND field) { user.click({field, draw::point{515, 12}}); }
    // As its title or the task bar does.
    void choose(HWND window) {
        manager.focus(window);
        user.wait();
    }
    static void wait(std::uint32_t milliseconds) { win::set_tick_count(GetTickCount() + milliseconds); }

    tests::user user;
    gui::memory_screen& manager = *gui::memory_screen::get();
    std::vector<HWND> made;
};

}  // namespace

TEST_F(TypingInWindows, GoesOnWhereHeHasGone) {
    const HWND one = open(u"One"), other = open(u"Other");
    const HWND name = add(one, u"edit", 10), town = add(one, u"edit", 40), note = add(other, u"edit", 10);
    click(note);
    click(name);
    user.type(u"Ann");
    choose(other);  // without a pause
    user.type(u"No");
    const HWND first = appear(u"First", u"edit");
    user.type(u"te");
    EXPECT_EQ(tests::text_of(name), u"Ann");
    EXPECT_EQ(tests::text_of(note), u"Note");
    click(town);
    const HWND second = appear(u"Second", u"edit");
    user.type(u"Rome");
    EXPECT_EQ(tests::text_of(town), u"Rome");
    choose(first);
    choose(one);
    const HWND third = appear(u"Third", u"button");
    HWND heard = nullptr;
    user.takes_first = [&](const MSG& message) {
        if (message.message == WM_KEYDOWN && message.wParam == 'S') heard = message.hwnd;
        return false;
    };
    user.press("Ctrl+S");
    EXPECT_EQ(heard, town);
    for (HWND each : {first, second, third}) DestroyWindow(each);
}

namespace {

// What a program does by itself, until it ends.
struct disturbance {
    std::string name;
    std::function<void(bool begins)> happens;
    bool goes_on = false;
};

struct field {
    HWND window = nullptr;
    std::string wanted;  // a pattern: letters that waited when he went on elsewhere may be lost
    std::size_t sure = 0;
};

}  // namespace

TEST_F(TypingInWindows, GoesOnWhateverHappens) {
    std::vector<field> fields;
    std::vector<disturbance> all;
    const auto add_disturbances = [&](const std::string& name, HWND window) {
        all.push_back(
            {name + " hidden", [=](bool begins) { ShowWindow(window, begins ? SW_HIDE : SW_SHOW); }});
        all.push_back({name + " disabled", [=](bool begins) { EnableWindow(window, !begins); }});
    };
    for (const char16_t* title : {u"A", u"B", u"C"}) {
        const HWND window = open(title);
        const std::string name = win::to_utf8(title);
        add_disturbances(name, window);
        all.push_back({name + " minimised",
                       [=](bool begins) { ShowWindow(window, begins ? SW_MINIMIZE : SW_RESTORE); }});
        for (const int top : {10, 40}) {
            fields.push_back({add(window, u"edit", top)});
            const HWND its = fields.back().window;
            const std::string its_name = name + std::to_string(top / 30);
            add_disturbances(its_name, its);
            all.push_back(
                {its_name + " locked", [=](bool begins) { SendMessageW(its, EM_SETREADONLY, begins, 0); }});
        }
    }
    for (const char16_t* kind : {u"edit", u"button", u"edit"})
        all.push_back(
            {"window with " + win::to_utf8(kind), [this, kind, opened = HWND{}](bool begins) mutable {
                 if (begins)
                     opened = appear(u"Aside", kind);
                 else
                     DestroyWindow(opened);
             }});
    const auto can_use = [](HWND window) {
        for (HWND each = window; each; each = GetParent(each))
            if (!IsWindowVisible(each) || !IsWindowEnabled(each) || IsIconic(each)) return false;
        return !(GetWindowLongPtrW(window, GWL_STYLE) & ES_READONLY);
    };
    std::mt19937 random(1);
    const auto one_of = [&](const auto& list) { return random() % std::size(list); };
    for (int turn = 0; turn < 1000 && !HasFailure(); ++turn) {
        std::string steps;
        for (field& each : fields) {
            SetWindowTextW(each.window, u"");
            each.wanted.clear();
            each.sure = 0;
        }
        field* his = &fields[one_of(fields)];
        click(his->window);
        // Who goes elsewhere has seen whether his letters have arrived.
        const auto go_on = [&](field& next) {
            if (&next == his) return;
            std::string seen = his->wanted.substr(0, his->sure);
            for (const char letter : his->wanted.substr(his->sure)) (seen += letter) += "?";
            his->wanted = seen;
            his->sure = seen.size();
            his = &next;
        };
        for (int step = 0; step < 30; ++step) {
            wait(random() % (rhythm / 2));
            const auto what = random() % 8;
            if (what < 4) {
                const char letter = static_cast<char>('a' + random() % 26);
                steps += letter;
                user.type(std::u16string(1, static_cast<char16_t>(letter)));
                his->wanted += letter;
                if (can_use(his->window)) his->sure = his->wanted.size();
            } else if (what < 6) {
                disturbance& it = all[one_of(all)];
                it.goes_on = !it.goes_on;
                steps += (it.goes_on ? " [" : " [no ") + it.name + "] ";
                it.happens(it.goes_on);
                user.wait();
            } else if (what == 6) {
                field& next = fields[one_of(fields)];
                if (!can_use(next.window)) continue;
                steps += " (click " + std::to_string(&next - fields.data()) + ") ";
                go_on(next);
                click(next.window);
            } else {
                const HWND window = GetParent(fields[one_of(fields)].window);
                if (!can_use(window) || window == manager.focused()) continue;
                choose(window);
                const auto found = std::ranges::find(fields, GetFocus(), &field::window);
                EXPECT_EQ(GetActiveWindow(), window) << steps;
                if (found == fields.end()) {
                    field& next = *std::ranges::find_if(
                        fields, [&](const field& each) { return GetParent(each.window) == window; });
                    if (!can_use(next.window)) break;
                    go_on(next);
                    click(next.window);
                } else {
                    go_on(*found);
                }
                steps += " (choose " + std::to_string(his - fields.data()) + ") ";
            }
        }
        for (disturbance& each : all)
            if (std::exchange(each.goes_on, false)) each.happens(false);
        user.wait();
        choose(GetParent(his->window));
        for (const field& each : fields) {
            const std::string text = win::to_utf8(tests::text_of(each.window));
            EXPECT_TRUE(std::regex_match(text, std::regex(each.wanted)))
                << &each - fields.data() << " has " << text << ", not " << each.wanted << ":" << steps;
        }
    }
}
