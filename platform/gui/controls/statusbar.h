// Status bars: a row of panes. The first one shows the window's text; on the others programs lay controls of
// their own, such as a clock. Panes count from 1.
#pragma once

#include <optional>

#include "gui/window.h"

namespace gui::status_bar {

struct pane {
    int width = 0;  // 0: shares what the others leave
    std::optional<draw::colour> ground, text;
};
struct colours {
    draw::colour line, border;
    bool has_border = false;
};

// The first panes stay as they are.
void set_count(HWND bar, int count);
int count(HWND bar);
// Inserts a pane before this one, or behind the last.
bool insert(HWND bar, int before, const pane& described);
bool remove(HWND bar, int number);
// Returns null when there is no such pane.
const pane* find(HWND bar, int number);
void change(HWND bar, int number, const pane& described);
int width_of(HWND bar, int number);  // as it is shown

// Without colours the bar looks as the desktop's do.
void set_colours(HWND bar, const std::optional<colours>& own);

}  // namespace gui::status_bar
