// Unique ids.
#pragma once

#include "win/types.h"

struct GUID {
    std::uint32_t Data1;
    std::uint16_t Data2;
    std::uint16_t Data3;
    std::uint8_t Data4[8];
    bool operator==(const GUID&) const = default;
};
static_assert(sizeof(GUID) == 16);

// Makes a random id. Returns 0, or 0x80004005 when the system gives no random bytes.
std::int32_t CoCreateGuid(GUID* guid);
