#include "win/latelibrary.h"

#include <cstdio>

namespace win {

// If the library can be loaded now, memory was short before, and the message has only its name.
void end_without(const char* file) {
    const char* const reason = dlopen(file, RTLD_NOW | RTLD_LOCAL) ? nullptr : dlerror();
    std::fprintf(stderr, "The program can't go on without %s\n", reason ? reason : file);
    std::_Exit(1);
}

}  // namespace win
