// The items of one column: an array, with a cell for each row.
//
// The cell of a text holds its number in `texts_`. Dates and times are packed so that they compare as
// numbers. Decimals take 8 bytes each until one does not fit; from then on all take 16.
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
// Returns the type that a column stores items as: whole numbers below 32 bits become int32.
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
    // Returns a decimal with all the places that the database has given, even when the column keeps fewer.
    value get_whole(row at) const;
    bool is_null(row at) const { return nulls_[at]; }
    bool is_same(row a, row b) const;
    // Sets `changes[i]` where the item of `rows[i]` differs from that of `rows[i - 1]`.
    void mark_changes(std::span<const row> rows, std::span<std::uint8_t> changes) const;
    // Converts numbers to the column's type and dates to datetimes, and rounds decimals to the column's
    // places. Returns false and changes nothing for other values, for numbers out of range, and where a whole
    // number would lose a fraction.
    [[nodiscard]] bool set(row at, const value& given);
    // Sets an item from the database. Keeps all places of a decimal, for get_whole().
    [[nodiscard]] bool fill(row at, const value& given);
    void set_null(row at);
    void copy(row from, row to);
    // Frees the memory of texts when most of them are unused. No other operation does so.
    void drop_unused_texts();

    // All items at once, for callers that go through many rows. `T` must be the type in which the column
    // keeps its numbers.
    template <typename T>
    std::span<const T> cells() const {
        return std::get<numbers<T>>(cells_);
    }
    // Whether decimals take 16 bytes each instead of 8.
    bool is_wide() const { return std::holds_alternative<numbers<shr_dec>>(cells_); }
    const gridlet::texts& texts() const { return texts_; }

  private:
    void set_decimal(row at, const shr_dec& number);
    void set_text(row at, texts::number text);

    column_type type_;
    std::variant<numbers<std::uint32_t>, numbers<std::int64_t>, numbers<shr_dec>> cells_;
    std::vector<bool> nulls_;
    gridlet::texts texts_;
    std::vector<column> whole_;  // one at most, with the unrounded decimals; null where there is none
};

// The packed form in which cells hold dates, times, datetimes and small decimals.
std::int64_t pack_moment(const shr_datetime& moment);
shr_datetime unpack_moment(std::int64_t packed);
inline shr_dec unpack_decimal(std::int64_t packed) {
    shr_dec number;
    shr::small_decimal::put_together(number, packed >> 4, static_cast<unsigned>(packed & 15));
    return number;
}

// Converts a value to the type; returns false when the types don't allow it. As in Quillon, a number
// loses its fraction when it becomes a whole one, and a datetime its time when it becomes a date.
[[nodiscard]] bool convert(value& given, shr::db::type to);
// As convert(), but also returns false when a fraction would be lost, and for a datetime that should become a
// date or a time.
[[nodiscard]] bool convert_exactly(value& given, shr::db::type to);

}  // namespace gridlet
