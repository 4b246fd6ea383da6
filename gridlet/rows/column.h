// The items of one column: an array, with a cell for each row.
//
// A text is the number that it has among the column's texts. Dates and times are packed so that they compare
// as numbers. A decimal takes 8 bytes, until one does not fit: then all have 16.
#pragma once

#include <span>
#include <variant>

#include "gridlet.h"
#include "gridlet/definition/definition.h"
#include "memory.h"
#include "shr/smalldecimal.h"
#include "texts.h"

namespace gridlet {

inline bool is_whole(type of) { return of <= type::int64; }
inline bool is_number(type of) { return of <= type::decimal; }
// Columns have no smaller whole numbers than this.
inline type kept_type(type of) {
    return of == type::byte || of == type::int16 || of == type::uint16 ? type::int32 : of;
}

class column {
  public:
    using row = std::uint32_t;

    explicit column(const column_type& type);

    const column_type& type() const { return type_; }
    std::size_t size() const { return nulls_.size(); }
    // New rows are null.
    void resize(std::size_t rows);
    // The text of the value is valid until unused texts are dropped.
    value get(row at) const;
    // With all the places that the database has given.
    value get_whole(row at) const;
    bool is_null(row at) const { return nulls_[at]; }
    bool is_same(row a, row b) const;
    // Sets the places of rows whose item is another one than that of the row before.
    void mark_changes(std::span<const row> rows, std::span<std::uint8_t> changes) const;
    // Numbers are turned into each other, and a date into a datetime; decimals get the column's places.
    // False, and nothing is changed, for other values, for numbers out of range, and where a whole number
    // would lose a fraction.
    [[nodiscard]] bool set(row at, const value& given);
    // The same for what comes from the database, and remembers it whole.
    [[nodiscard]] bool fill(row at, const value& given);
    void set_null(row at);
    void copy(row from, row to);
    // Gives back the memory of texts, when most are used no more. No other operation does so.
    void drop_unused_texts();

    // All items at once, for callers that go through many rows. `T` must be the type in which the column
    // keeps its numbers.
    template <typename T>
    std::span<const T> cells() const {
        return std::get<numbers<T>>(cells_);
    }
    // Whether its decimals take 16 bytes.
    bool is_wide() const { return std::holds_alternative<numbers<shr_dec>>(cells_); }
    const gridlet::texts& texts() const { return texts_; }

  private:
    void set_decimal(row at, const shr_dec& number);
    void set_text(row at, texts::number text);

    column_type type_;
    std::variant<numbers<std::uint32_t>, numbers<std::int64_t>, numbers<shr_dec>> cells_;
    std::vector<bool> nulls_;
    gridlet::texts texts_;
    std::vector<column> whole_;  // one at most: decimals that had more places; all others are null there
};

// How cells hold dates, times and both, and decimals that take 8 bytes.
std::int64_t pack_moment(const shr_datetime& moment);
shr_datetime unpack_moment(std::int64_t packed);
inline shr_dec unpack_decimal(std::int64_t packed) {
    shr_dec number;
    shr::small_decimal::put_together(number, packed >> 4, static_cast<unsigned>(packed & 15));
    return number;
}

// Turns a value into one of the type, if there is one. As in the language, a number loses its fraction on the
// way to a whole one, and a date its time.
[[nodiscard]] bool convert(value& given, shr::db::type to);
// The same, but false when something would get lost.
[[nodiscard]] bool convert_exactly(value& given, shr::db::type to);

}  // namespace gridlet
