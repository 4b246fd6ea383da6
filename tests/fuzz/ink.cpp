/*
 * Loads bytes as ink and sends what loads through the XML format, once with each of two
 * compressions, aborting on any difference.
 */
#include <cstdlib>

#include "ink/files.h"

// Whatever loads is saved and comes back equal.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto read = ink::load({reinterpret_cast<const char*>(data), size});
    if (!read) return 0;
    for (const auto how : {ink::compression::plain, ink::compression::small})
        if (ink::load(ink::save(*read, ink::format::xml, how)) != read) std::abort();
    return 0;
}
