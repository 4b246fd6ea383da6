// What the runtime, the Gridlet engine and the rich-text library know of each other.
//
// The library brings the windows of the kind OVRTC190. The runtime makes one with a `creation_block`, and
// asks it by entries, which it finds by name at each call (richtext.def), and by `message`s. The control
// tells its parent what happens by the codes of `told`, with WM_COMMAND. Any script may run then: it may end
// the control.
//
// Gridlets get the library as a `rich_text::engine` through their host. In them stand windows of the kind
// OVRTC190GT, whose text (WM_GETTEXT, WM_SETTEXT) is what an item holds: plain text as long as nothing in it
// is formatted, else RTF. These tell their parent EN_CHANGE and EN_KILLFOCUS, as edits do, and
// told::other_format, but nothing else.
//
// Colours are numbers as programs give them (gui::theme::colour_of_program). Margins, papers and indents
// count in the control's `unit`. Font and colours of what has no format of its own come as to all controls,
// by gui::set_look.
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

// What entries and messages answer when they change or do something.
namespace answer {
inline constexpr std::int32_t done = 1, nothing = 0, failed = -1;
}

// Arguments of entries.
namespace mode {
inline constexpr std::int32_t read = 0, write = 1;
}
namespace bands {
inline constexpr std::int32_t body = 0, header = 1, footer = 2;
}
namespace side {
inline constexpr std::int32_t right = 1, left = 2, top = 3, bottom = 4;
}
namespace indent {  // others are not there: -1
inline constexpr std::int32_t right = 1, left = 2, first_line = 3;
}
namespace alignments {
inline constexpr std::int32_t left = 0, right = 1, center = 2, justify = 3;
}
namespace locations {  // of an input field; others find nothing
inline constexpr std::int32_t next = 1, previous = 2, first = 3, last = 4;
}
namespace file_format {  // with `ansi` a text is read in whatever encoding it has
inline constexpr std::int32_t ansi = 1, rtf = 3, utf8 = 4, utf16le = 5, utf16be = 6, html = 7, doc = 8,
                              pdf = 11;
}

// By WM_COMMAND, to the parent. The runtime tells by itself when the focus comes and goes, and that a text
// was `modified`: it asks EM_GETMODIFY when the focus leaves.
enum class told : std::uint16_t {
    picture_selected = 1,
    field_selected = 2,  // told_name
    double_clicked = 3,
    file_exists = 4,   // told_name. The answer 1 keeps that file
    print_header = 5,  // told_page, before each page that is printed
    print_footer = 6,
    right_button_down = 8,
    scrolled_across = 9,
    scrolled_down = 10,
    left_button_down = 11,
    left_button_up = 12,
    pointer_moved = 13,
    right_button_up = 14,
    key = 15,          // told_key
    other_format = 18  // what is put in next looks otherwise than before; in Gridlets alone
};
// What message::told_arguments leads to while the parent is told.
struct told_name {
    const char16_t* name;  // of the file or the input field
};
struct told_page {
    std::int32_t page, pages, row;
};
struct told_key {
    std::uint16_t key;
    std::uint16_t unused;
    std::uint32_t flags;  // 1 Shift, 2 Ctrl
};
static_assert(offsetof(told_page, row) == 8 && offsetof(told_key, flags) == 4);

// Besides these the control answers EM_GETMODIFY and EM_SETMODIFY, which say whether somebody has typed since
// the event `modified`. The attribute of that name is another matter: it tells whether the document is as it
// was read or saved.
namespace message {
enum : std::uint32_t {
    line_count = 0x0BBF,
    line_length = 0x0BC0,  // lparam: the line
    position = 0x0BC4,     // lparam: a position_record
    print = 0x0BC6,        // lparam: a print_block
    select_text = 0x0BCE,  // as RTC_SelectText: characters, further lines
    line_text = 0x0BD4,    // the caret's. wparam: size of the buffer in units, lparam: the buffer
    place_caret = 0x0BF0,  // as RTC_SetCursorPosition: character, line
    edit_header = 0x0BF1,
    edit_footer = 0x0BF2,
    edit_body = 0x0BF3,
    told_arguments = 0x0C19,
    rows_may_differ = 0x0C1A,  // those that were shared: the current one or its items
    edited_band = 0x0C2D,
    set_letter_format = 0x0C2E,  // lparam: a letter_format
    get_letter_format = 0x0C2F,  // of the caret or selection; lparam: a letter_format
    scrolled_to_across = 0x0C39,
    scroll_to_across = 0x0C3A,  // wparam: what 0x0C39 has answered
    scrolled_to_down = 0x0C3B,
    scroll_to_down = 0x0C3C,
    lay_out = 0x0C3D,           // its place or size has been assigned
    copy_document = 0x0C58,     // as RTF, with all bands; wparam and lparam as of line_text
    document_length = 0x0C59,   // of that, without its zero; 0 when all bands are empty
    selects_by_places = 0x0C62  // 2: RTC_SelectText5 is there
};
}

// The control's own record. The layer fades the control by itself, as all others (gui::look).
struct properties {
    std::uint16_t transparency = 0;  // percent
};

// Records that cross the border, without gaps.
#pragma pack(push, 1)
struct engine_choice {   // which text engine an application has asked for; ours serves all
    std::uint32_t kind;  // 0 own, 1 and 2 outside controls
    GUID classes[5];
    char16_t reserved[32];
    char16_t name[32];
    char16_t package[259];
    char16_t unused;
    char16_t control_file[32];
};
static_assert(offsetof(engine_choice, name) == 148 && offsetof(engine_choice, package) == 212 &&
              offsetof(engine_choice, control_file) == 732 && sizeof(engine_choice) == 796);

// The parameter of CreateWindowExW. Without one the control has the usual values, as RTC_InitParam gives
// them. Texts, the font and the choice belong to the caller and are there while the window is made.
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
    std::uint32_t undo_depth;  // 0: as many steps as edits keep
    std::uint8_t unused104[8];
    const char16_t* pointer;  // null for the usual one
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
    std::int32_t has_no_dialog;  // in which people can end it
    std::uint8_t unused70[8];
    std::int32_t unused78;  // 1 when all else has its usual value
};
static_assert(offsetof(print_block, copies) == 48 && offsetof(print_block, is_collated) == 58 &&
              offsetof(print_block, has_no_dialog) == 66 && sizeof(print_block) == 82);

struct position_record {  // as RTC_Position
    std::int32_t *from_line, *from_character, *to_line, *to_character;
    std::int32_t count;  // 4, or 2 for the place of the caret
};
static_assert(sizeof(position_record) == 36);

// Reading, `parts` says what is the same in all that is selected; writing, what is to change.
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

// Rows of a Gridlet or data store, which stay readable when that has ended. They count from 1.
class rows : public std::enable_shared_from_this<rows> {
  public:
    virtual ~rows() = default;
    virtual std::int32_t count() = 0;
    virtual std::int32_t current() = 0;  // 0 without one
    // Makes another one the current row. False when there is none, or a script refuses.
    virtual bool go_to(std::int32_t row) = 0;
    // As people see it; none when there is no such column or row.
    virtual std::optional<std::u16string> text(std::int32_t row, std::u16string_view column) = 0;
    // Whether the current row or its items may be others than at the last call.
    virtual bool has_changed() = 0;
    // The control gets message::rows_may_differ from now on, as long as it is open.
    virtual void tell(HWND control) = 0;
    // Of the row, wherever others that come and go push it; 0 for none.
    virtual std::uint32_t id(std::int32_t row) = 0;
};

// A stored text as people read it, where nobody edits it. It never changes, and belongs to one thread.
class shown_text {
  public:
    virtual ~shown_text() = default;
    virtual const std::u16string& words() const = 0;  // paragraphs end with ~r~n, the last one with nothing
    // Pixels are those of the painter, 96 to the inch.
    virtual std::int32_t height(std::int32_t width) const = 0;
    // From the area's corner on, cut at its edges. The ink is for what has no colour of its own.
    virtual void paint(draw::painter& on, const draw::rectangle& area, draw::colour ink) const = 0;
};

// A letter for each row, one behind the other as they are printed. Pixels are 96 to the inch.
class row_letters {
  public:
    virtual ~row_letters() = default;
    virtual std::int32_t pages() = 0;  // of all letters
    virtual draw::size paper() const = 0;
    virtual void choose_paper(draw::print_settings& settings) const = 0;
    // From 1. The painter's origin is the corner of the paper.
    virtual void paint(draw::painter& on, std::int32_t page) = 0;
};

struct field_place {
    std::u16string name;
    draw::rectangle area;  // in pixels from the window's corner; an empty field has no width
};

class engine {
  public:
    // RTF or plain text. The font is for what names none.
    virtual std::shared_ptr<const shown_text> read(std::u16string_view stored,
                                                   const draw::font_request& font) = 0;
    // Of what is selected in a window of a Gridlet; one of `alignments`. All else has messages.
    virtual std::int32_t alignment(HWND window) = 0;
    virtual std::int32_t set_alignment(HWND window, std::int32_t wanted) = 0;

    // For Gridlets that are letters: a window of the usual kind that shows the document on its papers, with
    // the current row in it. People only read there. What is to be seen above the text is painted from the
    // window's corner on. Null when there can't be a window.
    using painting = std::function<void(draw::painter&)>;
    virtual HWND open_letter(HWND over, std::u16string_view document, rows& from, painting above) = 0;
    // In reading order, as far as they stand in the body or on the first page.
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
