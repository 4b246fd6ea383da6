// The first part of every built executable: the runtime, which runs the library at the end of the file.
#include "program.h"

#include "win/module.h"

// The build writes parts.def, which lists the modules that are loaded late as PART(name, "file name").
#define PART(name, file)     \
    "    .balign 16\n" #name \
    ":\n"                    \
    "    .incbin \"" PARTS file ".part\"\n" #name "_end:\n"
asm("    .pushsection .rodata\n"
#include "parts.def"
    "    .popsection\n");
#undef PART

#define PART(name, file) extern "C" [[gnu::visibility("hidden")]] const std::byte name[], name##_end[];
#include "parts.def"
#undef PART

int main(int count, char** arguments) {
#define PART(name, file) win::register_module(file, {name, name##_end});
#include "parts.def"
    return FN_RunOwnProgram(count - 1, arguments + 1);
}
