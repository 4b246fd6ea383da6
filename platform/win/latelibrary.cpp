#include "win/latelibrary.h"

#include <cstdio>
#include <cstdlib>

namespace win {

// Ends the program and tells why the library could not be loaded. If it can be loaded now, there was no
// memory for it, and its name has to do.
void end_without(const char* file) {
    const char* const reason = dlopen(file, RTLD_NOW | RTLD_LOCAL) ? nullptr : dlerror();
    std::fprintf(stderr, "The program can't go on without %s\n", reason ? reason : file);
    std::_Exit(1);
}

}  // namespace win
