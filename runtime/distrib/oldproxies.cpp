// The functions of the class remoteproxy, which old proxy classes use: one raises an error, the other does
// nothing.
#include "engine/engine.h"

constexpr std::uint32_t old_proxy = 20589;

OV_EXPORT std::uint32_t OVOBJI_oldProxyError(COB_THIS* session, std::uint32_t) {
    rt_error(session, old_proxy);
    return 0;
}
OV_EXPORT std::uint32_t OVOBJI_oldProxyIgnore(COB_THIS*, std::uint32_t) { return 1; }
