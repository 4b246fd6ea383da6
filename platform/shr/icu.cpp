#include "shr/icu.h"

#include <dlfcn.h>

void* shr::find_in_icu(const char* name) {
    static void* const library = dlopen("libicui18n.so." U_ICU_VERSION_SHORT, RTLD_NOW | RTLD_LOCAL);
    return library ? dlsym(library, name) : nullptr;
}
