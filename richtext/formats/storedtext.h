// Texts of scripts and of a Gridlet's items: RTF, or plain text as long as nothing in it is formatted.
#pragma once

#include "formats.h"

namespace rich_text {

bool is_rtf(std::u16string_view text);
// What is no RTF, or damaged, is a text as it stands.
contents read_stored(std::u16string_view text, const reading& how = {});
std::u16string write_stored(const contents& from, const text_format& usual);

}  // namespace rich_text
