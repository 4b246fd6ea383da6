// A workbook is a ZIP archive of XML files: a list of sheets, where each lies, the texts that cells name by
// their numbers, and the sheets.
#include "shr/archive.h"
#include "shr/xmlreader.h"
#include "win/allowance.h"
#include "win/utf8.h"
#include "workbook.h"
#include "xml.h"

namespace gridlet {

using shr::xml::piece;

namespace {

// What a workbook may hold: rows that are alike shrink to a hundredth, only one that was made for it more.
std::size_t most_in(std::string_view workbook) {
    constexpr std::size_t most_growth = 200, always_taken = 64 << 20;
    return std::max(workbook.size() * most_growth, always_taken);
}

class size_limit : public shr::archive_watcher {
  public:
    size_limit(const std::string& part, std::size_t most) : part_(part), most_(most) {}
    bool total(std::int64_t) override { return true; }
    bool done(std::int64_t) override { return part_.size() < most_; }
    bool begun(std::u16string_view) override { return true; }

  private:
    const std::string& part_;
    const std::size_t most_;
};

// Empty when there is none; nothing for one that is damaged or too large.
std::optional<std::string> read_part(std::string_view bytes, std::u16string_view name) {
    shr::archive_reader archive(bytes);
    std::string part;
    size_limit limit(part, most_in(bytes));
    switch (shr::read_packed(archive, name, part, &limit)) {
        case shr::archive_failure::none: return part;
        case shr::archive_failure::not_there: return "";
        default: return std::nullopt;
    }
}

// The name of the first sheet; and whether its days count from 1904.
std::u16string find_sheet(std::string_view bytes, bool& begins_1904) {
    const std::string book = read_part(bytes, u"xl/workbook.xml").value_or(""),
                      relations = read_part(bytes, u"xl/_rels/workbook.xml.rels").value_or("");
    std::string id;
    shr::xml::reader in_book(book);
    for (piece each; (each = in_book.next()) != piece::end && each != piece::mistake;) {
        if (each != piece::element) continue;
        if (in_book.name() == "workbookPr") {
            const std::string given = in_book.attribute("date1904");
            begins_1904 = given == "1" || given == "true";
        }
        if (in_book.name() == "sheet" && id.empty()) id = in_book.attribute("r:id");
    }
    shr::xml::reader in_relations(relations);
    for (piece each; (each = in_relations.next()) != piece::end && each != piece::mistake;) {
        if (each != piece::element || in_relations.attribute("Id") != id) continue;
        const std::u16string target = win::from_utf8(in_relations.attribute("Target"));
        return target.starts_with(u'/') ? target.substr(1) : u"xl/" + target;
    }
    return u"xl/worksheets/sheet1.xml";
}

// The text of an element up to its end, without what tells how it is spoken.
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

// "AB12" is column 28; 0 for none.
std::size_t column_of(std::string_view cell) {
    std::size_t column = 0;
    for (const char each : cell) {
        if (each < 'A' || each > 'Z' || column > 16384) break;
        column = column * 26 + static_cast<std::size_t>(each - 'A' + 1);
    }
    return column > 16384 ? 0 : column;
}

class sheet_reader {
  public:
    // Cells may name texts of so many units together.
    sheet_reader(std::string_view part, const std::vector<std::u16string>& texts, std::size_t most,
                 importer& to)
        : from_(part), texts_(texts), left_(most), to_(to) {}

    bool read() {
        for (;;) {
            const piece each = from_.next();
            if (each == piece::end) return true;
            if (each == piece::mistake) return false;
            if (each == piece::element && from_.name() == "row" && !begin_row()) return false;
            if (each == piece::element && from_.name() == "c" && !read_cell()) return false;
            if (each != piece::element_end || !is_in_row_) continue;
            is_in_row_ = false;
            // Cells beside and below the table often have nothing but a format.
            if (last_column_ > 0 && row_.empty()) continue;
            if (!to_.take(row_)) return false;
            if (!to_.wants_more()) return true;
        }
    }

  private:
    // Rows without cells may be left out.
    bool begin_row() {
        const std::string number = from_.attribute("r");
        const long wanted = number.empty() ? line_ + 1 : std::strtol(number.c_str(), nullptr, 10);
        if (wanted <= line_ || wanted > 1'048'576) return false;
        row_.clear();
        last_column_ = 0;
        for (++line_; line_ < wanted; ++line_)
            if (!to_.take(row_)) return false;
        return is_in_row_ = true;
    }

    bool read_cell() {
        const std::string place = from_.attribute("r"), kind = from_.attribute("t");
        const std::size_t column = place.empty() ? last_column_ + 1 : column_of(place);
        if (!is_in_row_ || column <= last_column_) return false;
        last_column_ = column;
        std::string text;
        // A cell without a value is an empty text, unless it is there for its format.
        bool has_value = from_.attribute("s").empty(), is_value = false;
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
        std::optional<std::u16string> cell;
        if (!set_cell(cell, kind, text, has_value)) return false;
        if (!cell) return true;
        if (!win::allow_work(static_cast<std::int64_t>(column - row_.size()))) return false;
        row_.resize(column);
        row_.back() = std::move(cell);
        return true;
    }

    bool set_cell(std::optional<std::u16string>& cell, const std::string& kind, const std::string& text,
                  bool has_value) {
        if (kind == "e" || !has_value) return true;  // what a formula could not compute, or a format alone
        if (kind != "s" || text.empty()) {
            cell = without_escapes(win::from_utf8(text));
            return true;
        }
        const std::size_t number = std::strtoul(text.c_str(), nullptr, 10);
        if (number >= texts_.size() || texts_[number].size() > left_) return false;
        left_ -= texts_[number].size();
        cell = texts_[number];
        return true;
    }

    shr::xml::reader from_;
    const std::vector<std::u16string>& texts_;
    std::size_t left_;
    importer& to_;
    text_row row_;                 // up to its last cell with a value
    std::size_t last_column_ = 0;  // of all cells
    long line_ = 0;
    bool is_in_row_ = false;
};

}  // namespace

std::int32_t read_workbook(const definition& of, rows& to, std::string_view bytes, const import_range& range,
                           std::u16string& mistake, people_texts by_people) {
    mistake = u"The workbook can't be read";
    bool begins_1904 = false;
    const auto sheet = read_part(bytes, find_sheet(bytes, begins_1904)),
               shared = read_part(bytes, u"xl/sharedStrings.xml");
    std::vector<std::u16string> texts;
    if (!sheet || sheet->empty() || !shared || !read_shared_texts(*shared, texts)) return answer::failed;
    const win::opened_allowance opened(sheet->size());
    importer made(of, to, range);
    made.take_typed(std::move(by_people));
    made.take_days_from(begins_1904 ? 1904 : 1900);
    if (sheet_reader(*sheet, texts, most_in(bytes), made).read()) {
        mistake.clear();
        return made.count();
    }
    if (!made.mistake().empty()) mistake = made.mistake();
    made.undo();
    return answer::failed;
}

}  // namespace gridlet
