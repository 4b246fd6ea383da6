#include "text.h"

#include "gridlet/rows/itemtext.h"
#include "shr/textview.h"

namespace gridlet {

namespace {

// Takes a text apart, line by line.
class line_reader {
  public:
    line_reader(std::u16string_view text, const text_format& format) : left_(text), format_(format) {}

    // False at the end, and for a quote that is never closed.
    bool next(text_row& row) {
        // No rows have so many columns. Of all behind them the first text is there to be refused.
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
        }
        const char16_t first = format_.separator.empty() ? u'\n' : format_.separator[0];
        std::size_t end = 0;
        for (; end < left_.size(); ++end) {
            const char16_t unit = left_[end];
            if (unit == u'\r' || unit == u'\n') break;
            if (unit == first && left_.substr(end).starts_with(format_.separator)) break;
        }
        if (end && !item) item.emplace();
        if (end) item->append(left_.substr(0, end));
        left_.remove_prefix(end);
        return true;
    }

    std::u16string_view left_;
    const text_format& format_;
    bool is_sound_ = true;
};

text_row first_line(std::u16string_view text, const text_format& format) {
    text_row row;
    return line_reader(text, format).next(row) ? row : text_row();
}

}  // namespace

bool has_semicolons(const definition& of, std::u16string_view text, const shr::country& there) {
    const std::vector<const element*> columns = columns_of(of);
    const text_row row = first_line(text, semicolon_separated);
    if (row.size() < 2) return false;
    if (!columns_in_heading(columns, row).empty()) return true;
    if (row.size() != columns.size()) return false;
    if (first_line(text, comma_separated).size() != columns.size()) return true;
    // Tea;12,50 has two items either way, and is a price where numbers have a comma.
    const auto has_comma = [](std::u16string_view item) { return item.find(u',') != item.npos; };
    for (std::size_t i = 0; i < row.size(); ++i) {
        if (!row[i] || !has_comma(*row[i])) continue;
        if (there.point != u',' || !is_number(columns[i]->type.type)) return false;
        if (has_comma(shr::number_as_plain(*row[i], there, shr::written::by_people))) return false;
    }
    return true;
}

void expect_rows(std::u16string& text, std::size_t start, std::size_t written, std::size_t all) {
    constexpr std::size_t telling = 1000;
    if (written != telling) return;
    text.reserve(start + (text.size() - start) / telling * (all + all / 8));
    shr::want_large_pages(text.data(), text.capacity() * sizeof text[0]);
}

void append_text(std::u16string& to, std::u16string_view text, const text_format& format) {
    // Or Tea;12,50 could be read as a price.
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

std::u16string without_groups(std::u16string shown, type of) {
    for (std::size_t at = 1; is_number(of) && at + 1 < shown.size(); ++at)
        if (shown[at] == 0xA0 && shr::is_digit(shown[at - 1]) && shr::is_digit(shown[at + 1]))
            shown.erase(at, 1);
    return shown;
}

std::u16string write_text(const definition& of, const rows& from, const text_format& format,
                          bool has_headings) {
    std::u16string made;
    if (has_headings) {
        bool is_first = true;
        for (const element* each : columns_of(of)) {
            if (!std::exchange(is_first, false)) made += format.separator;
            append_text(made, each->name, format);
        }
        made += format.line_end;
    }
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
                       const import_range& range, std::u16string& mistake, people_texts by_people) {
    importer made(of, to, range);
    made.take_typed(std::move(by_people));
    line_reader lines(text, format);
    text_row row;
    bool fits = true;
    while (fits && made.wants_more() && lines.next(row)) {
        const bool is_empty = row.size() == 1 && !row[0] && made.width() > 1;
        fits = is_empty || made.take(row);
    }
    if (!lines.is_sound()) {
        (void)made.begin_row();  // wanted or not, it is the one to name
        fits = made.refuse(u"a quote is not closed");
    }
    if (fits) return made.count();
    mistake = made.mistake();
    made.undo();
    return answer::failed;
}

}  // namespace gridlet
