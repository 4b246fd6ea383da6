// Any bytes read as RTF.
#include "readdocument.h"
#include "richtext/formats/formats.h"

// An odd size is read as a document, an even one as a piece, so no input byte is spent.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    rich_text::reading how;
    how.what = size % 2 ? rich_text::extent::document : rich_text::extent::piece;
    check_document(rich_text::read_rtf({reinterpret_cast<const char*>(data), size}, how));
    return 0;
}
