// Thread-local slots. A slot that is given again starts a new use, so values that threads left in it count no
// more.
#include <mutex>

#include "win/error.h"
#include "win/thread.h"

namespace {

std::mutex slots_lock;
bool taken[win::slot_count];
std::atomic<std::uint32_t> uses[win::slot_count];  // 0: never given

bool valid(std::uint32_t slot) {
    if (slot < win::slot_count) return true;
    SetLastError(ERROR_INVALID_PARAMETER);
    return false;
}

}  // namespace

std::uint32_t TlsAlloc() {
    std::scoped_lock guard(slots_lock);
    for (std::uint32_t slot = 0; slot < win::slot_count; ++slot) {
        if (taken[slot]) continue;
        taken[slot] = true;
        uses[slot].fetch_add(1, std::memory_order_relaxed);
        return slot;
    }
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return TLS_OUT_OF_INDEXES;
}

bool TlsFree(std::uint32_t slot) {
    std::scoped_lock guard(slots_lock);
    if (!valid(slot) || !taken[slot]) return false;
    taken[slot] = false;
    return true;
}

void* TlsGetValue(std::uint32_t slot) {
    if (!valid(slot) || !win::local.record) return nullptr;
    const auto& entry = win::local.record->slots[slot];
    return entry.use == uses[slot].load(std::memory_order_relaxed) ? entry.value : nullptr;
}

bool TlsSetValue(std::uint32_t slot, void* value) {
    if (!valid(slot)) return false;
    win::this_thread().slots[slot] = {uses[slot].load(std::memory_order_relaxed), value};
    return true;
}
