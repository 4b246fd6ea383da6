// Result sets, which the parts of the system pass to each other. Rows and columns count from 1. A script
// object of the class `resultset` holds one, with a reference, in its field `nativeresultset`.
#pragma once

#include "interopids.h"

class IDispatch;
class OB_OBJECT;
class OVIDate;
class OVIDateTime;
class OVIDecimal;
class OVITime;
struct COB_THIS;

inline constexpr OVIID OVIID_IOV_ResultSet{
    0x7D2C5E1A, 0x3F0B, 0x4C86, {0x9A, 0x57, 0x61, 0xE4, 0x0B, 0xD8, 0x2C, 0x93}};

inline constexpr OVRESULT OVRESULT_INVALID_ARGUMENT = static_cast<OVRESULT>(0x80070057);

// Every function returns 0 or a negative status: OVRESULT_INVALID_ARGUMENT when the item is read as another
// type than its column has, or there is no such row or column. A null item gives a null object, or sets
// `is_null`. The caller releases objects that it gets.
class OV_INTERFACE IOV_ResultSet : public OVIUnknown {
  public:
    virtual OVRESULT GetRowCount(std::uint32_t* count) = 0;
    virtual OVRESULT GetColumnCount(std::uint32_t* count) = 0;
    // `type` is that of a value record: 1 int, 2 long, ... `other` gets the column's label if the result has
    // labels, else null. `more` gets 0. Pointers may be null.
    virtual OVRESULT GetColumnMetaData(std::uint32_t column, OVIString** name, OVIString** other,
                                       std::uint16_t* type, std::uint32_t* width, std::uint32_t* more) = 0;
    virtual OVRESULT GetString(std::uint32_t row, std::uint32_t column, OVIString** item) = 0;
    virtual OVRESULT GetDateTime(std::uint32_t row, std::uint32_t column, OVIDateTime** item) = 0;
    virtual OVRESULT GetDate(std::uint32_t row, std::uint32_t column, OVIDate** item) = 0;
    virtual OVRESULT GetTime(std::uint32_t row, std::uint32_t column, OVITime** item) = 0;
    // Reads an item of the type int, uint, long, ulong, byte, longlong, boolean, real or double.
    virtual OVRESULT GetNumber(std::uint32_t row, std::uint32_t column, double* item,
                               std::uint32_t* is_null) = 0;
    // Reads a decimal, and from some results also a longlong without rounding.
    virtual OVRESULT GetDecimal(std::uint32_t row, std::uint32_t column, OVIDecimal** item) = 0;
    // Replaces all columns and rows by those of `source`. A read-only result returns 0 and does nothing.
    virtual OVRESULT CopyFrom(IOV_ResultSet* source) = 0;
    virtual OVRESULT GetKind(std::uint32_t* kind) = 0;  // 1 for the result of a component, otherwise 0

  protected:
    ~IOV_ResultSet() = default;
};

// Makes an `adoresultset` that reads a component's record set.
OV_EXPORT OB_OBJECT* OVADO_CreateResultSetFromDISPATCH(COB_THIS* session, IDispatch* records);
// Makes a record set with a copy of the rows. The caller gets two references to it, and releases both.
OV_EXPORT_RESULT OVRESULT OVADO_CreateRecordSetFromResultSet(IOV_ResultSet* result, IDispatch** records);
