// The beginning of every executable that is built of a program: the runtime, which runs the library at the
// end of the file.
#include "program.h"

#include "win/module.h"

#define PART(name)           \
    "    .balign 16\n" #name \
    ":\n"                    \
    "    .incbin \"" PARTS #name ".part\"\n" #name "_end:\n"

asm("    .pushsection .rodata\n"  //
    PART(screenx11) PART(access) PART(combus) PART(ovgte190) PART(ovrtc190)
        PART(ovwebbrowser190) "    .popsection\n");

#define DECLARE(name) extern "C" [[gnu::visibility("hidden")]] const std::byte name[], name##_end[]
DECLARE(screenx11);
DECLARE(access);
DECLARE(combus);
DECLARE(ovgte190);
DECLARE(ovrtc190);
DECLARE(ovwebbrowser190);

int main(int count, char** arguments) {
    win::register_module("screenx11.dll", {screenx11, screenx11_end});
    win::register_module("access.dll", {access, access_end});
    win::register_module("combus.dll", {combus, combus_end});
    win::register_module("ovgte190.dll", {ovgte190, ovgte190_end});
    win::register_module("ovrtc190.dll", {ovrtc190, ovrtc190_end});
    win::register_module("ovwebbrowser190.dll", {ovwebbrowser190, ovwebbrowser190_end});
    return FN_RunOwnProgram(count - 1, arguments + 1);
}
