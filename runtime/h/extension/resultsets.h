// Tabular results behind objects of the classes resultset and adoresultset.
#pragma once

#include <optional>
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

// An item of a result: the member for its column's type is set, unless the item is null.
struct result_item {
    bool is_null = true;
    double number = 0;
    std::u16string text;
    shr_dec decimal{};
    shr_datetime moment{};
};
// Reads an item of a column with that type. Bytes are always null, since results can't express them.
OVRESULT read_item(IOV_ResultSet& from, std::uint32_t row, std::uint32_t column, shr::db::type type,
                   result_item& item);

struct result_column {
    std::u16string name;
    std::optional<std::u16string> label;
    std::uint16_t type = type_void;
    std::uint32_t width = 0;
};

// Whether the items of a column can be read as the type. type_double stands for all numbers.
bool is_read_as(std::uint16_t type, std::uint16_t of_column);

// The base of all results: their classes only describe columns and find single items.
class OV_INTERFACE itemised_result : public IOV_ResultSet {
  public:
    OVRESULT GetColumnMetaData(std::uint32_t column, OVIString** name, OVIString** other, std::uint16_t* type,
                               std::uint32_t* width, std::uint32_t* more) final;
    OVRESULT GetString(std::uint32_t row, std::uint32_t column, OVIString** item) final;
    OVRESULT GetDateTime(std::uint32_t row, std::uint32_t column, OVIDateTime** item) final;
    OVRESULT GetDate(std::uint32_t row, std::uint32_t column, OVIDate** item) final;
    OVRESULT GetTime(std::uint32_t row, std::uint32_t column, OVITime** item) final;
    OVRESULT GetNumber(std::uint32_t row, std::uint32_t column, double* item, std::uint32_t* is_null) final;
    OVRESULT GetDecimal(std::uint32_t row, std::uint32_t column, OVIDecimal** item) final;
    OVRESULT CopyFrom(IOV_ResultSet*) override { return 0; }

  protected:
    ~itemised_result() = default;
    // These return OVRESULT_INVALID_ARGUMENT when there is no such row or column, or when its items can't be
    // read as the type. An item that isn't null gets the member for the type.
    virtual OVRESULT describe(std::uint32_t column, result_column& told) = 0;
    virtual OVRESULT find(std::uint32_t row, std::uint32_t column, std::uint16_t type, result_item& item) = 0;

  private:
    template <typename Object, typename Make>
    OVRESULT give(std::uint32_t row, std::uint32_t column, std::uint16_t type, Object** item, Make make);
};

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

    IOV_ResultSet& from_;
    bool is_sound_;
    std::uint32_t rows_ = 0, row_ = 0;
    std::vector<shr::db::column> columns_;
    std::vector<std::u16string> texts_;
};
