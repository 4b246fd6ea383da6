/*
 * Takes blocks from malloc and returns them with free.
 */
#include "com/memory.h"

#include <algorithm>
#include <cstdlib>

// A size of 0 becomes 1, so that null means only a lack of memory.
void* CoTaskMemAlloc(std::size_t size) { return std::malloc(std::max<std::size_t>(size, 1)); }

void CoTaskMemFree(void* block) { std::free(block); }

com::task_owned<char16_t[]> com::task_text(std::u16string_view text) {
    task_owned<char16_t[]> copy(static_cast<char16_t*>(CoTaskMemAlloc((text.size() + 1) * sizeof(char16_t))));
    if (copy) *std::ranges::copy(text, copy.get()).out = 0;
    return copy;
}
