// What screen readers are told of windows, and how their users work with what they find.
//
// A window is asked by WM_GETOBJECT. Its first parameter leads to an `accessible`; its second one is
// OBJID_CLIENT for the window itself, or the number of one of its parts, such as a row, from 1. Who knows
// something writes it, the program's own procedure first, and hands the message on: the layer adds what is
// still missing. A control with parts answers the message in its `handle` and calls the default for the rest.
//
// All that talks to readers is a shared object of its own, `access`, which is opened when the desktop says
// that one is in use. It asks through `accessible_windows` and is told through `reader`.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "draw/geometry.h"
#include "gui/screen.h"
#include "win/types.h"

inline constexpr std::int32_t OBJID_CLIENT = -4;

namespace gui {

// The numbers are those of programs.
enum class accessible_role : std::int32_t {
    unknown,
    title_bar,
    menu_bar,
    scroll_bar,
    alert = 8,
    window,
    client,
    menu,
    menu_item,
    tool_tip,
    application,
    document,
    pane,
    chart,
    dialog,
    border,
    group,
    separator,
    tool_bar,
    status_bar,
    table,
    column_header,
    row_header,
    column,
    row,
    cell,
    link,
    list = 33,
    list_item,
    tree,
    tree_item,
    tab,
    page,
    indicator,
    picture,
    label,
    text,
    button,
    check_box,
    radio_button,
    combo_box,
    drop_list,
    progress_bar,
    slider = 51,
    spin_button,
    tab_list = 60,
};

struct accessible {
    std::u16string name, description, shortcut;
    accessible_role role = accessible_role::unknown;
    draw::rectangle place;  // on the screen

    bool enabled = true, visible = true, focusable = false, focused = false;
    bool checkable = false, checked = false, mixed = false, pressed = false;
    bool expandable = false, expanded = false, selectable = false, selected = false;
    bool modal = false, password = false, several_lines = false, read_only = false;

    std::uint32_t number = 0;  // of a menu, or the command of its item

    std::optional<std::u16string> text;  // of what can be read letter by letter; positions count its units
    std::size_t caret = 0, anchor = 0;   // the selection lies between
    std::size_t before = 0;              // of a part: units of the window's text that stand before its own
    struct range {
        double least, most, now;
    };
    std::optional<range> value;
    std::u16string action;       // "press", when something can be done with it
    int parts = 0, current = 0;  // how many there are, and the one that the keys work on; 0: none
    int level = 0;               // of a tree's item, from 1
    // Of a table with cells: their names. Its parts are the headings of the columns, and then the cells.
    std::vector<std::u16string> columns;
};

// Where a part of such a table stands. Row 0 has the headings; the columns count from 1.
struct accessible_cell {
    int row = 0, column = 0;

    static accessible_cell of(int part, std::size_t columns) {
        const int width = static_cast<int>(columns);
        return width ? accessible_cell{(part - 1) / width, (part - 1) % width + 1} : accessible_cell();
    }
    // 0 for a row so far down that there are no numbers for it.
    int part(std::size_t columns) const {
        const std::int64_t found = std::int64_t{row} * static_cast<std::int64_t>(columns) + column;
        return found > INT32_MAX ? 0 : static_cast<int>(found);
    }
};

// The record that the first parameter of WM_GETOBJECT leads to. Null for a number that a program has made up.
accessible* asked_by(std::uintptr_t first);
// What a window of this thread answers for itself, or for one of its parts.
accessible ask_window(HWND window, std::intptr_t part = OBJID_CLIENT);

// Called on the reader's thread. Each call asks the window's thread and waits for a moment at most: a script
// may be busy. Then the answer is that of a window that is gone.
class accessible_windows {
  public:
    virtual std::vector<HWND> children(HWND window) = 0;  // null: the top-level windows
    virtual HWND parent(HWND window) = 0;
    virtual std::optional<accessible> ask(HWND window, int part) = 0;  // part 0: the window itself
    virtual bool act(HWND window, int part) = 0;                       // its action
    virtual bool take_focus(HWND window) = 0;
    virtual bool select(HWND window, std::size_t anchor, std::size_t caret) = 0;
    virtual bool write(HWND window, std::u16string_view text) = 0;

  protected:
    ~accessible_windows() = default;
};

class reader {
  public:
    virtual ~reader() = default;
    // Something may have changed where the user works. From any thread; never waits.
    virtual void look(HWND active, HWND focus) = 0;
    // A key, before a program gets it. The same; the answer may come on any thread, or never.
    virtual void offer(const display_key&, key_answer) = 0;
};
bool offer_to_reader(const display_key&, key_answer);  // false: there is none

// What `access` exports as `ov_open_reader`.
using open_reader_function = reader* (*)(accessible_windows& windows);

// From now on the desktop's readers, and test tools, find the program's windows. Happens by itself when the
// desktop says that a screen reader is in use.
void start_reader();

}  // namespace gui
