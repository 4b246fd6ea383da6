// A user of the program: clicks, drags, types and presses what a person sees, then waits until the program
// has nothing more to do.
//
//     tests::user user;
//     user.type(u"Ann");
//     user.press("Tab");
//     user.click(u"Save");
//     EXPECT_EQ(text_of(field), u"Ann");
//
// Windows are named by their handle, or by the text that they show, without its ampersands. Places in a
// window count from its inner corner. All runs on the calling thread, which owns the windows. Whatever a
// click opens and waits for, such as a question, is answered by steps that are given beforehand:
//
//     user.then([&] { user.click(u"Yes"); });
//     user.click(u"Delete");
//
// A program that then goes on waiting, as for an answer to a question that reads otherwise, fails with the
// texts on the screen after a minute, and its windows are closed.
//
// Pictures are compared with stored ones: tests::expect_picture(user.picture(form), "form").
// OV_SHOW=folder writes a picture of the screen there after each test that fails.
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

// A number from the environment, such as OV_ROUNDS=1000 for longer.
int given(const char* variable, int usual);
// For tests that draw what happens. OV_SEED=7 draws something else.
std::uint32_t seed(std::uint32_t usual = 1);

class user {
  public:
    user();
    ~user();
    user(const user&) = delete;

    // The pointer.
    void point_at(const spot& where);
    void click(const spot& where, int button = 1);
    void right_click(const spot& where) { click(where, 2); }
    void double_click(const spot& where);
    void drag(const spot& from, const spot& to);  // in several moves
    void hold(const spot& where, int button = 1);
    void let_go(int button = 1);
    void wheel(const spot& where, int steps);  // upwards above 0

    // The keyboard. "Ctrl+Shift+Left", "A", "F4", "Alt+S"; several follow each other with spaces.
    void press(std::string_view keys);
    void hold_key(std::string_view key);
    void let_go_key(std::string_view key);
    void type(std::u16string_view text);

    // What the window manager lets people do.
    void close(const spot& window);
    void resize(const spot& window, draw::size inner);

    // Runs the program until it has nothing more to do; timers that are not due don't count.
    void wait();
    void wait_for(std::function<bool()> happens);  // fails after a minute
    // What the program's own loop does with a message before it is dispatched, such as taking shortcuts.
    std::function<bool(const MSG&)> takes_first;
    // To be done when the program next waits, also inside of a modal window.
    void then(std::function<void()> step);

    // The window that shows this text, with the highest one first; fails when there is none.
    HWND find(std::u16string_view text);
    bool sees(std::u16string_view text);

    draw::picture screen();                      // all of it
    draw::picture picture(const spot& window);   // the window's outer area, with what lies above it
    void save_picture(const std::string& file);  // to look at
    void save_picture(const std::string& file, const spot& window);

  private:
    HWND window_of(const spot& where);
    draw::point place_of(const spot& where);
};

std::u16string text_of(HWND window);

// What windows got: "Save:WM_LBUTTONDOWN Save:WM_SETFOCUS ...".
class message_log {
  public:
    message_log();
    ~message_log();
    message_log(const message_log&) = delete;

    // From now on, what this window gets; before its procedure answers.
    void watch(HWND window, std::string name);
    // A class whose windows are watched from their first message on, by their title.
    const char16_t* window_class() const { return u"Watched"; }
    // Called for each message that is written down; may destroy whatever it likes.
    std::function<void(HWND, std::uint32_t)> also;

    void ignore(std::vector<std::uint32_t> messages);
    void only(std::vector<std::uint32_t> messages);
    std::string take();  // and begins anew
};

}  // namespace tests
