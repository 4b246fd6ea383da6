// How the items of a column are shown and changed: as text that is typed, as a box to tick, with a list, and
// so on.
//
// Each kind is one object without state, which all Gridlets share. What differs is in the definition, in the
// item, and in the editor's window. To show and edit items with another control, add a kind in this folder
// and a line in definition/itemkinds.def; the view, pages and exports use it then.
#pragma once

#include "gridlet.h"
#include "gridlet/view/arrangement.h"
#include "gui/theme/theme.h"
#include "gui/window.h"
#include "shr/country.h"

namespace gridlet {

class looks;

// An item and its place. The references are valid while the caller paints or changes the item.
struct placed_item {
    looks& in;
    const element_place& at;
    std::int32_t row;
    type its_type;
};

// What tells how people type a value: its type, the country and the format.
struct typed_form {
    type its_type = type::text;
    const shr::country* there = &shr::plain_country;
    std::u16string format = {};  // the column's format
    int this_year = 0;           // the year of dates that are typed without one; 0: they are refused
};

struct item_look {
    draw::colour ink;
    std::optional<gui::theme::state> on_screen = {};  // empty on paper
};

// A pasted text as it was shown where it was copied. From an item of a Gridlet it also has the stored value.
struct pasted_text {
    std::u16string shown;
    std::optional<std::u16string> stored = {};
};

// What an editor tells the view.
enum class editor_event : std::uint8_t { nothing, typed, chosen, closed, left, other_format };

struct offered_text {
    std::u16string text;
    bool is_offered = true;
};

class item_kind {
  public:
    enum class change : std::uint8_t {
        by_press,     // at once, by a click or the space key
        by_field,     // in a window over the item
        by_calendar,  // in a window that can drop a calendar down
        by_list       // in a window that can drop a list down; a choice ends the change
    };
    const change changes;

    // The text that people read in an item; none when the column's `values` and format tell it.
    virtual std::optional<std::u16string> text(looks& in, const element& column, const value& item) const;
    // The width that items usually need.
    virtual std::int32_t width(const element& column, type its_type, const draw::font& font) const;
    // Paints the item. Returns false when its text is to be painted instead.
    virtual bool paint(draw::painter& on, const placed_item& item, const item_look& look) const;

    // Whether a box is ticked; none for other kinds.
    virtual std::optional<bool> ticked(const placed_item& item) const;

    // For `by_press`: the text that a click at `place` gives the item, or the space key without a place; none
    // when nothing changes. Places count from the band's corner.
    virtual std::optional<std::u16string> pressed(const placed_item& item,
                                                  std::optional<draw::point> place) const;

    // The values that the user can choose from.
    virtual std::vector<value_pair> offers(looks& in, const element& column) const;

    // The text that the item gets at once, as by a choice; none when the text is typed into the editor.
    virtual std::optional<offered_text> pasted(const placed_item& item, const pasted_text& given) const;

    // The functions from here on are for kinds with an editor. This one is called first. It may run scripts,
    // which may change the definition.
    virtual void prepare(looks& in, std::u16string_view column) const;
    // Makes the editor as a child of the view. Returns null when the item needs a plain field.
    virtual HWND make_window(HWND view, const placed_item& item) const;
    // The text that the editor shows for a plain text.
    virtual std::u16string field_text(const element& column, const typed_form& form,
                                      std::u16string_view plain) const;
    virtual draw::size least_room() const { return {}; }  // the editor's least size, when the item is smaller
    // Both functions use plain text.
    virtual std::u16string text_in(HWND editor, const typed_form& form) const;
    virtual void set_text(HWND editor, const std::u16string& text, const typed_form& form) const;
    virtual bool is_offered(HWND editor) const;  // false when the list does not have the typed letters
    virtual void drop_down(HWND editor) const;
    virtual editor_event event_of(std::uint16_t code) const;  // what a code of WM_COMMAND means

  protected:
    explicit constexpr item_kind(change how) : changes(how) {}
    ~item_kind() = default;
};

// A kind whose editor answers as a combo box.
class list_kind : public item_kind {
  public:
    void drop_down(HWND editor) const override;
    editor_event event_of(std::uint16_t code) const override;

  protected:
    constexpr list_kind() : item_kind(change::by_list) {}
    ~list_kind() = default;
};

const item_kind& kind_of(const element& column, type its_type);
constexpr bool has_button(const item_kind& kind) { return kind.changes >= item_kind::change::by_calendar; }

#define ITEM_KIND(word, made_by) const item_kind& made_by();
#include "gridlet/definition/itemkinds.def"
#undef ITEM_KIND
const item_kind& offered_items();   // chosen from the Gridlet that `child` names
const item_kind& document_items();  // in columns of the type `blob`

// Options for a text in one line, in the middle of its height.
inline draw::text_options in_middle(draw::align across, bool from_right) {
    return {.across = across,
            .down = draw::level::middle,
            .single = true,
            .too_long = draw::shorten::end,
            .right_to_left = from_right};
}

inline constexpr std::int32_t longest_text = 28;  // the width of columns without `width`, in letters

// Finds the value that is shown as this text, or else the first whose text begins so.
std::optional<value_pair> find_offered(std::span<const value_pair> among, std::u16string_view shown);

// Returns the plain text for what people have typed into a column or copied from it with its format.
std::u16string text_behind(const typed_form& form, std::u16string_view written);

// Makes a hidden window as large as the item.
HWND make_editor(HWND view, const placed_item& item, const char16_t* window_kind, std::uint32_t style,
                 std::uint32_t frame = WS_EX_CLIENTEDGE);

}  // namespace gridlet
