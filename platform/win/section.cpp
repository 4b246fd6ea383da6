#include <cassert>

#include "win/thread.h"

namespace {

void acquired(CRITICAL_SECTION* section) {
    section->owner.store(win::local.id, std::memory_order_relaxed);
    section->depth = 1;
    section->next_held = win::local.held;
    win::local.held = section;
}

void wait_for(CRITICAL_SECTION* section) {
    for (int spins = 0; spins < 100; ++spins) {
        std::uint32_t state = 0;
        if (section->state.load(std::memory_order_relaxed) == 0 &&
            section->state.compare_exchange_weak(state, 1, std::memory_order_acquire))
            return;
        __builtin_ia32_pause();
    }
    while (section->state.exchange(2, std::memory_order_acquire) != 0)
        win::sleep_on(section->state, 2, win::never);
}

bool enter_again(CRITICAL_SECTION* section) {
    if (section->owner.load(std::memory_order_relaxed) != win::this_thread_id()) return false;
    ++section->depth;
    return true;
}

void forget_held(CRITICAL_SECTION* section) {
    CRITICAL_SECTION** place = &win::local.held;
    while (*place != section) place = &(*place)->next_held;
    *place = section->next_held;
}

}  // namespace

void InitializeCriticalSection(CRITICAL_SECTION* section) { new (section) CRITICAL_SECTION{}; }

void DeleteCriticalSection(CRITICAL_SECTION* section) {
    if (section->owner.load(std::memory_order_relaxed) == win::this_thread_id()) forget_held(section);
    new (section) CRITICAL_SECTION{};
}

void EnterCriticalSection(CRITICAL_SECTION* section) {
    if (enter_again(section)) return;
    std::uint32_t state = 0;
    if (!section->state.compare_exchange_strong(state, 1, std::memory_order_acquire)) wait_for(section);
    acquired(section);
}

bool TryEnterCriticalSection(CRITICAL_SECTION* section) {
    if (enter_again(section)) return true;
    std::uint32_t state = 0;
    if (!section->state.compare_exchange_strong(state, 1, std::memory_order_acquire)) return false;
    acquired(section);
    return true;
}

void LeaveCriticalSection(CRITICAL_SECTION* section) {
    assert(section->owner.load(std::memory_order_relaxed) == win::this_thread_id());
    if (--section->depth) return;
    forget_held(section);
    section->owner.store(0, std::memory_order_relaxed);
    if (section->state.exchange(0, std::memory_order_release) == 2) win::wake_one(section->state);
}
