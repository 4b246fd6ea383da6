// Export and import of rows as files, texts and states.
#include "gridlet/definition/shown.h"
#include "gridlet/exchange/json.h"
#include "gridlet/exchange/state.h"
#include "gridlet/exchange/text.h"
#include "gridlet/exchange/workbook.h"
#include "gridlet/exchange/xml.h"
#include "gridlet/view/items/itemkind.h"
#include "gui/clipboard.h"
#include "gui/controls/dates/datefields.h"
#include "object.h"
#include "shr/ansi.h"
#include "shr/textfile.h"
#include "shr/windowspage.h"
#include "win/error.h"
#include "win/file.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace gridlet {

namespace {

// The values of the enumeration `savetype` in scripts.
enum save_type : std::int32_t {
    by_name,
    text = 1,
    csv = 2,
    xlsx = 7,
    other_xlsx = 8,
    xml = 15,
    pdf = 17,
    report = 18
};

save_type save_type_of(std::u16string_view file, std::int32_t given) {
    if (given != by_name) return static_cast<save_type>(given);
    constexpr std::pair<std::u16string_view, save_type> endings[] = {
        {u".csv", csv}, {u".xlsx", xlsx}, {u".xml", xml}, {u".hvr", report}, {u".pdf", pdf}};
    for (const auto& [ending, type] : endings)
        if (file.size() > ending.size() && same_name(file.substr(file.size() - ending.size()), ending))
            return type;
    return text;
}

std::int32_t save_text(std::u16string_view file, std::u16string_view text, std::int32_t encoding,
                       bool has_mark = false) {
    const auto how = static_cast<shr::encoding>(std::clamp(encoding, 0, 3));
    std::string bytes;
    if (has_mark || shr::unit_size(how) == 2) bytes = shr::byte_order_mark(how);
    return shr::encode(how, text, bytes) && win::save_file(file, bytes) ? answer::done : answer::failed;
}

// Whether the text is UTF-8 with some bad bytes. Other code pages hardly ever make valid sequences of UTF-8.
bool is_damaged_utf8(std::u16string_view text) {
    const auto bad = std::ranges::count(text, u'\uFFFD');
    return std::ranges::count_if(text, [](char16_t unit) { return unit > 0x7F; }) >= 2 * bad;
}

// Bytes without a mark that are no UTF-8 are read in the user's code page, or in that of Windows. Returns
// null when letters would be lost.
std::optional<std::u16string> decode(std::string_view bytes) {
    const shr::encoding marked = shr::encoding_by_mark(bytes, shr::encoding::utf8);
    bytes.remove_prefix(bytes.starts_with(shr::byte_order_mark(marked)) ? shr::byte_order_mark(marked).size()
                                                                        : 0);
    std::u16string text(shr::most_units(marked, bytes.size()), u'\0');
    const shr::decoded read = shr::decode(marked, bytes, text.data());
    text.resize(read.length);
    if (marked == shr::encoding::utf8 && read.has_bad_utf8) {
        std::optional<std::u16string> own = shr::from_ansi(bytes);
        return own || is_damaged_utf8(text) ? own : shr::from_windows_page(bytes);
    }
    return text;
}

text_format format_of(const std::optional<std::u16string_view>& separator,
                      const std::optional<std::u16string_view>& quote,
                      const std::optional<std::u16string_view>& line_end) {
    text_format made;
    if (separator && !separator->empty()) made.separator = *separator;
    if (quote && !quote->empty()) made.quote = *quote;
    if (line_end && !line_end->empty()) made.line_end = *line_end;
    return made;
}

}  // namespace

std::vector<std::byte> object::get_state(bool whole) {
    if (!take_texts()) return {};
    return whole ? write_state(definition_, entry_, rows(), graphs_for_state())
                 : write_changes(definition_, rows());
}

// Takes the definition from the library entry that the state names, if it has the same columns.
bool object::define_as_entry(const state_reader& state) {
    std::u16string own, mistakes;
    quillon::report found;
    if (state.entry().empty() || !host_.read_entry(state.entry(), own)) return false;
    const gridlet::definition its_own = gridlet::read(own, found);
    return found.is_empty() && state.has_columns_of(gridlet::rows(types_of(its_own))) &&
           define(own, mistakes, state.entry());
}

// A whole state brings its definition, which must not name a select or a table.
std::int32_t object::set_state(bool whole, std::span<const std::byte> state) {
    if (!is_movable()) return answer::failed;
    const state_reader read(state);
    if (!read.is_sound()) return answer::damaged;
    if (!read.is_whole() && whole) return answer::failed;
    if (whole && (!has_definition_ || !read.has_columns_of(rows()))) {
        quillon::report found;
        const gridlet::definition sent = gridlet::read(read.definition(), found);
        if (!found.is_empty() || !sent.select.empty() || !sent.table.empty()) return answer::damaged;
        // The rows are read on trial, so that a damaged state changes nothing.
        gridlet::rows checked(types_of(sent));
        std::u16string mistakes;
        if (take_rows(sent, checked, state) < 0) return answer::damaged;
        if (!define_as_entry(read)) {
            if (!define(read.definition(), mistakes, read.entry())) return answer::damaged;
            is_from_outside_ = true;
        }
    }
    const std::int32_t done = read.is_whole() ? take_rows(definition_, rows(), state, &graphs_)
                                              : take_changes(definition_, rows(), state);
    go_on_typing();
    keep_current_row();
    return tell_row(done);
}

std::int32_t object::save_as(std::u16string_view file, std::int32_t type, bool has_headings,
                             std::int32_t encoding) {
    if (file.empty() || !take_texts()) return answer::failed;
    SetLastError(ERROR_SUCCESS);
    edited_.tell({});
    const std::int32_t done = write_file(file, save_type_of(file, type), has_headings, encoding);
    if (done > 0 || has_ended() || !edited_.message().empty()) return done;
    const std::uint32_t reason = GetLastError();
    edited_.tell(std::u16string(file) + u" can't be written" +
                 (reason ? u": " + win::error_text(reason) : std::u16string()));
    return done;
}

std::int32_t object::write_file(std::u16string_view file, std::int32_t type, bool has_headings,
                                std::int32_t encoding) {
    switch (type) {
        case text: return save_text(file, write_text(definition_, rows(), {}, has_headings), encoding);
        case csv:
            return save_text(file, write_text(definition_, rows(), comma_separated, has_headings), encoding);
        case xml: return save_text(file, write_xml(definition_, rows()), encoding);
        case xlsx: {
            const std::string book = write_workbook(definition_, rows(), has_headings);
            if (book.empty())
                edited_.tell(
                    u"The workbook can't be made. "
                    u"It has room for 1048576 rows, 16384 columns, and 32767 letters in a cell");
            return !book.empty() && win::save_file(file, book) ? answer::done : answer::failed;
        }
        case pdf: return printing_.save_pdf(file, nullptr);
        case report: {
            const bytes state = write_state(definition_, entry_, rows(), graphs_for_state());
            return win::save_file(file, {reinterpret_cast<const char*>(state.data()), state.size()})
                       ? answer::done
                       : answer::failed;
        }
        default: return answer::failed;
    }
}

std::int32_t object::save_as_ascii(std::u16string_view file, std::optional<std::u16string_view> separator,
                                   std::optional<std::u16string_view> quote,
                                   std::optional<std::u16string_view> line_end, std::optional<std::int32_t>) {
    if (!take_texts()) return answer::failed;
    const text_format format = format_of(separator, quote, line_end);
    return save_text(file, write_text(definition_, rows(), format, false), 0);
}

// Writes the rows as people see them.
std::int32_t object::save_as_formatted_text(std::u16string_view file, std::optional<std::int32_t> encoding,
                                            std::optional<std::u16string_view> separator,
                                            std::optional<std::u16string_view> quote,
                                            std::optional<std::u16string_view> line_end,
                                            std::optional<std::int32_t>) {
    if (!take_texts()) return answer::failed;
    const text_format format = format_of(separator, quote, line_end);
    std::u16string made, item;
    for (std::int32_t row = 1; row <= row_count(); ++row) {
        text_row line;
        for (std::int32_t column = 1; static_cast<std::size_t>(column) <= columns_.size(); ++column) {
            if (!find_column({column})->is(property::visible)) continue;
            (void)get_text_of(row, {column}, buffer::main, false, true, item);
            item = without_groups(std::move(item), type_of({column}).value_or(type::text));
            line.push_back(item.empty() ? std::nullopt : std::optional(item));
        }
        append_row(made, line, format);
    }
    // Spreadsheets read a file without a byte-order mark in the country's code page.
    return save_text(file, made, encoding.value_or(1), format.separator == u";");
}

template <typename Read>
std::int32_t object::import_rows(const Read& read) {
    std::u16string mistake;
    const bool is_empty = !row_count();
    const std::int32_t count = is_movable() ? read(mistake) : answer::failed;
    if (is_empty) rows().know_again(rows().list(buffer::main), key_columns(definition_));
    edited_.tell(std::move(mistake));
    keep_current_row();
    return tell_row(count);
}

// Returns how texts that people have written are read: as if they were typed into the columns. A text may
// also be the name that a column shows for its value, unless a script has written it plainly.
user_texts object::texts_of_user(origin from, bool are_typed) {
    user_texts made{&country(), are_typed};
    // Only dates on the clipboard may lack the year, since a file may be old.
    const int this_year = from == origin::clipboard ? gui::this_year() : 0;
    made.as_plain = [this_year](const element& column, const std::u16string& text, const shr::country& by) {
        return text_behind({column.type.type, &by, std::u16string(column[property::format]), this_year},
                           text);
    };
    made.as_shown = [this](const element& column, std::u16string_view plain) {
        const type its_type = column.type.type;
        return kind_of(column, its_type).field_text(column, {its_type, &country()}, plain);
    };
    if (from == origin::script && !are_typed) return made;
    std::vector<std::u16string> names;  // copied: retrieving runs scripts that may change the definition
    for (const element* each : columns_of(definition_))
        if (!(*each)[property::child].empty()) names.push_back(each->name);
    for (const std::u16string& each : names) made.stored[each] = children_.stored_texts(each);
    for (const element* each : columns_of(definition_))
        for (const value_pair& pair : read_pairs((*each)[property::values]))
            made.stored[each->name].try_emplace(pair.shown, pair.stored);
    if (are_typed) return made;
    // Where items may also be stored values, these come first.
    for (auto& [column, known] : made.stored) {
        std::set<std::optional<std::u16string>> stored;
        for (const auto& each : known) stored.insert(each.second);
        std::erase_if(known, [&stored](const auto& each) { return stored.contains(each.first); });
    }
    return made;
}

std::int32_t object::import_text(std::u16string_view given, std::int32_t type, const import_range& range) {
    return import_lines(given, type, range, origin::script);
}

// Imports text that people have copied elsewhere, or rows that they have copied from a Gridlet.
std::int32_t object::import_clipboard(std::int32_t type, const import_range& range) {
    const auto copied = type == text ? gui::fetch_from_clipboard(copied_rows) : std::nullopt;
    if (!copied) return import_lines(gui::text_on_clipboard(), type, range, origin::clipboard);
    user_texts written = texts_of_user(origin::clipboard, true);
    if (has_ended()) return answer::failed;
    written.read_copied = [this](const element& column, const auto& shown, const auto& stored, value& item) {
        // The table may still have the copied row, so the database makes a new value.
        if (column.is(property::generated)) return item = {item.type, true}, true;
        value own{item.type, !stored};
        const bool is_same = (!stored || read_written(*stored, item.type, own)) &&
                             looks_.is_shown_as(column, own, shown.value_or(u""));
        if (is_same) item = own;
        return is_same;
    };
    const std::u16string lines =
        win::from_utf8({reinterpret_cast<const char*>(copied->data()), copied->size()});
    return import_rows([&](std::u16string& mistake) {
        return read_text(definition_, rows(), lines, {.is_copied = true}, range, mistake, written);
    });
}

std::int32_t object::import_lines(std::u16string_view given, std::int32_t type, const import_range& range,
                                  origin from) {
    const save_type known = save_type_of({}, type);
    const auto format =
        known == csv ? find_separator(definition_, given, country()) : std::optional(text_format());
    const bool are_typed = from == origin::clipboard || (format && format->separator == u";");
    const user_texts written = texts_of_user(from, are_typed);
    if (has_ended()) return answer::failed;
    return import_rows([&](std::u16string& mistake) {
        if (known == xml) return read_xml(definition_, rows(), given, range, mistake);
        if ((known == text || known == csv) && format)
            return read_text(definition_, rows(), given, *format, range, mistake, written);
        mistake =
            format ? u"Rows of this type are no text" : u"Neither semicolons nor commas part all lines alike";
        return +answer::failed;
    });
}

std::int32_t object::import_file(std::u16string_view file, std::int32_t type, const import_range& range) {
    const save_type known = save_type_of(file, type);
    const std::optional<std::string> bytes = win::read_file(file);
    if (!bytes) {
        // Without a name, the user was asked for the file and has cancelled.
        edited_.tell(file.empty() ? u"" : std::u16string(file) + u" can't be read");
        return answer::failed;
    }
    if (known == xlsx || known == other_xlsx) {
        const user_texts written = texts_of_user(origin::file, false);
        if (has_ended()) return answer::failed;
        return import_rows([&](std::u16string& mistake) {
            return read_workbook(definition_, rows(), *bytes, range, mistake, written);
        });
    }
    // XML declares its encoding. Files that were saved here as ANSI declare none, and are decoded first.
    if (known == xml)
        return import_rows([&](std::u16string& mistake) {
            const std::int32_t count = read_xml(definition_, rows(), *bytes, range, mistake);
            const auto given = count < 0 ? decode(*bytes) : std::nullopt;
            return given ? read_xml(definition_, rows(), *given, range, mistake) : count;
        });
    if (known != report) {
        const auto given = decode(*bytes);
        // In scripts, a text ends at a zero.
        const bool has_zero = given && given->find(u'\0') != given->npos;
        const bool is_csv = known == text && given && has_semicolons_for_tabs(definition_, *given);
        if (given && !has_zero) return import_lines(*given, is_csv ? csv : known, range, origin::file);
        edited_.tell(std::u16string(file) + (has_zero ? u" has a zero byte" : u" is not in UTF-8"));
        return answer::failed;
    }
    const std::int32_t done = set_state(true, std::as_bytes(std::span(*bytes)));
    edited_.tell(done < 0 ? u"The report can't be read" : u"");
    return done < 0 ? done : row_count();
}

std::int32_t object::import_json(std::u16string_view json, const import_range& range, bool by_key,
                                 std::u16string& mistake) {
    return import_rows([&](std::u16string& told) {
        const std::int32_t count = read_json(definition_, rows(), json, range, by_key, mistake);
        told = mistake;
        return count;
    });
}

std::int32_t object::import_json_row(std::u16string_view json, std::int32_t row, buffer in,
                                     std::u16string& mistake) {
    const rows::row found = find_row(row, in);
    if (found == rows::none) return answer::not_there;
    return read_json_row(definition_, rows(), found, json, mistake);
}

std::u16string object::export_json(const json_choice& choice) {
    if (!take_texts()) return {};
    return write_json(definition_, rows(), choice);
}

// Returns a JSON object, without the array around it.
std::u16string object::export_row_as_json(std::int32_t row, std::optional<buffer> in) {
    if (!take_texts() || find_row(row, in.value_or(buffer::main)) == rows::none) return {};
    json_choice choice;
    choice.buffers.emplace();
    (*choice.buffers)[static_cast<std::size_t>(in.value_or(buffer::main))] = true;
    choice.first_row = choice.last_row = row;
    const std::u16string list = write_json(definition_, rows(), choice);
    return list.substr(1, list.size() - 2);
}

}  // namespace gridlet
