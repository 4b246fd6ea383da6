// The thread that talks to the display. It never waits for a window's thread, and calls `gui` without a lock.
#pragma once

#include <atomic>
#include <bitset>
#include <unordered_map>

#include "screenx11/assistance.h"
#include "screenx11/clipboard.h"
#include "screenx11/connection.h"
#include "screenx11/dragging.h"
#include "screenx11/inputmethod.h"
#include "screenx11/keyboard.h"
#include "screenx11/loop.h"
#include "screenx11/memory.h"
#include "screenx11/monitors.h"
#include "screenx11/offeredkeys.h"
#include "screenx11/pens.h"
#include "screenx11/pointers.h"
#include "screenx11/session.h"
#include "screenx11/toplevel.h"

namespace x11 {

class display {
  public:
    display(std::unique_ptr<connection>, gui::input_sink&);
    ~display();
    display(const display&) = delete;

    void run();  // returns after `finish`
    void finish();
    void keep_clipboard();  // waits until the desktop has stored it, but not long

    // For all threads:
    loop jobs;
    const std::shared_ptr<memory_pool> memory = std::make_shared<memory_pool>();
    double scale() const { return scale_.now(); }
    bool reads_in_place() const { return reads_in_place_; }
    draw::point pointer_place();
    std::uint8_t modifiers() const { return modifiers_; }
    void choose(std::string text);

  private:
    const std::unique_ptr<connection> connection_;
    gui::input_sink& sink_;
    text_scale scale_;

  public:
    monitor_list monitors;
    x11::clipboard clipboard;
    x11::clipboard chosen;  // the selected text

    x11::dragging dragging;

    // For the display's thread:
    const connection& link() const { return *connection_; }
    gui::input_sink& sink() const { return sink_; }
    pointers pointer_shapes;
    x11::input_method input_method;
    x11::session session;
    std::optional<assistance> readers;  // started some time after the first window
    xcb_window_t leader() const { return leader_; }
    bool managed() const { return managed_; }  // there is a window manager
    void after_start(loop::job);  // runs it when the first window has been open for a while, or at once
    xcb_timestamp_t user_time() const { return user_time_; }
    bool is_left() const;                     // the user works in another program
    void note_work() { works_here_ = true; }  // call it for a press or a drop on one of our windows
    // Returns the window that gets the focus after this one: the one that the program wants, else the owner.
    const toplevel* next_after(const toplevel&, HWND owner) const;
    void move_focus(xcb_window_t to);  // the program has asked for it
    // Called when a window closes. Unless the program has moved the focus before, the window manager chooses.
    void leave_focus(const toplevel&);
    std::string take_startup_id() { return std::exchange(startup_id_, {}); }

    void add(toplevel&);
    void tell_owned(const toplevel& owner);
    void remove(toplevel&);
    toplevel* find(HWND) const;
    void grab_for(toplevel&, bool grab);
    void grab_again();  // grabs the pointer for the latest popup that wants it
    void move_pointer(draw::point on_screen);

  private:
    std::function<void(xcb_window_t, std::u16string)> typed(gui::input_kind);
    x11::clipboard::bytes chosen_text();
    void handle(event);
    bool handle_shared(const xcb_generic_event_t&);
    void take_input(const xcb_generic_event_t&);
    void key(const xcb_key_press_event_t&);
    void button(const xcb_button_press_event_t&);
    void motion(const xcb_motion_notify_event_t&);
    void crossing(const xcb_enter_notify_event_t&);
    void focus(const xcb_focus_in_event_t&);
    void note_user(xcb_timestamp_t);
    bool is_moving_focus() const;
    // Returns the window that has the focus when the display has done all that was asked.
    xcb_window_t latest_focus() const;
    bool is_chosen(xcb_window_t);
    gui::input input_of(gui::input_kind, toplevel&, const xcb_key_press_event_t&);
    gui::input key_of(gui::input_kind, const xcb_key_press_event_t&);
    std::uint32_t ticks(xcb_timestamp_t);
    void complete_by_pen(gui::input&, xcb_timestamp_t);
    void watch_pens();
    void find_manager();
    void test_memory();
    void forget_memory();
    void lose();
    toplevel* find(xcb_window_t) const;

    keyboard keyboard_;
    offered_keys offered_keys_;
    pens pens_;
    xcb_window_t leader_ = XCB_WINDOW_NONE;
    bool managed_ = false, lost_ = false, reads_in_place_ = false, has_started_ = false;
    std::uint8_t memory_event_ = 0;
    std::unordered_map<xcb_window_t, toplevel*> windows_;
    std::vector<toplevel*> grabs_;  // latest last
    std::bitset<256> down_;         // keys that are down
    xcb_window_t focused_ = XCB_WINDOW_NONE;
    std::vector<xcb_window_t> next_focus_;  // asked for by the program, without an event yet
    std::uint32_t asked_at_ = 0, unfocused_at_ = 0;
    bool works_here_ = false;  // the user has worked here since the focus went away
    bool lock_on_ = false;     // as the last press of a lock key left it
    xcb_timestamp_t user_time_ = XCB_CURRENT_TIME;
    std::optional<std::uint32_t> clock_difference_;
    std::string startup_id_;
    std::vector<loop::job> after_start_;

    std::mutex chosen_lock_;
    std::string chosen_text_;
    std::atomic<std::uint64_t> pointer_{0};
    std::atomic<bool> asking_pointer_{false};
    std::atomic<std::uint8_t> modifiers_{0};
};

}  // namespace x11
