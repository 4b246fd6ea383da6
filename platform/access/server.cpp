/*
 * Shows the program's windows on the bus of the screen readers and tells them what changes. A
 * thread of its own joins that bus, then waits for messages and for the eventfd until the bus
 * fails or the server is destroyed. The functions look and offer leave their news under lock_ and
 * wake that thread, which passes on the keys and compares the windows with what it told last.
 * Calls from readers reach answer, which uses the functions for parents and children here; these
 * ask the windows anew each time.
 */
#include "access/server.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>

#include "access/text.h"
#include "win/signals.h"
#include "win/utf8.h"

namespace readers {

namespace {

// The root lies below the objects' path, so one handler gets the calls for both. The path for
// nothing lies outside of it.
constexpr const char *objects = "/org/a11y/atspi/accessible", *root = "/org/a11y/atspi/accessible/root",
                     *nothing = "/org/a11y/atspi/null", *object_events = "org.a11y.atspi.Event.Object",
                     *window_events = "org.a11y.atspi.Event.Window", *registry = "org.a11y.atspi.Registry",
                     *keys_of_registry = "/org/a11y/atspi/registry/deviceeventcontroller";
// Limits only the list that children makes. The count still tells the full number, and child still
// reaches a part beyond the limit.
constexpr int longest_list = 5'000;
// The part number of a window's menu bar. The items of the bar are parts of the window, but readers find them
// inside the bar.
constexpr int menu_bar = INT_MAX;

// Releases its message when the scope ends, on every way out. Releasing a null message does
// nothing, so it may stay empty.
struct message_owner {
    sd_bus_message* message = nullptr;
    ~message_owner() { sd_bus_message_unref(message); }
};

// Screen readers have a bus of their own. The session's bus tells its address.
std::string address_of_readers() {
    sd_bus* session = nullptr;
    message_owner answer;
    const char* address = "";
    // The call is made only when the session's bus has opened. After a failure the address stays
    // empty, which join takes as no bus for readers.
    if (sd_bus_open_user(&session) >= 0 &&
        sd_bus_call_method(session, "org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress", nullptr,
                           &answer.message, "") >= 0)
        sd_bus_message_read(answer.message, "s", &address);
    // Copied, because the string lies in the message, which is released on return.
    const std::string result = address;
    sd_bus_close_unref(session);
    return result;
}

}  // namespace

// The window's handle is written as a decimal number: window 77 gives ".../77", its part 3
// ".../77_3" and its menu bar ".../77_2147483647". Part 0 is the window itself and is left out.
// object_at reads these back, so the two must change together.
std::string path_of(const object& one) {
    if (!one.window) return root;
    std::string path = objects + ("/" + std::to_string(reinterpret_cast<std::uintptr_t>(one.window)));
    if (one.part) path += "_" + std::to_string(one.part);
    return path;
}

std::optional<object> object_at(const std::string& path) {
    if (path == root) return object();
    std::string start(objects);
    start += '/';
    if (!path.starts_with(start)) return std::nullopt;
    char* end = nullptr;
    const unsigned long number = std::strtoul(path.c_str() + start.size(), &end, 10);
    const long part = *end == '_' ? std::strtol(end + 1, &end, 10) : 0;
    // Refuses whatever path_of wouldn't write: ".../77_3x" stops at the x, and window 0 would be
    // the application under a second name. The part is read as a long, so it is compared with
    // INT_MAX before it is narrowed. Whether the window exists is found out only when it is asked.
    if (*end || !number || part < 0 || part > INT_MAX) return std::nullopt;
    return object{reinterpret_cast<HWND>(number), static_cast<int>(part)};
}

server::server(gui::accessible_windows& windows)
    : windows_(windows), wake_up_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
    // Started in the body, when all members have been set up. The call to leave comes after a
    // failed join as well as after run, so keys offered meanwhile don't wait forever.
    thread_ = std::thread([this] {
        win::keep_signals_away();
        if (join()) run();
        leave();
    });
}

bool server::join() {
    const std::string address = address_of_readers();
    if (address.empty() || sd_bus_new(&bus_) < 0) return false;
    // The bus library takes plain functions, so these lambdas capture nothing and get the server
    // through the data pointer.
    const auto called = [](sd_bus_message* message, void* self, sd_bus_error*) {
        return answer(*static_cast<server*>(self), message);
    };
    const auto welcomed = [](sd_bus_message* message, void* data, sd_bus_error*) {
        server& self = *static_cast<server*>(data);
        const char *name = "", *path = "";
        if (sd_bus_message_read(message, "(so)", &name, &path) > 0) {
            self.desktop_name_ = name;
            self.desktop_path_ = path;
        }
        return 1;
    };
    const char* name = nullptr;
    // The order matters: the address and the client mode must be set before the start, and the
    // unique name exists only after it. Objects come and go without being registered, so a single
    // fallback takes the calls for all paths below the objects' one. It is in place before Embed
    // makes the program known.
    if (sd_bus_set_address(bus_, address.c_str()) < 0 || sd_bus_set_bus_client(bus_, 1) < 0 ||
        sd_bus_start(bus_) < 0 || sd_bus_get_unique_name(bus_, &name) < 0 ||
        sd_bus_add_fallback(bus_, nullptr, objects, called, this) < 0)
        return false;
    // Copied, since the string belongs to the bus. Each reference to an object that append writes
    // carries this name.
    own_name_ = name;
    // Not waited for, since the desktop may ask for objects before it answers this.
    return sd_bus_call_method_async(bus_, nullptr, registry, root, "org.a11y.atspi.Socket", "Embed", welcomed,
                                    this, "(so)", own_name_.c_str(), root) >= 0;
}

server::~server() {
    {
        const std::lock_guard guard(lock_);
        ended_ = true;
    }
    // The flag is set before the wake-up, so the thread finds it when it looks. The thread must
    // have ended before the eventfd and the bus are closed, since it uses both.
    eventfd_write(wake_up_, 1);
    thread_.join();
    close(wake_up_);
    sd_bus_flush_close_unref(bus_);
}

void server::run() {
    while (true) {
        int result;
        // Everything waiting is handled before the thread sleeps. The library may already have
        // read messages that poll would not see on the socket.
        while ((result = sd_bus_process(bus_, nullptr)) > 0) {
        }
        if (result < 0) return;  // the readers' bus has ended
        std::uint64_t limit = UINT64_MAX;
        sd_bus_get_timeout(bus_, &limit);
        pollfd wait[]{{sd_bus_get_fd(bus_), static_cast<short>(sd_bus_get_events(bus_)), 0},
                      {wake_up_, POLLIN, 0}};
        // The limit is a point in time, not a duration, and isn't converted: while there is one,
        // the thread wakes every 100 ms and sd_bus_process checks it. Without one it sleeps until
        // something comes.
        poll(wait, 2, limit == UINT64_MAX ? -1 : 100);
        if (!wait[1].revents) continue;
        eventfd_t count;
        // Reading sets the counter back to 0, so several wake-ups become one round. It is read
        // before the news is taken: a wake-up that comes later stays in the counter and causes
        // another round.
        eventfd_read(wake_up_, &count);
        {
            const std::lock_guard guard(lock_);
            if (ended_) return;
        }
        offer_keys();
        compare();
    }
}

// Only the last pair is kept. If focus goes from A to B to C before the thread wakes, readers hear
// only of the change from A to C.
void server::look(HWND active, HWND focus) {
    {
        const std::lock_guard guard(lock_);
        next_active_ = active;
        next_focus_ = focus;
    }
    eventfd_write(wake_up_, 1);
}

void server::offer(const gui::display_key& key, gui::key_answer answer) {
    {
        const std::lock_guard guard(lock_);
        // The exchange leaves answer empty when the key was taken. If it is still set below, the
        // thread has left, and the key goes back to the program at once, outside of the lock.
        if (!has_left_) keys_.emplace_back(key, std::exchange(answer, nullptr));
    }
    if (answer) return answer(false);
    eventfd_write(wake_up_, 1);
}

// Called when there is no bus of readers, or it has ended: all waiting keys go on to the program.
void server::leave() {
    std::vector<std::pair<gui::display_key, gui::key_answer>> keys;
    {
        // The flag and the swap share one lock, so a key is either in this last list or refused by
        // offer, and can't be left behind.
        const std::lock_guard guard(lock_);
        has_left_ = true;
        keys.swap(keys_);
    }
    for (const auto& [key, answer] : keys) answer(false);
}

// Offers keys to the readers' registry. It asks all readers that listen to keys, and tells whether one of
// them keeps the key. It takes most numbers only as signed ones, whatever its own description says.
void server::offer_keys() {
    std::vector<std::pair<gui::display_key, gui::key_answer>> keys;
    {
        const std::lock_guard guard(lock_);
        keys.swap(keys_);
    }
    // An error, or an answer that can't be read, leaves keeps at 0, and the key goes on to the
    // program.
    const auto answered = [](sd_bus_message* message, void* data, sd_bus_error*) {
        int keeps = 0;
        if (!sd_bus_message_is_method_error(message, nullptr)) sd_bus_message_read(message, "b", &keeps);
        (*static_cast<gui::key_answer*>(data))(keeps);
        return 1;
    };
    for (auto& [key, answer] : keys) {
        sd_bus_slot* slot = nullptr;
        // Sent without waiting, so a slow reader doesn't hold up this thread. The data pointer is
        // null for now: if sending fails, the answer hasn't been moved away and can still be
        // called.
        if (sd_bus_call_method_async(bus_, &slot, registry, keys_of_registry,
                                     "org.a11y.atspi.DeviceEventController", "NotifyListenersSync", answered,
                                     nullptr, "(uiiiisb)", key.is_press ? 0 : 1, key.symbol, key.code,
                                     key.modifiers, key.time, key.name.c_str(), int{key.is_text}) < 0) {
            answer(false);
            continue;
        }
        // The data can be set after sending because replies are handled only by this same thread,
        // back in run. The slot then owns the answer, and its destroy callback deletes it.
        sd_bus_slot_set_userdata(slot, new gui::key_answer(std::move(answer)));
        sd_bus_slot_set_destroy_callback(slot,
                                         [](void* data) { delete static_cast<gui::key_answer*>(data); });
        sd_bus_slot_set_floating(slot, 1);  // freed when the answer has come
        // A floating slot is held by the bus. Without that, giving up this last reference would
        // cancel the call.
        sd_bus_slot_unref(slot);
    }
}

// A bar is assumed when the first part of a window is a menu item. Menus also begin with items but
// have no bar, and tables are left out too. Parts have none, which keeps the bar from containing
// itself.
bool server::has_menu_bar(const object& one, const gui::accessible& what) const {
    if (one.part || !what.parts || !what.columns.empty() || what.role == gui::accessible_role::menu)
        return false;
    const auto first = windows_.ask(one.window, 1);
    return first && first->role == gui::accessible_role::menu_item;
}

std::optional<gui::accessible> server::ask(const object& one) const {
    if (one.part != menu_bar) return windows_.ask(one.window, one.part);
    const auto around = windows_.ask(one.window, 0);
    // A reader may still hold the path of a bar whose window has changed since, so this is checked
    // again.
    if (!around || !has_menu_bar({one.window, 0}, *around)) return std::nullopt;
    const auto first = windows_.ask(one.window, 1), last = windows_.ask(one.window, around->parts);
    if (!first || !last) return std::nullopt;
    gui::accessible bar;
    bar.role = gui::accessible_role::menu_bar;
    // The bar is as wide as its window and as high as from the first item's top to the last one's
    // bottom. In a window from 100 to 500, with items from 30 to 52, it is 100, 30, 500, 52.
    bar.place = {around->place.left, first->place.top, around->place.right, last->place.bottom};
    bar.enabled = around->enabled;
    bar.visible = around->visible;
    // With this number, the functions for children list the items below the bar like the parts of
    // any other object.
    bar.parts = around->parts;
    return bar;
}

// Returns the windows inside of an object. An editor over a table's cell belongs to that cell.
std::vector<HWND> server::windows_in(const object& one, const gui::accessible& what) const {
    // For a part, only a focused cell has windows inside. For a whole window, a table has none, so
    // that its editor isn't found in two places.
    const bool is_around =
        one.part ? what.role == gui::accessible_role::cell && what.focused : what.columns.empty();
    return is_around ? windows_.children(one.window) : std::vector<HWND>();
}

int server::count_children(const object& one, const gui::accessible& what) const {
    const int parts = has_menu_bar(one, what) ? 1 : what.parts;
    return parts + static_cast<int>(windows_in(one, what).size());
}

// Parts come first and are numbered from 1, then the inner windows. With 3 parts, place 0 is part
// 1 and place 4 is the second window. With a bar, place 0 is the bar and the windows begin at 1.
// children and place_in_parent must keep this order.
std::optional<object> server::child(const object& one, const gui::accessible& what, int place) const {
    if (place < 0) return std::nullopt;
    const bool has_bar = has_menu_bar(one, what);
    const int parts = has_bar ? 1 : what.parts;
    if (place < parts) return object{one.window, has_bar ? menu_bar : place + 1};
    const std::vector<HWND> windows = windows_in(one, what);
    const auto after_parts = static_cast<std::size_t>(place - parts);
    return after_parts < windows.size() ? std::optional(object{windows[after_parts], 0}) : std::nullopt;
}

std::vector<object> server::children(const object& one, const gui::accessible& what) const {
    std::vector<object> result;
    if (has_menu_bar(one, what))
        result.push_back({one.window, menu_bar});
    else
        for (int part = 1; part <= std::min(what.parts, longest_list); ++part)
            result.push_back({one.window, part});
    for (const HWND child : windows_in(one, what)) result.push_back({child, 0});
    return result;
}

object server::parent(const object& one) const {
    if (one.part) {
        // The bar isn't asked about: its parent is the window, part 0. Only an item of a window
        // that has a bar gets the bar as its parent; an item of a menu gets its window.
        const auto what = one.part == menu_bar ? std::nullopt : windows_.ask(one.window, one.part);
        const bool is_item = what && what->role == gui::accessible_role::menu_item;
        const auto its_window = is_item ? windows_.ask(one.window, 0) : std::nullopt;
        return {one.window, its_window && has_menu_bar({one.window, 0}, *its_window) ? menu_bar : 0};
    }
    const HWND around = windows_.parent(one.window);
    const auto what = around ? windows_.ask(around, 0) : std::nullopt;
    // A window inside a table belongs to the table's current cell. A top window gives an object
    // without a window, the application.
    return {around, what && !what->columns.empty() ? what->current : 0};
}

// The reverse of child: part 3 is at place 2, and a window comes after the parts.
int server::place_in_parent(const object& one) const {
    if (one.part) return one.part == menu_bar ? 0 : one.part - 1;
    const object around = parent(one);
    // The application has no parts, so an empty description makes top windows count from 0. The
    // result is -1 when the parent no longer answers or doesn't list the window.
    const auto what = around.window ? windows_.ask(around.window, around.part) : gui::accessible();
    if (!what) return -1;
    const std::vector<HWND> windows = windows_in(around, *what);
    const auto found = std::ranges::find(windows, one.window);
    const int parts = has_menu_bar(around, *what) ? 1 : what->parts;
    return found == windows.end() ? -1 : parts + static_cast<int>(found - windows.begin());
}

// An object is sent as the name of this connection and a path. Nothing is sent as an empty name
// with the path kept for that.
int server::append(sd_bus_message* to, const std::optional<object>& one) const {
    return sd_bus_message_append(to, "(so)", one ? own_name_.c_str() : "",
                                 one ? path_of(*one).c_str() : nothing);
}

void server::tell(const object& about, const char* kind, const char* detail, int first, int second,
                  const char* text) {
    // After the two numbers come a variant, given as its type and its text, and a dictionary with
    // 0 entries.
    sd_bus_emit_signal(bus_, path_of(about).c_str(), object_events, kind, "siiva{sv}", detail, first, second,
                       "s", text, 0);
}

void server::changed_state(const object& about, const char* state, bool on) {
    tell(about, "StateChanged", state, on, 0);
}

void server::tell_window(HWND window, const char* what) {
    sd_bus_emit_signal(bus_, path_of({window, 0}).c_str(), window_events, what, "siiva{sv}", "", 0, 0, "s",
                       "", 0);
}

// The variant holds an object here, not a text, so the signal is put together by hand. It comes
// from the root, as only top windows are told this way.
void server::tell_child(bool added, int place, HWND window) {
    message_owner signal;
    if (sd_bus_message_new_signal(bus_, &signal.message, root, object_events, "ChildrenChanged") < 0) return;
    sd_bus_message_append(signal.message, "sii", added ? "add" : "remove", place, 0);
    sd_bus_message_open_container(signal.message, 'v', "(so)");
    append(signal.message, object{window, 0});
    sd_bus_message_close_container(signal.message);
    sd_bus_message_append(signal.message, "a{sv}", 0);
    sd_bus_send(bus_, signal.message, nullptr);
}

// A window that has gone is told with its place in the old list, a new one with its place in the
// new list. From A, B, C to A, C, D, B is removed at 1 and D added at 2. The old list is replaced
// last, because both loops need it. A mere change of order tells nothing.
void server::compare_windows() {
    std::vector<HWND> now = windows_.children(nullptr);
    for (std::size_t i = 0; i < tops_.size(); ++i)
        if (std::ranges::find(now, tops_[i]) == now.end()) tell_child(false, static_cast<int>(i), tops_[i]);
    for (std::size_t i = 0; i < now.size(); ++i)
        if (std::ranges::find(tops_, now[i]) == tops_.end()) tell_child(true, static_cast<int>(i), now[i]);
    tops_ = std::move(now);
}

void server::compare() {
    HWND active, focus;
    {
        // Only the two handles are copied under the lock; the windows are asked without it, so
        // look never waits for them.
        const std::lock_guard guard(lock_);
        active = next_active_;
        focus = next_focus_;
    }
    compare_windows();
    if (active != active_) {
        if (active_) {
            changed_state({active_, 0}, "active", false);
            tell_window(active_, "Deactivate");
        }
        active_ = active;
        if (active_) {
            tell_window(active_, "Activate");
            changed_state({active_, 0}, "active", true);
        }
    }

    std::optional<gui::accessible> now = focus ? windows_.ask(focus, 0) : std::nullopt;
    // What has focus is the current part of the focused window, or the window itself when that is
    // 0. If the window doesn't answer, nothing has focus.
    object next{now ? focus : nullptr, now ? now->current : 0};
    if (next.part) now = windows_.ask(next.window, next.part);
    // After a move only the focus is told, since told_ describes another object and comparing with
    // it would report false changes. When the object is the same, each difference is told by
    // itself.
    if (next != focus_) {
        if (focus_.window) changed_state(focus_, "focused", false);
        focus_ = next;
        if (focus_.window) changed_state(focus_, "focused", true);
        // Readers speak the description of other objects by themselves.
        if (now && now->role == gui::accessible_role::cell && !now->description.empty())
            tell_description(*now);
    } else if (now && focus_.window) {
        if (now->name != told_.name)
            tell(focus_, "PropertyChange", "accessible-name", 0, 0, win::to_utf8(now->name).c_str());
        if (now->description != told_.description) tell_description(*now);
        if (now->checked != told_.checked) changed_state(focus_, "checked", now->checked);
        if (now->mixed != told_.mixed) changed_state(focus_, "indeterminate", now->mixed);
        if (now->pressed != told_.pressed) changed_state(focus_, "pressed", now->pressed);
        if (now->selected != told_.selected) changed_state(focus_, "selected", now->selected);
        if (now->expanded != told_.expanded) changed_state(focus_, "expanded", now->expanded);
        // Needs a value on both sides, so a value that has just appeared isn't told as a change.
        if (now->value && told_.value && now->value->now != told_.value->now)
            tell(focus_, "PropertyChange", "accessible-value", 0, 0);
        if (now->text && told_.text) compare_text(*now);
    }
    // Comes last, as all comparisons need the old description. An object that doesn't answer
    // leaves an empty one.
    told_ = now ? std::move(*now) : gui::accessible();
}

void server::tell_description(const gui::accessible& now) {
    tell(focus_, "PropertyChange", "accessible-description", 0, 0, win::to_utf8(now.description).c_str());
}

// Tells which part of the text was replaced: it lies between the same beginning and the same end.
void server::compare_text(const gui::accessible& now) {
    const std::u32string before = win::characters(*told_.text), after = win::characters(*now.text);
    const auto [first_before, first_after] = std::ranges::mismatch(before, after);
    const auto start = first_before - before.begin();
    std::size_t same_end = 0;
    // The same end may not reach into the same beginning. From "aa" to "aaa" the beginning is 2
    // long and nothing is left of the old text, so the end is 0 and one "a" is inserted at 2. From
    // "cat" to "cart" the end is 1, and "r" is inserted at 2.
    while (same_end < before.size() - start && same_end < after.size() - start &&
           before[before.size() - 1 - same_end] == after[after.size() - 1 - same_end])
        ++same_end;
    const auto gone = before.substr(start, before.size() - start - same_end),
               come = after.substr(start, after.size() - start - same_end);
    const int place = static_cast<int>(start);
    // The removal is told first; the new text then goes in at the same place, so a replacement is
    // right at each step.
    if (!gone.empty())
        tell(focus_, "TextChanged", "delete", place, static_cast<int>(gone.size()), utf8(gone).c_str());
    if (!come.empty())
        tell(focus_, "TextChanged", "insert", place, static_cast<int>(come.size()), utf8(come).c_str());
    if (now.caret != told_.caret) tell(focus_, "TextCaretMoved", "", to_characters(*now.text, now.caret), 0);
    // A caret that moves with nothing selected before or after isn't a change of selection.
    // Removing a selection is, so the old state is looked at too.
    if ((now.anchor != now.caret || told_.anchor != told_.caret) &&
        (now.anchor != told_.anchor || now.caret != told_.caret))
        tell(focus_, "TextSelectionChanged", "", 0, 0);
}

}  // namespace readers

// The plain C name and the visibility let this be found by name in the library. The server starts
// its thread at once and keeps asking the windows, so they must live longer than it does.
extern "C" __attribute__((visibility("default"))) gui::reader* ov_open_reader(
    gui::accessible_windows& windows) {
    return new readers::server(windows);
}
