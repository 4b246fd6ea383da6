// Input on its way from the screen to messages.
//
// The screen's thread puts it into the queue of the thread that owns the surface. There it gets its window
// when it is taken: by capture, by what is enabled, by what lies under the pointer or has the focus at that
// moment. Taking it also does what comes with it: another window becomes active, the pointer gets its shape,
// the window that the pointer has left is told. Input that is no message, such as a window moved by the user,
// is handled on the spot.
#include <algorithm>

#include "gui/keys.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr int near_enough = 2;                   // pixels between the two presses of a double click
constexpr std::uint32_t double_clicks = 0x0008;  // class style
enum mouse_activate : LRESULT { and_take = 1, and_drop, not_and_take, not_and_drop };

// The desktop's session wants to end: every thread with windows is asked, the last one answers.
struct session_poll {
    std::atomic<bool> agreed{true};
    ~session_poll() { the_screen()->answer_session_end(agreed); }
};

struct waiting_input final : win::raw_input {
    explicit waiting_input(input&& what, std::shared_ptr<session_poll> poll = nullptr)
        : what(std::move(what)), poll(std::move(poll)) {}

    static bool about_activity(const input& what) {
        return what.kind == input_kind::activated || what.kind == input_kind::deactivated;
    }
    // Of several moves the last counts, and of several changes of the active window.
    bool join(const raw_input& next) override {
        const input& later = static_cast<const waiting_input&>(next).what;
        const bool same = later.kind == what.kind && later.window == what.window;
        const bool replaces =
            same && ((later.kind == input_kind::pointer_moved && later.modifiers == what.modifiers) ||
                     later.kind == input_kind::placed || later.kind == input_kind::exposed);
        if (!replaces && !(about_activity(later) && about_activity(what))) return false;
        what = later;
        return true;
    }

    input what;
    std::shared_ptr<session_poll> poll;
};

bool is_pointer(input_kind kind) {
    return kind == input_kind::pointer_moved || kind == input_kind::button_down ||
           kind == input_kind::button_up || kind == input_kind::wheel;
}
bool is_key(input_kind kind) { return kind == input_kind::key_down || kind == input_kind::key_up; }

std::uint8_t bit_of(int button) { return button == 1 ? MK_LBUTTON : button == 2 ? MK_RBUTTON : MK_MBUTTON; }

// Keys that also stand in the number block.
bool is_extended(std::uint16_t key) {
    return (key >= VK_PRIOR && key <= VK_DOWN) || key == VK_INSERT || key == VK_DELETE || key == VK_DIVIDE ||
           key == VK_NUMLOCK || key == VK_LWIN || key == VK_RWIN || key == VK_APPS;
}

struct target {
    HWND window = nullptr;
    int hit = HTCLIENT;
};

target pointer_target(const input& what) {
    if (const HWND capture = mine().capture) return {capture, HTCLIENT};
    target found;
    found.window = window_at(what.on_screen, what.window, found.hit);
    return found;
}

bool is_double(const input& what, HWND window) {
    const click& last = mine().last_click;
    const draw::point way = what.on_screen - last.place;
    const screen* const shown_on = the_screen();
    return last.window == window && last.button == what.button && shown_on &&
           what.time - last.time <= shown_on->double_click_time() && std::abs(way.x) <= near_enough &&
           std::abs(way.y) <= near_enough;
}

// The message that a window gets, with the pointer at its present place in that window.
MSG pointer_message(const input& what, const target& to) {
    MSG message{to.window, 0,
                0,         pack(what.on_screen.x, what.on_screen.y),
                what.time, {what.on_screen.x, what.on_screen.y}};
    const bool inside = to.hit == HTCLIENT;
    std::uint32_t held = what.modifiers & ~(modifier_alt | modifier_caps_lock | modifier_num_lock);
    if (what.kind == input_kind::wheel) {
        message.message = what.wheel_across ? WM_MOUSEHWHEEL : WM_MOUSEWHEEL;
        message.wParam = static_cast<std::uint32_t>(what.wheel) << 16 | held;
        return message;
    }
    const std::uint32_t first = inside ? WM_MOUSEMOVE : WM_NCMOUSEMOVE;
    message.message = first;
    if (what.kind == input_kind::button_down) {
        held |= bit_of(what.button);
        const bool twice =
            (!inside || facts_of(to.window).class_style & double_clicks) && is_double(what, to.window);
        message.message = first + 1 + (what.button - 1) * 3 + (twice ? 2 : 0);
    } else if (what.kind == input_kind::button_up) {
        held &= ~bit_of(what.button);
        message.message = first + 2 + (what.button - 1) * 3;
    }
    message.wParam = inside ? held : static_cast<WPARAM>(to.hit);
    if (inside) {
        const draw::point place = what.on_screen - inner_on_screen(to.window).corner();
        message.lParam = pack(place.x, place.y);
    }
    return message;
}

MSG key_message(const input& what) {
    const thread_state& state = mine();
    const HWND window = state.focus ? state.focus : state.active;
    const bool alt = what.modifiers & modifier_alt, control = what.modifiers & MK_CONTROL;
    const bool up = what.kind == input_kind::key_up;
    const bool system = (alt && !control) || what.key == VK_MENU || what.key == VK_F10 || !state.focus;
    const bool was_down = up || what.repeated;
    const std::uint32_t details =
        1u | static_cast<std::uint32_t>(what.scan_code & 0xFF) << 16 |
        static_cast<std::uint32_t>(is_extended(what.key)) << 24 | static_cast<std::uint32_t>(alt) << 29 |
        static_cast<std::uint32_t>(was_down) << 30 | static_cast<std::uint32_t>(up) << 31;
    return {window,    (system ? WM_SYSKEYDOWN : WM_KEYDOWN) + (up ? 1u : 0u),
            what.key,  static_cast<LPARAM>(details),
            what.time, {what.on_screen.x, what.on_screen.y}};
}

void set_key(std::uint16_t key, bool down) {
    std::uint8_t& state = mine().keys[key & 0xFF];
    state = static_cast<std::uint8_t>(down ? state | 0x80 : state & ~0x80);
}

void take_modifiers(std::uint8_t modifiers) {
    set_key(VK_SHIFT, modifiers & MK_SHIFT);
    set_key(VK_CONTROL, modifiers & MK_CONTROL);
    set_key(VK_MENU, modifiers & modifier_alt);
    set_key(VK_LBUTTON, modifiers & MK_LBUTTON);
    set_key(VK_RBUTTON, modifiers & MK_RBUTTON);
    set_key(VK_MBUTTON, modifiers & MK_MBUTTON);
    const auto set_lock = [](std::uint16_t key, bool on) {
        std::uint8_t& state = mine().keys[key];
        state = static_cast<std::uint8_t>((state & ~1) | on);
    };
    set_lock(VK_CAPITAL, modifiers & modifier_caps_lock);
    set_lock(VK_NUMLOCK, modifiers & modifier_num_lock);
}

void take_key(const input& what) {
    thread_state& state = mine();
    const bool down = what.kind == input_kind::key_down;
    take_modifiers(what.modifiers);
    set_key(what.key, down);
    if (down && !what.repeated && what.key == VK_SCROLL) state.keys[what.key] ^= 1;
    state.key = what.key;
    state.key_time = what.time;
    state.key_text = down ? what.text : std::u16string();
}

// Tells the window that the pointer has left.
void follow_pointer(const target& to) {
    thread_state& state = mine();
    const bool inside = to.hit == HTCLIENT;
    if (state.under_pointer == to.window && state.inside == inside) return;
    const HWND left = std::exchange(state.under_pointer, to.window);
    const bool was_inside = std::exchange(state.inside, inside);
    if (left && IsWindow(left)) SendMessageW(left, was_inside ? WM_MOUSELEAVE : WM_NCMOUSELEAVE, 0, 0);
}

void tell_parents(const MSG& press, const draw::point& on_screen) {
    for (HWND child = press.hwnd; facts_of(child).parent;) {
        child = facts_of(child).parent;
        const draw::point place = on_screen - inner_on_screen(child).corner();
        SendMessageW(child, WM_PARENTNOTIFY, press.message, pack(place.x, place.y));
    }
}

// A press makes its window active, unless that window thinks otherwise. False when nobody gets the press.
bool activate_by_press(const MSG& press, const target& to) {
    const HWND top = top_of(to.window);
    if (top == mine().active) return true;
    const LRESULT answer = SendMessageW(to.window, WM_MOUSEACTIVATE, reinterpret_cast<WPARAM>(top),
                                        pack(to.hit, static_cast<int>(press.message)));
    if (answer != not_and_take && answer != not_and_drop && IsWindow(top)) {
        activate(top, reason::click);
        SetWindowPos(top, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    }
    return answer != and_drop && answer != not_and_drop;
}

// What comes with a message of the pointer. False when it is none any more.
bool take_pointer(const input& what, target& to, MSG& message) {
    thread_state& state = mine();
    take_modifiers(what.modifiers);
    state.pointer = what.on_screen;
    if (what.kind == input_kind::button_down)
        set_key(static_cast<std::uint16_t>(std::array{0, 1, 2, 4}[what.button & 3]), true);
    if (drag_frame(what)) return false;
    const bool captured = state.capture;
    if (!captured) {
        follow_pointer(to);
        if (what.kind != input_kind::wheel && IsWindow(to.window))
            SendMessageW(to.window, WM_SETCURSOR, reinterpret_cast<WPARAM>(to.window),
                         pack(to.hit, static_cast<int>(message.message)));
    }
    if (what.kind == input_kind::button_down) {
        if (!captured) {
            tell_parents(message, what.on_screen);
            if (!IsWindow(to.window) || !activate_by_press(message, to)) return false;
        }
        const bool twice = is_double(what, to.window);
        state.last_click = {twice ? nullptr : to.window, what.button, what.time, what.on_screen};
    }
    if (!IsWindow(to.window)) return false;
    const std::uint32_t number = message.message;
    message = pointer_message(what, to);
    message.message = number;
    return true;
}

// Windows that the user or the window manager has moved.
void take_place(const input& what) {
    const facts found = facts_of(what.window);
    if (!found) return;
    const edges frame = display_frame_of(found);
    const draw::rectangle outer{what.place.left - frame.left, what.place.top - frame.top,
                                what.place.right + frame.right, what.place.bottom + frame.bottom};
    if (outer == found.outer) return;
    RECT wanted = as_rect(outer);
    if (outer.area() != found.outer.area())
        SendMessageW(what.window, WM_SIZING, WMSZ_BOTTOMRIGHT, reinterpret_cast<LPARAM>(&wanted));
    const draw::rectangle agreed = as_rectangle(wanted);
    WINDOWPOS wish{what.window,
                   nullptr,
                   agreed.left,
                   agreed.top,
                   agreed.width(),
                   agreed.height(),
                   SWP_NOZORDER | SWP_NOACTIVATE};
    place_window(wish);
    SendMessageW(what.window, WM_EXITSIZEMOVE, 0, 0);
}

std::vector<HWND> own_top_windows() {
    std::vector<HWND> found;
    std::scoped_lock guard(win::the_desk().lock);
    for (const win::window* each = win::the_desk().desktop.first_child; each; each = each->next)
        if (each->part && each->thread_id == win::this_thread_id()) found.push_back(each->handle);
    return found;
}

void ask_for_end(session_poll* poll) {
    for (HWND window : own_top_windows())
        if (IsWindow(window) && !SendMessageW(window, WM_QUERYENDSESSION, 0, 0)) {
            if (poll) poll->agreed = false;
            return;
        }
}

void tell_end(bool ends) {
    for (HWND window : own_top_windows()) SendMessageW(window, WM_ENDSESSION, ends, 0);
    if (ends) PostQuitMessage(0);
}

void take_other(const input& what, session_poll* poll) {
    thread_state& state = mine();
    const bool disabled = facts_of(what.window).has(WS_DISABLED);
    top_part* const top = top_part_of(what.window);
    switch (what.kind) {
        case input_kind::pointer_left: return follow_pointer({});
        case input_kind::text:
            for (const char16_t unit : what.text) PostMessageW(state.focus, WM_CHAR, unit, 1);
            return;
        case input_kind::composing:
            SendMessageW(state.focus, own_composing, 0, reinterpret_cast<LPARAM>(&what.text));
            return;
        case input_kind::activated:
            if (disabled)
                raise_modal_over(what.window);
            else if (top)
                activate(what.window, reason::display);
            return;
        case input_kind::deactivated:
            if (state.active == what.window) activate(nullptr, reason::display);
            return;
        case input_kind::placed: return take_place(what);
        case input_kind::state:
            if (what.new_state != surface_state::hidden)
                restore_as(what.window, what.new_state == surface_state::iconic      ? WS_MINIMIZE
                                        : what.new_state == surface_state::maximised ? WS_MAXIMIZE
                                                                                     : 0);
            return;
        case input_kind::close:
            if (disabled)
                raise_modal_over(what.window);
            else
                PostMessageW(what.window, WM_SYSCOMMAND, SC_CLOSE, 0);
            return;
        case input_kind::exposed:
            if (top && top->shown)
                top->shown->present(
                    draw::rectangle{0, 0, top->shown->area().width, top->shown->area().height});
            return;
        case input_kind::session_end: return ask_for_end(poll);
        case input_kind::session_over:
        case input_kind::display_lost: return tell_end(true);
        case input_kind::session_goes_on: return tell_end(false);
        default: return;
    }
}

bool may_be_input(const win::message_filter& filter) {
    if (!filter.first && !filter.last) return true;
    return filter.first <= WM_MOUSEHWHEEL && filter.last >= WM_NCMOUSEMOVE;
}

}  // namespace

int hit_test(HWND window, draw::point on_screen) {
    return static_cast<int>(SendMessageW(window, WM_NCHITTEST, 0, pack(on_screen.x, on_screen.y)));
}

HWND window_at(draw::point on_screen, HWND window, int& hit) {
    std::vector<HWND> inside;
    {
        std::scoped_lock guard(win::the_desk().lock);
        const win::window* record = win::the_desk().find(window);
        if (!record || !record->part || (record->style & (WS_VISIBLE | WS_DISABLED)) != WS_VISIBLE)
            return nullptr;
        if (!outer_on_screen(*record).contains(on_screen)) return nullptr;
        const draw::rectangle inner = inner_on_screen(*record);
        if (inner.contains(on_screen))
            for (const win::window* child = record->first_child; child; child = child->next)
                if (seen_outer(*child).moved(inner.corner()).contains(on_screen) &&
                    child->thread_id == record->thread_id)
                    inside.push_back(child->handle);
    }
    for (HWND child : inside)
        if (HWND found = window_at(on_screen, child, hit)) return found;
    hit = hit_test(window, on_screen);
    return hit == HTTRANSPARENT ? nullptr : window;
}

win::window_layer::input_result next_input(const win::message_filter& filter, bool remove, MSG& message) {
    using result = win::window_layer::input_result;
    if (!may_be_input(filter)) return result::none;
    win::message_queue& queue = win::this_thread().queue;
    for (std::size_t place = 0; const auto waiting = queue.input(place); ++place) {
        const input& what = static_cast<const waiting_input&>(*waiting).what;
        const bool pointer = is_pointer(what.kind);
        if (!pointer && !is_key(what.kind)) {
            if (place) return result::none;  // what follows must not overtake it
            queue.drop_input(*waiting);
            take_other(what, static_cast<const waiting_input&>(*waiting).poll.get());
            return result::handled;
        }
        target to;
        if (pointer) {
            to = pointer_target(what);
            message = pointer_message(what, to);
        } else {
            message = key_message(what);
        }
        if (!message.hwnd) {
            queue.drop_input(*waiting);
            if (what.kind == input_kind::button_down && facts_of(what.window).has(WS_DISABLED))
                raise_modal_over(what.window);
            return result::handled;
        }
        if (!filter.takes(message.hwnd, message.message)) continue;
        if (!remove) return result::message;
        queue.drop_input(*waiting);
        if (!pointer) take_key(what);
        if (pointer && !take_pointer(what, to, message)) return result::handled;
        return result::message;
    }
    return result::none;
}

void add_input(input&& what) {
    const auto owner = win::find_thread(win::thread_of(what.window));
    if (owner) owner->queue.add_input(std::make_unique<waiting_input>(std::move(what)));
}

void add_input_for_all(input&& what) {
    std::vector<std::pair<std::uint32_t, HWND>> threads;
    {
        std::scoped_lock guard(win::the_desk().lock);
        for (const win::window* each = win::the_desk().desktop.first_child; each; each = each->next)
            if (each->part && std::ranges::find(threads, each->thread_id,
                                                &std::pair<std::uint32_t, HWND>::first) == threads.end())
                threads.emplace_back(each->thread_id, each->handle);
    }
    const auto poll = what.kind == input_kind::session_end ? std::make_shared<session_poll>() : nullptr;
    for (const auto& [id, window] : threads) {
        input copy = what;
        copy.window = window;
        if (const auto owner = win::find_thread(id))
            owner->queue.add_input(std::make_unique<waiting_input>(std::move(copy), poll));
    }
}

bool translate(const MSG& message) {
    thread_state& state = mine();
    if (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN) return false;
    if (state.key != message.wParam || state.key_time != message.time || state.key_text.empty()) return false;
    const std::uint32_t number = message.message == WM_KEYDOWN ? WM_CHAR : WM_SYSCHAR;
    for (const char16_t unit : std::exchange(state.key_text, {}))
        PostMessageW(message.hwnd, number, unit, message.lParam);
    return true;
}

}  // namespace gui

HWND WindowFromPoint(POINT on_screen) {
    std::vector<HWND> tops;
    {
        std::scoped_lock guard(win::the_desk().lock);
        for (const win::window* each = win::the_desk().desktop.first_child; each; each = each->next)
            if (each->part) tops.push_back(each->handle);
    }
    int hit;
    for (HWND top : tops)
        if (HWND found = gui::window_at({on_screen.x, on_screen.y}, top, hit)) return found;
    return nullptr;
}

HWND ChildWindowFromPoint(HWND parent, POINT point) {
    std::scoped_lock guard(win::the_desk().lock);
    const win::window* record = win::the_desk().find(parent);
    if (!record || !record->part) return nullptr;
    const draw::rectangle inner = static_cast<const gui::part&>(*record->part).inner;
    if (!draw::rectangle{0, 0, inner.width(), inner.height()}.contains(draw::point{point.x, point.y}))
        return nullptr;
    for (const win::window* child = record->first_child; child; child = child->next)
        if (gui::seen_outer(*child).contains(draw::point{point.x, point.y})) return child->handle;
    return parent;
}

std::int16_t GetKeyState(int key) {
    const std::uint8_t state = gui::mine().keys[static_cast<std::size_t>(key) & 0xFF];
    return static_cast<std::int16_t>((state & 0x80 ? 0xFF80 : 0) | (state & 1));
}

std::int16_t GetAsyncKeyState(int key) {
    gui::screen* const shown_on = gui::the_screen();
    const std::uint8_t now = shown_on ? shown_on->modifiers() : 0;
    const std::uint8_t bit = key == VK_SHIFT     ? MK_SHIFT
                             : key == VK_CONTROL ? MK_CONTROL
                             : key == VK_MENU    ? gui::modifier_alt
                             : key == VK_LBUTTON ? MK_LBUTTON
                             : key == VK_RBUTTON ? MK_RBUTTON
                             : key == VK_MBUTTON ? MK_MBUTTON
                                                 : 0;
    if (!bit) return GetKeyState(key) < 0 ? INT16_MIN : 0;
    return now & bit ? INT16_MIN : 0;
}

bool GetCursorPos(POINT* on_screen) {
    gui::screen* const shown_on = gui::the_screen();
    const draw::point place = shown_on ? shown_on->pointer_place() : draw::point{};
    *on_screen = {place.x, place.y};
    return shown_on != nullptr;
}

std::uint32_t GetDoubleClickTime() {
    gui::screen* const shown_on = gui::the_screen();
    return shown_on ? shown_on->double_click_time() : 500;
}
