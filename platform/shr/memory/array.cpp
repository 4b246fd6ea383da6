/*
 * Keeps elements of equal size in one block that grows as they are appended. Growing may move the
 * block, so pointers from earlier appends hold only until the next one. Freeing detaches the items
 * first and then gives back the record too, if shr_array_create made it.
 */
#include <algorithm>
#include <cstring>

#include "blocks.h"
#include "shr/containers.h"

void shr_array_init(shr_array* array, shr_heap* heap, std::uint32_t capacity, std::uint32_t element_size,
                    shr_subpool subpool) {
    *array = {heap, subpool, nullptr, 0, 0, element_size, 15, true};
    if (capacity == 0) return;
    array->items =
        static_cast<std::byte*>(shr::take_memory(heap, std::size_t{capacity} * element_size, subpool));
    // Without memory the capacity stays 0, and the next append tries again through grow.
    if (array->items) array->capacity = capacity;
}

shr_array* shr_array_create(shr_heap* heap, std::uint32_t capacity, std::uint32_t element_size,
                            shr_subpool subpool) {
    auto* array = static_cast<shr_array*>(shr::take_memory(heap, sizeof(shr_array), subpool));
    if (!array) return nullptr;
    shr_array_init(array, heap, capacity, element_size, subpool);
    array->in_place = false;
    return array;
}

static bool grow(shr_array* array) {
    // With a grow_by of 15, the capacity goes from 0 to 15, 30, 45 and 67. The 64-bit sum can't
    // wrap; at UINT32_MAX nothing is gained and the append fails.
    std::uint64_t wanted = std::uint64_t{array->capacity} + std::max(array->grow_by, array->capacity / 2);
    auto capacity = static_cast<std::uint32_t>(std::min<std::uint64_t>(wanted, UINT32_MAX));
    if (capacity == array->capacity) return false;
    void* items = shr::resize_memory(array->heap, array->items, std::size_t{capacity} * array->element_size,
                                     array->subpool);
    if (!items) return false;
    array->items = static_cast<std::byte*>(items);
    array->capacity = capacity;
    return true;
}

void* shr_array_append(shr_array* array, const void* element) {
    std::size_t used = std::size_t{array->count} * array->element_size;
    // The element may lie in the array itself, and growing could free it, so its offset is taken
    // before. An address below the items wraps to a huge offset, so one comparison covers both
    // ends.
    std::size_t place =
        reinterpret_cast<std::uintptr_t>(element) - reinterpret_cast<std::uintptr_t>(array->items);
    bool own = array->items && place < used;
    if (array->count == array->capacity && !grow(array)) return nullptr;
    std::byte* copy = array->items + used;
    std::memcpy(copy, own ? array->items + place : element, array->element_size);
    ++array->count;
    return copy;
}

// The caller now owns the items and must give them back to the same heap.
void* shr_array_detach(shr_array* array, std::uint32_t* count) {
    void* items = array->items;
    if (count) *count = array->count;
    array->items = nullptr;
    array->count = array->capacity = 0;
    return items;
}

void shr_array_free(shr_array* array) {
    if (!array) return;
    shr::give_memory(array->heap, shr_array_detach(array, nullptr));
    if (!array->in_place) shr::give_memory(array->heap, array);
}
