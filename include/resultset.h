// Tabular results, as the parts of the system hand them to each other. Rows and columns count from 1. A
// script object of the class resultset holds one in its field nativeresultset, with one count.
#pragma once

#include "interopids.h"

class OVIDate;
class OVIDateTime;
class OVIDecimal;
class OVITime;

inline constexpr OVIID OVIID_IOV_ResultSet{
    0x7D2C5E1A, 0x3F0B, 0x4C86, {0x9A, 0x57, 0x61, 0xE4, 0x0B, 0xD8, 0x2C, 0x93}};

inline constexpr OVRESULT OVRESULT_INVALID_ARGUMENT = static_cast<OVRESULT>(0x80070057);

// Every operation answers 0 or a negative status. An item is read as the type of its column, else the answer
// is OVRESULT_INVALID_ARGUMENT, as for a row or column that is not there. A null item gives a null object, or
// sets the flag. Whoever gets an object releases it.
class OV_INTERFACE IOV_ResultSet : public OVIUnknown {
  public:
    virtual OVRESULT GetRowCount(std::uint32_t* count) = 0;
    virtual OVRESULT GetColumnCount(std::uint32_t* count) = 0;
    // The type is that of a value record: 1 int, 2 long, ... The second text is null, the last number 0. What
    // is not wanted may be null.
    virtual OVRESULT GetColumnMetaData(std::uint32_t column, OVIString** name, OVIString** other,
                                       std::uint16_t* type, std::uint32_t* width, std::uint32_t* more) = 0;
    virtual OVRESULT GetString(std::uint32_t row, std::uint32_t column, OVIString** item) = 0;
    virtual OVRESULT GetDateTime(std::uint32_t row, std::uint32_t column, OVIDateTime** item) = 0;
    virtual OVRESULT GetDate(std::uint32_t row, std::uint32_t column, OVIDate** item) = 0;
    virtual OVRESULT GetTime(std::uint32_t row, std::uint32_t column, OVITime** item) = 0;
    // An item of the type int, uint, long, ulong, byte, longlong, boolean, real or double.
    virtual OVRESULT GetNumber(std::uint32_t row, std::uint32_t column, double* item,
                               std::uint32_t* is_null) = 0;
    // Also the exact number of a longlong, from results that have it.
    virtual OVRESULT GetDecimal(std::uint32_t row, std::uint32_t column, OVIDecimal** item) = 0;
    // Takes over all columns and rows. What can't change answers 0 and does nothing.
    virtual OVRESULT CopyFrom(IOV_ResultSet* source) = 0;
    virtual OVRESULT GetKind(std::uint32_t* kind) = 0;  // 1 for one of a component, else 0

  protected:
    ~IOV_ResultSet() = default;
};
