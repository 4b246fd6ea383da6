// Reads workbooks: ZIP archives of XML files. One lists the sheets, another where their files are; others
// have the texts and formats that cells refer to by number.
#include <charconv>

#include "gridlet/rows/itemtext.h"
#include "shr/archive.h"
#include "shr/number.h"
#include "shr/textview.h"
#include "shr/xmlreader.h"
#include "win/allowance.h"
#include "win/utf8.h"
#include "workbook.h"
#include "xml.h"

namespace gridlet {

using shr::xml::piece;

namespace {

// Returns an empty string when there is no such part, and nullopt when it is damaged or too large.
std::optional<std::string> read_part(std::string_view bytes, std::u16string_view name) {
    shr::archive_reader archive(bytes);
    std::string part;
    switch (shr::read_packed(archive, name, part)) {
        case shr::archive_failure::none: return part;
        case shr::archive_failure::not_there: return "";
        default: return std::nullopt;
    }
}

// Another file that a part refers to by an id, with its role, such as "styles".
struct related_part {
    std::string what;
    std::u16string name;
};
using related_parts = std::map<std::string, related_part>;  // by id

related_parts parts_of(std::string_view bytes, const std::u16string& name) {
    const std::size_t folder = name.rfind(u'/') + 1;
    const std::string list =
        read_part(bytes, name.substr(0, folder) + u"_rels/" + name.substr(folder) + u".rels").value_or("");
    related_parts found;
    shr::xml::reader from(list);
    for (piece each; (each = from.next()) != piece::end && each != piece::mistake;) {
        if (each != piece::element) continue;
        const std::string type = from.attribute("Type");
        const std::u16string target = win::from_utf8(from.attribute("Target"));
        found.try_emplace(
            from.attribute("Id"),
            related_part{type.substr(type.rfind('/') + 1),
                         target.starts_with(u'/') ? target.substr(1) : name.substr(0, folder) + target});
    }
    return found;
}

std::u16string part_for(const related_parts& all, std::string_view what, std::u16string_view usual) {
    const auto found = std::ranges::find(all, what, [](const auto& each) { return each.second.what; });
    return found == all.end() ? std::u16string(usual) : found->second.name;
}

// Returns the name of the first visible sheet, and whether the workbook counts days from 1904.
std::u16string find_sheet(std::string_view book, const related_parts& parts, bool& begins_1904) {
    std::u16string first, seen;
    shr::xml::reader from(book);
    for (piece each; (each = from.next()) != piece::end && each != piece::mistake;) {
        if (each != piece::element) continue;
        if (from.name() == "workbookPr") {
            const std::string given = from.attribute("date1904");
            begins_1904 = given == "1" || given == "true";
        }
        if (from.name() != "sheet") continue;
        const auto sheet = parts.find(from.attribute("r:id"));
        if (sheet == parts.end() || sheet->second.what != "worksheet") continue;
        if (first.empty()) first = sheet->second.name;
        if (seen.empty() && !from.attribute("state").ends_with("idden")) seen = sheet->second.name;
    }
    return !seen.empty() ? seen : !first.empty() ? first : u"xl/worksheets/sheet1.xml";
}

// Reads the text of an element up to its end, without phonetic guides.
bool read_text(shr::xml::reader& from, std::string& text) {
    text.clear();
    int depth = 1, spoken = 0;
    bool is_text = false;
    while (depth) {
        const piece each = from.next();
        if (each == piece::mistake || each == piece::end) return false;
        if (each == piece::element) {
            ++depth;
            if (!spoken && from.name() == "rPh") spoken = depth;
            is_text = from.name() == "t";
        }
        if (each == piece::text && is_text && !spoken) text += from.text();
        if (each != piece::element_end) continue;
        if (spoken == depth) spoken = 0;
        --depth;
        is_text = false;
    }
    return true;
}

bool read_shared_texts(std::string_view part, std::vector<std::u16string>& texts) {
    if (part.empty()) return true;
    shr::xml::reader from(part);
    std::string text;
    for (;;) {
        const piece each = from.next();
        if (each == piece::end) return true;
        if (each == piece::mistake) return false;
        if (each != piece::element || from.name() != "si") continue;
        if (!read_text(from, text)) return false;
        texts.push_back(without_escapes(win::from_utf8(text)));
    }
}

// Returns 28 for "AB12"; 0 when the name is wrong.
std::size_t column_of(std::string_view cell) {
    std::size_t column = 0;
    for (const char each : cell) {
        if (each < 'A' || each > 'Z' || column > 16384) break;
        column = column * 26 + static_cast<std::size_t>(each - 'A' + 1);
    }
    return column > 16384 ? 0 : column;
}

// How a cell shows its number: as a date or time, or as digits.
struct cell_format {
    bool has_date = false, has_time = false;
    bool is_length = false;  // a duration, whose hours may exceed 24
    int places = 0;          // decimal places that are shown also when they are zeros
    std::u16string code;     // a mask such as 00000-0000 for a postal code, where each 0 is a digit

    bool is_number() const { return !has_date && !has_time; }
};

cell_format built_in_format(int number) {
    const auto is_in = [&](int first, int last) { return number >= first && number <= last; };
    const bool is_time = is_in(18, 21) || is_in(32, 35) || is_in(45, 47);
    return {!is_time && (is_in(14, 22) || is_in(27, 36) || is_in(50, 58)), is_time || number == 22,
            number == 46, number == 2 || number == 4 ? 2 : 0};
}

// Returns the mask of a format with zeros, texts and signs only: [$-407]00000 or "RE-"0000; else empty.
std::u16string read_code(std::string_view format) {
    std::string made;
    for (std::size_t at = 0; at < format.size() && format[at] != ';'; ++at) {
        const char each = format[at];
        const std::size_t end =
            each == '"' || each == '[' ? format.find(each == '"' ? '"' : ']', at + 1) : at;
        if (end == format.npos) return {};
        if (each == '"')
            made += format.substr(at + 1, end - at - 1);
        else if (each == '\\' && at + 1 < format.size())
            made += format[++at];
        else if (each == '0' || each == '-' || each == ' ' || each == '(' || each == ')')
            made += each;
        else if (each != '[')
            return {};
        at = std::max(at, end);
    }
    return win::from_utf8(made);
}

// Reads a format code, such as [h]:mm "hours" or [Red]-0.00.
cell_format read_format(std::string_view code) {
    cell_format made;
    bool has_month = false, has_point = false;
    for (std::size_t at = 0; at < code.size() && code[at] != ';'; ++at) {
        const char each = code[at];
        const std::size_t end = each == '"' || each == '[' ? code.find(each == '"' ? '"' : ']', at + 1) : at;
        if (end == code.npos) break;
        if (each == '[' && code.substr(at + 1, end - at - 1).find_first_not_of("hHmMsS") == code.npos)
            made.has_time = made.is_length = true;
        at = each == '\\' || each == '_' || each == '*' ? at + 1 : end;
        made.has_date |= each == 'd' || each == 'D' || each == 'y' || each == 'Y';
        made.has_time |= each == 'h' || each == 'H' || each == 's' || each == 'S';
        has_month |= each == 'm' || each == 'M';
        has_point = each == '.' || (has_point && each == '0');
        made.places += has_point && each == '0';
    }
    made.has_date |= has_month && !made.has_time;  // with a time, "m" means minutes
    made.code = read_code(code);
    return made;
}

// The formats of all styles. Many styles may share one.
struct cell_styles {
    std::map<std::string, cell_format> formats;  // by id
    std::vector<const cell_format*> all;
};

bool read_styles(std::string_view part, cell_styles& styles) {
    constexpr std::size_t longest_code = 255;
    if (part.empty()) return true;
    shr::xml::reader from(part);
    std::string list;
    for (int depth = 0;;) {
        const piece each = from.next();
        if (each == piece::end) return true;
        if (each == piece::mistake) return false;
        if (each == piece::element_end) --depth;
        if (each != piece::element) continue;
        if (++depth == 2) list = from.name();
        if (depth != 3 || (list != "numFmts" && list != "cellXfs")) continue;
        const std::string number = from.attribute("numFmtId");
        const std::string code = from.attribute("formatCode");
        if (list == "cellXfs")
            styles.all.push_back(
                &styles.formats.try_emplace(number, built_in_format(std::atoi(number.c_str())))
                     .first->second);
        else if (code.size() <= longest_code)
            styles.formats[number] = read_format(code);
    }
}

// Puts digits into a mask, from the end. The first 0 takes all that are left over.
std::u16string in_code(std::u16string code, std::string_view digits) {
    const std::size_t first = code.find(u'0');
    for (std::size_t at = code.size(); at-- > first;) {
        if (code[at] != u'0') continue;
        const std::size_t taken = at == first ? digits.size() : std::min<std::size_t>(digits.size(), 1);
        if (taken) code.replace(at, 1, win::from_utf8(digits.substr(digits.size() - taken)));
        digits.remove_suffix(taken);
    }
    return code;
}

// Returns a number as sheets show it, with up to 15 digits, but not rounded. Files have 17 digits:
// 1.1000000000000001.
std::u16string shown_number(const std::string& number, const cell_format& shows) {
    constexpr int most = 15;
    const auto digits = std::ranges::count_if(number, shr::is_digit<char>);
    if (shows.code.find(u'0') != shows.code.npos && static_cast<std::size_t>(digits) == number.size())
        return in_code(shows.code, number);
    if (digits <= most && !shows.places && number.find_first_of("eE") == number.npos)
        return win::from_utf8(number);
    char text[32]{};
    std::to_chars(text, std::end(text) - 1, std::strtod(number.c_str(), nullptr), std::chars_format::general,
                  most);
    value shown{type::decimal};
    if (!shr_dec_from_ansi(&shown.decimal, text)) return win::from_utf8(number);
    shr_dec zeros;
    shr_dec_round(&zeros, &shr_dec_zero, shows.places);
    shr_dec_add(&shown.decimal, &shown.decimal, &zeros);  // 12.5 + 0.00 is 12.50
    return text_of(shown);
}

class sheet_reader {
  public:
    // `first_year` is the year from whose beginning days count.
    sheet_reader(std::string_view part, const std::vector<std::u16string>& texts,
                 const std::vector<const cell_format*>& styles, int first_year, importer& to)
        : from_(part), texts_(texts), styles_(styles), first_year_(first_year), to_(to) {}

    bool read() {
        for (;;) {
            const piece each = from_.next();
            if (each == piece::end) return true;
            if (each == piece::mistake) return false;
            if (each == piece::element && from_.name() == "row" && !begin_row()) return false;
            if (each == piece::element && from_.name() == "c" && !read_cell()) return false;
            if (each != piece::element_end || !is_in_row_) continue;
            is_in_row_ = false;
            if (row_.empty()) continue;
            to_.go_to(static_cast<std::int32_t>(line_));
            if (!to_.take(row_, held_)) return false;
            if (!to_.wants_more()) return true;
        }
    }

  private:
    bool begin_row() {
        const std::string number = from_.attribute("r");
        const long wanted = number.empty() ? line_ + 1 : std::strtol(number.c_str(), nullptr, 10);
        if (wanted <= line_ || wanted > 1'048'576) return false;
        row_.clear();
        held_.clear();
        last_column_ = 0;
        line_ = wanted;
        return is_in_row_ = true;
    }

    bool read_cell() {
        const std::string place = from_.attribute("r"), kind = from_.attribute("t"),
                          format = from_.attribute("s");
        const std::size_t column = place.empty() ? last_column_ + 1 : column_of(place);
        if (!is_in_row_ || column <= last_column_) return false;
        last_column_ = column;
        std::string text;
        // A cell without a value is an empty text, unless it has a format: then it may exist only for that.
        bool has_value = format.empty(), is_value = false;
        int depth = 1;
        while (depth) {
            const piece each = from_.next();
            if (each == piece::mistake || each == piece::end) return false;
            if (each == piece::element && from_.name() == "is") {
                if (!read_text(from_, text)) return false;
                has_value = true;
                continue;
            }
            if (each == piece::element) depth += 1;
            if (each == piece::element && from_.name() == "v") is_value = has_value = true;
            if (each == piece::text && is_value) text += from_.text();
            if (each == piece::element_end) {
                is_value = false;
                --depth;
            }
        }
        if (kind == "e" || !has_value) return true;  // an error of a formula, or only a format
        if (!win::allow_work(static_cast<std::int64_t>(column - row_.size()))) return false;
        row_.resize(column);
        if (kind == "n" && text.empty()) return true;  // null
        std::u16string& cell = row_.back().emplace();
        return set_cell(cell, kind, std::strtoul(format.c_str(), nullptr, 10), text) &&
               win::allow_memory(std::ssize(cell) * 2);
    }

    bool set_cell(std::u16string& cell, std::string_view kind, std::size_t style, const std::string& text) {
        if (kind == "s" && !text.empty()) {
            const std::size_t number = std::strtoul(text.c_str(), nullptr, 10);
            if (number >= texts_.size()) return false;
            cell = texts_[number];
            return true;
        }
        cell = without_escapes(win::from_utf8(text));
        if (kind == "b") cell = text == "0" ? u"FALSE" : u"TRUE";
        static const cell_format usual;
        const cell_format& shows = style < styles_.size() ? *styles_[style] : usual;
        value moment{type::datetime};
        if (kind == "d" && read_item(cell, type::datetime, moment) && !moment.is_null)
            set_moment(cell, moment, 1, shows);
        if ((!kind.empty() && kind != "n") || !shr_is_number(cell.c_str())) return true;
        std::int32_t days = 0;
        if (!shows.is_number() &&
            read_days(std::strtod(text.c_str(), nullptr), first_year_, days, moment.moment))
            set_moment(cell, moment, days, shows);
        else
            hold(std::exchange(cell, shown_number(text, shows)));
        return true;
    }

    void set_moment(std::u16string& cell, value moment, std::int32_t days, const cell_format& shows) {
        const auto text = [&moment](bool has_date, bool has_time) {
            moment.type = !has_date ? type::time : has_time ? type::datetime : type::date;
            return text_of(moment);
        };
        const shr_datetime& at = moment.moment;
        const bool is_midnight = !at.hour && !at.minute && !at.second && !at.microsecond;
        cell = text(shows.has_date, shows.has_time);
        if (shows.is_length) {
            if (days) cell.replace(0, 2, shr::digits(days * 24 + at.hour));
            return;
        }
        std::u16string whole = text(shows.has_date || days > 0, shows.has_time || !is_midnight);
        if (shows.is_number()) cell = whole;
        hold(std::move(whole));
    }

    void hold(std::u16string text) {
        held_.resize(row_.size());
        held_.back() = std::move(text);
    }

    shr::xml::reader from_;
    const std::vector<std::u16string>& texts_;
    const std::vector<const cell_format*>& styles_;
    const int first_year_;
    importer& to_;
    text_row row_;                 // what the cells show, up to the last one with a value
    text_row held_;                // what cells hold that are no texts
    std::size_t last_column_ = 0;  // also counts cells without a value
    long line_ = 0;
    bool is_in_row_ = false;
};

}  // namespace

std::int32_t read_workbook(const definition& of, rows& to, std::string_view bytes, const import_range& range,
                           std::u16string& mistake, user_texts by_user) {
    const win::opened_allowance opened(bytes.size());
    mistake = u"The workbook can't be read";
    bool begins_1904 = false;
    const std::u16string book = part_for(parts_of(bytes, u""), "officeDocument", u"xl/workbook.xml");
    const related_parts parts = parts_of(bytes, book);
    const auto sheet = read_part(bytes, find_sheet(read_part(bytes, book).value_or(""), parts, begins_1904)),
               shared = read_part(bytes, part_for(parts, "sharedStrings", u"xl/sharedStrings.xml")),
               looks = read_part(bytes, part_for(parts, "styles", u"xl/styles.xml"));
    std::vector<std::u16string> texts;
    cell_styles styles;
    if (!sheet || sheet->empty() || !shared || !read_shared_texts(*shared, texts) || !looks ||
        !read_styles(*looks, styles))
        return answer::failed;
    importer made(of, to, range);
    made.take_typed(std::move(by_user));
    const int first_year = begins_1904 ? 1904 : 1900;
    made.take_days_from(first_year);
    if (sheet_reader(*sheet, texts, styles.all, first_year, made).read() && made.end()) {
        mistake.clear();
        return made.count();
    }
    if (!made.mistake().empty()) mistake = made.mistake();
    made.undo();
    return answer::failed;
}

}  // namespace gridlet
