/*
 * Plays a user in front of the program's windows on a screen in memory. Each action is put into
 * that screen as mouse or key input, and wait() then takes and dispatches messages until none is
 * left, so a test can check the result at once. Steps for later are queued and run when the
 * program itself waits for messages, even inside a modal loop, while a timer fails a test that
 * waits for a step nobody takes. A message log can stand between windows and their procedures and
 * write down what they get. Queue, timer and log are shared variables, so a test has one user and
 * one log at a time.
 */
#include "user.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <map>

#include "draw/painter.h"
#include "fonts.h"
#include "gui/messagenames.h"
#include "patience.h"
#include "win/cause.h"
#include "win/utf8.h"
#include "win/win.h"

namespace tests {

namespace {

// Set while the variables of the program are initialised, before main() runs a test that asks for
// the screen. A value from outside is overwritten.
const int memory_screen_asked_for = setenv("OV_SCREEN", "memory", 1);

gui::memory_screen& the_memory() {
    gui::has_screen();
    return *gui::memory_screen::get();
}

// Takes away the marks of access keys, so tests can name what a person reads: &Yes is Yes, and
// A&&B is A&B. A mark at the very end has no letter to belong to and stays.
std::u16string without_marks(std::u16string_view text) {
    std::u16string plain;
    for (std::size_t place = 0; place < text.size(); ++place) {
        if (text[place] == u'&' && place + 1 < text.size()) ++place;
        plain += text[place];
    }
    return plain;
}

// Asks a window before its children, so the outermost window with the text is found. Nothing is
// searched inside a hidden window.
HWND find_in(HWND window, const std::u16string& text) {
    if (!IsWindowVisible(window)) return nullptr;
    if (without_marks(text_of(window)) == text) return window;
    for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
        if (HWND found = find_in(child, text)) return found;
    return nullptr;
}

HWND find_anywhere(std::u16string_view text) {
    for (const auto& shown : the_memory().windows())
        if (HWND found = find_in(shown.window, std::u16string(text))) return found;
    return nullptr;
}

std::uint16_t key_of(std::string_view name) {
    static const std::map<std::string_view, std::uint16_t> names{
        {"Shift", VK_SHIFT},     {"Ctrl", VK_CONTROL},    {"Alt", VK_MENU},    {"Tab", VK_TAB},
        {"Enter", VK_RETURN},    {"Escape", VK_ESCAPE},   {"Space", VK_SPACE}, {"Backspace", VK_BACK},
        {"Delete", VK_DELETE},   {"Insert", VK_INSERT},   {"Home", VK_HOME},   {"End", VK_END},
        {"PageUp", VK_PRIOR},    {"PageDown", VK_NEXT},   {"Left", VK_LEFT},   {"Right", VK_RIGHT},
        {"Up", VK_UP},           {"Down", VK_DOWN},       {"Menu", VK_APPS},   {"CapsLock", VK_CAPITAL},
        {"Plus", VK_OEM_PLUS},   {"Minus", VK_OEM_MINUS}, {"NumPlus", VK_ADD}, {"NumMinus", VK_SUBTRACT},
        {"NumPoint", VK_DECIMAL}};
    if (const auto found = names.find(name); found != names.end()) return found->second;
    // F5 is VK_F1 + 5 - 1. A lone F is the letter, which is why the name has to be longer than
    // one.
    if (name.size() > 1 && name[0] == 'F') return static_cast<std::uint16_t>(VK_F1 + std::atoi(&name[1]) - 1);
    // The codes of letter and digit keys are those of the capital letters and the digits
    // themselves.
    if (name.size() == 1) return static_cast<std::uint16_t>(std::toupper(name[0]));
    ADD_FAILURE() << "no key is called " << name;
    return 0;
}

// The parts point into the given text, which has to outlive them. Two separators in a row give an
// empty part, but one at the end gives none.
std::vector<std::string_view> parts_of(std::string_view text, char between) {
    std::vector<std::string_view> parts;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find(between), text.size());
        parts.push_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}

std::vector<std::function<void()>> steps;
// Other threads may read it when they wait for messages, so it is atomic. They leave next_step()
// before they touch the queue, which belongs to the thread of the user.
std::atomic<std::uint32_t> steps_thread;

// Takes the user's next step. Called when the program waits for messages, also in a modal loop.
bool next_step() {
    if (GetCurrentThreadId() != steps_thread || steps.empty()) return false;
    const auto step = std::move(steps.front());
    // The step leaves the queue before it runs. It may open a modal loop that calls this function
    // again, or add further steps, and must not be taken twice.
    steps.erase(steps.begin());
    step();
    return true;
}

std::u16string texts_in(HWND window) {
    if (!IsWindowVisible(window)) return {};
    // Each window with a text gets a line of its own, so the message of a failed test shows what
    // the user would have seen.
    const std::u16string own = text_of(window);
    std::u16string texts = own.empty() ? own : u"\n    " + own;
    for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
        texts += texts_in(child);
    return texts;
}

std::uintptr_t waiting_timer;
bool has_waited;
std::uint32_t latest_message;  // in user::wait()

// Fails the test when the program still waits for messages a minute after the user's last step. The timer
// counts half of that time twice: a program that is busy gets its first message only when it is done.
void end_waiting(HWND, std::uint32_t, std::uintptr_t, std::uint32_t) {
    if (!std::exchange(has_waited, true)) return;
    std::u16string texts;
    const auto all = the_memory().windows();
    for (const auto& shown : all) texts += texts_in(shown.window);
    ADD_FAILURE() << "the program waits for a step that the user never takes, after "
                  << gui::name_of_message(latest_message) << ", and shows" << win::to_utf8(texts);
    // Modal loops that wait for these windows can end when they are gone, and the tests that
    // follow get their turn.
    for (const auto& shown : all) DestroyWindow(shown.window);
}

void begin_waiting() {
    has_waited = false;
    // The old number is handed over, so the timer starts anew instead of a second one being added.
    // After a failure the two halves are 5 seconds each, as such a test is likely to hang for the
    // same reason.
    waiting_timer =
        SetTimer(nullptr, waiting_timer, testing::Test::HasFailure() ? 5'000 : 30'000, end_waiting);
}

void write_file(const std::string& file, const draw::picture& picture) {
    const std::vector<std::byte> bytes = draw::write_picture(picture);
    std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
}

}  // namespace

int given(const char* variable, int usual) {
    const char* const text = std::getenv(variable);
    // A variable that is set but holds no number counts as 0, not as the usual value.
    return text ? std::atoi(text) : usual;
}

std::uint32_t seed(std::uint32_t usual) {
    return static_cast<std::uint32_t>(given("OV_SEED", static_cast<int>(usual)));
}

user::user() {
    the_memory();
    the_memory().when_idle = next_step;
    // Steps run only on the thread that made the user, so it has to be the one whose windows are
    // tested.
    steps_thread = GetCurrentThreadId();
    the_memory().move({-1, -1});  // away from where the last test left it
}

user::~user() {
    takes_first = nullptr;  // the function may use objects that are gone
    wait();
    // Asked after the last wait(), which gave the program its last chance to take them. They are
    // then dropped, so that none runs in the next test.
    EXPECT_TRUE(steps.empty()) << "the program never waited for the user's next step";
    steps.clear();
    KillTimer(nullptr, waiting_timer);
    the_memory().when_idle = nullptr;
    const char* const folder = std::getenv("OV_SHOW");
    // Pictures are saved only for failed tests and only if a folder is given. The name of the test
    // makes the file name.
    if (folder && testing::Test::HasFailure()) {
        const auto* const test = testing::UnitTest::GetInstance()->current_test_info();
        save_picture(std::string(folder) + "/" + test->test_suite_name() + "." + test->name() + ".png");
    }
}

HWND user::window_of(const spot& where) {
    // A given window counts before a text, and only a text is searched for. Without both there is
    // no window, and place_of() takes the place as one on the screen.
    return where.window ? where.window : where.text.empty() ? nullptr : find(where.text);
}

draw::point user::place_of(const spot& where) {
    const HWND window = window_of(where);
    if (!window) return where.place.value_or(draw::point{});
    RECT inner{};
    GetClientRect(window, &inner);
    // A place is counted from the corner of the window's inner area; without one the middle is
    // taken.
    POINT place =
        where.place ? POINT{where.place->x, where.place->y} : POINT{inner.right / 2, inner.bottom / 2};
    ClientToScreen(window, &place);
    return {place.x, place.y};
}

void user::point_at(const spot& where) {
    the_memory().move(place_of(where));
    wait();
}

void user::hold(const spot& where, int button) {
    point_at(where);
    the_memory().press(button);
    wait();
}

void user::let_go(int button) {
    the_memory().release(button);
    wait();
}

void user::click(const spot& where, int button) {
    hold(where, button);
    let_go(button);
}

void user::double_click(const spot& where) {
    click(where);
    // The second press follows at the same place without another move, and the clock is not
    // touched in between.
    the_memory().press(1);
    wait();
    let_go();
}

void user::drag(const spot& from, const spot& to) {
    // Both ends are worked out before the button goes down, since what is dragged may move the
    // window that the second one refers to.
    const draw::point begin = place_of(from), end = place_of(to);
    hold(begin);
    constexpr int moves = 4;
    // Goes in four moves, as programs often begin to drag only after some movement. From 0 to 10
    // the places are 2, 5, 7 and 10, so the last one is always exact.
    for (int move = 1; move <= moves; ++move)
        point_at(draw::point{begin.x + (end.x - begin.x) * move / moves,
                             begin.y + (end.y - begin.y) * move / moves});
    let_go();
}

void user::wheel(const spot& where, int steps_up) {
    point_at(where);
    the_memory().turn_wheel(steps_up * 120);
    wait();
}

void user::press(std::string_view keys) {
    for (const std::string_view together : parts_of(keys, ' ')) {
        std::vector<std::uint16_t> held;
        for (const std::string_view key : parts_of(together, '+')) held.push_back(key_of(key));
        for (const std::uint16_t key : held) the_memory().press_key(key);
        // Keys go up in the reverse order, so Ctrl is still down when the A of Ctrl+A is let go.
        // The program takes the messages after each such group, not after each key.
        for (; !held.empty(); held.pop_back()) the_memory().release_key(held.back());
        wait();
    }
}

void user::hold_key(std::string_view key) {
    the_memory().press_key(key_of(key));
    wait();
}

void user::let_go_key(std::string_view key) {
    the_memory().release_key(key_of(key));
    wait();
}

void user::type(std::u16string_view text) {
    // All letters are in the queue before the program takes the first, as with somebody who types
    // faster than it works. A sign of two UTF-16 units goes in as two letters.
    for (std::size_t place = 0; place < text.size(); ++place) the_memory().type_letter(text[place]);
    wait();
}

void user::close(const spot& window) {
    the_memory().close(GetAncestor(window_of(window), GA_ROOT));
    wait();
}

void user::resize(const spot& window, draw::size inner) {
    const HWND top = GetAncestor(window_of(window), GA_ROOT);
    for (const auto& shown : the_memory().windows())
        if (shown.window == top) the_memory().place(top, draw::rectangle::at(shown.place.corner(), inner));
    wait();
}

void user::wait() {
    begin_waiting();
    constexpr int endless = 100'000;
    MSG message;
    for (int count = 0; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE); ++count) {
        // The message is posted again, so that an outer loop of the program sees it too and ends.
        if (message.message == WM_QUIT) return PostQuitMessage(static_cast<int>(message.wParam));
        const win::brought_about scope(win::cause_of(message));
        latest_message = message.message;
        // A message that the test takes for itself is neither translated nor dispatched, so the
        // window never gets it.
        if (takes_first && takes_first(message)) continue;
        TranslateMessage(&message);
        DispatchMessageW(&message);
        // Messages that bring about new ones would keep this loop going for ever. The timer can't
        // be relied on here, as it speaks up only when its own message gets its turn.
        if (count == endless) {
            ADD_FAILURE() << "the program never stops sending itself "
                          << gui::name_of_message(message.message);
            return;
        }
    }
}

void user::wait_for(std::function<bool()> happens) {
    patience patience;
    for (wait(); !happens(); wait()) {
        if (patience.has_ended(std::chrono::minutes(1))) {
            ADD_FAILURE() << "it never happens";
            return;
        }
        // Sleeps for at most 10 milliseconds, or until a message comes, so the condition is asked
        // often without keeping the processor busy.
        MsgWaitForMultipleObjects(0, nullptr, false, 10, QS_ALLINPUT);
    }
}

void user::then(std::function<void()> step) { steps.push_back(std::move(step)); }

HWND user::find(std::u16string_view text) {
    const HWND found = find_anywhere(text);
    EXPECT_TRUE(found) << "no window shows the text " << testing::PrintToString(std::u16string(text));
    return found;
}

bool user::sees(std::u16string_view text) { return find_anywhere(text) != nullptr; }

draw::picture user::screen() {
    // Painting is done by messages too, so those have to be taken before the picture is.
    wait();
    return the_memory().picture();
}

draw::picture user::picture(const spot& window) {
    const draw::picture all = screen();
    RECT area{};
    GetWindowRect(window_of(window), &area);
    draw::picture cut({std::max(1, area.right - area.left), std::max(1, area.bottom - area.top)});
    // The whole screen is put in with a shift that brings the window's corner to 0, 0; what lies
    // outside is cut off. Windows in front of it are in the picture as well.
    draw::painter(cut).put({-area.left, -area.top}, all);
    return cut;
}

void user::save_picture(const std::string& file) { write_file(file, screen()); }
void user::save_picture(const std::string& file, const spot& window) { write_file(file, picture(window)); }

namespace {

struct watched_window {
    std::string name;
    WNDPROC before;
};
message_log* the_log;
std::map<HWND, watched_window> watched;
std::string written;
std::vector<std::uint32_t> ignored, chosen;

// Writes a message down only for a known window and while a log exists. Ignored messages stay out
// even if they were chosen, and with an empty choice all others count.
void write_down(HWND window, std::uint32_t message) {
    const auto found = watched.find(window);
    if (!the_log || found == watched.end() || std::ranges::count(ignored, message)) return;
    if (!chosen.empty() && !std::ranges::count(chosen, message)) return;
    written += (written.empty() ? "" : " ") + found->second.name + ":" + gui::name_of_message(message);
    if (the_log->also) the_log->also(window, message);
}

LRESULT watch_procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    // A window of the log's own class gets its title as its name with its first message here, so
    // that its creation is in the log. It has no earlier procedure, and DefWindowProcW answers for
    // it.
    if (message == WM_NCCREATE && !watched.contains(window)) {
        const char16_t* title = reinterpret_cast<const CREATESTRUCTW*>(second)->lpszName;
        std::string name;
        for (; title && *title; ++title) name += static_cast<char>(*title);
        watched[window] = {name, nullptr};
    }
    write_down(window, message);
    // Searched again after writing down, because the test's function that is called there may
    // change the map.
    const auto found = watched.find(window);
    const WNDPROC before = found == watched.end() ? nullptr : found->second.before;
    // The earlier procedure is already copied, so it still gets this last message. The entry has
    // to go because the system may give the same handle to a later window.
    if (message == WM_NCDESTROY) watched.erase(window);
    return before ? CallWindowProcW(before, window, message, first, second)
                  : DefWindowProcW(window, message, first, second);
}

}  // namespace

message_log::message_log() {
    the_log = this;
    written.clear();
    chosen.clear();
    ignored = {WM_GETTEXT, WM_GETTEXTLENGTH, WM_NCHITTEST, WM_SETCURSOR, WM_GETMINMAXINFO};
    WNDCLASSW description{};
    description.lpfnWndProc = watch_procedure;
    // Windows expects a system colour plus 1 here, so that the first colour differs from no brush.
    description.hbrBackground = reinterpret_cast<void*>(std::intptr_t{COLOR_BTNFACE + 1});
    description.lpszClassName = window_class();
    RegisterClassW(&description);
}

// Windows may live longer than the log. Their messages still pass through watch_procedure(), which
// then writes nothing.
message_log::~message_log() { the_log = nullptr; }

// The procedure that the window had is kept and called after each entry, so the window goes on
// working as before. It must not be watch_procedure() itself, which would then call itself without
// end.
void message_log::watch(HWND window, std::string name) {
    const auto before =
        SetWindowLongPtrW(window, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(watch_procedure));
    watched[window] = {std::move(name), reinterpret_cast<WNDPROC>(before)};
}

void message_log::ignore(std::vector<std::uint32_t> messages) {
    ignored.insert(ignored.end(), messages.begin(), messages.end());
}

void message_log::only(std::vector<std::uint32_t> messages) { chosen = std::move(messages); }
// Hands out what was written since the last call and empties it, so each check sees only the
// messages of its own step.
std::string message_log::take() { return std::exchange(written, {}); }

}  // namespace tests
