// A program that loads the runtime when it runs, and starts the application "served" of a library.
#include <dlfcn.h>

#include <cstdio>
#include <string>

#include "ovx.h"
#include "pickers.h"

int main(int, char** arguments) {
    void* const runtime = dlopen("vade190.so", RTLD_NOW);
    if (!runtime) return std::puts(dlerror()), 2;
    IOV_VM* machine;
    reinterpret_cast<OVStatus (*)(IOV_VM**)>(dlsym(runtime, "OV_GetVM"))(&machine);
    const std::string_view path = arguments[1];
    const std::u16string library(path.begin(), path.end());
    const char16_t* libraries[] = {library.c_str()};
    IOV_Session* session;
    if (machine->RunApplication(u"served", libraries, 1, u"late", &session) != ov_ok) return 1;
    session->Release();
    return 0;
}
