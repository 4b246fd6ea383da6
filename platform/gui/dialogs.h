// Dialogs that tell something, or ask for an answer, files, a folder, a colour, a printer. They belong to a
// window of the calling thread, or to none, and return when the user has answered; messages and timers go on
// meanwhile. Without a screen they answer as if the user had declined.
#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "draw/colour.h"
#include "draw/printjob.h"
#include "gui/window.h"

inline constexpr int IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7;

// Styles of `ask`: buttons, sign, default button, and the side of the text.
inline constexpr std::uint32_t MB_OK = 0, MB_OKCANCEL = 1, MB_ABORTRETRYIGNORE = 2, MB_YESNOCANCEL = 3,
                               MB_YESNO = 4, MB_RETRYCANCEL = 5, MB_ICONHAND = 0x10, MB_ICONQUESTION = 0x20,
                               MB_ICONEXCLAMATION = 0x30, MB_ICONASTERISK = 0x40, MB_DEFBUTTON2 = 0x100,
                               MB_DEFBUTTON3 = 0x200, MB_RIGHT = 0x80000, MB_RTLREADING = 0x100000;

namespace gui {

// Shows a message over its owner, which may be null, and returns the button's number: 0 when it could not be
// shown, IDCANCEL when it was ended without a button. Escape presses the button that changes nothing, if
// there is one. Ctrl+C copies the text.
int ask(HWND owner, std::u16string_view text, std::u16string_view title, std::uint32_t style);

struct file_filter {
    std::u16string title;                  // "Pictures"
    std::vector<std::u16string> patterns;  // "*.png", without regard to case
};

struct file_question {
    enum class kind : unsigned char { open, save, folder } what = kind::open;
    std::u16string title;      // empty: what the dialog does, such as "Open"
    std::u16string folder;     // shown first; empty: the folder of `name`, else the current directory
    std::u16string name;       // name or path of the proposed file; for `kind::folder` of a folder
    std::u16string extension;  // added to a typed name that has none; without a dot
    std::vector<file_filter> filters;
    bool several = false;
    bool must_exist = true, ask_before_creating = false;  // for `kind::open`
    bool ask_before_replacing = true;                     // for `kind::save`
    bool folder_must_exist = true;                        // the folder of a typed path
};
// Returns absolute paths. Offers only files that programs can open: names in UTF-8 without `\`.
std::optional<std::vector<std::u16string>> choose_files(HWND owner, const file_question& question);

// Colours that the user keeps beside the usual ones.
using own_colours = std::array<draw::colour, 16>;
std::optional<draw::colour> choose_colour(HWND owner, draw::colour now, own_colours& own);

// A list for `choose_from_lists`: the user chooses one item of each. False when the user declines.
struct list_question {
    std::u16string label;  // "&Rows:"
    std::vector<std::u16string> items;
    int chosen = 0;
};
[[nodiscard]] bool choose_from_lists(HWND owner, std::u16string_view title,
                                     std::span<list_question> questions);

struct printer_choice {
    draw::print_settings settings;
    int first_page = 1, last_page = 0;  // 0: to the end
};
std::optional<printer_choice> choose_printer(HWND owner, const printer_choice& now);

// Shows how far a long task is that blocks the program. After half a second a dialog over the owner appears,
// with a button that ends the task; without an owner it never does.
class long_work {
  public:
    long_work(HWND owner, std::u16string_view title);
    ~long_work();
    long_work(const long_work&) = delete;

    // Call this before each step, from 1 on; `what` names it, such as "Page". False when the user has ended
    // the task. While the dialog shows, messages run, and with them scripts, which may destroy any window.
    [[nodiscard]] bool goes_on(std::u16string_view what, int step, int steps);

  private:
    class window;

    const HWND owner_;
    const std::u16string title_;
    const std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
    std::unique_ptr<window> shown_;
};

}  // namespace gui
