#include "screenx11/display.h"

#include <fcntl.h>
#include <poll.h>
#include <time.h>
#include <unistd.h>
#include <xcb/shm.h>

#include <algorithm>
#include <cmath>

#include "gui/keys.h"
#include "win/signals.h"

namespace x11 {

namespace {

constexpr std::uint16_t pointer_events =
    XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION;

constexpr std::uint16_t buttons =
    XCB_KEY_BUT_MASK_BUTTON_1 | XCB_KEY_BUT_MASK_BUTTON_2 | XCB_KEY_BUT_MASK_BUTTON_3;

std::uint64_t packed(draw::point place) {
    return std::uint64_t{static_cast<std::uint32_t>(place.x)} << 32 | static_cast<std::uint32_t>(place.y);
}

std::uint32_t ticks_now() {  // the same clock as GetTickCount
    timespec time;
    clock_gettime(CLOCK_MONOTONIC, &time);
    return static_cast<std::uint32_t>(time.tv_sec * 1000 + time.tv_nsec / 1'000'000);
}

xcb_window_t make_leader(const connection& display) {
    const xcb_window_t window = display.make_window();
    display.set(window, display.atoms().wm_client_leader, XCB_ATOM_WINDOW, std::span(&window, 1));
    return window;
}

template <class Event>
const Event& as(const xcb_generic_event_t& event) {
    return reinterpret_cast<const Event&>(event);
}

}  // namespace

display::display(std::unique_ptr<connection> opened, gui::input_sink& sink)
    : connection_(std::move(opened)),
      sink_(sink),
      scale_(*connection_),
      monitors(*connection_, scale_),
      clipboard(*connection_, jobs, connection_->atoms().clipboard,
                [&sink](std::string_view kind) { return sink.clipboard_data(kind); }),
      chosen(*connection_, jobs, XCB_ATOM_PRIMARY, [this](std::string_view) { return chosen_text(); }),
      dragging(*this, [&sink](std::string_view kind) { return sink.dragged_data(kind); }),
      pointer_shapes(*connection_),
      input_method(*connection_, {.key = [this](const xcb_key_press_event_t& event) { key(event); },
                                  .text = typed(gui::input_kind::text),
                                  .unfinished = typed(gui::input_kind::composing)}),
      session(sink, jobs,
              [this](const std::string& id) {
                  connection_->set(leader_, connection_->atoms().sm_client_id, XCB_ATOM_STRING, id);
              }),
      keyboard_(*connection_),
      offered_keys_(jobs, {.offer =
                               [this](const xcb_key_press_event_t& event, gui::key_answer answer) {
                                   return sink_.offer(keyboard_.as_display_has(event), std::move(answer));
                               },
                           .go_on = [this](const xcb_generic_event_t& event) { take_input(event); }}),
      pens_(*connection_),
      leader_(make_leader(*connection_)) {
    const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE | XCB_EVENT_MASK_STRUCTURE_NOTIFY;
    xcb_change_window_attributes(*connection_, connection_->root(), XCB_CW_EVENT_MASK, &events);
    if (const char* const id = std::getenv("DESKTOP_STARTUP_ID")) startup_id_ = id;
    clipboard.find_owner();
    find_manager();
    test_memory();
    xcb_flush(*connection_);
}

display::~display() = default;

// Returns a function that passes text from an input method on to a window.
std::function<void(xcb_window_t, std::u16string)> display::typed(gui::input_kind kind) {
    return [this, kind](xcb_window_t window, std::u16string text) {
        const toplevel* const to = find(window);
        if (!to) return;
        gui::input made{kind};
        made.window = to->window();
        made.time = ticks_now();
        made.text = std::move(text);
        sink_.take(std::move(made));
    };
}

// Finds out whether the display can read our memory: it must be on this machine, and a proxy between must
// pass on file descriptors.
void display::test_memory() {
    const auto* const shared = xcb_get_extension_data(*connection_, &xcb_shm_id);
    if (!connection_->plain_pixels() || !connection_->local() || !shared || !shared->present) return;
    const auto version = connection_->ask(xcb_shm_query_version, xcb_shm_query_version_reply);
    if (!version || (version->major_version == 1 && version->minor_version < 2)) return;
    const auto sample = memory->take(1);
    sample->segment = xcb_generate_id(*connection_);
    const owned<xcb_generic_error_t> error(xcb_request_check(
        *connection_, xcb_shm_attach_fd_checked(*connection_, sample->segment,
                                                fcntl(sample->file, F_DUPFD_CLOEXEC, 0), 1)));
    if (error) sample->segment = 0;
    memory_event_ = shared->first_event;
    reads_in_place_ = !error && !connection_->lost();
}

void display::forget_memory() {
    for (const std::uint32_t segment : memory->dropped_segments()) xcb_shm_detach(*connection_, segment);
}

void display::run() {
    win::keep_signals_away();
    // Things that the first window can do without.
    jobs.later(std::chrono::milliseconds(200), [this] {
        has_started_ = true;
        keyboard_.prepare();
        chosen.find_owner();
        pens_.prepare();
        watch_pens();
        for (const loop::job& each : std::exchange(after_start_, {})) each();
    });
    jobs.later(std::chrono::milliseconds(400),
               [this] { readers.emplace([this] { sink_.take({gui::input_kind::reader}); }); });
    while (!jobs.ended()) {
        bool busy = jobs.run();
        if (jobs.ended()) break;
        while (!lost_) {
            event next(xcb_poll_for_event(*connection_));
            if (!next) break;
            handle(std::move(next));
            busy = true;
        }
        if (busy && !lost_)
            for (const auto& [number, window] : windows_) window->settle();
        if (!lost_) {
            forget_memory();
            xcb_flush(*connection_);
            if (connection_->lost()) lose();
        }
        if (busy) continue;  // an answer may have brought events with it
        pollfd wait[]{{jobs.wake_up(), POLLIN, 0},
                      {lost_ ? -1 : xcb_get_file_descriptor(*connection_), POLLIN, 0},
                      {session.descriptor(), POLLIN, 0},
                      readers ? readers->waits_for() : pollfd{-1, 0, 0}};
        // Returns the shorter wait; -1 is none.
        const auto shorter = [](int a, int b) { return a < 0 || (b >= 0 && b < a) ? b : a; };
        poll(wait, std::size(wait), shorter(jobs.milliseconds(), readers ? readers->milliseconds() : -1));
        if (readers) readers->handle();
        if (wait[2].revents) session.handle();
    }
    if (!lost_) xcb_flush(*connection_);
}

void display::after_start(loop::job job) {
    if (has_started_)
        job();
    else
        after_start_.push_back(std::move(job));
}

void display::finish() {
    keep_clipboard();
    jobs.end();
}

void display::keep_clipboard() {
    const auto kept = std::make_shared<std::promise<void>>();
    std::future<void> end = kept->get_future();
    jobs.post([this, kept] {
        if (!clipboard.hand_over([kept] { kept->set_value(); })) kept->set_value();
    });
    end.wait_for(std::chrono::seconds(2));
}

void display::choose(std::string text) {
    {
        const std::lock_guard guard(chosen_lock_);
        chosen_text_ = std::move(text);
    }
    chosen.offer({std::string(clipboard::plain_text)});
}

clipboard::bytes display::chosen_text() {
    const std::lock_guard guard(chosen_lock_);
    const auto* const first = reinterpret_cast<const std::byte*>(chosen_text_.data());
    return {first, first + chosen_text_.size()};
}

void display::lose() {
    lost_ = true;
    clipboard.give_up();
    chosen.give_up();
    dragging.data.give_up();
    dragging.cancel();
    sink_.take({gui::input_kind::display_lost});
}

void display::handle(event next) {
    const int type = next->response_type & 0x7F;
    if (type == 0) {
        // Most errors are about windows that are gone. When pixels can't be shown, no other event says that
        // the display has done with them.
        const auto& error = as<xcb_generic_error_t>(*next);
        const auto* const shared = xcb_get_extension_data(*connection_, &xcb_shm_id);
        if (shared && error.major_code == shared->major_opcode)
            for (const auto& [number, window] : windows_) window->presented();
        return;
    }
    if (input_method.handle(*next) || handle_shared(*next) || offered_keys_.take(next)) return;
    // All other events about a window have its number at the same place.
    xcb_window_t about = as<xcb_expose_event_t>(*next).window;
    if (type == XCB_CLIENT_MESSAGE) about = as<xcb_client_message_event_t>(*next).window;
    if (toplevel* const window = find(about)) window->handle(*next);
}

// Tells the window manager when the user has last worked here, so that no other program takes the focus.
void display::note_user(xcb_timestamp_t time) {
    constexpr xcb_timestamp_t moment = 100;
    note_work();
    if (focused_ && time - std::exchange(user_time_, time) > moment)
        connection_->set(focused_, connection_->atoms().user_time, XCB_ATOM_CARDINAL, std::span(&time, 1));
}

// Whether the user works in another program. While the focus moves between our windows, none has it.
bool display::is_left() const {
    if (!user_time_ || focused_ || works_here_ || is_moving_focus()) return false;
    const auto now = connection_->ask(xcb_get_input_focus, xcb_get_input_focus_reply);
    return now && now->focus > XCB_INPUT_FOCUS_POINTER_ROOT && !find(now->focus);
}

void display::take_input(const xcb_generic_event_t& event) {
    switch (event.response_type & 0x7F) {
        case XCB_KEY_PRESS: note_user(as<xcb_key_press_event_t>(event).time); [[fallthrough]];
        case XCB_KEY_RELEASE:
            if (!input_method.takes(as<xcb_key_press_event_t>(event))) key(as<xcb_key_press_event_t>(event));
            return;
        case XCB_BUTTON_PRESS: note_user(as<xcb_button_press_event_t>(event).time); [[fallthrough]];
        case XCB_BUTTON_RELEASE: return button(as<xcb_button_press_event_t>(event));
        case XCB_MOTION_NOTIFY: return motion(as<xcb_motion_notify_event_t>(event));
        case XCB_ENTER_NOTIFY:
        case XCB_LEAVE_NOTIFY: return crossing(as<xcb_enter_notify_event_t>(event));
        case XCB_FOCUS_IN:
        case XCB_FOCUS_OUT: return focus(as<xcb_focus_in_event_t>(event));
        case XCB_GE_GENERIC:
            if (pens_.take(event)) watch_pens();
            return;
        default: return;
    }
}

bool display::handle_shared(const xcb_generic_event_t& event) {
    const int type = event.response_type & 0x7F;
    if (memory_event_ && type == memory_event_ + XCB_SHM_COMPLETION) {
        if (toplevel* const window = find(as<xcb_shm_completion_event_t>(event).drawable))
            window->presented();
        return true;
    }
    if (type == XCB_PROPERTY_NOTIFY) {
        const auto& change = as<xcb_property_notify_event_t>(event);
        if (change.window == connection_->root() && change.atom == connection_->atoms().check) find_manager();
    }
    if (scale_.changes_by(event)) {
        monitors.read();
        for (const auto& [number, window] : windows_) window->rescale();
    }
    if (keyboard_.handle(event)) {
        modifiers_ = keyboard::modifiers(keyboard_.state());
        return true;
    }
    return monitors.handle(event) || clipboard.handle(event) || chosen.handle(event) ||
           dragging.data.handle(event);
}

void display::find_manager() {
    const xcb_atom_t check = connection_->atoms().check;
    const auto named = connection_->get(connection_->root(), check);
    managed_ = !named.empty() && connection_->get(named[0], check) == named;
}

void display::add(toplevel& window) {
    windows_[window.number()] = &window;
    pens_.watch(window.number());
}
// Tells the window manager again which windows this one owns: it ignores an owner that is not shown yet.
void display::tell_owned(const toplevel& owner) {
    for (const auto& [number, one] : windows_)
        if (one->owner() == owner.window()) one->owner(owner.window());
}
void display::remove(toplevel& window) { windows_.erase(window.number()); }

toplevel* display::find(xcb_window_t number) const {
    const auto found = windows_.find(number);
    return found == windows_.end() ? nullptr : found->second;
}

toplevel* display::find(HWND window) const {
    for (const auto& [number, one] : windows_)
        if (one->window() == window) return one;
    return nullptr;
}

// Converts a time of the display, whose clock may be another machine's. The smallest difference ever seen is
// the closest to the true one, since it includes the shortest delay.
std::uint32_t display::ticks(xcb_timestamp_t time) {
    const std::uint32_t difference = ticks_now() - time;
    if (!clock_difference_ || static_cast<std::int32_t>(difference - *clock_difference_) < 0)
        clock_difference_ = difference;
    return time + *clock_difference_;
}

// Makes input from an event of a key, a button or the pointer, which all begin alike. While a button is held,
// the program may be dragging the window, so its wanted place counts.
gui::input display::input_of(gui::input_kind kind, toplevel& window, const xcb_key_press_event_t& event) {
    const draw::point on_root{event.root_x, event.root_y}, inside{event.event_x, event.event_y};
    const bool is_held = event.state & buttons;
    if (!is_held) window.stands_at(on_root - inside, kind == gui::input_kind::button_down);
    gui::input made{kind};
    made.window = window.window();
    made.time = ticks(event.time);
    made.on_screen = is_held ? window.from_wanted(on_root) : window.on_screen(inside);
    made.modifiers = keyboard::modifiers(event.state);
    pointer_ = packed(made.on_screen);
    return made;
}

void display::watch_pens() {
    for (const auto& [number, window] : windows_) pens_.watch(number);
}

void display::complete_by_pen(gui::input& made, xcb_timestamp_t time) {
    if (!pens_.has_moved()) return;
    draw::rectangle screen;
    for (const gui::monitor& each : monitors.get()) screen = screen | each.whole;
    pens_.complete(made, time, {screen.right, screen.bottom});
}

// Makes input from a key event. A key may still have gone to a window that has closed by now. It names no
// window then, since the user types on in the next one.
gui::input display::key_of(gui::input_kind kind, const xcb_key_press_event_t& event) {
    if (toplevel* const window = find(event.event)) return input_of(kind, *window, event);
    gui::input made{kind};
    made.time = ticks(event.time);
    made.on_screen = pointer_place();
    made.modifiers = keyboard::modifiers(event.state);
    return made;
}

void display::key(const xcb_key_press_event_t& event) {
    const bool press = (event.response_type & 0x7F) == XCB_KEY_PRESS;
    const bool repeated = press && down_[event.detail];
    down_[event.detail] = press;
    gui::input made = key_of(press ? gui::input_kind::key_down : gui::input_kind::key_up, event);
    if (press) {
        key_meaning meaning = keyboard_.pressed(event.detail, event.state);
        made.key = meaning.key;
        made.text = std::move(meaning.text);
    } else {
        made.key = keyboard_.key_of(event.detail, event.state);
    }
    if (!made.key && made.text.empty()) return;
    made.scan_code = static_cast<std::uint16_t>(event.detail - 8);
    made.repeated = repeated;
    // The event has the modifiers from before this key.
    std::uint32_t own = 0;
    if (made.key == VK_SHIFT) own = MK_SHIFT;
    if (made.key == VK_CONTROL) own = MK_CONTROL;
    if (made.key == VK_MENU) own = gui::modifier_alt;
    bool on = press;
    if (made.key == VK_CAPITAL || made.key == VK_NUMLOCK) {
        // The display ends a lock when the key is released, but programs expect that at the press.
        own = made.key == VK_CAPITAL ? gui::modifier_caps_lock : gui::modifier_num_lock;
        if (press && !repeated) lock_on_ = !(made.modifiers & own);
        on = lock_on_;
    }
    made.modifiers = static_cast<std::uint8_t>(on ? made.modifiers | own : made.modifiers & ~own);
    modifiers_ = made.modifiers;
    sink_.take(std::move(made));
}

void display::button(const xcb_button_press_event_t& event) {
    toplevel* const window = find(event.event);
    if (!window) return;
    const bool press = (event.response_type & 0x7F) == XCB_BUTTON_PRESS;
    const auto& general = reinterpret_cast<const xcb_key_press_event_t&>(event);
    if (event.detail >= 4 && event.detail <= 7) {
        if (!press) return;
        gui::input turned = input_of(gui::input_kind::wheel, *window, general);
        turned.wheel = event.detail == 4 || event.detail == 7 ? 120 : -120;
        turned.wheel_across = event.detail >= 6;
        return sink_.take(std::move(turned));
    }
    constexpr std::uint8_t numbers[]{0, 1, 3, 2};
    constexpr std::uint32_t keys[]{0, MK_LBUTTON, MK_MBUTTON, MK_RBUTTON};
    if (event.detail >= std::size(numbers)) return;
    gui::input made =
        input_of(press ? gui::input_kind::button_down : gui::input_kind::button_up, *window, general);
    made.button = numbers[event.detail];
    const std::uint32_t own = keys[event.detail];
    made.modifiers = static_cast<std::uint8_t>(press ? made.modifiers | own : made.modifiers & ~own);
    modifiers_ = made.modifiers;
    complete_by_pen(made, event.time);
    sink_.take(std::move(made));
}

void display::motion(const xcb_motion_notify_event_t& event) {
    toplevel* const window = find(event.event);
    if (!window) return;
    gui::input made = input_of(gui::input_kind::pointer_moved, *window,
                               reinterpret_cast<const xcb_key_press_event_t&>(event));
    complete_by_pen(made, event.time);
    sink_.take(std::move(made));
}

void display::crossing(const xcb_enter_notify_event_t& event) {
    toplevel* const window = find(event.event);
    if (!window || event.mode == XCB_NOTIFY_MODE_GRAB) return;
    const bool enters = (event.response_type & 0x7F) == XCB_ENTER_NOTIFY;
    // With a button down the window goes on getting all moves.
    if (event.mode == XCB_NOTIFY_MODE_NORMAL && (event.state & buttons)) return;
    sink_.take(input_of(enters ? gui::input_kind::pointer_moved : gui::input_kind::pointer_left, *window,
                        reinterpret_cast<const xcb_key_press_event_t&>(event)));
}

// A request for the focus counts for two seconds: window managers may refuse it, and machines can be busy.
bool display::is_moving_focus() const {
    constexpr std::uint32_t patience = 2000;
    return !next_focus_.empty() && ticks_now() - asked_at_ <= patience;
}

xcb_window_t display::latest_focus() const { return is_moving_focus() ? next_focus_.back() : focused_; }

void display::move_focus(xcb_window_t to) {
    if (to == latest_focus()) return;
    if (!is_moving_focus()) next_focus_.clear();
    next_focus_.push_back(to);
    asked_at_ = ticks_now();
}

const toplevel* display::next_after(const toplevel& window, HWND owner) const {
    if (focused_ != window.number()) return nullptr;
    const toplevel* const asked = find(latest_focus());
    return asked && asked != &window ? asked : find(owner);
}

void display::leave_focus(const toplevel& window) {
    if (latest_focus() == window.number()) move_focus(XCB_WINDOW_NONE);
}

// Whether the user has gone to this window, since the program has not asked for it. Window managers may skip
// windows for which the program has asked before.
bool display::is_chosen(xcb_window_t window) {
    if (!is_moving_focus()) {
        next_focus_.clear();
        return true;
    }
    auto found = std::ranges::find(next_focus_, window);
    if (found == next_focus_.end()) found = std::ranges::find(next_focus_, xcb_window_t{XCB_WINDOW_NONE});
    if (found == next_focus_.end()) return true;
    next_focus_.erase(next_focus_.begin(), found + 1);
    return false;
}

void display::focus(const xcb_focus_in_event_t& event) {
    const toplevel* const window = find(event.event);
    // Grabs, such as for shortcuts of the desktop, take the focus for a moment only.
    if (!window || event.mode == XCB_NOTIFY_MODE_GRAB || event.mode == XCB_NOTIFY_MODE_UNGRAB ||
        event.detail == XCB_NOTIFY_DETAIL_INFERIOR || event.detail == XCB_NOTIFY_DETAIL_POINTER)
        return;
    const bool gets = (event.response_type & 0x7F) == XCB_FOCUS_IN;
    if (!gets) down_.reset();
    works_here_ = gets;
    if (gets || focused_ == event.event) focused_ = gets ? event.event : xcb_window_t{XCB_WINDOW_NONE};
    // An accent still waits for its letter when another window of the program gets the focus between them.
    constexpr std::uint32_t moment = 500;
    if (!gets)
        unfocused_at_ = ticks_now();
    else if (ticks_now() - unfocused_at_ > moment)
        keyboard_.forget_compose();
    gui::input made{gets ? gui::input_kind::activated : gui::input_kind::deactivated};
    made.window = window->window();
    made.time = ticks_now();
    made.is_chosen = gets && is_chosen(event.event);
    sink_.take(std::move(made));
}

void display::grab_for(toplevel& window, bool grab) {
    const auto found = std::ranges::find(grabs_, &window);
    if ((found != grabs_.end()) == grab) return;
    if (grab)
        grabs_.push_back(&window);
    else
        grabs_.erase(found);
    if (grabs_.empty())
        xcb_ungrab_pointer(*connection_, XCB_CURRENT_TIME);
    else
        grab_again();
}

void display::grab_again() {
    if (grabs_.empty() || !grabs_.back()->shown()) return;  // called again when the popup is shown
    const auto answer = connection_->ask(xcb_grab_pointer, xcb_grab_pointer_reply, 1, grabs_.back()->number(),
                                         pointer_events, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC,
                                         XCB_WINDOW_NONE, XCB_CURSOR_NONE, XCB_CURRENT_TIME);
    // Another program has grabbed the pointer, such as the window manager while one of its keys is down.
    if (answer && answer->status != XCB_GRAB_STATUS_SUCCESS)
        jobs.later(std::chrono::milliseconds(100), [this] { grab_again(); });
}

void display::move_pointer(draw::point on_screen) {
    const draw::point to = scaled(on_screen, scale());
    xcb_warp_pointer(*connection_, XCB_WINDOW_NONE, connection_->root(), 0, 0, 0, 0,
                     static_cast<std::int16_t>(to.x), static_cast<std::int16_t>(to.y));
    pointer_ = packed(on_screen);
}

// The display tells where the pointer is only over our windows. Elsewhere the caller gets the last known
// place, and the display is asked for the next time.
draw::point display::pointer_place() {
    if (!asking_pointer_.exchange(true))
        jobs.post([this] {
            asking_pointer_ = false;
            const auto answer =
                connection_->ask(xcb_query_pointer, xcb_query_pointer_reply, connection_->root());
            if (answer && !find(answer->child))
                pointer_ = packed({static_cast<int>(std::floor(answer->root_x / scale())),
                                   static_cast<int>(std::floor(answer->root_y / scale()))});
        });
    const std::uint64_t known = pointer_;
    return {static_cast<std::int32_t>(known >> 32), static_cast<std::int32_t>(known)};
}

}  // namespace x11
