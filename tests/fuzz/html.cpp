// Any bytes read as HTML.
#include "readdocument.h"
#include "richtext/formats/formats.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    check_document(rich_text::read_html({reinterpret_cast<const char*>(data), size}));
    return 0;
}
