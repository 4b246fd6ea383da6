// The toolbars of windows.
//
// A main window or a frame has a set of toolbars, which its sheets share. Each window has up to 17 toolbars
// in the set, made from the items of its menu. The place of a toolbar is stored apart from its buttons, so
// that the second toolbar of one sheet takes the place of another sheet's second one.
//
// Buttons are copies of what the items' objects say. Any message may run a script that changes them all, so
// code that has sent one must find its button again by the command.
//
// A host (`toolbars.h`) has a set of its own without a session, and adds the buttons itself.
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
constexpr bool is_upright(tool_side side) { return side == tool_side::left || side == tool_side::right; }
inline constexpr std::size_t toolbars_of_a_window = 17;
// A parameter of WM_MENUSELECT: no item is selected, so the window clears its help line.
inline constexpr std::uint32_t nothing_selected = 0xFFFF'0000;

struct tool_choice {
    std::u16string text;
    std::uint32_t value = 0;
};

// A button.
struct fn_toolitem {
    std::uint16_t command = 0;  // the command of the menu item
    std::uint16_t child = 0;    // the command that a button with an arrow shows; 0 for other buttons
    std::uint16_t parent = 0;   // the button that drops this one down, so that it isn't in the toolbar; or 0
    bool drops = false, visible = true, enabled = true, checked = false, down = false;
    // Set by hosts. `only_drops`: only the arrow can be used.
    bool mixed = false, only_drops = false;
    std::int32_t order = 0, space = 0;  // `space` counts separators before the button
    std::u16string label, tip;
    std::shared_ptr<const draw::picture> picture, down_picture;
    draw::rectangle place;                // in the toolbar's window
    std::optional<std::uint32_t> colour;  // the colour that this button lets the user choose
    std::optional<tool_choice> chosen;    // the text that this button lets the user choose

    // A control in a host's toolbar. At the left and right side a button replaces it.
    HWND control = nullptr;
    bool makes_control = false;  // the toolbar has made it, not the host
    draw::size control_size;

    bool stands_in_bar() const { return visible && !parent; }
    bool can_be_pressed() const { return enabled && !only_drops; }
};

// The place of a toolbar.
struct ToolBarBar {
    std::uint32_t users = 0;  // how many toolbars have this place
    bool visible = false;
    tool_side side = tool_side::top, previous_side = tool_side::top;
    std::int32_t row = 0, offset = 0;  // `offset` counts pixels along the row
    std::u16string title;
    draw::rectangle floating;  // from the corner of the window's inner area
};

// The colours that a menu may set for its toolbars.
struct tool_colours {
    draw::colour text, background, chosen;
};

struct ToolBarGroup {
    std::uint16_t id = 0;
    std::uint16_t index = 0;  // counted from 0
    bool of_frame = false;
    HWND owner = nullptr;  // the window whose menu the toolbar is made from
    ToolBarBar* bar = nullptr;
    bool active = false;  // false while another sheet's toolbar is shown in its place
    std::vector<fn_toolitem> items;
    std::optional<tool_colours> colours;
    draw::rectangle place;  // in the toolbar's window
    draw::rectangle more;   // the arrow for buttons that don't fit; these have an empty place
    int end = 0;            // where the toolbar ends in its row, as laid out last
    HWND float_window = nullptr;
    // For hosts: clicked buttons stay down; only one of them can be down.
    bool stays_down = false, is_exclusive = false;
    int space_behind = 0;  // separators for the next button
    std::uint32_t extra = 0;

    bool is_shown() const;
    fn_toolitem* find(std::uint16_t command);
    // Returns the button that this one shows: itself, if it shows no other.
    const fn_toolitem& shown_by(const fn_toolitem& item);
};

inline constexpr int around_control = 2;

// The room that buttons with labels must have.
struct tool_labels {
    static constexpr const char16_t* face = u"Tahoma";
    static constexpr std::int32_t size = -8;  // in points, since it is negative

    std::shared_ptr<const draw::font> font;  // null until labels are shown
    std::u16string text = u"123456789";
    draw::size picture{16, 16};
};

struct tool_metrics {
    static constexpr int border = 1, arrow = 12, grip = 9, end = 3, more = 14;
    draw::size face{23, 22}, cell{27, 26};
    int margin = 1, separator = 6;
    draw::point picture{3, 3};  // the picture's corner in the button
    draw::size picture_size{16, 16};
    std::shared_ptr<const draw::font> labels;  // the font of labels; null without labels
    bool widens = false;                       // at the top and bottom, buttons grow with their labels
    bool hides = false;                        // at the top and bottom, buttons that don't fit are hidden

    static tool_metrics with_labels(const tool_labels& labels);
    int thickness(tool_side side) const { return is_upright(side) ? cell.width : cell.height; }
};

struct toolbar_drag;

struct ToolBarSet {
    ToolBarSet();
    ~ToolBarSet();

    HWND frame = nullptr;     // the main window or frame around the toolbars
    HWND notified = nullptr;  // gets the notifications; usually the frame
    // Null for a host.
    COB_THIS* session = nullptr;
    FN_CTLDATA* window = nullptr;

    // For hosts: the window between the toolbars, the height that is kept free below it, and the size that
    // replaces the frame's inner area.
    HWND content = nullptr;
    int room_below = 0;
    std::optional<draw::size> area;
    bool leaves_content = false, can_be_customized = false;

    std::array<ToolBarBar, toolbars_of_a_window> frame_bars, sheet_bars;
    std::vector<std::unique_ptr<ToolBarGroup>> groups;
    std::array<HWND, 4> docks{};  // the window of each side's toolbars, or null
    tool_labels labels;
    tool_metrics metrics;
    toolbar_room room;
    bool is_hidden = false;  // all toolbars are hidden, but keep their room
    bool tips = true;
    bool is_single_bank = false;  // frame and sheets share the places of their toolbars

    // The commands of the buttons that the pointer is over, and that it presses.
    std::uint16_t hot = 0, pressed = 0;
    std::uint16_t context = 0;  // the toolbar whose context menu is open
    std::unique_ptr<toolbar_drag> drag;

    void show_labels(bool on);
    // Adds a toolbar with the lowest free number.
    ToolBarGroup& add_group();
    ToolBarGroup* find(std::uint16_t id);
    ToolBarGroup* find(HWND owner, std::uint16_t index);
    ToolBarGroup* group_with(std::uint16_t command);
    std::vector<std::uint16_t> toolbars_of(HWND owner) const;  // returns their numbers
    const rtmen* menu_item(std::uint16_t command) const;       // returns null for a host's toolbars
    // Returns the window that shows the toolbar: that of its side, or its own while it floats. Null when
    // there is none yet.
    HWND window_of(const ToolBarGroup& group) const;
    // Return the visible toolbars in a window or at a side, in the order in which they were made.
    std::vector<ToolBarGroup*> shown_in(HWND bar);
    std::vector<ToolBarGroup*> shown_on(tool_side side);
    // Returns the row after all other visible toolbars on that side, even those without buttons.
    int new_row(tool_side side, const ToolBarGroup& of) const;

    const std::shared_ptr<const int> lives = std::make_shared<int>();  // expires with the set
};

// Kept while messages are sent: becomes false when the window or the set is destroyed.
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

// The next two functions only compute places, and send no messages. A line is a row of toolbars or, at the
// left and right side, a column.
//
// Places the toolbars of a side and their buttons, and returns the number of lines. Toolbars that would
// overlap the one before are moved, and added to `moved`.
int lay_out_side(std::vector<ToolBarGroup*>& groups, tool_side side, const tool_metrics& metrics, int length,
                 bool mirrored, std::vector<std::uint16_t>& moved);
// Places the buttons in lines of this width, and returns their size. Width 0 means six in a line.
draw::size lay_out_floating(ToolBarGroup& group, const tool_metrics& metrics, int width, bool mirrored);

// Whether the window's toolbars stand in its frame. Those of sheets do, but a docked sheet may keep its own.
bool uses_frame(const FN_CTLDATA& window);
// Returns null for a window without toolbars.
ToolBarSet* set_of(FN_CTLDATA& window);
ToolBarSet* provide_set(FN_CTLDATA& window);
ToolBarSet* set_of_bar(HWND bar);
void make_toolbars(FN_CTLDATA& window);  // from the window's present menu
void remove_toolbars(FN_CTLDATA& window);
draw::rectangle floating_place(const visible_fields& fields);  // from the fields of the toolbars' window
void retitle(ToolBarSet& set, bool of_frame);  // sets the titles that the application's object has
void item_changed(COB_THIS* session, const rtmen& item, attribute changed);
// Lays out all toolbars, opens and closes their windows, and resizes the window's content.
void arrange(ToolBarSet& set);
void take_settings(ToolBarSet& set);  // from the application's object

// Sends WM_COMMAND: the code is the upper half of the parameter, the toolbar's number the lower one.
void tell_window(const ToolBarSet& set, bar_code code, std::uint16_t below, HWND bar);
void tell_moved(const ToolBarSet& set, std::uint16_t id);

// These change the toolbar with this number, and lay out all toolbars. All but set_row() and set_title() also
// notify the window.
void show_bar(ToolBarSet& set, std::uint16_t id, bool visible);
void dock_bar(ToolBarSet& set, std::uint16_t id, tool_side side, std::int32_t row, std::int32_t offset);
void move_bar(ToolBarSet& set, std::uint16_t id, tool_side side);  // behind the toolbars at that side
void set_row(ToolBarSet& set, std::uint16_t id, std::int32_t row, std::int32_t offset, bool insert);
void set_title(ToolBarSet& set, std::uint16_t id, std::u16string_view title);
void float_bar(ToolBarSet& set, std::uint16_t id, const draw::rectangle& place);
void open_context_menu(ToolBarSet& set, HWND bar, draw::point on_screen);
// Returns the help for a command in the context menu of a host's toolbar.
bar_help help_for(std::uint16_t command);
void run_context_command(ToolBarSet& set, HWND bar, std::uint16_t command);
void drop_down(ToolBarSet& set, HWND bar, std::uint16_t command);  // opens the menu of a button with an arrow
void drop_hidden(HWND bar, std::uint16_t id);  // shows the buttons that don't fit as a menu
std::u16string name_of(const ToolBarSet& set, const fn_toolitem& button);

// The window of a toolbar that is dragged passes on its pointer messages.
void begin_drag(ToolBarSet& set, std::uint16_t id, HWND bar, draw::point place);
bool drags(const ToolBarSet& set, HWND bar);
bool take_drag(ToolBarSet& set, HWND bar, std::uint32_t message, draw::point place);
bool user_may_arrange(COB_THIS* session);
void repaint(const ToolBarSet& set, const ToolBarGroup& group);
void drop_group(ToolBarSet& set, std::uint16_t id);
// Splits a text at its first comma: the label stands before, the tip after it.
void read_text(const std::u16string& text, fn_toolitem& button);

// For hosts. The first two handle a click on a button and on its arrow. park_controls() hides the controls of
// toolbars that don't show them, and place_controls() moves the others to their places.
void use_button(ToolBarSet& set, HWND bar, std::uint16_t group, std::uint16_t command);
void ask_host_to_drop(ToolBarSet& set, HWND bar, ToolBarGroup& group, const fn_toolitem& item);
void park_controls(const kept_set& alive, ToolBarSet& set);
void place_controls(const kept_set& alive, ToolBarSet& set);
// Returns the picture of a button with this command. When no button has one, returns a card with the number.
std::shared_ptr<const draw::picture> picture_of(const ToolBarSet& set, std::uint16_t command);
// Returns the letter for a script's kind of colour, such as "W" for the window's; 0 for a plain colour.
char16_t letter_of(std::uint32_t colour);
// Paints a colour with its letter, which is black or white to be readable.
void paint_colour(draw::painter& on, const draw::rectangle& area, std::uint32_t colour);

// Returns the place of a button's arrow; empty when it has none.
draw::rectangle arrow_of(const fn_toolitem& item, const tool_metrics& metrics, bool mirrored);
void paint_bars(ToolBarSet& set, HWND bar, draw::painter& on);
void paint_button(draw::painter& on, const ToolBarSet& set, ToolBarGroup& group, const fn_toolitem& item);
// Paints a button's label below its picture, if the toolbars show labels.
void paint_label(draw::painter& on, const tool_metrics& metrics, std::u16string_view label,
                 const draw::rectangle& face, draw::colour colour);
bool is_mirrored(const ToolBarSet& set);

HWND make_bar_window(ToolBarSet& set, bool floats, std::u16string_view title);

}  // namespace toolbars
