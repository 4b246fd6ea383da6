// Binary search in tables of records.
#include <cstring>
#include <string_view>

#include "shr/containers.h"

static const void* record(const void* table, std::size_t element_size, std::uint32_t index) {
    return static_cast<const char*>(table) + element_size * index;
}

int shr_bsearch_floor(const void* key, const void* table, std::size_t element_size, std::uint32_t count,
                      int (*compare)(const void* key, const void* element)) {
    std::uint32_t low = 0, high = count;
    while (low < high) {
        std::uint32_t middle = low + (high - low) / 2;
        if (compare(key, record(table, element_size, middle)) < 0)
            high = middle;
        else
            low = middle + 1;
    }
    return static_cast<int>(low) - 1;
}

int shr_bsearch_name(const char16_t* name, const void* table, std::size_t element_size, std::uint32_t count) {
    if (!name) return -1;
    auto compare = [](const void* key, const void* element) {
        const char16_t* text;
        std::memcpy(&text, element, sizeof text);  // the records may be packed
        return std::u16string_view(static_cast<const char16_t*>(key)).compare(text);
    };
    int found = shr_bsearch_floor(name, table, element_size, count, compare);
    if (found < 0) return -1;
    return compare(name, record(table, element_size, static_cast<std::uint32_t>(found))) == 0 ? found : -1;
}
