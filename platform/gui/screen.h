// What a screen gives: surfaces for top-level windows, monitors, pointers, the clipboard. There is one in
// memory, and one for X11 in a shared object of its own, `screenx11`, which is opened with the first window.
//
// The window layer decides, the display follows: a surface is told place, title and state, and nothing here
// waits for the display. What the user does comes as `input`, from a thread of the screen's own, through
// `input_sink`, and is posted to the thread that owns the window. That thread alone uses the surface.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "draw/geometry.h"
#include "draw/picture.h"
#include "win/types.h"

namespace gui {

enum class surface_kind {
    window,  // has a frame, an entry in the task list
    dialog,  // has a frame, belongs to its owner
    tool,    // has a small frame, belongs to its owner
    bare,    // no frame, but managed like a window
    popup,   // menus, tips, open lists: no frame, above all, never active
};

enum class surface_state { hidden, normal, iconic, maximised };

struct surface_request {
    HWND window = nullptr;  // gets the surface's input
    surface_kind kind = surface_kind::window;
    HWND owner = nullptr;
    draw::rectangle place;  // in logical pixels, on the screen, without the frame
    bool resizable = false, minimise = false, maximise = false, closable = true;
};

class surface {
  public:
    virtual ~surface() = default;

    // Premultiplied ARGB, row by row without gaps. A new size may give other memory with other content.
    virtual std::span<std::uint32_t> pixels() = 0;
    virtual draw::size area() const = 0;  // in pixels of the surface: the logical size times the scale
    virtual double scale() const = 0;
    virtual void present(const draw::region& changed) = 0;  // in pixels of the surface

    // Sets the size of `pixels` at once. The code that handles a `placed` or `rescaled` input calls this with
    // the same rectangle, and the display is then asked for nothing.
    virtual void place(draw::rectangle on_screen) = 0;
    virtual void show(surface_state state, bool activate) = 0;
    virtual void activate() = 0;
    virtual void stack_behind(HWND other) = 0;  // HWND_TOP, HWND_BOTTOM or a window
    virtual void title(std::u16string_view text) = 0;
    virtual void icon(std::shared_ptr<const draw::picture>) = 0;  // null: none
    virtual void modal(bool is_modal) = 0;
    virtual void topmost(bool is_topmost) = 0;
    virtual void least_size(draw::size inner) = 0;
    virtual void opacity(double part) = 0;
    virtual void pointer(int stock) = 0;  // an IDC_ number; 0 hides it
    virtual void pointer(const draw::picture& picture, draw::point hot_spot) = 0;
    // Lets a popup take all clicks on the display, also those outside of this program, until it is gone.
    virtual void grab_pointer(bool grab) = 0;
    // Where text is typed, for the input method; empty when the focus takes no text.
    virtual void text_place(std::optional<draw::rectangle> on_surface) = 0;
};

// What a drop does with the dragged data.
enum class drop_effect : std::uint8_t { none, copy, move, link };

// Returns the effect that the user asks for by the keys that are held, MK_ numbers.
constexpr drop_effect effect_of_keys(std::uint32_t keys) {
    constexpr std::uint32_t shift = 4, control = 8;
    if (!(keys & control)) return drop_effect::move;
    return keys & shift ? drop_effect::link : drop_effect::copy;
}

enum class input_kind : std::uint8_t {
    pointer_moved,
    pointer_left,
    button_down,
    button_up,
    wheel,
    key_down,
    key_up,
    text,       // typed, or committed by the input method
    composing,  // the input method's unfinished text
    activated,  // the display gave the window the focus
    deactivated,
    placed,           // moved or resized by the user or the window manager
    rescaled,         // resized, because the size of a logical pixel has changed
    state,            // made an icon, maximised, restored; `place` is that of the normal window, if known
    close,            // the user wants the window closed
    exposed,          // the display lost the window's content
    session_end,      // the desktop's session wants to end: ask the program, then call answer_session_end
    session_over,     // all programs have agreed: this one ends
    session_goes_on,  // a program has refused
    display_lost,
    reader,  // the desktop says that a screen reader is in use
    // Data is dragged over the window, and `effect` is wanted. `answer_drag` answers all but dragged_away.
    dragged_over,
    dragged_away,
    dropped,
    // For a drag from this program: what a drop would do now, and what the drag has done in the end.
    drag_answered,
    drag_ended,
};

enum class pointing : std::uint8_t { mouse, pen, eraser };  // eraser: the other end of a pen

// Where the pointer was, as exactly as its device tells.
struct pen_point {
    double x = 0, y = 0;  // on the screen, in logical pixels; whole numbers are the edges of pixels
    int pressure = 0;     // of a pen, up to 32767
};

struct input {
    input_kind kind = input_kind::pointer_moved;
    HWND window = nullptr;   // the window whose surface the input came to
    std::uint32_t time = 0;  // milliseconds, of the clock of GetTickCount
    draw::point on_screen;   // logical pixels
    // The pointer's path since the input before, up to this place. Empty: only `on_screen` is known.
    std::vector<pen_point> way;
    pointing device = pointing::mouse;
    std::uint8_t button = 0;     // 1 left, 2 right, 3 middle
    std::uint8_t modifiers = 0;  // MK_ numbers of keys and buttons that are down, and `modifier_` numbers
    std::int32_t wheel = 0;      // 120 for a step; above 0: upwards
    bool wheel_across = false;
    std::uint16_t key = 0;  // VK_ number
    std::uint16_t scan_code = 0;
    bool repeated = false;
    bool is_chosen = false;  // `activated` by the user: the program has not asked for it
    // What the key types, with Ctrl the control character; or the input method's text. Empty for dead keys.
    std::u16string text;
    draw::rectangle place;
    surface_state new_state = surface_state::normal;
    drop_effect effect = drop_effect::none;
};
inline constexpr std::uint8_t modifier_alt = 0x20, modifier_caps_lock = 0x40, modifier_num_lock = 0x80;

// A key in the display's own numbers, before it is translated for a program.
struct display_key {
    bool is_press = false, is_text = false;
    std::uint32_t symbol = 0, code = 0, modifiers = 0, time = 0;
    std::string name;  // the letter that the key types, else the display's name for it
};
using key_answer = std::function<void(bool keeps)>;

// Implemented by the layer above. Called on the screen's thread; never waits.
class input_sink {
  public:
    virtual void take(input&& what) = 0;
    // Offers a key to the screen reader, which answers on any thread, or never. A key that it keeps is no
    // input. False: there is no reader.
    virtual bool offer(const display_key&, key_answer) { return false; }
    // Returns the data that this program has offered by `screen::offer`, for another program that wants it.
    virtual std::vector<std::byte> clipboard_data(std::string_view kind) = 0;
    // Returns the data that is dragged from this program.
    virtual std::vector<std::byte> dragged_data(std::string_view) { return {}; }

  protected:
    ~input_sink() = default;
};

struct monitor {
    draw::rectangle whole, work;  // in logical pixels; `work` excludes panels and docks
    bool primary;
};

class screen {
  public:
    virtual ~screen() = default;
    virtual std::unique_ptr<surface> open(const surface_request& request) = 0;
    virtual std::vector<monitor> monitors() = 0;
    virtual double scale() const = 0;  // pixels of the display for a logical one
    virtual draw::point pointer_place() = 0;
    virtual std::uint8_t modifiers() = 0;  // as they are now
    virtual void move_pointer(draw::point on_screen) = 0;
    virtual void beep() = 0;
    virtual std::uint32_t double_click_time() const = 0;
    // A key that follows another within these milliseconds is not meant for a window that has just opened.
    virtual std::uint32_t typing_pause() const { return 500; }
    virtual std::uint32_t caret_blink_time() const { return 500; }  // from on to off; 0: it does not blink
    // The clipboard. Kinds are media types, such as "text/plain;charset=utf-8" and "image/png".
    virtual void offer(std::vector<std::string> kinds) = 0;  // empty: gives the clipboard up
    virtual std::vector<std::string> offered() = 0;          // the kinds that the clipboard's owner offers
    virtual std::optional<std::vector<std::byte>> fetch(const std::string& kind) = 0;
    // The text that is chosen, here or in another program. The middle button pastes it.
    virtual void choose(std::string text) = 0;
    virtual std::string chosen() = 0;
    // The media types and the data that any program drags over a window of this one.
    virtual std::vector<std::string> dragged() = 0;
    virtual std::optional<std::vector<std::byte>> fetch_dragged(const std::string& kind) = 0;
    // Tells what a drop would do where the pointer was last or, with `is_dropped`, what the drop has done.
    // Until a window answers, its last answer counts.
    virtual void answer_drag(HWND window, drop_effect effect, bool is_dropped) = 0;
    // Drags from a window, as long as the left button is down. `drag_ended` follows in any case.
    virtual void drag(HWND from, std::vector<std::string> kinds) = 0;
    virtual void cancel_drag() = 0;
    // The program ends: leaves the clipboard's data to the desktop, so that it can still be pasted.
    virtual void keep_clipboard() {}
    virtual void answer_session_end(bool may_end) = 0;
    virtual std::string name() const = 0;  // "memory", "x11"
};

// What `screenx11` exports as `ov_open_screen`: null, with the reason, when there is no display.
using open_screen_function = screen* (*)(input_sink& sink, std::u16string& why_not);

}  // namespace gui
