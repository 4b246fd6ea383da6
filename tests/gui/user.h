// A user of the program, who clicks, drags and types what a person sees, and after each step waits until the
// program has nothing more to do.
//
//     tests::user user;
//     user.type(u"Ann");
//     user.press("Tab");
//     user.click(u"Save");
//     EXPECT_EQ(text_of(field), u"Ann");
//
// Windows are named by their handle, or by the text that they show, without its ampersands. Places in a
// window count from its inner corner. All runs on the calling thread, which owns the windows. So when a click
// opens a question and waits for its answer, the steps that answer it are given beforehand:
//
//     user.then([&] { user.click(u"Yes"); });
//     user.click(u"Delete");
//
// When the program waits for an answer that no step gives, the test fails after a minute with the texts on
// the screen, and all windows are closed.
//
// Pictures are compared with stored ones: tests::expect_picture(user.picture(form), "form"). OV_SHOW=folder
// writes a picture of the screen there after each test that fails.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "gui/gui.h"
#include "gui/screen/memory.h"
#include "pictures.h"

namespace tests {

// What the user can point at.
struct spot {
    spot(HWND window) : window(window) {}
    spot(HWND window, draw::point place) : window(window), place(place) {}
    spot(std::u16string_view text) : text(text) {}
    spot(const char16_t* text) : text(text) {}
    spot(draw::point on_screen) : place(on_screen) {}

    HWND window = nullptr;
    std::u16string text;
    std::optional<draw::point> place;  // none: the middle
};

// Returns a number from the environment, such as OV_ROUNDS=1000 for a longer test, or `usual`.
int given(const char* variable, int usual);
// Returns the seed for random steps. OV_SEED=7 gives other steps.
std::uint32_t seed(std::uint32_t usual = 1);

class user {
  public:
    user();
    ~user();
    user(const user&) = delete;

    // Steps with the pointer.
    void point_at(const spot& where);
    void click(const spot& where, int button = 1);
    void right_click(const spot& where) { click(where, 2); }
    void double_click(const spot& where);
    void drag(const spot& from, const spot& to);  // in several moves
    void hold(const spot& where, int button = 1);
    void let_go(int button = 1);
    void wheel(const spot& where, int steps);  // upwards when `steps` is positive

    // Steps with the keyboard: "Ctrl+Shift+Left", "A", "F4", "Alt+S", or several with spaces between them.
    void press(std::string_view keys);
    void hold_key(std::string_view key);
    void let_go_key(std::string_view key);
    void type(std::u16string_view text);

    // Steps with the window's frame.
    void close(const spot& window);
    void resize(const spot& window, draw::size inner);

    // Runs the program until it has nothing more to do; timers that are not due don't count.
    void wait();
    void wait_for(std::function<bool()> happens);  // fails after a minute
    // Gets each message before it is dispatched, as for shortcuts. Returns true to take the message.
    std::function<bool(const MSG&)> takes_first;
    // Adds a step that is done when the program next waits, also inside of a modal window.
    void then(std::function<void()> step);

    // Returns the topmost window that shows this text; fails the test when there is none.
    HWND find(std::u16string_view text);
    bool sees(std::u16string_view text);

    draw::picture screen();
    draw::picture picture(const spot& window);   // the window's outer area, with what lies above it
    void save_picture(const std::string& file);  // for debugging
    void save_picture(const std::string& file, const spot& window);

  private:
    HWND window_of(const spot& where);
    draw::point place_of(const spot& where);
};

using win::text_of;

// Records the messages that windows get: "Save:WM_LBUTTONDOWN Save:WM_SETFOCUS ...".
class message_log {
  public:
    message_log();
    ~message_log();
    message_log(const message_log&) = delete;

    // Records what this window gets from now on, before its procedure handles it.
    void watch(HWND window, std::string name);
    // Returns a class whose windows are recorded from their first message on, under their title.
    const char16_t* window_class() const { return u"Watched"; }
    // Called for each recorded message; may destroy any window.
    std::function<void(HWND, std::uint32_t)> also;

    void ignore(std::vector<std::uint32_t> messages);
    void only(std::vector<std::uint32_t> messages);
    std::string take();  // returns the record, and clears it
};

}  // namespace tests
