// The interface between the runtime and the Gridlet engine.
//
// The engine knows a session as a `host`, which runs scripts, finds functions for expressions and reads
// entries of libraries. Any call of the host may run a script, which may destroy the Gridlet. The runtime
// knows a Gridlet by its number, and gets its object from the engine before each call: holding the shared_ptr
// keeps the object in memory, but the Gridlet may have ended.
//
// Rows and columns count from 1. gridlet.def is generated from runtime/classes/gridlet.txt: an operation that
// is declared there, but has no body in gridlet/operations/, does not link.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "export.h"
#include "shr/database.h"
#include "win/types.h"

namespace draw {
class painter;
class picture;
struct rectangle;
struct size;
}  // namespace draw
namespace gui {
struct printer_choice;
}
namespace rich_text {
class engine;
class rows;
}  // namespace rich_text

namespace gridlet {

using value = shr::db::value;  // for all values that are passed
using type = shr::db::type;
using number = std::uint32_t;  // names a Gridlet; below 2^31, 0 for none

// In the order of the enumerations that scripts have.
enum class buffer : std::uint8_t { main, filtered, deleted };
enum class status : std::uint8_t { unchanged, changed, new_, new_changed };

// Results of operations that also return counts.
namespace answer {
inline constexpr std::int32_t done = 1, failed = -1, not_there = -2, refused = -3, damaged = -5, null = -6;
}

enum class event : std::uint16_t {  // the numbers of the system events
#define EVENT(name, number) name = number,
#include "gridlet.def"
#undef EVENT
};

struct function {  // the host derives its own type from it
    type result;
};

// A document from the database that the user sees in a program of the desktop.
struct shown_document {
    virtual ~shown_document() = default;
    // Runs a verb by its OLE number, 0 for the usual one. Returns false when that is not possible here.
    [[nodiscard]] virtual bool run(std::int32_t verb) = 0;
    // Shows a message over this window if `run` has failed because no program can show the document.
    virtual void tell_why(HWND) {}
    // Returns the document to be stored, if the program has saved it since the last call.
    virtual std::optional<std::string> take_saved() = 0;
};

struct host {
    // Runs an event's script and returns its result; 0 without a script. Columns and elements go by name.
    virtual std::int32_t notify(number gridlet, event happened, std::span<const value> arguments) = 0;
    // Whether the Gridlet has a script for this event.
    virtual bool hears(number gridlet, event happened) const = 0;
    // Whether a script has left an error or must stop. `notify` then returns 1, which ends most actions.
    virtual bool has_failed() const = 0;
    // Returns the function for these arguments, or null. `only_computing` excludes those of the application,
    // which may have side effects.
    virtual const function* find_function(std::u16string_view name, std::span<const type> arguments,
                                          bool only_computing) = 0;
    virtual bool call(const function& called, std::span<const value> arguments, value& result) = 0;
    virtual bool read_entry(std::u16string_view name, std::u16string& definition) = 0;
    // Returns the picture from a file, or one that is built in under this name; null when there is none.
    virtual std::shared_ptr<const draw::picture> find_picture(std::u16string_view name) = 0;
    // Gives the printer that the user has chosen, or now chooses if `asks`, and the job's title. False: none.
    virtual bool choose_printer(number gridlet, bool asks, gui::printer_choice& choice,
                                std::u16string& title) = 0;
    // Returns the engine for formatted texts; null when its library can't be loaded.
    virtual rich_text::engine* rich_text() = 0;
    // Returns null when the bytes are no document.
    virtual std::unique_ptr<shown_document> read_document(std::string_view stored) = 0;

  protected:
    ~host() = default;
};

// Parameters that scripts can give in several ways.
struct column_place {  // by number or by name
    std::int32_t number = 0;
};
struct other_gridlet {
    gridlet::number number = 0;
};

// Returns the present connection of a transaction object; null while it is disconnected.
using current_connection = std::function<std::shared_ptr<shr::db::connection>()>;

// A retrieval argument. An array can be used in SQL such as `in (:ids)`.
struct argument_values {
    std::vector<value> items;
    bool is_array = false;
};

// Which imported data goes where. All count from 1; a last row or column below the first means that of the
// data.
struct import_range {
    std::int32_t first_row = 1, last_row = -1, first_column = 1, last_column = -1;
    std::int32_t gridlet_column = 1;  // where the first imported column goes
    buffer to = buffer::main;
    bool are_retrieved = false;  // JSON rows without a status count as unchanged
};

// Which rows are exported as JSON, and how.
struct json_choice {
    // Unset: main; with only_changed also filtered; with only_changed and has_states all three.
    std::optional<std::array<bool, 3>> buffers{};
    bool names_buffers = false, only_changed = false, has_states = false;
    std::int32_t first_row = 1, last_row = -1, first_column = 1, last_column = -1;  // as in import_range
};

// What lies under the pointer in a Gridlet's window.
struct pointed_place {
    std::int32_t row = 0;
    std::u16string element;  // its name, such as a column's; empty for none
};
// What the Gridlet's window returns for WM_KEYDOWN: it has used the key, the open editor is to get it, or
// nobody is, since a script has used the key or ended the Gridlet. Any other result: the key is free.
enum : std::intptr_t { key_taken = 1, key_of_editor = 2, key_of_script = 3 };
struct row_mark {
    enum : std::uint8_t { usual, nothing, frame, picture } kind = usual;
    std::shared_ptr<const draw::picture> shown;
    std::int32_t x = 0, y = 0;  // of the picture, from the corner of the row
};

// The operations of one Gridlet. Counts and positions below 0 are an `answer`. Texts are valid until the next
// call.
struct semantic_functions {
#define OPERATION(exported, name, script_type, type, parameters) virtual type name parameters = 0;
#include "gridlet.def"
#undef OPERATION

    virtual bool has_definition() const = 0;
    // Gives the Gridlet a new definition and drops its rows, filter and all else. When the text has mistakes,
    // nothing changes, and `mistakes` gets a line for each. `entry` names its entry in a library.
    virtual bool define(std::u16string_view definition, std::u16string& mistakes,
                        std::u16string_view entry = {}) = 0;

    virtual std::int32_t column_number(std::u16string_view name) const = 0;  // 0 for none
    virtual std::optional<type> type_of(column_place column) = 0;
    // With `retrieved`, gives the value from before it was changed. Returns done, not_there or null.
    virtual std::int32_t get_item(std::int32_t row, column_place column, buffer in, bool retrieved,
                                  value& item) = 0;
    // Gives the value as text: plain, or with `formatted` as the user sees it.
    virtual std::int32_t get_text_of(std::int32_t row, column_place column, buffer in, bool retrieved,
                                     bool formatted, std::u16string& text) = 0;
    virtual std::int32_t set_item(std::int32_t row, column_place column, const value& item) = 0;

    // Sets where rows come from: a connection, whose end the caller tells by connection_ends(), or a login.
    virtual void use_connection(current_connection given) = 0;
    virtual void use_login(const shr::db::settings& given) = 0;
    virtual const shr::db::settings* login() const = 0;  // null without one
    virtual std::int32_t retrieve(std::span<const argument_values> arguments) = 0;
    // Returns the Gridlet whose rows the column offers for choice, or 0. It ends with this one.
    virtual number child_of(std::u16string_view column) = 0;
    // Makes another Gridlet with the same columns and a copy of the rows, for the caller; 0 on failure.
    virtual number copy(buffer in) = 0;
    // `columns` returns the stored columns. `take_result` replaces them and all rows: `next` fills in the
    // items of a row, whose texts are valid until its next call, and returns false after the last row.
    virtual std::vector<shr::db::column> columns() const = 0;
    virtual bool take_result(std::span<const shr::db::column> given,
                             const std::function<bool(std::span<value>)>& next) = 0;
    // Replaces the rows, as if a select had given the new ones. The old ones stay when a row does not fit the
    // columns. `next` returns 1 with each row, 0 at the end, and -1 on failure.
    using next_row = std::function<std::int32_t(std::span<value>)>;
    virtual std::int32_t retrieve_result(std::size_t column_count, const next_row& next) = 0;

    // For rows on their way to another program: `whole` means all rows and the definition, else changes only.
    virtual std::vector<std::byte> get_state(bool whole) = 0;
    virtual std::int32_t set_state(bool whole, std::span<const std::byte> state) = 0;
    // `type` is a value of the script enumeration `savetype`, or 0 to go by the file's name; `encoding` is
    // one of the enumeration `encoding`.
    virtual std::int32_t save_as(std::u16string_view file, std::int32_t type, bool has_headings,
                                 std::int32_t encoding) = 0;
    // These return the number of imported rows.
    virtual std::int32_t import_file(std::u16string_view file, std::int32_t type,
                                     const import_range& range) = 0;
    virtual std::int32_t import_text(std::u16string_view text, std::int32_t type,
                                     const import_range& range) = 0;
    virtual std::int32_t import_clipboard(std::int32_t type, const import_range& range) = 0;
    virtual std::int32_t import_json(std::u16string_view json, const import_range& range, bool by_key,
                                     std::u16string& mistake) = 0;
    // Replaces all rows, as if a select had given them. After a mistake in the JSON the old rows stay.
    virtual std::int32_t retrieve_json(std::u16string_view json, std::u16string& mistake) = 0;
    virtual std::int32_t import_json_row(std::u16string_view json, std::int32_t row, buffer in,
                                         std::u16string& mistake) = 0;
    virtual std::u16string export_json(const json_choice& choice) = 0;

    // Shows the Gridlet in this window of the class `ovgt190`, or with null in none.
    virtual void show_in(HWND window) = 0;
    // Returns the rich-text control of a Gridlet that is shown as a letter; null for others.
    virtual HWND letter() const = 0;
    // Returns the row and the element under the pointer.
    virtual pointed_place under_pointer() = 0;
    // Makes the row under the pointer the current one, without the event of a press. False when refused.
    virtual bool choose_under_pointer() = 0;
    virtual void mark_current_row(const row_mark& mark) = 0;

    // Returns the rows for a document whose fields they fill. They stay readable after the Gridlet has ended.
    virtual std::shared_ptr<rich_text::rows> share_rows() = 0;

    // Prints on pages of the caller. `next` begins a page and calls `paint` with a painter whose origin is
    // the corner of the printable area and whose unit is the pixel. It returns false to cancel the printing.
    using next_page = std::function<bool(const std::function<void(draw::painter&)>& paint)>;
    virtual std::int32_t print_on(const draw::size& room, const next_page& next) = 0;
    // Gives the printed pages as a PDF document.
    virtual std::int32_t get_pdf(std::string& pdf) = 0;

  protected:
    ~semantic_functions() = default;
};

// How many rows a copy between databases has read, written and had refused so far.
struct copy_counts {
    std::int32_t read = 0, written = 0, refused = 0;
};
struct copy_task {
    std::u16string_view definition;  // its select reads the rows, and its table gets them
    shr::db::connection* from;       // null: writes the refused rows once more
    shr::db::connection* to;
    number refused;  // the Gridlet for rows that the target refuses
    std::span<const argument_values> arguments;
    std::function<bool(const copy_counts&)> tell;  // returns false to end the copying
};
struct copy_mistake {
    std::u16string text;
    bool is_of_target = false;  // of the target database; otherwise of the source or the definition
};

struct mistake {
    std::uint32_t line, number;  // line from 1; number of the message
    std::u16string text;
};

struct graph;  // gridletgraph.h

// The functions of the engine itself. Several sessions may call them at the same time.
struct external_functions {
    virtual number create(host& session) = 0;  // makes a Gridlet without a definition
    virtual void destroy(number gridlet) = 0;
    virtual std::shared_ptr<semantic_functions> find(number gridlet) = 0;  // null when it has ended
    virtual void session_ends(host& session) = 0;
    virtual void connection_ends(host& session, const shr::db::connection& ended) = 0;
    // Returns `done`, `refused` when `tell` ended it, or `failed` with the mistake.
    virtual std::int32_t copy_rows(const copy_task& task, copy_mistake& mistake) = 0;
    virtual std::vector<mistake> check(std::u16string_view definition) = 0;
    // Returns what a definition refers to: other Gridlets as "NAME.gto", functions as "NAME.fun", and files.
    virtual std::vector<std::u16string> names_in(std::u16string_view definition) = 0;
    // Makes a definition for the rows of a select. `style` is a line of properties for the whole Gridlet.
    // Returns an empty text on failure, and `mistake` says why.
    virtual std::u16string definition_from_select(shr::db::connection& over, std::u16string_view select,
                                                  std::u16string_view style, std::u16string& mistake) = 0;
    virtual void paint_graph(draw::painter& on, const draw::rectangle& area, const graph& shown) = 0;

  protected:
    ~external_functions() = default;
};

// The type of gridlet_engine(), which the engine's library exports.
using engine_function = external_functions*();

}  // namespace gridlet

OV_EXPORT gridlet::external_functions* gridlet_engine();
