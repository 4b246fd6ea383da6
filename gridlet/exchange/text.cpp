#include "text.h"

#include "gridlet/rows/itemtext.h"
#include "shr/textview.h"

namespace gridlet {

namespace {

// Splits a text into lines and items.
class line_reader {
  public:
    line_reader(std::u16string_view text, const text_format& format) : left_(text), format_(format) {}

    // Returns false at the end, and when a quote is not closed.
    bool next(text_row& row) {
        // No Gridlet has so many columns. Of the items beyond them, only the first text is kept: it is enough
        // for the row to be refused.
        constexpr std::size_t most = 1'000'000;
        row.clear();
        if (left_.empty()) return false;
        do {
            if (!take_item(row.emplace_back())) return is_sound_ = false;
            if (row.size() > most && (!row.back() || row.size() > most + 1)) row.pop_back();
        } while (!format_.separator.empty() && take(format_.separator));
        if (!take(u"\r\n") && !take(u"\n")) take(u"\r");
        return true;
    }
    bool is_sound() const { return is_sound_; }

  private:
    bool take(std::u16string_view sign) {
        if (!left_.starts_with(sign)) return false;
        left_.remove_prefix(sign.size());
        return true;
    }
    bool take_item(std::optional<std::u16string>& item) {
        const std::u16string_view whole = left_;
        if (!format_.quote.empty() && take(format_.quote)) {
            item.emplace();
            do {
                const std::size_t end = left_.find(format_.quote);
                if (end == left_.npos) return false;
                item->append(left_.substr(0, end));
                left_.remove_prefix(end + format_.quote.size());
                if (!left_.starts_with(format_.quote)) break;
                *item += format_.quote;
            } while (take(format_.quote));
            const bool ends_item = left_.empty() || left_[0] == u'\r' || left_[0] == u'\n' ||
                                   (!format_.separator.empty() && left_.starts_with(format_.separator));
            if (ends_item) return true;
            left_ = whole;  // the quotes belong to the text: spreadsheets copy "Tea" green as it is
            item.reset();
        }
        const char16_t first = format_.separator.empty() ? u'\n' : format_.separator[0];
        std::size_t end = 0;
        for (; end < left_.size(); ++end) {
            const char16_t unit = left_[end];
            if (unit == u'\r' || unit == u'\n') break;
            if (unit == first && left_.substr(end).starts_with(format_.separator)) break;
        }
        if (end) item.emplace(left_.substr(0, end));
        left_.remove_prefix(end);
        return true;
    }

    std::u16string_view left_;
    const text_format& format_;
    bool is_sound_ = true;
};

// Whether a semicolon stands outside of quotes. Our own exports quote texts with semicolons, also where
// commas separate the items.
bool has_unquoted_semicolon(std::u16string_view text) {
    bool begins_item = true;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (text[at] == u';') return true;
        const bool is_quoted = begins_item && text[at] == u'"';
        if (is_quoted) at = std::min(text.find(u'"', at + 1), text.size() - 1);
        // After a closing quote, another quote is part of the text, and opens the next quoted part.
        begins_item = is_quoted || text[at] == u',' || text[at] == u'\r' || text[at] == u'\n';
    }
    return false;
}

// Returns how many items each line has; 0 when lines differ.
std::size_t width_by(const text_format& format, std::u16string_view text) {
    line_reader lines(text, format);
    text_row row;
    std::size_t width = 0;
    while (lines.next(row)) {
        const bool is_empty = row.size() == 1 && !row[0];
        if (!is_empty && width && row.size() != width) return 0;
        if (!is_empty) width = row.size();
    }
    return width;
}

// Exports for spreadsheets write ="01234" for a text that looks like a number.
void read_formulas(text_row& row) {
    for (auto& each : row)
        if (each && each->starts_with(u"=\"") && each->find(u'"', 2) == each->size() - 1)
            each = each->substr(2, each->size() - 3);
}

}  // namespace

std::optional<text_format> find_separator(const definition& of, std::u16string_view text,
                                          const shr::country& there) {
    const bool has_tab = text.find(u'\t') != text.npos, has_semicolon = has_unquoted_semicolon(text);
    if (!has_tab && !has_semicolon) return comma_separated;
    const std::size_t columns = columns_of(of).size(), by_semicolon = width_by(semicolon_separated, text),
                      by_comma = width_by(comma_separated, text);
    // Our own files have texts with tabs in a single column, or between commas.
    if (by_semicolon < 2 && by_comma < 2 && columns > 1 && width_by({}, text) > 1) return text_format();
    if (!has_semicolon || (by_semicolon < 2 && by_comma > 1)) return comma_separated;
    if (by_comma < 2 && by_semicolon > 1) return semicolon_separated;
    if (there.point == u',' || by_semicolon == columns) return semicolon_separated;
    return by_comma == columns ? std::optional(comma_separated) : std::nullopt;
}

bool has_semicolons_for_tabs(const definition& of, std::u16string_view text) {
    return columns_of(of).size() > 1 && text.find(u'\t') == text.npos &&
           width_by(semicolon_separated, text) > 1;
}

std::vector<text_row> lines_of(std::u16string_view text, const text_format& format) {
    std::vector<text_row> made(1);
    for (line_reader lines(text, format); lines.next(made.back());) made.emplace_back();
    made.pop_back();
    return made;
}

void expect_rows(std::u16string& text, std::size_t start, std::size_t written, std::size_t all) {
    constexpr std::size_t telling = 1000;
    if (written != telling) return;
    text.reserve(start + (text.size() - start) / telling * (all + all / 8));
    shr::want_large_pages(text.data(), text.capacity() * sizeof text[0]);
}

void append_text(std::u16string& to, std::u16string_view text, const text_format& format) {
    // Where commas separate items, a text such as Tea;12,50 gets quotes: otherwise find_separator() could
    // take the semicolon for the separator.
    const bool hides_semicolon = format.separator == u"," && text.find(u';') != text.npos;
    const bool is_plain = !text.empty() && !hides_semicolon && text.find_first_of(u"\r\n") == text.npos &&
                          (format.separator.empty() || text.find(format.separator) == text.npos) &&
                          (format.quote.empty() || text.find(format.quote) == text.npos);
    if (is_plain || format.quote.empty()) {
        to += text;
        return;
    }
    to += format.quote;
    for (std::size_t end; (end = text.find(format.quote)) != text.npos;) {
        ((to += text.substr(0, end)) += format.quote) += format.quote;
        text.remove_prefix(end + format.quote.size());
    }
    (to += text) += format.quote;
}

void append_row(std::u16string& to, const text_row& items, const text_format& format) {
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (i) to += format.separator;
        if (items[i]) append_text(to, *items[i], format);
    }
    to += format.line_end;
}

std::u16string without_groups(std::u16string shown, type of) {
    for (std::size_t at = 1; is_number(of) && at + 1 < shown.size(); ++at)
        if (shown[at] == 0xA0 && shr::is_digit(shown[at - 1]) && shr::is_digit(shown[at + 1]))
            shown.erase(at, 1);
    return shown;
}

std::u16string write_text(const definition& of, const rows& from, const text_format& format,
                          bool has_headings) {
    std::u16string made;
    text_row names;
    for (const element* each : columns_of(of)) names.emplace_back(each->name);
    if (has_headings) append_row(made, names, format);
    const std::size_t start = made.size();
    for (std::size_t place = 0; place < from.count(buffer::main); ++place) {
        expect_rows(made, start, place, from.count(buffer::main));
        for (std::size_t i = 0; i < from.columns().size(); ++i) {
            const value item = from.get(from.at(buffer::main, place), i);
            if (i) made += format.separator;
            if (item.is_null) continue;
            if (item.type == type::text)
                append_text(made, item.text, format);
            else
                append_text(made, text_of(item), format);
        }
        made += format.line_end;
    }
    return made;
}

std::int32_t read_text(const definition& of, rows& to, std::u16string_view text, const text_format& format,
                       const import_range& range, std::u16string& mistake, user_texts written) {
    importer made(of, to, range);
    made.take_typed(std::move(written));
    line_reader lines(text, format);
    text_row row, stored;
    std::int32_t line = 0;
    bool fits = true;
    if (format.is_copied && lines.next(row)) made.take_names(row);
    while (fits && made.wants_more() && lines.next(row) && (!format.is_copied || lines.next(stored))) {
        made.go_to(++line);
        if (!format.is_copied) read_formulas(row);
        const bool is_empty = row.size() == 1 && !row[0] && made.width() > 1;
        fits = is_empty || made.take(row, stored);
    }
    if (!lines.is_sound()) {
        made.go_to(++line);
        fits = made.refuse(u"a quote is not closed");
    }
    if (fits && made.end()) return made.count();
    mistake = made.mistake();
    made.undo();
    return answer::failed;
}

}  // namespace gridlet
