// Takes in rows that come as texts, from files, the clipboard or other programs: all of them, or none.
#pragma once

#include "gridlet/definition/definition.h"
#include "gridlet/rows/rows.h"
#include "shr/country.h"

namespace gridlet {

// Nothing is null.
using text_row = std::vector<std::optional<std::u16string>>;
// How the texts of rows are written. Without functions they are plain, but for dates: those are read as in
// the country.
struct people_texts {
    // What people read in a column, and what is stored for it; nothing where it may stand for several.
    using names = std::unordered_map<std::u16string, std::optional<std::u16string>>;

    const shr::country* there = &shr::plain_country;
    bool are_typed = false;  // all of them; else numbers alone may be written as people do
    // The plain text behind a text that the user has typed or copied in a country.
    std::function<std::u16string(const element& column, const std::u16string& text, const shr::country& by)>
        as_plain = {};
    std::function<std::u16string(const element& column, std::u16string_view plain)> as_shown = {};
    std::map<std::u16string, names> stored = {};  // by the names of the columns
    // The item that was copied with its text. False when people read something else there.
    std::function<bool(const element& column, const std::optional<std::u16string>& text,
                       const std::optional<std::u16string>& stored, value& item)>
        read_copied = {};
};

// Where the items of the other rows go, when this one has nothing but names of columns; else empty. What has
// no name there goes behind the last column, to none.
std::vector<std::size_t> columns_in_heading(const std::vector<const element*>& columns,
                                            const text_row& given);
// Where the items of other columns go: to those of the same names. Another name stands for the column at its
// place, unless that has an item of its own; then it has none.
std::vector<std::size_t> columns_for(const std::vector<const element*>& columns, const text_row& names);

// Days since the beginning of that year, 1900 or 1904, as workbooks count them; whole ones and the moment.
// False for a number that is no date.
bool read_days(double number, int first_year, std::int32_t& days, shr_datetime& moment);

class importer {
  public:
    importer(const definition& of, rows& to, const import_range& range);

    // A first row with nothing but names of columns tells where the others' items go. Cells of workbooks may
    // hold more than they show: a date its time, a number further digits. False when an item does not fit;
    // then `undo` it.
    [[nodiscard]] bool take(const text_row& shown, const text_row& held = {});
    // Copied rows have no such first row: here the names of their columns come from the clipboard.
    void take_names(const text_row& names) {
        places_ = columns_for(columns_, names);
        has_begun_ = true;
    }
    // Behind the last row: a number such as 1.250 is read as all others of its column.
    [[nodiscard]] bool end();
    // For readers that have values and no texts: `begin_row` tells whether the next row is wanted, and `take`
    // gets its items by the place of their column among the stored ones.
    bool begin_row() { return wants(++row_); }
    [[nodiscard]] bool take(std::span<const std::pair<std::size_t, value>> items);
    // Notes what is wrong with the row that is being read, and answers false.
    bool refuse(std::u16string_view why);
    bool refuse(std::size_t column, std::u16string_view text);
    const std::u16string& mistake() const { return mistake_; }
    // Columns of dates and times take plain numbers for such days then.
    void take_days_from(int year) { first_year_ = year; }
    void take_typed(people_texts by_people) { by_people_ = std::move(by_people); }
    bool wants_more() const { return range_.last_row < range_.first_row || row_ < range_.last_row; }
    std::int32_t count() const { return count_; }
    // How many items a row has.
    std::size_t width() const { return places_.empty() ? columns_.size() : places_.size(); }
    void undo();

    const std::vector<const element*>& columns() const { return columns_; }
    // Its place among them; their count for none.
    std::size_t column_named(std::u16string_view name) const;
    // Rows count from 1, without the headings.
    bool wants(std::int32_t row) const {
        return row >= range_.first_row && (range_.last_row < range_.first_row || row <= range_.last_row);
    }
    // Texts have to fit a column's length.
    bool fits(std::size_t column, const value& item) const;
    const import_range& range() const { return range_; }

  private:
    // Where a row's items stand that are to be taken: the first, and behind the last.
    std::pair<std::size_t, std::size_t> taken_of(const text_row& row) const;
    bool take_headings(const text_row& row);
    bool read(const std::u16string& text, value& item) const;
    // As people write it. The item doesn't copy the plain text.
    bool read_typed(std::size_t column, const std::u16string& text, std::u16string& plain, value& item);

    rows& rows_;
    const import_range range_;
    const std::vector<const element*> columns_;
    std::vector<std::size_t> places_;  // of the columns that a heading names
    std::int32_t row_ = 0, count_ = 0;
    bool has_begun_ = false;
    int first_year_ = 0;
    people_texts by_people_;
    std::vector<char16_t> points_;  // of the columns, in front of the places; 0 until a number tells it
    struct open_number {            // that may have either point
        std::int32_t row, place;
        std::size_t column;
        std::u16string text;
    };
    std::vector<open_number> open_;
    std::u16string mistake_;
};

}  // namespace gridlet
