// What the runtime and the Gridlet engine know of each other.
//
// The engine knows a session as a host, which runs scripts, finds functions for expressions and reads the
// entries of libraries. Any script may run in a call of the host: it may destroy the Gridlet. The runtime
// knows a Gridlet by its number, and asks the engine for it before each call: who holds what it gets keeps
// the Gridlet in memory, but not alive.
//
// Rows and columns count from 1. gridlet.def is made of runtime/classes/gridlet.txt: an operation that stands
// there without a body in gridlet/operations/ does not link.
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

using value = shr::db::value;  // wherever values travel
using type = shr::db::type;
using number = std::uint32_t;  // of a Gridlet, below 2^31; 0 for none

// As the enumerations of scripts count them.
enum class buffer : std::uint8_t { main, filtered, deleted };
enum class status : std::uint8_t { unchanged, changed, new_, new_changed };

// What operations answer in place of a count.
namespace answer {
inline constexpr std::int32_t done = 1, failed = -1, not_there = -2, refused = -3, damaged = -5, null = -6;
}

enum class event : std::uint16_t {  // the numbers of the system events
#define EVENT(name, number) name = number,
#include "gridlet.def"
#undef EVENT
};

struct function {  // the host's own descends from it
    type result;
};

// A document of the database that people look at in the desktop's program for it.
struct shown_document {
    virtual ~shown_document() = default;
    // By the numbers of the original verbs. False for what can't be done here.
    [[nodiscard]] virtual bool run(std::int32_t verb) = 0;
    // Why `run` has failed, in a message for whoever asked for it in this window.
    virtual void tell_why(HWND) {}
    // As it is to be stored, when the program has saved something since the last call.
    virtual std::optional<std::string> take_saved() = 0;
};

struct host {
    // Runs the script of an event; 0 without one. Names of columns and elements go as texts.
    virtual std::int32_t notify(number gridlet, event happened, std::span<const value> arguments) = 0;
    // Whether there is such a script.
    virtual bool hears(number gridlet, event happened) const = 0;
    // The script has left an error, or is to stop. `notify` answered 1, which refuses or ends most things.
    virtual bool has_failed() const = 0;
    // Null when there is none that takes these arguments. One that only computes sees nothing else.
    virtual const function* find_function(std::u16string_view name, std::span<const type> arguments,
                                          bool only_computing) = 0;
    virtual bool call(const function& called, std::span<const value> arguments, value& result) = 0;
    virtual bool read_entry(std::u16string_view name, std::u16string& definition) = 0;
    // A picture of a file, or one that programs know by its name; null when there is none.
    virtual std::shared_ptr<const draw::picture> find_picture(std::u16string_view name) = 0;
    // The printer that the user has chosen, or chooses now, and a title for the job. False when there is
    // none.
    virtual bool choose_printer(number gridlet, bool asks, gui::printer_choice& choice,
                                std::u16string& title) = 0;
    // For formatted texts; null when its library can't be loaded.
    virtual rich_text::engine* rich_text() = 0;
    // Null for bytes that are no document.
    virtual std::unique_ptr<shown_document> read_document(std::string_view stored) = 0;

  protected:
    ~host() = default;
};

// Parameters that scripts give in their own way.
struct column_place {  // by number or by name
    std::int32_t number = 0;
};
struct other_gridlet {
    gridlet::number number = 0;
};

// That which a transaction has at the moment; null while it is disconnected.
using current_connection = std::function<std::shared_ptr<shr::db::connection>()>;

// For a retrieval. An array stands in `in (:ids)`.
struct argument_values {
    std::vector<value> items;
    bool is_array = false;
};

// Which part of what is imported goes where. All count from 1; below that, the last ones are those that there
// are.
struct import_range {
    std::int32_t first_row = 1, last_row = -1, first_column = 1, last_column = -1;
    std::int32_t gridlet_column = 1;  // where the first one goes
    buffer to = buffer::main;
    bool are_retrieved = false;  // rows of JSON that don't tell their status
};

// What is exported as JSON.
struct json_choice {
    std::optional<std::array<bool, 3>> buffers{};  // none: the main one, or all that have such changes
    bool names_buffers = false, only_changed = false, has_states = false;
    std::int32_t first_row = 1, last_row = -1, first_column = 1, last_column = -1;  // as in import_range
};

// In a window.
struct pointed_place {
    std::int32_t row = 0;
    std::u16string element;  // of a column its name; empty for none
};
// How it answers WM_KEYDOWN. What it has not taken is for whatever is around it.
enum : std::intptr_t { key_taken = 1, key_of_editor = 2, key_of_script = 3 };  // 3: it shall do nothing
struct row_mark {
    enum : std::uint8_t { usual, nothing, frame, picture } kind = usual;
    std::shared_ptr<const draw::picture> shown;
    std::int32_t x = 0, y = 0;  // of the picture, in its row
};

// What scripts ask of one Gridlet. Counts and places below 0 are answers. Texts of values stay until the next
// call.
struct semantic_functions {
#define OPERATION(exported, name, script_type, type, parameters) virtual type name parameters = 0;
#include "gridlet.def"
#undef OPERATION

    virtual bool has_definition() const = 0;
    // Rows, filter and all else begin anew. With mistakes, which are told a line for each, nothing changes.
    // The entry is that of the libraries which the definition comes from.
    virtual bool define(std::u16string_view definition, std::u16string& mistakes,
                        std::u16string_view entry = {}) = 0;

    virtual std::int32_t column_number(std::u16string_view name) const = 0;  // 0 for none
    virtual std::optional<type> type_of(column_place column) = 0;
    // With `retrieved` as it was before it was changed. Answers done, not_there or null.
    virtual std::int32_t get_item(std::int32_t row, column_place column, buffer in, bool retrieved,
                                  value& item) = 0;
    // As text: as it is, or as people see it.
    virtual std::int32_t get_text_of(std::int32_t row, column_place column, buffer in, bool retrieved,
                                     bool formatted, std::u16string& text) = 0;
    virtual std::int32_t set_item(std::int32_t row, column_place column, const value& item) = 0;

    // Whoever ends a connection tells it. With a login the Gridlet connects by itself.
    virtual void use_connection(current_connection given) = 0;
    virtual void use_login(const shr::db::settings& given) = 0;
    virtual const shr::db::settings* login() const = 0;  // null without one
    virtual std::int32_t retrieve(std::span<const argument_values> arguments) = 0;
    // The Gridlet whose rows the column offers; 0 for none. It ends with this one.
    virtual number child_of(std::u16string_view column) = 0;
    // Another Gridlet with these columns and a copy of the rows; 0 when it can't be made. It is the caller's.
    virtual number copy(buffer in) = 0;
    // Its stored columns, and those of something else with their rows, in place of its own. `next` fills the
    // items of a row, whose texts stay until it is called again; false when there is none.
    virtual std::vector<shr::db::column> columns() const = 0;
    virtual bool take_result(std::span<const shr::db::column> given,
                             const std::function<bool(std::span<value>)>& next) = 0;
    // For its own columns, as if a select had given the rows. They stay as they were unless all fit. `next`
    // gives 1 with each row, then 0, and -1 for a failure.
    using next_row = std::function<std::int32_t(std::span<value>)>;
    virtual std::int32_t retrieve_result(std::size_t column_count, const next_row& next) = 0;

    // Rows on their way to another program: all of them with the definition, or changes alone.
    virtual std::vector<std::byte> get_state(bool whole) = 0;
    virtual std::int32_t set_state(bool whole, std::span<const std::byte> state) = 0;
    // The types are those of `savetype`, 0 for what the file's name says; encodings those of `encoding`.
    virtual std::int32_t save_as(std::u16string_view file, std::int32_t type, bool has_headings,
                                 std::int32_t encoding) = 0;
    // These give how many rows came in.
    virtual std::int32_t import_file(std::u16string_view file, std::int32_t type,
                                     const import_range& range) = 0;
    virtual std::int32_t import_text(std::u16string_view text, std::int32_t type,
                                     const import_range& range) = 0;
    virtual std::int32_t import_clipboard(std::int32_t type, const import_range& range) = 0;
    virtual std::int32_t import_json(std::u16string_view json, const import_range& range, bool by_key,
                                     std::u16string& mistake) = 0;
    // By key, in place of all rows, as if a select had given them. They stay when there is a mistake.
    virtual std::int32_t retrieve_json(std::u16string_view json, std::u16string& mistake) = 0;
    virtual std::int32_t import_json_row(std::u16string_view json, std::int32_t row, buffer in,
                                         std::u16string& mistake) = 0;
    virtual std::u16string export_json(const json_choice& choice) = 0;

    // A window of the kind `ovgt190` shows it from now on, or no window.
    virtual void show_in(HWND window) = 0;
    // The rich text that a letter shows there; null for others.
    virtual HWND letter() const = 0;
    // What lies under the pointer there.
    virtual pointed_place under_pointer() = 0;
    // As by a press there its row becomes the current one, without the event. False when somebody refuses.
    virtual bool choose_under_pointer() = 0;
    virtual void mark_current_row(const row_mark& mark) = 0;

    // Its rows for documents whose fields they fill. They stay readable when the Gridlet has ended.
    virtual std::shared_ptr<rich_text::rows> share_rows() = 0;

    // On pages that somebody else has opened. Each painter counts in pixels from the corner of the room; null
    // ends it.
    using next_page = std::function<draw::painter*()>;
    virtual std::int32_t print_on(const draw::size& room, const next_page& next) = 0;
    // What is printed, as a PDF document.
    virtual std::int32_t get_pdf(std::string& pdf) = 0;

  protected:
    ~semantic_functions() = default;
};

// Numbers of rows that are copied between databases.
struct copy_counts {
    std::int32_t read = 0, written = 0, refused = 0;
};
struct copy_task {
    std::u16string_view definition;  // its select reads the rows, and its table takes them
    shr::db::connection* from;       // null: those that were refused are tried again
    shr::db::connection* to;
    number refused;  // the Gridlet that takes what the other database refuses
    std::span<const argument_values> arguments;
    std::function<bool(const copy_counts&)> tell;  // false ends it
};
struct copy_mistake {
    std::u16string text;
    bool is_of_target = false;  // the other database, not the one that is read or the definition
};

struct mistake {
    std::uint32_t line, number;  // from 1; of the message
    std::u16string text;
};

struct graph;  // gridletgraph.h

// What is asked of the engine itself. Several sessions may ask at a time.
struct external_functions {
    virtual number create(host& session) = 0;  // without a definition
    virtual void destroy(number gridlet) = 0;
    virtual std::shared_ptr<semantic_functions> find(number gridlet) = 0;  // null for one that has gone
    virtual void session_ends(host& session) = 0;
    virtual void connection_ends(host& session, const shr::db::connection& ended) = 0;
    // `done`, `refused` when it was ended, or `failed` with the mistake.
    virtual std::int32_t copy_rows(const copy_task& task, copy_mistake& mistake) = 0;
    virtual std::vector<mistake> check(std::u16string_view definition) = 0;
    // What a definition needs besides itself: other Gridlets as "NAME.gto", the application's functions as
    // "NAME.fun", and files.
    virtual std::vector<std::u16string> names_in(std::u16string_view definition) = 0;
    // A definition for the rows of a select. The style is a line of properties for the whole. Without a text
    // the mistake tells why.
    virtual std::u16string definition_from_select(shr::db::connection& over, std::u16string_view select,
                                                  std::u16string_view style, std::u16string& mistake) = 0;
    virtual void paint_graph(draw::painter& on, const draw::rectangle& area, const graph& shown) = 0;

  protected:
    ~external_functions() = default;
};

// The engine's library exports it; null when that can't be loaded.
using engine_function = external_functions*();

}  // namespace gridlet

OV_EXPORT gridlet::external_functions* gridlet_engine();
