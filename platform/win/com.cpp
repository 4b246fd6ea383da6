#include "win/com.h"

#include <sys/random.h>

std::int32_t CoCreateGuid(GUID* guid) {
    if (getrandom(guid, sizeof *guid, 0) != sizeof *guid) return static_cast<std::int32_t>(0x80004005);
    // The version (4: made of random bits) and the usual variant.
    guid->Data3 = static_cast<std::uint16_t>((guid->Data3 & 0x0FFF) | 0x4000);
    guid->Data4[0] = static_cast<std::uint8_t>((guid->Data4[0] & 0x3F) | 0x80);
    return 0;
}
