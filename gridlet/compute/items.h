// What a step of an expression gives for some rows: items of one type, in one array.
//
// Whole numbers, booleans, dates and times are 64-bit numbers here, dates and times packed as in columns.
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
    // The value is of the same type. Its text is not copied.
    void set(std::size_t place, const value& given);
    // The items of these rows, whose type the column has. A row that is none gives null.
    void load(const column& from, std::span<const column::row> rows);

  private:
    type of_;
    std::vector<std::uint8_t> nulls_;
    std::variant<std::vector<std::int64_t>, std::vector<double>, std::vector<shr_dec>,
                 std::vector<std::u16string_view>>
        cells_;
};

}  // namespace gridlet
