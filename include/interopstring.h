// Text that crosses the interop interface. Each object has a copy of its own, or is null, which differs from
// empty. Lengths and positions count UTF-16 units.
#pragma once

#include "interop.h"

class OVIBlob;

class OV_INTERFACE OVIString : public OVIUnknown {
  public:
    // Gives the object's own text, null for a null string; it is valid until the next Append or Insert.
    virtual OVRESULT GetString(const char16_t** text) = 0;
    virtual OVRESULT GetLength(std::uint32_t* length) = 0;
    virtual OVRESULT GetCharAt(std::uint32_t index, std::uint16_t* unit) = 0;
    virtual OVRESULT Append(OVIString* other) = 0;
    // Inserts before the unit at the position, which must lie below the length.
    virtual OVRESULT Insert(std::uint32_t position, OVIString* other) = 0;
    // Gives the units from `start` up to, but without, `end`, which must lie below the length.
    virtual OVRESULT Substring(std::uint32_t start, std::uint32_t end, OVIString** part) = 0;
    virtual OVRESULT Clone(OVIString** copy) = 0;
    virtual OVRESULT IsNull(std::uint32_t* null) = 0;
    // Compares by code units; gives -1, 0 or 1.
    virtual OVRESULT Compare(OVIString* other, std::int32_t* order) = 0;

  protected:
    ~OVIString() = default;
};

class OV_INTERFACE OVIStringToBlob : public OVIUnknown {
  public:
    virtual OVRESULT ToBlob(OVIBlob** blob) = 0;
    virtual OVRESULT FromBlob(OVIBlob* blob) = 0;

  protected:
    ~OVIStringToBlob() = default;
};

// A null text gives a null string.
OV_EXPORT_RESULT OVRESULT CreateOVIString(const char16_t* text, OVIString** string);
