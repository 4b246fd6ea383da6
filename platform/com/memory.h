// Memory that one component allocates and another one frees.
#pragma once

#include <cstddef>
#include <memory>
#include <string_view>

// Null when there is no memory.
void* CoTaskMemAlloc(std::size_t size);
void CoTaskMemFree(void* block);

namespace com {

struct task_deleter {
    void operator()(void* block) const { CoTaskMemFree(block); }
};
// What a call handed out to be freed by its caller.
template <class T>
using task_owned = std::unique_ptr<T, task_deleter>;

// Copies a text, with a 0 at its end.
task_owned<char16_t[]> task_text(std::u16string_view text);

}  // namespace com
