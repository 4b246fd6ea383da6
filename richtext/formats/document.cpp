/*
 * Picks the reader by the first bytes. The two signatures are tested before the search for <,
 * which may occur in those formats too.
 */
#include "formats.h"

namespace rich_text {

std::optional<contents> read_document(std::string_view bytes, const reading& how) {
    constexpr std::string_view compound("\xD0\xCF\x11\xE0", 4);
    if (bytes.starts_with(compound)) return read_binary(bytes, how);
    if (bytes.starts_with("{\\rtf")) return read_rtf(bytes, how);
    return bytes.substr(0, 1000).find('<') != bytes.npos ? read_html(bytes, how) : read_text(bytes, how);
}

}  // namespace rich_text
