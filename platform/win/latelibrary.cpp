#include "win/latelibrary.h"

#include <cstdio>

namespace win {

late_library::late_library(const char* file) : late_library(if_there(file)) {
    if (!handle_) std::fprintf(stderr, "A library can't be loaded: %s\n", dlerror());
}

void end_without(const char* file) {
    std::fprintf(stderr, "The program can't go on without %s\n", file);
    std::_Exit(1);
}

}  // namespace win
