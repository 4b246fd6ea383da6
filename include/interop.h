// What every interop interface shares: result codes, ids and the root interface. Operations are called by
// position, so interfaces are abstract classes without a virtual destructor, and their order never changes.
#pragma once

#include <cstdint>

#include "export.h"

using OVRESULT = std::int32_t;
inline constexpr OVRESULT OVRESULT_FAIL = static_cast<OVRESULT>(0x80043C00);

struct OVIID {
    std::uint32_t data1;
    std::uint16_t data2;
    std::uint16_t data3;
    std::uint8_t data4[8];

    friend bool operator==(const OVIID&, const OVIID&) = default;
};
static_assert(sizeof(OVIID) == 16);
using OVCLSID = OVIID;

class OV_INTERFACE OVIUnknown {
  public:
    virtual OVRESULT QueryInterface(const OVIID& id, void** object) = 0;
    virtual std::uint32_t AddRef() = 0;
    virtual std::uint32_t Release() = 0;

  protected:
    ~OVIUnknown() = default;
};
