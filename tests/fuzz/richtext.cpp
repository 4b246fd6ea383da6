// The first letter tells the format. What was read is a document in which everything holds, and is written so that RTF
// gives it again.
#include "richtext/formats/formats.h"

#include <cstdlib>

#include "../richtext/stories.h"

namespace {

using namespace rich_text;

void require(bool condition) {
    if (!condition) std::abort();
}

void check(const std::optional<contents>& read) {
    if (!read) return;
    for (const band each : all_bands) require(tests::fault_of(read->of(each)).empty());
    const std::string written = write_rtf(*read);
    const auto again = read_rtf(written);
    require(again && write_rtf(*again) == written);
    require(read_html(write_html(*read)).has_value());
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (!size) return 0;
    const std::string_view bytes(reinterpret_cast<const char*>(data) + 1, size - 1);
    switch (data[0]) {
        case 'r': check(read_rtf(bytes)); break;
        case 'h': check(read_html(bytes)); break;
        default: break;
    }
    return 0;
}
