// Web pages of a browser engine, which is a program of its own. This is all that the runtime sees of it; the
// rest is a shared object that is loaded with the first page.
//
// A page may be used from one thread. No call waits for the engine: its events are kept until `take_events`
// is called, and `woken` tells that there are some. Places count logical pixels on the user's screen.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "draw/geometry.h"
#include "draw/picture.h"
#include "gui/keys.h"
#include "gui/screen.h"

namespace browser {

// Scripts get 1 for `done`, an error for `refused`, and for the others the negated number.
enum class outcome : std::int16_t { done, failed, no_engine, timed_out, unknown_download, refused };

struct address_changed {
    std::u16string address;
};
struct load_started {};
struct history_changed {
    bool can_go_back, can_go_forward;
};
struct load_progress {
    int percent;
};
struct load_failed {
    int code;
    std::u16string reason, address;
};
struct title_changed {
    std::u16string title;
};
struct page_call {  // a script of the page has called `orvant(name, text)`
    std::u16string name, text;
};
struct window_wanted {
    std::u16string address;
    bool by_user;
};
struct download_started {
    int id;
    std::u16string file;
};
enum class download_state : std::uint8_t { running, paused, done, ended_early };
struct download_progress {
    int id;
    std::int64_t received, total, bytes_per_second;
    download_state state;
};
// After this the page waits for `accept_certificate`.
struct certificate_fault {
    std::int64_t number;
    std::u16string address, error, explanation;
};
struct answer {  // the answer to a question, by the question's number
    int question;
    outcome result;
    std::u16string text;  // the page's source
    std::string bytes;    // the PDF
};
struct print_wanted {};  // the page wants to be printed
struct files_wanted {    // must be answered by `choose_files`
    bool several;
};
struct copied {  // the page has copied a text
    std::u16string text;
};
struct painted {
    draw::region changed;  // in logical pixels of the page
};
struct pointer_changed {
    std::shared_ptr<const draw::picture> shape;  // null: hidden
    draw::point hot_spot;
};
// An open list or menu, which may reach beyond the page.
struct popup_painted {
    std::uint32_t popup;  // its number
    draw::rectangle on_screen;
};
struct popup_closed {
    std::uint32_t popup;
};
// A key that the page leaves to the window around it; see `is_for_window`.
struct key_unused {
    std::uint16_t key;
};
using event = std::variant<address_changed, load_started, history_changed, load_progress, load_failed,
                           title_changed, page_call, window_wanted, download_started, download_progress,
                           certificate_fault, answer, print_wanted, files_wanted, copied, painted,
                           pointer_changed, popup_painted, popup_closed, key_unused>;

// Whether a key opens menus and presses buttons of the window, unless the page uses it.
inline bool is_for_window(const gui::input& what) {
    const bool has_alt = what.modifiers & gui::modifier_alt && !(what.modifiers & MK_CONTROL);
    return what.kind == gui::input_kind::key_down && (has_alt || what.key == VK_MENU || what.key == VK_F10);
}

struct paper {
    draw::size area;                    // in 1/100 mm
    int first_page = 1, last_page = 0;  // 0: to the end
};

struct page_settings {
    bool refuses_windows = false, has_menu = true;
    bool refuses_files = false;  // no addresses of files, and no downloads on any page meanwhile
    friend bool operator==(const page_settings&, const page_settings&) = default;
};

class page {
  public:
    virtual ~page() = default;

    virtual std::vector<event> take_events() = 0;

    virtual outcome navigate(std::u16string_view address) = 0;
    virtual outcome go(int steps) = 0;  // in the history; backwards below 0
    virtual outcome reload() = 0;
    virtual outcome stop() = 0;
    virtual outcome zoom(int percent) = 0;
    virtual int zoomed() const = 0;
    virtual bool can_go_back() const = 0;
    virtual bool can_go_forward() const = 0;
    virtual void set(const page_settings&) = 0;
    virtual void accept_certificate(std::int64_t number, bool accept) = 0;

    // Return the number of a question, which an `answer` event answers later.
    virtual int ask_source() = 0;
    virtual int ask_pdf(const paper&) = 0;

    virtual int downloads() const = 0;  // that have not ended
    virtual outcome pause(int download) = 0;
    virtual outcome resume(int download) = 0;
    virtual outcome cancel(int download) = 0;

    virtual void place(const draw::rectangle& on_screen) = 0;
    virtual void take(const gui::input&) = 0;
    virtual void focus(bool) = 0;
    virtual void choose_files(const std::vector<std::u16string>&) = 0;  // empty: the user has declined
    // Sets the text that the page pastes next.
    virtual void put_on_clipboard(std::u16string_view text) = 0;
    // Pixels of the page for a logical one. Stays the same when the scale of the user's screen changes.
    virtual double scale() const = 0;
    // Runs a call with the pixels of the page (0) or of a popup, or not at all while there are none.
    virtual void look(std::uint32_t popup, const std::function<void(const draw::picture&)>&) const = 0;
};

class engine {
  public:
    // `woken` runs on the engine's thread, until the page is destroyed. Returns null when no engine is
    // installed.
    virtual std::unique_ptr<page> open(std::function<void()> woken) = 0;
    // Settings for all pages, before the first one: useragent, language, proxy, datafolder, downloadfolder.
    virtual outcome set(std::u16string_view name, std::u16string_view value) = 0;
    virtual std::optional<std::u16string> get(std::u16string_view name) const = 0;

  protected:
    ~engine() = default;
};

}  // namespace browser
