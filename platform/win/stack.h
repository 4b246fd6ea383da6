// How much room the calling thread's stack still has.
#pragma once

#include <cstddef>
#include <cstdint>

namespace win {

struct stack_range {
    std::uintptr_t end;  // the lowest address that calls may reach
    std::size_t size;    // 0 until find_own_stack() has run
};
extern constinit thread_local stack_range own_stack;
void find_own_stack();

// Returns the bytes that are left, or SIZE_MAX for code that runs on another stack than the thread's own.
inline std::size_t stack_room() {
    if (!own_stack.size) find_own_stack();
    std::size_t room = reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0)) - own_stack.end;
    return room <= own_stack.size ? room : SIZE_MAX;
}

}  // namespace win
