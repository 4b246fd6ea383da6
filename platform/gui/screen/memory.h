// A screen in memory, for tests and for servers, in use when OV_SCREEN=memory is set. It plays the window
// manager, the pointer, the keyboard and another program's clipboard; tests call it to act as the user.
//
// Any thread may call it. Windows get what was done as from a display: later, as input.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "draw/picture.h"
#include "gui/screen.h"

namespace gui {

class offered_kinds;

class memory_surface;

class memory_screen final : public screen {
  public:
    static memory_screen& make(input_sink& sink);
    static memory_screen* get();  // null when another screen is in use, or none yet

    // Acts as the user's pointer and keyboard.
    void move(draw::point on_screen);
    void press(int button);  // 1 left, 2 right, 3 middle
    void release(int button);
    void turn_wheel(int amount, bool across = false);
    // Moves a pen, which draws between press(1) and release(1). The next `move` is one of the mouse again.
    void move_pen(const pen_point& to, pointing end = pointing::pen);
    void press_key(std::uint16_t key);
    void release_key(std::uint16_t key);
    void type_letter(char16_t letter);    // by its key, when it has one
    void type(std::u16string_view text);  // as an input method gives it
    void compose(std::u16string_view text);

    // Acts as the window manager.
    void place(HWND window, draw::rectangle inner);
    void change_state(HWND window, surface_state state, draw::rectangle normal = {});
    void close(HWND window);
    void focus(HWND window);  // null: another program has the focus
    HWND focused();
    void end_session();

    // Returns what can be seen. A window's place excludes the frame that the screen draws around it.
    draw::picture picture();
    draw::picture picture(HWND window);
    struct shown_window {
        HWND window;
        surface_kind kind;
        draw::rectangle place;
        surface_state state;
        std::u16string title;
        int pointer;
        bool modal;
    };
    std::vector<shown_window> windows();  // highest first, without hidden ones
    void set_scale(double scale);         // of windows that are opened from now on
    void set_monitors(std::vector<monitor> monitors);
    void put_on_clipboard(std::string kind, std::vector<std::byte> data);  // by another program
    // Drags data from another program; `move` and `release` go on with it.
    void drag_in(std::string kind, std::vector<std::byte> data, drop_effect wanted);
    // Returns what a window has answered last to data that is dragged over it, also from this program.
    drop_effect drag_answer();

    // What typing_pause() returns: 0, since the user of a test looks at a new window before typing.
    std::atomic<std::uint32_t> pause{0};

    // Called when a thread has taken all messages and would wait for more: there the user of a test goes on.
    // Returns true when it did something.
    std::atomic<bool (*)()> when_idle{nullptr};
    bool idle() {
        const auto call = when_idle.load();
        return call && call();
    }

    // The functions of every screen.
    std::unique_ptr<surface> open(const surface_request& request) override;
    std::vector<monitor> monitors() override;
    double scale() const override;
    draw::point pointer_place() override;
    std::uint8_t modifiers() override;
    void move_pointer(draw::point on_screen) override;
    void beep() override {}
    // Long, since a test on a slow machine clicks slowly.
    std::uint32_t double_click_time() const override { return 60'000; }
    std::uint32_t typing_pause() const override { return pause; }
    std::uint32_t caret_blink_time() const override { return 0; }
    void offer(std::vector<std::string> kinds) override;
    std::vector<std::string> offered() override;
    std::optional<std::vector<std::byte>> fetch(const std::string& kind) override;
    void choose(std::string text) override;
    std::string chosen() override;
    std::vector<std::string> dragged() override;
    std::optional<std::vector<std::byte>> fetch_dragged(const std::string& kind) override;
    void answer_drag(HWND window, drop_effect effect, bool is_dropped) override;
    void drag(HWND from, std::vector<std::string> kinds) override;
    void cancel_drag() override;
    void answer_session_end(bool may_end) override;
    std::string name() const override { return "memory"; }

  private:
    friend class memory_surface;
    explicit memory_screen(input_sink& sink);

    // Call these with the lock held.
    void move_to(draw::point on_screen);
    memory_surface* at(draw::point on_screen);
    memory_surface* find(HWND window);
    void give_focus(memory_surface* next, bool is_chosen = false);
    void focus_next();
    void send(input_kind kind, HWND window, input what = {});
    void send_key(input_kind kind, std::uint16_t key, bool repeated);
    drop_effect wanted_effect() const { return drag_.from ? effect_of_keys(modifiers_) : drag_.wanted; }
    void drag_over(HWND window);
    void drop();
    void end_drag(drop_effect effect);
    void remove(memory_surface* gone);
    void stack(memory_surface* which, HWND behind);

    input_sink& sink_;
    mutable std::mutex lock_;
    std::vector<memory_surface*> surfaces_;  // highest first
    HWND focused_ = nullptr;
    HWND under_pointer_ = nullptr;
    HWND pressed_in_ = nullptr;  // gets all input of the pointer while a button is down
    HWND grabbing_ = nullptr;
    draw::point pointer_{-1, -1};
    std::optional<pen_point> pen_;
    pointing device_ = pointing::mouse;
    std::uint8_t modifiers_ = 0;
    std::vector<std::uint16_t> keys_down_;
    double scale_ = 1;
    std::vector<monitor> monitors_;
    std::string chosen_;
    // Pixels of closed windows: new memory takes longer to get than to paint on.
    std::vector<std::vector<std::uint32_t>> spare_pixels_;
    std::shared_ptr<offered_kinds> copied_;

    struct dragging {
        bool is_going_on = false;
        HWND from = nullptr;  // null: another program
        HWND over = nullptr;
        drop_effect wanted = drop_effect::none, answer = drop_effect::none;
        std::vector<std::string> kinds;
        std::vector<std::byte> data;  // when another program drags it
    } drag_;
};

}  // namespace gui
