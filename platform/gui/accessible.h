// What screen readers learn about windows, and what they can do with them.
//
// A window describes itself in answer to WM_GETOBJECT. The first parameter points to an `accessible` that it
// fills in; the second is OBJID_CLIENT for the window itself, or the number, from 1, of one of its parts,
// such as a row. Each procedure writes what it knows and passes the message on, the program's own one first;
// DefWindowProcW adds what is still missing. A control usually does so in `control::describe`.
//
// The connection to screen readers is a shared library of its own, `access`, which is opened when the desktop
// says that a reader is in use. It asks through `accessible_windows` and is told through `reader`.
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

// Roles, by the numbers that programs use for them.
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

    std::uint32_t number = 0;  // the number of a menu, or the command of a menu item

    // text that can be read letter by letter; positions count its UTF-16 units
    std::optional<std::u16string> text;
    std::size_t caret = 0, anchor = 0;  // the two ends of the selection
    std::size_t before = 0;  // for a part: how many units of the window's text stand before the part's own
    struct range {
        double least, most, now;
    };
    std::optional<range> value;
    std::u16string action;       // what `act` does, such as "press"; empty: nothing
    int parts = 0, current = 0;  // the number of parts, and the part that the keys work on; 0: none
    int level = 0;               // of a tree's item, from 1
    // The column names of a table with cells. Its parts are the headings of the columns, then the cells.
    std::vector<std::u16string> columns;
};

// Where a part of a table with `columns` stands. Row 0 has the headings; the columns count from 1.
struct accessible_cell {
    int row = 0, column = 0;

    static accessible_cell of(int part, std::size_t columns) {
        const int width = static_cast<int>(columns);
        return width ? accessible_cell{(part - 1) / width, (part - 1) % width + 1} : accessible_cell();
    }
    // Returns the number of the part; 0 when the row is so far down that the number does not fit.
    int part(std::size_t columns) const {
        const std::int64_t found = std::int64_t{row} * static_cast<std::int64_t>(columns) + column;
        return found > INT32_MAX ? 0 : static_cast<int>(found);
    }
};

// The record that the first parameter of WM_GETOBJECT points to; null when a program made it up.
accessible* asked_by(std::uintptr_t first);
// Asks a window of this thread to describe itself, or one of its parts.
accessible ask_window(HWND window, std::intptr_t part = OBJID_CLIENT);

// What a screen reader can ask of windows, on the reader's own thread. A busy window is waited for only a
// second; it then counts as destroyed.
class accessible_windows {
  public:
    virtual std::vector<HWND> children(HWND window) = 0;  // null: the top-level windows
    virtual HWND parent(HWND window) = 0;
    virtual std::optional<accessible> ask(HWND window, int part) = 0;  // part 0: the window itself
    virtual bool act(HWND window, int part) = 0;                       // does the part's `action`
    virtual bool take_focus(HWND window) = 0;
    virtual bool select(HWND window, std::size_t anchor, std::size_t caret) = 0;
    virtual bool write(HWND window, std::u16string_view text) = 0;

  protected:
    ~accessible_windows() = default;
};

class reader {
  public:
    virtual ~reader() = default;
    // Tells that something may have changed where the user works. Called on any thread; never waits.
    virtual void look(HWND active, HWND focus) = 0;
    // Offers a key before the program gets it. Never waits; the answer comes on any thread, or never.
    virtual void offer(const display_key&, key_answer) = 0;
};
bool offer_to_reader(const display_key&, key_answer);  // false: there is no reader

// The type of `ov_open_reader`, which the library `access` exports.
using open_reader_function = reader* (*)(accessible_windows& windows);

// Makes the program's windows known to the desktop's screen readers and test tools from now on. Happens by
// itself when the desktop says that a screen reader is in use.
void start_reader();

}  // namespace gui
