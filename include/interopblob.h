// Bytes that cross the interop interface: a copy of their own, or none (a null blob, which differs from an
// empty one). Their number never changes, so their address stays while the object lives.
#pragma once

#include "interop.h"

class OV_INTERFACE OVIBlob : public OVIUnknown {
  public:
    // These two fail for a null blob.
    virtual OVRESULT GetLength(std::uint32_t* length) = 0;
    virtual OVRESULT GetData(std::uint8_t** data) = 0;
    // Writes all bytes of the other blob over those from the offset on, where they must fit.
    virtual OVRESULT CopyFrom(std::uint32_t offset, OVIBlob* other) = 0;
    virtual OVRESULT GetSubBlob(std::uint32_t offset, std::uint32_t length, OVIBlob** part) = 0;
    virtual OVRESULT Clone(OVIBlob** copy) = 0;
    virtual OVRESULT IsNull(std::uint32_t* null) = 0;

  protected:
    ~OVIBlob() = default;
};

class OV_INTERFACE OVIBlobRuntime : public OVIUnknown {
  public:
    // The object's own, as a blob value has it: the length in 32 bits, then the bytes. Null for a null blob.
    virtual OVRESULT GetBuffer(void** buffer) = 0;

  protected:
    ~OVIBlobRuntime() = default;
};

// Copies the bytes; without any, all are 0.
OV_EXPORT_RESULT OVRESULT CreateOVIBlob(std::uint32_t length, const void* bytes, OVIBlob** blob);
// Copies a buffer as GetBuffer gives it; null makes a null blob.
OV_EXPORT_RESULT OVRESULT CreateOVIBlobRuntime(const void* buffer, OVIBlobRuntime** blob);
