// A desktop for one test: an X server without a monitor, a window manager, and the screen under test. xdotool
// acts as the user.
#pragma once

#include <sys/types.h>
#include <xcb/xcb.h>

#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "folders.h"
#include "gui/screen.h"

struct desktop_options {
    std::vector<std::string> server;  // further arguments for the X server
    int depth = 24;
    bool manager = true;
    std::string resources;  // such as "Xft.dpi: 144"
    std::string settings;   // the bytes of a property _XSETTINGS_SETTINGS
    std::string devices;    // sections of a configuration for Xorg, which then runs instead of Xvfb
};

// Runs a program, and ends it with this object.
class child_process {
  public:
    child_process() = default;
    explicit child_process(const std::vector<std::string>& command, int keep_open = -1);
    child_process(child_process&& other) noexcept : id_(std::exchange(other.id_, 0)) {}
    child_process& operator=(child_process&&) noexcept;
    ~child_process() { end(); }
    void end();

  private:
    pid_t id_ = 0;
};

class x_server {
  public:
    explicit x_server(const desktop_options& options = {});
    ~x_server();
    x_server(const x_server&) = delete;

    void end_server() { server_.end(); }
    void tell_programs() const { setenv("DISPLAY", name_.c_str(), 1); }
    std::uint32_t pixel(int x, int y);               // of the whole screen, without alpha
    bool shows(int x, int y, std::uint32_t colour);  // waits until it does
    xcb_window_t window_at(int x, int y);            // the window's frame, or the window if it has none
    void save_picture(const std::string& file);      // a PPM file of the whole screen, for debugging
    std::string property(xcb_window_t window, const std::string& name);
    void set_resources(const std::string& resources);
    void set_settings(const std::string& settings);  // only when the desktop was made with settings
    // Puts a window into a frame and moves the frame, of which the window gets no event.
    void move_without_a_word(xcb_window_t window, draw::point way);

  protected:
    std::vector<std::string> command(const desktop_options& options) const;

    temporary_folder folder_;
    child_process server_, manager_;
    std::string name_;
    xcb_connection_t* link_ = nullptr;
    xcb_window_t root_ = 0, manager_of_settings_ = 0;
};

class desktop : public x_server, public gui::input_sink {
  public:
    explicit desktop(const desktop_options& options = {});

    gui::screen& screen() { return *screen_; }
    void close_screen() { screen_.reset(); }
    void open_screen();

    // Makes a window painted in one colour. `show` also waits until it is on the screen.
    std::unique_ptr<gui::surface> open(HWND window, draw::rectangle place,
                                       gui::surface_kind kind = gui::surface_kind::window,
                                       HWND owner = nullptr, std::uint32_t colour = 0xFF3060C0);
    std::unique_ptr<gui::surface> show(HWND window, draw::rectangle place,
                                       gui::surface_kind kind = gui::surface_kind::window,
                                       HWND owner = nullptr, std::uint32_t colour = 0xFF3060C0);
    static void paint(gui::surface&, std::uint32_t colour);

    // Waits for an input of this kind since the last call, and returns it. Fails the test when none comes.
    gui::input next(gui::input_kind kind, HWND window = nullptr);
    gui::input next(const std::string& what, const std::function<bool(const gui::input&)>& like);
    bool came(gui::input_kind kind, HWND window);  // doesn't wait
    void forget_inputs();

    void offer(std::map<std::string, std::string> what);
    // When set, gets all keys first, as a screen reader does.
    std::function<void(const gui::display_key&, gui::key_answer)> reader;

  private:
    void take(gui::input&& what) override;
    bool offer(const gui::display_key& key, gui::key_answer answer) override {
        if (reader) reader(key, std::move(answer));
        return static_cast<bool>(reader);
    }
    std::vector<std::byte> clipboard_data(std::string_view kind) override;
    std::vector<std::byte> dragged_data(std::string_view kind) override { return clipboard_data(kind); }

    std::mutex lock_;
    std::condition_variable changed_;
    std::vector<gui::input> inputs_;
    std::map<std::string, std::string> offered_;
    std::unique_ptr<gui::screen> screen_;
};

// Runs a shell command, and returns what it prints.
std::string run(const std::string& command);
// Returns a command that waits for a window with this title and prints its number. The loop is needed because
// xdotool gives up when any other window closes during the search.
inline std::string find_window(const std::string& title) {
    return "sh -c \"until xdotool search --sync --onlyvisible --name '^" + title + "$'; do sleep 0.1; done\"";
}
// Returns a command that waits until the window with this title has the focus.
inline std::string find_focus_on(const std::string& title) {
    return "sh -c \"until xdotool getwindowfocus -f getwindowname | grep -qx '" + title +
           "'; do sleep 0.01; done\"";
}
// Waits until `holds` returns true. Returns false when that takes too long.
bool eventually(const std::function<bool()>& holds);
inline HWND window_number(int number) { return reinterpret_cast<HWND>(static_cast<std::intptr_t>(number)); }
