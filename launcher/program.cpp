// The beginning of every executable that is built of a program: the runtime, which runs the library at the
// end of the file.
#include "program.h"

#include "win/module.h"

// What is loaded late: its name here, and the file that is asked for.
#define ALL_PARTS(part)                                                                    \
    part(screenx11, "screenx11.dll") part(access, "access.dll") part(combus, "combus.dll") \
        part(orb, "orb.dll") part(ovgte190, "ovgte190.dll") part(ovrtc190, "ovrtc190.dll") \
            part(ovwebbrowser190, "ovwebbrowser190.dll") part(bridge, "bridge.dll")        \
                part(bridge_configuration, "bridge.runtimeconfig.json")

#define INCLUDE(name, file)  \
    "    .balign 16\n" #name \
    ":\n"                    \
    "    .incbin \"" PARTS file ".part\"\n" #name "_end:\n"
asm("    .pushsection .rodata\n"  //
    ALL_PARTS(INCLUDE) "    .popsection\n");

#define DECLARE(name, file) extern "C" [[gnu::visibility("hidden")]] const std::byte name[], name##_end[];
ALL_PARTS(DECLARE)

int main(int count, char** arguments) {
#define REGISTER(name, file) win::register_module(file, {name, name##_end});
    ALL_PARTS(REGISTER)
    return FN_RunOwnProgram(count - 1, arguments + 1);
}
