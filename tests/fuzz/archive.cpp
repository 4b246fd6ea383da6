/*
 * Unpacks arbitrary bytes entry by entry as an archive, and stops after about ten million bytes so
 * that a small input can't expand without end.
 */
#include "shr/archive.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    constexpr std::int64_t enough = 10'000'000;
    shr::archive_reader archive(std::string_view(reinterpret_cast<const char*>(bytes), size), u"geheim");
    std::string room(60'000, '\0');
    std::int64_t all = 0;
    while (archive.next() && all < enough)
        for (std::int64_t count; all < enough && (count = archive.read(room)) > 0;) all += count;
    return 0;
}
