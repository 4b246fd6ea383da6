#include "workbook.h"

#include <sys/mman.h>
#include <unistd.h>
#include <xlsxwriter.h>

#include "gridlet/rows/itemtext.h"
#include "win/file.h"
#include "win/latelibrary.h"
#include "win/utf8.h"
#include "xml.h"

namespace gridlet {

namespace {

const win::late_library& library() {
    static const win::late_library it("libxlsxwriter.so.4");
    return it;
}
#define XLSX(function) LATE_FUNCTION(library(), function)

constexpr std::size_t most_rows = 1'048'576, most_columns = 16'384;

class writer {
  public:
    explicit writer(const std::string& path) {
        static const auto open = XLSX(workbook_new_opt);
        // Rows that are complete leave the memory.
        lxw_workbook_options options{LXW_TRUE, nullptr, LXW_FALSE};
        book_ = open(path.c_str(), &options);
        if (!book_) return;
        sheet_ = XLSX(workbook_add_worksheet)(book_, nullptr);
        plain_ = make_format(nullptr);
        date_ = make_format("yyyy-mm-dd");
        time_ = make_format("hh:mm:ss");
        datetime_ = make_format("yyyy-mm-dd hh:mm:ss");
    }

    void write_text(lxw_row_t row, lxw_col_t column, std::u16string_view text) {
        static const auto write = XLSX(worksheet_write_string);
        static const auto write_blank = XLSX(worksheet_write_blank);
        make_room(column, text.size());
        // An empty text is a cell without a value; for null there is no cell.
        note(text.empty() ? write_blank(sheet_, row, column, plain_)
                          : write(sheet_, row, column, win::to_utf8(with_escapes(text)).c_str(), nullptr));
    }
    // Decimals show the places of their column.
    void write_item(lxw_row_t row, lxw_col_t column, const value& item, std::int32_t places) {
        static const auto write_number = XLSX(worksheet_write_number);
        static const auto write_boolean = XLSX(worksheet_write_boolean);
        if (item.type == type::boolean)
            return note(write_boolean(sheet_, row, column, item.integer != 0, nullptr));
        if (item.type >= type::date) return write_moment(row, column, item);
        const std::u16string text = text_of(item);
        make_room(column, text.size() + static_cast<std::size_t>(std::max(places, 0)));
        const auto digits =
            std::ranges::count_if(text, [](char16_t unit) { return unit >= u'0' && unit <= u'9'; });
        const bool is_exact = item.type == type::double_ || item.type == type::real || digits <= 15;
        value number = item;
        // Others read a real as a double, which would show more digits than it has.
        const bool is_number =
            item.type == type::real ? read_item(text, type::double_, number) : convert(number, type::double_);
        if (item.type == type::text || !is_exact || !is_number || !std::isfinite(number.number))
            return write_text(row, column, text);
        note(write_number(sheet_, row, column, number.number, places < 0 ? nullptr : format_with(places)));
    }
    // So that a row without cells is there.
    void write_row(lxw_row_t row) {
        static const auto set = XLSX(worksheet_set_row);
        note(set(sheet_, row, LXW_DEF_ROW_HEIGHT, plain_));
    }
    bool close() {
        if (!book_) return false;
        for (std::size_t i = 0; i < letters_.size(); ++i) {
            const auto column = static_cast<lxw_col_t>(i);
            const double width = std::max<double>(LXW_DEF_COL_WIDTH, letters_[i] + 2.0);
            note(XLSX(worksheet_set_column)(sheet_, column, column, width, nullptr));
        }
        return XLSX(workbook_close)(book_) == LXW_NO_ERROR && is_sound_;
    }
    bool is_open() const { return book_; }

  private:
    // A sheet shows a number or date that has no room as "####".
    void make_room(lxw_col_t column, std::size_t letters) {
        constexpr std::size_t most = 50;
        if (column >= letters_.size()) letters_.resize(column + std::size_t{1});
        letters_[column] = std::max(letters_[column], std::min(letters, most));
    }
    lxw_format* make_format(const char* mask) {
        lxw_format* made = XLSX(workbook_add_format)(book_);
        if (mask) XLSX(format_set_num_format)(made, mask);
        return made;
    }
    lxw_format* format_with(std::int32_t places) {
        lxw_format*& made = numbers_[places];
        const std::string zeros(static_cast<std::size_t>(places), '0');
        if (!made) made = make_format((places ? "0." + zeros : "0").c_str());
        return made;
    }
    void note(lxw_error error) { is_sound_ &= error == LXW_NO_ERROR; }

    // Sheets know days from 1900 on, and thousandths of seconds.
    void write_moment(lxw_row_t row, lxw_col_t column, const value& item) {
        static const auto write = XLSX(worksheet_write_datetime);
        const shr_datetime& at = item.moment;
        make_room(column, item.type == type::datetime ? 19 : 10);
        const bool has_date = item.type != type::time;
        if ((has_date && at.year < 0) || at.microsecond % 1000) return write_text(row, column, text_of(item));
        lxw_datetime moment{has_date ? at.year + 1900 : 0,
                            has_date ? at.month + 1 : 0,
                            has_date ? at.day : 0,
                            at.hour,
                            at.minute,
                            at.second + at.microsecond / 1e6};
        note(write(sheet_, row, column, &moment,
                   item.type == type::date ? date_
                   : has_date              ? datetime_
                                           : time_));
    }

    lxw_workbook* book_ = nullptr;
    lxw_worksheet* sheet_ = nullptr;
    lxw_format *plain_ = nullptr, *date_ = nullptr, *time_ = nullptr, *datetime_ = nullptr;
    std::map<std::int32_t, lxw_format*> numbers_;  // by their places
    std::vector<std::size_t> letters_;             // that the longest item of each column has
    bool is_sound_ = true;
};

bool write_rows(writer& made, const definition& of, const rows& from, bool has_headings) {
    lxw_row_t line = 0;
    lxw_col_t column = 0;
    if (has_headings) {
        for (const element* each : columns_of(of)) made.write_text(line, column++, each->name);
        ++line;
    }
    for (std::size_t place = 0; place < from.count(buffer::main); ++place, ++line) {
        bool is_empty = true;
        for (std::size_t i = 0; i < from.columns().size(); ++i) {
            const value item = from.get(from.at(buffer::main, place), i);
            const column_type& its_type = from.columns()[i].type();
            const std::int32_t places = its_type.type == type::decimal ? its_type.detail : -1;
            if (!item.is_null) made.write_item(line, static_cast<lxw_col_t>(i), item, places);
            is_empty &= item.is_null;
        }
        if (is_empty) made.write_row(line);
    }
    return made.close();
}

}  // namespace

// The library writes files alone: it is given one in memory.
std::string write_workbook(const definition& of, const rows& from, bool has_headings) {
    if (!library() || from.count(buffer::main) + has_headings > most_rows ||
        from.columns().size() > most_columns)
        return {};
    const int file = memfd_create("workbook", MFD_CLOEXEC);
    if (file < 0) return {};
    const std::string path = "/proc/self/fd/" + std::to_string(file);
    writer made(path);
    std::string bytes;
    if (made.is_open() && write_rows(made, of, from, has_headings)) {
        win::file written = CreateFileW(win::from_utf8(path), GENERIC_READ, win::share_all, OPEN_EXISTING);
        bytes = written ? written.read_rest().value_or("") : "";
    }
    close(file);
    return bytes;
}

}  // namespace gridlet
