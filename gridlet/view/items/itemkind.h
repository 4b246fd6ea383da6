// How the items of a column are shown and changed: written and typed, ticked, taken from a list.
//
// Each kind is one object without state, which all Gridlets share: what differs stands in the definition, in
// the item, and in the window that lies over it while it is changed. To show and edit items with another
// control, write a kind in this folder and a line in definition/itemkinds.def; the view, pages and exports go
// by that.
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

// How people type a value: its type, the country and the format.
struct typed_form {
    type its_type = type::text;
    const shr::country* there = &shr::plain_country;
    std::u16string format = {};  // that of the column
    int this_year = 0;           // for dates without one; 0: they are none
};

struct item_look {
    draw::colour ink;
    std::optional<gui::theme::state> on_screen = {};  // none on paper
};

// A pasted text: as people read it where it was copied and, from an item of ours, its plain text.
struct pasted_text {
    std::u16string shown;
    std::optional<std::u16string> stored = {};
};

// What has happened in the window over an item.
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
        by_calendar,  // in one that can drop a calendar down
        by_list       // in one that can drop a list down, and is done with a choice
    };
    const change changes;

    // What people read there, where the column's values and format don't tell it.
    virtual std::optional<std::u16string> text(looks& in, const element& column, const value& item) const;
    // The room that its items usually need.
    virtual std::int32_t width(const element& column, type its_type, const draw::font& font) const;
    // False: the text is to be written there.
    virtual bool paint(draw::painter& on, const placed_item& item, const item_look& look) const;

    // Of a box to tick, whether it is.
    virtual std::optional<bool> ticked(const placed_item& item) const;

    // For `by_press`: the text that the item gets, if any. Without a place, which counts from the band's
    // corner, by the space key.
    virtual std::optional<std::u16string> pressed(const placed_item& item,
                                                  std::optional<draw::point> place) const;

    // What there is to choose from.
    virtual std::vector<value_pair> offers(looks& in, const element& column) const;

    // The text that the item gets at once, as by a choice. Nothing: it is typed in the window.
    virtual std::optional<offered_text> pasted(const placed_item& item, const pasted_text& given) const;

    // For all others. What may run scripts comes first; it may change the definition.
    virtual void prepare(looks& in, std::u16string_view column) const;
    // A child of the view. Null: this item takes a plain field.
    virtual HWND make_window(HWND view, const placed_item& item) const;
    // A plain text as it stands in the window.
    virtual std::u16string field_text(const element& column, const typed_form& form,
                                      std::u16string_view plain) const;
    virtual draw::size least_room() const { return {}; }  // of the window, where the item is smaller
    // These take and give plain texts.
    virtual std::u16string text_in(HWND editor, const typed_form& form) const;
    virtual void set_text(HWND editor, const std::u16string& text, const typed_form& form) const;
    virtual bool is_offered(HWND editor) const;  // false for letters that lead to nothing in its list
    virtual void drop_down(HWND editor) const;
    virtual editor_event event_of(std::uint16_t code) const;  // of WM_COMMAND

  protected:
    explicit constexpr item_kind(change how) : changes(how) {}
    ~item_kind() = default;
};

// In a window that answers as a combo box.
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
const item_kind& offered_items();   // from the Gridlet that `child` names
const item_kind& document_items();  // columns of the type `blob`

inline constexpr std::int32_t longest_text = 28;  // letters that a column without a width has room for

// What is shown so, else the first that begins so, as letters find it.
std::optional<value_pair> find_offered(std::span<const value_pair> among, std::u16string_view shown);

// The plain text behind what people have typed into a column or copied from one: whatever it shows, it reads,
// too.
std::u16string text_behind(const typed_form& form, std::u16string_view written);

// Over the item, unseen yet.
HWND make_editor(HWND view, const placed_item& item, const char16_t* window_kind, std::uint32_t style,
                 std::uint32_t frame = WS_EX_CLIENTEDGE);

}  // namespace gridlet
