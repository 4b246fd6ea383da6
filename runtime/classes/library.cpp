// The library of the system classes as read-only data of the program. Tools find it in the section that all
// programs with a library have. The entry of the classes is there a second time, in the form in which it is
// read, so that a session begins without opening a library.
#include "shr/library.h"

#define INCLUDE(name, file) \
    "    .balign 16\n" name \
    ":\n"                   \
    "    .incbin \"" file "\"\n" name "_end:\n"

asm("    .pushsection .ov_library, \"a\", @progbits\n"  //
    INCLUDE("system_library", SYSTEM_LIBRARY)
    "    .popsection\n"
    "    .pushsection .rodata\n"  //
    INCLUDE("system_types", SYSTEM_TYPES)
    "    .popsection\n");

extern "C" {
[[gnu::visibility("hidden")]] extern const std::byte system_library[], system_library_end[], system_types[],
    system_types_end[];
}

__attribute__((constructor)) static void register_library() {
    constexpr char16_t name[] = u"vade190.dll";
    shr_lib_register_image(name, system_library,
                           static_cast<std::size_t>(system_library_end - system_library));
    shr_lib_register_entry(name, u"_typedef.grp", system_types,
                           static_cast<std::size_t>(system_types_end - system_types));
}
