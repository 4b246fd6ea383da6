// Tabular results behind objects of the classes resultset and adoresultset.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "objmgr/objects.h"
#include "objmgr/slots.h"
#include "resultset.h"
#include "shr/database.h"

namespace extension {
// Returns the object's result, which the object owns; null when it has none.
IOV_ResultSet* result_set_of(COB_THIS* session, OB_OBJECT* object);
// Makes an object that holds the result; null when that fails.
OB_OBJECT* make_result_set(COB_THIS* session, IOV_ResultSet* result);
// Replaces the result of an adoresultset.
void hold_result(COB_THIS* session, OB_OBJECT* object, slots::counted<IOV_ResultSet> result);
}  // namespace extension

// Reads the columns and rows of a result. Nothing is read after an operation that fails.
class result_reader {
  public:
    explicit result_reader(IOV_ResultSet& from);

    bool is_sound() const { return is_sound_; }
    std::span<const shr::db::column> columns() const { return columns_; }
    // Reads the next row, one item for each column: numbers as doubles or decimals, and bytes as null, since
    // results can't express them. Texts are valid until the next row. Returns false when there is none.
    bool next(std::span<shr::db::value> items);

  private:
    OVRESULT read(std::uint32_t place, shr::db::value& item);
    template <typename Object, typename Take>
    OVRESULT take(OVRESULT (IOV_ResultSet::*read)(std::uint32_t, std::uint32_t, Object**),
                  std::uint32_t column, shr::db::value& item, const Take& take);
    template <typename Runtime, typename Object, typename Cell>
    OVRESULT take_cell(OVRESULT (IOV_ResultSet::*read)(std::uint32_t, std::uint32_t, Object**),
                       const OVIID& id, std::uint32_t column, shr::db::value& item, Cell& taken);

    IOV_ResultSet& from_;
    bool is_sound_;
    std::uint32_t rows_ = 0, row_ = 0;
    std::vector<shr::db::column> columns_;
    std::vector<std::u16string> texts_;
};
