#include "win/stack.h"

#include <pthread.h>

namespace win {

constinit thread_local stack_range own_stack{};

void find_own_stack() {
    own_stack = {0, SIZE_MAX};
    pthread_attr_t attributes;
    if (pthread_getattr_np(pthread_self(), &attributes) != 0) return;
    void* lowest;
    std::size_t size;
    if (pthread_attr_getstack(&attributes, &lowest, &size) == 0 && size)
        own_stack = {reinterpret_cast<std::uintptr_t>(lowest), size};
    pthread_attr_destroy(&attributes);
}

}  // namespace win
