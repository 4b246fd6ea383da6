// The first byte chooses how a file with the other bytes is read. Its lines cover it, hold no line end, and
// decode to the same text when they are cut.
#include <sys/mman.h>

#include "shr/bufferedfile.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    const auto encoding = static_cast<shr::encoding>(data[0] & 3);
    std::string_view rest(reinterpret_cast<const char*>(data + 1), size - 1);
    win::file file(memfd_create("lines", 0), true);
    if (!file.write(rest) || file.seek(0, FILE_BEGIN) != 0) return 0;
    using enum shr::buffered_file::use;
    shr::buffered_file lines(std::move(file), data[0] & 4 ? shared : alone);
    while (!rest.empty()) {
        const auto [bytes, end_size] = lines.look_at_line(encoding, SIZE_MAX, data[0] & 8).value();
        const std::u16string text = shr::decode(encoding, bytes);
        const std::size_t cut = shr::whole_characters(encoding, bytes, {21, data[0] / 16u}).bytes;
        if (!rest.starts_with(bytes) || bytes.size() + end_size == 0 ||
            text.find_first_of(u"\r\n") != text.npos ||
            shr::decode(encoding, bytes.substr(0, cut)) + shr::decode(encoding, bytes.substr(cut)) != text)
            std::abort();
        lines.take(bytes.size() + end_size);
        rest.remove_prefix(bytes.size() + end_size);
    }
    return 0;
}
