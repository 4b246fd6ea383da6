/*
 * Runs an Xvfb server with a key of its own and acts as its window manager, input devices and
 * viewer. start() writes the key, launches the server, connects and prepares the extensions, or
 * returns nullptr. After that, take_events() turns X events into changes of windows_ and calls to
 * the watcher, then copies the changed pixels of shown windows through shared memory. Input goes
 * the other way, as requests that stay in a buffer until send() or a wait for some answer flushes
 * them. Positions and sizes in windows_ follow the server's events, not the calls that ask for a
 * change.
 */
#include "privatescreen.h"

#include <poll.h>
#include <sys/mman.h>
#include <sys/random.h>
#include <unistd.h>
#include <xcb/composite.h>
#include <xcb/shm.h>
#include <xcb/xtest.h>
#define explicit explicit_  // a struct in the header has a member of this name
#include <xcb/xkb.h>
#undef explicit

#include <cstdio>
#include <cstdlib>

#include "gui/keys.h"
#include "win/utf8.h"

namespace browser {

namespace {

constexpr char key_name[] = "MIT-MAGIC-COOKIE-1";
constexpr int start_time = 60000;  // milliseconds; a busy machine may take long
constexpr int depth = 24;

// Makes the record of a key file, for any machine and any display.
std::string key_record(const std::string& key) {
    // The two bytes 0xFF stand for any address. Four fields follow, each after its length in two
    // bytes, high byte first: an empty address, an empty display number, the name (0, 18) and the
    // key (0, 16), 44 bytes in all.
    std::string record("\xFF\xFF", 2);
    for (const std::string& part : {std::string(), std::string(), std::string(key_name), key}) {
        record += static_cast<char>(part.size() >> 8);
        record += static_cast<char>(part.size());
        record += part;
    }
    return record;
}

// Returns the number of the X server's display, which it writes when it takes connections.
std::string read_number(int from) {
    std::string number;
    pollfd waited{from, POLLIN, 0};
    // The time limit holds for each character anew. A server that ends without writing closes the
    // pipe, and the empty result makes start() fail.
    for (char digit; poll(&waited, 1, start_time) > 0 && read(from, &digit, 1) == 1 && digit != '\n';)
        number += digit;
    return number;
}

// The answer belongs to the connection and must not be freed, unlike the replies elsewhere.
bool is_there(xcb_connection_t* connection, xcb_extension_t* extension) {
    const xcb_query_extension_reply_t* const found = xcb_get_extension_data(connection, extension);
    return found && found->present;
}

}  // namespace

std::unique_ptr<private_screen> private_screen::start(const std::string& folder, draw::size pixels,
                                                      screen_watcher& watcher) {
    std::unique_ptr<private_screen> made(new private_screen(watcher));
    std::string key(16, '\0');
    if (getrandom(key.data(), key.size(), 0) != static_cast<ssize_t>(key.size())) return nullptr;
    made->key_file_ = folder + "/display-key";
    // The x makes opening fail if the file exists, so a display-key left in the folder stops the
    // start.
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(made->key_file_.c_str(), "wbx"),
                                                               std::fclose);
    const std::string record = key_record(key);
    // The flush is needed because the file stays open until this method returns, while the server
    // reads it before that.
    if (!file || std::fwrite(record.data(), 1, record.size(), file.get()) != record.size() ||
        std::fflush(file.get()) != 0)
        return nullptr;

    constexpr int told = 3;
    shr::program_request request;
    // With -displayfd the server picks a free display itself and writes its number to the pipe.
    // With -terminate it ends when its last client leaves, so our connection keeps it running
    // between programs.
    request.words = {
        "Xvfb",
        "-displayfd",
        std::to_string(told),
        "-screen",
        "0",
        std::to_string(pixels.width) + "x" + std::to_string(pixels.height) + "x" + std::to_string(depth),
        "-auth",
        made->key_file_,
        "-nolisten",
        "tcp",
        "-extension",
        "GLX",  // the server starts twice as fast without it
        "-terminate"};
    request.pipes = {told};
    made->server_ = shr::watched_program::start(request);
    if (!made->server_) return nullptr;
    const std::string number = read_number(made->server_->pipe(told));
    made->display_ = ":" + number;
    // The order matters: connect() needs the display's name, and prepare() needs the connection.
    return !number.empty() && made->connect(key) && made->prepare() ? std::move(made) : nullptr;
}

private_screen::~private_screen() {
    if (memory_) munmap(memory_, room_);
    // A connection that failed is an object too and must be released like a working one.
    // Disconnecting also makes the server free our windows, pixmaps and damage objects.
    if (connection_) xcb_disconnect(connection_);
}

std::vector<std::string> private_screen::environment() const {
    return {"DISPLAY=" + display_, "XAUTHORITY=" + key_file_, "WAYLAND_DISPLAY"};
}

bool private_screen::connect(const std::string& key) {
    // Copies, since the structure below wants pointers to characters that are not const.
    std::string name = key_name, data = key;
    xcb_auth_info_t access{static_cast<int>(name.size()), name.data(), static_cast<int>(data.size()),
                           data.data()};
    connection_ = xcb_connect_to_display_with_auth_info(display_.c_str(), &access, nullptr);
    return !xcb_connection_has_error(connection_);
}

bool private_screen::prepare() {
    // A request for an extension that the server lacks would make xcb shut the whole connection,
    // so all are checked before the first use.
    for (xcb_extension_t* each :
         {&xcb_composite_id, &xcb_damage_id, &xcb_shm_id, &xcb_xfixes_id, &xcb_test_id, &xcb_xkb_id})
        if (!is_there(connection_, each)) return false;
    // A client must announce the version it speaks before it uses these extensions. Only the
    // arrival of each answer is checked, not the version in it.
    const answer_of<void> versions[]{
        answer_of<void>(xcb_composite_query_version_reply(
            connection_, xcb_composite_query_version(connection_, 0, 4), nullptr)),
        answer_of<void>(xcb_damage_query_version_reply(connection_,
                                                       xcb_damage_query_version(connection_, 1, 1), nullptr)),
        answer_of<void>(xcb_xfixes_query_version_reply(connection_,
                                                       xcb_xfixes_query_version(connection_, 5, 0), nullptr)),
        answer_of<void>(
            xcb_xkb_use_extension_reply(connection_, xcb_xkb_use_extension(connection_, 1, 0), nullptr))};
    for (const auto& each : versions)
        if (!each) return false;
    // The server assigns the event numbers of extensions, so take() must compare with these bases
    // rather than with constants.
    first_damage_event_ = xcb_get_extension_data(connection_, &xcb_damage_id)->first_event;
    first_fixes_event_ = xcb_get_extension_data(connection_, &xcb_xfixes_id)->first_event;

    root_ = xcb_setup_roots_iterator(xcb_get_setup(connection_)).data->root;
    // Reports the mapping, moving, unmapping and destruction of the root's direct children, from
    // which windows_ is kept.
    const std::uint32_t events = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
    xcb_change_window_attributes(connection_, root_, XCB_CW_EVENT_MASK, &events);
    // Must come before the first window, or covered windows would stay grey.
    xcb_composite_redirect_subwindows(connection_, root_, XCB_COMPOSITE_REDIRECT_MANUAL);
    changed_ = xcb_generate_id(connection_);
    xcb_xfixes_create_region(connection_, changed_, 0, nullptr);
    xcb_xfixes_select_cursor_input(connection_, root_, XCB_XFIXES_CURSOR_NOTIFY_MASK_DISPLAY_CURSOR);

    // This window never shows anything. It owns the clipboard for offer(), receives the texts that
    // pages copy, and covers the pointer in point_away(). Its property events announce the pieces
    // of a long text.
    own_ = xcb_generate_id(connection_);
    const std::uint32_t own_events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(connection_, XCB_COPY_FROM_PARENT, own_, root_, 0, 0, 1, 1, 0,
                      XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &own_events);
    xcb_xfixes_select_selection_input(connection_, own_, atom("CLIPBOARD"),
                                      XCB_XFIXES_SELECTION_EVENT_MASK_SET_SELECTION_OWNER);

    const xcb_setup_t* const setup = xcb_get_setup(connection_);
    const int count = setup->max_keycode - setup->min_keycode + 1;
    const answer_of<xcb_get_keyboard_mapping_reply_t> mapping(xcb_get_keyboard_mapping_reply(
        connection_,
        xcb_get_keyboard_mapping(connection_, setup->min_keycode, static_cast<std::uint8_t>(count)),
        nullptr));
    std::uint32_t missing = 0xA1;  // Latin-1 letters that an American keyboard lacks
    for (int each = 0; mapping && each < count; ++each) {
        // The answer is one flat array with a row for each key code: with 7 symbols in a row, the
        // third key's row starts at 14.
        const xcb_keysym_t* const its =
            xcb_get_keyboard_mapping_keysyms(mapping.get()) + each * mapping->keysyms_per_keycode;
        std::uint32_t symbols[]{its[0], mapping->keysyms_per_keycode > 1 ? its[1] : 0};
        const auto code = static_cast<xcb_keycode_t>(setup->min_keycode + each);
        constexpr std::uint32_t first_for_media = 0x1008FF00;
        // Keys without a symbol, and media keys, are given two missing letters each: 0xA1 and 0xA2
        // go to the first, 0xFD and 0xFE to the 47th, if there are that many. Then the limit stops
        // it.
        if ((!symbols[0] || symbols[0] >= first_for_media) && missing < 0xFF) {
            for (std::uint32_t& symbol : symbols) symbol = missing++;
            xcb_change_keyboard_mapping(connection_, 1, code, std::size(symbols), symbols);
        }
        // A symbol that is already known keeps its first key, and a key's plain symbol goes in
        // before its shifted one, so tap() uses Shift only where the first key found needs it.
        keys_.emplace(symbols[0], private_key{code, false});
        keys_.emplace(symbols[1], private_key{code, true});
    }
    return xcb_flush(connection_) > 0;
}

xcb_atom_t private_screen::atom(const char* name) {
    // The first use of a name waits for the server, later ones find it here. A failed answer is
    // kept as XCB_ATOM_NONE and not asked for again.
    const auto [found, is_new] = atoms_.try_emplace(name, XCB_ATOM_NONE);
    if (is_new) {
        const answer_of<xcb_intern_atom_reply_t> answer(xcb_intern_atom_reply(
            connection_,
            xcb_intern_atom(connection_, 0, static_cast<std::uint16_t>(std::string_view(name).size()), name),
            nullptr));
        if (answer) found->second = answer->atom;
    }
    return found->second;
}

bool private_screen::take_events() {
    // The event that send() set aside is older than those still queued, so it must be taken first.
    if (next_event_) take(*std::exchange(next_event_, nullptr));
    while (const answer_of<xcb_generic_event_t> event{xcb_poll_for_event(connection_)}) take(*event);
    // Done after all events, so that many changes of one window lead to a single copy. Neither
    // fetch() nor the loop adds or removes windows.
    for (auto& [window, each] : windows_)
        if (each.is_changed && each.is_shown) fetch(window, each);
    return !xcb_connection_has_error(connection_);
}

bool private_screen::send() {
    xcb_flush(connection_);
    // Waiting for a reply can pull events off the socket into xcb's queue, where polling the
    // socket no longer shows them. A result of true therefore means that take_events() has work
    // without waiting.
    if (!next_event_) next_event_.reset(xcb_poll_for_queued_event(connection_));
    return next_event_ != nullptr;
}

void private_screen::take(const xcb_generic_event_t& event) {
    // The high bit marks events that another client sent. Answers about the clipboard come that
    // way: XCB_SELECTION_NOTIFY is 31 and arrives as 159, which the mask turns back into 31.
    const std::uint8_t kind = event.response_type & 0x7F;
    if (kind == first_damage_event_ + XCB_DAMAGE_NOTIFY) {
        const auto found = windows_.find(as<xcb_damage_notify_event_t>(event).drawable);
        if (found != windows_.end()) found->second.is_changed = true;
        return;
    }
    if (kind == first_fixes_event_ + XCB_XFIXES_CURSOR_NOTIFY) return read_pointer();
    if (kind == first_fixes_event_ + XCB_XFIXES_SELECTION_NOTIFY) {
        const xcb_window_t owner = as<xcb_xfixes_selection_notify_event_t>(event).owner;
        // Our own offers are announced here as well and must not be read back as copied text. An
        // owner of zero means that nobody holds the clipboard.
        if (owner && owner != own_) ask_clipboard();
        return;
    }
    switch (kind) {
        case XCB_MAP_NOTIFY: {
            const auto& mapped = as<xcb_map_notify_event_t>(event);
            track(mapped.window);
            // Looked up again because track() adds no window that is tiny or already gone.
            const auto found = windows_.find(mapped.window);
            if (found == windows_.end()) return;
            found->second.is_popup = mapped.override_redirect;
            return show(mapped.window, found->second);
        }
        case XCB_CONFIGURE_NOTIFY: return take_configured(as<xcb_configure_notify_event_t>(event));
        // Hiding counts as closing: a window that is mapped again is tracked afresh. If it is
        // destroyed after that, forget() finds nothing, so the watcher hears of the closing once.
        case XCB_UNMAP_NOTIFY: return forget(as<xcb_unmap_notify_event_t>(event).window);
        case XCB_DESTROY_NOTIFY: return forget(as<xcb_destroy_notify_event_t>(event).window);
        case XCB_PROPERTY_NOTIFY: {
            const auto& changed = as<xcb_property_notify_event_t>(event);
            if (changed.window != own_) return read_title(changed.window);
            // Reading a piece deletes the property, which raises an event too; the check of the
            // state keeps that from being taken for the empty last piece.
            if (arrives_in_pieces_ && changed.state == XCB_PROPERTY_NEW_VALUE) read_clipboard_piece();
            return;
        }
        case XCB_CLIENT_MESSAGE: {
            const auto& message = as<xcb_client_message_event_t>(event);
            // A program answers the question of ask() by sending the same message to the root
            // window, so the number comes back unchanged.
            if (message.data.data32[0] == atom("_NET_WM_PING")) watcher_.caught_up(message.data.data32[1]);
            return;
        }
        case XCB_SELECTION_NOTIFY: return read_clipboard(as<xcb_selection_notify_event_t>(event));
        case XCB_SELECTION_REQUEST: return answer_clipboard(as<xcb_selection_request_event_t>(event));
        // Errors of requests that nobody waits for arrive as kind 0 and end here, such as those
        // for a window that has just gone.
        default: return;
    }
}

void private_screen::track(xcb_window_t window) {
    const answer_of<xcb_get_geometry_reply_t> found(
        xcb_get_geometry_reply(connection_, xcb_get_geometry(connection_, window), nullptr));
    // Leaves out the tiny windows that programs make for their own use, and own_, which is one
    // pixel in size and is mapped by point_away().
    if (!found || found->width <= 1 || found->height <= 1) return;
    const auto [place, is_new] = windows_.try_emplace(window);
    place->second.place = draw::rectangle::at({found->x, found->y}, {found->width, found->height});
    if (!is_new) return;
    const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_change_window_attributes(connection_, window, XCB_CW_EVENT_MASK, &events);
}

void private_screen::show(xcb_window_t window, tracked& shown) {
    shown.is_shown = true;
    if (!shown.damage) {
        shown.damage = xcb_generate_id(connection_);
        // At this level the server reports damage once and then stays silent until fetch() empties
        // it.
        xcb_damage_create(connection_, shown.damage, window, XCB_DAMAGE_REPORT_LEVEL_NON_EMPTY);
    }
    // Possible only now, since a window has such a pixmap only while it is mapped.
    name_pixels(window, shown);
    read_title(window);
}

// Names the window's pixels, which are others after each change of its size.
void private_screen::name_pixels(xcb_window_t window, tracked& shown) {
    if (shown.pixels) xcb_free_pixmap(connection_, shown.pixels);
    shown.pixels = xcb_generate_id(connection_);
    xcb_composite_name_window_pixmap(connection_, window, shown.pixels);
    shown.is_resized = true;
}

void private_screen::take_configured(const xcb_configure_notify_event_t& event) {
    const auto found = windows_.find(event.window);
    if (found == windows_.end()) return;
    tracked& window = found->second;
    const draw::size before = window.place.area();
    window.place = draw::rectangle::at({event.x, event.y}, {event.width, event.height});
    // A mere move keeps the pixmap. After a change of size the old name would still refer to the
    // old pixels.
    if (window.is_shown && window.place.area() != before) name_pixels(event.window, window);
}

void private_screen::forget(xcb_window_t window) {
    const auto found = windows_.find(window);
    if (found == windows_.end()) return;
    if (found->second.pixels) xcb_free_pixmap(connection_, found->second.pixels);
    if (found->second.damage) xcb_damage_destroy(connection_, found->second.damage);
    windows_.erase(found);
    watcher_.closed(window);
}

void private_screen::read_title(xcb_window_t window) {
    const auto found = windows_.find(window);
    if (found == windows_.end()) return;
    const std::vector<std::byte> bytes = property(window, atom("_NET_WM_NAME"), false, nullptr);
    std::string title(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    // Every property change of a window leads here, not only that of its title, so the watcher is
    // told only if the text differs.
    if (title == found->second.title) return;
    found->second.title = title;
    watcher_.titled(window, title);
}

void private_screen::fetch(xcb_window_t window, tracked& shown) {
    shown.is_changed = false;
    // Moves the collected damage into changed_ and leaves none behind. It must precede the
    // copying, so that whatever is drawn meanwhile raises a new event and is fetched next time.
    xcb_damage_subtract(connection_, shown.damage, XCB_NONE, changed_);
    const answer_of<xcb_xfixes_fetch_region_reply_t> region(
        xcb_xfixes_fetch_region_reply(connection_, xcb_xfixes_fetch_region(connection_, changed_), nullptr));
    if (!region) return;
    const draw::rectangle whole = draw::rectangle::at({}, shown.place.area()),
                          changed = draw::rectangle::at({region->extents.x, region->extents.y},
                                                        {region->extents.width, region->extents.height}),
                          all = std::exchange(shown.is_resized, false) ? whole : whole & changed;
    if (all.empty()) return;
    const auto count = static_cast<std::size_t>(all.width()) * static_cast<std::size_t>(all.height());
    // One block serves all windows and only grows; 800 by 600 pixels need 1920000 bytes. The next
    // fetch() overwrites it, so the pixels handed to the watcher last only for its call.
    if (count * 4 > room_) {
        if (segment_) xcb_shm_detach(connection_, segment_);
        if (memory_) munmap(memory_, room_);
        // Keeps the destructor from unmapping the old block a second time if making the new one
        // fails.
        memory_ = nullptr;
        room_ = count * 4;
        const int file = memfd_create("pixels", MFD_CLOEXEC);
        void* const memory = file >= 0 && ftruncate(file, static_cast<off_t>(room_)) == 0
                                 ? mmap(nullptr, room_, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0)
                                 : MAP_FAILED;
        if (memory == MAP_FAILED) {
            if (file >= 0) close(file);
            room_ = segment_ = 0;
            return;
        }
        memory_ = static_cast<std::uint32_t*>(memory);
        segment_ = xcb_generate_id(connection_);
        // The final 0 asks for access that is not read-only, as the server has to write the
        // pixels.
        xcb_shm_attach_fd(connection_, segment_, file, 0);  // closes the file
    }
    const answer_of<xcb_shm_get_image_reply_t> image(xcb_shm_get_image_reply(
        connection_,
        xcb_shm_get_image(connection_, shown.pixels, static_cast<std::int16_t>(all.left),
                          static_cast<std::int16_t>(all.top), static_cast<std::uint16_t>(all.width()),
                          static_cast<std::uint16_t>(all.height()), ~0U, XCB_IMAGE_FORMAT_Z_PIXMAP, segment_,
                          0),
        nullptr));
    // The window may have been resized meanwhile; then it is painted anew.
    if (!image) return;
    constexpr std::uint32_t opaque = 0xFF000000;
    // At a depth of 24 the top byte carries no colour, so it is set to make the pixel opaque:
    // 0x00336699 becomes 0xFF336699.
    for (std::size_t at = 0; at < count; ++at) memory_[at] |= opaque;
    watcher_.painted(window, shown, all, {memory_, count});
}

// Reads the pointer's shape, but not outside of all windows, where the user may be selecting a page's text.
void private_screen::read_pointer() {
    const answer_of<xcb_query_pointer_reply_t> place(
        xcb_query_pointer_reply(connection_, xcb_query_pointer(connection_, root_), nullptr));
    // The child is the top window below the pointer, or zero. While point_away() is in force it is
    // own_, which is not in windows_, so the shape is ignored.
    if (!place || !windows_.contains(place->child)) return;
    const answer_of<xcb_xfixes_get_cursor_image_reply_t> found(
        xcb_xfixes_get_cursor_image_reply(connection_, xcb_xfixes_get_cursor_image(connection_), nullptr));
    if (!found || !found->width || !found->height) return;
    const auto shape = std::make_shared<draw::picture>(draw::size{found->width, found->height});
    const std::uint32_t* const pixels = xcb_xfixes_get_cursor_image_cursor_image(found.get());
    std::copy_n(pixels, shape->pixels().size(), shape->pixels().begin());
    watcher_.pointer(shape, {found->xhot, found->yhot});
}

void private_screen::place(std::uint32_t window, const draw::rectangle& where) {
    // The values must stand in the order of the mask's bits. A negative position survives the
    // cast: -10 becomes 0xFFFFFFF6, which the server reads as signed again.
    const std::uint32_t values[]{
        static_cast<std::uint32_t>(where.left), static_cast<std::uint32_t>(where.top),
        static_cast<std::uint32_t>(where.width()), static_cast<std::uint32_t>(where.height())};
    xcb_configure_window(
        connection_, window,
        XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT,
        values);
}

void private_screen::raise(std::uint32_t window) {
    const std::uint32_t above = XCB_STACK_MODE_ABOVE;
    xcb_configure_window(connection_, window, XCB_CONFIG_WINDOW_STACK_MODE, &above);
}

void private_screen::point_at(draw::point where) {
    // The covering window must go first, or it could receive the motion in place of the page.
    if (std::exchange(is_away_, false)) xcb_unmap_window(connection_, own_);
    xcb_test_fake_input(connection_, XCB_MOTION_NOTIFY, 0, XCB_CURRENT_TIME, root_,
                        static_cast<std::int16_t>(where.x), static_cast<std::int16_t>(where.y), 0);
}

// Puts a window of ours below the pointer, above all others.
void private_screen::point_away() {
    point_at({});
    xcb_map_window(connection_, own_);
    raise(own_);
    // Set last, since point_at() above clears it.
    is_away_ = true;
}

void private_screen::press(int button, bool down) {
    xcb_test_fake_input(connection_, down ? XCB_BUTTON_PRESS : XCB_BUTTON_RELEASE,
                        static_cast<std::uint8_t>(button), XCB_CURRENT_TIME, root_, 0, 0, 0);
}

// Sends the question by which window managers test a program: it is answered after all earlier input.
void private_screen::ask(std::uint32_t window, std::uint32_t number) { tell(window, "_NET_WM_PING", number); }

// Only a request: the program decides whether to close, and the watcher learns of it through
// forget().
void private_screen::end(std::uint32_t window) { tell(window, "WM_DELETE_WINDOW", XCB_CURRENT_TIME); }

void private_screen::tell(std::uint32_t window, const char* what, std::uint32_t number) {
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = window;
    message.type = atom("WM_PROTOCOLS");
    message.data.data32[0] = atom(what);
    message.data.data32[1] = number;
    message.data.data32[2] = window;
    // With an empty event mask the message goes to the client that created the window. The
    // window's number in the third value is part of the ping.
    xcb_send_event(connection_, 0, window, 0, reinterpret_cast<const char*>(&message));
}

void private_screen::turn_wheel(int steps, bool across) {
    // X reports the wheel as buttons: 4 and 5 for up and down, 6 and 7 for left and right. Three
    // steps give three clicks of 4, and -2 across gives two of 6.
    const int button = across ? (steps > 0 ? 7 : 6) : (steps > 0 ? 4 : 5);
    for (int step = std::abs(steps); step > 0; --step) press(button, true), press(button, false);
}

// Locks the modifiers, as Caps Lock does for Shift. Pages get the keys themselves through the protocol.
void private_screen::hold(bool shift, bool control, bool alt) {
    constexpr std::uint8_t all = XCB_MOD_MASK_SHIFT | XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1;
    const auto wanted = static_cast<std::uint8_t>(
        (shift ? XCB_MOD_MASK_SHIFT : 0) | (control ? XCB_MOD_MASK_CONTROL : 0) | (alt ? XCB_MOD_MASK_1 : 0));
    // The first mask names the modifiers to change and the second those to lock, so any that are
    // not wanted are unlocked. Nothing is sent if the state stays the same.
    if (std::exchange(held_, wanted) != wanted)
        xcb_xkb_latch_lock_state(connection_, XCB_XKB_ID_USE_CORE_KBD, all, wanted, 0, 0, 0, 0, 0);
}

void private_screen::press_key(std::uint16_t key, bool shift, bool control) {
    struct row {
        std::uint16_t key;
        std::uint32_t symbol;
    };
    constexpr row rows[]{{VK_ESCAPE, 0xFF1B}, {VK_RETURN, 0xFF0D}, {VK_SPACE, 0x20},   {VK_UP, 0xFF52},
                         {VK_DOWN, 0xFF54},   {VK_LEFT, 0xFF51},   {VK_RIGHT, 0xFF53}, {VK_HOME, 0xFF50},
                         {VK_END, 0xFF57},    {VK_TAB, 0xFF09},    {VK_BACK, 0xFF08},  {VK_DELETE, 0xFFFF}};
    const auto found = std::ranges::find(rows, key, &row::key);
    if (found != std::end(rows))
        tap(found->symbol, shift, control);
    else if (control && key >= 'A' && key <= 'Z')
        tap(key | 0x20U, shift, control);
}

void private_screen::tap(std::uint32_t symbol, bool shift, bool control) {
    constexpr std::uint32_t shift_key = 0xFFE1, control_key = 0xFFE3;
    const auto found = keys_.find(symbol);
    if (found == keys_.end()) return;
    // Locked modifiers would change what the key means, so they are released and stay so until the
    // next hold().
    hold(false, false, false);
    const xcb_keycode_t all[]{shift || found->second.is_shifted ? keys_[shift_key].code : xcb_keycode_t{0},
                              control ? keys_[control_key].code : xcb_keycode_t{0}, found->second.code};
    // Presses all keys in order, then releases them in the same order. On an American keyboard, A
    // gives Shift down, A down, Shift up, A up; codes of zero are skipped.
    for (const std::uint8_t kind : {XCB_KEY_PRESS, XCB_KEY_RELEASE})
        for (const xcb_keycode_t each : all)
            if (each) xcb_test_fake_input(connection_, kind, each, XCB_CURRENT_TIME, root_, 0, 0, 0);
}

// Types by keys where the keyboard has all characters, else pastes the text.
bool private_screen::type(const std::u16string& text, std::uint32_t number) {
    constexpr std::uint32_t insert = 0xFF63;
    // One missing character sends the whole text through the clipboard. An empty text passes the
    // test and returns true with nothing typed.
    const bool has_keys = std::ranges::all_of(text, [this](char16_t each) {
        return each <= 0xFF && keys_.contains(each);  // only for Latin-1 are symbols and characters the same
    });
    if (has_keys) {
        for (const char16_t each : text) tap(each, false, false);
        return true;
    }
    offer(win::to_utf8(text));
    // Kept until answer_clipboard() hands over the text and reports it. Zero means that nothing is
    // pending, so a pasted text needs another number.
    typed_ = number;
    tap(insert, true, false);
    return false;
}

void private_screen::focus(std::uint32_t window) {
    // If the window later vanishes, the focus falls back to whatever window is below the pointer.
    xcb_set_input_focus(connection_, XCB_INPUT_FOCUS_POINTER_ROOT, window, XCB_CURRENT_TIME);
}

}  // namespace browser
