// Decimals that cross the interop interface. Each object has a value of its own, or is null. As a blob, a
// decimal has the 16 bytes of the runtime's record.
#pragma once

#include "interop.h"

class OVIBlob;
class OVIString;
struct shr_dec;

class OV_INTERFACE OVIDecimal : public OVIUnknown {
  public:
    virtual OVRESULT Clone(OVIDecimal** copy) = 0;
    virtual OVRESULT IsNull(std::uint32_t* null) = 0;
    virtual OVRESULT Compare(OVIDecimal* other, std::int32_t* order) = 0;  // -1, 0 or 1
    virtual OVRESULT ToDouble(double* value) = 0;
    virtual OVRESULT FromDouble(double value) = 0;

  protected:
    ~OVIDecimal() = default;
};

class OV_INTERFACE OVIDecimalToBlob : public OVIUnknown {
  public:
    virtual OVRESULT ToBlob(OVIBlob** blob) = 0;
    virtual OVRESULT FromBlob(OVIBlob* blob) = 0;

  protected:
    ~OVIDecimalToBlob() = default;
};

class OV_INTERFACE OVIDecimalToString : public OVIUnknown {
  public:
    virtual OVRESULT ToString(OVIString** text) = 0;  // always fails
    virtual OVRESULT FromString(OVIString* text) = 0;

  protected:
    ~OVIDecimalToString() = default;
};

class OV_INTERFACE OVIDecimalRuntime : public OVIUnknown {
  public:
    virtual OVRESULT GetCell(shr_dec** cell) = 0;

  protected:
    ~OVIDecimalRuntime() = default;
};

// Makes a null decimal.
OV_EXPORT_RESULT OVRESULT CreateOVIDecimal(OVIDecimal** decimal);
// Copies the record; null makes a null decimal.
OV_EXPORT_RESULT OVRESULT CreateOVIDecimalRuntime(const shr_dec* cell, OVIDecimalRuntime** decimal);
