/*
 * Hands out process-wide numbers from an atomic counter, skipping 0 when it wraps.
 */
#include "shr/bytes.h"

#include <atomic>

std::uint32_t shr_new_sequence_number() {
    static std::atomic<std::uint32_t> last{0};
    std::uint32_t number = 0;
    while (number == 0) number = last.fetch_add(1, std::memory_order_relaxed) + 1;
    return number;
}
