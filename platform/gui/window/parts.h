// What this layer keeps of each window and each thread, and how its files reach it.
//
// Place, style and relations of a window stand in the table of `win/desk.h`, since every thread may ask for
// them: they are read and written under its lock, for a few instructions. All else belongs to the window's
// thread alone and needs no lock. No lock is held while a message is sent, and nothing read before counts
// after it: the procedure may have destroyed any window. So functions here take and keep numbers of windows,
// and look again.
//
// Places: "outer" is the whole window, "inner" what is left for its content and children; comments tell from
// which corner they count. A child's outer area counts from its parent's inner corner.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "draw/picture.h"
#include "gui/control.h"
#include "gui/controls/typeahead.h"
#include "gui/framebar.h"
#include "gui/pen.h"
#include "gui/screen.h"
#include "gui/theme/scrollbar.h"
#include "gui/window.h"
#include "win/desk.h"
#include "win/thread.h"

namespace gui {

struct accessible;
struct waiting_input;

class drop_target;

struct scroll_bar {
    theme::scroll_range range;
    int dragged = 0;  // where the thumb is while it is dragged
    bool enabled = true;
};

// Something drawn above all windows of a surface. Its place is on the screen.
struct floating {
    draw::rectangle area;
    std::shared_ptr<const draw::picture> picture;  // null: an outline
    std::function<void(draw::painter&)> draws;  // draws in place of the picture; the origin is the screen's
};

// A picture that only the next pass paints.
struct painted_once {
    draw::rectangle area;  // counted from the inner corner
    std::shared_ptr<const draw::picture> picture;
};

struct pointer_shape {
    int stock = 0;
    std::shared_ptr<const draw::picture> picture;
    draw::point hot_spot;

    bool given() const { return stock || picture; }
};

// What only top-level windows have.
struct top_part {
    std::shared_ptr<surface> shown;  // null until the window is shown for the first time
    surface_request request;         // with which `shown` was opened
    draw::region invalid;            // counted from the outer corner
    HWND last_focus = nullptr;       // had the focus when this window was last active
    std::shared_ptr<const draw::picture> icon;
    std::vector<HWND> disabled;  // the windows that this one has disabled, while it is modal
    std::vector<const floating*> above;
    pointer_shape pointer;    // as the surface shows it
    draw::rectangle refused;  // the outer area that the display wanted last and did not get
    bool modal = false;
    bool painting = false;  // a pass is under way, so the surface keeps its size
};

struct part final : win::window_part {
    ~part() override;

    // Guarded by the lock of the table of windows.
    draw::rectangle inner;  // counted from the outer corner

    // For the window's thread alone.
    draw::rectangle normal;  // outer area before the window became an icon or maximised
    look its_look;
    bool has_look = false;
    bool was_maximised = false;      // before the window became an icon
    bool hidden_with_owner = false;  // its owner has become an icon
    bool active_caption = false;     // as told by WM_NCACTIVATE
    bool redraws = true;             // as told by WM_SETREDRAW
    std::uint32_t wanted_bars = 0;   // WS_HSCROLL, WS_VSCROLL; the style has those that show
    bool shows_when_made = false;
    bool placed = false;  // the window has been told its first size and place
    pointer_shape pointer;
    std::array<scroll_bar, 3> bars;  // SB_HORZ, SB_VERT, SB_CTL
    control* object = nullptr;
    std::shared_ptr<frame_bar> bar;
    int bar_height = 0;
    std::unique_ptr<top_part> top;
    std::u16string tip;  // see tips.h
    std::vector<painted_once> once;
    std::shared_ptr<drop_target> drops;
};

inline part* part_of(HWND window) { return static_cast<part*>(win::part_of(window)); }
// Returns null for children, too.
inline top_part* top_part_of(HWND window) {
    part* const found = part_of(window);
    return found ? found->top.get() : nullptr;
}

// The latest press of a button of the pointer.
struct click {
    HWND window = nullptr;
    std::uint8_t button = 0;
    std::uint32_t time = 0;
    draw::point place;
};

// The part of a frame or a scroll bar that the pointer holds until the button is released.
struct held_frame {
    HWND window = nullptr;
    int hit = 0;
    draw::point from;       // place of the press, on the screen
    draw::rectangle outer;  // the window, or the scroll bar's thumb, at the press
    int bar = 0;
    theme::scroll_part part = theme::scroll_part::none;
    bool inside = true;  // the pointer is still over what was pressed
    std::uintptr_t timer = 0;
};

struct paint_pass;

// Takes keys and the pointer's input before any window gets them, such as an open menu.
class input_taker {
  public:
    virtual ~input_taker() = default;
    virtual HWND owner() const = 0;
    virtual HWND window() const = 0;  // where the user works
    // Whether the windows get this input as if there were no taker.
    virtual bool lets_pass(const input&) { return false; }
    // Whether the taker stays when menus open above it, and goes on after them.
    virtual bool stays_below_menus() const { return false; }
    // Returns the taker that goes on after this one.
    virtual std::shared_ptr<input_taker> below() const { return nullptr; }
    // Whether this window must know of all presses as long as it is open.
    virtual bool holds_pointer(HWND) const { return false; }
    // Whether the taker wants this input. Other input closes it, and then goes where it would have gone.
    virtual bool wants(const input& what) const = 0;
    virtual void take(const input& what) = 0;
    virtual void close() = 0;
    // Called when another window becomes active, or the taker's own can't be used; the user may come back.
    virtual void leave() { close(); }
};

struct thread_state final : win::thread_part {
    HWND active = nullptr, focus = nullptr, capture = nullptr;
    std::uint64_t asked_for_active = 0;  // number of the latest input when the program activated a window

    HWND under_pointer = nullptr;  // the window that was told last that the pointer is over it
    bool inside = true;            // the pointer is over the inner area of `under_pointer`
    HWND pointer_top = nullptr;    // the window whose surface got the pointer's input last
    bool looks_again = false;      // an input of the kind `looks_again` is waiting
    draw::point pointer;
    std::uint8_t modifiers = 0;            // as in `input`
    std::array<std::uint8_t, 256> keys{};  // 0x80: down, 1: a lock key that is on
    pen_moves moves;
    click last_click;
    // The latest key message that was taken, and the text that the key types.
    std::uint32_t key_time = 0;
    std::uintptr_t key = 0;
    std::u16string key_text;
    std::uint16_t menu_key = 0;  // Alt or F10 was pressed alone, and is not yet released
    HWND opened = nullptr;  // a window that a timer has opened, and that gets the focus when the user pauses
    letter_search search;
    paint_pass* pass = nullptr;
    std::shared_ptr<input_taker> taker;
    std::vector<std::pair<HWND, std::function<void()>>> after_press;  // see pointers.h
    std::vector<std::pair<HWND, std::function<void()>>> when_left;    // see typing.h
    held_frame held;
    int hot_frame = 0;  // the part of the frame under the pointer
    bool told_reader = true;

    HWND dragged_over = nullptr;  // the window that takes drops under the pointer
    drop_effect drop_answer = drop_effect::none;
    bool drags = false;
    std::optional<drop_effect> drag_result;
    std::function<void()> show_taken_drag;  // shows that the data would be taken, in place of the arrow

    HWND sized = nullptr;  // the window whose frame the user drags
    std::uintptr_t sizing_timer = 0;

    HWND caret_window = nullptr;
    draw::rectangle caret;
    std::uintptr_t caret_timer = 0;
    bool caret_on = false;
};
thread_state& mine();

// Tells the takers to leave, from the innermost on, while `is_meant` returns true. Ends at one that stays.
template <class Meant>
void leave_takers(Meant is_meant) {
    for (auto taker = mine().taker; taker && is_meant(*taker);) {
        taker->leave();
        taker = mine().taker == taker ? nullptr : mine().taker;
    }
}

// Codes of WM_NCHITTEST for borders; those for programs are in `numbers.def`.
enum : int { HTLEFT = 10, HTBOTTOMRIGHT = 17, HTBORDER = 18 };
inline constexpr int WMSZ_BOTTOMRIGHT = 8;

// What is known of one window, read under one lock.
struct facts {
    HWND window = nullptr;  // null: no such window, or one for messages only
    HWND parent = nullptr;  // null when the window is no child
    HWND owner = nullptr;
    std::uint32_t style = 0, extended_style = 0, class_style = 0;
    std::uint32_t thread = 0;
    draw::rectangle outer;  // in its parent, or on the screen
    draw::rectangle inner;  // counted from the outer corner

    explicit operator bool() const { return window != nullptr; }
    bool has(std::uint32_t bits) const { return (style & bits) == bits; }
};
facts facts_of(HWND window);
bool is_mine(HWND window);  // a window of the calling thread

inline draw::rectangle as_rectangle(const RECT& area) {
    return {area.left, area.top, area.right, area.bottom};
}
inline RECT as_rect(const draw::rectangle& area) { return {area.left, area.top, area.right, area.bottom}; }

// Two numbers of 16 bits, as messages have them.
constexpr LPARAM pack(int low, int high) {
    return static_cast<LPARAM>(static_cast<std::uint32_t>(high) << 16 |
                               (static_cast<std::uint32_t>(low) & 0xFFFF));
}
constexpr draw::point unpack(LPARAM both) {
    return {static_cast<std::int16_t>(both), static_cast<std::int16_t>(both >> 16)};
}

// Adds and removes bits of the style. It takes `win::the_desk().lock` itself.
void change_style(HWND window, std::uint32_t add, std::uint32_t remove);

// Returns the top-level window around this one, or itself.
HWND top_of(HWND window);

// geometry.cpp
struct edges {
    int left = 0, top = 0, right = 0, bottom = 0;

    draw::rectangle inside(const draw::rectangle& area) const {
        return {area.left + left, area.top + top, area.right - right, area.bottom - bottom};
    }
};
edges frame_of(std::uint32_t style, std::uint32_t extended_style);  // borders and caption
// What the display draws around a window. Children and bare windows have none.
edges display_frame_of(const facts&);
draw::rectangle bar_area(const facts&, int bar);          // of a scroll bar, counted from the outer corner
draw::rectangle default_inner(const facts&, draw::size);  // counted from the outer corner

// framebar.cpp
int measure_frame_bar(const facts&, int outer_width);  // returns its height
draw::rectangle frame_bar_place(const facts&);         // counted from the outer corner
std::shared_ptr<frame_bar> frame_bar_of(HWND window);

// geometry.cpp
// Areas on the screen. A `win::window` may only be passed while `win::the_desk().lock` is held.
draw::rectangle outer_on_screen(const win::window&);
draw::rectangle inner_on_screen(const win::window&);
draw::rectangle outer_on_screen(HWND);
draw::rectangle inner_on_screen(HWND);
// The outer area in the parent, counted from the left, also where a mirrored parent counts from the right.
draw::rectangle seen_outer(const win::window&);

// place.cpp
bool place_window(WINDOWPOS& wish);                 // as SetWindowPos, on the window's thread
inline constexpr std::uint32_t new_state = 0x8000;  // SWP_ flag: becomes an icon, maximised or normal
void measure(HWND window);                          // finds the inner area by WM_NCCALCSIZE
void tell_size_and_place(HWND window);
// The default answer to WM_WINDOWPOSCHANGED: sends WM_MOVE and WM_SIZE.
void answer_changed_place(HWND window, const WINDOWPOS& done);

// order.cpp
std::vector<HWND> owned_by(HWND owner);  // lowest first
bool is_front(HWND behind);  // whether SetWindowPos takes `behind` for a place in front, not behind others
// Returns false when the window stands there already.
bool change_order(const facts& window, HWND behind, std::uint32_t how);

// states.cpp
void restore_as(HWND window, std::uint32_t state);  // 0, WS_MINIMIZE or WS_MAXIMIZE
MINMAXINFO limits_of(HWND window);
draw::rectangle icon_place(HWND parent, int number);  // for icons inside of a window, numbered from 0

// surfaces.cpp
bool is_popup(const facts& window);  // an open list, a menu, a tip: never active
void show_surface(HWND window, bool show, bool activates);
void tell_surface_place(HWND window);  // also tells a changed frame

// active.cpp
enum class reason { call, click, display, closing };
bool activate(HWND window, reason why);
void take_default_focus(HWND window);  // as WM_ACTIVATE does by default
bool forget_foreground(HWND window);   // false when another window is in front
bool is_in_other_program();            // whether the user has left for another program
// Takes the focus from the window that has it, so that none has it until `window` gets it. False when a
// script has set it elsewhere meanwhile.
bool leave_focus_for(HWND window);
// Activates another window when this one is hidden or destroyed.
void leave_active(HWND window);
// Ends what a disabled or hidden window holds, such as the pointer. It keeps the focus, but gets no keys.
void let_go(HWND window);
bool is_barred(HWND top);  // disabled, or behind a modal window, though the program may have enabled it since
bool lies_in(HWND outer, HWND window);  // whether `window` is `outer` or inside of it
HWND window_around(HWND control);       // typing.cpp: the sheet or top-level window around the control
void raise_modal_over(HWND disabled);

// paint.cpp
void paint_pass_for(HWND top);
void invalidate_on_screen(HWND top, const draw::rectangle& area);
void paint_ground(HWND top);  // frame and background at once, when the window is first shown
void invalidate_outer(HWND window);
void invalidate_part(HWND window, const draw::rectangle& area);  // counted from the outer corner

// input.cpp
HWND window_at(draw::point on_screen, HWND top, int& hit);
int hit_test(HWND window, draw::point on_screen);
void look_under_pointer_again();  // another window may be there now

// frame.cpp: borders and captions
void paint_frame(HWND window);
int hit_test_frame(const facts&, draw::point from_outer);
void press_frame(HWND window, int hit, draw::point on_screen);
void invalidate_frame(HWND window);
void release_held();

// scrollbars.cpp. For a scroll bar that is a control, `bar` is SB_CTL.
theme::scroll_layout bar_layout(HWND window, int bar);  // counted from the outer corner
void paint_bar(draw::painter& on, HWND window, int bar);
void press_bar(HWND window, int bar, draw::point on_screen);
void drag_bar(draw::point on_screen, bool released);

// defaults.cpp
std::intptr_t answer(HWND window, std::uint32_t message, std::uintptr_t first, std::intptr_t second);
// Returns the background colour of a window's look, else that of its class; nothing when what lies below
// shows.
std::optional<draw::colour> ground_of(HWND window);

// reader.cpp: what screen readers are told
void describe(HWND window, accessible& what, std::intptr_t part);
void tell_reader();  // something may have changed where the user works

// pointer.cpp
void show_pointer(HWND window, int hit);
void paint_floating(draw::painter& on, HWND top);

// caret.cpp
void paint_caret(draw::painter& on, HWND window);

// ribbon/keys.cpp: takes keys that no window has taken, which may lead to a ribbon bar. The menu key comes
// with the letter that was pressed with it, or 0. False when there is no bar for the key.
bool give_key_to_ribbon(HWND window, std::uintptr_t key, char16_t letter = 0);

// frames/sheetholder.cpp: called when a child is destroyed, which may be a sheet
void forget_sheet(HWND parent, HWND child);

// control.cpp
std::span<const WNDCLASSEXW> control_classes();
void tell_control_changed(HWND window);
void tell_control_composing(HWND window, std::u16string_view text);

// The layer's own messages. Any program may send them, so they carry nothing that could do harm.
enum : std::uint32_t {
    own_call = win::first_layer_message,  // runs the waiting call of this number
    own_invalidate,                       // left and top, right and bottom of an inner area, 32 bits each
};

// Runs a call on the thread of a window, and waits for it.
void run_on_thread_of(HWND window, const std::function<void()>& call);
// Runs a call later on the thread of a window, without waiting. It is dropped with the window.
bool post_call(HWND window, std::function<void()> call);
void run_waiting_call(std::uintptr_t number);
// Runs a call on the thread of a window and returns its result, or 0 when there is no such window.
template <class Call>
auto on_thread_of(HWND window, Call call) -> decltype(call()) {
    if (is_mine(window)) return call();
    decltype(call()) result{};
    run_on_thread_of(window, [&] { result = call(); });
    return result;
}

screen* the_screen();  // null when there is none
screen* open_screen();

}  // namespace gui
