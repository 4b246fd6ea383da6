// The library of the system classes as read-only data of the program. SYSTEM_LIBRARY is the file that the
// build made; tools find it in the section that all programs with a library have.
#include "shr/library.h"

asm(R"(
    .pushsection .ov_library, "a", @progbits
    .balign 16
system_library:
    .incbin ")" SYSTEM_LIBRARY R"("
system_library_end:
    .popsection
)");

extern "C" {
[[gnu::visibility("hidden")]] extern const std::byte system_library[], system_library_end[];
}

__attribute__((constructor)) static void register_library() {
    shr_lib_register_image(u"vade190.dll", system_library,
                           static_cast<std::size_t>(system_library_end - system_library));
}
