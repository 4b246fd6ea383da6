// Texts that scripts and Gridlet items store: RTF, or plain text when nothing in it is formatted.
#pragma once

#include "formats.h"

namespace rich_text {

bool is_rtf(std::u16string_view text);
// Takes damaged RTF and all else as plain text.
contents read_stored(std::u16string_view text, const reading& how = {});
std::u16string write_stored(const contents& from, const text_format& usual);

}  // namespace rich_text
