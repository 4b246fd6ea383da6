// The results of one step of an expression for some rows: items of one type, in one array.
//
// Whole numbers, booleans, dates and times are 64-bit numbers here; dates and times are packed as in columns.
#pragma once

#include "gridlet/rows/column.h"

namespace gridlet {

class items {
  public:
    items(type of, std::size_t room);

    type of() const { return of_; }
    template <typename T>
    T* cells() {
        return std::get<std::vector<T>>(cells_).data();
    }
    template <typename T>
    const T* cells() const {
        return std::get<std::vector<T>>(cells_).data();
    }
    std::uint8_t* nulls() { return nulls_.data(); }
    const std::uint8_t* nulls() const { return nulls_.data(); }

    value get(std::size_t place) const;
    // The value must have the same type. Its text is not copied.
    void set(std::size_t place, const value& given);
    // Loads the items of some rows from a column of the same type; null where the row is `rows::none`.
    void load(const column& from, std::span<const column::row> rows);

  private:
    type of_;
    std::vector<std::uint8_t> nulls_;
    std::variant<std::vector<std::int64_t>, std::vector<double>, std::vector<shr_dec>,
                 std::vector<std::u16string_view>>
        cells_;
};

}  // namespace gridlet
