// Speaks with screen readers over their own bus (AT-SPI). Every window and every part of one is an object
// there, named by its path. The program itself is the root, and the top-level windows are its children.
//
// Only the last state of the object with the focus is kept. After `look` it is compared with the new one, and
// readers are told what has changed.
#pragma once

#include <systemd/sd-bus.h>

#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "gui/accessible.h"

namespace readers {

struct object {
    HWND window = nullptr;  // null: the program
    int part = 0;

    friend bool operator==(const object&, const object&) = default;
};
std::string path_of(const object&);
std::optional<object> object_at(const std::string& path);

class server final : public gui::reader {
  public:
    explicit server(gui::accessible_windows& windows);
    ~server() override;

    void look(HWND active, HWND focus) override;
    void offer(const gui::display_key&, gui::key_answer) override;

    gui::accessible_windows& windows() const { return windows_; }
    std::optional<gui::accessible> ask(const object&) const;
    // Lists the parts, then the child windows. Tables may have millions of parts, so the list is limited.
    std::vector<object> children(const object&, const gui::accessible& what) const;
    int count_children(const object&, const gui::accessible& what) const;
    std::optional<object> child(const object&, const gui::accessible& what, int place) const;
    object parent(const object&) const;
    int place_in_parent(const object&) const;
    bool is_active(const object& one) const { return one.window && one == object{active_, 0}; }
    // Only one object is focused for readers, even if windows, rows and open menus all say so.
    bool is_focused(const object& one) const { return one.window && one == focus_; }
    int append(sd_bus_message* to, const std::optional<object>&) const;  // as a bus name and a path
    const std::string& desktop_name() const { return desktop_name_; }
    const std::string& desktop_path() const { return desktop_path_; }
    int id = 0;  // the desktop's number for the program

  private:
    bool has_menu_bar(const object&, const gui::accessible& what) const;
    std::vector<HWND> windows_in(const object&, const gui::accessible& what) const;
    bool join();  // false when readers have no bus
    void run();
    void offer_keys();
    void leave();
    void compare();
    void compare_windows();
    void compare_text(const gui::accessible& now);
    void tell_description(const gui::accessible& now);
    void changed_state(const object&, const char* state, bool on);
    void tell(const object&, const char* kind, const char* detail, int first, int second,
              const char* text = "");
    void tell_window(HWND window, const char* what);
    void tell_child(bool added, int place, HWND window);

    gui::accessible_windows& windows_;
    sd_bus* bus_ = nullptr;
    std::string own_name_, desktop_name_, desktop_path_;
    std::thread thread_;
    int wake_up_ = -1;
    bool ended_ = false;

    std::mutex lock_;
    HWND next_active_ = nullptr, next_focus_ = nullptr;
    std::vector<std::pair<gui::display_key, gui::key_answer>> keys_;  // keys that were not offered yet
    bool has_left_ = false;  // there is no bus of readers, or it has ended

    HWND active_ = nullptr;
    std::vector<HWND> tops_;
    object focus_;
    gui::accessible told_;
};

// Answers a message to one of the objects. Returns 0 when the object or the call is unknown.
int answer(server&, sd_bus_message*);

}  // namespace readers
