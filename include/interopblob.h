// Bytes that cross the interop interface. Each object has a copy of its own, or is null, which differs from
// empty. The length never changes, so the address of the bytes is valid as long as the object.
#pragma once

#include "interop.h"

class OV_INTERFACE OVIBlob : public OVIUnknown {
  public:
    // GetLength and GetData fail for a null blob.
    virtual OVRESULT GetLength(std::uint32_t* length) = 0;
    virtual OVRESULT GetData(std::uint8_t** data) = 0;
    // Overwrites the bytes from `offset` on with all bytes of the other blob, which must fit.
    virtual OVRESULT CopyFrom(std::uint32_t offset, OVIBlob* other) = 0;
    virtual OVRESULT GetSubBlob(std::uint32_t offset, std::uint32_t length, OVIBlob** part) = 0;
    virtual OVRESULT Clone(OVIBlob** copy) = 0;
    virtual OVRESULT IsNull(std::uint32_t* null) = 0;

  protected:
    ~OVIBlob() = default;
};

class OV_INTERFACE OVIBlobRuntime : public OVIUnknown {
  public:
    // Gives the object's own buffer, or null for a null blob: the length in 32 bits, then the bytes.
    virtual OVRESULT GetBuffer(void** buffer) = 0;

  protected:
    ~OVIBlobRuntime() = default;
};

// Copies the bytes; when `bytes` is null, all are 0.
OV_EXPORT_RESULT OVRESULT CreateOVIBlob(std::uint32_t length, const void* bytes, OVIBlob** blob);
// Copies a buffer as GetBuffer gives it; null makes a null blob.
OV_EXPORT_RESULT OVRESULT CreateOVIBlobRuntime(const void* buffer, OVIBlobRuntime** blob);
