// Input on its way from the screen to messages.
//
// The screen's thread puts input into the queue of the thread that owns the surface. Input gets its window
// when it is taken from there: by capture, by what is enabled, by what lies under the pointer or has the
// focus at that moment. Taking it also does what comes with it: another window becomes active, the pointer
// gets its shape, the window that the pointer has left is told.
#include <algorithm>
#include <array>

#include "gui/control.h"
#include "gui/controls/dropped.h"
#include "gui/cursor.h"
#include "gui/frames/sheetholder.h"
#include "gui/keys.h"
#include "gui/pointers.h"
#include "gui/tips.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

namespace {

constexpr int near_enough = 2;                   // pixels between the two presses of a double click
constexpr std::uint32_t double_clicks = 0x0008;  // class style
enum mouse_activate : LRESULT { and_take = 1, and_drop, not_and_take, not_and_drop };

bool is_click(input_kind kind) {
    return kind == input_kind::button_down || kind == input_kind::button_up || kind == input_kind::wheel;
}
bool is_pointer(input_kind kind) {
    return kind == input_kind::pointer_moved || kind == looks_again || is_click(kind);
}
bool is_key(input_kind kind) { return kind == input_kind::key_down || kind == input_kind::key_up; }

std::uint8_t bit_of(int button) { return button == 1 ? MK_LBUTTON : button == 2 ? MK_RBUTTON : MK_MBUTTON; }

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

bool knows_double_clicks(HWND window) {
    const control* const its = control_of(window);
    return facts_of(window).class_style & double_clicks && (!its || its->knows_double_clicks());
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
    // Behind the move, each button has three messages: pressed, released, pressed twice.
    const std::uint32_t first = inside ? WM_MOUSEMOVE : WM_NCMOUSEMOVE;
    message.message = first;
    if (what.kind == input_kind::button_down) {
        held |= bit_of(what.button);
        const bool twice = is_double(what, to.window) && (!inside || knows_double_clicks(to.window));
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

bool is_known(const target& to) {
    const thread_state& state = mine();
    return state.capture || (state.under_pointer == to.window && state.inside == (to.hit == HTCLIENT));
}

// Tells the previous window that the pointer has left it.
void follow_pointer(const target& to) {
    thread_state& state = mine();
    const bool inside = to.hit == HTCLIENT;
    if (state.under_pointer == to.window && state.inside == inside) return;
    const HWND left = std::exchange(state.under_pointer, to.window);
    const bool was_inside = std::exchange(state.inside, inside);
    if (left && IsWindow(left)) SendMessageW(left, was_inside ? WM_MOUSELEAVE : WM_NCMOUSELEAVE, 0, 0);
    look_for_tip(inside && IsWindow(to.window) ? to.window : nullptr);
}

void tell_parents(const MSG& press, const draw::point& on_screen) {
    for (HWND child = press.hwnd; facts_of(child).parent;) {
        child = facts_of(child).parent;
        const draw::point place = on_screen - inner_on_screen(child).corner();
        SendMessageW(child, WM_PARENTNOTIFY, press.message, pack(place.x, place.y));
    }
}

// Whether the pressed sheet has not become active, since a script has led the user back to the text `before`.
bool is_led_back(HWND pressed, HWND before) {
    const HWND around = window_around(pressed);
    const sheet_holder* const area = holder_of(around);
    return area && area->active() != around && before && mine().focus == before;
}

// Activates the pressed window, unless its answer forbids that. False when no window gets the press.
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

std::vector<pen_point> way_of(input&& what) {
    if (!what.way.empty()) return std::move(what.way);
    return {{what.on_screen.x + 0.5, what.on_screen.y + 0.5}};
}

// Does what comes with a message of the pointer, such as activating a window. False: no window gets it.
bool take_pointer(const input& what, target& to, MSG& message) {
    thread_state& state = mine();
    std::uint8_t held = what.modifiers;
    if (what.kind == input_kind::button_down) held |= bit_of(what.button);
    if (what.kind == input_kind::button_up) held &= static_cast<std::uint8_t>(~bit_of(what.button));
    take_modifiers(held);
    state.pointer = what.on_screen;
    state.pointer_top = what.window;
    state.looks_again = false;
    state.moves = {way_of(input(what)), what.device};
    if (drag_frame(what)) return false;
    const bool captured = state.capture;
    if (!captured) {
        follow_pointer(to);
        if (what.kind != input_kind::wheel && IsWindow(to.window))
            SendMessageW(to.window, WM_SETCURSOR, reinterpret_cast<WPARAM>(to.window),
                         pack(to.hit, static_cast<int>(message.message)));
    }
    if (what.kind == input_kind::button_down) {
        state.menu_key = 0;
        const win::brought_about by_user(win::count_act());
        typed_at = wrote_at = 0;
        acted_at = what.time;
        if (!captured) {
            const HWND before = state.focus;
            tell_parents(message, what.on_screen);
            if (!IsWindow(to.window) || is_led_back(to.window, before) || !activate_by_press(message, to))
                return false;
        }
        const bool twice = is_double(what, to.window);  // then a third press counts as a first one
        state.last_click = {twice ? nullptr : to.window, what.button, what.time, what.on_screen};
    }
    if (!IsWindow(to.window)) return false;
    const std::uint32_t number = message.message;
    message = pointer_message(what, to);
    message.message = number;
    return true;
}

// Closes the open list of a field at a press elsewhere, which then goes where it would have gone.
bool leave_by_press(const input& what) {
    const HWND open = mine().capture;
    auto* const dropped = what.kind == input_kind::button_down ? control_of<dropped_window>(open) : nullptr;
    if (!dropped || !dropped->opener() || outer_on_screen(open).contains(what.on_screen)) return false;
    const HWND field = dropped->opener();
    int hit = HTCLIENT;
    const HWND pressed = window_at(what.on_screen, what.window, hit);
    const auto* const its = control_of<field_with_button>(field);
    const draw::point place = what.on_screen - inner_on_screen(field).corner();
    if (its ? its->drop_button().contains(place) : pressed == field) return false;
    const win::brought_about by_press(win::count_act());
    keep_control(open, [dropped] { dropped->leave(); });
    return mine().capture != open;
}

void give_to(input_taker& taker, const waiting_input& waiting) {
    const input& what = waiting.what;
    const bool is_act = what.kind == input_kind::key_down || what.kind == input_kind::button_down;
    if (!taker.wants(what)) return taker.close();
    win::this_thread().queue.drop_input(waiting);
    const win::brought_about by_user(is_act ? win::count_act() : 0);
    thread_state& state = mine();
    state.told_reader = false;
    if (is_pointer(what.kind)) {
        take_modifiers(what.modifiers);
        state.pointer = what.on_screen;
        state.pointer_top = what.window;
        state.looks_again = false;
    } else {
        take_key(what);
        state.key_text.clear();  // the key types nothing
    }
    taker.take(what);
}

// Whether input is done with: it is for no window, or looked what is under the pointer and found no change.
bool is_for_no_window(const input& what, const target& to, const MSG& message) {
    if (!message.hwnd) {
        is_pointer(what.kind) ? follow_pointer({}) : take_key(what);
        if (what.kind == input_kind::button_down && facts_of(what.window).has(WS_DISABLED))
            raise_modal_over(what.window);
        return true;
    }
    const bool is_known_already = what.kind == looks_again && is_known(to);
    if (is_known_already) mine().looks_again = false;
    return is_known_already;
}

// The pointer may have moved on since this input was made to find out what lies below it.
void look_where_it_is(input& what) {
    what.window = mine().pointer_top;
    what.on_screen = mine().pointer;
    what.modifiers = mine().modifiers;
}

bool may_be_input(const win::message_filter& filter) {
    if (!filter.first && !filter.last) return true;
    return filter.first <= WM_MOUSEHWHEEL && filter.last >= WM_NCMOUSEMOVE;
}

}  // namespace

// Of several moves, places or changes of the active window, only the last counts.
bool waiting_input::join(const raw_input& next) {
    const input& later = static_cast<const waiting_input&>(next).what;
    const auto about_activity = [](const input& one) {
        return one.kind == input_kind::activated || one.kind == input_kind::deactivated;
    };
    const bool same = later.kind == what.kind && later.window == what.window;
    const bool moves = same && later.kind == input_kind::pointer_moved && later.modifiers == what.modifiers &&
                       later.device == what.device;
    const bool replaces =
        moves || (same && (later.kind == input_kind::placed || later.kind == input_kind::exposed ||
                           later.kind == input_kind::dragged_over));
    const bool is_over = about_activity(later) && about_activity(what) && !what.is_chosen;
    if (!replaces && !is_over) return false;
    // Drawing with a pen needs all points. The path grows in place: a busy thread may miss many moves.
    std::vector<pen_point> way;
    if (moves && later.modifiers & MK_LBUTTON) {
        way = way_of(std::move(what));
        for (const pen_point& each : way_of(input(later))) way.push_back(each);
    }
    what = later;
    if (!way.empty()) what.way = std::move(way);
    return true;
}

bool is_pressed() {
    return std::ranges::any_of(std::array{VK_LBUTTON, VK_RBUTTON, VK_MBUTTON},
                               [](int button) { return GetKeyState(button) < 0; });
}

// A script that runs at the press, or before it in the text that the user leaves, may take long, and the user
// may release the button meanwhile. A window that has captured the pointer, also for its title or scroll bar,
// would wait for that release, so it is told here.
LRESULT give_press(const MSG& press) {
    const bool is_by_hand = press.time == mine().last_click.time;  // not posted by a program
    const HWND before = mine().capture;
    const LRESULT answer = win::call_window(press.hwnd, press.message, press.wParam, press.lParam);
    const HWND holds = mine().capture;
    if (holds && holds != before && is_by_hand && !is_pressed()) {
        input release{input_kind::button_up};
        release.button = 1;
        release.on_screen = {press.pt.x, press.pt.y};
        const draw::point place = release.on_screen - inner_on_screen(holds).corner();
        if (!drag_frame(release)) SendMessageW(holds, WM_LBUTTONUP, 0, pack(place.x, place.y));
    }
    return answer;
}

std::uint32_t time_of_press() { return win::cause() ? mine().last_click.time : GetTickCount(); }

void after_press(HWND window, std::function<void()> call) {
    if (!is_pressed()) return call();
    mine().after_press.emplace_back(window, std::move(call));
}

const pen_moves& latest_pen_moves() { return mine().moves; }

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

// Whether keys wait while a script that the user has begun calls `Yield`, since it may open another window
// for them: for two seconds at most, and until the user clicks or presses Escape meanwhile.
static bool keys_wait(const win::message_filter& filter) {
    constexpr std::uint32_t patience = 2000;
    if (filter.until == win::never || !win::is_by_user() || !can_have_focus(mine().focus) ||
        !is_before(GetTickCount(), win::cause() + patience))
        return false;
    win::message_queue& queue = win::this_thread().queue;
    for (std::size_t place = 0;
         const auto each = std::static_pointer_cast<waiting_input>(queue.input(place, filter.until));
         ++place) {
        const input& what = each->what;
        const bool ends = what.kind == input_kind::button_down ||
                          (what.kind == input_kind::key_down && what.key == VK_ESCAPE);
        if (ends && is_before(win::cause(), what.time)) return false;
    }
    return true;
}

// Takes a key, which may end a search by letters in a list.
static void begin_act(const input& what) {
    take_key(what);
    if (what.kind != input_kind::key_down) return;
    win::count_act();
    const bool alt = what.modifiers & modifier_alt, control = what.modifiers & MK_CONTROL;
    const bool leads_on = what.key == VK_TAB || (what.key >= VK_PRIOR && what.key <= VK_DOWN && !alt) ||
                          (what.key == 'A' && control);  // Ctrl+A marks what was typed
    if (leads_on) rest_search();
}

win::window_layer::input_result next_input(const win::message_filter& filter, bool remove, MSG& message) {
    using result = win::window_layer::input_result;
    if (!may_be_input(filter)) return result::none;
    // All that the last input has brought about is done, so the screen reader can look.
    if (!std::exchange(mine().told_reader, true)) tell_reader();
    if (!mine().after_press.empty() && !is_pressed()) {
        for (auto& [window, call] : std::exchange(mine().after_press, {})) post_call(window, std::move(call));
        return result::handled;
    }
    const bool waits = keys_wait(filter);
    win::message_queue& queue = win::this_thread().queue;
    for (std::size_t place = 0;
         const auto waiting = std::static_pointer_cast<waiting_input>(queue.input(place, filter.until));
         ++place) {
        if (waiting->what.kind == looks_again) look_where_it_is(waiting->what);
        const input& what = waiting->what;
        const bool pointer = is_pointer(what.kind);
        // A click from before the script must not overtake the keys that were pressed before it.
        if (waits && (is_key(what.kind) || what.kind == input_kind::text || (place && is_click(what.kind))))
            continue;
        if (leave_by_press(what)) return result::handled;
        if (!pointer && !is_key(what.kind)) {
            if (place) return result::none;  // other input must not overtake the keys that wait
            queue.drop_input(*waiting);
            take_event(*waiting);
            return result::handled;
        }
        if (const auto taker = mine().taker; taker && !taker->lets_pass(what)) {
            give_to(*taker, *waiting);
            return result::handled;
        }
        target to;
        if (pointer) {
            to = pointer_target(what);
            message = pointer_message(what, to);
        } else {
            message = key_message(what);
        }
        if (is_for_no_window(what, to, message)) {
            queue.drop_input(*waiting);
            return result::handled;
        }
        if (!filter.takes(message.hwnd, message.message)) continue;
        if (!remove) return result::message;
        queue.drop_input(*waiting);
        mine().told_reader = false;
        // A note stays when the key or button that has brought it is released.
        if (what.kind == input_kind::key_down || what.kind == input_kind::button_down ||
            what.kind == input_kind::wheel)
            end_tip();
        if (!pointer) begin_act(what);
        if (pointer && !take_pointer(what, to, message)) return result::handled;
        return result::message;
    }
    return result::none;
}

void add_input(input&& what) {
    const std::uint32_t thread = win::thread_of(what.window);
    const auto owner = win::find_thread(thread);
    if (owner) owner->queue.add_input(std::make_unique<waiting_input>(std::move(what)));
}

void leave_pointer() {
    mine().pointer_top = nullptr;
    follow_pointer({});
}

void look_under_pointer_again() {
    thread_state& state = mine();
    if (!IsWindow(state.pointer_top)) state.pointer_top = nullptr;
    if (!state.pointer_top || std::exchange(state.looks_again, true)) return;
    input what{looks_again};
    what.window = state.pointer_top;
    what.time = GetTickCount();
    add_input(std::move(what));
}

}  // namespace gui

HWND WindowFromPoint(POINT on_screen) {
    int hit;
    for (const gui::facts& top : gui::top_windows())
        if (HWND found = gui::window_at({on_screen.x, on_screen.y}, top.window, hit)) return found;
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

bool GetCursorPos(POINT* on_screen) {
    gui::screen* const shown_on = gui::the_screen();
    const draw::point place = shown_on ? shown_on->pointer_place() : draw::point{};
    *on_screen = {place.x, place.y};
    return shown_on != nullptr;
}

bool SetCursorPos(int x, int y) {
    gui::screen* const shown_on = gui::the_screen();
    if (shown_on) shown_on->move_pointer({x, y});
    return shown_on != nullptr;
}

std::uint32_t GetDoubleClickTime() {
    gui::screen* const shown_on = gui::the_screen();
    return shown_on ? shown_on->double_click_time() : 500;
}
