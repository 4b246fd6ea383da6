// Documents as files and the clipboard hold them. What can't be read as its kind gives nothing. Reading takes
// time and memory that the size of the bytes explains, whatever they are.
#pragma once

#include <optional>

#include "richtext/document/contents.h"
#include "shr/textfile.h"

namespace rich_text {

// A document is whole, and its last paragraph ends. A piece of one, as on the clipboard, may end within a
// paragraph; one that ends with it has an empty paragraph more.
enum class extent : std::uint8_t { document, piece };

struct reading {
    text_format usual;  // for text that brings none, such as that of RTF without a table of fonts
    page_setup page;    // for documents that tell nothing of their paper
    extent what = extent::document;
};

std::optional<contents> read_rtf(std::string_view bytes, const reading& how = {});
std::string write_rtf(const contents& from, extent what = extent::document);

}  // namespace rich_text
