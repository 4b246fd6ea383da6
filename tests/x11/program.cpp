// Tests platform/gui with a real display, and a user who types and clicks.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <systemd/sd-bus.h>
#include <unistd.h>

#include <algorithm>
#include <thread>

#include "desktop.h"
#include "gui/controls/button/button.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/gui.h"
#include "gui/menu.h"
#include "gui/ribbon/workingbar.h"
#include "win/cause.h"

namespace {

// A process has one screen, so these tests share a server, which ends with the process.
struct shared_server {
    x_server screen;
    child_process bus;

    // The bus is a private one: dbus-daemon gets the number of the pipe's write end and prints its
    // address there. The constructor blocks in `read` until the address has come, so the
    // environment names the bus before a test makes a window or a listener.
    shared_server() {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("pipe");
        bus = child_process(
            {"dbus-daemon", "--session", "--nofork", "--print-address=" + std::to_string(ends[1])}, ends[1]);
        // This copy of the write end has to go, or `read` would wait forever instead of returning
        // 0 if the daemon ended without an address.
        close(ends[1]);
        char address[512]{};
        // At most 511 of the 512 bytes are filled, so the text stays terminated for `strchr`,
        // which finds the line feed to cut off.
        EXPECT_GT(read(ends[0], address, sizeof address - 1), 0);
        close(ends[0]);
        *std::strchr(address, '\n') = 0;
        setenv("DBUS_SESSION_BUS_ADDRESS", address, 1);
    }
};
x_server& server() {
    static shared_server& only = *new shared_server;
    only.screen.tell_programs();
    return only.screen;
}

// What the window procedures below have noticed. It is global since they, and the conditions given
// to `meanwhile`, are plain functions that can't carry state. A test that reads it sets it back to
// `{}` before it makes its windows.
struct record {
    int clicks = 0;
    std::u16string typed;
    bool closed = false, clicked_by_itself = false;
} seen;

// Takes the focus when the mouse button goes down, so that letters typed afterwards arrive here as
// WM_CHAR, one UTF-16 unit at a time. A click counts at the release.
LRESULT button(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message == WM_LBUTTONDOWN) SetFocus(window);
    if (message == WM_LBUTTONUP) ++seen.clicks;
    if (message == WM_CHAR) seen.typed += static_cast<char16_t>(first);
    return DefWindowProcW(window, message, first, second);
}

LRESULT form(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message == WM_DESTROY) seen.closed = true;
    // A menu command comes as WM_COMMAND too, with no control in `second`. BN_CLICKED is 0, so
    // without the test of `second` a command such as 1, whose upper half is 0, would count as a
    // click.
    const bool is_click = message == WM_COMMAND && second && first >> 16 == BN_CLICKED;
    if (is_click && !win::is_by_user()) seen.clicked_by_itself = true;
    return DefWindowProcW(window, message, first, second);
}

// `name` is both the class and the title by which the commands look for the window. `place` holds
// edges, not a size: {200, 150, 600, 400} makes a window 400 wide and 250 high.
HWND make(const char16_t* name, WNDPROC procedure, std::uint32_t style, draw::rectangle place, HWND parent) {
    WNDCLASSW description{};
    description.lpfnWndProc = procedure;
    description.lpszClassName = name;
    RegisterClassW(&description);
    return CreateWindowExW(0, name, name, style | WS_VISIBLE, place.left, place.top, place.width(),
                           place.height(), parent, nullptr, nullptr, nullptr);
}

// Runs a command that uses the window as a user would, while this thread handles the window's messages.
void meanwhile(
    const std::string& command, bool (*until)(void*),
    const std::function<bool()>& begins = [] { return true; }) {
    // Messages have to be handled on the thread that made the window, so the command runs on a
    // second one. `begins` is polled there too, while the window goes on answering.
    std::thread person([&] {
        EXPECT_TRUE(eventually(begins));
        run(command);
    });
    // Ends the loop with a quit message after 100 seconds, so that a condition that never comes
    // true makes the test fail instead of hang.
    const std::uintptr_t limit = SetTimer(
        nullptr, 0, 100'000, [](HWND, std::uint32_t, std::uintptr_t, std::uint32_t) { PostQuitMessage(1); });
    EXPECT_TRUE(gui::run_messages_until(until, nullptr)) << command;
    // A timer left running would post its quit message into a later loop.
    KillTimer(nullptr, limit);
    person.join();
}

}  // namespace

TEST(X11Program, AButtonIsClicked) {
    server();
    ASSERT_TRUE(gui::has_screen());
    seen = {};
    const HWND window = make(u"Form", form, WS_CAPTION | WS_SYSMENU, {200, 150, 600, 400}, nullptr);
    const HWND save = make(u"Save", button, WS_CHILD, {20, 30, 100, 54}, window);
    // The button is 80 by 24, so this is its middle. The pointer is moved in coordinates of the
    // screen, hence the conversion.
    POINT middle{40, 12};
    ClientToScreen(save, &middle);
    const std::string place = std::to_string(middle.x) + " " + std::to_string(middle.y);
    meanwhile(find_window("Form") + " && xdotool mousemove " + place + " click 1",
              [](void*) { return seen.clicks > 0; });
    EXPECT_EQ(GetFocus(), save);
    meanwhile("xdotool type 'Hi!'", [](void*) { return seen.typed.size() >= 3; });
    EXPECT_EQ(seen.typed, u"Hi!");
    // The lowest bit of GetKeyState tells whether the lock is on. The second press switches it off
    // again, since later tests type on the same screen.
    meanwhile("xdotool key Caps_Lock", [](void*) { return (GetKeyState(VK_CAPITAL) & 1) == 1; });
    meanwhile("xdotool key Caps_Lock", [](void*) { return (GetKeyState(VK_CAPITAL) & 1) == 0; });
    // `closed` is set by WM_DESTROY, so Alt+F4 has to destroy the window, and the test needs no
    // DestroyWindow at its end.
    meanwhile("xdotool key alt+F4", [](void*) { return seen.closed; });
    EXPECT_FALSE(IsWindow(window));
}

namespace {

// A screen reader: it announces itself, looks for the program's objects, and listens to their events.
class listener {
  public:
    // Uses two buses. The session bus is told that a reader is there, then asked for the address
    // of the accessibility bus, and closed. `bus_` is the connection to that address, which the
    // other methods use.
    listener() {
        sd_bus* session = nullptr;
        EXPECT_GE(sd_bus_open_user(&session), 0);
        EXPECT_GE(sd_bus_set_property(session, "org.a11y.Bus", "/org/a11y/bus", "org.a11y.Status",
                                      "IsEnabled", nullptr, "b", 1),
                  0);
        sd_bus_message* answer = nullptr;
        EXPECT_GE(sd_bus_call_method(session, "org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress",
                                     nullptr, &answer, ""),
                  0);
        // `address` points into `answer`, so the message is released after `sd_bus_set_address`
        // has taken the text.
        const char* address = "";
        sd_bus_message_read(answer, "s", &address);
        sd_bus_new(&bus_);
        sd_bus_set_address(bus_, address);
        // Makes `sd_bus_start` say hello to the bus, which gives the connection a name of its own.
        sd_bus_set_bus_client(bus_, 1);
        EXPECT_GE(sd_bus_start(bus_), 0);
        sd_bus_message_unref(answer);
        sd_bus_close_unref(session);
        // sd-bus calls this from `sd_bus_process`, with the listener as `self`. It expects a
        // variant that holds a string; with another type in it `text` stays empty, and the event
        // is still recorded.
        const auto heard = [](sd_bus_message* message, void* self, sd_bus_error*) {
            const char *detail = "", *text = "";
            int first = 0, second = 0;
            sd_bus_message_read(message, "siiv", &detail, &first, &second, "s", &text);
            listener& here = *static_cast<listener*>(self);
            // An event becomes one line: an x put in at position 4 gives "TextChanged insert 4 x".
            // The second number is read but left out.
            here.heard_ += std::string(sd_bus_message_get_member(message)) + " " + detail + " " +
                           std::to_string(first) + " " + text + "\n";
            // An object that loses the focus reports 0 and is passed over, so `focus_` keeps the
            // last one that gained it.
            if (std::string_view(detail) == "focused" && first)
                here.focus_ = {sd_bus_message_get_sender(message), sd_bus_message_get_path(message)};
            return 0;
        };
        // No slot is asked for, so the match lasts as long as `bus_`. The handler gets `this`, so
        // a listener must not be copied or moved.
        EXPECT_GE(sd_bus_add_match(bus_, nullptr, "type='signal',interface='org.a11y.atspi.Event.Object'",
                                   heard, this),
                  0);
    }
    ~listener() { sd_bus_close_unref(bus_); }

    // Gets all keys from now on before the program does, and keeps those with this symbol from it.
    void keep_key(std::uint32_t symbol) {
        kept_ = symbol;
        // Answers the question about one key. Just the first two fields of the structure are read;
        // the second is compared with `kept_`, and a true answer keeps the key from the program.
        const auto asked = [](sd_bus_message* message, void* self, sd_bus_error*) {
            std::uint32_t kind = 0, key = 0;
            sd_bus_message_enter_container(message, 'r', nullptr);
            sd_bus_message_read(message, "ui", &kind, &key);
            return sd_bus_reply_method_return(message, "b", int{key == static_cast<listener*>(self)->kept_});
        };
        // The object has to exist before the registry is told its path. Questions are answered
        // when `heard` processes the bus, so code that waits for a key's effect has to call it.
        EXPECT_GE(sd_bus_add_object(bus_, nullptr, "/keys", asked, this), 0);
        EXPECT_GE(sd_bus_call_method(bus_, "org.a11y.atspi.Registry",
                                     "/org/a11y/atspi/registry/deviceeventcontroller",
                                     "org.a11y.atspi.DeviceEventController", "RegisterKeystrokeListener",
                                     nullptr, nullptr, "oa(iisi)uu(bbb)", "/keys", 0, 0, 3, 1, 1, 0),
                  0);
    }

    // An object's address on the bus: the name of its program's connection, and its path. The
    // strings are copies, since those read from a message go with it.
    struct thing {
        std::string program, path;
    };
    // A failed call gives no children, so an object that vanishes during a search just ends its
    // branch.
    std::vector<thing> children(const thing& of) {
        std::vector<thing> result;
        sd_bus_message* answer = nullptr;
        if (sd_bus_call_method(bus_, of.program.c_str(), of.path.c_str(), "org.a11y.atspi.Accessible",
                               "GetChildren", nullptr, &answer, "") >= 0) {
            sd_bus_message_enter_container(answer, 'a', "(so)");
            const char *program, *path;
            while (sd_bus_message_read(answer, "(so)", &program, &path) > 0)
                result.push_back({program, path});
        }
        sd_bus_message_unref(answer);
        return result;
    }
    // A failure gives "nothing", which differs from the names that the tests look for. sd-bus
    // allocates the text, so it is copied and freed here.
    std::string text_of(const thing& of, const char* interface, const char* property) {
        char* text = nullptr;
        sd_bus_get_property_string(bus_, of.program.c_str(), of.path.c_str(), interface, property, nullptr,
                                   &text);
        const std::string result = text ? text : "nothing";
        std::free(text);
        return result;
    }
    std::string name(const thing& of) { return text_of(of, "org.a11y.atspi.Accessible", "Name"); }
    std::string ask(const thing& of, const char* interface, const char* call) {
        sd_bus_message* answer = nullptr;
        const char* text = "nothing";
        if (sd_bus_call_method(bus_, of.program.c_str(), of.path.c_str(), interface, call, nullptr, &answer,
                               "") >= 0)
            sd_bus_message_read(answer, "s", &text);
        const std::string result = text;
        sd_bus_message_unref(answer);
        return result;
    }
    // Returns the left edge on the screen (0), in the window (1) or in the parent (2).
    int left(const thing& of, std::uint32_t from) {
        sd_bus_message* answer = nullptr;
        // Stays -1 if the call fails, so that a failure can't pass for the expected edge 0.
        int x = -1, y = -1;
        if (sd_bus_call_method(bus_, of.program.c_str(), of.path.c_str(), "org.a11y.atspi.Component",
                               "GetPosition", nullptr, &answer, "u", from) >= 0)
            sd_bus_message_read(answer, "ii", &x, &y);
        sd_bus_message_unref(answer);
        return x;
    }
    // Does the object's action number 0. True means that the call was answered; the caller has to
    // wait for its effect.
    bool act(const thing& of) {
        return sd_bus_call_method(bus_, of.program.c_str(), of.path.c_str(), "org.a11y.atspi.Action",
                                  "DoAction", nullptr, nullptr, "i", 0) >= 0;
    }
    // Compares an object before its children, and searches those before its next sibling. `around`
    // itself isn't compared.
    std::optional<thing> find(const thing& around, const std::string& wanted) {
        for (const thing& one : children(around)) {
            if (name(one) == wanted) return one;
            if (auto found = find(one, wanted)) return found;
        }
        return std::nullopt;
    }
    // After a failure both strings are empty, and questions about such a thing give "nothing".
    thing parent(const thing& of) {
        sd_bus_message* answer = nullptr;
        const char *program = "", *path = "";
        if (sd_bus_get_property(bus_, of.program.c_str(), of.path.c_str(), "org.a11y.atspi.Accessible",
                                "Parent", nullptr, &answer, "(so)") >= 0)
            sd_bus_message_read(answer, "(so)", &program, &path);
        const thing result{program, path};
        sd_bus_message_unref(answer);
        return result;
    }
    // Returns the names of all objects below `around` that say that they have the focus.
    std::vector<std::string> focused(const thing& around) {
        std::vector<std::string> result;
        for (const thing& one : children(around)) {
            sd_bus_message* answer = nullptr;
            std::uint32_t state = 0;
            if (sd_bus_call_method(bus_, one.program.c_str(), one.path.c_str(), "org.a11y.atspi.Accessible",
                                   "GetState", nullptr, &answer, "") >= 0) {
                sd_bus_message_enter_container(answer, 'a', "u");
                // States are bits in an array of 32-bit words. The first word holds states 0 to
                // 31, which is enough for the focus, number 12.
                sd_bus_message_read(answer, "u", &state);
            }
            sd_bus_message_unref(answer);
            if (state & 1U << 12) result.push_back(name(one));
            std::ranges::copy(focused(one), std::back_inserter(result));
        }
        return result;
    }
    // Handles what has arrived, without waiting for more. This also runs the handlers, so it
    // brings `focus_` up to date and answers questions about keys. Earlier lines stay in the text,
    // so a search finds old events too.
    const std::string& heard() {
        while (sd_bus_process(bus_, nullptr) > 0) {
        }
        return heard_;
    }

    const thing& focus() const { return focus_; }  // the last object that has reported the focus

  private:
    sd_bus* bus_ = nullptr;
    std::string heard_;
    thing focus_;
    std::uint32_t kept_ = 0;
};

}  // namespace

TEST(X11Program, AScreenReaderReadsAndPresses) {
    server();
    ASSERT_TRUE(gui::has_screen());
    seen = {};
    const HWND window = make(u"Form", form, WS_CAPTION | WS_SYSMENU, {200, 150, 600, 400}, nullptr);
    // The controls differ in their top and are 150 by 24, so the fixed point in `middle_of` lies
    // inside them.
    const auto child = [&](const char16_t* kind, const char16_t* text, std::uint32_t style, int top) {
        return CreateWindowExW(0, kind, text, WS_CHILD | WS_VISIBLE | style, 20, top, 150, 24, window,
                               nullptr, nullptr, nullptr);
    };
    child(u"button", u"&Name", BS_OWNERDRAW, 20);
    // The test expects the field to go by the text of the control made before it, "Name". "Grün"
    // is its content, four letters long.
    const HWND field = child(u"edit", u"Grün", WS_TABSTOP, 50);
    const HWND box = child(u"button", u"&Paid", BS_AUTOCHECKBOX | WS_TABSTOP, 80);
    const HWND towns = child(u"combobox", u"", CBS_DROPDOWNLIST | WS_TABSTOP, 110);
    for (const char16_t* town : {u"Leeds", u"York"})
        SendMessageW(towns, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(town));
    SetFocus(box);
    const auto middle_of = [](HWND field_or_box) {
        POINT middle{40, 12};
        ClientToScreen(field_or_box, &middle);
        return std::to_string(middle.x) + " " + std::to_string(middle.y);
    };
    const auto file = std::make_shared<gui::menu>(), bar = std::make_shared<gui::menu>();
    file->insert(-1, {.text = u"&Save", .command = 1});
    bar->insert(-1, {.text = u"&File", .command = 2, .below = file});
    gui::set_menu_bar(window, bar);
    const std::string place = middle_of(field), place_of_list = middle_of(towns);

    std::atomic<bool> done{false};
    // The reader waits for answers that the program gives from its message loop. On the same
    // thread it would wait for itself.
    std::thread person([&] {
        listener reader;
        const listener::thing desktop{"org.a11y.atspi.Registry", "/org/a11y/atspi/accessible/root"};
        std::optional<listener::thing> paid, name;
        EXPECT_TRUE(eventually([&] { return (paid = reader.find(desktop, "Paid")).has_value(); }));
        EXPECT_TRUE((name = reader.find(desktop, "Name")).has_value());
        if (paid && name) {
            const char* const accessible = "org.a11y.atspi.Accessible";
            EXPECT_EQ(reader.ask(*paid, accessible, "GetRoleName"), "check box");
            EXPECT_TRUE(reader.act(*paid));
            EXPECT_TRUE(eventually([&] { return SendMessageW(box, BM_GETCHECK, 0, 0) == 1; }));
            // Each attempt presses space again, which switches the box. The number after the state
            // isn't part of the wanted text, so on and off both count.
            EXPECT_TRUE(eventually([&] {
                run("xdotool key space");
                return reader.heard().find("StateChanged checked") != std::string::npos;
            }));
            // Sends keys or clicks from another thread, while this one answers as the screen reader. A click
            // takes longer than a key that follows it, so `until` waits for its effect.
            const auto press = [&](const std::string& keys, const std::function<bool()>& until) {
                std::thread hand([&] { run("xdotool " + keys); });
                EXPECT_TRUE(eventually(until)) << keys << "\n" << reader.heard();
                hand.join();
            };
            // Since `heard` keeps old events, the wanted text has to be one that hasn't occurred
            // before.
            const auto hears = [&](const char* wanted) {
                return [&reader, wanted] { return reader.heard().find(wanted) != std::string::npos; };
            };
            // `heard` is called for its effect: it lets the handler update `focus_`, which would
            // otherwise stay at the old object.
            const auto comes_to = [&](const char* wanted) {
                return [&reader, wanted] {
                    reader.heard();
                    return reader.name(reader.focus()) == wanted;
                };
            };
            press("mousemove " + place + " click 1", comes_to("Name"));
            // End puts the caret after "Grün", so x goes in at 4. Positions count letters, not the
            // bytes of UTF-8, where ü takes two.
            press("key End key x", hears("TextChanged insert 4 x"));
            reader.keep_key(0xFFAB);  // + of the keypad
            // The text is now "Grünx", so y goes in at 5. Had the plus sign reached the field, y
            // would come at 6.
            press("key KP_Add key y", hears("TextChanged insert 5 y"));

            press("mousemove " + place_of_list + " click 1",
                  [&] { return SendMessageW(towns, CB_GETDROPPEDSTATE, 0, 0) == 1; });
            // No town is selected at first, so the first Down goes to Leeds and the second to
            // York.
            press("key Down key Down", comes_to("York"));  // the selected row of the open list
            // Escape closes the list, and Alt+F opens the menu by the letter marked in "&File".
            // Its first item then has the focus.
            press("key Escape key alt+f", comes_to("Save"));
            // Just one object may claim the focus, so the list, the bar and its "File" item must
            // not.
            EXPECT_EQ(reader.focused(desktop), std::vector<std::string>{"Save"});
            run("xdotool key Escape key Escape");
            listener::thing around;
            EXPECT_TRUE(eventually([&] {
                // If "File" isn't found, the desktop takes its place, whose parent is no menu bar,
                // so the attempt fails and is repeated.
                around = reader.parent(reader.find(desktop, "File").value_or(desktop));
                return reader.ask(around, accessible, "GetRoleName") == "menu bar";
            }));
            EXPECT_EQ(reader.children(around).size(), 1u);
            EXPECT_EQ(reader.name(reader.parent(around)), "Form");
            EXPECT_EQ(reader.left(reader.parent(around), 1), 0);
            EXPECT_EQ(reader.left(around, 1), 0);
            EXPECT_EQ(reader.left(around, 2), 0);
        }
        // Set before the message is posted: in the other order the loop could wake, find it false
        // and wait again.
        done = true;
        PostMessageW(window, 0, 0, 0);  // wakes the loop below, which checks `done`
    });
    // The condition is a plain function and can't capture `done`, so it reaches it through a
    // static pointer.
    static std::atomic<bool>* ended;
    ended = &done;
    EXPECT_TRUE(gui::run_messages_until([](void*) { return ended->load(); }, nullptr));
    person.join();
    EXPECT_FALSE(seen.clicked_by_itself);
    DestroyWindow(window);
}

// Letters that are typed as soon as the window manager has moved the focus go to the right window.
TEST(X11Program, LettersGoWhereATitleWasClicked) {
    server();
    ASSERT_TRUE(gui::has_screen());
    // A window with its field. `click` takes a point in the client area, so a negative y lies on
    // the title. `text` holds up to seven letters, enough for the four typed.
    struct pair {
        HWND window, field;
        std::string click(draw::point inside) const {
            POINT place{inside.x, inside.y};
            ClientToScreen(window, &place);
            return "xdotool mousemove " + std::to_string(place.x) + " " + std::to_string(place.y) +
                   " click 1 ";
        }
        std::u16string text() const {
            char16_t text[8]{};
            GetWindowTextW(field, text, 8);
            return text;
        }
    };
    static pair pairs[2];
    for (int i = 0; i < 2; ++i) {
        // The windows lie side by side, from 100 to 400 and from 500 to 800, so neither covers the
        // point clicked in the other.
        const HWND window = make(i ? u"Second" : u"First", form, WS_CAPTION | WS_SYSMENU,
                                 {100 + i * 400, 150, 400 + i * 400, 350}, nullptr);
        pairs[i] = {window, CreateWindowExW(0, u"edit", u"", WS_CHILD | WS_VISIBLE, 20, 20, 150, 24, window,
                                            nullptr, nullptr, nullptr)};
        // Gives each window a focused field. "Second" is clicked on its title, which names no
        // field, so c and d arrive only if the window gives the focus back to its own.
        SetFocus(pairs[i].field);
    }
    // Both windows have to be there before the first click. (50, 30) lies in the field of "First",
    // which spans 20 to 170 and 20 to 44. The condition counts both texts together, so letters in
    // the wrong field end the wait too, and fail below.
    meanwhile(find_window("First") + " && " + find_window("Second") + " && " + pairs[0].click({50, 30}) +
                  "&& " + find_focus_on("First") + " && xdotool key a key b && " + pairs[1].click({50, -8}) +
                  "&& " + find_focus_on("Second") + " && xdotool key c key d",
              [](void*) { return pairs[0].text().size() + pairs[1].text().size() == 4; });
    EXPECT_EQ(pairs[0].text(), u"ab");
    EXPECT_EQ(pairs[1].text(), u"cd");
    for (const pair& each : pairs) DestroyWindow(each.window);
}

TEST(X11Program, AnotherScaleOfTheDesktopCountsAtOnce) {
    x_server& screen = server();
    ASSERT_TRUE(gui::has_screen());
    constexpr std::uint32_t red = 0xC03020;
    const HWND window = make(u"Scaled", form, WS_CAPTION | WS_SYSMENU, {100, 100, 400, 300}, nullptr);
    gui::set_look(window, {.background = {0xC0, 0x30, 0x20}});
    POINT corner{};
    ClientToScreen(window, &corner);
    // This point, 200 and 120 from the corner, is inside a window of 300 by 200. The second one,
    // 400 and 240 from the corner, is outside, and comes inside when the window is drawn twice as
    // large.
    const int x = corner.x + 200, y = corner.y + 120;
    static std::atomic<bool> done;
    done = false;
    std::thread person([&] {
        EXPECT_TRUE(screen.shows(x, y, red));
        EXPECT_FALSE(screen.pixel(x + 200, y + 120) == red);
        // 192 is twice the usual 96 dots per inch, so the screen of 1000 pixels counts as 500
        // wide.
        screen.set_resources("Xft.dpi: 192\n");
        EXPECT_TRUE(screen.shows(x + 200, y + 120, red));
        EXPECT_TRUE(eventually([&] { return GetSystemMetrics(SM_CXSCREEN) == 500; }));
        // Later tests share the screen and need the usual scale again.
        screen.set_resources("Xft.dpi: 96\n");
        EXPECT_TRUE(eventually([&] { return screen.pixel(x + 200, y + 120) != red; }));
        EXPECT_TRUE(screen.shows(x, y, red));
        done = true;
        PostMessageW(window, 0, 0, 0);  // wakes the loop below, which checks `done`
    });
    EXPECT_TRUE(gui::run_messages_until([](void*) { return done.load(); }, nullptr));
    person.join();
    RECT place{};
    GetWindowRect(window, &place);
    EXPECT_EQ(place.right - place.left, 300);
    DestroyWindow(window);
}

TEST(X11Program, AMaximisedWindowIsRestoredWithinReachAfterTheScaleHasGrown) {
    x_server& screen = server();
    ASSERT_TRUE(gui::has_screen());
    constexpr std::uint32_t red = 0xC03020;
    // The window is 800 by 500, which is too large for the limits of 500 and 350 that hold below,
    // at the doubled scale.
    const HWND window = make(u"Wide", form, WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MAXIMIZEBOX,
                             {100, 100, 900, 600}, nullptr);
    gui::set_look(window, {.background = {0xC0, 0x30, 0x20}});
    ShowWindow(window, SW_MAXIMIZE);
    static std::atomic<bool> done;
    // Does `what` on a second thread while this one handles messages. It is used twice, so `done`
    // is set back first.
    const auto meanwhile_person = [&](const std::function<void()>& what) {
        done = false;
        std::thread person([&] {
            what();
            done = true;
            PostMessageW(window, 0, 0, 0);  // wakes the loop below, which checks `done`
        });
        EXPECT_TRUE(gui::run_messages_until([](void*) { return done.load(); }, nullptr));
        person.join();
    };
    RECT place{};
    meanwhile_person([&] {
        // The point is beyond 900 and 600, the right and lower edges before maximising, so red
        // there shows that the window has grown.
        EXPECT_TRUE(screen.shows(970, 630, red));
        screen.set_resources("Xft.dpi: 192\n");
        EXPECT_TRUE(eventually([&] { return GetWindowRect(window, &place) && place.right < 520; }));
    });
    // The place from before reached from 100 to 900. Restored unchanged, its right part would be
    // out of reach on a screen of 500.
    ShowWindow(window, SW_RESTORE);
    GetWindowRect(window, &place);
    EXPECT_GE(place.left, 0);
    EXPECT_LE(place.right, 500);
    EXPECT_LE(place.bottom, 350);
    screen.set_resources("Xft.dpi: 96\n");
    meanwhile_person([&] { EXPECT_TRUE(eventually([&] { return GetSystemMetrics(SM_CXSCREEN) == 1000; })); });
    DestroyWindow(window);
}

namespace {

// The counts let a test wait for the second or third opening or closing. `chosen` is 0 until a
// command comes, as the items start at 1.
struct menu_record {
    std::uint16_t chosen = 0;
    int opened = 0, closed = 0;
} menus_seen;

// A command without a control in `second` comes from a menu or a shortcut. WM_MENUSELECT with
// 0xFFFF in the upper half tells that a menu has closed.
LRESULT form_with_menu(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message == WM_COMMAND && !second) menus_seen.chosen = static_cast<std::uint16_t>(first);
    if (message == WM_INITMENUPOPUP) ++menus_seen.opened;
    if (message == WM_MENUSELECT && first >> 16 == 0xFFFF) ++menus_seen.closed;
    return DefWindowProcW(window, message, first, second);
}

// Fills `file` with commands 1 to 12, whose texts grow by one x each, and puts it into a new bar.
// Item 2 gets Ctrl+Q, which the test types later.
std::shared_ptr<gui::menu> bar_with(std::shared_ptr<gui::menu> file) {
    for (std::uint16_t i = 1; i <= 12; ++i)
        file->insert(-1, {.text = u"An item with a long text " + std::u16string(i, u'x'),
                          .command = i,
                          .shortcut = i == 2 ? gui::shortcut_control | 'Q' : 0});
    auto bar = std::make_shared<gui::menu>();
    bar->insert(-1, {.text = u"&File", .command = 100, .below = std::move(file)});
    return bar;
}

// Finds the place of an open menu: of a window that isn't marked as a form.
bool is_open_menu(void* place) {
    RECT& found = *static_cast<RECT*>(place);
    // Looks at points 20 apart, so a menu at least 20 wide and high can't slip between them.
    for (int x = 0; x < GetSystemMetrics(SM_CXSCREEN); x += 20)
        for (int y = 0; y < GetSystemMetrics(SM_CYSCREEN); y += 20) {
            const HWND window = WindowFromPoint({x, y});
            // The mark is on the top window, so a child found at the point has to be traced up to
            // it.
            if (window && !GetPropW(GetAncestor(window, GA_ROOT), u"form"))
                return GetWindowRect(window, &found);
        }
    return false;
}

}  // namespace

TEST(X11Program, MenusStayOnTheMonitorAndCloseWhenPeopleTurnElsewhere) {
    server();
    ASSERT_TRUE(gui::has_screen());
    menus_seen = {};
    const int width = GetSystemMetrics(SM_CXSCREEN), height = GetSystemMetrics(SM_CYSCREEN);
    // The window is 130 wide and in the lower right corner. The menu is wider than that, so it has
    // to move to stay on the screen.
    const HWND window = make(u"Menus", form_with_menu, WS_CAPTION | WS_SYSMENU,
                             {width - 130, height - 200, width, height - 20}, nullptr);
    SetPropW(window, u"form", window);
    const auto file = std::make_shared<gui::menu>();
    gui::set_menu_bar(window, bar_with(file));
    POINT corner{8, -10};
    ClientToScreen(window, &corner);
    const std::string name = std::to_string(corner.x) + " " + std::to_string(corner.y);
    const std::string open = find_window("Menus") + " && xdotool mousemove " + name + " click 1";
    meanwhile(open, [](void*) { return menus_seen.opened == 1; });
    RECT place{};
    // WM_INITMENUPOPUP comes before the menu is shown, so its place is awaited separately.
    EXPECT_TRUE(gui::run_messages_until(is_open_menu, &place));
    EXPECT_GT(place.right - place.left, 150) << "the menu is open";
    EXPECT_GE(place.left, 0);
    EXPECT_GE(place.top, 0);
    EXPECT_LE(place.right, width);
    EXPECT_LE(place.bottom, height);
    meanwhile("xdotool mousemove 20 20 click 1", [](void*) { return menus_seen.closed == 1; });

    meanwhile(open, [](void*) { return menus_seen.opened == 2; });
    // A second connection to the server acts as another program, whose new window draws the focus
    // from the menu.
    xcb_connection_t* const other_program = xcb_connect(nullptr, nullptr);
    const xcb_window_t other = xcb_generate_id(other_program);
    xcb_create_window(other_program, 0, other,
                      xcb_setup_roots_iterator(xcb_get_setup(other_program)).data->root, 50, 50, 200, 100, 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
    xcb_map_window(other_program, other);
    // Requests wait in a buffer, and without this the window might never appear.
    xcb_flush(other_program);
    // "true" does nothing: the other window closes the menu, and this waits until it has.
    meanwhile("true", [](void*) { return menus_seen.closed == 2; });
    // The window goes with its connection. The next wait ensures that this program is active again
    // before keys are typed.
    xcb_disconnect(other_program);
    meanwhile("true", [](void*) { return GetActiveWindow() != nullptr; });

    // On a keyboard without Latin letters the places of the keys count: keycode 24 is Q, and 41 is F.
    run("setxkbmap ru");
    SetFocus(window);
    gui::run_messages_until([](void*) { return true; }, nullptr);
    std::thread person([] { run("xdotool key ctrl+24"); });
    // `take_shortcut` has to see a message before it is translated and dispatched, so the test has
    // a loop of its own. A message that was taken goes no further.
    for (MSG message; !menus_seen.chosen && GetMessageW(&message, nullptr, 0, 0) > 0;) {
        if (gui::take_shortcut(window, gui::menu_bar_of(window), message)) continue;
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
    person.join();
    EXPECT_EQ(menus_seen.chosen, 2);
    meanwhile("xdotool key alt+41 key Escape key Escape", [](void*) { return menus_seen.closed == 3; });
    // The layout belongs to the shared server, so later tests would get Russian letters.
    run("setxkbmap us");
    DestroyWindow(window);
}

namespace {

// Answers the ribbon plainly: no pictures or shortcuts, and a unit is a pixel, which keeps the
// places clicked below predictable. `told` holds the last event, and is static so that a condition
// can read it without the object.
struct ribbon_record final : gui::ribbon::program {
    std::shared_ptr<const draw::picture> picture(const std::u16string&) override { return nullptr; }
    std::uint32_t shortcut(const std::u16string&) override { return 0; }
    draw::size pixels(draw::size units) override { return units; }
    void call(const std::u16string& event, std::span<const int>) override { told = event; }
    bool category_changing(int, int) override { return true; }
    void category_changed(int, int) override {}
    void page_shown(int) override {}
    void page_hidden(int) override {}
    void item_unselected() override {}

    static inline std::u16string told;
};

bool shows_page(void*) { return gui::ribbon::working_bar::current() != nullptr; }
bool shows_none(void*) { return !gui::ribbon::working_bar::current(); }

}  // namespace

TEST(X11Program, FieldsOfAnOpenedPanelTakeLetters) {
    x_server& screen = server();
    ASSERT_TRUE(gui::has_screen());
    ribbon_record::told.clear();
    const HWND window = make(u"Ribbon", form, WS_CAPTION | WS_SYSMENU, {200, 200, 700, 500}, nullptr);
    const auto bar = std::make_shared<gui::ribbon::bar>(std::make_shared<gui::ribbon::handles>(),
                                                        std::make_shared<ribbon_record>());
    using gui::ribbon::kind;
    // The items form a tree: the category under the root 0, the panel in the category, the field
    // in the panel. `insert_last` returns the number by which the next item names its parent.
    const int category = bar->items.insert_last(0, gui::ribbon::item(kind::category));
    const int panel = bar->items.insert_last(category, gui::ribbon::item(kind::panel));
    gui::ribbon::item name(kind::combo_box);
    name.allow_edit = true;
    name.modified = u"renamed";
    const int field = bar->items.insert_last(panel, name);
    // The ribbon is so narrow that the panel is a button, which opens a page with the field.
    const HWND ribbon = CreateWindowExW(0, u"ribbonbar", u"", WS_CHILD | WS_VISIBLE, 0, 0, 60, 127, window,
                                        nullptr, nullptr, nullptr);
    ASSERT_TRUE(bar->show_in(ribbon));
    POINT corner{};
    ClientToScreen(window, &corner);
    const auto click = [&](int x, int y) {
        return "xdotool mousemove " + std::to_string(corner.x + x) + " " + std::to_string(corner.y + y) +
               " click 1";
    };
    meanwhile(find_focus_on("Ribbon") + " && " + click(25, 60), shows_page);
    // The X server may show the page later than the program, and hide it later.
    const auto is_page_there = [&] {
        // The first point, (40, 122), lies on the ribbon too, which is 60 by 127. While the page
        // is hidden both points belong to one window; when the page covers the first, they differ.
        return screen.window_at(corner.x + 40, corner.y + 106 + 16) !=
               screen.window_at(corner.x + 25, corner.y + 60);
    };
    // The click waits until the server shows the page, or it would hit the ribbon beneath. Return
    // ends the entry and sets off the event "renamed".
    meanwhile(
        click(40, 106 + 16) + " type hello && xdotool key Return",
        [](void*) { return ribbon_record::told == u"renamed"; }, is_page_there);
    EXPECT_EQ(bar->items.find(field)->text, u"hello");
    EXPECT_EQ(GetActiveWindow(), window);
    meanwhile("sleep 0.5 && xdotool mousemove 20 20 click 1", shows_none);
    // The page has to be gone from the server as well, so that the click reaches the ribbon and
    // opens it anew.
    meanwhile(click(25, 60), shows_page, [&] { return !is_page_there(); });
    meanwhile("sleep 0.5 && xdotool key Escape", shows_none);
    DestroyWindow(window);
}
