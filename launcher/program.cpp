// The beginning of every executable that is built of a program: the runtime, which runs the library at the
// end of the file.
#include "program.h"

#include "win/module.h"

#define PART_OF(name, file)  \
    "    .balign 16\n" #name \
    ":\n"                    \
    "    .incbin \"" PARTS file ".part\"\n" #name "_end:\n"
#define PART(name) PART_OF(name, #name)

asm("    .pushsection .rodata\n"  //
    PART(screenx11) PART(access) PART(combus) PART(orb) PART(ovgte190) PART(ovrtc190) PART_OF(bridge, "bridge.dll")
        PART_OF(bridge_configuration, "bridge.runtimeconfig.json") "    .popsection\n");

#define DECLARE(name) extern "C" [[gnu::visibility("hidden")]] const std::byte name[], name##_end[]
DECLARE(screenx11);
DECLARE(access);
DECLARE(combus);
DECLARE(orb);
DECLARE(ovgte190);
DECLARE(ovrtc190);
DECLARE(bridge);
DECLARE(bridge_configuration);

int main(int count, char** arguments) {
    win::register_module("screenx11.dll", {screenx11, screenx11_end});
    win::register_module("access.dll", {access, access_end});
    win::register_module("combus.dll", {combus, combus_end});
    win::register_module("orb.dll", {orb, orb_end});
    win::register_module("ovgte190.dll", {ovgte190, ovgte190_end});
    win::register_module("ovrtc190.dll", {ovrtc190, ovrtc190_end});
    win::register_module("bridge.dll", {bridge, bridge_end});
    win::register_module("bridge.runtimeconfig.json", {bridge_configuration, bridge_configuration_end});
    return FN_RunOwnProgram(count - 1, arguments + 1);
}
