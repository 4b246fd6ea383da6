#include "com/threaduse.h"
#include "olethreads.h"

namespace {

constexpr std::int32_t no_memory = -4006;

std::uint32_t packed(std::int32_t code) {
    constexpr std::uint16_t failed = 0xFF9D, counted = 99;
    return code == 0 ? 0 : static_cast<std::uint32_t>(code) << 16 | (code < 0 ? failed : counted);
}

}  // namespace

std::uint32_t OVROI_Init() {
    try {
        com::thread_use::begin();
        return 0;
    } catch (const std::bad_alloc&) {
        return packed(no_memory);
    }
}

std::uint32_t OVROI_Term() { return packed(com::thread_use::end()); }

std::uint32_t OVROI_GetActiveObjectCount() {
    const com::thread_use* const use = com::thread_use::current();
    return use ? use->active_objects() : 0;
}
