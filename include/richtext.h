// The interface between the runtime, the Gridlet engine and the rich-text library.
//
// The library brings a control, the window class OVRTC190. The runtime makes one with a `creation_block`, and
// uses it by the functions in richtext.def, which it finds by name at each call, and by `message`s. The
// control tells its parent what happens by WM_COMMAND with a code of `told`. Any script may run then: it may
// end the control.
//
// Gridlets get the library as a `rich_text::engine` from their host. In them, formatted items are edited in
// windows of the class OVRTC190GT. Their text (WM_GETTEXT, WM_SETTEXT) is what the item stores: plain text as
// long as nothing in it is formatted, otherwise RTF. They tell their parent only EN_CHANGE and EN_KILLFOCUS,
// as edits do, and told::other_format.
//
// Colours are the numbers that scripts use (gui::theme::colour_of_program). Margins, papers and indents count
// in the control's `unit`. Text without a format of its own gets its font and colours from gui::set_look.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "draw/colour.h"
#include "draw/font.h"
#include "draw/geometry.h"
#include "export.h"
#include "win/com.h"
#include "win/types.h"

namespace draw {
class painter;
struct print_settings;
}  // namespace draw

namespace rich_text {

inline constexpr char16_t control_kind[] = u"OVRTC190", gridlet_kind[] = u"OVRTC190GT";

// Results of functions and messages that change or do something.
namespace answer {
inline constexpr std::int32_t done = 1, nothing = 0, failed = -1;
}

// Arguments of the functions in richtext.def.
namespace mode {
inline constexpr std::int32_t read = 0, write = 1;
}
namespace bands {
inline constexpr std::int32_t body = 0, header = 1, footer = 2;
}
namespace side {
inline constexpr std::int32_t right = 1, left = 2, top = 3, bottom = 4;
}
namespace indent {  // any other number gives -1
inline constexpr std::int32_t right = 1, left = 2, first_line = 3;
}
namespace alignments {
inline constexpr std::int32_t left = 0, right = 1, center = 2, justify = 3;
}
namespace locations {  // of an input field; any other number finds nothing
inline constexpr std::int32_t next = 1, previous = 2, first = 3, last = 4;
}
namespace file_format {  // `ansi` reads a text in any encoding
inline constexpr std::int32_t ansi = 1, rtf = 3, utf8 = 4, utf16le = 5, utf16be = 6, html = 7, doc = 8,
                              pdf = 11;
}

// Codes of WM_COMMAND to the parent. Focus changes have none. Nor has the event `modified`: when the focus
// leaves, the runtime asks EM_GETMODIFY whether the text has changed.
enum class told : std::uint16_t {
    picture_selected = 1,
    field_selected = 2,  // with told_name
    double_clicked = 3,
    file_exists = 4,   // with told_name; the parent returns 1 to keep that file
    print_header = 5,  // with told_page, before each printed page
    print_footer = 6,
    right_button_down = 8,
    scrolled_across = 9,
    scrolled_down = 10,
    left_button_down = 11,
    left_button_up = 12,
    pointer_moved = 13,
    right_button_up = 14,
    key = 15,          // with told_key
    other_format = 18  // the text typed next has another format than before; only in Gridlets
};
// While the parent handles such a code, message::told_arguments returns a pointer to one of these.
struct told_name {
    const char16_t* name;  // of the file or input field
};
struct told_page {
    std::int32_t page, pages, row;
};
struct told_key {
    std::uint16_t key;
    std::uint16_t unused;
    std::uint32_t flags;  // 1 for Shift, 2 for Ctrl
};
static_assert(offsetof(told_page, row) == 8 && offsetof(told_key, flags) == 4);

// The control also handles EM_GETMODIFY and EM_SETMODIFY: whether the user has typed since the last event
// `modified`. The attribute `modified` is another one: whether the document differs from the file.
namespace message {
enum : std::uint32_t {
    line_count = 0x0BBF,
    line_length = 0x0BC0,  // lparam: the line
    position = 0x0BC4,     // lparam: a position_record
    print = 0x0BC6,        // lparam: a print_block
    select_text = 0x0BCE,  // as RTC_SelectText: wparam characters, lparam further lines
    line_text = 0x0BD4,    // of the caret's line; wparam: size of the buffer in units, lparam: the buffer
    place_caret = 0x0BF0,  // as RTC_SetCursorPosition: wparam character, lparam line
    edit_header = 0x0BF1,
    edit_footer = 0x0BF2,
    edit_body = 0x0BF3,
    told_arguments = 0x0C19,
    rows_may_differ = 0x0C1A,  // the current row that was shared, or its items, may have changed
    edited_band = 0x0C2D,
    set_letter_format = 0x0C2E,  // lparam: a letter_format
    get_letter_format = 0x0C2F,  // of the caret or selection; lparam: a letter_format
    scrolled_to_across = 0x0C39,
    scroll_to_across = 0x0C3A,  // wparam: a result of scrolled_to_across
    scrolled_to_down = 0x0C3B,
    scroll_to_down = 0x0C3C,
    lay_out = 0x0C3D,           // after its position or size has been assigned
    copy_document = 0x0C58,     // as RTF, with all bands; parameters as for line_text
    document_length = 0x0C59,   // length of that RTF, without the final 0; 0 when all bands are empty
    selects_by_places = 0x0C62  // returns 2: RTC_SelectText5 exists
};
}

// The record that RTC_UtilGetProp gives. The control does not paint by it: the window layer makes windows
// transparent (gui::look).
struct properties {
    std::uint16_t transparency = 0;  // percent
};

// Records that are passed to the library, without padding.
#pragma pack(push, 1)
struct engine_choice {   // the text engine that an application has asked for; this library serves all
    std::uint32_t kind;  // 0: built in, 1 and 2: controls of other makers
    GUID classes[5];
    char16_t reserved[32];
    char16_t name[32];
    char16_t package[259];
    char16_t unused;
    char16_t control_file[32];
};
static_assert(offsetof(engine_choice, name) == 148 && offsetof(engine_choice, package) == 212 &&
              offsetof(engine_choice, control_file) == 732 && sizeof(engine_choice) == 796);

// The creation parameter of CreateWindowExW. Without one the control has the values that RTC_InitParam gives.
// Texts, the font and the engine belong to the caller, and must last until the window is made.
struct creation_block {
    std::uint32_t input_field_colour;
    std::uint32_t horizontal_scroll_bar, vertical_scroll_bar;
    std::uint32_t modified, wraps_words, frames_pictures;
    std::uint32_t shows_returns, shows_spaces, shows_tabs;
    std::uint32_t shows_input_fields, shows_field_names;
    std::uint32_t ruler_bar, tab_bar, tool_bar;
    std::uint32_t headers_and_footers, pop_up_menu;
    std::uint8_t unused64[32];
    std::uint32_t background;
    std::uint32_t undo_depth;  // 0: the usual number of steps
    std::uint8_t unused104[8];
    const char16_t* pointer;  // null: the usual pointer
    std::uint8_t unused120[32];
    std::uint32_t is_read_only;
    std::uint8_t unused156[4];
    std::uint32_t left_margin, top_margin, right_margin, bottom_margin;  // 0: 20 mm
    const char16_t* document_name;
    std::uint8_t unused184[8];
    const draw::font_request* font;
    std::uint8_t unused200[8];
    std::int16_t transparency;
    const engine_choice* engine;
};
static_assert(offsetof(creation_block, modified) == 12 &&
              offsetof(creation_block, shows_input_fields) == 36 &&
              offsetof(creation_block, background) == 96 && offsetof(creation_block, pointer) == 112 &&
              offsetof(creation_block, is_read_only) == 152 && offsetof(creation_block, left_margin) == 160 &&
              offsetof(creation_block, document_name) == 176 && offsetof(creation_block, font) == 192 &&
              offsetof(creation_block, transparency) == 208 && offsetof(creation_block, engine) == 210 &&
              sizeof(creation_block) == 218);

struct print_block {
    const char16_t* pages;  // "1-3,7"; null for all
    std::uint8_t unused8[40];
    std::uint16_t copies;
    std::uint8_t unused50[8];
    std::int32_t is_collated;
    std::uint8_t unused62[4];
    std::int32_t has_no_dialog;  // the dialog lets the user end the printing
    std::uint8_t unused70[8];
    std::int32_t unused78;  // 1 when all other members have their usual values
};
static_assert(offsetof(print_block, copies) == 48 && offsetof(print_block, is_collated) == 58 &&
              offsetof(print_block, has_no_dialog) == 66 && sizeof(print_block) == 82);

struct position_record {  // as the parameters of RTC_Position
    std::int32_t *from_line, *from_character, *to_line, *to_character;
    std::int32_t count;  // 4, or 2 for only the position of the caret
};
static_assert(sizeof(position_record) == 36);

// When read, `parts` says which formats are the same in the whole selection; when written, which to change.
struct letter_format {
    enum part : std::uint32_t { of_style = 1, of_size = 2, of_colour = 4, of_face = 8 };
    enum style : std::uint32_t {
        bold = 1,
        italic = 2,
        struck = 4,
        subscript = 8,
        superscript = 16,
        underlined = 32
    };
    std::uint32_t size;  // of this record
    std::uint32_t parts;
    std::uint32_t styles;
    std::int32_t height;  // twentieths of a point
    std::uint32_t colour;
    std::uint8_t character_set, pitch_and_family;
    char16_t face[32];
};
static_assert(offsetof(letter_format, face) == 22 && sizeof(letter_format) == 86);
#pragma pack(pop)

// Rows of a Gridlet or data store, counted from 1. They stay readable after the Gridlet or data store has
// ended.
class rows : public std::enable_shared_from_this<rows> {
  public:
    virtual ~rows() = default;
    virtual std::int32_t count() = 0;
    virtual std::int32_t current() = 0;  // 0 when there is none
    // Makes another row the current one. Returns false when there is no such row, or a script refuses.
    virtual bool go_to(std::int32_t row) = 0;
    // Returns the item as the user sees it; nothing when there is no such column or row.
    virtual std::optional<std::u16string> text(std::int32_t row, std::u16string_view column) = 0;
    // Whether the current row or its items may have changed since the last call.
    virtual bool has_changed() = 0;
    // Sends message::rows_may_differ to this control from now on, as long as it exists.
    virtual void tell(HWND control) = 0;
    // Returns the row's id, which stays when other rows come and go; 0 when there is no such row.
    virtual std::uint32_t id(std::int32_t row) = 0;
};

// A stored text in the form that the user reads. It never changes, and belongs to one thread.
class shown_text {
  public:
    virtual ~shown_text() = default;
    virtual const std::u16string& words() const = 0;  // paragraphs end with CR LF, except the last one
    // In pixels of the painter, 96 to the inch.
    virtual std::int32_t height(std::int32_t width) const = 0;
    // Paints from the area's corner, cut at its edges. `ink` is for text without a colour of its own.
    virtual void paint(draw::painter& on, const draw::rectangle& area, draw::colour ink) const = 0;
};

// The printed pages of a letter for each row, one after the other. Pixels are 96 to the inch.
class row_letters {
  public:
    virtual ~row_letters() = default;
    virtual std::int32_t pages() = 0;  // of all letters together
    virtual draw::size paper() const = 0;
    virtual void choose_paper(draw::print_settings& settings) const = 0;
    // Pages count from 1. The painter's origin is the corner of the paper.
    virtual void paint(draw::painter& on, std::int32_t page) = 0;
};

struct field_place {
    std::u16string name;
    draw::rectangle area;  // in pixels from the window's corner; without width for an empty field
};

class engine {
  public:
    // Reads RTF or plain text. `font` is for text that names none.
    virtual std::shared_ptr<const shown_text> read(std::u16string_view stored,
                                                   const draw::font_request& font) = 0;
    // The `alignments` of the selection in a Gridlet's window. Its other formats are read by messages.
    virtual std::int32_t alignment(HWND window) = 0;
    virtual std::int32_t set_alignment(HWND window, std::int32_t wanted) = 0;

    // Makes the window of a Gridlet that is shown as letters: it shows the document on its paper, filled with
    // the current row, for reading only. `above` paints what lies over the text, from the window's corner.
    // Returns null when no window can be made.
    using painting = std::function<void(draw::painter&)>;
    virtual HWND open_letter(HWND over, std::u16string_view document, rows& from, painting above) = 0;
    // Returns the input fields of the body and of the first page's other bands, in reading order.
    virtual std::vector<field_place> fields(HWND letter) = 0;
    virtual void scroll_to_field(HWND letter, std::u16string_view name) = 0;
    virtual std::unique_ptr<row_letters> letters(std::u16string_view document, rows& from) = 0;

  protected:
    ~engine() = default;
};

using engine_function = engine*();

}  // namespace rich_text

#define ENTRY(name, result, parameters) OV_EXPORT result name parameters;
#include "richtext.def"
#undef ENTRY
OV_EXPORT rich_text::engine* rich_text_engine();
