#include "win/stack.h"

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

extern "C" void* __libc_stack_end;

namespace win {

constinit thread_local stack_range own_stack{};

// Finds the first thread's stack. pthread_getattr_np would read the long file /proc/self/maps for it.
static stack_range first_stack() {
    rlimit limit;
    if (getrlimit(RLIMIT_STACK, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY) return {0, SIZE_MAX};
    auto highest = reinterpret_cast<std::uintptr_t>(__libc_stack_end);
    return {highest - limit.rlim_cur, limit.rlim_cur};
}

void find_own_stack() {
    own_stack = {0, SIZE_MAX};
    if (getpid() == gettid()) {
        own_stack = first_stack();
        return;
    }
    pthread_attr_t attributes;
    if (pthread_getattr_np(pthread_self(), &attributes) != 0) return;
    void* lowest;
    std::size_t size;
    if (pthread_attr_getstack(&attributes, &lowest, &size) == 0 && size)
        own_stack = {reinterpret_cast<std::uintptr_t>(lowest), size};
    pthread_attr_destroy(&attributes);
}

}  // namespace win
