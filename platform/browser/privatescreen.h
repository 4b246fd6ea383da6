// The invisible screen on which the engine draws: an X server in memory. The pixels of its windows come from
// there, also of covered ones, and the pointer's input goes there. Only the engine's thread uses it.
#pragma once

#include <xcb/damage.h>
#include <xcb/xcb.h>
#include <xcb/xfixes.h>

#include <cstdint>
#include <cstdlib>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "draw/geometry.h"
#include "draw/picture.h"
#include "shr/watchedprogram.h"

namespace browser {

struct freed {
    void operator()(void* answer) const { std::free(answer); }
};
template <class Answer>
using answer_of = std::unique_ptr<Answer, freed>;

struct private_window {
    draw::rectangle place;
    std::string title;
    bool is_popup = false, is_shown = false;
};

// Gets the events of the screen. Pixels come row by row without gaps, and are opaque.
class screen_watcher {
  public:
    virtual void titled(std::uint32_t window, const std::string& title) = 0;
    virtual void painted(std::uint32_t window, const private_window&, const draw::rectangle& part,
                         std::span<const std::uint32_t> pixels) = 0;
    virtual void closed(std::uint32_t window) = 0;
    virtual void pointer(std::shared_ptr<const draw::picture> shape, draw::point hot_spot) = 0;
    virtual void copied(const std::string& text) = 0;
    // Called when programs have handled what the pointer did before the call of `ask` with this number.
    virtual void caught_up(std::uint32_t number) = 0;

  protected:
    ~screen_watcher() = default;
};

class private_screen {
  public:
    // Null when the X server is not installed or does not start. The folder gets the server's key file, which
    // keeps other users of the machine out.
    static std::unique_ptr<private_screen> start(const std::string& folder, draw::size pixels,
                                                 screen_watcher& watcher);
    ~private_screen();
    private_screen(const private_screen&) = delete;
    private_screen& operator=(const private_screen&) = delete;

    // Returns the changes of the environment for programs that use this screen; a name alone removes its
    // variable.
    std::vector<std::string> environment() const;
    int descriptor() const { return xcb_get_file_descriptor(connection_); }
    // Sends the requests. True when their answers have brought events, of which the descriptor doesn't tell.
    [[nodiscard]] bool send();
    // Returns false when the X server has ended.
    [[nodiscard]] bool take_events();

    void place(std::uint32_t window, const draw::rectangle& where);
    void raise(std::uint32_t window);
    void point_at(draw::point where);
    // Moves the pointer away from all windows of programs.
    void point_away();
    void press(int button, bool down);
    void turn_wheel(int steps, bool across);
    // Sets the modifier keys for the pointer's input. Programs get no key events from it.
    void hold(bool shift, bool control, bool alt);
    // Presses a key in menus and dialogs. Only keys that these use are known.
    void press_key(std::uint16_t key, bool shift, bool control);
    // Types a text into a dialog. False when `caught_up` will tell that the dialog has taken it.
    bool type(const std::u16string& text, std::uint32_t number);
    // Chooses the window that gets keys.
    void focus(std::uint32_t window);
    void ask(std::uint32_t window, std::uint32_t number);
    void end(std::uint32_t window);
    void offer(std::string text);

  private:
    struct tracked : private_window {
        xcb_pixmap_t pixels = 0;
        xcb_damage_damage_t damage = 0;
        bool is_changed = false, is_resized = false;
    };

    explicit private_screen(screen_watcher& watcher) : watcher_(watcher) {}
    bool connect(const std::string& key);
    bool prepare();
    void track(xcb_window_t window);
    void show(xcb_window_t window, tracked&);
    void name_pixels(xcb_window_t window, tracked&);
    void forget(xcb_window_t window);
    void read_title(xcb_window_t window);
    void read_pointer();
    void take(const xcb_generic_event_t&);
    void take_configured(const xcb_configure_notify_event_t&);
    void fetch(xcb_window_t window, tracked&);
    void tell(std::uint32_t window, const char* what, std::uint32_t number);
    void tap(std::uint32_t symbol, bool shift, bool control);
    void ask_clipboard();
    void read_clipboard(const xcb_selection_notify_event_t&);
    void read_clipboard_piece();
    void put_text(xcb_window_t window, xcb_atom_t name, xcb_atom_t type);
    void answer_clipboard(const xcb_selection_request_event_t&);
    std::vector<std::byte> property(xcb_window_t window, xcb_atom_t name, bool takes, xcb_atom_t* type);
    xcb_atom_t atom(const char* name);
    template <class Event>
    static const Event& as(const xcb_generic_event_t& event) {
        return reinterpret_cast<const Event&>(event);
    }

    screen_watcher& watcher_;
    std::unique_ptr<shr::watched_program> server_;
    std::string display_, key_file_;
    xcb_connection_t* connection_ = nullptr;
    xcb_window_t root_ = 0, own_ = 0;
    std::uint8_t first_damage_event_ = 0, first_fixes_event_ = 0;
    answer_of<xcb_generic_event_t> next_event_;
    std::map<xcb_window_t, tracked> windows_;
    xcb_xfixes_region_t changed_ = 0;

    // The shared memory into which the X server writes pixels.
    std::uint32_t segment_ = 0;
    std::uint32_t* memory_ = nullptr;
    std::size_t room_ = 0;

    std::map<std::string, xcb_atom_t> atoms_;
    std::string offered_, arriving_;
    bool arrives_in_pieces_ = false;
    struct private_key {
        xcb_keycode_t code;
        bool is_shifted;
    };
    std::map<std::uint32_t, private_key> keys_;  // by their symbol
    std::uint32_t typed_ = 0;
    bool is_away_ = false;  // the pointer was moved away from all windows
    std::uint8_t held_ = 0;
};

}  // namespace browser
