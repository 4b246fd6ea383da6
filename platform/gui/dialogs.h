// Dialogs that ask for something: files, a folder, a colour, a printer. They belong to a window of the
// calling thread, or to none, and return when the user has answered; messages and timers go on meanwhile.
// Without a screen they answer as if the user had declined.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "draw/colour.h"
#include "draw/printjob.h"
#include "gui/window.h"

namespace gui {

struct file_filter {
    std::u16string title;                  // "Pictures"
    std::vector<std::u16string> patterns;  // "*.png", without regard to case
};

struct file_question {
    enum class kind : unsigned char { open, save, folder } what = kind::open;
    std::u16string title;
    std::u16string folder;     // where it begins; empty: that of the name, else the current directory
    std::u16string name;       // a file's name or path, for a folder that one
    std::u16string extension;  // of a typed name that has none; without a dot
    std::vector<file_filter> filters;
    bool several = false;
    bool must_exist = true, ask_before_creating = false;  // when it opens
    bool ask_before_replacing = true;                     // when it saves
    bool folder_must_exist = true;                        // of a typed path
};
// Whole paths. Only what this system's programs can open is offered: names in UTF-8 without `\`.
std::optional<std::vector<std::u16string>> choose_files(HWND owner, const file_question& question);

// Colours that the user keeps beside the usual ones.
using own_colours = std::array<draw::colour, 16>;
std::optional<draw::colour> choose_colour(HWND owner, draw::colour now, own_colours& own);

struct printer_choice {
    draw::print_settings settings;
    int first_page = 1, last_page = 0;  // 0: all that follow
};
std::optional<printer_choice> choose_printer(HWND owner, const printer_choice& now);

}  // namespace gui
