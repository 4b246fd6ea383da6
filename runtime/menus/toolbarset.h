// Toolbars of windows: what they show and where they stand.
//
// A main window or a frame has a set of toolbars, which its sheets share. Each window has up to 17 in it,
// made of the items of its menu. Where the second toolbar of a sheet stands is kept apart from what it
// shows, so that another sheet's takes its place.
//
// Buttons are values, read anew from the objects of their items. Any message may run a script that changes
// them all: code that has sent one finds them again by their command.
//
// A host (`toolbars.h`) has a set of its own, without a session, and says itself what stands in it.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "controls/controls.h"
#include "draw/colour.h"
#include "draw/font.h"
#include "draw/geometry.h"
#include "draw/picture.h"
#include "menus/menus.h"
#include "toolbars.h"

namespace draw {
class painter;
}

enum class tool_side : std::uint16_t { left, top, right, bottom, floating };
inline constexpr std::size_t toolbars_of_a_window = 17;
inline constexpr std::uint32_t nothing_selected = 0xFFFF'0000;  // WM_MENUSELECT: the help line is free

struct tool_choice {
    std::u16string text;
    std::uint32_t value = 0;
};

// A button.
struct fn_toolitem {
    std::uint16_t command = 0;  // of its menu item
    std::uint16_t child = 0;    // the item that a button with an arrow shows; 0 for others
    std::uint16_t parent = 0;   // the button that drops this one, which stands in no bar then
    bool drops = false, visible = true, enabled = true, checked = false, down = false;
    std::int32_t order = 0, space = 0;  // separators before it
    std::u16string label, tip;
    std::shared_ptr<const draw::picture> picture, down_picture;
    draw::rectangle place;                // in the window that shows it
    std::optional<std::uint32_t> colour;  // of a script; a button that chooses one
    std::optional<tool_choice> chosen;    // a button that stands for a text

    // A control that stands in a toolbar of a host. At the sides, a button stands for it.
    HWND control = nullptr;
    bool makes_control = false;  // else the host's
    draw::size control_size;

    bool stands_in_bar() const { return visible && !parent; }
};

// Where a toolbar stands, of a session or of a host.
struct ToolBarBar {
    std::uint32_t users = 0;  // toolbars that share it
    bool visible = false;
    tool_side side = tool_side::top, previous_side = tool_side::top;
    std::int32_t row = 0, offset = 0;  // pixels along the row
    std::u16string title;
    draw::rectangle floating;  // in the inner area of the window
};

// What the menu of a toolbar may choose.
struct tool_colours {
    draw::colour text, background, chosen;
};

struct ToolBarGroup {
    std::uint16_t id = 0;
    std::uint16_t index = 0;  // from 0
    bool of_frame = false;
    HWND owner = nullptr;  // whose menu it is made of
    ToolBarBar* bar = nullptr;
    bool active = false;  // no other sheet's is shown in its place
    bool is_new = true;   // there: it gets a row of its own when its place is out of sight
    std::vector<fn_toolitem> items;
    std::optional<tool_colours> colours;
    draw::rectangle place;  // in the window that shows it
    draw::rectangle more;   // the arrows that lead to the buttons without room, which have no place
    int end = 0;            // along its row, as it was laid out last
    HWND float_window = nullptr;
    // In a host: a button that was clicked stays down, and lets the others go.
    bool stays_down = false, is_exclusive = false;
    int space_behind = 0;  // separators that wait for the next button
    std::uint32_t extra = 0;

    bool is_shown() const;
    fn_toolitem* find(std::uint16_t command);
};

inline constexpr int around_control = 2;

// What buttons with labels have room for.
struct tool_labels {
    static constexpr const char16_t* face = u"Tahoma";
    static constexpr std::int32_t size = -8;  // points

    std::shared_ptr<const draw::font> font;  // null until labels are shown
    std::u16string text = u"123456789";
    draw::size picture{16, 16};
};

struct tool_metrics {
    static constexpr int border = 1, arrow = 12, grip = 9, end = 3, more = 14;
    draw::size face{23, 22}, cell{27, 26};
    int margin = 1, separator = 6;
    draw::point picture{3, 3};  // in the face
    draw::size picture_size{16, 16};
    std::shared_ptr<const draw::font> labels;  // null: none
    bool widens = false;                       // buttons at the upper and lower side for longer labels
    bool hides = false;                        // there, buttons without room

    static tool_metrics with_labels(const tool_labels& labels);
    int thickness(tool_side side) const {
        return side == tool_side::left || side == tool_side::right ? cell.width : cell.height;
    }
};

struct toolbar_drag;

struct ToolBarSet {
    ToolBarSet();
    ~ToolBarSet();

    HWND frame = nullptr;     // a main window or a frame, where they stand
    HWND notified = nullptr;  // is told what happens; the frame, unless a host has put them elsewhere
    // Null for a host.
    COB_THIS* session = nullptr;
    FN_CTLDATA* window = nullptr;

    // In a host: what lies between the toolbars, the room that is kept below it, and the area that stands for
    // the inside of the frame.
    HWND content = nullptr;
    int room_below = 0;
    std::optional<draw::size> area;
    bool leaves_content = false, can_be_customized = false;

    std::array<ToolBarBar, toolbars_of_a_window> frame_bars, sheet_bars;
    std::vector<std::unique_ptr<ToolBarGroup>> groups;
    std::array<HWND, 4> docks{};  // one for each side that has toolbars
    tool_labels labels;
    tool_metrics metrics;
    toolbar_room room;
    bool is_hidden = false;  // with all toolbars, which keep their room
    bool tips = true;
    bool is_single_bank = false;  // frame and sheets have the same toolbars

    // The pointer, by commands.
    std::uint16_t hot = 0, pressed = 0;
    std::uint16_t context = 0;  // the toolbar whose context menu is open
    std::unique_ptr<toolbar_drag> drag;

    void show_labels(bool on);
    // The lowest number that no other has.
    ToolBarGroup& add_group();
    ToolBarGroup* find(std::uint16_t id);
    ToolBarGroup* find(HWND owner, std::uint16_t index);
    ToolBarGroup* group_with(std::uint16_t command);
    const rtmen* menu_item(std::uint16_t command) const;  // null for a host
    HWND window_of(const ToolBarGroup& group) const;      // null when it is not there
    // Those that a window shows, in their order.
    std::vector<ToolBarGroup*> shown_in(HWND bar);
    std::vector<ToolBarGroup*> shown_on(tool_side side);
    // Behind all others on that side, also those without buttons yet.
    int new_row(tool_side side, const ToolBarGroup& of) const;

    const std::shared_ptr<const int> lives = std::make_shared<int>();  // as long as the set
};

// Held while messages are sent: false once the window or the set has gone.
class kept_set {
  public:
    explicit kept_set(const ToolBarSet& set)
        : has_window_(set.window), window_(set.window), lives_(set.lives) {}
    explicit operator bool() const { return !lives_.expired() && (!has_window_ || window_); }

  private:
    bool has_window_;
    kept_control window_;
    std::weak_ptr<const int> lives_;
};

namespace toolbars {

// Arithmetic, which asks and moves no window. A line is a row or, at the sides, a column of toolbars.
// Puts the toolbars of a side and their buttons in their places; those that would lie over the one before
// move along, and are told. Answers the number of lines.
int lay_out_side(std::vector<ToolBarGroup*>& groups, tool_side side, const tool_metrics& metrics, int length,
                 bool mirrored, std::vector<std::uint16_t>& moved);
// Lines of buttons in a width; answers the size that they take. 0: six in a line.
draw::size lay_out_floating(ToolBarGroup& group, const tool_metrics& metrics, int width, bool mirrored);

// Sheets have their toolbars in the frame, unless docked ones want their own.
bool uses_frame(const FN_CTLDATA& window);
// Null for a window that has none.
ToolBarSet* set_of(FN_CTLDATA& window);
ToolBarSet* provide_set(FN_CTLDATA& window);
ToolBarSet* set_of_bar(HWND bar);
void make_toolbars(FN_CTLDATA& window);  // of the menu that it has now
void remove_toolbars(FN_CTLDATA& window);
void retitle(ToolBarSet& set, bool of_frame);  // after the application's object
void item_changed(COB_THIS* session, const rtmen& item, attribute changed);
// Everything is put into its place, windows of toolbars come and go, and the inside follows.
void arrange(ToolBarSet& set);
void take_settings(ToolBarSet& set);  // of the application's object

// With WM_COMMAND: the code above, the toolbar's number below.
void tell_window(const ToolBarSet& set, bar_code code, std::uint16_t below, HWND bar);
void tell_moved(const ToolBarSet& set, std::uint16_t id);

// These find the toolbar by its number, arrange everything, and tell the window.
void show_bar(ToolBarSet& set, std::uint16_t id, bool visible);
void dock_bar(ToolBarSet& set, std::uint16_t id, tool_side side, std::int32_t row, std::int32_t offset);
void move_bar(ToolBarSet& set, std::uint16_t id, tool_side side);  // behind those that are there
void set_row(ToolBarSet& set, std::uint16_t id, std::int32_t row, std::int32_t offset, bool insert);
void set_title(ToolBarSet& set, std::uint16_t id, std::u16string_view title);
void float_bar(ToolBarSet& set, std::uint16_t id, const draw::rectangle& place);
void open_context_menu(ToolBarSet& set, HWND bar, draw::point on_screen);
// What the context menu of a host is at.
bar_help help_for(std::uint16_t command);
void run_context_command(ToolBarSet& set, HWND bar, std::uint16_t command);
void drop_down(ToolBarSet& set, HWND bar, std::uint16_t command);  // the arrow of a button is pressed
void drop_hidden(HWND bar, std::uint16_t id);                      // the buttons without room, as a menu
std::u16string name_of(const ToolBarSet& set, const fn_toolitem& button);

// While a toolbar is dragged, its window hands over what the pointer does.
void begin_drag(ToolBarSet& set, std::uint16_t id, HWND bar, draw::point place);
bool drags(const ToolBarSet& set, HWND bar);
bool take_drag(ToolBarSet& set, HWND bar, std::uint32_t message, draw::point place);
bool user_may_arrange(COB_THIS* session);
void repaint(const ToolBarSet& set, const ToolBarGroup& group);
void drop_group(ToolBarSet& set, std::uint16_t id);
// The label stands before the first comma, the tip behind it.
void read_text(const std::u16string& text, fn_toolitem& button);

// For hosts: a button or its arrow is used, and controls go where their toolbars are.
void use_button(ToolBarSet& set, HWND bar, std::uint16_t group, std::uint16_t command);
void ask_host_to_drop(ToolBarSet& set, HWND bar, ToolBarGroup& group, const fn_toolitem& item);
void park_controls(const kept_set& alive, ToolBarSet& set);
void place_controls(const kept_set& alive, ToolBarSet& set);
// Picture of a button with this command, else of its number on a card.
std::shared_ptr<const draw::picture> picture_of(const ToolBarSet& set, std::uint16_t command);
// What the colour of a script is besides its red, green and blue: "W" of the window, "T" of texts, ...; 0 for
// a plain one.
char16_t letter_of(std::uint32_t colour);
// In black or white, whichever can be read.
void paint_colour(draw::painter& on, const draw::rectangle& area, std::uint32_t colour);

// Where the arrow of a button stands; empty for one without.
draw::rectangle arrow_of(const fn_toolitem& item, const tool_metrics& metrics, bool mirrored);
void paint_bars(ToolBarSet& set, HWND bar, draw::painter& on);
void paint_button(draw::painter& on, const ToolBarSet& set, ToolBarGroup& group, const fn_toolitem& item);
// Below the picture, where toolbars have labels.
void paint_label(draw::painter& on, const tool_metrics& metrics, std::u16string_view label,
                 const draw::rectangle& face, draw::colour colour);
bool is_mirrored(const ToolBarSet& set);

HWND make_bar_window(ToolBarSet& set, bool floats, std::u16string_view title);

}  // namespace toolbars
