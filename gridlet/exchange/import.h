// Imports rows that come as texts, from files, the clipboard or other programs: all of them, or none.
#pragma once

#include "gridlet/definition/definition.h"
#include "gridlet/rows/rows.h"
#include "shr/country.h"

namespace gridlet {

// Null items are nullopt.
using text_row = std::vector<std::optional<std::u16string>>;
// How the texts of rows are written. Without the functions below they are plain text, except that dates may
// have the notation of the country `there`.
struct user_texts {
    // The stored values by the texts that a column shows for them; nullopt when several have the same text.
    using names = std::unordered_map<std::u16string, std::optional<std::u16string>>;

    const shr::country* there = &shr::plain_country;
    bool are_typed = false;  // whether all items are in the user's notation, or only numbers may be
    // Turns a text in the notation of a country into plain text.
    std::function<std::u16string(const element& column, const std::u16string& text, const shr::country& by)>
        as_plain = {};
    std::function<std::u16string(const element& column, std::u16string_view plain)> as_shown = {};
    std::map<std::u16string, names> stored = {};  // by the names of the columns
    // Reads an item that was copied from a Gridlet, with its shown and its stored text. Returns false when
    // the column here would show the stored value otherwise.
    std::function<bool(const element& column, const std::optional<std::u16string>& text,
                       const std::optional<std::u16string>& stored, value& item)>
        read_copied = {};
};

// The places among `count` rows or columns that `first` and `last` name, which count from 1 (see
// import_range).
struct place_range {
    std::size_t first, end;
};
place_range places_in(std::int32_t first, std::int32_t last, std::size_t count);

// When a row has nothing but names of columns, returns which column each of its items names: the column count
// for an empty one. Otherwise returns an empty list.
std::vector<std::size_t> columns_in_heading(const std::vector<const element*>& columns,
                                            const text_row& given);
// Returns the column for each name: the one with this name; otherwise the one at the same place, if no other
// name stands for it; otherwise the column count.
std::vector<std::size_t> columns_for(const std::vector<const element*>& columns, const text_row& names);

// Reads a date as workbooks store it: days since the beginning of `first_year`, 1900 or 1904. Gives the whole
// days and the moment. Returns false for a number that is no date.
bool read_days(double number, int first_year, std::int32_t& days, shr_datetime& moment);

class importer {
  public:
    importer(const definition& of, rows& to, const import_range& range);

    // Imports the row that go_to() has named. A first row with nothing but names of columns tells where the
    // items of the others go. `held` has what cells of workbooks hold, which may be more than they show: the
    // time of a date, further digits of a number. Cells with texts have none. Items below headings that the
    // row lacks at its end are added to `shown` as null. Returns false when an item does not fit; then call
    // `undo`.
    [[nodiscard]] bool take(text_row& shown, const text_row& held = {});
    // For rows copied from a Gridlet: the clipboard has the names of their columns.
    void take_names(const text_row& names) {
        places_ = columns_for(columns_, names);
        has_begun_ = true;
    }
    // Call it after the last row: reads numbers such as 1.250 as the other numbers of their column.
    [[nodiscard]] bool end();
    // Takes the number of the next row, which counts all rows as an editor or a spreadsheet does.
    void go_to(std::int32_t row) { row_ = row; }
    // For readers that have values instead of texts: begin_row() returns whether the next row is wanted, and
    // take() gets its items with the indexes of their columns.
    bool begin_row() { return wants(++row_); }
    [[nodiscard]] bool take(std::span<const std::pair<std::size_t, value>> items);
    // Sets the error message for the row that is being read, and returns false.
    bool refuse(std::u16string_view why);
    bool refuse(std::size_t column, std::u16string_view text);
    const std::u16string& mistake() const { return mistake_; }
    // Makes date and time columns take numbers as days since `year`, as workbooks store them.
    void take_days_from(int year) { first_year_ = year; }
    void take_typed(user_texts by_user) { by_user_ = std::move(by_user); }
    bool wants_more() const { return range_.last_row < range_.first_row || row_ < range_.last_row; }
    std::int32_t count() const { return count_; }
    // The number of items in a row.
    std::size_t width() const { return places_.empty() ? columns_.size() : places_.size(); }
    void undo();

    const std::vector<const element*>& columns() const { return columns_; }
    // Returns the index in columns(); the column count when there is none.
    std::size_t column_named(std::u16string_view name) const;
    bool wants(std::int32_t row) const {
        return row >= range_.first_row && (range_.last_row < range_.first_row || row <= range_.last_row);
    }
    // Whether a text is short enough for its column.
    bool fits(std::size_t column, const value& item) const;
    const import_range& range() const { return range_; }

  private:
    place_range taken_of(const text_row& row) const {
        return places_in(range_.first_column, range_.last_column, row.size());
    }
    bool take_headings(const text_row& row);
    bool read(const std::u16string& text, value& item) const;
    // Reads a text in the user's notation. `plain` holds the text of the item.
    bool read_typed(std::size_t column, const std::u16string& text, std::u16string& plain, value& item);

    rows& rows_;
    const import_range range_;
    const std::vector<const element*> columns_;
    std::vector<std::size_t> places_;  // the columns that the headings name
    std::int32_t row_ = 0, count_ = 0;
    bool has_begun_ = false;
    int first_year_ = 0;
    user_texts by_user_;
    std::vector<char16_t> points_;  // each column's decimal point; 0 while unknown
    struct open_number {            // a number whose decimal point is unclear
        std::int32_t row, place;
        std::size_t column;
        std::u16string text;
    };
    std::vector<open_number> open_;
    std::u16string mistake_;
};

}  // namespace gridlet
