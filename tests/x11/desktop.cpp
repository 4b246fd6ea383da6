/*
 * Starts a separate X server for a test, Xvfb or Xorg with a dummy driver, if wanted with settings
 * and a window manager, and opens the screen under test on it. The server, its name and the link
 * to it must be ready before the screen is opened, which the order of base class and derived class
 * ensures. Inputs arrive through take, wait in a list under a lock and are picked out by next; the
 * offered clipboard data is guarded by the same lock. Checks of pixels and properties use a
 * separate connection, so they see what the server holds.
 */
#include "desktop.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <thread>

#include "endprogram.h"
#include "folders.h"
#include "win/module.h"

#ifdef __SANITIZE_ADDRESS__
// The sanitizer's runtime looks these functions up by name, so they must stay visible even if the
// program is built with hidden symbols.
#define SEEN __attribute__((visibility("default")))
// Faults of libraries: xkbcommon copies texts without a closing 0 by their length, which strict checks
// refuse; the input method's client leaks a record for each key; fontconfig keeps memory for ever.
extern "C" SEEN const char* __asan_default_suppressions() { return "interceptor_via_lib:libxkbcommon-x11"; }
extern "C" SEEN const char* __lsan_default_suppressions() {
    return "leak:xcb_xim_forward_event\nleak:libfontconfig";
}
#endif

namespace {

constexpr std::chrono::seconds patience(100);  // for busy machines: only a test that fails waits so long

// The zero asks the server to create an unknown name. XCB_ATOM_NONE comes back only when there is
// no reply.
xcb_atom_t atom(xcb_connection_t* link, const std::string& name) {
    xcb_intern_atom_reply_t* const answer =
        xcb_intern_atom_reply(link, xcb_intern_atom(link, 0, name.size(), name.data()), nullptr);
    const xcb_atom_t result = answer ? answer->atom : xcb_atom_t{XCB_ATOM_NONE};
    std::free(answer);
    return result;
}

}  // namespace

// The argument list is built before the fork, so the child allocates nothing of its own before
// execvp. The list needs the null pointer at its end, and the pointers stay valid because command
// outlives the call.
child_process::child_process(const std::vector<std::string>& command, int keep_open) {
    std::vector<char*> arguments;
    for (const std::string& one : command) arguments.push_back(const_cast<char*>(one.c_str()));
    arguments.push_back(nullptr);
    id_ = fork();
    if (id_ != 0) return;
    // The kernel kills the child when the thread that forked it ends, so it does not outlive a
    // crashed test. The setting survives execvp.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    // The flag is cleared in the child alone: this one program inherits the descriptor, while
    // others started meanwhile still lose it at their exec.
    if (keep_open >= 0) fcntl(keep_open, F_SETFD, 0);
    const int nowhere = ::open("/dev/null", O_WRONLY);
    dup2(nowhere, 1);
    dup2(nowhere, 2);
    execvp(arguments[0], arguments.data());
    // This is reached only if execvp fails. _exit skips the exit handlers and buffered output
    // copied from the parent; 127 is the shell's code for a command not found.
    _exit(127);
}

// The process held so far passes to the other object, so neither number is lost.
child_process& child_process::operator=(child_process&& other) noexcept {
    std::swap(id_, other.id_);
    return *this;
}

// The number is cleared before it is used, so a second call does nothing.
void child_process::end() {
    if (id_) end_program(std::exchange(id_, 0));
}

// Only Xorg loads drivers of devices. With the driver "dummy" it needs no monitor and no console.
std::vector<std::string> x_server::command(const desktop_options& options) const {
    // "-r" turns off the repetition of keys: on a slow machine xdotool may hold one down for long.
    std::vector<std::string> words{"Xvfb", "-r", "-screen", "0", "1000x700x" + std::to_string(options.depth)};
    if (!options.devices.empty()) {
        const std::string file = folder_.path() / "xorg.conf", log = folder_.path() / "xorg.log";
        write_file(file, options.devices + R"(
Section "Device"
    Identifier "card"
    Driver "dummy"
    VideoRam 16384
EndSection
Section "Monitor"
    Identifier "monitor"
    HorizSync 5.0 - 1000.0
    VertRefresh 5.0 - 200.0
EndSection
Section "Screen"
    Identifier "screen"
    Device "card"
    Monitor "monitor"
    DefaultDepth 24
    SubSection "Display"
        Depth 24
        Modes "1024x768"
    EndSubSection
EndSection
Section "ServerFlags"
    Option "AutoAddDevices" "false"
EndSection
)");
        // This replaces the Xvfb words altogether, so options.depth has no effect here: the screen
        // has 1024x768 pixels and depth 24. The words from options.server follow in both cases.
        words = {"Xorg", "-config", file, "-logfile", log, "-noreset", "-novtswitch", "-sharevts"};
    }
    words.insert(words.end(), options.server.begin(), options.server.end());
    return words;
}

// The server picks a free display number itself and writes it to a pipe once it is ready, so test
// programs can run side by side without agreeing on numbers. The digits "7" and a line end give
// the name ":7".
x_server::x_server(const desktop_options& options) {
    int ends[2];
    // Both ends close at exec; child_process lifts that for the writing end in the server alone.
    if (pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("pipe");
    std::vector<std::string> words = command(options);
    words.insert(words.end(), {"-displayfd", std::to_string(ends[1]), "-nolisten", "tcp"});
    server_ = child_process(words, ends[1]);
    ::close(ends[1]);
    std::string number;
    // The parent's copy of the writing end is already closed, so read meets the end of the pipe if
    // the server dies silently. Otherwise this loop would wait for ever.
    for (char digit; read(ends[0], &digit, 1) == 1 && digit != '\n';) number += digit;
    ::close(ends[0]);
    name_ = ":" + number;
    tell_programs();

    // This link stays open until the destructor. An X server may reset itself when its last client
    // leaves, which would lose properties and atoms between two screens.
    link_ = xcb_connect(name_.c_str(), nullptr);
    // xcb_connect returns an object even when it fails, so the error has to be asked for.
    if (xcb_connection_has_error(link_)) throw std::runtime_error("no X server");
    root_ = xcb_setup_roots_iterator(xcb_get_setup(link_)).data->root;
    if (!options.resources.empty()) set_resources(options.resources);
    if (!options.settings.empty()) {
        manager_of_settings_ = xcb_generate_id(link_);
        xcb_create_window(link_, 0, manager_of_settings_, root_, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                          0, 0, nullptr);
        // The settings are written before the selection is claimed, so whoever finds the owner
        // finds its settings too.
        set_settings(options.settings);
        xcb_set_selection_owner(link_, manager_of_settings_, atom(link_, "_XSETTINGS_S0"), XCB_CURRENT_TIME);
        // The reply comes only after the server has handled the requests before it, so the owner
        // is in place when the screen opens.
        std::free(xcb_get_input_focus_reply(link_, xcb_get_input_focus(link_), nullptr));
    }
    xcb_flush(link_);
    if (options.manager) {
        // Openbox announces itself before it manages windows, and runs its start-up command after that.
        const std::string ready = folder_.path() / "ready";
        manager_ = child_process({"openbox", "--sm-disable", "--config-file",
                                  source_folder("/tests/x11/openbox.xml"), "--startup", "touch " + ready});
        // Removing the file is both the test and the tidying: it succeeds only once openbox has
        // run its start-up command.
        if (!eventually([&] { return unlink(ready.c_str()) == 0; }))
            throw std::runtime_error("no window manager");
    }
}

desktop::desktop(const desktop_options& options) : x_server(options) { open_screen(); }

// Also used to open a screen again after close_screen. The new screen is made before reset drops
// an old one, so without closing first both would exist for a moment.
void desktop::open_screen() {
    std::u16string why_not;
    const auto open = reinterpret_cast<gui::open_screen_function>(
        GetProcAddress(LoadLibraryW(u"screenx11.dll"), "ov_open_screen"));
    screen_.reset(open(*this, why_not));
    if (!screen_) throw std::runtime_error("no screen");
}

x_server::~x_server() { xcb_disconnect(link_); }

std::unique_ptr<gui::surface> desktop::open(HWND window, draw::rectangle place, gui::surface_kind kind,
                                            HWND owner, std::uint32_t colour) {
    gui::surface_request request{window, kind, owner, place};
    request.resizable = request.minimise = request.maximise = kind == gui::surface_kind::window;
    // The surface is painted before anybody shows it, so its first visible contents already have
    // the expected colour.
    std::unique_ptr<gui::surface> made = screen_->open(request);
    paint(*made, colour);
    return made;
}

// Returns only after the colour has been looked for in the middle of the surface, so nothing may
// cover that point. A wrong colour is recorded as a failure, but the surface is still returned.
std::unique_ptr<gui::surface> desktop::show(HWND window, draw::rectangle place, gui::surface_kind kind,
                                            HWND owner, std::uint32_t colour) {
    std::unique_ptr<gui::surface> made = open(window, place, kind, owner, colour);
    const bool popup = kind == gui::surface_kind::popup;
    made->show(gui::surface_state::normal, !popup);
    // Popups are not waited for here. For the other kinds this also drops the inputs that came
    // before the activation.
    if (!popup) next(gui::input_kind::activated, window);
    // Places are in units of the surface, pixels in those of the server: edges at 100 and 300 with
    // scale 1.5 give x = 300.
    const int x = static_cast<int>((place.left + place.right) / 2 * made->scale()),
              y = static_cast<int>((place.top + place.bottom) / 2 * made->scale());
    EXPECT_TRUE(shows(x, y, colour)) << std::hex << pixel(x, y);
    return made;
}

void desktop::paint(gui::surface& target, std::uint32_t colour) {
    std::ranges::fill(target.pixels(), colour);
    target.present(draw::rectangle::at({}, target.area()));
}

gui::input desktop::next(gui::input_kind kind, HWND window) {
    // A null window matches an input of this kind for any window.
    return next("kind " + std::to_string(static_cast<int>(kind)),
                [=](const gui::input& one) { return one.kind == kind && (!window || one.window == window); });
}

// Removes the match and everything before it, so tests must ask in the order of arrival: with a,
// b, c waiting, asking for b leaves only c, and a is gone.
gui::input desktop::next(const std::string& what, const std::function<bool(const gui::input&)>& like) {
    std::unique_lock guard(lock_);
    std::vector<gui::input>::iterator found;
    // The lock is held again when the wait ends, so found stays valid until the erase below.
    const bool came = changed_.wait_for(guard, patience, [&] {
        found = std::ranges::find_if(inputs_, like);
        return found != inputs_.end();
    });
    if (!came) {
        // The test goes on after this failure, with an empty input as the result.
        ADD_FAILURE() << "this input has not come: " << what;
        return {};
    }
    gui::input result = std::move(*found);
    inputs_.erase(inputs_.begin(), found + 1);
    return result;
}

// Looks only at what has arrived so far, without waiting or removing. A false result does not rule
// out that the input is still on its way.
bool desktop::came(gui::input_kind kind, HWND window) {
    const std::lock_guard guard(lock_);
    return std::ranges::any_of(
        inputs_, [=](const gui::input& one) { return one.kind == kind && one.window == window; });
}

void desktop::forget_inputs() {
    const std::lock_guard guard(lock_);
    inputs_.clear();
}

void desktop::take(gui::input&& what) {
    {
        const std::lock_guard guard(lock_);
        inputs_.push_back(std::move(what));
    }
    // The lock is released before waking, so a waiting next can take it at once.
    changed_.notify_all();
}

// Without a reply, as for a point outside the screen, the result is 0, the same as black. At depth
// 16 only two bytes are copied and the value stays in the server's packed form, so colours to
// compare must have that form too.
std::uint32_t x_server::pixel(int x, int y) {
    xcb_get_image_reply_t* const image = xcb_get_image_reply(
        link_,
        xcb_get_image(link_, XCB_IMAGE_FORMAT_Z_PIXMAP, root_, static_cast<std::int16_t>(x),
                      static_cast<std::int16_t>(y), 1, 1, ~0U),
        nullptr);
    if (!image) return 0;
    std::uint32_t value = 0;
    std::memcpy(&value, xcb_get_image_data(image), image->depth == 16 ? 2 : 4);
    std::free(image);
    // The top byte holds no colour at depth 24: 0xFF336699 becomes 0x336699.
    return value & 0xFFFFFF;
}

bool x_server::shows(int x, int y, std::uint32_t colour) {
    return eventually([&] { return pixel(x, y) == (colour & 0xFFFFFF); });
}

// Translating from the root to itself yields the root's direct child at that point. With a window
// manager this is usually its frame, not the program's own window.
xcb_window_t x_server::window_at(int x, int y) {
    xcb_translate_coordinates_reply_t* const answer = xcb_translate_coordinates_reply(
        link_,
        xcb_translate_coordinates(link_, root_, root_, static_cast<std::int16_t>(x),
                                  static_cast<std::int16_t>(y)),
        nullptr);
    const xcb_window_t found = answer ? answer->child : xcb_window_t{XCB_WINDOW_NONE};
    std::free(answer);
    return found;
}

void x_server::save_picture(const std::string& file) {
    xcb_get_image_reply_t* const image = xcb_get_image_reply(
        link_, xcb_get_image(link_, XCB_IMAGE_FORMAT_Z_PIXMAP, root_, 0, 0, 1000, 700, ~0U), nullptr);
    if (!image) return;
    std::ofstream out(file, std::ios::binary);
    out << "P6 1000 700 255\n";
    const std::uint8_t* const data = xcb_get_image_data(image);
    // Each pixel has four bytes, blue first, while the picture file wants red first: 99 66 33 00
    // is written as 33 66 99.
    for (int i = 0; i < 1000 * 700; ++i) out << data[i * 4 + 2] << data[i * 4 + 1] << data[i * 4];
    std::free(image);
}

// The data is stored before the screen announces the kinds, so a request that follows at once
// finds it. The lock is released before that call, because clipboard_data needs it to answer.
void desktop::offer(std::map<std::string, std::string> what) {
    std::vector<std::string> kinds;
    for (const auto& [kind, data] : what) kinds.push_back(kind);
    {
        const std::lock_guard guard(lock_);
        offered_ = std::move(what);
    }
    screen_->offer(kinds);
}

std::vector<std::byte> desktop::clipboard_data(std::string_view kind) {
    const std::lock_guard guard(lock_);
    // A kind that is not offered gets an empty entry here and gives empty data. The bytes are
    // copied under the lock, so a later offer cannot change them.
    const std::string& data = offered_[std::string(kind)];
    const auto* const first = reinterpret_cast<const std::byte*>(data.data());
    return {first, first + data.size()};
}

// A missing property and a failed request both give an empty text. The length counts units of four
// bytes, so values are cut after 400,000 bytes.
std::string x_server::property(xcb_window_t window, const std::string& name) {
    xcb_get_property_reply_t* const answer = xcb_get_property_reply(
        link_, xcb_get_property(link_, 0, window, atom(link_, name), XCB_ATOM_ANY, 0, 100'000), nullptr);
    if (!answer) return {};
    std::string value(static_cast<const char*>(xcb_get_property_value(answer)),
                      static_cast<std::size_t>(xcb_get_property_value_length(answer)));
    std::free(answer);
    return value;
}

void x_server::set_resources(const std::string& resources) {
    xcb_change_property(link_, XCB_PROP_MODE_REPLACE, root_, XCB_ATOM_RESOURCE_MANAGER, XCB_ATOM_STRING, 8,
                        resources.size(), resources.data());
    xcb_flush(link_);
}

// Needs the window that the constructor makes only when options.settings is not empty. The new
// text replaces the old one entirely.
void x_server::set_settings(const std::string& settings) {
    const xcb_atom_t property = atom(link_, "_XSETTINGS_SETTINGS");
    xcb_change_property(link_, XCB_PROP_MODE_REPLACE, manager_of_settings_, property, property, 8,
                        settings.size(), settings.data());
    xcb_flush(link_);
}

// Puts the window into a new frame and moves only the frame. The window's position within its
// parent stays the same, so the server reports no move to it. If it lies at (10, 10) in its parent
// and way is (200, 100), it ends at (210, 110) on the screen.
void x_server::move_without_a_word(xcb_window_t window, draw::point way) {
    const xcb_window_t frame = xcb_generate_id(link_);
    // The override flag keeps a window manager from taking charge of the frame.
    const std::uint32_t is_plain = 1,
                        corner[]{static_cast<std::uint32_t>(way.x), static_cast<std::uint32_t>(way.y)};
    xcb_create_window(link_, 0, frame, root_, 0, 0, 1000, 700, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, 0,
                      XCB_CW_OVERRIDE_REDIRECT, &is_plain);
    xcb_map_window(link_, frame);
    xcb_get_geometry_reply_t* const place =
        xcb_get_geometry_reply(link_, xcb_get_geometry(link_, window), nullptr);
    xcb_reparent_window(link_, window, frame, place->x, place->y);
    std::free(place);
    xcb_flush(link_);
    std::this_thread::sleep_for(std::chrono::milliseconds(600));  // the new frame's events pass meanwhile
    xcb_configure_window(link_, frame, XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y, corner);
    xcb_flush(link_);
}

// Reads until every holder of the pipe has closed it, so a program that stays in the background
// must have its output sent elsewhere, as the calls that copy with xclip do. A non-zero exit is
// recorded as a failure, but what was printed is still returned.
std::string run(const std::string& command) {
    std::string printed;
    FILE* const pipe = popen(("timeout 200 " + command).c_str(), "re");
    char buffer[4096];
    for (std::size_t length; (length = fread(buffer, 1, sizeof buffer, pipe)) > 0;)
        printed.append(buffer, length);
    EXPECT_EQ(pclose(pipe), 0) << command;
    return printed;
}

// The condition is tried before the clock is read, so it gets at least one try, and one more after
// a sleep that passes the limit. It may run many times, so its side effects must bear repetition.
bool eventually(const std::function<bool()>& holds) {
    const auto limit = std::chrono::steady_clock::now() + patience;
    while (!holds()) {
        if (std::chrono::steady_clock::now() > limit) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return true;
}
